/*
 * Draws what the analysis of a pull found: notices with the counts, then a card with both sides
 * and the choices for each conflict. It keeps no state; choices are looked up and reported by
 * entity IRI. Safe changes are mostly just counted, but those of kind "header" or "other_axioms"
 * are written out in cards, without anything to choose.
 */
import { Check } from "lucide-react"
import type { ConflictChoice, ConflictChoices, PullConflict } from "../../../protocol/comparison.ts"
import { countOf } from "../../core/countOf.ts"
import { iriLocalName } from "../../core/iriNames.ts"
import { Notice } from "../../ui/Notice.tsx"
import { ChoiceButtons, ComparedSides, DifferenceCard } from "../DifferenceCard.tsx"
import { canMergePullConflict, type PullFindings, pullConflictKindLabel } from "./pullAnalysis.ts"

/** What a pull brings by itself, and what the user has to choose. */
export function PulledDifferences({
  findings: { message, safeChanges, conflicts, draftOnlyCount },
  choices,
  onChoose,
}: {
  readonly findings: PullFindings
  readonly choices: ConflictChoices
  readonly onChoose: (item: string, choice: ConflictChoice) => void
}) {
  // A message changes the wording: conflicts are then called differences, and items found just in
  // the draft are mentioned. With 2 conflicts and 3 safe changes the warning counts the 2 and the
  // line below adds the 3. Without conflicts that line is left out, because the success notice has
  // already given the number.
  return (
    <>
      {message && (
        <Notice>
          {message}
          {draftOnlyCount > 0 &&
            ` ${countOf(draftOnlyCount, "item")} exist only in your draft and will be kept.`}
        </Notice>
      )}
      {conflicts.length === 0 ? (
        <Notice tone="success">
          No conflicts — {countOf(safeChanges.length, "public change")} will be merged into your draft
          automatically. Your draft edits are kept as-is.
        </Notice>
      ) : (
        <Notice tone="warning">
          <b>{countOf(conflicts.length, message ? "difference" : "conflict")}</b>
          {message
            ? " — choose which version to keep for each."
            : " — items changed in both your draft and Public. Choose what to keep for each."}
        </Notice>
      )}
      {conflicts.length > 0 && safeChanges.length > 0 && (
        <p className="text-sm text-muted">
          Plus {countOf(safeChanges.length, "safe change")} with no conflict — merged automatically.
        </p>
      )}
      {safeChanges
        .filter(({ kind }) => kind === "header" || kind === "other_axioms")
        .map(item => (
          <DifferenceCard key={item.entityIri} name={nameOf(item)}>
            <p className="max-h-60 overflow-auto px-3 py-2 font-mono text-sm wrap-anywhere whitespace-pre-wrap">
              {item.publicAxioms}
            </p>
          </DifferenceCard>
        ))}
      {conflicts.map(conflict => (
        <PullConflictRow
          key={conflict.entityIri}
          conflict={conflict}
          choice={choices[conflict.entityIri]}
          onChoose={choice => onChoose(conflict.entityIri, choice)}
        />
      ))}
    </>
  )
}

function nameOf({ entityIri, entityLabel }: PullConflict): string {
  // An empty label falls back to the IRI's local name too.
  return entityLabel || iriLocalName(entityIri)
}

function PullConflictRow({
  conflict,
  choice,
  onChoose,
}: {
  readonly conflict: PullConflict
  readonly choice: ConflictChoice | undefined
  /**
   * Takes no undefined, so a choice made here can be exchanged for another but not taken back.
   */
  readonly onChoose: (choice: ConflictChoice) => void
}) {
  const { entityIri, kind, yourAxioms, publicAxioms } = conflict
  // Builds one column, whose value is both what a press reports and what marks it as chosen. A
  // text of two lines becomes two entries. A missing or empty text becomes an empty list, where
  // split alone would turn an empty text into one blank line.
  const side = (heading: string, value: ConflictChoice, text: string | undefined) => ({
    heading,
    lines: text ? text.split("\n") : [],
    isChosen: choice === value,
    onChoose: () => onChoose(value),
  })
  // "Resolved" appears as soon as there is a choice, including "merge", which belongs to neither
  // column and has its own button below. That button depends on canMergePullConflict, so some
  // conflicts offer just the two sides. The card's title carries the full IRI, as its name may be
  // a label or a shortened form.
  return (
    <DifferenceCard
      name={nameOf(conflict)}
      title={entityIri}
      detail={pullConflictKindLabel(kind)}
      outcome={
        choice && (
          <>
            <Check aria-hidden />
            Resolved
          </>
        )
      }
    >
      <ComparedSides
        // Each side comes with all that it says of an entity.
        nothing={kind === "different" ? "Deleted on this side" : "Nothing different on this side"}
        sides={[
          side("Keep mine (your draft)", "keep_draft", yourAxioms),
          side("Use Public's version", "take_public", publicAxioms),
        ]}
      />
      {canMergePullConflict(conflict) && (
        <footer className="flex items-center gap-2 border-t border-line px-3 py-1.5">
          <ChoiceButtons choices={[["merge", "Keep both"]]} chosen={choice} onChoose={onChoose} />
          <span className="text-sm text-muted">
            Combine both versions. For a name or description this gives the item two, which you can tidy up
            later.
          </span>
        </footer>
      )}
    </DifferenceCard>
  )
}
