import { type Concepts, NOTHING, THING } from "./Concepts.ts"
import { GrowingLists, grown, grownBytes } from "./GrowingLists.ts"

// A link: its property, the prototype that it leads to, how much of that one's `before` has been taken in, and a number
// that it shares with the links that lead to the same thing.
export const TARGET = 1
export const HEARD = 2
export const THE_SAME = 3
export const LINK = 4

/** Some ontologies ask for more combinations of concepts than there is memory for; with this many, thinking takes some seconds. */
const mostCombinations = 50_000
/** So is it with what they say to each other. */
const mostSaid = 8_000_000

/** Links of the property, or of one below it, to members of a concept. */
export interface LinkKind {
  readonly property: number
  readonly filler: number
}

/**
 * Things of which nothing is known but that they belong to certain concepts, as numbers, and what has been found out about them.
 * Whatever holds for the prototype of a class holds for all its members.
 */
export class Prototypes {
  /** By prototype: the concepts that it belongs to, and those that make it. */
  readonly concepts: GrowingLists
  readonly cores: GrowingLists
  readonly links: GrowingLists
  /** By prototype: pairs of a property and a concept that everything belongs to that has such a link to the prototype. */
  readonly before: GrowingLists
  /** By prototype: pairs of a property and a concept that everything belongs to that such a link of the prototype leads to. */
  readonly after: GrowingLists
  /** By prototype: those that have had a link to it. */
  readonly linked: GrowingLists
  // These arrays are replaced when they grow: don't keep them while others may be made.
  /** By prototype: how many of its concepts have had their rules applied; none as long as it is new. */
  applied = new Int32Array(16)
  /** By prototype: 1 where there is something like it in every world that the axioms allow. */
  exists = new Uint8Array(16)
  /** By prototype: 1 where its links need more thought, see `LinkRules`. */
  isSpecial = new Uint8Array(16)
  /** The individuals that a prototype is. */
  readonly individuals = new SetMap()
  /** Properties that a prototype has to itself. */
  readonly selves = new SetMap()
  /** Links of which a prototype has at most one, and those of which it has more. */
  readonly limits = new Map<number, LinkKind[]>()
  readonly several = new Map<number, (LinkKind & { readonly count: number })[]>()
  /** The data value that a prototype is, and how many it may be when that can be counted. */
  readonly values = new Map<number, number>()
  readonly valueCounts = new Map<number, number>()
  /** From how many of these nothing more follows. */
  readonly spareValues = new Map<number, number>()
  /** Those that nobody has thought about yet. */
  readonly fresh: number[] = []
  readonly #terms: Concepts
  #byConcept: Int32Array
  readonly #byCore = new Map<string, number>()
  #size = 0
  #combinations = 0

  /** `expected` is a guess at how many will come. */
  constructor(terms: Concepts, expected: number) {
    this.#terms = terms
    this.concepts = new GrowingLists(expected, 4)
    this.cores = new GrowingLists(expected, 1)
    this.links = new GrowingLists(expected, 4)
    this.before = new GrowingLists(expected, 3)
    this.after = new GrowingLists(16, 1)
    this.linked = new GrowingLists(expected, 2)
    this.#byConcept = new Int32Array(terms.size).fill(-1)
  }

  get size(): number {
    return this.#size
  }

  /** The prototype of a class or a datatype, whose top is THING or VALUE. */
  of(concept: number, top = THING): number {
    if (concept >= this.#byConcept.length) this.#reachConcepts()
    const known = this.#byConcept[concept]!
    if (known >= 0) return known
    const made = this.#make([top, concept])
    this.#byConcept[concept] = made
    return made
  }

  /** The prototype that belongs to all of these concepts, the top one among them; undefined when that would be one too many. */
  withCore(core: readonly number[]): number | undefined {
    const ordered = [...new Set(core)].sort((one, other) => one - other)
    if (ordered.length <= 2) return this.of(ordered[1] ?? ordered[0]!, ordered[0])
    const key = ordered.join()
    let prototype = this.#byCore.get(key)
    if (prototype === undefined && this.mayCombine()) {
      prototype = this.#make(ordered)
      this.#byCore.set(key, prototype)
    }
    return prototype
  }

  /** Whether one more thing may be told apart from others; when not, the conclusions are no longer complete. */
  mayCombine(): boolean {
    this.#combinations++
    const { size } = this.#terms
    const said = this.before.size + this.after.size
    if (this.#combinations > Math.max(mostCombinations, size * 4) || said > Math.max(mostSaid, size * 4000))
      this.#terms.isCut = true
    return !this.#terms.isCut
  }

  /** Whether everything like the prototype belongs to the concept. */
  isIn(prototype: number, concept: number): boolean {
    return this.concepts.includes(prototype, concept) || this.concepts.includes(prototype, NOTHING)
  }

  /**
   * Forgets everything that may have followed from rules for these concepts, so that somebody has to think about it again. False when
   * too much hangs on it.
   */
  forget(concepts: ReadonlySet<number>): boolean {
    const lost = new Set<number>()
    for (let prototype = 0; prototype < this.#size; prototype++)
      if (this.concepts.of(prototype).some(concept => concepts.has(concept))) lost.add(prototype)
    for (const prototype of lost) {
      if (this.exists[prototype] === 1 || this.individuals.has(prototype)) return false
      const isHeard = this.before.lengths[prototype]! > 0
      for (const other of this.linked.of(prototype))
        if (isHeard || this.isSpecial[other] === 1) lost.add(other)
    }
    for (const prototype of lost) {
      for (const lists of [this.concepts, this.links, this.before, this.after]) lists.clear(prototype)
      const { selves, limits, several, values, valueCounts, spareValues } = this
      for (const known of [selves, limits, several, values, valueCounts, spareValues]) known.delete(prototype)
      for (const concept of this.cores.of(prototype)) this.concepts.push(prototype, concept)
      this.applied[prototype] = 0
      this.isSpecial[prototype] = 0
      this.fresh.push(prototype)
    }
    return true
  }

  #make(core: readonly number[]): number {
    const made = this.#size++
    for (const lists of [this.concepts, this.cores, this.links, this.before, this.after, this.linked])
      lists.reach(this.#size)
    if (made >= this.applied.length) {
      this.applied = grown(this.applied, made * 2)
      this.exists = grownBytes(this.exists, made * 2)
      this.isSpecial = grownBytes(this.isSpecial, made * 2)
    }
    for (const concept of new Set(core)) {
      this.cores.push(made, concept)
      this.concepts.push(made, concept)
    }
    this.fresh.push(made)
    return made
  }

  #reachConcepts(): void {
    const known = this.#byConcept
    this.#byConcept = new Int32Array(this.#terms.size * 2).fill(-1)
    this.#byConcept.set(known)
  }
}

/** Sets of numbers by number, of which most are empty. */
export class SetMap extends Map<number, Set<number>> {
  add(key: number, value: number): void {
    const known = this.get(key)
    if (known) known.add(value)
    else this.set(key, new Set([value]))
  }

  each(key: number): Iterable<number> {
    return this.get(key) ?? none
  }
}

const none: readonly number[] = []
