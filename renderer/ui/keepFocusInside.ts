/**
 * For a part of the page whose buttons and fields go when they have done their work, such as an answered question: the
 * keyboard stays there, on the nearest list or what has `data-focus-home`, if there is one. Can be the `ref` of an
 * element with `tabIndex={-1}`.
 */
export function keepFocusInside(part: HTMLElement | null, isLost = isGone): () => void {
  const onFocusOut = ({ target, relatedTarget }: FocusEvent) => {
    if (relatedTarget || !(target instanceof HTMLElement)) return
    const around = placesAround(target).filter(place => part?.contains(place))
    queueMicrotask(() => {
      if (!isLost(target)) return
      for (const place of [...around.map(homeIn), part]) {
        // What is hidden, like another tab's list, takes no focus.
        if (document.activeElement === document.body) place?.focus()
      }
    })
  }
  part?.addEventListener("focusout", onFocusOut)
  return () => part?.removeEventListener("focusout", onFocusOut)
}

/**
 * Gives the focus back to what has it now or, once that can't take it any more, to the nearest list around its place.
 * Without one the keyboard begins at the tree again.
 */
export function rememberFocus(): () => void {
  const before = document.activeElement === document.body ? null : document.activeElement
  const part = before?.closest("section")
  const around = before ? placesAround(before).filter(place => part?.contains(place)) : []
  return () => {
    const tree = document.querySelector('#root [role="tree"]')
    for (const place of [before, ...around.map(homeIn), tree]) {
      if (place instanceof HTMLElement) place.focus()
      if (place && place === document.activeElement) return
    }
  }
}

/** Everything that holds the element inside the page, the nearest first. */
function placesAround(element: Element): readonly HTMLElement[] {
  const around: HTMLElement[] = []
  for (let place = element.parentElement; place && place !== document.body; place = place.parentElement) {
    around.push(place)
  }
  return around
}

function isGone(element: HTMLElement): boolean {
  return !element.isConnected || element.matches(":disabled")
}

function homeIn(place: HTMLElement): HTMLElement | null {
  return place.querySelector('[role="tree"], [role="listbox"], [data-focus-home], [data-focus-stop]')
}
