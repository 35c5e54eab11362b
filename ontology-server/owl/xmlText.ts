import { Refusal } from "../Refusal.ts"

/** An ontology that a format has no way to write down: the text says what stands in the way. */
export class UnwritableFault extends Refusal {
  constructor(text: string) {
    super("unacceptable", text)
  }
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: XML cannot hold these at all
const impossible = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/

const nameStart =
  "A-Za-z_\\u00C0-\\u00D6\\u00D8-\\u00F6\\u00F8-\\u02FF\\u0370-\\u037D\\u037F-\\u1FFF\\u200C-\\u200D\\u2070-\\u218F" +
  "\\u2C00-\\u2FEF\\u3001-\\uD7FF\\uF900-\\uFDCF\\uFDF0-\\uFFFD\\u{10000}-\\u{EFFFF}"
/** A name without a colon, as a pattern for regular expressions with the flag "u". */
export const xmlWord = `[${nameStart}][${nameStart}\\d.\\u00B7\\u0300-\\u036F\\u203F-\\u2040-]*`
const xmlName = new RegExp(`^${xmlWord}$`, "u")

export function isXmlName(name: string): boolean {
  return xmlName.test(name)
}

export function elementText(text: string): string {
  if (impossible.test(text))
    throw new UnwritableFault("XML cannot hold the control characters of a text in this ontology.")
  return /[&<>\r]/.test(text) ? text.replace(/[&<>\r]/g, sign => entities[sign]!) : text
}

export function attributeText(text: string): string {
  return /[&<>"\s]/.test(text) ? elementText(text).replace(/["\n\t]/g, sign => entities[sign]!) : text
}

const entities: Readonly<Record<string, string>> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "\r": "&#13;",
  "\n": "&#10;",
  "\t": "&#9;",
}

/** A comment, whose lines begin below each other. */
export function xmlComment(lines: readonly string[], indent = "", lineEnd = "\n"): string {
  return `<!-- ${lines.map(commentLine).join(`${lineEnd}${indent}     `)} -->`
}

/** A line of comment as XML can say it: without two hyphens in a row, and blanks around it are layout. */
export function commentLine(line: string): string {
  return line.trim().replace(/-(?=-)/g, "- ")
}
