import type { Iri } from "./axioms.ts"

/** Gives the same string each time, which makes it quick to compare. */
function names(namespace: string): (name: string) => Iri {
  const known = new Map<string, Iri>()
  return name => {
    let iri = known.get(name)
    if (iri === undefined) {
      iri = namespace + name
      known.set(name, iri)
    }
    return iri
  }
}

export const namespaces = {
  owl: "http://www.w3.org/2002/07/owl#",
  rdf: "http://www.w3.org/1999/02/22-rdf-syntax-ns#",
  rdfs: "http://www.w3.org/2000/01/rdf-schema#",
  xsd: "http://www.w3.org/2001/XMLSchema#",
} as const

/** Vocabularies of citations: their prefixes are understood without a declaration, and declared where a text uses them. */
export const citationNamespaces = {
  dc: "http://purl.org/dc/elements/1.1/",
  bibo: "http://purl.org/ontology/bibo/",
  foaf: "http://xmlns.com/foaf/0.1/",
  prov: "http://www.w3.org/ns/prov#",
} as const

/** What every citation is. */
export const citationClass: Iri = `${citationNamespaces.prov}Entity`

export const owl = names(namespaces.owl)
export const rdf = names(namespaces.rdf)
export const rdfs = names(namespaces.rdfs)
export const xsd = names(namespaces.xsd)

const standardNamespaces = Object.values(namespaces)

/** Entities that every ontology knows: they can be annotated, but neither created nor deleted. */
export function isStandardIri(iri: Iri): boolean {
  return standardNamespaces.some(namespace => iri.startsWith(namespace))
}

export const swrl = names("http://www.w3.org/2003/11/swrl#")

/** The ontologies of the life sciences, and the words of their own file format. */
export const obo = names("http://purl.obolibrary.org/obo/")
export const oboInOwl = names("http://www.geneontology.org/formats/oboInOwl#")

/** Annotation properties that need no declaration. */
export const standardAnnotationProperties: readonly Iri[] = [
  rdfs("label"),
  rdfs("comment"),
  rdfs("seeAlso"),
  rdfs("isDefinedBy"),
  owl("versionInfo"),
  owl("deprecated"),
  owl("priorVersion"),
  owl("backwardCompatibleWith"),
  owl("incompatibleWith"),
]

/** Offered in every ontology, too; where they are used they are declared as others are. */
export const offeredAnnotationProperties: readonly Iri[] = ["title", "description"].map(
  names(citationNamespaces.dc),
)

/** Parts of XML Schema that other programs only know as datatypes when they are declared. */
export const littleKnownDatatypes: readonly Iri[] = ["gMonthDay", "yearMonthDuration", "dayTimeDuration"].map(
  xsd,
)

/** Datatypes that need no declaration. */
export const standardDatatypes: readonly Iri[] = [
  ...(
    "string boolean decimal integer double float date time dateTime dateTimeStamp duration gYear gMonth gDay " +
    "gYearMonth gMonthDay nonNegativeInteger positiveInteger nonPositiveInteger negativeInteger long int short byte " +
    "unsignedLong unsignedInt unsignedShort unsignedByte normalizedString token language Name NCName NMTOKEN " +
    "hexBinary base64Binary anyURI"
  )
    .split(" ")
    .map(xsd),
  rdfs("Literal"),
  rdf("PlainLiteral"),
  rdf("XMLLiteral"),
  rdf("langString"),
  owl("real"),
  owl("rational"),
]
