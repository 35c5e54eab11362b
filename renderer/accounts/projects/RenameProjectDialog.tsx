/*
 * Asks for a project's new name in a small dialog. The parent keeps the text, the error and the
 * saving state; typing reports the text upward, and submitting the dialog calls the rename
 * callback, which takes no argument because the parent already has the name.
 */
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { Field } from "../../ui/Field.tsx"
import { TextInput } from "../../ui/TextInput.tsx"

interface RenameProjectDialogProps {
  readonly newName: string
  readonly onNewName: (name: string) => void
  /** Why the last try was refused. */
  readonly error: string | null
  readonly isSaving: boolean
  /**
   * Called on submit with no trimming done here, so the parent receives the name exactly as typed.
   */
  readonly onRename: () => void
  readonly onCancel: () => void
}

export function RenameProjectDialog({
  newName,
  onNewName,
  error,
  isSaving,
  onRename,
  onCancel,
}: RenameProjectDialogProps) {
  // Focus selects the whole text, so typing replaces the old name at once.
  return (
    <DialogFrame
      title="Rename Project"
      width="small"
      onClose={onCancel}
      onSubmit={onRename}
      footer={
        <>
          <Button onClick={onCancel}>Cancel</Button>
          <Button look="primary" type="submit" busy={isSaving} disabled={!newName.trim()}>
            Rename
          </Button>
        </>
      }
    >
      <Field label="New Project Name" required error={error}>
        {field => (
          <TextInput
            {...field}
            autoFocus
            placeholder="Enter new name"
            maxLength={255}
            value={newName}
            onFocus={event => event.target.select()}
            onChange={event => onNewName(event.target.value)}
          />
        )}
      </Field>
    </DialogFrame>
  )
}
