import { type Concepts, NOTHING } from "../rules/Concepts.ts"
import { Worlds } from "./Worlds.ts"
import { aSecond, workSoFar } from "./work.ts"

/** Work for all that is asked at a time, and when some of it has got no answer. */
const usualPatience = 30 * aSecond
const patienceAfterFailure = 5 * aSecond

/** Asks what holds in all worlds, for as long as there is time. */
export class CaseQuestions {
  /** Some questions got no answer. */
  isCut = false
  readonly #concepts: Concepts
  readonly #patience: number
  readonly #start = workSoFar()
  /** Worlds with something of a kind, and those with all individuals. */
  readonly #alone: Worlds
  readonly #inhabited: Worlds
  #hasIndividuals = false

  constructor(concepts: Concepts, patience = usualPatience) {
    this.#concepts = concepts
    this.#patience = patience
    this.#alone = new Worlds(concepts)
    this.#inhabited = new Worlds(concepts)
  }

  /** Whether there is a world with all individuals; undefined when that is hard to tell. */
  isPossible(): boolean | undefined {
    const everybody = this.#findInhabited([], [])
    return everybody && true
  }

  /** What a member of the example that belongs to none of the denied concepts belongs to somewhere; false when there is none. */
  exception(example: number, denied: readonly number[]): ReturnType<Worlds["find"]> {
    return this.#find(this.#alone, [example], denied)
  }

  /** Which of the wanted concepts everything in the example belongs to; NOTHING when that can be nothing. */
  heldBy(example: number, isWanted: (concept: number) => boolean): number[] {
    const first = this.exception(example, [])
    if (!first) return first === false ? [NOTHING] : []
    const wanted = [...first].filter(([concept]) => isWanted(concept))
    const found = wanted.filter(([, isSure]) => isSure).map(([concept]) => concept)
    let open = wanted.filter(([, isSure]) => !isSure).map(([concept]) => concept)
    for (let next = open.pop(); next !== undefined; next = open.pop()) {
      const exception = this.exception(example, [next])
      if (exception) open = open.filter(concept => exception.has(concept))
      else if (exception === false) found.push(next)
    }
    return found
  }

  /** Which of the wanted concepts individuals belong to. */
  ofIndividuals(
    isWanted: (individual: number, concept: number) => boolean,
  ): (readonly [individual: number, concept: number])[] {
    const found: (readonly [number, number])[] = []
    /** By individual: what it may belong to. */
    const open = new Map<number, Set<number>>()
    if (!this.#findInhabited([], [])) return []
    for (const individual of this.#concepts.named) {
      const possible = new Set<number>()
      for (const [concept, isSure] of this.#inhabited.heldBy(individual)) {
        if (!isWanted(individual, concept)) continue
        if (isSure) found.push([individual, concept])
        else possible.add(concept)
      }
      if (possible.size > 0) open.set(individual, possible)
    }
    const refute = () => {
      for (const [individual, possible] of open) {
        const held = possible.size > 0 ? this.#inhabited.heldBy(individual) : possible
        for (const concept of possible) if (!held.has(concept)) possible.delete(concept)
      }
    }
    // A world with as little of that as possible shows for most of it that it does not follow.
    const count = () => [...open.values()].reduce((sum, { size }) => sum + size, 0)
    for (let last = 0; last !== count(); ) {
      last = count()
      if (last > 0 && this.#findInhabited([], [], open)) refute()
    }
    const confirm = (some: readonly (readonly [number, number])[]): void => {
      const left = some.filter(([individual, concept]) => open.get(individual)!.has(concept))
      if (left.length === 0) return
      const without = new Map<number, Set<number>>()
      for (const [individual, concept] of left)
        without.set(individual, (without.get(individual) ?? new Set()).add(concept))
      const exception = this.#findInhabited([], [], without, true)
      if (exception) refute()
      else if (left.length > 1) {
        confirm(left.slice(0, left.length >> 1))
        confirm(left.slice(left.length >> 1))
      } else if (exception === false) found.push(left[0]!)
    }
    // The others are tried out together: none follows when there is a world without all of them.
    confirm(
      [...open].flatMap(([individual, possible]) => [...possible].map(each => [individual, each] as const)),
    )
    return found
  }

  #findInhabited(...question: Parameters<Worlds["find"]>): ReturnType<Worlds["find"]> {
    if (!this.#hasIndividuals) this.#inhabited.supposeIndividuals()
    this.#hasIndividuals = true
    return this.#find(this.#inhabited, ...question)
  }

  #find(worlds: Worlds, ...question: Parameters<Worlds["find"]>): ReturnType<Worlds["find"]> {
    const patience = this.isCut ? Math.min(patienceAfterFailure, this.#patience) : this.#patience
    const found = workSoFar() - this.#start < patience ? worlds.find(...question) : undefined
    if (found === undefined) this.isCut = true
    return found
  }
}
