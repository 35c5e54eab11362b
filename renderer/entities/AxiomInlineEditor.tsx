import { type KeyboardEvent, useState } from "react"
import { Button } from "../ui/Button.tsx"
import { TextArea } from "../ui/TextArea.tsx"

interface AxiomInlineEditorProps {
  readonly initialValue?: string
  readonly onSave: (text: string) => void | Promise<void>
  readonly onCancel: () => void
}

/** Takes an axiom as text, in the place where it stands. */
export function AxiomInlineEditor({ initialValue = "", onSave, onCancel }: AxiomInlineEditorProps) {
  const [text, setText] = useState(initialValue)
  const [isSaving, setSaving] = useState(false)
  // No effect: those run again after another page has covered this one, and would undo what was typed.
  const [offered, setOffered] = useState(initialValue)
  if (offered !== initialValue) {
    setOffered(initialValue)
    setText(initialValue)
  }

  const save = async () => {
    if (!text.trim() || isSaving) return
    setSaving(true)
    try {
      await onSave(text.trim())
    } catch {
      // Whoever saves tells why it failed; the text stays for another try.
    } finally {
      setSaving(false)
    }
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === "Escape") onCancel()
    if (event.key === "Enter" && (event.ctrlKey || event.metaKey)) void save()
  }
  return (
    <div className="flex flex-col gap-1.5 py-1.5">
      <TextArea
        mono
        autoFocus
        data-editing="axiom"
        aria-label="Axiom in Manchester syntax"
        placeholder="Enter Manchester syntax... e.g., hasTopping some MozzarellaTopping"
        style={{ height: 80 }}
        value={text}
        disabled={isSaving}
        onChange={event => setText(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <div className="flex justify-end gap-2">
        <Button size="small" disabled={isSaving} onClick={onCancel}>
          Cancel
        </Button>
        <Button size="small" look="primary" busy={isSaving} disabled={!text.trim()} onClick={save}>
          Save
        </Button>
      </div>
    </div>
  )
}
