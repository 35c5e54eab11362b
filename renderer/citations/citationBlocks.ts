/*
 * Writes one citation as source lines in seven ontology formats. Every writer draws on
 * propertiesOf, which fixes the order and drops empty values; some first narrow that list with
 * chosen. Names are kept short where the format and the usable prefixes allow it and written as
 * full IRIs elsewhere, while values go through the escape that suits the format. Each block begins
 * and ends with an empty line, and the lines are returned without being placed in a document.
 */
import type { CitationFields } from "./citationFields.ts"
import { citationJsonLdContext } from "./citationJsonLdContext.ts"
import {
  escapeIri,
  escapeNTriples,
  escapeOwlText,
  escapeTurtle,
  escapeXml,
  escapeXmlComment,
  oneLine,
} from "./escapes.ts"

export type CitationPrefix = keyof typeof citationJsonLdContext

/** The prefixes that can be used where the block will stand; names of others are written in full. */
type UsablePrefixes = ReadonlySet<CitationPrefix>

/** A citation in the lines of a format, with an empty line before and after it. */
export type CitationBlock = (fields: CitationFields, prefixes?: UsablePrefixes) => readonly string[]

/**
 * The default when a caller passes no set: every prefix of the context is then taken as declared
 * in the document.
 */
const allPrefixes: UsablePrefixes = new Set(Object.keys(citationJsonLdContext) as CitationPrefix[])

type Name = `${CitationPrefix}:${string}`

/**
 * Splits "dc:title" into "dc" and "title". Only the first two pieces are kept, so a local name
 * must not contain a colon itself.
 */
function parts(name: Name): readonly [CitationPrefix, string] {
  const [prefix = "", local = ""] = name.split(":")
  return [prefix as CitationPrefix, local]
}

function fullIri(name: Name): string {
  const [prefix, local] = parts(name)
  return citationJsonLdContext[prefix] + local
}

/**
 * Takes the prefixes first and returns a function for names. With "dc" in the set "dc:title" stays
 * as it is; without it the result is the full IRI in angle brackets, so the block does not rely on
 * a declaration the document lacks or uses for something else.
 */
const nameFor = (prefixes: UsablePrefixes) => (name: Name) =>
  prefixes.has(parts(name)[0]) ? name : `<${fullIri(name)}>`

interface Property {
  readonly name: Name
  readonly value: string
  /**
   * Decides how the value is written: a year gets the datatype xsd:gYear, an iri becomes a
   * reference in the formats that treat it apart, and without a kind it is plain text.
   */
  readonly kind?: "year" | "iri"
}

/** All that a citation says, in the order in which it is written. */
function propertiesOf(fields: CitationFields): readonly Property[] {
  // A DOI is said twice: "10.1/x" gives the dc:identifier "doi:10.1/x" and the bibo:doi "10.1/x".
  // With no DOI both are "" and fall to the filter below, so a bare "doi:" is never written.
  const all: readonly Property[] = [
    { name: "dc:title", value: fields.title },
    { name: "dc:creator", value: fields.creators },
    { name: "dc:date", value: fields.year, kind: "year" },
    { name: "dc:source", value: fields.publicationTitle },
    { name: "dc:publisher", value: fields.publisher },
    { name: "dc:identifier", value: fields.doi && `doi:${fields.doi}` },
    { name: "bibo:doi", value: fields.doi },
    { name: "bibo:isbn", value: fields.isbn },
    { name: "bibo:issn", value: fields.issn },
    { name: "foaf:homepage", value: fields.url, kind: "iri" },
    { name: "bibo:volume", value: fields.volume },
    { name: "bibo:issue", value: fields.issue },
    { name: "bibo:pages", value: fields.pages },
    { name: "dc:language", value: fields.language },
    { name: "dc:rights", value: fields.rights },
    { name: "dc:type", value: fields.itemType },
    ...fields.tags.map(value => ({ name: "dc:subject", value }) as const),
    { name: "dc:description", value: fields.abstract },
  ]
  return all.filter(({ value }) => value !== "")
}

