/*
 * Lays out a draft's differences: notices first, then header fields, entities grouped by kind, and
 * the remaining axioms. Choices come in through resolutions and leave through onResolve, keyed by
 * entity IRI or, for header fields, by headerConflictKey, so the caller can keep both sorts in one
 * map. What is kept here is which rows and groups are open. KindGroup takes a function that draws
 * a row: it decides what is listed, while the row still reaches the choices and open rows of
 * FullChangesView.
 */
import { type ReactNode, useState } from "react"
import type {
  ChangeWord,
  ComparedKind,
  ConflictChoice,
  ConflictChoices,
  DraftDiff,
  EntityChange,
  HeaderChange,
} from "../../../protocol/comparison.ts"
import { draftDiffKindOrder } from "../../../protocol/comparison.ts"
import { iriLocalName } from "../../core/iriNames.ts"
import { classNames } from "../../ui/classNames.ts"
import { Notice } from "../../ui/Notice.tsx"
import { ComparedSides } from "../DifferenceCard.tsx"
import { mergeKindTitle } from "../mergeSummary.ts"
import { ConflictChoiceButtons } from "./ConflictChoiceButtons.tsx"
import { Disclosure } from "./Disclosure.tsx"
import { draftHeaderFieldLabels, headerConflictKey, openConflictsText } from "./draftDiff.ts"
import { FirstRows } from "./FirstRows.tsx"
import { formatValue } from "./formatValues.ts"
import { ConflictSign, changeMarks, Mark } from "./Mark.tsx"
import { useOpenRows } from "./useOpenRows.ts"

/** Everything in which a draft differs from what everybody sees. Whoever shows it keeps the choices. */
export function FullChangesView({
  diff,
  resolutions,
  onResolve,
  notice,
  author,
}: {
  readonly diff: DraftDiff
  /**
   * A conflict whose key is missing here still needs a choice.
   */
  readonly resolutions: ConflictChoices
  /**
   * Gets undefined when the user takes a choice back, so the caller has to clear the key then.
   */
  readonly onResolve: (key: string, choice: ConflictChoice | undefined) => void
  readonly notice?: string | undefined
  /** Whose draft it is; none for the user's own. */
  readonly author?: string | undefined
}) {
  const { changes, header, otherAxioms } = diff
  const rows = useOpenRows()
  // Worked out anew at each drawing, so the text keeps up with the choices.
  const openConflicts = openConflictsText(diff, resolutions)
  // The totals count as well as the listed items: 3 added with an empty list still shows the box
  // with its title.
  const hasOtherAxioms = otherAxioms.added + otherAxioms.removed + otherAxioms.items.length > 0
  // Shared by header fields and entities. A header field passes false and offers two choices, an
  // entity passes true and offers merging too.
  const buttons = (key: string, allowMerge: boolean) => (
    <div className="px-2 pb-1.5 pl-7">
      <ConflictChoiceButtons
        value={resolutions[key]}
        allowMerge={allowMerge}
        onChoose={choice => onResolve(key, choice)}
      />
    </div>
  )
  // The groups follow draftDiffKindOrder, so a change of a kind outside that list gets no row, yet
  // it still holds back the "No differences" line. Other axioms carry no id, so their place in the
  // list serves as the key.
  return (
    <div className="flex flex-col gap-2">
      {notice && <Notice tone="error">{notice}</Notice>}
      {diff.publicChangedSinceDraft && (
        <Notice tone="warning">Public changed since this draft started</Notice>
      )}
      {openConflicts && <p className="text-warning">{openConflicts}</p>}
      {changes.length === 0 && header.length === 0 && !hasOtherAxioms && (
        <p className="text-muted">No differences found between this draft and its starting point.</p>
      )}
      {header.length > 0 && (
        <Box title="Ontology header">
          {header.map(change => (
            <Row key={change.field} isConflict={change.conflict}>
              <HeaderLine change={change} />
              {change.conflict && buttons(headerConflictKey(change.field), false)}
            </Row>
          ))}
        </Box>
      )}
      {draftDiffKindOrder.map(kind => (
        <KindGroup key={kind} kind={kind} changes={changes.filter(change => change.kind === kind)}>
          {change => (
            <Row key={change.entityIri} isConflict={change.conflict}>
              <EntityLine
                change={change}
                heading={author ? `${author}'s draft` : "Your draft"}
                isOpen={rows.isOpen(change.entityIri)}
                onToggle={() => rows.toggle(change.entityIri)}
              />
              {change.conflict && buttons(change.entityIri, true)}
            </Row>
          )}
        </KindGroup>
      ))}
      {hasOtherAxioms && (
        <Box title={`Other axioms: ${otherAxioms.added} added, ${otherAxioms.removed} removed`}>
          <FirstRows rows={otherAxioms.items}>
            {({ axiom, change }, index) => (
              <p key={index} className="flex gap-2 px-2 py-0.5 font-mono text-sm wrap-anywhere">
                <Mark {...changeMarks[change]} />
                {axiom}
              </p>
            )}
          </FirstRows>
        </Box>
      )}
    </div>
  )
}

