import type { Axiom, AxiomChanges, Iri } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import { isByStanza } from "../texts/isImplied.ts"
import { declaredIn } from "./makeChanges.ts"

/** What happened after the changes that are to be taken back or made again. */
export class LaterChanges {
  readonly added = Ontology.of()
  readonly removed = Ontology.of()

  static of(all: readonly AxiomChanges[]): LaterChanges {
    const later = new LaterChanges()
    for (const changes of all) later.include(changes)
    return later
  }

  include(changes: AxiomChanges): void {
    for (const axiom of changes.added) this.added.add(axiom)
    for (const axiom of changes.removed) this.removed.add(axiom)
  }

  touch(axiom: Axiom): boolean {
    return this.added.has(axiom) || this.removed.has(axiom)
  }
}

/**
 * Why a step of undo or redo cannot be made, as a text for the user; undefined when nothing stands in its way. `later`
 * is left out for the next step, on which nothing builds. The page recognises these phrases and explains them further.
 */
export function obstacleTo(
  changes: AxiomChanges,
  ontology: Ontology,
  later: LaterChanges | undefined,
  nameOf: (iri: Iri) => string,
): string | undefined {
  const gone = changes.removed.find(axiom => !ontology.has(axiom))
  if (gone) return `“${nameOf(subjectOf(gone))}” no longer exists.`
  // What some formats say of all that they name is no sign of that: it may come with a saved file.
  const mayCome = (axiom: Axiom) => axiom.type === "Declaration" || isByStanza(axiom)
  const back = changes.added.find(axiom => ontology.has(axiom) && (!mayCome(axiom) || later?.touch(axiom)))
  if (back) return takenAgain(changes, nameOf(subjectOf(back)))
  return later && obstacleIn(later, changes, ontology, nameOf)
}

/** What later changes have done to the same axioms and entities. */
export function obstacleIn(
  later: LaterChanges,
  changes: AxiomChanges,
  ontology: Ontology,
  nameOf: (iri: Iri) => string,
): string | undefined {
  const { added, removed } = changes
  const isUsed = (entity: Iri) => later.added.naming(entity).some(axiom => ontology.has(axiom))
  const touched = [...removed, ...added].find(axiom => later.touch(axiom))
  if (touched) return `“${nameOf(subjectOf(touched))}” was changed since.`
  const used = declaredIn(removed).find(isUsed)
  if (used !== undefined) return `Later changes still refer to “${nameOf(used)}”.`
  const begins = declaredIn(added)
  const taken = begins.find(isUsed)
  if (taken !== undefined) return takenAgain(changes, nameOf(taken))
  const missing = namesIn(added).find(
    entity =>
      !begins.includes(entity) && ontology.kindsOf(entity).length === 0 && hasEnded(entity, later.removed),
  )
  return missing === undefined ? undefined : `“${nameOf(missing)}” no longer exists.`
}

/** Words that need no declaration, such as those of citations, only come and go with what uses them. */
function hasEnded(entity: Iri, removed: Ontology): boolean {
  return removed
    .kindsOf(entity)
    .some(kind => kind === "NamedIndividual" || removed.has({ type: "Declaration", kind, entity }))
}

function takenAgain({ added, removed }: AxiomChanges, name: string): string {
  const isRename = declaredIn(added).length === 1 && declaredIn(removed).length === 1
  return isRename ? "The old name is in use again." : `“${name}” was created again.`
}

/** Whom a message about this axiom names. */
function subjectOf(axiom: Axiom): Iri {
  return "subject" in axiom ? axiom.subject : (namesIn([axiom])[0] ?? "")
}

function namesIn(axioms: readonly Axiom[]): Iri[] {
  const { table } = Ontology.of(axioms)
  return [...table.names()].map(node => table.textAt(node)).filter(name => !isStandardIri(name))
}
