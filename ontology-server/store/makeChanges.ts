import type { Axiom, AxiomChanges } from "../owl/axioms.ts"
import { topicOf } from "../owl/entityBlocks.ts"
import { Ontology } from "../owl/Ontology.ts"
import { areMany } from "../owl/PackedChanges.ts"

/**
 * Changes the ontology and gives what was different before. What is both removed and added stays as it is, and a new value
 * stands where the old one did, unless there are very many.
 */
export function makeChanges(ontology: Ontology, changes: AxiomChanges): AxiomChanges {
  const made = makeReal(ontology, changes)
  if (made.added.length === 0 || made.removed.length === 0 || areMany(made)) return made
  const topicIn = (axiom: Axiom) => topicOf(ontology, ontology.table.find(axiom))
  const former = new Map<string, Axiom[]>()
  for (const axiom of made.removed) {
    const topic = topicIn(axiom)
    const alike = former.get(topic)
    if (alike) alike.push(axiom)
    else former.set(topic, [axiom])
  }
  for (const axiom of made.added) {
    const old = former.get(topicIn(axiom))?.shift()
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

/** A row of changes as they were made, or as they are taken back. */
export function inTurn(made: readonly AxiomChanges[], isTakenBack: boolean): readonly AxiomChanges[] {
  return isTakenBack ? made.toReversed().map(opposite) : made
}

export function isNothing({ added, removed }: AxiomChanges): boolean {
  return added.length === 0 && removed.length === 0
}
