/*
 * Draws one of two dialogs for a save that did not go through, chosen by whether the text was
 * changed elsewhere. A conflict offers to reload or to compare and has no retry, as its message
 * warns that saving now would overwrite the other change. Any other failure shows the reason and
 * offers to try again. Each button hands over to one of the caller's callbacks, and the dialog
 * itself neither saves nor closes.
 */
import { TriangleAlert } from "lucide-react"
import { Button } from "../ui/Button.tsx"
import { DialogFrame } from "../ui/DialogFrame.tsx"

/**
 * All callbacks are required, though each kind of failure uses only some of them: onRetry belongs
 * to a plain failure, onReload and onCompare to a conflict. The error text is shown for a plain
 * failure only, so in a conflict it stays unseen.
 */
interface SaveFailedDialogProps {
  /** The reason, in the server's words. */
  readonly error: string
  /** The ontology was changed by others meanwhile. */
  readonly isConflict: boolean
  /**
   * Shared by "Keep Editing" and the frame's own way of closing, so it must leave the edited text
   * alone.
   */
  readonly onClose: () => void
  readonly onRetry: () => void
  /**
   * The message tells the user to reapply the edit after this.
   */
  readonly onReload: () => void
  readonly onCompare: () => void
}

/** Says that an edited text was not saved, and what to do about it. The text stays as it is. */
export function SaveFailedDialog({
  error,
  isConflict,
  onClose,
  onRetry,
  onReload,
  onCompare,
}: SaveFailedDialogProps) {
  // The frame is told not to close on a click beside it, so that a stray click does not hide the
  // news that nothing was saved.
  return (
    <DialogFrame
      title={isConflict ? "Ontology Changed — Save Not Applied" : "Save Failed — Not Applied"}
      icon={<TriangleAlert size={16} className="mt-0.5 text-error" />}
      role="alertdialog"
      closesOnBackdrop={false}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Keep Editing</Button>
          {isConflict ? (
            <>
              <Button onClick={onReload}>Reload Latest</Button>
              <Button look="primary" onClick={onCompare}>
                Compare
              </Button>
            </>
          ) : (
            <Button look="primary" onClick={onRetry}>
              Retry Save
            </Button>
          )}
        </>
      }
    >
      {isConflict ? (
        <p className="text-muted">
          Your code view content was <strong>not</strong> saved — this ontology was changed elsewhere (another
          tab, or an edit in Class Hierarchy/Individuals) since you opened Code View. Saving now would
          silently overwrite that change. Reload to see the latest content, then reapply your edit.
        </p>
      ) : (
        <>
          <p className="text-muted">
            Your code view content was <strong>not</strong> saved to the ontology. Graph View, the Hierarchy
            Tree, and DL Query will not reflect this edit until the save succeeds. Nothing was written to a
            local cache either — fix the issue below and try again, or discard your changes.
          </p>
          <pre className="max-h-48 overflow-auto rounded border border-line bg-sunken p-2 font-mono text-sm whitespace-pre-wrap">
            {error}
          </pre>
        </>
      )}
    </DialogFrame>
  )
}
