import { nodeKinds } from "../owl/AxiomTable.ts"
import { type Iri, isLogicalAxiom, type OwlAxiom } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { owl } from "../owl/vocabulary.ts"
import { Locality, type Outside } from "./Locality.ts"
import { namesIn } from "./namesIn.ts"
import { Statements } from "./Statements.ts"

interface Candidate {
  readonly axiom: OwlAxiom
  readonly names: readonly Iri[]
}

/**
 * The part of the ontologies that matters for statements over these names: whatever follows from everything stated
 * follows from it too, and so does every way to show it.
 */
export function extractModule(ontologies: readonly Ontology[], signature: Iterable<Iri>): OwlAxiom[] {
  const names = [...signature]
  const general = ontologies.flatMap(ontology => [...generalAxioms(ontology)].map(candidate))
  const statedOf = (name: Iri) =>
    ontologies.flatMap(ontology => ontology.find("SubClassOf", "subClass", name).map(candidate))
  let module = keepRelevant(general, names, "nothing", statedOf)
  for (let size = -1; size !== module.length; ) {
    size = module.length
    module = keepRelevant(keepRelevant(module, names, "everything"), names, "nothing")
  }
  // Several ontologies may state the same, or one of them twice with different annotations.
  const stated = Ontology.of(module.map(({ axiom }) => ({ ...axiom, annotations: [] })))
  return [...stated.axioms()].filter(isLogicalAxiom)
}

/**
 * All but those that say "every A is …" of a named class. Most of a large ontology are such, and they need not be read until
 * the class matters.
 */
function* generalAxioms(ontology: Ontology): Generator<OwlAxiom> {
  yield* new Statements(ontology.snapshot()).read(type => type !== "SubClassOf")
  const { table } = ontology
  for (const node of ontology.nodes("SubClassOf")) {
    const subClass = table.nodes.operand(table.bare(node), 0)
    if (table.nodes.kind(subClass) !== nodeKinds.NAME || table.nameAt(subClass) === owl("Thing"))
      yield ontology.read<"SubClassOf">(node)
  }
}

function candidate(axiom: OwlAxiom): Candidate {
  return { axiom, names: namesIn(axiom) }
}

/**
 * An axiom that says something about the names brings its own names in, until none is missing. `furtherOf` gives what is only
 * looked at when a name comes in.
 */
function keepRelevant(
  candidates: readonly Candidate[],
  signature: readonly Iri[],
  outside: Outside,
  furtherOf: (name: Iri) => readonly Candidate[] = () => [],
): Candidate[] {
  const known = new Set(signature)
  const locality = new Locality(known, outside)
  const relevant = new Set<Candidate>()
  const users = new Map<Iri, Candidate[]>()
  const note = (candidate: Candidate) => {
    for (const name of candidate.names) {
      const others = users.get(name)
      if (others) others.push(candidate)
      else users.set(name, [candidate])
    }
  }
  const check = (candidate: Candidate) => {
    if (relevant.has(candidate) || locality.isLocal(candidate.axiom)) return
    relevant.add(candidate)
    for (const name of candidate.names) known.add(name)
  }
  candidates.forEach(note)
  candidates.forEach(check)
  // Names that come in meanwhile have their turn as well.
  for (const name of known) {
    furtherOf(name).forEach(note)
    users.get(name)?.forEach(check)
  }
  return [...relevant]
}
