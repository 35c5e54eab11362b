/*
 * Takes all old axioms as removed, then strikes those that the new ontology still has.
 */
import type { Axiom, AxiomChanges } from "./axioms.ts"
import type { Ontology } from "./Ontology.ts"

/** The edit that leads from one ontology to another. */
export function differenceOf(before: Ontology, after: Ontology): AxiomChanges {
  // The two tables number their nodes differently; this leads from new numbers to old.
  const numbers = before.table.numbersOf(after.table)
  const removed = new Set(before.nodes())
  const added: Axiom[] = []
  for (const node of after.nodes()) if (!removed.delete(numbers[node]!)) added.push(after.read(node))
  return { added, removed: [...removed].map(node => before.read(node)) }
}
