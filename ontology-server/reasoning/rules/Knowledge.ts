import type { AxiomOf, AxiomType, ObjectPropertyExpression, OwlAxiom } from "../../owl/axioms.ts"
import { Concepts } from "./Concepts.ts"
import { Expressions } from "./Expressions.ts"
import { inclusionsOf } from "./inclusionsOf.ts"
import { inverseOf } from "./Properties.ts"

/** Axioms that say how properties lie to each other. */
export const aboutProperties: ReadonlySet<AxiomType> = new Set([
  "SubObjectPropertyOf",
  "SubPropertyChainOf",
  "EquivalentObjectProperties",
  "InverseObjectProperties",
  "SymmetricObjectProperty",
  "TransitiveObjectProperty",
  "SubDataPropertyOf",
  "EquivalentDataProperties",
])

/** Axioms that say more than which concept lies below which. */
const aboutLimits: ReadonlySet<AxiomType> = new Set([
  "FunctionalObjectProperty",
  "InverseFunctionalObjectProperty",
  "FunctionalDataProperty",
  "DisjointObjectProperties",
  "DisjointDataProperties",
  "AsymmetricObjectProperty",
  "DatatypeDefinition",
  "HasKey",
])

/** No engine takes these in as soon as ours does not: rules in SWRL, and chains that run in circles. */
export const beyondAll: ReadonlySet<AxiomType> = new Set(["Rule", "SubPropertyChainOf"])

/** Whether an axiom is taken in, and taken back, without a change in what properties mean. */
export function isAboutClasses({ type }: OwlAxiom): boolean {
  return !aboutProperties.has(type) && !aboutLimits.has(type)
}

/** What a set of axioms says, as rules. */
export class Knowledge {
  readonly concepts = new Concepts()
  readonly expressions: Expressions
  /** Axioms of which the rules say nothing, or only a part. */
  readonly outside: OwlAxiom[] = []
  /** Those of them that nobody else understands either, so that there is nothing to find out. */
  readonly ignored: OwlAxiom[] = []

  /** Axioms about how properties lie to each other come first: all others are taken in by what links add up to. */
  constructor(axioms: Iterable<OwlAxiom> = [], Reader: typeof Expressions = Expressions) {
    this.expressions = new Reader(this.concepts)
    const chains: AxiomOf<"SubPropertyChainOf">[] = []
    for (const axiom of axioms) {
      if (!(this.#relate(axiom) ?? this.#state(axiom))) this.#leaveOut(axiom)
      else if (axiom.type === "SubPropertyChainOf") chains.push(axiom)
    }
    const { properties } = this.concepts
    for (const axiom of chains)
      if (properties.paths(properties.numberOf(axiom.superProperty)).isCircular) this.#leaveOut(axiom)
  }

  /** The same for axioms in any order. */
  static of(axioms: Iterable<OwlAxiom>, Reader?: typeof Expressions): Knowledge {
    const all = [...axioms]
    return new Knowledge(
      [
        ...all.filter(({ type }) => aboutProperties.has(type)),
        ...all.filter(({ type }) => !aboutProperties.has(type)),
      ],
      Reader,
    )
  }

  /**
   * Takes in an edit. Gives the concepts that have lost a rule; undefined when axioms about properties have changed, because others
   * were taken in by them.
   */
  change(added: readonly OwlAxiom[], removed: readonly OwlAxiom[]): ReadonlySet<number> | undefined {
    if (![...added, ...removed].every(isAboutClasses)) return undefined
    const lost = new Set<number>()
    this.concepts.retracted = lost
    for (const axiom of removed) {
      this.#state(axiom)
      const text = JSON.stringify(axiom)
      for (const list of [this.outside, this.ignored]) {
        const place = list.findIndex(other => JSON.stringify(other) === text)
        if (place >= 0) list.splice(place, 1)
      }
    }
    this.concepts.retracted = undefined
    for (const axiom of added) if (!this.#state(axiom)) this.#leaveOut(axiom)
    return lost
  }

  #leaveOut(axiom: OwlAxiom): void {
    const list = beyondAll.has(axiom.type) ? this.ignored : this.outside
    list.push(axiom)
  }

  /** Takes in what an axiom says about how properties lie to each other; undefined for other axioms. */
  #relate(axiom: OwlAxiom): boolean | undefined {
    const { properties } = this.concepts
    const number = (property: ObjectPropertyExpression) => properties.numberOf(property)
    switch (axiom.type) {
      case "SubObjectPropertyOf":
        return properties.include(number(axiom.subProperty), number(axiom.superProperty))
      case "SubPropertyChainOf":
        return properties.chain(axiom.chain.map(number), number(axiom.superProperty))
      case "EquivalentObjectProperties":
        return properties.equate(axiom.properties.map(number))
      case "InverseObjectProperties": {
        const [one, other = one] = axiom.properties
        return properties.equate([number(one!), inverseOf(number(other!))])
      }
      case "SymmetricObjectProperty":
        return properties.equate([number(axiom.property), inverseOf(number(axiom.property))])
      case "TransitiveObjectProperty":
        return properties.chain([number(axiom.property), number(axiom.property)], number(axiom.property))
      case "SubDataPropertyOf":
        return properties.include(
          properties.dataNumberOf(axiom.subProperty),
          properties.dataNumberOf(axiom.superProperty),
        )
      case "EquivalentDataProperties":
        return properties.equate(axiom.properties.map(property => properties.dataNumberOf(property)))
      default:
        return undefined
    }
  }

  #addKey({ class: keyed, objectProperties, dataProperties }: AxiomOf<"HasKey">): boolean {
    const { properties, keys } = this.concepts
    const concept = this.expressions.recognize(keyed)
    const links = [
      ...objectProperties.map(property => properties.numberOf(property)),
      ...dataProperties.map(property => properties.dataNumberOf(property)),
    ]
    if (concept === undefined || links.length === 0) return false
    keys.push({ concept, properties: links })
    return this.concepts.areSimple(links)
  }

  #state(axiom: OwlAxiom): boolean {
    if (axiom.type === "DatatypeDefinition")
      return this.expressions.dataRanges.equate(axiom.datatype, axiom.range)
    const { concepts } = this
    if (axiom.type === "DisjointObjectProperties")
      return concepts.excludeProperties(
        axiom.properties.map(property => concepts.properties.numberOf(property)),
      )
    if (axiom.type === "DisjointDataProperties")
      return concepts.excludeProperties(
        axiom.properties.map(property => concepts.properties.dataNumberOf(property)),
      )
    if (axiom.type === "AsymmetricObjectProperty") {
      const property = concepts.properties.numberOf(axiom.property)
      return concepts.excludeProperties([property, inverseOf(property)])
    }
    if (axiom.type === "HasKey") return this.#addKey(axiom)
    const inclusions = inclusionsOf(axiom)
    if (!inclusions) return false
    let isWhole = true
    for (const [lower, upper] of inclusions) if (!this.expressions.include(lower, upper)) isWhole = false
    return isWhole
  }
}
