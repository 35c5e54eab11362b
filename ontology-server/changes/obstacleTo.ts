import { isDeepStrictEqual } from "node:util"
import type { Axiom, AxiomChanges, AxiomOf, Iri } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { isStandardIri, rdfs } from "../owl/vocabulary.ts"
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
  // What some formats say of all that they name, or need for names, is no sign of that: it may come with a saved file.
  const isUntouched = (axiom: Axiom) => !later?.touch(axiom)
  const gone = changes.removed.find(
    axiom => !ontology.has(axiom) && !(isByStanza(axiom) && isUntouched(axiom)),
  )
  if (gone) return whatBecameOf(gone, ontology, later, nameOf)
  const mayCome = (axiom: Axiom) => ["Declaration", "Prefix"].includes(axiom.type) || isByStanza(axiom)
  const back = changes.added.find(axiom => ontology.has(axiom) && !(mayCome(axiom) && isUntouched(axiom)))
  if (back) return takenAgain(changes, back, nameOf)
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
  if (touched) return wasChanged(touched, nameOf)
  const used = declaredIn(removed).find(isUsed)
  if (used !== undefined) return `Later changes still refer to “${nameOf(used)}”.`
  const begins = declaredIn(added)
  const taken = begins.find(isUsed)
  if (taken !== undefined) return `“${nameOf(taken)}” was created again.`
  const named = namesIn(added)
  // Something else with the same name: the one that had it was deleted.
  const another = named.find(
    entity => isDeclaredIn(later.removed, entity) && isDeclaredIn(later.added, entity),
  )
  if (another !== undefined) return `“${nameOf(another)}” was created again.`
  const missing = named.find(
    entity =>
      !begins.includes(entity) && ontology.kindsOf(entity).length === 0 && hasEnded(entity, later.removed),
  )
  if (missing !== undefined) return `“${nameOf(missing)}” no longer exists.`
  if (later.added.count("SubClassOf") === 0) return undefined
  const circle = circleIn(changes, ontology, later.added)
  return circle && standsBelow(circle, nameOf)
}

type Place = AxiomOf<"SubClassOf"> & { readonly subClass: Iri; readonly superClass: Iri }

/** Where a class would come to stand below itself; with `since` only when that has led there. */
export function circleIn(
  { added, removed }: AxiomChanges,
  ontology: Ontology,
  since?: Ontology,
): Place | undefined {
  const gone = Ontology.of(removed)
  const isPlace = (axiom: Axiom): axiom is Place =>
    axiom.type === "SubClassOf" && typeof axiom.subClass === "string" && typeof axiom.superClass === "string"
  const places = added.filter(isPlace)
  const coming = Ontology.of(places)
  const leadsUp = ({ subClass, superClass }: Place, isMeant: (axiom: Axiom) => boolean = () => true) => {
    const above = new Set([superClass])
    // It grows while it is gone through.
    for (const iri of above) {
      const stated = ontology
        .find("SubClassOf", "subClass", iri)
        .filter(axiom => !gone.has(axiom) && isMeant(axiom))
      for (const axiom of [...stated, ...coming.find("SubClassOf", "subClass", iri)])
        if (isPlace(axiom)) above.add(axiom.superClass)
    }
    return above.has(subClass)
  }
  return places.find(place => leadsUp(place) && !(since && leadsUp(place, axiom => !since.has(axiom))))
}

export function standsBelow({ subClass, superClass }: Place, nameOf: (iri: Iri) => string): string {
  return `“${nameOf(superClass)}” stands below “${nameOf(subClass)}” by now.`
}

/** Where nothing was when the step was taken, somebody has put something else: a class would have two labels, or stand in two places. */
export function filledPlace(
  changes: AxiomChanges,
  ontology: Ontology,
  later: LaterChanges,
  nameOf: (iri: Iri) => string,
): string | undefined {
  const filled = changes.added.find(axiom => isFilled(axiom, changes, later, ontology))
  return filled && wasChanged(filled, nameOf)
}

function isFilled(axiom: Axiom, { removed }: AxiomChanges, later: LaterChanges, ontology: Ontology): boolean {
  const stated = alike(axiom, ontology)
  // Where the step still replaces something, what others say beside it stays.
  const isReplaced = (other: Axiom) => removed.some(each => isDeepStrictEqual(each, other))
  return stated.length > 0 && stated.every(other => later.added.has(other) && !isReplaced(other))
}

/** What else is said where most people say one thing. */
export function alike(axiom: Axiom, ontology: Ontology): readonly Axiom[] {
  if (
    axiom.type === "SubClassOf" &&
    typeof axiom.subClass === "string" &&
    typeof axiom.superClass === "string"
  )
    return ontology
      .find("SubClassOf", "subClass", axiom.subClass)
      .filter(({ superClass }) => typeof superClass === "string")
  if (axiom.type !== "AnnotationAssertion" || axiom.property !== rdfs("label")) return []
  const language = languageOf(axiom)
  return ontology
    .find("AnnotationAssertion", "subject", axiom.subject)
    .filter(other => other.property === axiom.property && languageOf(other) === language)
}

function languageOf({ value }: AxiomOf<"AnnotationAssertion">): string {
  return (typeof value === "object" && value.language?.toLowerCase()) || ""
}

export function isDeclaredIn(changes: Ontology, entity: Iri): boolean {
  return changes.kindsOf(entity).some(kind => changes.has({ type: "Declaration", kind, entity }))
}

/** Words that need no declaration, such as those of citations, only come and go with what uses them. */
function hasEnded(entity: Iri, removed: Ontology): boolean {
  return removed
    .kindsOf(entity)
    .some(kind => kind === "NamedIndividual" || removed.has({ type: "Declaration", kind, entity }))
}

function takenAgain({ added, removed }: AxiomChanges, back: Axiom, nameOf: (iri: Iri) => string): string {
  const begins = declaredIn(added)
  if (begins.length === 1 && declaredIn(removed).length === 1) return "The old name is in use again."
  const name = subjectOf(back)
  return begins.includes(name) ? `“${nameOf(name)}” was created again.` : wasChanged(back, nameOf)
}

function whatBecameOf(
  gone: Axiom,
  ontology: Ontology,
  later: LaterChanges | undefined,
  nameOf: (iri: Iri) => string,
): string {
  const ended = namesIn([gone]).find(
    name => ontology.kindsOf(name).length === 0 && (!later || hasEnded(name, later.removed)),
  )
  return ended === undefined ? wasChanged(gone, nameOf) : `“${nameOf(ended)}” no longer exists.`
}

function wasChanged(axiom: Axiom, nameOf: (iri: Iri) => string): string {
  return `“${nameOf(subjectOf(axiom))}” was changed since.`
}

/** Whom a message about this axiom names. */
function subjectOf(axiom: Axiom): Iri {
  return "subject" in axiom ? axiom.subject : (namesIn([axiom])[0] ?? "")
}

function namesIn(axioms: readonly Axiom[]): Iri[] {
  const { table } = Ontology.of(axioms)
  return [...table.names()].map(node => table.textAt(node)).filter(name => !isStandardIri(name))
}
