import { type AxiomTable, kindOf, nodeKinds } from "../owl/AxiomTable.ts"
import {
  type AxiomType,
  axiomFields,
  type Iri,
  isLogicalAxiom,
  isLogicalType,
  type OwlAxiom,
} from "../owl/axioms.ts"
import { boundaries, Ontology } from "../owl/Ontology.ts"
import { Locality, type Outside } from "./Locality.ts"
import { namesIn } from "./namesIn.ts"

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
  const stated = ontologies.map(statedIn)
  const general = stated.flatMap(each => each.general)
  let module = keepRelevant(general, names, "nothing", name => stated.flatMap(each => each.about(name)))
  for (let size = -1; size !== module.length; ) {
    size = module.length
    module = keepRelevant(keepRelevant(module, names, "everything"), names, "nothing")
  }
  // Several ontologies may state the same, or one of them twice with different annotations.
  const different = Ontology.of(module.map(({ axiom }) => ({ ...axiom, annotations: [] })))
  return [...different.axioms()].filter(isLogicalAxiom)
}

const [subClassOf, equivalentClasses] = [kindOf("SubClassOf"), kindOf("EquivalentClasses")]
/** By kind: 1 for axioms from which something follows. */
const isLogical = new Uint8Array(256)
for (const type of (Object.keys(axiomFields) as AxiomType[]).filter(isLogicalType))
  isLogical[kindOf(type)] = 1
const intersection = kindOf("ObjectIntersectionOf")
const someObject = kindOf("ObjectSomeValuesFrom")
const restrictions = new Set(["ObjectHasValue", "DataSomeValuesFrom", "DataHasValue"].map(kindOf)).add(
  someObject,
)

/**
 * The axioms of an ontology that may always matter, and those that only do together with a certain name. Most of a large ontology are
 * such, and they need not be read until the name matters.
 */
function statedIn(ontology: Ontology): {
  readonly general: readonly Candidate[]
  readonly about: (name: Iri) => readonly Candidate[]
} {
  const { table } = ontology
  const { nodes } = table
  const read = (node: number) => candidate(ontology.read(node) as OwlAxiom)
  const neededFor = neededIn(table)
  const general: Candidate[] = []
  /** By name: axioms that say nothing without it. */
  const waiting = new Map<number, number[]>()
  for (let node = 0; node < nodes.length; node++) {
    const kind = nodes.kind(node)
    if (isLogical[kind] === 0) continue
    const first = nodes.operand(node, 0)
    // The ontology itself finds these.
    if (kind === subClassOf && nodes.kind(first) === nodeKinds.NAME && neededFor(first) !== undefined)
      continue
    if (!ontology.states(node)) continue
    const members =
      kind === subClassOf
        ? [first]
        : kind === equivalentClasses
          ? Array.from({ length: nodes.size(first) }, (_, index) => nodes.operand(first, index))
          : []
    const needed = members.map(neededFor)
    if (needed.length === 0 || needed.includes(undefined)) general.push(read(node))
    else
      for (const name of new Set(needed)) {
        const others = waiting.get(name!)
        if (others) others.push(node)
        else waiting.set(name!, [node])
      }
  }
  const isRead = new Set<number>()
  return {
    general,
    about: name => [
      ...ontology.find("SubClassOf", "subClass", name).map(candidate),
      ...(waiting.get(table.findName(name)) ?? []).flatMap(node => {
        if (isRead.has(node)) return []
        isRead.add(node)
        return [read(node)]
      }),
    ],
  }
}

/** Tells of class expressions a name without which they have no members; undefined where there may be none. */
function neededIn(table: AxiomTable): (part: number) => number | undefined {
  const { nodes } = table
  const known = new Set([...boundaries].map(name => table.findName(name)))
  const neededFor = (part: number): number | undefined => {
    const kind = nodes.kind(part)
    if (kind === nodeKinds.NAME) return known.has(part) ? undefined : part
    const isRestriction = restrictions.has(kind)
    if (!isRestriction && kind !== intersection) return undefined
    const owner = isRestriction ? part : nodes.operand(part, 0)
    const count = isRestriction && kind !== someObject ? 1 : nodes.size(owner)
    let latest: number | undefined
    for (let index = 0; index < count; index++) {
      const needed = neededFor(nodes.operand(owner, index))
      // What came later is more special than "Disease".
      if (needed !== undefined && (latest === undefined || needed > latest)) latest = needed
    }
    return latest
  }
  return neededFor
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
