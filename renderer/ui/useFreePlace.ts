import { type RefObject, useEffect, useLayoutEffect } from "react"

const buttons = "button, a[href], input, select, [role=tab], [role=menuitem], [data-takes-clicks]"
/** A text can be typed on beside what covers a part of it, and a tree can be scrolled. */
const controls = `${buttons}, textarea, [contenteditable=true], [role=treeitem]`
/** Between the points at which something is looked for: no control is smaller. */
const grid = 18
const edge = 16
/** Of the menu and tab bars. */
const barHeight = 80

interface Place {
  readonly left: number
  readonly top: number
}

const floating = new Set<() => void>()

/** For what appears by itself: what lies there already makes room, now and whenever `isShown` turns. */
export function useClaimedPlace(isShown = true): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: what has come may have buttons
  useLayoutEffect(() => {
    for (const move of floating) move()
  }, [isShown])
}

/**
 * Moves what lies over the page to where it covers no control: from its corner on the right to the left, then on to
 * the other end of the window. It looks again when `content` changes, and when a dialog or a menu comes or goes.
 */
export function useFreePlace(
  element: RefObject<HTMLElement | null>,
  corner: "top" | "bottom",
  content: unknown,
): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: another content has another size
  useLayoutEffect(() => moveToFreePlace(element.current, corner), [content])
  useEffect(() => {
    const move = () => moveToFreePlace(element.current, corner)
    floating.add(move)
    for (const event of ["focusin", "resize"]) window.addEventListener(event, move)
    // A dialog that closes gives the focus back before it is gone.
    const dialogs = new MutationObserver(move)
    dialogs.observe(document.body, { childList: true })
    return () => {
      floating.delete(move)
      dialogs.disconnect()
      for (const event of ["focusin", "resize"]) window.removeEventListener(event, move)
    }
  }, [element, corner])
}

function moveToFreePlace(element: HTMLElement | null, corner: "top" | "bottom"): void {
  if (!element || element.childElementCount === 0) return
  const { width, height } = element.getBoundingClientRect()
  const isFreeOf =
    (covered: string) =>
    ({ left, top }: Place) => {
      for (let x = 0; x < width + grid; x += grid)
        for (let y = 0; y < height + grid; y += grid) {
          const found = document.elementFromPoint(left + Math.min(x, width), top + Math.min(y, height))
          if (found?.closest(covered)) return false
        }
      return true
    }
  // Otherwise it would find itself.
  element.style.visibility = "hidden"
  const places = [...placesFrom(corner, width, height)]
  const { left, top } = places.find(isFreeOf(controls)) ??
    places.find(isFreeOf(buttons)) ??
    places[0] ?? { left: edge, top: edge }
  Object.assign(element.style, { visibility: "", left: `${left}px`, top: `${top}px` })
}

function* placesFrom(corner: "top" | "bottom", width: number, height: number): Generator<Place> {
  const lowest = window.innerHeight - edge - height
  for (let row = 0; row <= lowest - barHeight; row += 2 * grid)
    for (let left = window.innerWidth - edge - width; left >= edge; left -= 4 * grid)
      yield { left, top: corner === "top" ? barHeight + row : lowest - row }
}
