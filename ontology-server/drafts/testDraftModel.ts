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

/** What one edit has changed. */
interface ModelStep {
  names: Names
}

interface ModelRequest {
  /** The draft as it was raised, and what it knew of the shared ontology. */
  copy: Names
  base: Names
  /** What was in force then. */
  readonly steps: readonly ModelStep[]
  readonly upTo: string
}

/** A private draft with plain sets: what it says, and what it knows of what everybody says. */
export class DraftModel {
  base: Names = none
  draft: Names = none
  undo: ModelStep[] = []
  redo: ModelStep[] = []
  request: ModelRequest | undefined
  /** Comments that others have changed stand in no step's way. */
  readonly #isFree: boolean

  constructor(isFree = false) {
    this.#isFree = isFree
  }

  edit(names: Names): void {
    this.change(names)
    this.undo.push({ names })
    this.redo = []
  }

  change(names: Names): void {
    this.draft = between(this.draft, names)
  }

  raise(upTo: string): void {
    this.request = { copy: this.draft, base: this.base, steps: [...this.undo], upTo }
  }

  /** The draft builds on something else, and says `draft`: its steps are made again as a whole or not at all. */
  settle(base: Names, draft: Names, dropped: readonly ModelStep[] = []): void {
    let difference = between(this.base, base)
    const isLeft = (step: ModelStep) => {
      const { names } = step
      const touched = dropped.includes(step) ? names : shared(names, difference)
      if (touched.size > 0) step.names = this.#isFree ? without(names, touched) : none
      difference = between(difference, between(names, step.names))
      return step.names.size > 0
    }
    this.undo = this.undo.filter(isLeft)
    const wanted = between(between(this.draft, difference), draft)
    if (wanted.size > 0) this.undo.push({ names: wanted })
    this.redo = wanted.size > 0 ? [] : this.redo.reverse().filter(isLeft).reverse()
    // What can no longer be redone no longer fits either.
    if (between(this.base, base).size > 0)
      for (const step of this.request?.steps ?? [])
        if (!this.undo.includes(step) && !this.redo.includes(step)) step.names = none
    this.base = base
    this.draft = draft
  }

  /** The steps of a request belong to the base when it is approved, but for those about what a reviewer has decided otherwise. */
  learn(steps: readonly ModelStep[], isDeclined: (name: string) => boolean = () => false): void {
    let left = none
    const accepted = steps.filter(({ names }) => {
      const isAccepted = ![...names].some(name => isDeclined(name) || left.has(name))
      if (!isAccepted) left = between(left, names)
      return isAccepted
    })
    const base = accepted.reduce((base, { names }) => between(base, names), this.base)
    this.settle(base, this.draft, accepted)
  }

  catchUp(everybodys: Names): void {
    if (between(this.draft, this.base).size > 0) return
    if (between(everybodys, this.base).size > 0) this.settle(everybodys, everybodys)
    // With nothing left to undo or redo it is over, and the next edit begins another.
    if (this.request && this.undo.length + this.redo.length === 0)
      this.request = { ...this.request, steps: [] }
  }
}
