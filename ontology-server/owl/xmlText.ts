import { Refusal } from "../Refusal.ts"

/** An ontology that a format has no way to write down: the text says what stands in the way. */
export class UnwritableFault extends Refusal {
  constructor(text: string) {
    super("unacceptable", text)
  }
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: XML cannot hold these at all
const impossible = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/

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

/** Comments for the head of an XML text, which may not hold two hyphens in a row. */
export function xmlComment(comment: string): string {
  const text = comment.replace(/-(?=-)/g, "- ").replace(/-$/, "- ")
  return text.includes("\n") ? `<!--\n${text}\n-->\n` : `<!-- ${text} -->\n`
}
