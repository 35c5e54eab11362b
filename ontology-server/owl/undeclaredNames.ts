import { kindOf, UNKNOWN } from "./AxiomTable.ts"
import type { AxiomOf, EntityKind, Iri } from "./axioms.ts"
import type { Ontology } from "./Ontology.ts"
import { isStandardIri, rdf, rdfs } from "./vocabulary.ts"

/** A name is one of each at most: its declaration says which, whatever else it is used as. */
const classKinds: readonly EntityKind[] = ["Class", "Datatype"]
const propertyKinds: readonly EntityKind[] = ["ObjectProperty", "DataProperty", "AnnotationProperty"]
const DECLARATION = kindOf("Declaration")

/**
 * The declarations that an ontology lacks for what some of its axioms name. Without them other programs, and the next
 * reading of an RDF file, take a relation for an annotation. What is an annotation or individual anyway needs none.
 */
export function undeclaredNames(ontology: Ontology, axioms = ontology): AxiomOf<"Declaration">[] {
  const missing: AxiomOf<"Declaration">[] = []
  for (const name of axioms.table.names())
    axioms.eachKind(name, kind => {
      if (kind === "NamedIndividual") return
      const kinds = classKinds.includes(kind) ? classKinds : propertyKinds
      if (kinds.some(each => isDeclared(axioms, name, each))) return
      const entity = axioms.table.nameAt(name)
      if (isStandardIri(entity) || (kind === "AnnotationProperty" && !isDescribed(axioms, entity))) return
      const known = ontology.table.findName(entity)
      if (known !== UNKNOWN && kinds.some(each => isDeclared(ontology, known, each))) return
      if (!hasRdfType(ontology, entity)) missing.push({ type: "Declaration", kind, entity })
    })
  return missing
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

/** Vocabularies older than OWL say in their own words what a name is, and go on doing so. */
function hasRdfType(ontology: Ontology, subject: Iri): boolean {
  return [rdfs("Class"), rdf("Property")].some(object =>
    ontology.has({ type: "Triple", subject, predicate: rdf("type"), object }),
  )
}