/**
 * Local names only, compared without their prefix; two properties with the same local name would
 * both be chosen. The order here has no effect on the output, which follows propertiesOf.
 */
const inNTriples = [
  "title",
  "creator",
  "date",
  "source",
  "publisher",
  "identifier",
  "doi",
  "isbn",
  "homepage",
  "description",
]
const inOwlTexts = ["title", "creator", "date", "source", "publisher", "doi", "homepage", "description"]
/**
 * Has no "homepage", because citationOwlXml writes each value as a literal and has no case for an
 * iri.
 */
const inOwlXml = ["title", "creator", "date", "doi", "description"]

function chosen(fields: CitationFields, locals: readonly string[]): readonly Property[] {
  return propertiesOf(fields).filter(({ name }) => locals.includes(parts(name)[1]))
}

export const citationTurtle: CitationBlock = (fields, prefixes = allPrefixes) => {
  const named = nameFor(prefixes)
  const properties = propertiesOf(fields)
  const written = ({ value, kind }: Property) =>
    kind === "iri"
      ? `<${escapeIri(value)}>`
      : `"${escapeTurtle(value)}"${kind === "year" ? `^^${named("xsd:gYear")}` : ""}`
  // One statement with a single subject: the types are joined by a comma and the properties by
  // semicolons. Of three properties, indexes 0 and 1 end in ";" and index 2 in ".". At least one
  // property is needed to close the statement, which toCitationFields ensures by giving an
  // untitled work a title.
  return [
    "",
    `###  Citation: ${escapeTurtle(fields.title)}`,
    `<${fields.citationIri}> ${named("rdf:type")} ${named("owl:NamedIndividual")} ,`,
    `         ${named("prov:Entity")} ;`,
    ...properties.map(
      (property, index) =>
        `    ${named(property.name)} ${written(property)} ${index === properties.length - 1 ? "." : ";"}`,
    ),
    "",
  ]
}

/**
 * XML element names cannot be full IRIs, so a missing prefix is declared here instead of being
 * written out. The attribute values do use full IRIs, since prefixes have no meaning inside them.
 */
export const citationRdfXml: CitationBlock = (fields, prefixes = allPrefixes) => {
  const properties = propertiesOf(fields)
  const declare = (prefix: CitationPrefix) => ` xmlns:${prefix}="${citationJsonLdContext[prefix]}"`
  /** What the document does not have is declared once, on the element of the citation. */
  const used = new Set<CitationPrefix>(["owl", "rdf", ...properties.map(({ name }) => parts(name)[0])])
  // Leaves out bibo because tag declares that one on each of its own elements; all other missing
  // prefixes go on the enclosing element.
  const missing = [...used].filter(prefix => prefix !== "bibo" && !prefixes.has(prefix))
  // Used for opening tags only. The closing tag takes the bare name, as an end tag may not carry
  // attributes.
  const tag = (name: Name) => (parts(name)[0] === "bibo" ? name + declare("bibo") : name)
  return [
    "",
    `    <!-- Citation: ${oneLine(escapeXmlComment(fields.title))} -->`,
    `    <owl:NamedIndividual${missing.map(declare).join("")} rdf:about="${fields.citationIri}">`,
    `        <rdf:type rdf:resource="${fullIri("prov:Entity")}"/>`,
    ...properties.map(({ name, value, kind }) =>
      kind === "iri"
        ? `        <${tag(name)} rdf:resource="${escapeXml(value)}"/>`
        : `        <${tag(name)}${kind === "year" ? ` rdf:datatype="${fullIri("xsd:gYear")}"` : ""}>${escapeXml(value)}</${name}>`,
    ),
    "    </owl:NamedIndividual>",
    "",
  ]
}

/**
 * N-Triples knows no prefixes, so the parameter is not taken, and subject and predicate are
 * repeated in full on every line.
 */
