import type { KeyboardEvent } from "react"

/** Marks the element of a card or row that opens it, for `moveBetweenCards`. */
export const CARD_OPENER = "[data-open]"

/** Lets the arrow keys walk over a list of cards, in as many columns as it has just now. */
export function moveBetweenCards(event: KeyboardEvent<HTMLElement>) {
  const target = event.target
  if (!(target instanceof HTMLElement) || !target.matches(CARD_OPENER)) return
  const cards = [...event.currentTarget.children].filter(child => child instanceof HTMLElement)
  const current = cards.findIndex(card => card.contains(target))
  const columns = cards.filter(card => card.offsetTop === cards[0]?.offsetTop).length
  const next = {
    ArrowLeft: current - 1,
    ArrowRight: current + 1,
    ArrowUp: current - columns,
    ArrowDown: current + columns,
    Home: 0,
    End: cards.length - 1,
  }[event.key]
  if (next === undefined) return
  event.preventDefault()
  cards[next]?.querySelector<HTMLElement>(CARD_OPENER)?.focus()
}
