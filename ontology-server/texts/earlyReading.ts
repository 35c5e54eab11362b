import { type Axiom, type AxiomChanges, isOwlAxiom } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { rdfOfAxiom } from "../owl/rdf/rdfOfAxiom.ts"

/**
 * How an ontology says an axiom that its text in RDF tells since a name was declared. Until somebody declares "knows", readers take
 * ":kim :knows :tom" for an annotation, and what "knows" has for a domain for a mere triple.
 */
export function earlyReading(axiom: Axiom, ontology: Ontology): Axiom | undefined {
  if (!isOwlAxiom(axiom) && axiom.type !== "Triple") return undefined
  const triples = rdfOfAxiom(axiom)
  if (!Array.isArray(triples) || triples.length !== 1) return undefined
  const { subject, predicate, value } = triples[0]!
  if (typeof subject !== "string" || (typeof value !== "string" && !("value" in value))) return undefined
  const annotations = "annotations" in axiom ? axiom.annotations : undefined
  const readings: readonly Axiom[] = [
    { type: "AnnotationAssertion", property: predicate, subject, value, ...(annotations && { annotations }) },
    { type: "Triple", subject, predicate, object: value },
  ]
  return readings.find(each => ontology.has(each))
}

/** What differs between an ontology and its text beside such readings. */
export function withoutEarlyReadings({ added, removed }: AxiomChanges, ontology: Ontology): AxiomChanges {
  const late = new Set<Axiom>()
  const early = new Ontology()
  for (const axiom of removed.length > 0 ? added : []) {
    const reading = earlyReading(axiom, ontology)
    if (reading && early.add(reading)) late.add(axiom)
  }
  if (late.size === 0) return { added, removed }
  // Readers declare what an axiom names.
  const said = Ontology.of(late)
  const isNamed = (axiom: Axiom) =>
    axiom.type === "Declaration" && said.countUses(axiom.entity, axiom.kind) > 0
  return {
    added: added.filter(axiom => !late.has(axiom) && !isNamed(axiom)),
    removed: removed.filter(axiom => !early.has(axiom)),
  }
}
