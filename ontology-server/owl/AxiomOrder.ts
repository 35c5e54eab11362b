import type { AxiomTable } from "./AxiomTable.ts"

type Pairs = readonly (readonly [number, number])[]

export interface PackedOrder {
  readonly places: Pairs
  readonly arrivals: Pairs
}

/** The order in which the axioms of an ontology first came, but that one can take the place of another. */
export class AxiomOrder {
  readonly #table: AxiomTable
  /** Of axioms that took another one's place: that one. Both without annotations. */
  readonly #places: Map<number, number>
  /** Of axioms that another ontology on the table had before: the number that they would have got else. */
  readonly #arrivals: Map<number, number>

  constructor(table: AxiomTable, packed?: PackedOrder) {
    this.#table = table
    this.#places = new Map(packed?.places)
    this.#arrivals = new Map(packed?.arrivals)
  }

  /** Puts an axiom behind all others that are in the table. */
  putLast(node: number): void {
    this.#arrivals.set(node, this.#table.lastPlace())
  }

  /** Lets an axiom stand where another one stood. */
  takePlace(axiom: number, former: number): void {
    const old = this.#table.bare(former)
    this.#places.set(this.#table.bare(axiom), this.#ownerOf(old))
  }

  /** The same for all places that another order has; undefined numbers are below 0. */
  takePlaces({ places }: PackedOrder, numberOf: (node: number) => number): void {
    for (const [axiom, former] of places) {
      const pair = [numberOf(axiom), numberOf(former)] as const
      if (pair.every(node => node >= 0)) this.#places.set(...pair)
    }
  }

  /** A number that grows from axiom to axiom, whatever annotations they carry. */
  placeOf(node: number): number {
    return this.#arrivalOf(this.#ownerOf(this.#table.bare(node)))
  }

  compare = (one: number, other: number): number =>
    this.placeOf(one) - this.placeOf(other) ||
    this.#rankOf(this.#table.bare(one)) - this.#rankOf(this.#table.bare(other)) ||
    this.#variantOf(one) - this.#variantOf(other)

  /** Those that do not stand where their numbers say, without annotations and in their order. */
  get moved(): readonly number[] {
    const moved = new Set([...this.#places.keys(), ...this.#arrivals.keys()])
    return [...moved]
      .filter(node => this.#table.bare(node) === node && this.placeOf(node) !== node)
      .sort(this.compare)
  }

  pack(): PackedOrder {
    return { places: [...this.#places], arrivals: [...this.#arrivals] }
  }

  #ownerOf(bare: number): number {
    return this.#places.get(bare) ?? bare
  }

  #arrivalOf(node: number): number {
    return this.#arrivals.get(node) ?? node
  }

  /** Whoever stands in its own place comes before those that took it. */
  #rankOf(bare: number): number {
    return this.#ownerOf(bare) === bare ? -1 : this.#arrivalOf(bare)
  }

  /** An axiom comes before the same with annotations. */
  #variantOf(node: number): number {
    return this.#table.bare(node) === node ? -1 : this.#arrivalOf(node)
  }
}