export const citationNTriples: CitationBlock = fields => {
  const triple = (name: Name, object: string) => `<${fields.citationIri}> <${fullIri(name)}> ${object} .`
  return [
    "",
    `# Citation: ${oneLine(fields.title)}`,
    triple("rdf:type", `<${fullIri("owl:NamedIndividual")}>`),
    triple("rdf:type", `<${fullIri("prov:Entity")}>`),
    ...chosen(fields, inNTriples).map(({ name, value, kind }) =>
      triple(
        name,
        kind === "iri"
          ? `<${escapeIri(value)}>`
          : `"${escapeNTriples(value)}"${kind === "year" ? `^^<${fullIri("xsd:gYear")}>` : ""}`,
      ),
    ),
    "",
  ]
}

/**
 * The annotations form one list with commas between them. The last goes without, as a trailing
 * comma would announce another annotation.
 */
export const citationManchester: CitationBlock = (fields, prefixes = allPrefixes) => {
  const named = nameFor(prefixes)
  const annotations = chosen(fields, inOwlTexts).map(
    property => `        ${named(property.name)} ${owlValue(property, named)}`,
  )
  return [
    "",
    `# Citation: ${oneLine(fields.title)}`,
    `Individual: <${fields.citationIri}>`,
    `    Types: ${named("prov:Entity")}`,
    "    Annotations:",
    ...annotations.map((line, index) => (index === annotations.length - 1 ? line : `${line},`)),
    "",
  ]
}

/**
 * Each property is an axiom of its own, so no separators are needed and the order of lines carries
 * no meaning. The prefixes matter only for the datatype of the year.
 */
export const citationFunctional: CitationBlock = (fields, prefixes = allPrefixes) => {
  const iri = `<${fields.citationIri}>`
  return [
    "",
    `# Citation: ${oneLine(fields.title)}`,
    `Declaration(NamedIndividual(${iri}))`,
    `ClassAssertion(<${fullIri("prov:Entity")}> ${iri})`,
    ...chosen(fields, inOwlTexts).map(
      property =>
        `AnnotationAssertion(<${fullIri(property.name)}> ${iri} ${owlValue(property, nameFor(prefixes))})`,
    ),
    "",
  ]
}

/**
 * Shared by the Manchester and functional writers, which write values alike. The year 2021 becomes
 * "2021"^^xsd:gYear, or has the full datatype IRI when xsd is not usable.
 */
function owlValue({ value, kind }: Property, named: (name: Name) => string): string {
  if (kind === "iri") return `<${escapeIri(value)}>`
  return `"${escapeOwlText(value)}"${kind === "year" ? `^^${named("xsd:gYear")}` : ""}`
}

export const citationOwlXml: CitationBlock = fields => {
  // The same line serves in the declaration and in the class assertion, so both name one
  // individual.
  const individual = `        <NamedIndividual IRI="${fields.citationIri}"/>`
  return [
    "",
    `    <!-- Citation: ${oneLine(escapeXmlComment(fields.title))} -->`,
    "    <Declaration>",
    individual,
    "    </Declaration>",
    "    <ClassAssertion>",
    `        <Class IRI="${fullIri("prov:Entity")}"/>`,
    individual,
    "    </ClassAssertion>",
    ...chosen(fields, inOwlXml).flatMap(({ name, value, kind }) => [
      "    <AnnotationAssertion>",
      `        <AnnotationProperty IRI="${fullIri(name)}"/>`,
      `        <IRI>${fields.citationIri}</IRI>`,
      `        <Literal${kind === "year" ? ` datatypeIRI="${fullIri("xsd:gYear")}"` : ""}>${escapeXml(value)}</Literal>`,
      "    </AnnotationAssertion>",
    ]),
    "",
  ]
}

/**
 * An iri stands bare after the property, while a text is quoted and followed by its datatype.
 * Names are full IRIs here, so no prefixes are taken.
 */
export const citationObo: CitationBlock = fields => [
  "",
  "[Instance]",
  `id: ${fields.citationIri}`,
  `instance_of: ${fullIri("prov:Entity")}`,
  ...chosen(fields, inOwlTexts).map(({ name, value, kind }) =>
    kind === "iri"
      ? `property_value: ${fullIri(name)} ${escapeIri(value)}`
      : `property_value: ${fullIri(name)} "${escapeOwlText(value)}" ${kind === "year" ? "xsd:gYear" : "xsd:string"}`,
  ),
  "",
]
