import type { Axiom, AxiomChanges } from "../owl/axioms.ts"
import type { Steps } from "../timeSlices.ts"
import { type Difference, isAny } from "./compare.ts"
import type { Item } from "./itemOf.ts"

export type Choice = "mine" | "theirs" | "both"
export type Choices = Pick<ReadonlyMap<Item, Choice>, "get">

/** What each side has to change so that both are the same. */
interface Settlement {
  readonly forMine: AxiomChanges
  readonly forTheirs: AxiomChanges
}

/** Undefined while a conflict has no choice. */
export function* settle(differences: readonly Difference[], choices: Choices): Steps<Settlement | undefined> {
  const onlyMine = new Set<Axiom>()
  const onlyTheirs = new Set<Axiom>()
  /** An axiom that names several removed entities stays only where all of them do. */
  const goes = new Set<Axiom>()
  for (const difference of differences) {
    yield
    const choice = difference.isConflict ? choices.get(difference.item) : choiceWithoutConflict(difference)
    if (choice === undefined) return undefined
    const stated = statedByOne(difference)
    for (const axiom of stated.mine) onlyMine.add(axiom)
    for (const axiom of stated.theirs) onlyTheirs.add(axiom)
    for (const axiom of outvoted(difference, choice)) goes.add(axiom)
  }
  const changes = (own: ReadonlySet<Axiom>, others: ReadonlySet<Axiom>): AxiomChanges => ({
    added: [...others].filter(axiom => !goes.has(axiom)),
    removed: [...own].filter(axiom => goes.has(axiom)),
  })
  return { forMine: changes(onlyMine, onlyTheirs), forTheirs: changes(onlyTheirs, onlyMine) }
}

/** The axioms in a difference that only one side states. */
export function statedByOne({ mine, theirs }: Difference): Record<"mine" | "theirs", readonly Axiom[]> {
  return { mine: [...mine.added, ...theirs.removed], theirs: [...theirs.added, ...mine.removed] }
}

function choiceWithoutConflict({ mine, theirs }: Difference): Choice {
  if (!isAny(theirs)) return "mine"
  return isAny(mine) ? "both" : "theirs"
}

/** The axioms that a choice lets go. */
function outvoted(difference: Difference, choice: Choice): readonly Axiom[] {
  const { mine, theirs, removedBy, isCircle } = difference
  if (choice === "mine") return statedByOne(difference).theirs
  if (choice === "theirs") return statedByOne(difference).mine
  // One side cannot have an entity and the other not: it stays.
  if (removedBy) return []
  const taken = new Set(mine.added.map(onlyPlace))
  const second = theirs.added.filter(axiom => onlyPlace(axiom) !== undefined && taken.has(onlyPlace(axiom)))
  const isMove = ({ type }: Axiom) => isCircle === true && type === "SubClassOf"
  return [
    ...mine.removed,
    ...theirs.removed.filter(axiom => !isMove(axiom)),
    ...theirs.added.filter(isMove),
    ...second,
  ]
}

/** What an ontology has only one of, such as its IRI and what a prefix stands for. */
export function onlyPlace(axiom: Axiom): string | undefined {
  switch (axiom.type) {
    case "OntologyIri":
    case "VersionIri":
      return axiom.type
    case "Prefix":
      return `Prefix ${axiom.prefix}`
    default:
      return undefined
  }
}
