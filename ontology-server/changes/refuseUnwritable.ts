import { localName } from "../indexes/EntityIndex.ts"
import type { Axiom, AxiomChanges, AxiomType, Iri, Literal } from "../owl/axioms.ts"
import { faultInLiteral } from "../owl/datatypeMap.ts"
import { axiomFormats, type OntologyFormat } from "../owl/formats.ts"
import { languageTag } from "../owl/languageTag.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { tagOfProperty } from "../owl/rdf/writeRdfXml.ts"
import { quoted } from "../owl/SyntaxFault.ts"
import { Refusal } from "../Refusal.ts"

/** Control characters, halves of a character and what Unicode keeps for no character at all. */
const unwritable = /(?![\t\n\r\u007f-\u009f])\p{Cc}|\p{Cs}|[\ufffe\uffff]/u

/**
 * Refuses what an ontology's file would lose or has no way to write, and texts, names and language tags that not every format
 * can hold: a file with those could not be read again. What the ontology had before may stay.
 */
export function refuseUnwritable({ added, removed }: AxiomChanges, format: OntologyFormat): void {
  if (axiomFormats.includes(format) && added.some(({ type }) => type === "Triple"))
    throw new Refusal("invalid", "This ontology's file can only hold OWL axioms, no other RDF data.")
  if (format === "rdfxml") for (const property of new Set(predicatesIn(added))) tagOfProperty(property)
  const oldTags = new Set<string | undefined>()
  for (const { language } of literalsIn(removed)) oldTags.add(language)
  for (const { language } of literalsIn(added))
    if (language !== undefined && !isLanguageTag(language) && !oldTags.has(language))
      throw new Refusal("invalid", `${quoted(language)} is no language tag. Write it like “en” or “pt-BR”.`)
  // Comments may hold any, but in XML.
  const isXml = format === "rdfxml" || format === "owlxml"
  const texts = unwritableIn(isXml ? added : added.filter(({ type }) => type !== "Comment"))
  const old = new Set(texts.length > 0 ? unwritableIn(removed) : [])
  if (texts.some(text => !old.has(text)))
    throw new Refusal("invalid", "This text contains control characters, which ontology files cannot hold.")
}

/** Readers of Turtle look for the end of a tag nearby. */
function isLanguageTag(text: string): boolean {
  return text.length <= 100 && languageTag(text) === text
}

/** Refuses values that their datatype does not have. Those that were there before may stay. */
export function refuseWrongValues({ added, removed }: AxiomChanges, ontology: Ontology): void {
  const faultIn = (literal: Literal) =>
    literal.datatype !== undefined &&
    ontology.find("DatatypeDefinition", "datatype", literal.datatype).length > 0
      ? `“${literal.value}” has to be written in the datatype that ${localName(literal.datatype)} stands for`
      : faultInLiteral(literal)
  const faultsIn = (axioms: readonly Axiom[]) =>
    [...literalsIn(axioms)].map(faultIn).filter(fault => fault !== undefined)
  const old = new Set(faultsIn(removed))
  const fault = faultsIn(added).find(each => !old.has(each))
  if (fault !== undefined) throw new Refusal("invalid", `${fault}.`)
}

const saying: ReadonlySet<unknown> = new Set<AxiomType>([
  "AnnotationAssertion",
  "OntologyAnnotation",
  "ObjectPropertyAssertion",
  "DataPropertyAssertion",
])

/** Properties by which something is said, and not those of which something is said. */
export function* predicatesIn(part: unknown): Generator<Iri> {
  if (typeof part !== "object" || part === null) return
  const says = !("type" in part) || saying.has(part.type)
  if (says && "property" in part && typeof part.property === "string") yield part.property
  if ("predicate" in part && typeof part.predicate === "string") yield part.predicate
  for (const member of Object.values(part)) yield* predicatesIn(member)
}

/** Among names and all other texts. */
function unwritableIn(part: unknown): readonly string[] {
  if (typeof part === "string") return unwritable.test(part) ? [part] : []
  return typeof part === "object" && part !== null ? Object.values(part).flatMap(unwritableIn) : []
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
