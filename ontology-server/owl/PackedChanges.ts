import type { Steps } from "../timeSlices.ts"
import type { Axiom, AxiomChanges } from "./axioms.ts"
import { Ontology, type PackedOntology } from "./Ontology.ts"

/** Changes that are too many to go from thread to thread as objects: everybody would wait for that. */
export interface PackedChanges {
  readonly isPacked: true
  readonly added: PackedOntology
  readonly removed: PackedOntology
}

/** So many changes are made before anybody notices. */
export const mostAtOnce = 5_000

export function areMany({ added, removed }: AxiomChanges): boolean {
  return added.length + removed.length > mostAtOnce
}

/** Whether a few changes hold so much text that they would keep others waiting, too. */
export function areLong({ added, removed }: AxiomChanges): boolean {
  return lengthOf(added) + lengthOf(removed) > 2_000_000
}

function lengthOf(part: unknown): number {
  if (typeof part === "string") return part.length
  if (typeof part !== "object" || part === null) return 0
  return Object.values(part).reduce<number>((length, member) => length + lengthOf(member), 0)
}

export function* packChanges({ added, removed }: AxiomChanges): Steps<PackedChanges> {
  return { isPacked: true, added: yield* pack(added), removed: yield* pack(removed) }
}

function* pack(axioms: readonly Axiom[]): Steps<PackedOntology> {
  const ontology = new Ontology(undefined, axioms.length * 3)
  for (const axiom of axioms) {
    ontology.add(axiom)
    yield
  }
  return ontology.pack(true)
}

export function unpackChanges({ added, removed }: PackedChanges): AxiomChanges {
  return { added: [...new Ontology(added).axioms()], removed: [...new Ontology(removed).axioms()] }
}
