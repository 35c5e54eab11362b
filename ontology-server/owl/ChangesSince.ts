import type { IntList } from "./IntList.ts"

/** What an ontology states otherwise than at some time, by the numbers of the axioms. It follows every change. */
export class ChangesSince {
  readonly #journal: IntList
  readonly #start: number
  #read: number
  readonly #changed = new Set<number>()

  /** From now on. The journal has the number of an axiom each time when it comes or goes. */
  constructor(journal: IntList) {
    this.#journal = journal
    this.#start = journal.length
    this.#read = journal.length
  }

  /** Worked out when somebody asks, since it may be nearly everything. */
  get changed(): ReadonlySet<number> {
    const { items, length } = this.#journal
    while (this.#read < length) this.toggle(items[this.#read++]!)
    return this.#changed
  }

  /** Every single change: what came and went stands there twice. */
  get steps(): Int32Array {
    return this.#journal.items.subarray(this.#start, this.#journal.length)
  }

  /** Goes by what is known of some axioms. Gives the way back. */
  correct(nodes: Iterable<number>, isChanged: (node: number) => boolean): () => void {
    const { changed } = this
    const wrong = [...nodes].filter(node => changed.has(node) !== isChanged(node))
    const toggle = () => {
      for (const node of wrong) this.toggle(node)
    }
    toggle()
    return toggle
  }

  /** Counts a change that was made at another time. */
  toggle(node: number): void {
    if (!this.#changed.delete(node)) this.#changed.add(node)
  }
}
