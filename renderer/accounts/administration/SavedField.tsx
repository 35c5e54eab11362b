import { type ComponentProps, useState } from "react"
import { Field } from "../../ui/Field.tsx"
import { TextInput } from "../../ui/TextInput.tsx"

/** A field that is saved when the focus leaves it, if its value has changed. What could not be saved stays in it. */
export function SavedField({
  label,
  value,
  onSave,
  ...rest
}: {
  readonly label: string
  readonly value: string
  readonly onSave: (value: string) => Promise<boolean>
} & Pick<ComponentProps<"input">, "type" | "placeholder" | "disabled">) {
  const [typed, setTyped] = useState<string | null>(null)
  const save = async () => {
    if (typed === null) return
    if (typed === value || (await onSave(typed))) setTyped(current => (current === typed ? null : current))
  }
  return (
    <Field label={label} className="min-w-40 flex-1">
      {field => (
        <TextInput
          {...field}
          {...rest}
          value={typed ?? value}
          onChange={event => setTyped(event.target.value)}
          onBlur={() => void save()}
        />
      )}
    </Field>
  )
}
