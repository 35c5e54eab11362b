import type { KeyboardEvent } from "react"

/** Marks what the arrow keys move between: the headings and rows of an entity editor. */
export const focusStop = { "data-focus-stop": true, tabIndex: 0 } as const

/** Moves the focus to the heading or row before or after this one; false for other keys. */
export function focusNeighbour(event: KeyboardEvent<HTMLElement>): boolean {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (!step) return false
  const stops = [...document.querySelectorAll<HTMLElement>("[data-focus-stop]")]
  stops[stops.indexOf(event.currentTarget) + step]?.focus()
  return true
}
