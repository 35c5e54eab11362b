import {
  type Axiom,
  axiomFields,
  expressionFields,
  type Field,
  type Iri,
  isLogicalAxiom,
  type OwlAxiom,
} from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { Locality, type Outside } from "./Locality.ts"

interface Candidate {
  readonly axiom: OwlAxiom
  readonly names: readonly Iri[]
}

/**
 * The part of the ontologies that matters for statements over these names: whatever follows from everything stated
 * follows from it too, and so does every way to show it.
 */
export function extractModule(ontologies: Iterable<Ontology>, signature: Iterable<Iri>): OwlAxiom[] {
  const names = [...signature]
  let module: readonly Candidate[] = collect(ontologies)
  for (let size = -1; size !== module.length; ) {
    size = module.length
    module = keepRelevant(keepRelevant(module, names, "nothing"), names, "everything")
  }
  // Several ontologies may state the same, or one of them twice with different annotations.
  return [
    ...Ontology.of(module.map(({ axiom: { annotations: _, ...bare } }) => bare as OwlAxiom)).axioms(),
  ].filter(isLogicalAxiom)
}

function collect(ontologies: Iterable<Ontology>): Candidate[] {
  const candidates: Candidate[] = []
  for (const ontology of ontologies)
    for (const axiom of ontology.axioms())
      if (isLogicalAxiom(axiom)) candidates.push({ axiom, names: namesIn(axiom) })
  return candidates
}

/** An axiom that says something about the names brings its own names in, until none is missing. */
function keepRelevant(
  candidates: readonly Candidate[],
  signature: readonly Iri[],
  outside: Outside,
): Candidate[] {
  const known = new Set(signature)
  const locality = new Locality(known, outside)
  const relevant = new Set<Candidate>()
  const users = new Map<Iri, Candidate[]>()
  for (const candidate of candidates)
    for (const name of candidate.names) {
      const others = users.get(name)
      if (others) others.push(candidate)
      else users.set(name, [candidate])
    }
  const waiting: Iri[] = []
  const check = (candidate: Candidate) => {
    if (relevant.has(candidate) || locality.isLocal(candidate.axiom)) return
    relevant.add(candidate)
    for (const name of candidate.names) {
      if (known.has(name)) continue
      known.add(name)
      waiting.push(name)
    }
  }
  for (const candidate of candidates) check(candidate)
  for (let name = waiting.pop(); name !== undefined; name = waiting.pop())
    for (const user of users.get(name) ?? []) check(user)
  return candidates.filter(candidate => relevant.has(candidate))
}

const allFields: Readonly<Record<string, readonly Field[]>> = { ...expressionFields, ...axiomFields }
const meaningful: ReadonlySet<Field[1]> = new Set([
  "class",
  "objectProperty",
  "dataProperty",
  "range",
  "atom",
  "facet",
])

/** The classes, properties and datatypes that an axiom or expression names, at whatever depth. */
export function namesIn(part: Axiom | object | Iri): Iri[] {
  const names = new Set<Iri>()
  const collectFrom = (value: unknown): void => {
    if (typeof value === "string") names.add(value)
    else if (Array.isArray(value)) value.forEach(collectFrom)
    else if (typeof value === "object" && value !== null && "type" in value) {
      const record: Readonly<Record<string, unknown>> = { ...value }
      for (const [name, role] of allFields[String(value.type)] ?? [])
        if (meaningful.has(role)) collectFrom(record[name])
    }
  }
  collectFrom(part)
  return [...names]
}
