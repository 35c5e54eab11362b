import { type ComponentProps, type KeyboardEvent, useId, useRef, useState } from "react"
import type { ExpressionOffer } from "../../protocol/routes/edits.ts"
import { typeOver } from "../editing/textFields.ts"
import { Field } from "../ui/Field.tsx"
import { TextArea } from "../ui/TextArea.tsx"
import { ExpressionStatus } from "./ExpressionStatus.tsx"
import { OfferList } from "./OfferList.tsx"
import { isWhole, useExpressionOffers } from "./useExpressionOffers.ts"

interface ExpressionFieldProps extends Omit<ComponentProps<"textarea">, "value" | "onChange"> {
  /** Whose names are offered and checked; without it the field only takes text. */
  readonly projectId: string | undefined
  readonly value: string
  readonly onChange: (text: string) => void
  readonly label: string
}

/**
 * Takes class expressions in Manchester syntax, several with a blank line between. It offers what can stand at the
 * cursor and tells whether the server understands the text.
 */
export function ExpressionField({ projectId, value, onChange, label, ...attributes }: ExpressionFieldProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const listId = useId()
  const [cursor, setCursor] = useState<number | null>(null)
  const [isOpen, setOpen] = useState(false)
  const [chosen, setChosen] = useState<number | null>(null)

  const start = cursor === null ? 0 : startOfExpression(value, cursor)
  const typed = cursor === null ? null : value.slice(start, cursor)
  const found = useExpressionOffers(projectId, typed)
  const word = typed?.slice(found[0]?.start) ?? ""
  const isDone = found[0] !== undefined && isWhole(found[0], word)
  const offers = isOpen && !(isDone && found.length === 1) ? found : []
  // Enter ends the line unless a word is unfinished.
  const active = Math.min(chosen ?? (word === "" || isDone ? -1 : 0), offers.length - 1)

  const follow = () => {
    setCursor(field.current?.selectionEnd ?? null)
    setChosen(null)
  }
  const take = ({ start: offered, text, iri, type }: ExpressionOffer) => {
    if (!field.current || cursor === null) return
    const isFollowed = iri === undefined || type === "objectProperty" || type === "dataProperty"
    typeOver(field.current, start + offered, cursor, isFollowed ? `${text} ` : text)
    // Behind a word or a property something has to follow.
    setOpen(isFollowed)
  }

  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    // Keys belong to the input method until a word of another script is complete.
    if (event.nativeEvent.isComposing) return
    const isCommand = event.ctrlKey || event.metaKey
    const offer = offers[active]
    // That means the form around the field.
    if (isCommand && event.key === "Enter") return setOpen(false)
    if (isCommand && event.key === " ") {
      follow()
      setOpen(true)
    } else if (event.key === "Escape" && offers.length > 0) setOpen(false)
    else if ((event.key === "Enter" || event.key === "Tab") && !event.shiftKey && offer) take(offer)
    else if (event.key === "ArrowDown" && offers.length > 0) setChosen((active + 1) % offers.length)
    else if (event.key === "ArrowUp" && offers.length > 0)
      setChosen(active <= 0 ? offers.length - 1 : active - 1)
    else return
    event.preventDefault()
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
            aria-autocomplete="list"
            aria-haspopup="listbox"
            aria-controls={offers.length > 0 ? listId : undefined}
            aria-activedescendant={offers[active] ? `${listId}-${active}` : undefined}
            onChange={({ target }) => {
              onChange(target.value)
              follow()
              setOpen(target.value[target.selectionEnd - 1] !== "\n")
            }}
            onKeyDown={onKeyDown}
            // Asked for the first time, the server puts the names in order.
            onFocus={follow}
            onBlur={() => setOpen(false)}
            onPointerDown={() => setOpen(false)}
            onSelect={({ currentTarget }) => {
              if (currentTarget.selectionEnd !== cursor) setOpen(false)
            }}
          />
          {field.current && offers[0] && (
            <OfferList
              id={listId}
              field={field.current}
              position={start + offers[0].start}
              offers={offers}
              active={active}
              onTake={take}
            />
          )}
          {projectId !== undefined && <ExpressionStatus projectId={projectId} text={value} />}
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
