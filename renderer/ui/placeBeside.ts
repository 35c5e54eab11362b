/** Puts a fixed element under the anchor, above it when there is no room, always inside the window. */
export function placeBeside(
  element: HTMLElement | null,
  anchor: DOMRect,
  align: "center" | "start" = "center",
) {
  if (!element) return
  const { width, height } = element.getBoundingClientRect()
  const gap = 6
  const below = anchor.bottom + gap
  const fitsBelow = below + height <= window.innerHeight - gap
  const top = fitsBelow ? below : Math.max(gap, anchor.top - gap - height)
  const wanted = align === "center" ? anchor.left + (anchor.width - width) / 2 : anchor.left
  const left = Math.min(Math.max(gap, wanted), Math.max(gap, window.innerWidth - width - gap))
  element.style.top = `${top}px`
  element.style.left = `${left}px`
}
