/*
 * Wraps a text field whose trailing eye button flips one state, which sets the field's type
 * together with the button's label and icon.
 */
import { Eye, EyeOff } from "lucide-react"
import { type ComponentProps, useState } from "react"
import { IconButton } from "./IconButton.tsx"
import { TextInput } from "./TextInput.tsx"

/** A password that its user can look at; the Tab key goes past the eye. */
export function PasswordInput({
  disabled,
  ...rest
}: Omit<ComponentProps<typeof TextInput>, "type" | "trailing">) {
  // Starts hidden at each mount. Only the type changes, so the same field stays in place with its
  // text.
  const [isVisible, setIsVisible] = useState(false)
  return (
    <TextInput
      {...rest}
      disabled={disabled}
      type={isVisible ? "text" : "password"}
      trailing={
        <IconButton
          size="small"
          tabIndex={-1}
          disabled={disabled}
          label={isVisible ? "Hide password" : "Show password"}
          icon={isVisible ? <EyeOff size={14} /> : <Eye size={14} />}
          onClick={() => setIsVisible(!isVisible)}
        />
      }
    />
  )
}
