/** A text in any of the four kinds of quotes; a short one that nobody has closed ends with its line. */
export const quotedText = [
  String.raw`"""(?:[^"\\]+|\\.|"(?!""))*(?:"""|$)`,
  String.raw`'''(?:[^'\\]+|\\.|'(?!''))*(?:'''|$)`,
  String.raw`"(?:[^"\\\n]+|\\.)*"?`,
  String.raw`'(?:[^'\\\n]+|\\.)*'?`,
].join("|")

/** Strings, IRIs, brackets and everything that may separate something. */
const tokens = new RegExp(`${quotedText}|<[^>]*(?:>|$)|[[\\](),;]`, "gs")

/** Cuts a text at a separator that stands outside strings, IRIs and brackets. */
export function splitTopLevel(text: string, separator: "," | ";"): readonly string[] {
  const pieces: string[] = []
  let depth = 0
  let start = 0
  for (const match of text.matchAll(tokens)) {
    const token = match[0]
    if (token === "[" || token === "(") depth++
    else if (token === "]" || token === ")") depth--
    else if (token === separator && depth === 0) {
      pieces.push(text.slice(start, match.index))
      start = match.index + 1
    }
  }
  return [...pieces, text.slice(start)]
}
