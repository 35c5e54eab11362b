import type { OntologyFormat } from "../owl/formats.ts"
import { unknownBase } from "../owl/resolveIri.ts"

/** Declared prefixes, texts in quotes, IRIs and comments. */
const words = /^Prefix.*|"""(?:\\[\s\S]|"(?!"")|[^"\\])*"""|"(?:[^"\\]|\\.)*"|<[^<>\s]*>|#[^\n]*/gm
const tags = /<(?!Prefix\b)[^>]*>/g

/** Links that an old text has in relation to its file: the writers know only full ones, which would not go with it. */
export function withRelativeLinks(old: Buffer, now: Buffer, format: OntologyFormat): Buffer {
  if (format === "ntriples" || format === "obo" || old.includes(unknownBase) || !now.includes(unknownBase))
    return now
  const text = now.toString()
  switch (format) {
    case "rdfxml":
    case "owlxml":
      return Buffer.from(
        text
          .replace(/(?<!\s)\s+xml:base="[^"]*"/, "")
          .replace(tags, tag => tag.replaceAll(`="${unknownBase}`, '="'))
          .replaceAll(`<IRI>${unknownBase}`, "<IRI>"),
      )
    case "jsonld":
      return Buffer.from(text.replaceAll(`"@id": "${unknownBase}`, '"@id": "'))
    default:
      return Buffer.from(
        text.replace(words, word =>
          word.startsWith(`<${unknownBase}`) ? `<${word.slice(unknownBase.length + 1)}` : word,
        ),
      )
  }
}
