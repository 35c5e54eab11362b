import { kindOf, UNKNOWN } from "./AxiomTable.ts"
import type { AxiomOf, EntityKind, Iri } from "./axioms.ts"
import type { Ontology } from "./Ontology.ts"
import { citationClass, isStandardIri, littleKnownDatatypes, rdf, rdfs } from "./vocabulary.ts"

type Declaration = AxiomOf<"Declaration">

/** A name is one of each at most: its declaration says which, whatever else it is used as. */
const alternatives: readonly (readonly EntityKind[])[] = [
  ["Class", "Datatype"],
  ["ObjectProperty", "DataProperty", "AnnotationProperty"],
]
const DECLARATION = kindOf("Declaration")

/**
 * The declarations that an ontology lacks for what some of its axioms name. Without them other programs, and the next
 * reading of an RDF file, take a relation for an annotation. What is an annotation or individual anyway needs none.
 */
export function undeclaredNames(ontology: Ontology, axioms = ontology): Declaration[] {
  const isTyped = (entity: Iri, kind: EntityKind) => {
    const kinds = alternatives.find(each => each.includes(kind)) ?? []
    return [axioms, ontology].some(each => {
      const name = each.table.findName(entity)
      return name !== UNKNOWN && kinds.some(other => isDeclared(each, name, other))
    })
  }
  return [...undeclared(axioms)].filter(
    ({ entity, kind }) =>
      kind !== "NamedIndividual" &&
      (!isStandardIri(entity) || littleKnownDatatypes.includes(entity)) &&
      (kind !== "AnnotationProperty" || isDescribed(axioms, entity)) &&
      !isTyped(entity, kind) &&
      !(entity === citationClass && isForCitations(axioms)) &&
      !hasRdfType(ontology, entity) &&
      !hasRdfType(axioms, entity),
  )
}

/** All that axioms use as something that no declaration calls it, standard names included. */
export function* undeclared(axioms: Ontology): Generator<Declaration> {
  for (const name of axioms.table.names()) {
    const kinds: EntityKind[] = []
    axioms.eachKind(name, kind => {
      if (!isDeclared(axioms, name, kind)) kinds.push(kind)
    })
    for (const kind of kinds) yield { type: "Declaration", kind, entity: axioms.table.nameAt(name) }
  }
}

function isDeclared(ontology: Ontology, name: number, kind: EntityKind): boolean {
  const { table } = ontology
  const node = table.nodes.find(DECLARATION, [table.text(kind), name])
  return node >= 0 && ontology.states(node)
}

/** Whether more is said about an annotation property than that it is used: only then its kind has to be known. */
function isDescribed(ontology: Ontology, property: Iri): boolean {
  return (
    ontology.hasAny("SubAnnotationPropertyOf", "subProperty", property) ||
    ontology.hasAny("AnnotationPropertyDomain", "property", property) ||
    ontology.hasAny("AnnotationPropertyRange", "property", property)
  )
}

/** Nothing else is said with the class of citations: it comes with the first and goes with the last. */
function isForCitations(axioms: Ontology): boolean {
  return axioms
    .naming(citationClass)
    .every(axiom => axiom.type === "ClassAssertion" && axiom.individual.startsWith("urn:citation:"))
}

/** Vocabularies older than OWL say in their own words what a name is, and go on doing so. */
export function hasRdfType(ontology: Ontology, subject: Iri): boolean {
  return [rdfs("Class"), rdf("Property")].some(object =>
    ontology.has({ type: "Triple", subject, predicate: rdf("type"), object }),
  )
}
