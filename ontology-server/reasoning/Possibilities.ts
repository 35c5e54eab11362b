import type { Iri, OwlAxiom } from "../owl/axioms.ts"
import { type PackedTexts, TextTable } from "../owl/TextTable.ts"
import type { Entities } from "./Entities.ts"
import { listAt, type NumberLists } from "./NumberLists.ts"

/** By number of a name: to what it belongs in one world; nothing for a class or property that has no members there. */
interface PackedOrder {
  readonly names: PackedTexts
  readonly others: PackedTexts
  readonly above: NumberLists
}

export interface PackedPossibilities {
  readonly classes: PackedOrder
  readonly objectProperties: PackedOrder
  readonly dataProperties: PackedOrder
  readonly types: PackedOrder
  readonly equals: PackedOrder
}

export function packOrder(names: Entities, above: NumberLists, others = names): PackedOrder {
  return { names: names.texts, others: others.texts, above }
}

/** What holds in one world that the axioms allow, and so may follow from them. Nothing else does. */
export class Possibilities {
  readonly #classes: Order
  readonly #objectProperties: Order
  readonly #dataProperties: Order
  readonly #types: Order
  readonly #equals: Order

  constructor(packed: PackedPossibilities) {
    this.#classes = new Order(packed.classes)
    this.#objectProperties = new Order(packed.objectProperties)
    this.#dataProperties = new Order(packed.dataProperties)
    this.#types = new Order(packed.types)
    this.#equals = new Order(packed.equals)
  }

  /** For statements between names. */
  mayFollow(statement: OwlAxiom): boolean {
    switch (statement.type) {
      case "SubClassOf":
        return this.#classes.mayBeIn(statement.subClass, statement.superClass)
      case "SubObjectPropertyOf":
        return this.#objectProperties.mayBeIn(statement.subProperty, statement.superProperty)
      case "SubDataPropertyOf":
        return this.#dataProperties.mayBeIn(statement.subProperty, statement.superProperty)
      case "ClassAssertion":
        return this.#types.mayBeIn(statement.individual, statement.class)
      default:
        return true
    }
  }

  /** The names in groups that may stand for the same individual. */
  mayBeSame(names: readonly Iri[]): readonly (readonly Iri[])[] {
    const groups = new Map<number, Iri[]>()
    for (const name of names) {
      const first = this.#equals.firstAbove(name)
      const group = groups.get(first)
      if (group) group.push(name)
      else groups.set(first, [name])
    }
    return [...groups.values()]
  }
}

class Order {
  readonly #names: TextTable
  readonly #others: TextTable
  readonly #above: NumberLists

  constructor({ names, others, above }: PackedOrder) {
    this.#names = new TextTable(names)
    this.#others = new TextTable(others)
    this.#above = above
  }

  mayBeIn(one: unknown, other: unknown): boolean {
    const [lower, upper] = [this.#names.find(String(one)), this.#others.find(String(other))]
    if (lower < 0 || upper < 0) return true
    const above = listAt(this.#above, lower)
    return above.length === 0 || above.includes(upper)
  }

  /** -1 for what nothing is known of. */
  firstAbove(name: Iri): number {
    const number = this.#names.find(name)
    return number < 0 ? -1 : Math.min(...listAt(this.#above, number))
  }
}
