import type { NumberedChanges } from "../changes/numberedChanges.ts"
import type { HistoryStep } from "../store/ChangeHistory.ts"

/** Which change set was made, undone or redone when, and which parts of it. */
interface Turn {
  readonly time: string
  readonly id: string
  readonly parts: readonly number[]
}

/** One part of a change set. */
export type StepPart = readonly [id: string, part: number]

/** What each step of a private draft changes on what the draft knows by now of the shared ontology: see `remakeSteps`. */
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

  /** The parts that were in force at some time, the oldest first. */
  inForceAt(time: string): readonly StepPart[] {
    const parts = new Map<string, StepPart>()
    for (const turn of this.#turns) {
      if (turn.time > time) continue
      for (const part of turn.parts) {
        const key = `${turn.id} ${part}`
        if (!parts.delete(key)) parts.set(key, [turn.id, part])
      }
    }
    return [...parts.values()]
  }

  /** All of which something is left. */
  parts(): readonly StepPart[] {
    return [...this.#contents].flatMap(([id, parts]) =>
      [...parts.keys()].filter(part => !this.isForgotten(id, part)).map((part): StepPart => [id, part]),
    )
  }

  /** The axioms that the user has changed since a time, without those that were changed back. */
  changedSince(time: string): ReadonlySet<number> {
    const turns = this.#turns.filter(turn => turn.time > time)
    return this.changedBy(turns.flatMap(({ id, parts }) => parts.map((part): StepPart => [id, part])))
  }

  /** The axioms that some parts have changed together. */
  changedBy(parts: readonly StepPart[]): ReadonlySet<number> {
    const changed = new Set<number>()
    for (const [id, part] of parts) {
      const { added, removed } = this.contentOf(id)[part] ?? { added: [], removed: [] }
      for (const node of [...added, ...removed]) if (!changed.delete(node)) changed.add(node)
    }
    return changed
  }

  /** Some parts change something else from now on, or nothing. Gives the way back. */
  remake(parts: Iterable<readonly [StepPart, NumberedChanges]>): () => void {
    const former = this.#contents
    this.#contents = new Map(former)
    for (const [[id, part], changes] of parts) this.#contents.set(id, this.contentOf(id).with(part, changes))
    return () => {
      this.#contents = former
    }
  }

  /** What logs mean from when steps lost single axioms. */
  forget(axioms: Pick<ReadonlySet<number>, "has">): void {
    const left = (nodes: readonly number[]) =>
      nodes.some(node => axioms.has(node)) ? nodes.filter(node => !axioms.has(node)) : nodes
    this.#contents = new Map(
      [...this.#contents].map(([id, parts]) => [
        id,
        parts.map(({ added, removed }) => ({ added: left(added), removed: left(removed) })),
      ]),
    )
  }

  /** The draft is over, or begins. */
  clear(): void {
    this.#contents.clear()
    this.#turns = []
  }
}
