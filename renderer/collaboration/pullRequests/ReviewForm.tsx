/*
 * Takes the note for a pull request and passes it on with an approval or a rejection. Note,
 * choices and busy state are all held by the parent, so closing the form loses none of them here.
 */
import type { ConflictChoices, DraftDiff } from "../../../protocol/comparison.ts"
import { Button } from "../../ui/Button.tsx"
import { Field } from "../../ui/Field.tsx"
import { TextArea } from "../../ui/TextArea.tsx"
import { openConflictsText } from "../drafts/draftDiff.ts"

/** The answer to a pull request. */
export function ReviewForm({
  note,
  onType,
  diff,
  resolutions,
  isBusy,
  onApprove,
  onReject,
  onCancel,
}: {
  readonly note: string
  /**
   * Receives the text untrimmed, so that spaces can be typed; trimming waits until an answer is
   * given.
   */
  readonly onType: (note: string) => void
  readonly diff: DraftDiff | undefined
  readonly resolutions: ConflictChoices
  /**
   * Marks both answers as busy, but not Cancel.
   */
  readonly isBusy: boolean
  /** Both are given the note. */
  readonly onApprove: (reviewNote: string) => void
  readonly onReject: (reviewNote: string) => void
  readonly onCancel: () => void
}) {
  // Without a diff there is no warning. Open conflicts are only pointed out and do not disable the
  // approval: the server may refuse it, and the parent then leads to the conflicts.
  const openConflicts = diff && openConflictsText(diff, resolutions)
  return (
    <div className="flex flex-col gap-2 rounded border border-line p-2">
      <Field label="Review note (optional)" hidesLabel>
        {attributes => (
          <TextArea
            {...attributes}
            autoFocus
            rows={2}
            placeholder="Review note (optional)"
            value={note}
            onChange={event => onType(event.target.value)}
          />
        )}
      </Field>
      {openConflicts && <p className="text-sm text-warning">{openConflicts} in Full changes</p>}
      <div className="flex gap-2">
        <Button look="primary" busy={isBusy} onClick={() => onApprove(note.trim())}>
          Approve & Merge
        </Button>
        <Button busy={isBusy} onClick={() => onReject(note.trim())}>
          Reject
        </Button>
        <Button look="quiet" onClick={onCancel}>
          Cancel
        </Button>
      </div>
    </div>
  )
}
