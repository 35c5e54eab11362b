import { type EntityKind, type Individual, type Iri, isLogicalAxiom, type OwlAxiom } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { owl, rdfs } from "../owl/vocabulary.ts"
import type { Steps } from "../timeSlices.ts"

/**
 * What texts in RDF say with properties that only an import declares. `:kim :likes :tom` is a relation for whoever knows `:likes`;
 * read by itself the text seems to annotate. And "at most one `:age`" seems to count things.
 */
export function* readThroughImports(ontologies: readonly Ontology[]): Steps<OwlAxiom[]> {
  const found: OwlAxiom[] = []
  if (ontologies.length < 2) return found
  const isUsedAs = (name: Iri, kind: EntityKind) =>
    ontologies.some(ontology => ontology.countUses(name, kind) > 0)
  const isDeclared = (entity: Iri) =>
    ontologies.some(each => each.has({ type: "Declaration", kind: "AnnotationProperty", entity }))
  // What is said of a class by the way is no relation of an individual.
  const isIndividual = (name: Iri | Individual) =>
    isUsedAs(name, "NamedIndividual") || ontologies.every(ontology => ontology.kindsOf(name).length === 0)
  for (const ontology of ontologies)
    for (const property of ontology.entities("AnnotationProperty")) {
      const isOfObjects = isUsedAs(property, "ObjectProperty")
      const isOfData = isUsedAs(property, "DataProperty")
      if ((!isOfObjects && !isOfData) || isDeclared(property)) continue
      for (const { subject, value } of ontology.find("AnnotationAssertion", "property", property)) {
        yield
        if (!isIndividual(subject)) continue
        if (typeof value !== "string") {
          if (isOfData) found.push({ type: "DataPropertyAssertion", property, subject, value })
        } else if (isOfObjects && isIndividual(value))
          found.push({ type: "ObjectPropertyAssertion", property, subject, target: value })
      }
    }
  for (const ontology of ontologies)
    for (const property of ontology.entities("ObjectProperty")) {
      if (!isUsedAs(property, "DataProperty")) continue
      for (const axiom of ontology.naming(property)) {
        yield
        const meant = isLogicalAxiom(axiom) && countingValues(axiom, property)
        if (meant) found.push(meant)
      }
    }
  return found
}

const valueCounts = new Map<unknown, string>([
  ["ObjectMinCardinality", "DataMinCardinality"],
  ["ObjectMaxCardinality", "DataMaxCardinality"],
  ["ObjectExactCardinality", "DataExactCardinality"],
])

/** The axiom with numbers of values where it has numbers of things; nothing when it has none. */
function countingValues(axiom: OwlAxiom, property: Iri): OwlAxiom | undefined {
  let isChanged = false
  const meant: OwlAxiom = JSON.parse(JSON.stringify(axiom), (_, part) => {
    const type = part?.property === property && part.filler === owl("Thing") && valueCounts.get(part.type)
    if (!type) return part
    isChanged = true
    return { ...part, type, filler: rdfs("Literal") }
  })
  return isChanged ? meant : undefined
}
