import type { Axiom, AxiomChanges, Iri } from "../owl/axioms.ts"
import { withoutComments } from "../owl/comments.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { opposite } from "./makeChanges.ts"
import { LaterChanges, obstacleTo } from "./obstacleTo.ts"

export interface Step {
  readonly type: "undo" | "redo"
  /** The axioms that each part of the change set added and removed. */
  readonly content: readonly AxiomChanges[]
  /** The numbers of the parts that are undone at present. */
  readonly undone: ReadonlySet<number>
  /** What came after the change set, when it is not the next one anyway. */
  readonly later: readonly AxiomChanges[]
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
  { type, content, undone, later }: Step,
  apply: (changes: AxiomChanges) => AxiomChanges,
  nameOf: (iri: Iri) => string,
): TakenStep {
  let since = later.length > 0 ? LaterChanges.of(later) : undefined
  const made: AxiomChanges[] = []
  const parts: number[] = []
  const skipped: { part: number; reason: string }[] = []
  const order = [...content.keys()].filter(part => undone.has(part) === (type === "redo"))
  if (type === "undo") order.reverse()
  // Comments stand in nobody's way: those that others have changed since stay as they are.
  const isWanted = (axiom: Axiom) => axiom.type !== "Comment" || !since?.touch(axiom)
  for (const part of order) {
    const { added, removed } = type === "undo" ? opposite(content[part]!) : content[part]!
    const changes = { added: added.filter(isWanted), removed: removed.filter(isWanted) }
    const reason = obstacleTo(withoutComments(changes), ontology, since, nameOf)
    if (reason === undefined) {
      made.push(apply(changes))
      parts.push(part)
    } else {
      skipped.push({ part, reason })
      // Whatever else of this change set builds on it has to stay as it is too.
      since ??= LaterChanges.of([])
      since.include(opposite(changes))
    }
  }
  return { parts, made, skipped }
}
