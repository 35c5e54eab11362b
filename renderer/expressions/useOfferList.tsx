import { type KeyboardEvent, type ReactNode, useEffect, useId, useState } from "react"
import type { ExpressionOffer } from "../../protocol/routes/edits.ts"
import { OfferList } from "./OfferList.tsx"
import { isWhole } from "./useExpressionOffers.ts"

/** What is offered below a field to complete the word at its cursor, and the keys that lead to it. */
export function useOfferList(
  found: readonly ExpressionOffer[],
  word: string,
  onTake: (offer: ExpressionOffer) => void,
) {
  const id = useId()
  const [isOpen, setOpen] = useState(false)
  const [chosen, choose] = useState<number | null>(null)
  // Another page may cover the field, which then loses the focus without a word.
  useEffect(() => () => setOpen(false), [])
  const isDone = found[0] !== undefined && isWhole(found[0], word)
  const offers = isOpen && !(isDone && found.length === 1) ? found : []
  // Enter means the field unless a word is unfinished.
  const active = Math.min(chosen ?? (word === "" || isDone ? -1 : 0), offers.length - 1)

  return {
    isShown: offers.length > 0,
    choose,
    setOpen,
    attributes: {
      "aria-autocomplete": "list",
      "aria-haspopup": "listbox",
      "aria-controls": offers.length > 0 ? id : undefined,
      "aria-activedescendant": offers[active] ? `${id}-${active}` : undefined,
    } as const,
    onKeyDown(event: KeyboardEvent): void {
      const offer = offers[active]
      if (event.key === "Escape" && offers.length > 0) setOpen(false)
      else if ((event.key === "Enter" || event.key === "Tab") && !event.shiftKey && offer) onTake(offer)
      else if (event.key === "ArrowDown" && offers.length > 0) choose((active + 1) % offers.length)
      else if (event.key === "ArrowUp" && offers.length > 0)
        choose(active <= 0 ? offers.length - 1 : active - 1)
      else return
      event.preventDefault()
    },
    /** `place` says where the word stands. */
    draw: (place: () => DOMRect): ReactNode =>
      offers.length > 0 && <OfferList {...{ id, place, offers, active, onTake }} />,
  }
}