function Box({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    <section className="overflow-hidden rounded border border-line">
      <h4 className="border-b border-line px-2 py-1 font-medium">{title}</h4>
      {children}
    </section>
  )
}

/**
 * The tint follows the diff and not the choice, so a conflict keeps it after being settled.
 */
function Row({ isConflict, children }: { readonly isConflict: boolean; readonly children: ReactNode }) {
  return (
    <div className={classNames(isConflict && "bg-warning/8 shadow-[inset_2px_0_var(--warning)]")}>
      {children}
    </div>
  )
}

function HeaderLine({ change }: { readonly change: HeaderChange }) {
  const { field, baselineValue, yourValue, publicValue, conflict } = change
  // The formatted texts are compared further down, not the raw values, so a public value that
  // reads like the starting one is not mentioned. If the texts are 1.0 at the start, 1.1 in the
  // draft and 1.2 in public, the line reads "1.0 → 1.1 (public: 1.2)".
  const before = formatValue(baselineValue)
  const inPublic = formatValue(publicValue)
  return (
    <p className="flex items-start gap-1.5 px-2 py-1 wrap-anywhere">
      {conflict && (
        <span className="flex h-5 items-center">
          <ConflictSign />
        </span>
      )}
      <span>
        {draftHeaderFieldLabels[field] ?? field}: {before} → {formatValue(yourValue)}
        {publicValue !== undefined && inPublic !== before && ` (public: ${inPublic})`}
      </span>
    </p>
  )
}

/**
 * Sets the order of the counts in a group's line.
 */
const words: readonly ChangeWord[] = ["added", "changed", "removed"]

function KindGroup({
  kind,
  changes,
  children,
}: {
  readonly kind: ComparedKind
  readonly changes: readonly EntityChange[]
  readonly children: (change: EntityChange) => ReactNode
}) {
  const [isOpen, setOpen] = useState(true)
  // Has to stay below useState, because React needs the same hooks in each render, also when a
  // group becomes empty or fills again.
  if (changes.length === 0) return null
  // Words with a count of zero are dropped when drawn: 3 added, 0 changed and 1 removed give "3
  // added · 1 removed".
  const counts = words.map(word => [changes.filter(({ change }) => change === word).length, word] as const)
  // Conflicts are exempt from the row limit, since each needs a choice and must not hide behind
  // "Show more". With 1,000 changes and a single conflict at index 700, FirstRows draws 201 rows
  // and reports 799 more. The sign in the group's line also tells of conflicts while the group is
  // closed.
  return (
    <section className="overflow-hidden rounded border border-line">
      <Disclosure isOpen={isOpen} onToggle={() => setOpen(!isOpen)}>
        <span className="font-medium">{mergeKindTitle(kind)}</span>
        {changes.some(({ conflict }) => conflict) && <ConflictSign />}
        <span className="ml-auto text-sm text-muted tabular-nums">
          {counts
            .filter(([count]) => count > 0)
            .map(([count, word]) => `${count} ${word}`)
            .join(" · ")}
        </span>
      </Disclosure>
      {isOpen && (
        <div className="border-t border-line">
          <FirstRows rows={changes} isAlwaysShown={({ conflict }) => conflict}>
            {children}
          </FirstRows>
        </div>
      )}
    </section>
  )
}

function EntityLine({
  change: { entityIri, entityLabel, change, conflict, yourAxioms, publicAxioms },
  heading,
  isOpen,
  onToggle,
}: {
  readonly change: EntityChange
  /** Stands above what the draft says. */
  readonly heading: string
  readonly isOpen: boolean
  readonly onToggle: () => void
}) {
  // The sides are built just while the row is open, which keeps a long list light. An empty side
  // of an added entity says "(none)", as nothing was deleted there; for a changed or removed
  // entity it means a deletion. The title holds the full IRI, because the visible name may be
  // shortened or cut off.
  return (
    <>
      <Disclosure isOpen={isOpen} onToggle={onToggle}>
        <Mark {...changeMarks[change]} />
        <span title={entityIri} className="min-w-0 truncate">
          {entityLabel || iriLocalName(entityIri)}
        </span>
        {conflict && <ConflictSign />}
        <span className="ml-auto text-sm text-muted">{change}</span>
      </Disclosure>
      {isOpen && (
        <div className="mx-2 mb-1.5 ml-7 rounded border border-line bg-surface">
          <ComparedSides
            nothing={change === "added" ? "(none)" : "Deleted on this side"}
            sides={[
              { heading, lines: yourAxioms },
              { heading: "Public", lines: publicAxioms },
            ]}
          />
        </div>
      )}
    </>
  )
}
