/**
 * Finds the screen position of a character in a textarea by laying out the same text in a hidden
 * block. The styles listed here are copied to it because they affect where lines break and how
 * high they are.
 */
const copiedStyles = [
  "boxSizing",
  "width",
  "paddingTop",
  "paddingRight",
  "paddingBottom",
  "paddingLeft",
  "borderTopWidth",
  "borderRightWidth",
  "borderBottomWidth",
  "borderLeftWidth",
  "borderStyle",
  "fontFamily",
  "fontSize",
  "fontWeight",
  "fontStyle",
  "lineHeight",
  "letterSpacing",
  "tabSize",
] as const

/** Where a letter of a text field stands on the screen: fields do not tell, but an equal block does. */
export function caretBox(field: HTMLTextAreaElement, position: number): DOMRect {
  const looks = getComputedStyle(field)
  const copy = document.createElement("div")
  for (const name of copiedStyles) copy.style[name] = looks[name]
  Object.assign(copy.style, {
    position: "fixed",
    top: "0",
    left: "0",
    visibility: "hidden",
    whiteSpace: "pre-wrap",
    overflowWrap: "break-word",
  })
  const letter = document.createElement("span")
  // The whole rest goes in, so that a word wraps as in the field. At the end of the text, the dot
  // gives something to measure.
  letter.textContent = field.value.slice(position) || "."
  copy.append(field.value.slice(0, position), letter)
  document.body.append(copy)
  // The rest may span several lines; its first box is where the letter stands.
  const [inCopy] = letter.getClientRects()
  copy.remove()
  const { left, top } = field.getBoundingClientRect()
  if (!inCopy) return new DOMRect(left, top)
  return new DOMRect(
    left + inCopy.left - field.scrollLeft,
    top + inCopy.top - field.scrollTop,
    0,
    inCopy.height,
  )
}
