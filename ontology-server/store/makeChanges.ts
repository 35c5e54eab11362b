import type { Axiom, AxiomChanges } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"

/** Changes the ontology and gives what was different before. What is both removed and added stays as it is. */
export function makeChanges(ontology: Ontology, changes: AxiomChanges): AxiomChanges {
  const { added, removed } = ontology.apply(changes)
  const restored = removed.filter(axiom => ontology.has(axiom))
  if (restored.length === 0) return { added, removed }
  const unchanged = Ontology.of(restored)
  const isChange = (axiom: Axiom) => !unchanged.has(axiom)
  return { added: added.filter(isChange), removed: removed.filter(isChange) }
}

export function opposite({ added, removed }: AxiomChanges): AxiomChanges {
  return { added: removed, removed: added }
}

export function isNothing({ added, removed }: AxiomChanges): boolean {
  return added.length === 0 && removed.length === 0
}
