/** Puts a fixed element under the anchor, above it when there is no room, always inside the window. */
export function placeBeside(
  element: HTMLElement | null,
  anchor: DOMRect,
  align: "center" | "start" | "end" = "center",
) {
  if (!element) return
  const { width, height } = element.getBoundingClientRect()
  const gap = 6
  const below = anchor.bottom + gap
  const fitsBelow = below + height <= window.innerHeight - gap
  const top = fitsBelow ? below : Math.max(gap, anchor.top - gap - height)
  const room = anchor.width - width
  const wanted = anchor.left + { start: 0, center: room / 2, end: room }[align]
  const left = Math.min(Math.max(gap, wanted), Math.max(gap, window.innerWidth - width - gap))
  element.style.top = `${top}px`
  element.style.left = `${left}px`
}
