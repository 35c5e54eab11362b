import type { NumberedChanges } from "../changes/numberedChanges.ts"
import type { HistoryStep } from "../store/ChangeHistory.ts"

/** Which change set was made, undone or redone when, and which parts of it. */
interface Turn {
  readonly time: string
  readonly id: string
  readonly parts: readonly number[]
}

/**
 * What each step of a private draft has changed. It forgets axioms about which the draft has taken over what the shared ontology
 * says: to undo a step never undoes the work of others.
 */
export class DraftSteps {
  #contents = new Map<string, readonly NumberedChanges[]>()
  #turns: Turn[] = []

  get isEmpty(): boolean {
    return this.#turns.length === 0
  }

  /** `changes` only count for a new change set. Gives the way back. */
  note(step: HistoryStep, changes: readonly NumberedChanges[]): () => void {
    const { time, id } = step
    const isNew = step.type === "change"
    const parts = isNew ? [...changes.keys()] : step.parts
    if (isNew) this.#contents.set(id, changes)
    this.#turns.push({ time, id, parts })
    return () => {
      if (isNew) this.#contents.delete(id)
      this.#turns.pop()
    }
  }

  /** What is left of each part of a change set; nothing of one that belongs to an earlier draft. */
  contentOf(id: string): readonly NumberedChanges[] {
    return this.#contents.get(id) ?? []
  }

  /** Lets a part have changed more than its log tells, such as comments from before logs knew any. */
  include(id: string, part: number, made: NumberedChanges): void {
    const parts = [...this.contentOf(id)]
    const { added, removed } = parts[part] ?? { added: [], removed: [] }
    parts[part] = {
      added: [...new Set([...added, ...made.added])],
      removed: [...new Set([...removed, ...made.removed])],
    }
    this.#contents.set(id, parts)
  }

  /** Whether nothing is left of a part. */
  isForgotten(id: string, part: number): boolean {
    const content = this.contentOf(id)[part]
    return !content || content.added.length + content.removed.length === 0
  }

  /** Whether nothing is left of a change set. */
  isGone(id: string): boolean {
    return this.contentOf(id).every((_, part) => this.isForgotten(id, part))
  }

  /** What is left of each part that is neither undone nor dropped, the latest first. */
  done(): readonly NumberedChanges[] {
    const done = new Map<string, NumberedChanges>()
    for (const { id, parts } of this.#turns)
      for (const part of parts) {
        const changes = this.contentOf(id)[part]
        if (!done.delete(`${id} ${part}`) && changes) done.set(`${id} ${part}`, changes)
      }
    return [...done.values()].reverse()
  }

  /** Every axiom that is left in some step. */
  *axioms(): Generator<number> {
    for (const parts of this.#contents.values())
      for (const { added, removed } of parts) {
        yield* added
        yield* removed
      }
  }

  /** The axioms that the user has changed since a time, without those that were changed back. */
  changedSince(time: string): ReadonlySet<number> {
    const changed = new Set<number>()
    for (const turn of this.#turns) {
      if (turn.time <= time) continue
      for (const part of turn.parts) {
        const { added, removed } = this.contentOf(turn.id)[part] ?? { added: [], removed: [] }
        for (const node of [...added, ...removed]) if (!changed.delete(node)) changed.add(node)
      }
    }
    return changed
  }

  /** Gives the way back. */
  forget(axioms: Pick<ReadonlySet<number>, "has">): () => void {
    const former = this.#contents
    const left = (nodes: readonly number[]) =>
      nodes.some(node => axioms.has(node)) ? nodes.filter(node => !axioms.has(node)) : nodes
    this.#contents = new Map(
      [...former].map(([id, parts]) => [
        id,
        parts.map(({ added, removed }) => ({ added: left(added), removed: left(removed) })),
      ]),
    )
    return () => {
      this.#contents = former
    }
  }

  /** The draft is over, or begins. */
  clear(): void {
    this.#contents.clear()
    this.#turns = []
  }
}
