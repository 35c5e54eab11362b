/*
 * Edits a list of short texts, such as emails or domains, with a field to add one and a button on
 * each entry to remove it. The entries belong to the parent; only the text being typed is kept
 * here. A submitted text is normalized, checked against the present entries and passed to `onAdd`,
 * whose result decides whether the field is emptied.
 */
import { Plus, X } from "lucide-react"
import { useState } from "react"
import { Field } from "../../ui/Field.tsx"
import { IconButton } from "../../ui/IconButton.tsx"
import { TextInput } from "../../ui/TextInput.tsx"

interface AllowedListProps {
  readonly label: string
  readonly entries: readonly string[]
  /** Stands before each entry. */
  readonly prefix?: string
  readonly emptyText: string
  readonly placeholder: string
  readonly addLabel: string
  readonly disabled: boolean
  /** The entry as it is kept; nothing when the text is none. */
  readonly read: (text: string) => string | undefined
  /**
   * Resolves to whether the entry was saved; on false the typed text stays for another try.
   */
  readonly onAdd: (entry: string) => Promise<boolean>
  readonly onRemove: (entry: string) => void
}

/** Who may still sign in; typed texts stay in the field until they are saved. */
export function AllowedList({
  label,
  entries,
  prefix = "",
  emptyText,
  placeholder,
  addLabel,
  disabled,
  read,
  onAdd,
  onRemove,
}: AllowedListProps) {
  const [text, setText] = useState("")
  const add = async () => {
    const entry = read(text.trim().toLowerCase())
    if (!entry || entries.includes(entry)) return
    // The field stays editable while the save runs. It is emptied only if it still holds the
    // submitted text, so anything typed in the meantime survives.
    if (await onAdd(entry)) setText(current => (current === text ? "" : current))
  }
  // The list comes first in the document, but `order-1` places it below the form on the screen.
  return (
    <div className="flex flex-col gap-2">
      {entries.length > 0 && (
        <ul aria-label={label} className="order-1 flex flex-wrap gap-1.5">
          {entries.map(entry => (
            <li
              key={entry}
              className="inline-flex max-w-full items-center gap-1 rounded-full bg-hover pr-1 pl-2.5"
            >
              <span className="truncate">{prefix + entry}</span>
              <IconButton
                size="small"
                label={`Remove ${prefix}${entry}`}
                icon={<X size={12} />}
                onClick={() => onRemove(entry)}
              />
            </li>
          ))}
        </ul>
      )}
      <form
        noValidate
        className="flex items-end gap-2"
        onSubmit={event => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          if (!disabled) void add()
        }}
      >
        <Field label={label} hint={entries.length === 0 && emptyText} className="flex-1">
          {field => (
            <span className="flex items-center gap-2">
              <TextInput
                {...field}
                placeholder={placeholder}
                value={text}
                onChange={event => setText(event.target.value)}
              />
              <IconButton
                type="submit"
                label={addLabel}
                icon={<Plus size={16} />}
                disabled={disabled || !text.trim()}
              />
            </span>
          )}
        </Field>
      </form>
    </div>
  )
}
