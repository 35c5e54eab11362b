import type { Iri } from "../../owl/axioms.ts"
import { type PackedTexts, TextTable } from "../../owl/TextTable.ts"

/** Named things of one kind as numbers from 0, each with its concept. */
export class Entities {
  readonly names: readonly Iri[]
  readonly concepts: readonly number[]
  /** By concept: the entity, -1 for none. */
  readonly #entityOf: Int32Array
  #texts: PackedTexts | undefined

  constructor(names: readonly Iri[], conceptOf: (name: Iri, entity: number) => number) {
    this.names = names
    this.concepts = names.map(conceptOf)
    this.#entityOf = new Int32Array(
      this.concepts.reduce((most, concept) => Math.max(most, concept), 0) + 1,
    ).fill(-1)
    for (const [entity, concept] of this.concepts.entries()) this.#entityOf[concept] = entity
  }

  /** The names by number, for other threads. */
  get texts(): PackedTexts {
    if (!this.#texts) {
      const texts = new TextTable(undefined, this.names.length)
      for (const name of this.names) texts.intern(name)
      this.#texts = texts.pack()
    }
    return this.#texts
  }

  /** -1 for a concept of something else. */
  entityOf(concept: number): number {
    return this.#entityOf[concept] ?? -1
  }

  /** Calls back with each entity whose concept is among these. */
  eachAmong(concepts: Int32Array, visit: (entity: number) => void): void {
    for (let index = 0; index < concepts.length; index++) {
      const entity = this.entityOf(concepts[index]!)
      if (entity >= 0) visit(entity)
    }
  }

  among(concepts: Int32Array): Int32Array {
    const found: number[] = []
    this.eachAmong(concepts, entity => found.push(entity))
    return Int32Array.from(found)
  }
}
