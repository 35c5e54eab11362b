/*
 * Gathers the declared IRIs of an OWL/XML text and those used within its axioms, each with a line
 * counted from 1. Base and prefixes are read from the whole text first, since resolving relies on
 * them. Then one pass over the lines collects a declaration or an axiom until a closing tag
 * arrives, and takes the IRIs out of the collected text. A block that is never closed yields
 * nothing.
 */
import { type FoundIris, type IriOccurrence, isCitation, resolveRelativeIri } from "./checkDeclaredIris.ts"
import { attributeIn } from "./xmlAttributes.ts"

const entity = "(?:Class|ObjectProperty|DataProperty|AnnotationProperty|NamedIndividual|Datatype)"
/**
 * The blank before IRI keeps abbreviatedIRI from counting as a match.
 */
const declaredEntity = new RegExp(`<${entity}(?=[^>]*\\sIRI\\s*=)[^>]*>`)
const emptyEntity = new RegExp(`<${entity}\\s[^>]*/>`, "g")

/** The first of these that a line holds names the axiom that begins there. */
const axiomKinds = [
  "SubClassOf",
  "EquivalentClasses",
  "DisjointClasses",
  "ClassAssertion",
  "ObjectPropertyAssertion",
  "DataPropertyAssertion",
  "SubObjectPropertyOf",
  "SubDataPropertyOf",
  "EquivalentObjectProperties",
  "EquivalentDataProperties",
  "ObjectPropertyDomain",
  "ObjectPropertyRange",
  "DataPropertyDomain",
  "DataPropertyRange",
  "DisjointObjectProperties",
  "InverseObjectProperties",
  "AnnotationAssertion",
]
const axiomStart = new RegExp(`<(${axiomKinds.join("|")})[ >]`, "g")
const axiomEnd = new RegExp(`</(?:${axiomKinds.join("|")})>`)

export function findOwlXmlIris(text: string): FoundIris {
  const base = attributeIn(text, "xml:base") ?? attributeIn(text, "ontologyIRI")
  const prefixes = new Map<string, string>()
  for (const [element] of text.matchAll(/<Prefix\s[^>]*\/>/g)) {
    const name = attributeIn(element, "name")
    const iri = attributeIn(element, "IRI")
    if (name !== null && iri !== null) prefixes.set(name, iri)
  }

  const resolve = (iri: string) => (base === null || isCitation(iri) ? iri : resolveRelativeIri(base, iri))
  const iriOf = (element: string): string | undefined => {
    const iri = attributeIn(element, "IRI")
    if (iri !== null) return resolve(iri)
    // Only the first colon separates: p:a:b gives the prefix p and the local name a:b. Without a
    // colon local stays empty and the element has no IRI.
    const [prefix, ...local] = (attributeIn(element, "abbreviatedIRI") ?? "").split(":")
    const namespace = prefixes.get(prefix!)
    return local.length === 0 || namespace === undefined ? undefined : namespace + local.join(":")
  }

  const declared: IriOccurrence[] = []
  const referenced: IriOccurrence[] = []
  let declaration: { text: string; readonly line: number } | undefined
  let axiom: { text: string; readonly line: number } | undefined
  text.split("\n").forEach((content, index) => {
    const line = index + 1
    if (declaration || content.includes("<Declaration>")) {
      declaration ??= { text: "", line }
      declaration.text += `${content}\n`
      if (!content.includes("</Declaration>")) return
      const iri = attributeIn(declaredEntity.exec(declaration.text)?.[0] ?? "", "IRI")
      if (iri !== null) declared.push({ iri: resolve(iri), line: declaration.line })
      declaration = undefined
      return
    }
    let isClosed: boolean
    if (axiom) {
      axiom.text += `${content}\n`
      isClosed = axiomEnd.test(content)
    } else {
      const found = [...content.matchAll(axiomStart)].map(([, kind]) => kind)
      // Several kinds on one line are settled by the order of axiomKinds, not by their place in
      // the line; the chosen one decides which closing tag is looked for.
      const kind = found.length > 1 ? axiomKinds.find(name => found.includes(name)) : found[0]
      if (!kind) return
      axiom = { text: `${content}\n`, line }
      isClosed = content.includes(`</${kind}>`)
    }
    if (!isClosed) return
    if (!axiom.text.includes("<AnnotationAssertion>"))
      for (const [element] of axiom.text.matchAll(emptyEntity)) {
        const iri = iriOf(element)
        if (iri !== undefined) referenced.push({ iri, line: axiom.line })
      }
    axiom = undefined
  })
  // Has to wait until the loop is over, because iriOf looks prefixes up in the same map.
  prefixes.delete("")
  return { declared, referenced, knownNamespaces: new Set(prefixes.values()) }
}
