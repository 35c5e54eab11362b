import { useState } from "react"
import { Field } from "../../ui/Field.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import type { NumberSetting } from "../settings.ts"

/** A number that is stored while it is typed, within its bounds; the field shows it once it is left. */
export function NumberSettingRow({
  label,
  helperText,
  step,
  setting,
}: {
  readonly label: string
  readonly helperText: string
  readonly step: number
  readonly setting: NumberSetting
}) {
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <Field label={label} hint={helperText}>
      {field => (
        <TextInput
          {...field}
          type="number"
          min={setting.min}
          max={setting.max}
          step={step}
          value={typed ?? setting.get()}
          onChange={event => {
            const text = event.target.value
            setTyped(text)
            if (text.trim() && Number.isFinite(Number(text))) setting.save(Number(text))
          }}
          onBlur={() => setTyped(null)}
        />
      )}
    </Field>
  )
}
