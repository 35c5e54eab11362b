/*
 * A labelled text area with a counter beside its hint. The text lives with the caller: each edit
 * goes out through `onChange` and comes back as `value`, which the counter measures too.
 */
import { Field } from "../ui/Field.tsx"
import { TextArea } from "../ui/TextArea.tsx"
import { LengthCounter } from "./LengthCounter.tsx"

/**
 * Shared by counter and text area, so that both name the same limit. The counter changes colour
 * from 901 characters on.
 */
const longest = 1000

/** What a project or workspace is for, in the user's own words. */
export function DescriptionField({
  label,
  hint,
  placeholder,
  value,
  onChange,
  disabled = false,
}: {
  readonly label: string
  readonly hint: string
  readonly placeholder: string
  readonly value: string
  readonly onChange: (value: string) => void
  readonly disabled?: boolean
}) {
  return (
    <Field
      label={label}
      hint={
        <span className="flex justify-between gap-3">
          {hint}
          <LengthCounter text={value} max={longest} warnAbove={900} />
        </span>
      }
    >
      {field => (
        <TextArea
          {...field}
          rows={3}
          maxLength={longest}
          placeholder={placeholder}
          disabled={disabled}
          value={value}
          onChange={event => onChange(event.target.value)}
        />
      )}
    </Field>
  )
}
