/*
 * Offers the ways out when a file name is taken: open the existing file, replace it, create a copy
 * under another name, or cancel. It keeps no state; the copy name, the error and the progress
 * belong to the opener, which gets each keystroke and each button press through a callback.
 */
import { Button } from "../ui/Button.tsx"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { Field } from "../ui/Field.tsx"
import { TextInput } from "../ui/TextInput.tsx"

interface DuplicateFileDialogProps {
  readonly isOpen: boolean
  readonly fileName: string
  /**
   * Shown with its line breaks kept, so it may run over several lines.
   */
  readonly detail?: string | undefined
  readonly copyName: string
  /**
   * Must lead to a new copyName, or the controlled text field does not change as the user types.
   */
  readonly onCopyNameChange: (name: string) => void
  readonly allowOpenExisting: boolean
  readonly error?: string | null
  /**
   * Disables only "Create Copy" and changes its text; the other buttons go on working meanwhile.
   */
  readonly isSubmitting: boolean
  readonly onOpenExisting: () => void
  /**
   * Called at once on the click; this dialog asks no second question before replacing.
   */
  readonly onReplace: () => void
  /**
   * Runs on submitting the form. It gets no argument, as the opener already has the name.
   */
  readonly onCreateCopy: () => void
  readonly onCancel: () => void
}

/** What is to become of a file whose name is taken. */
export function DuplicateFileDialog(props: DuplicateFileDialogProps) {
  if (!props.isOpen) return null
  return (
    <DialogFrame
      title="Duplicate File"
      hasCross={false}
      onClose={props.onCancel}
      onSubmit={props.onCreateCopy}
      footer={
        <>
          {props.allowOpenExisting && <Button onClick={props.onOpenExisting}>Open Existing</Button>}
          <Button look="danger" onClick={props.onReplace}>
            Replace
          </Button>
          <Button look="primary" type="submit" disabled={props.isSubmitting}>
            {props.isSubmitting ? "Checking..." : "Create Copy"}
          </Button>
          <Button onClick={props.onCancel}>Cancel</Button>
        </>
      }
    >
      <p>
        A file named "<b className="font-semibold">{props.fileName}</b>" already exists.
      </p>
      {props.detail && <pre className="font-sans whitespace-pre-wrap text-muted">{props.detail}</pre>}
      <Field label="Copy name" error={props.error ?? undefined}>
        {attributes => (
          <TextInput
            {...attributes}
            autoFocus
            placeholder="Enter copy name"
            value={props.copyName}
            onChange={event => props.onCopyNameChange(event.target.value)}
          />
        )}
      </Field>
    </DialogFrame>
  )
}
