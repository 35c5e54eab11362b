import { standardPrefixes } from "../core/iriNames.ts"

/** Under it new files get the IRI of their ontology. */
export const newOntologyBaseIri = "http://example.org/ontologies/"

const { owl, rdf, xsd, rdfs } = standardPrefixes

/** Prefix and namespace; the ontology's own entities have none. */
const prefixes = (iri: string) => [["", `${iri}#`], ...Object.entries({ owl, rdf, xsd, rdfs })]

const inLines = (lines: readonly string[]) => lines.map(line => `${line}\n`).join("")

const turtle = (iri: string) =>
  inLines([
    ...prefixes(iri).map(([prefix, namespace]) => `@prefix ${prefix}: <${namespace}> .`),
    "",
    `<${iri}> a owl:Ontology .`,
  ])

const owlXml = (iri: string) =>
  inLines([
    `<?xml version="1.0"?>`,
    `<Ontology xmlns="${owl}" xml:base="${iri}" ontologyIRI="${iri}">`,
    ...prefixes(iri).map(([prefix, namespace]) => `    <Prefix name="${prefix}" IRI="${namespace}"/>`),
    "</Ontology>",
  ])

const rdfXml = (iri: string) => `<?xml version="1.0"?>
<rdf:RDF xmlns="${iri}#"
     xml:base="${iri}"
     xmlns:owl="${owl}"
     xmlns:rdf="${rdf}"
     xmlns:xml="http://www.w3.org/XML/1998/namespace"
     xmlns:xsd="${xsd}"
     xmlns:rdfs="${rdfs}">
    <owl:Ontology rdf:about="${iri}"/>
    <owl:Class rdf:about="${owl}Thing"/>
</rdf:RDF>
`

/** By the ending of the file's name; the others are RDF/XML. */
const documents: Readonly<Record<string, (iri: string) => string>> = {
  ttl: turtle,
  n3: turtle,
  nt: iri => `<${iri}> <${rdf}type> <${owl}Ontology> .\n`,
  jsonld: iri => `${JSON.stringify([{ "@id": iri, "@type": [`${owl}Ontology`] }], null, 2)}\n`,
  ofn: iri =>
    inLines([
      ...prefixes(iri).map(([prefix, namespace]) => `Prefix(${prefix}:=<${namespace}>)`),
      "",
      `Ontology(<${iri}>`,
      ")",
    ]),
  omn: iri =>
    inLines([
      ...prefixes(iri).map(([prefix, namespace]) => `Prefix: ${prefix}: <${namespace}>`),
      "",
      `Ontology: <${iri}>`,
    ]),
  owlxml: owlXml,
  owx: owlXml,
  obo: iri => inLines(["format-version: 1.4", `ontology: ${iri}`]),
}

/** An ontology without content, in the format that the file's name promises. Its IRI is the base with the name, less the ending. */
export function newOntologyTemplate(fileName: string, baseIri = newOntologyBaseIri): string {
  const iri = baseIri + encodeForIri(fileName.replace(/\.[^./]*$/, ""))
  const extension = fileName.slice(fileName.lastIndexOf(".") + 1).toLowerCase()
  return (documents[extension] ?? rdfXml)(iri)
}

/** Letters of every script stand in an IRI as they are; nothing that is left has a meaning in XML. */
function encodeForIri(name: string): string {
  return name.replace(/[^\p{L}\p{M}\p{N}._~-]/gu, character => encodeURIComponent(character))
}
