import { PairTable } from "../rules/PairTable.ts"

/** The set of no choices: what depends on none holds in every case. */
export const NO_CHOICE = 0

/**
 * Sets of choices, each as one number: what is found out in a case depends on the choices that led to it. A set is its latest
 * choice and the number of the rest, so that equal sets are the same number.
 */
export class ChoiceSets {
  #latest = [-1]
  #rests = [NO_CHOICE]
  #known = new PairTable()
  #unions = new PairTable()

  get size(): number {
    return this.#latest.length
  }

  /** Forgets all sets but the empty one. */
  clear(): void {
    if (this.#latest.length === 1) return
    this.#latest = [-1]
    this.#rests = [NO_CHOICE]
    this.#known = new PairTable()
    this.#unions = new PairTable()
  }

  /** -1 for no choice. */
  latest(set: number): number {
    return this.#latest[set]!
  }

  with(set: number, choice: number): number {
    return this.union(set, this.#add(choice, NO_CHOICE))
  }

  /** A set without its latest choice. */
  rest(set: number): number {
    return this.#rests[set]!
  }

  union(one: number, other: number): number {
    if (one === other || other === NO_CHOICE) return one
    if (one === NO_CHOICE) return other
    if (one > other) return this.union(other, one)
    return this.#unions.get(one, other, () => {
      const [latest, latestOther] = [this.#latest[one]!, this.#latest[other]!]
      const rest = this.union(
        latest >= latestOther ? this.#rests[one]! : one,
        latestOther >= latest ? this.#rests[other]! : other,
      )
      return this.#add(Math.max(latest, latestOther), rest)
    })
  }

  #add(latest: number, rest: number): number {
    return this.#known.get(latest, rest, () => {
      this.#latest.push(latest)
      this.#rests.push(rest)
      return this.#latest.length - 1
    })
  }
}
