import { EntityIndex } from "../indexes/EntityIndex.ts"
import { changesOf, OntologyHeader } from "../indexes/OntologyHeader.ts"
import { entityKinds, Ontology } from "../owl/Ontology.ts"
import { areMany } from "../owl/PackedChanges.ts"
import { atOnce } from "../timeSlices.ts"

/** What came and went while a large change was made on a copy, by the numbers of the axioms. */
interface Meanwhile {
  readonly byOthers: ReadonlySet<number>
  /** What of it the copy does not have yet. */
  readonly missing: ReadonlySet<number>
  readonly large: Int32Array
}

/**
 * Lets a copy with a large change also say what others have changed meanwhile. False when both have changed the same, or when one
 * has taken away whom the other one names: then the large change has to be worked out again.
 */
export function joinOthers(
  ontology: Ontology,
  copy: Ontology,
  { byOthers, missing, large }: Meanwhile,
): boolean {
  const changes = changesOf(ontology, byOthers)
  if (areMany(changes) || large.some(node => byOthers.has(node))) return false
  const { table, order } = ontology.pack(true)
  const changed = Int32Array.from(missing)
  // They share a table, so that all numbers mean the same.
  atOnce(copy.follow({ table, order, changed, known: Number.POSITIVE_INFINITY }))
  const missed = changesOf(ontology, missing)
  EntityIndex.of(copy).follow(missed)
  OntologyHeader.of({ ontology: copy }).follow(missed)
  const [added, removed] = [Ontology.of(changes.added), Ontology.of(changes.removed)]
  const declared = new Set(changes.added.flatMap(axiom => (axiom.type === "Declaration" ? axiom.entity : [])))
  return entityKinds.every(kind => {
    const uses = (each: Ontology, iri: string) => each.countUses(iri, kind)
    const isBack = (iri: string) => uses(ontology, iri) === 0 && uses(copy, iri) > 0
    const isLeftAlone = (iri: string) =>
      !declared.has(iri) && uses(copy, iri) <= uses(added, iri) && uses(ontology, iri) > uses(added, iri)
    return ![...removed.entities(kind)].some(isBack) && ![...added.entities(kind)].some(isLeftAlone)
  })
}
