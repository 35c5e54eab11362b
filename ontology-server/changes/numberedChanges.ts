import type { AxiomTable } from "../owl/AxiomTable.ts"
import type { Axiom, AxiomChanges } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"

/** What one part of a change set has changed, by the numbers of the axioms. */
export interface NumberedChanges {
  readonly added: readonly number[]
  readonly removed: readonly number[]
}

export function axiomsOf(table: AxiomTable, { added, removed }: NumberedChanges): AxiomChanges {
  const read = (node: number) => table.read(node) as Axiom
  return { added: added.map(read), removed: removed.map(read) }
}

export function numbered(table: AxiomTable, { added, removed }: AxiomChanges): NumberedChanges {
  return {
    added: added.map(axiom => table.intern(axiom)),
    removed: removed.map(axiom => table.intern(axiom)),
  }
}

/** What led to how some axioms stand in an ontology. */
export function changesTo(ontology: Pick<Ontology, "isStated">, nodes: Iterable<number>): NumberedChanges {
  const added: number[] = []
  const removed: number[] = []
  for (const node of nodes) (ontology.isStated(node) ? added : removed).push(node)
  return { added, removed }
}

/** The axioms that changes are about, and whether they are stated afterwards. */
export function statesIn(parts: readonly NumberedChanges[]): ReadonlyMap<number, boolean> {
  const states = new Map<number, boolean>()
  for (const { added, removed } of parts) {
    for (const node of removed) states.set(node, false)
    for (const node of added) states.set(node, true)
  }
  return states
}
