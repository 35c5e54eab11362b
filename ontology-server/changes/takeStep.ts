import type { Axiom, AxiomChanges, Iri } from "../owl/axioms.ts"
import { withoutComments, withoutLostComments } from "../owl/comments.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { AxiomDifference } from "./AxiomDifference.ts"
import { opposite } from "./makeChanges.ts"
import { filledPlace, isDeclaredIn, LaterChanges, obstacleTo } from "./obstacleTo.ts"
import { type NamedStep, type StepNames, underLaterNames } from "./underLaterNames.ts"

export interface Step {
  readonly type: "undo" | "redo"
  /** The axioms that each part of the change set added and removed. */
  readonly content: readonly AxiomChanges[]
  /** The numbers of the parts that are undone at present. */
  readonly undone: ReadonlySet<number>
  /** What came after the change set, when it is not the next one anyway. */
  readonly later: readonly AxiomChanges[]
  /** The parts that were meant to put one thing in the place of another or of nothing, and not beside it. */
  readonly replacing?: ReadonlySet<number>
  /** Missing when nothing was renamed. */
  readonly names?: StepNames | undefined
}

export interface TakenStep {
  /** The numbers of the parts that were undone or redone, with the changes that this took. */
  readonly parts: readonly number[]
  readonly made: readonly AxiomChanges[]
  readonly skipped: readonly { readonly part: number; readonly reason: string }[]
}

/** Undoes or redoes a change set. What cannot be taken back exactly, because later changes build on it, is skipped. */
export function takeStep(
  ontology: Ontology,
  { type, content, undone, later, names, replacing }: Step,
  apply: (changes: AxiomChanges) => AxiomChanges,
  nameOf: (iri: Iri) => string,
): TakenStep {
  const named = names && underLaterNames(ontology, names, content, later)
  let since = later.length > 0 ? LaterChanges.of(named ? later.map(named.followLater) : later) : undefined
  const made: AxiomChanges[] = []
  const parts: number[] = []
  const skipped: { part: number; reason: string }[] = []
  const order = [...content.keys()].filter(part => undone.has(part) === (type === "redo"))
  if (type === "undo") order.reverse()
  const impossible = named && nameInTheWay(names!, named, since, nameOf)
  if (impossible !== undefined)
    return { parts, made, skipped: order.map(part => ({ part, reason: impossible })) }
  // Comes with the first part that is made.
  let renaming = named && apply(named.renaming)
  // Comments stand in nobody's way: those that others have changed since stay as they are.
  const isWanted = (axiom: Axiom) => axiom.type !== "Comment" || !since?.touch(axiom)
  for (const part of order) {
    const written = type === "undo" ? opposite(content[part]!) : content[part]!
    const { added, removed } = named ? named.follow(written) : written
    const wanted = { added: added.filter(isWanted), removed: removed.filter(isWanted) }
    const changes = withoutLostComments(ontology, wanted)
    const reason =
      obstacleTo(withoutComments(changes), ontology, since, nameOf) ??
      (since && replacing?.has(part) ? filledPlace(changes, ontology, since, nameOf) : undefined)
    if (reason === undefined) {
      const change = apply(changes)
      const all = renaming && AxiomDifference.of([renaming, change])
      made.push(all ? { added: [...all.added.axioms()], removed: [...all.removed.axioms()] } : change)
      renaming = undefined
      parts.push(part)
    } else {
      skipped.push({ part, reason })
      // Whatever else of this change set builds on it has to stay as it is too.
      since ??= LaterChanges.of([])
      since.include(opposite(changes))
    }
  }
  if (renaming) apply(opposite(renaming))
  return { parts, made, skipped }
}

/** Why nothing of a step can be made under the names that hold by now. */
function nameInTheWay(
  { renames }: StepNames,
  { taken, renamed, renamedSince }: NamedStep,
  since: LaterChanges | undefined,
  nameOf: (iri: Iri) => string,
): string | undefined {
  if (taken !== undefined)
    return renames.flat().includes(taken)
      ? "The old name is in use again."
      : `The old name is in use again: “${nameOf(taken)}” has it.`
  if (renamedSince !== undefined) return `“${nameOf(renamedSince)}” was changed since.`
  const another = renamed.find(name => since && isDeclaredIn(since.added, name))
  return another === undefined ? undefined : `“${nameOf(another)}” was created again.`
}
