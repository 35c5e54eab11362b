import type { Axiom, AxiomChanges, Iri } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { isStandardIri } from "../owl/vocabulary.ts"

/** What happened after the changes that are to be taken back or made again. */
export class LaterChanges {
  readonly added = new Ontology()
  readonly removed = new Ontology()

  include(changes: AxiomChanges): void {
    for (const axiom of changes.added) this.added.add(axiom)
    for (const axiom of changes.removed) this.removed.add(axiom)
  }

  touch(axiom: Axiom): boolean {
    return this.added.has(axiom) || this.removed.has(axiom)
  }
}

/**
 * Why a step of undo or redo cannot be made, as a text for the user; undefined when nothing stands in its way.
 * Some of these phrases are recognised and explained further by the page.
 */
export function obstacleTo(
  { added, removed }: AxiomChanges,
  ontology: Ontology,
  later: LaterChanges,
  nameOf: (iri: Iri) => string,
): string | undefined {
  const begins = declared(added)
  const ends = declared(removed)
  const isRename = begins.length === 1 && ends.length === 1
  for (const axiom of removed) {
    if (!ontology.has(axiom)) return `“${nameOf(subjectOf(axiom))}” no longer exists.`
    if (later.touch(axiom)) return `“${nameOf(subjectOf(axiom))}” was changed since.`
  }
  for (const entity of ends) {
    const user = later.added.naming(entity).find(axiom => ontology.has(axiom))
    if (user) return `Later changes still refer to “${nameOf(entity)}”.`
  }
  for (const entity of begins) {
    if (later.added.naming(entity).some(axiom => ontology.has(axiom)))
      return isRename ? "The old name is in use again." : `“${nameOf(entity)}” was created again.`
  }
  for (const axiom of added) {
    if (ontology.has(axiom)) return `“${nameOf(subjectOf(axiom))}” was created again.`
    if (later.touch(axiom)) return `“${nameOf(subjectOf(axiom))}” was changed since.`
  }
  const missing = namesIn(added).find(
    entity =>
      !begins.includes(entity) &&
      ontology.kindsOf(entity).length === 0 &&
      later.removed.kindsOf(entity).length > 0,
  )
  return missing === undefined ? undefined : `“${nameOf(missing)}” no longer exists.`
}

/** Whom a message about this axiom names. */
function subjectOf(axiom: Axiom): Iri {
  return "subject" in axiom ? axiom.subject : (namesIn([axiom])[0] ?? "")
}

function namesIn(axioms: readonly Axiom[]): Iri[] {
  const { table } = Ontology.of(axioms)
  return [...table.names()].map(node => table.textAt(node)).filter(name => !isStandardIri(name))
}

function declared(axioms: readonly Axiom[]): Iri[] {
  return axioms.flatMap(axiom => (axiom.type === "Declaration" ? [axiom.entity] : []))
}
