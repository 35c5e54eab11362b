import { type ComponentProps, type KeyboardEvent, useRef, useState } from "react"
import type { ExpressionOffer } from "../../protocol/routes/edits.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { typeOver } from "../editing/textFields.ts"
import { Field } from "../ui/Field.tsx"
import { TextArea } from "../ui/TextArea.tsx"
import { caretBox } from "./caretBox.ts"
import { ExpressionStatus } from "./ExpressionStatus.tsx"
import { useExpressionOffers } from "./useExpressionOffers.ts"
import { useOfferList } from "./useOfferList.tsx"

interface ExpressionFieldProps extends Omit<ComponentProps<"textarea">, "value" | "onChange"> {
  /** Whose names are offered and checked; without it the field only takes text. */
  readonly copy: OntologyCopy | undefined
  readonly value: string
  readonly onChange: (text: string) => void
  readonly label: string
  /** Somebody else shows what is wrong with the text. */
  readonly isFaultTold?: boolean
}

/**
 * Takes class expressions in Manchester syntax, several with a blank line between. It offers what can stand at the
 * cursor and tells whether the server understands the text.
 */
export function ExpressionField({
  copy,
  value,
  onChange,
  label,
  isFaultTold = false,
  ...attributes
}: ExpressionFieldProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const [cursor, setCursor] = useState<number | null>(null)

  const start = cursor === null ? 0 : startOfExpression(value, cursor)
  const typed = cursor === null ? null : value.slice(start, cursor)
  const found = useExpressionOffers(copy, typed)
  const word = typed?.slice(found[0]?.start) ?? ""
  const list = useOfferList(found, word, take)

  const follow = () => {
    setCursor(field.current?.selectionEnd ?? null)
    list.choose(null)
  }
  function take({ start: offered, text, iri, type }: ExpressionOffer) {
    if (!field.current || cursor === null) return
    const isFollowed = iri === undefined || type === "objectProperty" || type === "dataProperty"
    typeOver(field.current, start + offered, cursor, isFollowed ? `${text} ` : text)
    // Behind a word or a property something has to follow.
    list.setOpen(isFollowed)
  }

  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    const isCommand = event.ctrlKey || event.metaKey
    // That means the form around the field.
    if (isCommand && event.key === "Enter") return list.setOpen(false)
    if (isCommand && event.key === " ") {
      event.preventDefault()
      follow()
      list.setOpen(true)
    } else list.onKeyDown(event)
  }

  return (
    <Field label={label}>
      {tied => (
        <>
          <TextArea
            mono
            {...attributes}
            {...tied}
            ref={field}
            value={value}
            {...list.attributes}
            onChange={({ target }) => {
              onChange(target.value)
              follow()
              list.setOpen(target.value[target.selectionEnd - 1] !== "\n")
            }}
            onKeyDown={onKeyDown}
            // Asked for the first time, the server puts the names in order.
            onFocus={follow}
            onBlur={() => list.setOpen(false)}
            onPointerDown={() => list.setOpen(false)}
            onSelect={({ currentTarget }) => {
              if (currentTarget.selectionEnd !== cursor) list.setOpen(false)
            }}
          />
          {list.draw(() => caretBox(field.current!, start + (found[0]?.start ?? 0)))}
          {copy !== undefined && !isFaultTold && (
            <ExpressionStatus
              copy={copy}
              text={value}
              choosingFrom={list.isShown ? start + (found[0]?.start ?? 0) : undefined}
            />
          )}
        </>
      )}
    </Field>
  )
}

/** Where the expression begins in which the cursor stands. */
function startOfExpression(text: string, cursor: number): number {
  const before = text.slice(0, cursor)
  return before.length - (before.split(/\n\s*\n/).at(-1) ?? "").length
}
