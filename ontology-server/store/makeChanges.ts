import type { Axiom, AxiomChanges } from "../owl/axioms.ts"
import { topicOf } from "../owl/entityBlocks.ts"
import { Ontology } from "../owl/Ontology.ts"

/**
 * Changes the ontology and gives what was different before. What is both removed and added stays as it is, and a new value
 * stands where the old one did.
 */
export function makeChanges(ontology: Ontology, changes: AxiomChanges): AxiomChanges {
  const made = makeReal(ontology, changes)
  const former = new Map<string, Axiom[]>()
  const topic = (axiom: Axiom) => topicOf(ontology, ontology.table.find(axiom))
  if (made.added.length > 0)
    for (const axiom of made.removed) {
      const alike = former.get(topic(axiom))
      if (alike) alike.push(axiom)
      else former.set(topic(axiom), [axiom])
    }
  if (former.size > 0)
    for (const axiom of made.added) {
      const old = former.get(topic(axiom))?.shift()
      if (old) ontology.takePlace(axiom, old)
    }
  return made
}

function makeReal(ontology: Ontology, changes: AxiomChanges): AxiomChanges {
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
