import type { Iri, ObjectPropertyExpression } from "../../owl/axioms.ts"
import { owl } from "../../owl/vocabulary.ts"
import { type Paths, pathsOf } from "./paths.ts"

/** Links of these properties, one behind the other, make a link of another one. */
interface Chain {
  readonly links: readonly number[]
  readonly property: number
}

/** Object and data properties as numbers: an even one for each, and the odd one behind it for its inverse. */
export class Properties {
  readonly chains: Chain[] = []
  readonly #numbers = new Map<string, number>()
  readonly #names: { readonly iri: Iri; readonly isData: boolean }[] = []
  /** By property: those stated to be directly above. */
  readonly #direct: number[][] = []
  #above: (ReadonlySet<number> | undefined)[] = []
  readonly #paths = new Map<number, Paths>()

  constructor() {
    this.#number(owl("topObjectProperty"), false)
    this.#number(owl("bottomObjectProperty"), false)
    this.#number(owl("topDataProperty"), true)
    this.#number(owl("bottomDataProperty"), true)
  }

  /** One more than the highest number. */
  get size(): number {
    return this.#direct.length
  }

  numberOf(expression: ObjectPropertyExpression): number {
    return typeof expression === "string"
      ? this.#number(expression, false)
      : inverseOf(this.numberOf(expression.property))
  }

  dataNumberOf(iri: Iri): number {
    return this.#number(iri, true)
  }

  nameOf(property: number): { readonly iri: Iri; readonly isData: boolean } {
    return this.#names[property >> 1]!
  }

  #number(iri: Iri, isData: boolean): number {
    const key = isData ? `data ${iri}` : iri
    let number = this.#numbers.get(key)
    if (number === undefined) {
      number = this.size
      this.#numbers.set(key, number)
      this.#names.push({ iri, isData })
      this.#direct.push([], [])
    }
    return number
  }

  /** False when that cannot be taken in: only a few things follow if everything is linked. */
  include(lower: number, upper: number): boolean {
    if (this.isTop(upper)) return true
    if (this.isTop(lower)) return false
    this.#direct[lower]!.push(upper)
    this.#direct[inverseOf(lower)]!.push(inverseOf(upper))
    this.#forget()
    return true
  }

  equate(properties: readonly number[]): boolean {
    return properties
      .map((property, index) => this.include(property, properties[(index + 1) % properties.length]!))
      .every(isWhole => isWhole)
  }

  chain(links: readonly number[], property: number): boolean {
    if (this.isTop(property)) return true
    if (links.some(link => this.isTop(link))) return false
    const [only, ...others] = links
    if (others.length === 0) return only === undefined ? false : this.include(only, property)
    this.chains.push(
      { links, property },
      { links: links.map(inverseOf).reverse(), property: inverseOf(property) },
    )
    this.#forget()
    return true
  }

  /** Whether its links come from single links alone, not from chains. */
  isSimple(property: number): boolean {
    return !this.chains.some(chain => this.isBelow(chain.property, property))
  }

  isTop(property: number): boolean {
    const number = property >> 1
    return number === 0 || number === 2
  }

  #forget(): void {
    this.#above = []
    this.#paths.clear()
  }

  /** Everything above a property, itself included. */
  above(property: number): ReadonlySet<number> {
    let above = this.#above[property]
    if (!above) {
      const found = new Set([property])
      for (const each of found) for (const upper of this.#direct[each]!) found.add(upper)
      above = found
      this.#above[property] = above
    }
    return above
  }

  isBelow(lower: number, upper: number): boolean {
    return lower === upper || this.above(lower).has(upper)
  }

  /** How links can add up to one of this property. */
  paths(property: number): Paths {
    return this.#pathsWithin(property, [])
  }

  /** The same while those of some others are being worked out: where these come in again, there is a circle. */
  #pathsWithin(property: number, within: readonly number[]): Paths {
    const known = this.#paths.get(property)
    // What is known of a circle depends on where it was entered.
    if (known && (within.length === 0 || !known.isCircular)) return known
    const inner = [...within, property]
    const isOpen = (link: number) => inner.some(each => this.isBelow(each, link) && this.isBelow(link, each))
    const paths = pathsOf(property, this, link => (isOpen(link) ? undefined : this.#pathsWithin(link, inner)))
    if (within.length === 0 || !paths.isCircular) this.#paths.set(property, paths)
    return paths
  }
}

/** Properties without links. */
export const bottomProperties: readonly number[] = [2, 3, 6, 7]

export function inverseOf(property: number): number {
  return property ^ 1
}
