import { useState } from "react"
import { CreateButton } from "../dialogs/CreateButton.tsx"
import { useSubmission } from "../dialogs/useSubmission.ts"
import { Button } from "../ui/Button.tsx"
import { Field } from "../ui/Field.tsx"
import { TextInput } from "../ui/TextInput.tsx"

interface NewEntityFormProps {
  readonly caption: string
  readonly placeholder: string
  readonly onCreate: (name: string) => unknown
  readonly onClose: () => void
}

/** Names a new entity in the middle of a picker; a refused name stays with the reason. */
export function NewEntityForm({ caption, placeholder, onCreate, onClose }: NewEntityFormProps) {
  const [name, setName] = useState("")
  const { isRunning, failure, submit, forgetFailure, lateAnswer } = useSubmission(onClose)
  const create = () => {
    if (name.trim()) submit(() => onCreate(name.trim()))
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
            placeholder={placeholder}
            value={name}
            onChange={event => {
              setName(event.target.value)
              forgetFailure()
            }}
            onKeyDown={event => {
              if (event.key !== "Enter" && event.key !== "Escape") return
              // Neither key means the dialog around.
              event.preventDefault()
              event.stopPropagation()
              if (event.key === "Enter") create()
              else onClose()
            }}
          />
        )}
      </Field>
      <CreateButton className="mt-5.5" busy={isRunning} disabled={!name.trim()} onClick={create}>
        {isRunning ? "Creating..." : "Create"}
      </CreateButton>
      <Button className="mt-5.5" onClick={onClose}>
        Cancel
      </Button>
    </div>
  )
}
