import { Search } from "lucide-react"
import type { ComponentProps } from "react"
import { TextInput } from "./TextInput.tsx"

interface SearchInputProps extends Pick<ComponentProps<typeof TextInput>, "autoFocus" | "className"> {
  readonly placeholder: string
  /** For screen readers, when the placeholder does not say it. */
  readonly label?: string
  readonly value: string
  readonly onChange: (text: string) => void
  readonly onEnter?: () => void
}

/** Narrows the list below it. Enter never submits the form around it. */
export function SearchInput({ placeholder, label, onChange, onEnter, ...rest }: SearchInputProps) {
  return (
    <TextInput
      {...rest}
      isQuiet
      type="search"
      icon={<Search size={13} />}
      aria-label={label ?? placeholder.replace("...", "")}
      placeholder={placeholder}
      onChange={event => onChange(event.target.value)}
      onKeyDown={event => {
        if (event.key !== "Enter") return
        event.preventDefault()
        onEnter?.()
      }}
    />
  )
}
