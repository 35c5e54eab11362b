import type { KeyboardEvent } from "react"

/** Marks what the arrow keys move between: the headings and rows of an entity editor. */
export const focusStop = { "data-focus-stop": true, tabIndex: 0 } as const

function focusStops(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>("[data-focus-stop]")]
}

/** Moves the focus to the heading or row before or after this one; false for other keys. */
export function focusNeighbour(event: KeyboardEvent<HTMLElement>): boolean {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (!step) return false
  const stops = focusStops()
  stops[stops.indexOf(event.currentTarget) + step]?.focus()
  return true
}

/** Gives what puts the focus back to the place of a row that may be gone by then. */
export function rememberPlace(row: HTMLElement): () => void {
  const place = focusStops().indexOf(row)
  const restore = () => {
    const stop = focusStops()[place] ?? focusStops().at(-1)
    // Nothing takes the focus before the editor has drawn that it is done.
    if (stop?.closest("[inert]")) requestAnimationFrame(restore)
    else if (document.activeElement === document.body) stop?.focus()
  }
  // By then the row is gone from the page.
  return () => void requestAnimationFrame(restore)
}
