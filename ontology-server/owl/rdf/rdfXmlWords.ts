import type { Iri } from "../axioms.ts"
import { rdf } from "../vocabulary.ts"
import { isXmlName, xmlWord } from "../xmlText.ts"

const outdated = ["aboutEach", "aboutEachPrefix", "bagID"]
const syntax = ["RDF", "ID", "about", "parseType", "resource", "nodeID", "datatype", ...outdated]

/** Words of the syntax itself, which name no thing, no property, and no property in an attribute. */
export const noNodes: ReadonlySet<Iri> = new Set([...syntax, "li"].map(rdf))
export const noProperties: ReadonlySet<Iri> = new Set([...syntax, "Description"].map(rdf))
export const noAttributes: ReadonlySet<Iri> = new Set(["RDF", "Description", "li", ...outdated].map(rdf))

const wordAtEnd = new RegExp(`${xmlWord}$`, "u")

/** The part of a property's IRI that can be the name of an element; undefined when RDF/XML cannot write the property. */
export function elementName(property: Iri): string | undefined {
  // "li" is read as a number.
  if (noProperties.has(property) || property === rdf("li")) return undefined
  const local = property.slice(Math.max(...["#", "/", ":"].map(sign => property.lastIndexOf(sign))) + 1)
  return isXmlName(local) ? local : wordAtEnd.exec(property)?.[0]
}
