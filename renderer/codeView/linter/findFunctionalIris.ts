/*
 * Collects from functional syntax the IRIs that `Declaration` axioms declare and those that
 * selected axioms use, with their lines, as input for `checkDeclaredIris`. Prefixes and the
 * ontology's IRI are read first, from the whole text, because `resolve` needs them for both lists.
 */
import type { FoundIris, IriOccurrence } from "./checkDeclaredIris.ts"
import { ontologyNamespace } from "./findManchesterIris.ts"

const axiomKinds = [
  ...["SubClassOf", "EquivalentClasses", "DisjointClasses", "ClassAssertion", "ObjectPropertyAssertion"],
  ...["DataPropertyAssertion", "SubObjectPropertyOf", "SubDataPropertyOf", "ObjectPropertyDomain"],
  ...["ObjectPropertyRange", "DataPropertyDomain", "DataPropertyRange", "EquivalentObjectProperties"],
  ...["EquivalentDataProperties", "DisjointObjectProperties", "InverseObjectProperties"],
]
const axiomStart = new RegExp(`(?:${axiomKinds.join("|")})\\(`)
const declaration =
  /Declaration\(\s*(?:Class|ObjectProperty|DataProperty|AnnotationProperty|NamedIndividual|Datatype)\(\s*([^\s)]+)\s*\)\s*\)/g
/** Also literals and anonymous individuals, which may look as if they held names. */
const terms = /"(?:[^"\\]|\\.)*(?:"|$)|_:[\w.-]+|<[^>]*>|[\p{L}\p{N}_-]*:[\p{L}\p{N}_.-]+/gu

export function findFunctionalIris(text: string): FoundIris {
  const prefixes = new Map<string, string>()
  for (const [, prefix, namespace] of text.matchAll(/Prefix\(\s*([^\s:=]*):\s*=\s*<([^>]*)>\s*\)/g))
    prefixes.set(prefix!, namespace!)
  const ontology = ontologyNamespace(/\bOntology\(\s*<([^>]*)>/.exec(text)?.[1])

  const resolve = (term: string): string => {
    if (term.startsWith("<")) return term.slice(1, -1)
    const colon = term.indexOf(":")
    const namespace =
      colon < 0 ? undefined : (prefixes.get(term.slice(0, colon)) ?? (colon === 0 ? ontology : undefined))
    return namespace === undefined ? (ontology ?? "") + term : namespace + term.slice(colon + 1)
  }

  const declared: IriOccurrence[] = []
  // Matches come in text order, so the count goes on from `seen`, just behind the last counted
  // line break, instead of starting over for each declaration.
  let line = 1
  let seen = 0
  for (const match of text.matchAll(declaration)) {
    for (let at = text.indexOf("\n", seen); at >= 0 && at < match.index; at = text.indexOf("\n", at + 1)) {
      line++
      seen = at + 1
    }
    declared.push({ iri: resolve(match[1]!), line })
  }

  const referenced: IriOccurrence[] = []
  text.split("\n").forEach((content, index) => {
    // What stands behind a second axiom on the line stands behind the first one too.
    const start = content.search(axiomStart)
    // Other lines, declarations among them, add no references; otherwise a declaration would count
    // as a use of its own entity.
    if (start < 0) return
    for (const [term] of content.slice(start).matchAll(terms))
      if (!/^(?:"|_:)/.test(term)) referenced.push({ iri: resolve(term), line: index + 1 })
  })
  return {
    declared,
    referenced,
    knownNamespaces: new Set([...prefixes.values(), ...(ontology ? [ontology] : [])]),
  }
}
