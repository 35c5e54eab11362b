/*
 * Asks for a single line of text and hands the trimmed result to onConfirm, after an optional
 * check that may be synchronous or awaited. Submitting goes through trimming, the required test
 * and validate, and ends in either a message under the field or onConfirm. A ref remembers which
 * text is being checked, so an answer that arrives after further typing or after unmounting is
 * dropped. The component never closes itself: isOpen belongs to the opener, which must react to
 * onConfirm and onCancel.
 */
import { useEffect, useRef, useState } from "react"
import { Button } from "../ui/Button.tsx"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { Field } from "../ui/Field.tsx"
import { selectFileStem } from "../ui/selectFileStem.ts"
import { TextInput } from "../ui/TextInput.tsx"

interface PromptDialogProps {
  readonly isOpen: boolean
  readonly title: string
  readonly message?: string
  readonly defaultValue?: string
  readonly placeholder?: string
  readonly confirmLabel?: string
  readonly cancelLabel?: string
  /** Gives the reason why the trimmed text does not do, or nothing. */
  readonly validate?: (text: string) => PromptRefusal | Promise<PromptRefusal>
  readonly onConfirm: (text: string) => void
  readonly onCancel: () => void
}

/**
 * Any falsy value accepts the text, the empty string included; a non-empty string is shown as the
 * error.
 */
type PromptRefusal = string | null | undefined

/** Asks for one line of text; its opener closes it. */
export function PromptDialog({ isOpen, ...rest }: PromptDialogProps) {
  // The key starts afresh when another default text arrives.
  return isOpen ? <OpenPrompt key={rest.defaultValue} {...rest} /> : null
}

function OpenPrompt({
  title,
  message,
  defaultValue = "",
  placeholder,
  confirmLabel = "OK",
  cancelLabel = "Cancel",
  validate,
  onConfirm,
  onCancel,
}: Omit<PromptDialogProps, "isOpen">) {
  const input = useRef<HTMLInputElement>(null)
  const [text, setText] = useState(defaultValue)
  const [error, setError] = useState<PromptRefusal>(null)
  const [isChecking, setIsChecking] = useState(false)
  /** The text whose check is awaited; dropped when the user types on or leaves. */
  const checkedText = useRef<string | null>(null)

  useEffect(() => {
    if (input.current) selectFileStem(input.current)
    return () => {
      checkedText.current = null
    }
  }, [])

  const type = (next: string) => {
    // Must be cleared here, or the answer for the earlier text could confirm it or put an error
    // under the new one. The busy state ends as well, so the new text can be submitted without
    // waiting.
    checkedText.current = null
    setIsChecking(false)
    setText(next)
    setError(null)
  }

  const submit = async () => {
    const trimmed = text.trim()
    if (!trimmed) return setError("This field is required.")
    // Without validate the answer is undefined, which falls through to onConfirm below.
    const answer = validate?.(trimmed)
    if (answer instanceof Promise) {
      checkedText.current = trimmed
      setIsChecking(true)
      const refusal = await answer
      // The ref is read again after the wait because this closure still holds the old text: with
      // "a" submitted and "ab" typed since, the ref is null and the answer for "a" ends here.
      if (checkedText.current !== trimmed) return
      setIsChecking(false)
      return refusal ? setError(refusal) : onConfirm(trimmed)
    }
    if (answer) setError(answer)
    else onConfirm(trimmed)
  }

  return (
    <DialogFrame
      title={title}
      width="small"
      hasCross={false}
      onClose={onCancel}
      onSubmit={() => {
        // Enter can submit the form again while a check is awaited; this keeps a second check from
        // starting.
        if (!isChecking) void submit()
      }}
      footer={
        <>
          <Button onClick={onCancel}>{cancelLabel}</Button>
          <Button look="primary" type="submit" busy={isChecking}>
            {confirmLabel}
          </Button>
        </>
      }
    >
      <Field label={message ?? <span className="sr-only">{title}</span>} error={error}>
        {field => (
          <TextInput
            {...field}
            ref={input}
            autoFocus
            value={text}
            placeholder={placeholder}
            onChange={event => type(event.target.value)}
          />
        )}
      </Field>
    </DialogFrame>
  )
}
