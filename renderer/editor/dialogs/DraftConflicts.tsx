/*
 * Lets the user settle publish conflicts one entity at a time, or overwrite everything at once,
 * and then publishes through the store's handleSave. The choices live in local state, in a record
 * keyed by entity IRI. The cards read and write that record, and the footer derives its counts and
 * the state of its main button from it. Nothing reaches handleSave until one of the two publishing
 * buttons is pressed.
 */
import { useState } from "react"
import type { PublishConflict } from "../../../protocol/comparison.ts"
import { ChoiceButtons, ComparedSides, DifferenceCard } from "../../collaboration/DifferenceCard.tsx"
import { lastSegment } from "../../core/iriNames.ts"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import type { ConflictResolutions, PublishConflictAction } from "../model/drafts/saving.ts"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

/**
 * Each row serves two readers: ChoiceButtons gets the whole table as its choices, and a card looks
 * up the third element to show the outcome of the chosen action.
 */
const actions: readonly (readonly [action: PublishConflictAction, text: string, outcome: string])[] = [
  ["KEEP_TARGET", "Keep Theirs", "Keeping theirs"],
  ["KEEP_SOURCE", "Keep Mine", "Keeping mine"],
  ["MERGE", "Keep Both", "Keeping both"],
]

/** Settles what the draft and the shared ontology say differently, entity by entity. */
export const publishConflicts: ScreenDialog<{
  readonly title: string
  readonly message: string
  readonly conflicts: readonly PublishConflict[]
}> = {
  Dialog({ request: { title, message, conflicts }, onClose }) {
    const handleSave = useEditorScreen(model => model.handleSave)
    const [resolutions, setResolutions] = useState<ConflictResolutions>({})
    // With 5 conflicts and 2 choices made, resolved is 2 and open is 3: the footer shows "2/5
    // resolved" and the main button reads "Resolve 3 more…" and is disabled. Changing a choice
    // replaces the value under the same key, so the count stays the same.
    const resolved = conflicts.filter(({ entityIRI }) => resolutions[entityIRI]).length
    const open = conflicts.length - resolved
    // Both publishing buttons close the dialog before the save starts. A forced publish sends no
    // resolutions, even if some were chosen.
    const publish = (options: Parameters<typeof handleSave>[0]) => {
      onClose()
      void handleSave(options)
    }
    // With an empty conflict list open is 0, so the main button works at once. It then sends merge
    // alone, because spreading false adds no resolutions key.
    return (
      <DialogFrame
        title={title}
        subtitle={message}
        width="large"
        onClose={onClose}
        footer={
          <>
            <Button look="danger" onClick={() => publish({ force: true })}>
              Overwrite (force publish)
            </Button>
            <span className="flex-1 text-right text-muted tabular-nums">
              {conflicts.length > 0 && `${resolved}/${conflicts.length} resolved`}
            </span>
            <Button onClick={onClose}>Cancel</Button>
            <Button
              look="primary"
              disabled={open > 0}
              onClick={() => publish({ merge: true, ...(resolved > 0 && { resolutions }) })}
            >
              {open > 0 ? `Resolve ${open} more…` : "Apply & Publish"}
            </Button>
          </>
        }
      >
        {conflicts.length === 0 && (
          <p className="text-muted">No per-entity conflicts detected. You can merge or force publish.</p>
        )}
        {conflicts.map(conflict => (
          <ConflictCard
            key={conflict.entityIRI}
            conflict={conflict}
            chosen={resolutions[conflict.entityIRI]}
            onChoose={action => setResolutions({ ...resolutions, [conflict.entityIRI]: action })}
          />
        ))}
      </DialogFrame>
    )
  },
}

/**
 * The name falls back from the label to the last segment of the IRI and then to the whole IRI; ||
 * makes an empty string fall through as well. Until a choice is made, no row of the table matches
 * and the outcome is undefined.
 */
function ConflictCard({
  conflict: { entityIRI, entityLabel, changedBy, mainAxioms, yourAxioms },
  chosen,
  onChoose,
}: {
  readonly conflict: PublishConflict
  readonly chosen: PublishConflictAction | undefined
  readonly onChoose: (action: PublishConflictAction) => void
}) {
  return (
    <DifferenceCard
      name={entityLabel || lastSegment(entityIRI) || entityIRI}
      title={entityIRI}
      detail={changedBy && `changed by ${changedBy}`}
      outcome={actions.find(([action]) => action === chosen)?.[2]}
    >
      <ComparedSides
        nothing="No axioms"
        sides={[
          { heading: "Public (theirs)", lines: linesOf(mainAxioms) },
          { heading: "Your draft", lines: linesOf(yourAxioms) },
        ]}
      />
      <footer className="flex items-center gap-2 border-t border-line px-3 py-1.5">
        <span className="text-sm text-muted">Use:</span>
        <ChoiceButtons choices={actions} chosen={chosen} onChoose={onChoose} />
      </footer>
    </DifferenceCard>
  )
}

/**
 * Missing and empty text both give an empty list, whereas splitting an empty string would give one
 * blank line. "A\nB" gives two lines.
 */
function linesOf(text: string | undefined): readonly string[] {
  return text ? text.split("\n") : []
}
