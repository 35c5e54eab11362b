/*
 * Offers a dialog that turns a query expression into a named class. The expression comes with the
 * request and is only displayed, while the name is typed here and kept in the store. Submitting
 * passes both to the store action of the same name, and useSubmission supplies the running state
 * and the failure that the dialog shows.
 */
import { useSubmission } from "../../editing/useSubmission.ts"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { Field } from "../../ui/Field.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { TextArea } from "../../ui/TextArea.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

/** Makes a class of a query. */
export const addDlQueryClass: ScreenDialog<{ readonly expression: string }> = {
  Dialog({ request: { expression }, onClose }) {
    const store = useEditorScreenStore()
    // The name lives in the store and not in the dialog's own state, so the field has to write
    // each change back there to show it.
    const name = useEditorScreen(model => model.dlQueryClassName)
    const { submit, failure, isRunning, forgetFailure, lateAnswer } = useSubmission(onClose)
    return (
      <DialogFrame
        lateAnswer={lateAnswer}
        title="Add Class to Ontology"
        subtitle="Create a defined class from this DL query expression"
        width="small"
        onClose={onClose}
        onSubmit={() => {
          // Repeats the condition of the button, so that a form submitted in another way does
          // nothing with a blank name either. Trimming serves the check alone: the action gets the
          // name as it was typed.
          if (name.trim()) submit(() => store.getState().addDlQueryClass(expression, name))
        }}
        footer={
          <>
            <Button onClick={onClose}>Cancel</Button>
            <Button look="primary" type="submit" busy={isRunning} disabled={!name.trim()}>
              Create Class
            </Button>
          </>
        }
      >
        <Field label="Class Name">
          {field => (
            <TextInput
              {...field}
              autoFocus
              placeholder="e.g., AdultPerson"
              value={name}
              onChange={event => {
                // The failure belonged to the name that was sent, so it goes as soon as that name
                // is changed.
                forgetFailure()
                store.setState({ dlQueryClassName: event.target.value })
              }}
            />
          )}
        </Field>
        <Field label="Definition">
          {field => <TextArea {...field} mono readOnly rows={3} value={expression} />}
        </Field>
        {failure && <Notice tone="error">{failure}</Notice>}
      </DialogFrame>
    )
  },
}
