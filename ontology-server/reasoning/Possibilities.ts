import type { Iri, OwlAxiom } from "../owl/axioms.ts"
import { type PackedTexts, TextTable } from "../owl/TextTable.ts"
import type { Entities } from "./rules/Entities.ts"
import { listAt, type NumberLists } from "./rules/NumberLists.ts"

/** By number of a name: to what it belongs in one world; nothing for a class or property that has no members there. */
interface PackedOrder {
  readonly names: PackedTexts
  readonly others: PackedTexts
  readonly above: NumberLists
}

/** `types` leads from individuals to classes. */
export type Relation = "classes" | "objectProperties" | "dataProperties" | "types" | "equals"
export type PackedPossibilities = Readonly<Record<Relation, PackedOrder>>

export function packOrder(names: Entities, above: NumberLists, others = names): PackedOrder {
  return { names: names.texts, others: others.texts, above }
}

/** What holds in one world that the axioms allow, and so may follow from them. Nothing else does. */
export class Possibilities {
  readonly #relations: Readonly<Record<Relation, Order>>

  constructor(packed: PackedPossibilities) {
    this.#relations = {
      classes: new Order(packed.classes),
      objectProperties: new Order(packed.objectProperties),
      dataProperties: new Order(packed.dataProperties),
      types: new Order(packed.types),
      equals: new Order(packed.equals),
    }
  }

  /** What a name belongs to there; undefined when anything may follow for it. */
  above(relation: Relation, name: Iri): readonly Iri[] | undefined {
    return this.#relations[relation].above(name)
  }

  /** For statements between names. */
  mayFollow(statement: OwlAxiom): boolean {
    switch (statement.type) {
      case "SubClassOf":
        return this.#relations.classes.mayBeIn(statement.subClass, statement.superClass)
      case "SubObjectPropertyOf":
        return this.#relations.objectProperties.mayBeIn(statement.subProperty, statement.superProperty)
      case "SubDataPropertyOf":
        return this.#relations.dataProperties.mayBeIn(statement.subProperty, statement.superProperty)
      case "ClassAssertion":
        return this.#relations.types.mayBeIn(statement.individual, statement.class)
      default:
        return true
    }
  }

  /** The names in groups that may stand for the same individual. */
  mayBeSame(names: readonly Iri[]): readonly (readonly Iri[])[] {
    const groups = new Map<number, Iri[]>()
    for (const name of names) {
      const first = this.#relations.equals.firstAbove(name)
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
  /** Decoded only once. */
  #texts: readonly Iri[] | undefined

  constructor({ names, others, above }: PackedOrder) {
    this.#names = new TextTable(names)
    this.#others = new TextTable(others)
    this.#above = above
  }

  above(name: Iri): readonly Iri[] | undefined {
    const number = this.#names.find(name)
    const above = number < 0 ? [] : Array.from(listAt(this.#above, number))
    if (above.length === 0) return undefined
    this.#texts ??= Array.from({ length: this.#others.length }, (_, index) => this.#others.at(index))
    return above.map(each => this.#texts![each]!)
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
