import { nameToIriLocalPart } from "../../../protocol/ontologyNames.ts"
import type { Iri } from "../axioms.ts"
import { rdf } from "../vocabulary.ts"
import { olderXmlWord } from "../xmlLetters.ts"
import { xmlWord } from "../xmlText.ts"

const outdated = ["aboutEach", "aboutEachPrefix", "bagID"]
const syntax = ["RDF", "ID", "about", "parseType", "resource", "nodeID", "datatype", ...outdated]

/** Words of the syntax itself, which name no thing, no property, and no property in an attribute. */
export const noNodes: ReadonlySet<Iri> = new Set([...syntax, "li"].map(rdf))
export const noProperties: ReadonlySet<Iri> = new Set([...syntax, "Description"].map(rdf))
export const noAttributes: ReadonlySet<Iri> = new Set(["RDF", "Description", "li", ...outdated].map(rdf))

const wordAtEnd = new RegExp(`${xmlWord}$`, "u")
const olderWordAtEnd = new RegExp(`${olderXmlWord}$`, "u")

/** The part of a property's IRI that can be the name of an element; undefined when RDF/XML cannot write the property. */
export function elementName(property: Iri): string | undefined {
  // "li" is read as a number.
  if (noProperties.has(property) || property === rdf("li")) return undefined
  return (olderWordAtEnd.exec(property) ?? wordAtEnd.exec(property))?.[0]
}

/** Whether some programs cannot read values of a property that RDF/XML can write. */
export function isHardToRead(property: Iri): boolean {
  return elementName(property) !== undefined && !olderWordAtEnd.test(property)
}

/** What whoever names a property has to know of files in RDF/XML, and what helps. */
export function adviceOnProperty(property: Iri): string | undefined {
  const isWritten = elementName(property) !== undefined
  if (isWritten && !isHardToRead(property)) return undefined
  const fault = isWritten
    ? "Some programs cannot read RDF/XML files with values of this property."
    : "Files in RDF/XML cannot hold values of this property."
  return `${fault} A word of Latin letters at the end of its IRI helps, as in “${writableName(property)}”.`
}

/** The end of its IRI as all programs could read it. */
export function writableName(property: Iri): string {
  const local = nameToIriLocalPart(/[^#/:]*$/.exec(property)![0].replaceAll("_", " "), "property")
  return olderWordAtEnd.test(local) ? local : `${local}_value`
}
