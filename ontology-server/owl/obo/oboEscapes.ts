/** How OBO writes texts: with a backslash before the signs that mean something there. */

export function plain(text: string): string {
  return escaped(text, /[\\!{]/g)
}

export function quotedText(text: string): string {
  return `"${escaped(text, /["\\]/g)}"`
}

/** All line ends are alike: other programs begin a line at each. */
export function escaped(text: string, signs: RegExp): string {
  return text
    .replace(signs, "\\$&")
    .replace(/\r\n?|\n/g, "\\n")
    .replaceAll("\t", "\\t")
}

export function unescaped(text: string): string {
  return text.includes("\\")
    ? text.replace(/\\(.)/gs, (_, letter: string) => letters.get(letter) ?? letter)
    : text
}

const letters: ReadonlyMap<string, string> = new Map([
  ["n", "\n"],
  ["t", "\t"],
  ["W", " "],
])
