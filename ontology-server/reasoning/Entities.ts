import type { Iri } from "../owl/axioms.ts"

/** Named things of one kind as numbers from 0, each with its concept. */
export class Entities {
  readonly names: readonly Iri[]
  readonly concepts: readonly number[]
  /** By concept: the entity, -1 for none. */
  readonly #entityOf: Int32Array

  constructor(names: readonly Iri[], conceptOf: (name: Iri, entity: number) => number) {
    this.names = names
    this.concepts = names.map(conceptOf)
    this.#entityOf = new Int32Array(
      this.concepts.reduce((most, concept) => Math.max(most, concept), 0) + 1,
    ).fill(-1)
    for (const [entity, concept] of this.concepts.entries()) this.#entityOf[concept] = entity
  }

  /** The entities whose concepts are among these. */
  among(concepts: Int32Array): Int32Array {
    return concepts.map(concept => this.#entityOf[concept] ?? -1).filter(entity => entity >= 0)
  }
}
