/*
 * Holds fixed tables of standard datatypes and annotation properties and turns them into the
 * options that dialogs offer. Descriptions are keyed by prefixed name; `options` adds the expanded
 * IRI as `id`, so lists made by it can be matched against IRIs. The lists are built once, when the
 * module loads, and `owl2DatatypeIris` is the base from which the restrictable ones are filtered.
 * The functions below translate between the two forms: some take an IRI, `takesLanguage` a
 * prefixed name.
 */
import { expandPrefixedName, shortIriName } from "../core/iriNames.ts"

/** The datatypes and annotation properties that every ontology can use, as the dialogs offer them. */

interface DescribedDatatype {
  readonly name: string
  readonly description: string
}

export interface IriOption {
  readonly id: string
  readonly label: string
}

/**
 * Entries keep the order in which the table lists them, so moving a line there moves the entry in
 * `builtinDatatypes`.
 */
const describe = (datatypes: Readonly<Record<string, string>>): readonly DescribedDatatype[] =>
  Object.entries(datatypes).map(([name, description]) => ({ name, description }))

const xsdDatatypes = describe({
  "xsd:decimal": "Arbitrary-precision decimal numbers",
  "xsd:integer": "Arbitrary-size integer numbers",
  "xsd:long": "64-bit signed integers",
  "xsd:int": "32-bit signed integers",
  "xsd:short": "16-bit signed integers",
  "xsd:byte": "8-bit signed integers",
  "xsd:nonNegativeInteger": "Integers >= 0",
  "xsd:positiveInteger": "Integers > 0",
  "xsd:unsignedLong": "64-bit unsigned integers",
  "xsd:unsignedInt": "32-bit unsigned integers",
  "xsd:unsignedShort": "16-bit unsigned integers",
  "xsd:unsignedByte": "8-bit unsigned integers",
  "xsd:nonPositiveInteger": "Integers <= 0",
  "xsd:negativeInteger": "Integers < 0",
  "xsd:double": "64-bit floating point",
  "xsd:float": "32-bit floating point",
  "xsd:boolean": "true or false",
  "xsd:string": "Character strings",
  "xsd:normalizedString": "Whitespace-normalized strings",
  "xsd:token": "Tokenized strings",
  "xsd:language": "Language identifiers (RFC 3066)",
  "xsd:Name": "XML Names",
  "xsd:NCName": "XML NCNames (no colons)",
  "xsd:NMTOKEN": "XML name tokens",
  "xsd:anyURI": "URIs",
  "xsd:dateTime": "Date and time",
  "xsd:dateTimeStamp": "Date and time with timezone",
  "xsd:date": "Calendar dates",
  "xsd:time": "Time of day",
  "xsd:duration": "Duration of time",
  "xsd:hexBinary": "Hex-encoded binary data",
  "xsd:base64Binary": "Base64-encoded binary data",
  "xsd:gYear": "Gregorian calendar year",
  "xsd:gYearMonth": "Gregorian calendar year and month",
  "xsd:gMonth": "Gregorian calendar month",
  "xsd:gMonthDay": "Gregorian calendar month and day",
  "xsd:gDay": "Gregorian calendar day",
})

const owlDatatypes = describe({ "owl:rational": "Rational numbers", "owl:real": "Real numbers" })

const rdfDatatypes = describe({
  "rdf:langString": "Language-tagged strings",
  "rdf:PlainLiteral": "Plain literals",
  "rdf:XMLLiteral": "XML literal values",
  "rdfs:Literal": "All literal values",
})

/**
 * Unlike `owl2DatatypeIris`, this keeps `xsd:date`, `xsd:time` and the other calendar types, and
 * its entries carry a prefixed name but no IRI.
 */
export const builtinDatatypes: readonly DescribedDatatype[] = [
  ...owlDatatypes,
  ...rdfDatatypes,
  ...xsdDatatypes,
]

const options = (labels: readonly string[]): readonly IriOption[] =>
  labels.map(label => ({ id: expandPrefixedName(label), label }))

/** Of XML Schema only what the datatype map of OWL 2 knows. */
const unknownToOwl = /^xsd:(date|time|duration|g[A-Z]\w+)$/

