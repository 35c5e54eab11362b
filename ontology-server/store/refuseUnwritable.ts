import type { AxiomChanges, Literal } from "../owl/axioms.ts"
import { axiomFormats, type OntologyFormat } from "../owl/formats.ts"
import { languageTag } from "../owl/languageTag.ts"
import { Refusal } from "../Refusal.ts"

/** Control characters, halves of a character and what Unicode keeps for no character at all. */
const unwritable = /(?![\t\n\r\u007f-\u009f])\p{Cc}|\p{Cs}|[\ufffe\uffff]/u

/**
 * Refuses what an ontology's file would lose, and texts and language tags that not every format can hold: a file with
 * those could not be read again. What the ontology had before may stay.
 */
export function refuseUnwritable({ added, removed }: AxiomChanges, format: OntologyFormat): void {
  if (axiomFormats.includes(format) && added.some(({ type }) => type === "Triple"))
    throw new Refusal("invalid", "This ontology's file can only hold OWL axioms, no other RDF data.")
  const old = new Set<string | undefined>()
  for (const { value, language } of literalsIn(removed)) old.add(value).add(language)
  for (const { value, language } of literalsIn(added)) {
    if (language !== undefined && languageTag(language) !== language && !old.has(language))
      throw new Refusal("invalid", `“${language}” is no language tag. Write it like “en” or “pt-BR”.`)
    if (unwritable.test(value) && !old.has(value))
      throw new Refusal("invalid", "This text contains control characters, which ontology files cannot hold.")
  }
}

function* literalsIn(part: unknown): Generator<Literal> {
  if (typeof part !== "object" || part === null) return
  if (isLiteral(part)) yield part
  else for (const member of Object.values(part)) yield* literalsIn(member)
}

/** Literals are the only parts that have neither a type nor a property. */
function isLiteral(part: object): part is Literal {
  return "value" in part && typeof part.value === "string" && !("type" in part) && !("property" in part)
}
