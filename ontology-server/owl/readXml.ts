import { SaxesParser } from "saxes"
import { quoted, SyntaxFault } from "./SyntaxFault.ts"
import { deepest } from "./TokenReader.ts"

export interface XmlHandler {
  /** Attributes by the name they are written with. */
  open(name: string, attributes: Readonly<Record<string, string>>): void
  close(): void
  text(text: string): void
}

/** An expression takes up to four elements a level. */
const deepestElement = deepest * 4
const longestEntity = 2000

type Place = readonly [line: number, column: number]

/** Where the reading stands, and complaints about that place or one remembered. */
export interface XmlPosition {
  place(): Place
  fault(reason: string, place?: Place): SyntaxFault
}

/**
 * Reads an XML text and returns the comments above its root element.
 * Entities of the text itself are understood, but cannot make it grow without bounds.
 */
export function readXml(text: string, handlerOf: (position: XmlPosition) => XmlHandler): string {
  const parser = new SaxesParser()
  const comments: string[] = []
  const place = (): Place => [parser.line, Math.max(parser.column, 1)]
  const fault = (reason: string, [line, column] = place()) => new SyntaxFault(reason, line, column)
  const handler = handlerOf({ place, fault })
  let depth = 0
  let begun = false
  parser.on("error", error => {
    throw fault(sentence(error.message.replace(/^(?:\d+:\d+: ?)?/, "")))
  })
  parser.on("doctype", doctype =>
    declareEntities(parser.ENTITIES, doctype, text.length * 20 + 1_000_000, fault),
  )
  parser.on("comment", comment => {
    if (!begun) comments.push(trimmedLines(comment))
  })
  parser.on("opentag", ({ name, attributes }) => {
    begun = true
    if (++depth > deepestElement) throw fault("This is nested too deeply")
    handler.open(name, attributes)
  })
  parser.on("closetag", () => {
    depth--
    handler.close()
  })
  parser.on("text", each => handler.text(each))
  parser.on("cdata", each => handler.text(each))
  parser.write(text).close()
  return comments.join("\n\n")
}

/** The errors of the XML parser are short English already. */
function sentence(message: string): string {
  return `The XML is not well-formed: ${message.replace(/\.$/, "")}`
}

function declareEntities(
  entities: Record<string, string>,
  doctype: string,
  longestTotal: number,
  fault: (reason: string) => SyntaxFault,
): void {
  let total = 0
  for (const declaration of doctype.matchAll(/<!ENTITY\s+(?<name>[\w.:-]+)\s+(["'])(?<value>.*?)\2\s*>/gs)) {
    const { name = "", value = "" } = declaration.groups ?? {}
    const full = value.replace(/&([\w.:-]+);/g, (whole, inner: string) => entities[inner] ?? whole)
    if (full.length > longestEntity) throw fault(`The entity ${quoted(name)} is too long`)
    Object.defineProperty(entities, name, {
      enumerable: true,
      configurable: true,
      get() {
        total += full.length
        if (total > longestTotal) throw fault("The entities of this text make it too long")
        return full
      },
    })
  }
}

function trimmedLines(comment: string): string {
  return comment.trim().replace(/^[ \t]+/gm, "")
}
