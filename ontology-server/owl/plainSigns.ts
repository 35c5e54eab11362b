/** Signs that nobody sees: they come along with text from web pages and documents. */
const invisible = /[\u00ad\u200b-\u200f\u2028-\u202e\u2060-\u2064\ufeff]/g
const blank = /[\u00a0\u1680\u2000-\u200a\u202f\u205f\u3000]/g

/** Without invisible signs, and with plain blanks. */
export function withPlainBlanks(text: string): string {
  return text.replace(blank, " ").replace(invisible, "")
}

/** Whether a name reads otherwise than it is written: by signs that nobody sees, or that turn around what stands behind them. */
export function isDisguised(name: string): boolean {
  // Persian and Indian words need these two, and so do pictures of families.
  return /[\p{Cf}\p{Zl}\p{Zp}]/u.test(name.replace(/(?<=\P{ASCII})[\u200c\u200d]/gu, ""))
}

/** How a text can be meant that was pasted: as it is, with plain blanks, and with plain quotes too. Names may hold all of these signs. */
export function plainSpellings(text: string): readonly string[] {
  const spaced = withPlainBlanks(text)
  const quoted = spaced
    .replace(/[\u2018\u2019\u201a\u201b]/g, "'")
    .replace(/[\u201c-\u201f\u00ab\u00bb]/g, '"')
  return [...new Set([text, spaced, quoted])]
}
