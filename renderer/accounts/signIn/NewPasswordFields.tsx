/*
 * Supplies the two fields for choosing a password and the check to run before sending it. The
 * caller holds both values, gets a new pair on every keystroke, and calls `refuseNewPassword`
 * itself on submit; the fields do not check the rules.
 */
import { checkPasswordRules } from "../../../protocol/passwordRules.ts"
import { Field } from "../../ui/Field.tsx"
import { PasswordInput } from "../../ui/PasswordInput.tsx"

interface NewPassword {
  readonly password: string
  readonly confirmation: string
}

/** Why a new password cannot be sent. */
export function refuseNewPassword({ password, confirmation }: NewPassword): string | undefined {
  // A broken rule is told before a mismatch: if the password fails a rule and the confirmation
  // differs too, only the rule's message comes back. `undefined` means that the password may be
  // sent.
  return checkPasswordRules(password) ?? (password === confirmation ? undefined : "Passwords don't match.")
}

interface PasswordFieldText {
  readonly label: string
  /** Without one the label stands in the field. */
  readonly placeholder?: string
}

/** A new password, typed twice. */
export function NewPasswordFields({
  value,
  onChange,
  texts,
  disabled,
}: {
  readonly value: NewPassword
  readonly onChange: (value: NewPassword) => void
  readonly texts: Readonly<Record<keyof NewPassword, PasswordFieldText>>
  readonly disabled: boolean
}) {
  // The names serve as keys into both `texts` and `value`. The two fields come without a wrapper,
  // so the surrounding form spaces them like its own.
  return (["password", "confirmation"] as const).map(name => {
    const { label, placeholder } = texts[name]
    return (
      <Field
        key={name}
        label={label}
        hidesLabel={!placeholder}
        hint={
          name === "password" &&
          "Min 8 chars, with uppercase, lowercase, number, and special char (@#$%^&+=!)"
        }
      >
        {field => (
          <PasswordInput
            {...field}
            required
            autoComplete="new-password"
            placeholder={placeholder ?? label}
            disabled={disabled}
            value={value[name]}
            onChange={event => onChange({ ...value, [name]: event.target.value })}
          />
        )}
      </Field>
    )
  })
}
