import type { Iri } from "../owl/axioms.ts"
import { type PackedTexts, TextTable } from "../owl/TextTable.ts"
import { listAt, type NumberLists } from "./rules/NumberLists.ts"

export interface PackedIndividuals {
  readonly names: PackedTexts
  /** By number of a name: the number of the individual. */
  readonly numberOf: Int32Array
  /** By individual: the numbers of its names, and the groups of classes that it belongs to directly. */
  readonly members: NumberLists
  readonly directTypes: NumberLists
}

/** What is known of individuals. Those that are the same share a number. */
export class Individuals {
  readonly #names: TextTable
  /** All that another thread needs to have it, too. */
  readonly packed: PackedIndividuals

  constructor(packed: PackedIndividuals) {
    this.#names = new TextTable(packed.names)
    this.packed = packed
  }

  get size(): number {
    return this.packed.members.starts.length - 1
  }

  /** Undefined for one that the ontology did not name when it was classified. */
  numberOf(individual: Iri): number | undefined {
    return this.packed.numberOf[this.#names.find(individual)]
  }

  members(individual: number): Iri[] {
    return Array.from(listAt(this.packed.members, individual), name => this.#names.at(name))
  }

  /** The groups of the class taxonomy that it belongs to and that no other of its groups lies below. */
  directTypes(individual: number): Int32Array {
    return listAt(this.packed.directTypes, individual)
  }
}
