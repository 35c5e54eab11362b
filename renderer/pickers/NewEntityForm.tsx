import { type KeyboardEvent, use, useState } from "react"
import { EntityPreferencesContext } from "../core/entityPreferences.tsx"
import { CreateButton } from "../dialogs/CreateButton.tsx"
import { useSubmission } from "../editing/useSubmission.ts"
import { Button } from "../ui/Button.tsx"
import { Field } from "../ui/Field.tsx"
import { TextInput } from "../ui/TextInput.tsx"

interface NewEntityFormProps {
  readonly caption: string
  readonly placeholder: string
  /** The label comes from a field of its own where the name is an IRI. */
  readonly onCreate: (name: string, label?: string) => unknown
  readonly onClose: () => void
}

/** Names a new entity in the middle of a picker; a refused name stays with the reason. */
export function NewEntityForm({ caption, placeholder, onCreate, onClose }: NewEntityFormProps) {
  const [name, setName] = useState("")
  const [label, setLabel] = useState("")
  const isIriTyped = use(EntityPreferencesContext)?.preferences.autoGenerateIRI === false
  const { isRunning, failure, submit, forgetFailure, lateAnswer } = useSubmission(onClose)
  const create = () => {
    if (name.trim()) submit(() => onCreate(name.trim(), label.trim() || undefined))
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== "Enter" && event.key !== "Escape") return
    // Neither key means the dialog around.
    event.preventDefault()
    event.stopPropagation()
    if (event.key === "Enter") create()
    else onClose()
  }
  return (
    <div className="mx-2 my-1 flex items-start gap-2 rounded bg-sunken p-2">
      <Field
        label={caption}
        hint={lateAnswer ? "The server has not answered yet" : "Press Enter to create, Escape to cancel"}
        error={failure ?? undefined}
        className="min-w-0 flex-1"
      >
        {field => (
          <TextInput
            {...field}
            autoFocus
            placeholder={isIriTyped ? "Full IRI" : placeholder}
            value={name}
            onChange={event => {
              setName(event.target.value)
              forgetFailure()
            }}
            onKeyDown={onKeyDown}
          />
        )}
      </Field>
      {isIriTyped && (
        <Field label="rdfs:label" className="min-w-0 flex-1">
          {field => (
            <TextInput
              {...field}
              value={label}
              onChange={({ target }) => setLabel(target.value)}
              onKeyDown={onKeyDown}
            />
          )}
        </Field>
      )}
      <CreateButton className="mt-5.5" busy={isRunning} disabled={!name.trim()} onClick={create}>
        {isRunning ? "Creating..." : "Create"}
      </CreateButton>
      <Button className="mt-5.5" onClick={onClose}>
        Cancel
      </Button>
    </div>
  )
}