/**
 * The pattern is anchored at both ends, so `xsd:date` drops out while `xsd:dateTime` and
 * `xsd:dateTimeStamp` stay. Lower case is compared because capitals would otherwise sort first,
 * putting `xsd:NCName` before `xsd:anyURI`. Names are unique, so the comparison needs no case for
 * equal ones. Only the XML Schema part is sorted; the OWL and RDF entries stay in front.
 */
export const owl2DatatypeIris = options([
  ...[...owlDatatypes, ...rdfDatatypes].map(({ name }) => name),
  ...xsdDatatypes
    .map(({ name }) => name)
    .filter(name => !unknownToOwl.test(name))
    .sort((one, other) => (one.toLowerCase() < other.toLowerCase() ? -1 : 1)),
])

/**
 * Written out by hand and kept in this order, not derived from the tables above: it also has
 * `xsd:date` and `xsd:time`, which `owl2DatatypeIris` leaves out.
 */
export const annotationRangeDatatypes = options([
  "xsd:string",
  "xsd:integer",
  "xsd:int",
  "xsd:decimal",
  "xsd:float",
  "xsd:double",
  "xsd:boolean",
  "xsd:date",
  "xsd:dateTime",
  "xsd:time",
  "xsd:anyURI",
  "xsd:nonNegativeInteger",
  "xsd:positiveInteger",
  "xsd:negativeInteger",
  "xsd:long",
  "xsd:short",
  "xsd:byte",
  "xsd:language",
  "rdf:langString",
  "rdf:PlainLiteral",
  "rdfs:Literal",
])

export const builtinAnnotationProperties = options([
  "rdfs:label",
  "rdfs:comment",
  "rdfs:seeAlso",
  "rdfs:isDefinedBy",
  "owl:deprecated",
  "owl:versionInfo",
  "owl:priorVersion",
  "owl:backwardCompatibleWith",
  "owl:incompatibleWith",
])

/** What the value of a data property can be. */
export const literalDatatypes: readonly string[] = [
  "xsd:string",
  "xsd:integer",
  "xsd:decimal",
  "xsd:double",
  "xsd:float",
  "xsd:boolean",
  "xsd:dateTime",
  "xsd:date",
  "xsd:time",
  "rdf:PlainLiteral",
  "xsd:anyURI",
]

/** Only these take a language tag: a literal has either one or another datatype. */
export function takesLanguage(datatype: string): boolean {
  // Compares prefixed names, so a full IRI gives false even for one of these three.
  return ["xsd:string", "rdf:langString", "rdf:PlainLiteral"].includes(datatype)
}

/** How the dialogs call a datatype; one of an ontology's own goes by its IRI. */
export function datatypeName(iri: string): string {
  // The table has no IRIs, so each name is expanded until one matches; an unmatched IRI comes back
  // unchanged.
  return builtinDatatypes.find(({ name }) => expandPrefixedName(name) === iri)?.name ?? iri
}

/** Those that a condition on their values can narrow. */
export const restrictableDatatypes = owl2DatatypeIris.filter(
  ({ label }) => !["rdf:langString", "rdf:XMLLiteral", "rdfs:Literal", "xsd:boolean"].includes(label),
)

/** The standard entries, then the ontology's own; an entry of both keeps its standard name. */
export function withOwnEntries(
  standard: readonly IriOption[],
  own: readonly { readonly id: string; readonly label?: string }[],
): readonly IriOption[] {
  // Entries are matched by IRI, not by label: an own entry with a standard IRI is dropped whatever
  // it is called.
  const known = new Set(standard.map(({ id }) => id))
  const others = own.filter(({ id }) => !known.has(id))
  // `||` rather than `??`, so that an empty label also gives way to the short name.
  return [...standard, ...others.map(({ id, label }) => ({ id, label: label || shortIriName(id) }))]
}

/** How a datatype is written in a restriction. */
export function datatypeDisplayLabel(iri: string): string {
  // Looks only among the OWL 2 datatypes, so the IRI of `xsd:date` gets its label from
  // `shortIriName`, as one of the ontology's own does.
  const standard = owl2DatatypeIris.find(({ id }) => id === iri)
  return standard?.label ?? shortIriName(iri)
}
