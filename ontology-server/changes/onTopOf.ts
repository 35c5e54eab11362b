import type { Axiom, AxiomChanges, Iri } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { changesIn, type LaterContent } from "./LoggedContent.ts"
import { declaredIn, makeChanges, opposite } from "./makeChanges.ts"
import { alike } from "./obstacleTo.ts"
import { type StepNames, underLaterNames } from "./underLaterNames.ts"

/**
 * Which later changes have to be taken back before the first ones can be, by their places behind those: they are about the same, or
 * about what comes or goes with it. What is taken back may bring back more of these, so `ontology` is a copy on which that is tried.
 */
export function onTopOf(
  ontology: Ontology,
  contents: readonly LaterContent[],
  names: StepNames | undefined,
): ReadonlySet<number> {
  const written = contents.map(({ names: _, ...each }) => changesIn(each))
  // Renamings are only in the way where they took a name.
  const isInTheWay =
    names &&
    (names.renames.length > 0 || underLaterNames(ontology, names, written[0]!, []).taken !== undefined)
  const [made = [], ...later] = isInTheWay ? written : contents.map(changesIn)
  const found = new Set<number>()
  const below = new Below()
  for (const changes of made) below.include(changes)
  for (let known = -1; known < found.size; ) {
    known = found.size
    for (const [place, changes] of later.entries()) {
      if (found.has(place) || !changes.some(each => below.carries(each, ontology))) continue
      found.add(place)
      for (const each of changes.toReversed()) {
        below.include(each)
        makeChanges(ontology, opposite(each))
      }
    }
  }
  return found
}

/** What is to be taken back. */
class Below {
  readonly #changed = Ontology.of()
  readonly #removed = Ontology.of()
  readonly #declared = new Set<Iri>()

  include({ added, removed }: AxiomChanges): void {
    for (const axiom of [...added, ...removed]) if (axiom.type !== "Comment") this.#changed.add(axiom)
    for (const axiom of removed) this.#removed.add(axiom)
    for (const entity of declaredIn([...added, ...removed])) this.#declared.add(entity)
  }

  carries({ added, removed }: AxiomChanges, ontology: Ontology): boolean {
    if ([...added, ...removed].some(axiom => this.#changed.has(axiom))) return true
    if (declaredIn(removed).some(entity => this.#changed.naming(entity).length > 0)) return true
    const stated = Ontology.of(added.filter(axiom => ontology.has(axiom)))
    const { table } = stated
    if ([...table.names()].some(name => this.#declared.has(table.textAt(name)))) return true
    const isInPlace = (axiom: Axiom) =>
      alike(axiom, this.#removed).length > 0 && alike(axiom, ontology).every(other => stated.has(other))
    return [...stated.axioms()].some(isInPlace)
  }
}
