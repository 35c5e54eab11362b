const PAIR = 3

/** A number for each pair of numbers from 0 up, in one array: a map from pairs would have to make an object for each. */
export class PairTable {
  /** Open addressing: both numbers, and the number for the pair + 1, 0 = free. */
  #entries = new Int32Array(64 * PAIR)
  #size = 0

  /** The number for a pair; `make` gives a new pair its own. */
  get(one: number, other: number, make: () => number): number {
    const place = this.#placeOf(one, other)
    const known = this.#entries[place + 2]!
    if (known > 0) return known - 1
    const made = make()
    // Others may have come meanwhile.
    const entries = this.#entries
    const free = this.#placeOf(one, other)
    entries[free] = one
    entries[free + 1] = other
    entries[free + 2] = made + 1
    if (++this.#size * 2 * PAIR > entries.length) this.#grow()
    return made
  }

  /** The number for a pair; -1 where there is none yet. */
  find(one: number, other: number): number {
    return this.#entries[this.#placeOf(one, other) + 2]! - 1
  }

  #placeOf(one: number, other: number): number {
    const entries = this.#entries
    const mask = entries.length / PAIR - 1
    const hash = Math.imul(one ^ Math.imul(other, 0x2c1b3c6d), 0x9e3779b1)
    for (let index = (hash ^ (hash >>> 15)) & mask; ; index = (index + 1) & mask) {
      const place = index * PAIR
      if (entries[place + 2] === 0 || (entries[place] === one && entries[place + 1] === other)) return place
    }
  }

  #grow(): void {
    const old = this.#entries
    this.#entries = new Int32Array(old.length * 2)
    for (let place = 0; place < old.length; place += PAIR)
      if (old[place + 2]! > 0)
        this.#entries.set(old.subarray(place, place + PAIR), this.#placeOf(old[place]!, old[place + 1]!))
  }
}
