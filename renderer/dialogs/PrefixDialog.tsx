/*
 * Adds or edits the binding of a prefix to a namespace. The two texts live in local state, seeded
 * from the edited mapping if there is one, and go to onSave through useSubmission. A missing text
 * is treated as a failed submission instead of disabling the button, so it appears in the same
 * notice as a failure to save.
 */
import { useState } from "react"
import type { PrefixMapping } from "../../protocol/routes/header.ts"
import { useSubmission } from "../editing/useSubmission.ts"
import { Button } from "../ui/Button.tsx"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { Field } from "../ui/Field.tsx"
import { IriInput } from "../ui/IriInput.tsx"
import { Notice } from "../ui/Notice.tsx"
import { TextInput } from "../ui/TextInput.tsx"

interface PrefixDialogProps {
  /** The mapping to edit; none to add one. */
  readonly edited: PrefixMapping | undefined
  readonly onClose: () => void
  readonly onSave: (prefix: string, namespace: string) => Promise<void>
}

/** Binds a prefix to a namespace. */
export function PrefixDialog({ edited, onClose, onSave }: PrefixDialogProps) {
  // The mapping is read only for the first render; later changes of it do not touch the typed
  // text.
  const [prefix, setPrefix] = useState(edited?.prefix ?? "")
  const [namespace, setNamespace] = useState(edited?.namespace ?? "")
  const { isRunning, failure, submit, forgetFailure, lateAnswer } = useSubmission(onClose)
  // One empty text is enough: prefix "ex" with namespace "" is incomplete.
  const isIncomplete = !prefix || !namespace
  const save = async () => {
    // Thrown before onSave is called, so an incomplete mapping does not reach the caller.
    if (isIncomplete) throw new Error("Both prefix and namespace are required.")
    await onSave(prefix, namespace)
  }
  return (
    <DialogFrame
      lateAnswer={lateAnswer}
      title={edited ? "Edit Prefix" : "Add Prefix"}
      closesOnBackdrop={false}
      onClose={onClose}
      onSubmit={() => submit(save)}
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button look="primary" type="submit" busy={isRunning}>
            {edited ? "Update Prefix" : "Add Prefix"}
          </Button>
        </>
      }
    >
      <Field label="Prefix">
        {field => (
          <TextInput
            {...field}
            mono
            autoFocus
            placeholder="owl"
            value={prefix}
            onChange={event => {
              // Editing either field clears the failure. Otherwise, emptying a field after a
              // failed save would put the title "Validation Error" over a message about something
              // else.
              forgetFailure()
              setPrefix(event.target.value)
            }}
          />
        )}
      </Field>
      <Field label="Namespace IRI">
        {field => (
          <IriInput
            {...field}
            placeholder="http://www.w3.org/2002/07/owl#"
            value={namespace}
            onChange={event => {
              forgetFailure()
              setNamespace(event.target.value)
            }}
          />
        )}
      </Field>
      {failure && (
        <Notice tone="error" title={isIncomplete && "Validation Error"}>
          {failure}
        </Notice>
      )}
    </DialogFrame>
  )
}
