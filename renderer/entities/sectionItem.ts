import type { SectionTheme } from "./AxiomSection.tsx"
import { type EntityWord, relatedIri } from "./classItem.ts"

/** The items of a property's or individual's sections are texts: an IRI, `inverse(IRI)` or an expression. */

const inverse = /^inverse\((.*)\)$/i
const keyword = /(?:^| )(?:some|only|min|max|exactly|value|and|or|not)(?: |$)/
const datatypeText = /XMLSchema#|rdf-syntax-ns#|rdf-schema#|Literal|^(?:xsd|rdfs?):/

export function isInverseItem(item: string): boolean {
  return inverse.test(relatedIri(item))
}

/** The entity that an item leads to. */
export function targetIri(item: string): string {
  const related = relatedIri(item)
  return inverse.exec(related)?.[1] ?? related
}

export function isExpressionItem(item: string): boolean {
  const related = relatedIri(item)
  // A keyword needs a blank beside it.
  return related.includes(" ") && keyword.test(related)
}

const kindsByTheme: Readonly<Partial<Record<SectionTheme, EntityWord>>> = {
  blue: "objectProperty",
  green: "dataProperty",
  purple: "individual",
}

/** The kind of an item that its section does not name. */
export function sectionItemKind(item: string, themeColor: SectionTheme): EntityWord {
  return datatypeText.test(item) ? "datatype" : (kindsByTheme[themeColor] ?? "class")
}
