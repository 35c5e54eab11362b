import type { DataRange } from "../owl/axioms.ts"
import { rdfs } from "../owl/vocabulary.ts"
import { type Concepts, VALUE } from "./Concepts.ts"

/** Data ranges as concepts, like class expressions. */
export class DataRanges {
  readonly #concepts: Concepts

  constructor(concepts: Concepts) {
    this.#concepts = concepts
  }

  recognize(range: DataRange): number | undefined {
    return range === rdfs("Literal") ? VALUE : undefined
  }

  imply(concept: number, range: DataRange): boolean {
    return this.#concepts.size > concept && range === rdfs("Literal")
  }

  equate(datatype: DataRange, range: DataRange): boolean {
    return datatype === range
  }
}
