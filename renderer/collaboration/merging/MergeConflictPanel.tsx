/*
 * Lets the user settle conflicts one at a time, with both definitions shown in the style of a
 * version control conflict. The panel owns no state: it looks up each conflict's action in the
 * wizard's chosen map by mergeConflictKey and passes it to a card. A click on a card comes back
 * through onChoose to withResolution, which may also set the action for conflicts further down the
 * hierarchy, so one click can mark several cards as resolved.
 */
import type { ConflictAction, MergeConflict } from "../../../protocol/routes/merging.ts"
import { countOf } from "../../core/countOf.ts"
import { Badge } from "../../ui/Badge.tsx"
import { classNames } from "../../ui/classNames.ts"
import { TextInput } from "../../ui/TextInput.tsx"
import { VirtualList } from "../../ui/VirtualList.tsx"
import { defaultSuffix, mergeConflictKey, mergeEntityShortName, withResolution } from "./mergeConflicts.ts"
import { SeverityBadge } from "./StepParts.tsx"
import type { MergeWizardState } from "./useMergeWizard.ts"

/**
 * The actions in the order the buttons show them. SKIP is an action like the others, so a skipped
 * conflict counts as resolved.
 */
const actions: readonly (readonly [ConflictAction, label: string])[] = [
  ["KEEP_SOURCE", "Accept Source (Incoming)"],
  ["KEEP_TARGET", "Accept Target (Current)"],
  ["MERGE", "Accept Both"],
  ["RENAME_SOURCE", "Rename Source"],
  ["SKIP", "Skip"],
]

/** One card for each entity that both ontologies describe differently. */
export function MergeConflictPanel({ wizard }: { readonly wizard: MergeWizardState }) {
  // The suffix is one value for the whole wizard. Every card set to RENAME_SOURCE shows and edits
  // the same text.
  const { analysis, chosen, setChosen, suffix, setSuffix } = wizard
  if (!analysis) return null
  const { conflicts } = analysis
  // Counts the listed conflicts that have an action, not the entries of the chosen map. Entries
  // for conflicts absent from this analysis therefore can't push the figure above the total.
  const resolved = conflicts.filter(conflict => chosen[mergeConflictKey(conflict)]).length
  // The update is given as a function, so each choice builds on the map it receives rather than on
  // the one seen at this render. Two quick clicks then don't overwrite each other.
  const setConflictResolution = (conflict: MergeConflict, action: ConflictAction) =>
    setChosen(before => withResolution(before, analysis, conflict, action))
  return (
    <section aria-label="Merge conflicts" className="rounded border border-line">
      <header className="flex justify-between border-b border-line px-3 py-1.5">
        <h4 className="font-medium">Merge Conflicts — {countOf(conflicts.length, "conflict")}</h4>
        <span className="text-muted tabular-nums">
          {resolved} of {conflicts.length} resolved
        </span>
      </header>
      <VirtualList
        className="max-h-96"
        items={conflicts}
        rowHeight={220}
        measured
        plainUpTo={20}
        itemKey={mergeConflictKey}
        renderItem={conflict => (
          <ConflictResolutionCard
            conflict={conflict}
            action={chosen[mergeConflictKey(conflict)]}
            suffix={suffix}
            onSuffix={setSuffix}
            onChoose={action => setConflictResolution(conflict, action)}
          />
        )}
      />
    </section>
  )
}

/**
 * Draws one conflict and reports clicks upward. The action is renamed to chosen on the way in,
 * because the button loop below uses the name action for the button being drawn.
 */
function ConflictResolutionCard({
  conflict: { entityIRI, entityType, conflictType, severity, sourceDefinition, targetDefinition },
  action: chosen,
  suffix,
  onSuffix,
  onChoose,
}: {
  readonly conflict: MergeConflict
  /**
   * Undefined as long as the conflict is undecided. Once set, the card is dimmed and gets a badge,
   * where KEEP_SOURCE reads "KEEP SOURCE". The buttons stay active, so another click replaces the
   * choice, but none of them clears it.
   */
  readonly action: ConflictAction | undefined
  readonly suffix: string
  readonly onSuffix: (suffix: string) => void
  readonly onChoose: (action: ConflictAction) => void
}) {
  // Only the short name is visible. The full IRI is in the tooltip, which tells apart two entities
  // with the same ending.
  const name = mergeEntityShortName(entityIRI)
  return (
    <article aria-label={name} className={classNames("border-b border-line p-3", chosen && "opacity-75")}>
      <div className="flex flex-wrap items-center gap-2">
        <span className="truncate font-mono font-medium" title={entityIRI}>
          {name}
        </span>
        <span className="text-sm text-muted">
          {entityType} · {conflictType}
        </span>
        <SeverityBadge severity={severity} />
        {chosen && <Badge tone="success">✓ {chosen.replaceAll("_", " ")}</Badge>}
      </div>
      <div className="flex flex-wrap items-center gap-x-1 py-1.5 text-sm">
        {actions.map(([action, label], index) => (
          <span key={action} className="flex items-center gap-1">
            {index > 0 && (
              <span aria-hidden className="text-faint">
                |
              </span>
            )}
            <button
              type="button"
              aria-pressed={chosen === action}
              onClick={() => onChoose(action)}
              className="rounded px-1 text-accent hover:bg-hover aria-pressed:bg-accent-tint aria-pressed:font-semibold"
            >
              {label}
            </button>
          </span>
        ))}
        {chosen === "RENAME_SOURCE" && (
          <span className="ml-2 flex items-center gap-1 text-muted">
            suffix:
            <TextInput
              aria-label="Suffix"
              className="w-28"
              placeholder={defaultSuffix}
              value={suffix}
              onChange={event => onSuffix(event.target.value)}
            />
          </span>
        )}
      </div>
      <div className="overflow-hidden rounded border border-line font-mono text-sm">
        <Definition tint="bg-success/10" head="<<<<<<< Source (Incoming Change)" text={sourceDefinition} />
        <div aria-hidden className="px-2 text-faint">
          =======
        </div>
        <Definition tint="bg-info/10" foot=">>>>>>> Target (Current Change)" text={targetDefinition} />
      </div>
    </article>
  )
}

/**
 * One side of the comparison. The source passes a head and the target a foot, so the two marker
 * lines enclose both texts with the "=======" line between them.
 */
function Definition({
  tint,
  head,
  foot,
  text,
}: {
  readonly tint: string
  readonly head?: string
  readonly foot?: string
  /**
   * An empty text is shown as "(empty)", so that a side without a definition doesn't look like a
   * drawing error. Line breaks in the text are kept, and long texts scroll within the box.
   */
  readonly text: string
}) {
  return (
    <div className={classNames("px-2 py-1", tint)}>
      {head && <div className="text-muted">{head}</div>}
      <div className="max-h-32 overflow-y-auto wrap-anywhere whitespace-pre-wrap">{text || "(empty)"}</div>
      {foot && <div className="text-muted">{foot}</div>}
    </div>
  )
}
