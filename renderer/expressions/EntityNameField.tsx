import { type KeyboardEvent, type RefObject, useEffect, useEffectEvent, useRef, useState } from "react"
import type { EntityWord } from "../../protocol/entities.ts"
import type { ReadName } from "../../protocol/routes/edits.ts"
import { apiClient } from "../core/apiClient.ts"
import { isWrittenIri } from "../core/iriNames.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { Field } from "../ui/Field.tsx"
import { TextInput } from "../ui/TextInput.tsx"
import { fits } from "./useExpressionOffers.ts"
import { useOfferList } from "./useOfferList.tsx"

/** What stands in the field. */
export interface TypedName {
  readonly text: string
  /** Of the entity that is called so. */
  readonly iri?: string | undefined
  /** Nothing is called so yet, and the field says it. */
  readonly isNew?: boolean
  /** Why it names no entity, as the field says. */
  readonly fault?: string | undefined
}

interface EntityNameFieldProps {
  readonly copy: OntologyCopy | undefined
  readonly type: EntityWord
  readonly label: string
  readonly placeholder: string
  readonly value: TypedName
  readonly onChange: (value: TypedName) => void
  readonly ref?: RefObject<HTMLInputElement | null>
  /** Where Enter leads, in place of confirming the form. */
  readonly next?: RefObject<HTMLElement | null> | undefined
}

/** Takes the name of one entity. It offers the known ones and says when the name is that of none or of several. */
export function EntityNameField(props: EntityNameFieldProps) {
  const { copy, type, label, placeholder, value, onChange, next } = props
  const ownField = useRef<HTMLInputElement>(null)
  const field = props.ref ?? ownField
  const [answer, setAnswer] = useState<ReadName>({ offers: [] })
  const { text, iri, isNew, fault } = value

  const follow = useEffectEvent((read: ReadName) => {
    setAnswer(read)
    // What was picked from a list stays, though others are called the same.
    if (!iri && text.trim() !== "") onChange(namedBy(text, read))
  })
  useEffect(() => {
    if (!copy) return
    const request = new AbortController()
    readEntityName(copy, type, text, request.signal).then(
      read => !request.signal.aborted && follow(read),
      // Whoever types can go on without help.
      () => undefined,
    )
    return () => request.abort()
  }, [copy, type, text])

  const found = answer.offers.filter(offer => fits(offer, text.trim()))
  const list = useOfferList(found, text, offer => {
    onChange({ text: offer.label, iri: offer.iri })
    list.setOpen(false)
    next?.current?.focus()
  })
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === "ArrowDown" && !list.isShown) {
      event.preventDefault()
      list.setOpen(true)
      list.choose(0)
    } else list.onKeyDown(event)
    if (event.key !== "Enter" || event.defaultPrevented || !next?.current || text === "") return
    event.preventDefault()
    next.current.focus()
  }

  return (
    <Field
      label={label}
      error={fault}
      hint={isNew && `New: there is no ${label.toLowerCase()} “${text.trim()}” yet.`}
    >
      {tied => (
        <>
          <TextInput
            {...tied}
            {...list.attributes}
            ref={field}
            placeholder={placeholder}
            value={text}
            onChange={({ target }) => {
              onChange({ text: target.value })
              list.choose(null)
              list.setOpen(target.value !== "")
            }}
            onKeyDown={onKeyDown}
            onBlur={() => list.setOpen(false)}
          />
          {list.draw(() => field.current!.getBoundingClientRect())}
        </>
      )}
    </Field>
  )
}

function readEntityName(
  copy: OntologyCopy,
  type: EntityWord,
  name: string,
  signal?: AbortSignal,
): Promise<ReadName> {
  return apiClient.request("POST /api/ontology/{pid}/expression/name", {
    copy,
    body: { name, type },
    ...(signal && { signal }),
  })
}

function namedBy(text: string, { iri, isShared, otherType }: ReadName): TypedName {
  const fault = isShared
    ? `Several entities are called “${text.trim()}”. Choose one of them from the list.`
    : otherType && `“${text.trim()}” is ${calledByType[otherType]}.`
  return { text, iri, isNew: !iri && !fault && !isWrittenIri(text), fault }
}

const calledByType: Readonly<Record<EntityWord, string>> = {
  class: "a class",
  objectProperty: "an object property",
  dataProperty: "a data property",
  annotationProperty: "an annotation property",
  datatype: "a datatype",
  individual: "an individual",
}

/** The name of an entity, also when the field could not look it up yet; rejects when it is no name for one. */
export async function lookUpName(copy: OntologyCopy, type: EntityWord, value: TypedName): Promise<TypedName> {
  if (value.iri || value.isNew) return value
  const named = namedBy(value.text, await readEntityName(copy, type, value.text))
  if (named.fault) throw new Error(named.fault)
  return named
}
