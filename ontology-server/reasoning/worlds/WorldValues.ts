import { inverseOf } from "../rules/Properties.ts"
import { ValueRules } from "../rules/ValueRules.ts"
import { NO_CHOICE } from "./ChoiceSets.ts"
import { type Cases, isApart, linkedTo, type Scene } from "./Scene.ts"
import { LINK, type Thing } from "./World.ts"

/** Which data values things in a world may have. */
export class WorldValues {
  readonly #scene: Scene
  readonly #rules: ValueRules

  constructor(scene: Scene) {
    this.#scene = scene
    this.#rules = new ValueRules(scene.terms)
  }

  #known({ concepts }: Thing): ReturnType<ValueRules["follow"]> {
    return this.#rules.follow(Int32Array.from(concepts.keys()))
  }

  /** Works out to which sets a value belongs. Gives what may be when that is open, or when it is the same as another one. */
  settle(value: Thing): Cases | undefined {
    const { terms, choices, world } = this.#scene
    const { concepts, choice } = this.#known(value)
    let behind = NO_CHOICE
    for (const [concept, ofConcept] of value.concepts)
      if (terms.sets.has(concept)) behind = choices.union(behind, ofConcept)
    for (const concept of concepts) world.hold(value.number, concept, behind)
    if (choice.length > 0) return { cases: choice.map(concept => ({ thing: value.number, concept })), behind }
    return this.#sameValue(value)
  }

  /** Who has the same value twice has it once. */
  #sameValue(value: Thing): Cases | undefined {
    const { terms, choices, world } = this.#scene
    for (const [concept, ofConcept] of value.concepts) {
      if (!terms.values.has(concept)) continue
      for (let link = 0; link < value.links.length; link += LINK) {
        const owner = world.things[value.links[link + 1]!]!
        if (owner.isValue || owner.isGone) continue
        for (let place = 0; place < owner.links.length; place += LINK) {
          const other = world.things[owner.links[place + 1]!]!
          const isIn = other.concepts.get(concept)
          if (other === value || other.isGone || isIn === undefined) continue
          return {
            cases: [{ one: value.number, other: other.number }],
            behind: choices.union(ofConcept, isIn),
          }
        }
      }
    }
    return undefined
  }

  /** Whether there are values enough, where some have to differ. */
  areEnough(): boolean {
    const { terms, properties, world } = this.#scene
    const values = world.things.filter(thing => thing.isValue && !thing.isGone)
    const inKeys = terms.keys.flatMap(key => key.properties)
    const disjoint = terms.disjointProperties.flat()
    return values.every(value => {
      const ways = value.links.filter((_, place) => place % LINK === 0)
      const isOf = (some: readonly number[]) =>
        ways.some(way => some.some(property => properties.isBelow(inverseOf(way), property)))
      const isInKey = isOf(inKeys)
      if (!isInKey && !isOf(disjoint) && !ways.some(way => isApart(this.#scene, way))) return true
      const { count, spare } = this.#known(value)
      // Only keys compare what belongs to different things.
      return count === 1 || spare >= (isInKey ? values.length : this.#countBeside(value))
    })
  }

  /** How many values there are beside one for the same thing, itself included. */
  #countBeside({ links }: Thing): number {
    const { things } = this.#scene.world
    const valuesAt = (place: number) => {
      const { isValue, links: others } = things[links[place + 1]!]!
      return isValue
        ? 0
        : others.filter((_, other) => other % LINK === 1 && things[others[other]!]!.isValue).length
    }
    return Math.max(...links.map((_, place) => (place % LINK === 0 ? valuesAt(place) : 0)))
  }

  /** Two individuals that are the same because they agree in all properties of a key. */
  sameByKey(individuals: Iterable<readonly [name: number, thing: number]>): Cases | undefined {
    const { terms, choices, world } = this.#scene
    const named = [...individuals].filter(([name]) => terms.named.has(name))
    const things = new Set(named.map(([, thing]) => world.current(thing)))
    for (const { concept, properties } of terms.keys) {
      /** By individual or value that the first property leads to: who has it. */
      const owners = new Map<number, Thing[]>()
      for (const thing of things) {
        const isKeyed = thing.concepts.get(concept)
        if (isKeyed === undefined) continue
        for (const mark of this.#marks(thing, properties[0]!).keys()) {
          const known = owners.get(mark) ?? []
          owners.set(mark, [...known, thing])
          for (const other of known) {
            const agreements = properties.map(property => this.#agreement(thing, other, property))
            if (other === thing || !agreements.every(agreement => agreement !== undefined)) continue
            const reasons = [...agreements, isKeyed, other.concepts.get(concept)!]
            return {
              cases: [{ one: thing.number, other: other.number }],
              behind: reasons.reduce((all, each) => choices.union(all, each), NO_CHOICE),
            }
          }
        }
      }
    }
    return undefined
  }

  /** The choices because of which both have a property to the same individual or value. */
  #agreement(one: Thing, other: Thing, property: number): number | undefined {
    const marks = this.#marks(other, property)
    for (const [mark, behind] of this.#marks(one, property)) {
      const ofOther = marks.get(mark)
      if (ofOther !== undefined) return this.#scene.choices.union(behind, ofOther)
    }
    return undefined
  }

  /** Individuals with a name and single values to which a thing has links, each with the choices behind that. */
  #marks(thing: Thing, property: number): ReadonlyMap<number, number> {
    const { terms, choices } = this.#scene
    const marks = new Map<number, number>()
    for (const { to, behind } of linkedTo(this.#scene, thing, property))
      for (const [concept, ofConcept] of to.concepts)
        if (terms.named.has(concept) || terms.values.has(concept))
          marks.set(concept, choices.union(behind, ofConcept))
    return marks
  }
}
