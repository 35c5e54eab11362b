import { Field } from "../ui/Field.tsx"
import { TextArea } from "../ui/TextArea.tsx"

interface ExpressionAreaProps {
  readonly label: string
  readonly placeholder: string
  readonly value: string
  readonly onChange: (text: string) => void
}

/** A field for what is no class expression, such as a data range. */
export function ExpressionArea({ label, placeholder, value, onChange }: ExpressionAreaProps) {
  return (
    <Field label={label}>
      {field => (
        <TextArea
          {...field}
          mono
          placeholder={placeholder}
          value={value}
          onChange={event => onChange(event.target.value)}
        />
      )}
    </Field>
  )
}
