export type Names = ReadonlySet<string>

export const none: Names = new Set()
export const union = (...sets: readonly Names[]): Names => new Set(sets.flatMap(set => [...set]))
export const without = (one: Names, other: Names): Names => new Set([...one].filter(name => !other.has(name)))
export const shared = (one: Names, other: Names): Names => new Set([...one].filter(name => other.has(name)))
/** What only one of them has. */
export const between = (one: Names, other: Names): Names => union(without(one, other), without(other, one))
/** `from`, but for these names as `other` has it. */
export const taking = (from: Names, names: Names, other: Names): Names =>
  union(without(from, names), shared(other, names))

interface ModelRequest {
  /** The draft as it was raised, and what it knew of the shared ontology. */
  copy: Names
  base: Names
  /** What the author has changed since. */
  since: Names
  readonly upTo: string
}

/** A private draft with plain sets: what it says, and what it knows of what everybody says. */
export class DraftModel {
  base: Names = none
  draft: Names = none
  undo: Names[] = []
  redo: Names[] = []
  request: ModelRequest | undefined

  change(names: Names): void {
    this.draft = between(this.draft, names)
    if (this.request) this.request.since = between(this.request.since, names)
  }

  /** The draft knows what is said of these names, and wants `draft`. */
  know(names: Names, base: Names, draft: Names): void {
    const former = this.draft
    this.base = taking(this.base, names, base)
    this.draft = taking(this.draft, names, draft)
    const forgotten = this.#withReplaced(names, former)
    this.undo = this.undo.map(step => without(step, forgotten)).filter(step => step.size > 0)
    this.redo = this.redo.map(step => without(step, forgotten)).filter(step => step.size > 0)
    const wanted = shared(between(this.draft, this.base), names)
    if (wanted.size > 0) {
      this.undo.push(wanted)
      this.redo = []
    }
    if (this.request) this.request.since = union(without(this.request.since, forgotten), wanted)
  }

  /** No step puts an earlier value of an entity beside the one that took its place. */
  #withReplaced(names: Names, former: Names): Names {
    const kept = union(this.draft, this.base)
    let [forgotten, stated] = [names, former]
    for (const step of this.undo.toReversed()) {
      const entities = [...shared(shared(step, stated), forgotten)].map(name => name[0])
      const replaced = [...without(step, union(stated, kept))].filter(name => entities.includes(name[0]))
      forgotten = union(forgotten, new Set(replaced))
      stated = between(stated, step)
    }
    return forgotten
  }

  catchUp(everybodys: Names): void {
    if (between(this.draft, this.base).size > 0) return
    const missed = between(everybodys, this.base)
    if (missed.size > 0) this.know(missed, everybodys, everybodys)
    // With nothing left to undo or redo it is over, and the next edit begins another.
    if (this.request && this.undo.length + this.redo.length === 0) this.request.since = none
  }
}
