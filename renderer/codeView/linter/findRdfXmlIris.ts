/*
 * Collects the declared and the used IRIs of an RDF/XML text in one pass over its lines. An
 * element with rdf:about or rdf:ID becomes the subject, and later lines with rdf:resource count
 * only while there is one. A typed tag declares its subject at once, an rdf:Description only when
 * an rdf:type line names an entity type.
 */
import { type FoundIris, type IriOccurrence, isCitation, resolveRelativeIri } from "./checkDeclaredIris.ts"
import { attributeIn } from "./xmlAttributes.ts"

const typedTag =
  /<(?:owl:(?:Class|ObjectProperty|DatatypeProperty|AnnotationProperty|NamedIndividual)|rdfs:Datatype)[ >]/
const entityType = /#(?:Class|ObjectProperty|DatatypeProperty|AnnotationProperty|NamedIndividual|Datatype)$/
const standardClass = /^http:\/\/www\.w3\.org\/2002\/07\/owl#.*(?:Thing|Nothing)$/

export function findRdfXmlIris(text: string): FoundIris {
  const base = attributeIn(text, "xml:base")
  const namespaces = [...text.matchAll(/\sxmlns:[\w.-]+\s*=\s*(?:"([^"]*)"|'([^']*)')/g)]
  const resolve = (value: string): string => {
    if (/^[a-z][a-z0-9+.-]*:\/\//i.test(value) || isCitation(value)) return value
    const fragment = value.startsWith("#") ? value : `#${value}`
    return base === null ? fragment : resolveRelativeIri(base, fragment)
  }

  const declared: IriOccurrence[] = []
  const referenced: IriOccurrence[] = []
  let subject: IriOccurrence | undefined
  text.split("\n").forEach((content, index) => {
    const line = index + 1
    const isTyped = typedTag.test(content)
    if (isTyped || content.includes("<rdf:Description")) {
      const name = attributeIn(content, "rdf:about") ?? attributeIn(content, "rdf:ID")
      // A tag without a name, such as an anonymous class nested in another element, falls through
      // and leaves the outer subject in place.
      if (name !== null) {
        subject = { iri: resolve(name), line }
        if (isTyped) declared.push(subject)
        if (content.trimEnd().endsWith("/>")) subject = undefined
        return
      }
    }
    if (content.includes("</rdf:Description>")) subject = undefined
    if (!subject || !content.includes("rdf:resource")) return
    const isType = content.includes("rdf:type")
    // Pushes the subject itself, so the declaration carries the line of its name and not that of
    // the type.
    if (isType && entityType.test(attributeIn(content, "rdf:resource") ?? "")) declared.push(subject)
    // An address on the web, such as that of a cited work, is no entity.
    if (isType || content.includes("<foaf:homepage")) return
    for (const [, doubled, single] of content.matchAll(/\srdf:resource\s*=\s*(?:"([^"]*)"|'([^']*)')/g)) {
      const value = doubled ?? single ?? ""
      if (!standardClass.test(value)) referenced.push({ iri: resolve(value), line })
    }
  })
  return {
    declared,
    referenced,
    knownNamespaces: new Set(namespaces.map(([, doubled, single]) => doubled ?? single ?? "")),
  }
}
