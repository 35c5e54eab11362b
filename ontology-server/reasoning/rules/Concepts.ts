import type { Iri, Literal } from "../../owl/axioms.ts"
import { owl, rdfs, xsd } from "../../owl/vocabulary.ts"
import { type DataValue, everything } from "./dataValues.ts"
import { PairTable } from "./PairTable.ts"
import { bottomProperties, inverseOf, Properties } from "./Properties.ts"
import { NEXT, Rules, ruleKinds, X, Y } from "./Rules.ts"
import { type Point, type Region, ValueSet } from "./ValueSet.ts"

/** The concept that nothing belongs to, and those of everything: things and data values. */
export const NOTHING = 0
export const THING = 1
export const VALUE = 2

/** One of those that come first, or last. */
export const sides = ["first", "last"] as const
export type Side = (typeof sides)[number]

interface Counted {
  readonly concept: number
  readonly property: number
  readonly filler: number
  readonly count: number
}

/**
 * Classes, individuals and expressions as numbers, each with the rules that give it its meaning. None of these rules says
 * anything about the ontology: a concept that is no longer used does no harm.
 */
export class Concepts {
  readonly rules = new Rules()
  readonly properties = new Properties()
  /** Whatever has a link of the property, wherever that leads, belongs to the concept. */
  readonly ofLinked = bottomProperties.map(property => ({ property, concept: NOTHING }))
  /** The concepts of what has a property to itself. */
  readonly ofSelf: { readonly property: number; readonly concept: number }[] = []
  /** Properties that some concept has links of. */
  linking: ReadonlySet<number> = new Set()
  /** Properties of which nothing has more than one link. */
  readonly functional = new Set<number>()
  /** Whether other concepts have at most one link of a property. */
  hasLocalLimits = false
  /** While axioms are taken back: the concepts that have lost a rule. */
  retracted: Set<number> | undefined
  /** Whether not everything was thought through that follows from links, since that would have taken too long. */
  isCut = false
  /**
   * Whether limits were stated for links that chains add up to, which OWL 2 DL does not allow. What is found out of them depends on
   * the order in which things are thought about.
   */
  isIrregular = false
  readonly individuals: number[] = []
  /** Those that the ontology speaks of. */
  readonly existing: number[] = []
  /** Individuals with a name of their own. */
  readonly named = new Set<number>()
  /** Concepts of a single data value, each with one way to write it. */
  readonly values = new Map<number, Literal | undefined>()
  /** Concepts of the values in a set. */
  readonly sets = new Map([[VALUE, everything]])
  readonly #literals = new Map<string, Literal>()
  /** The same for values that only limit others. */
  readonly #limits = new Map<string, Literal>()
  /**
   * What has turned out to need more than rules with a single conclusion: a data value that has to be in one of several sets, or a
   * number of things that may be the same or not.
   */
  readonly doubts = new Set<"values" | "numbers">()
  /** Concepts of what has so many links of a kind at least, and of what has no more. */
  readonly atLeast: Counted[] = []
  readonly atMost: Counted[] = []
  /** By concept: how many links it says that there are at least. */
  readonly counts = new Map<number, number>()
  /** Individuals with a name that belong to the concept and agree in all of the properties are the same. */
  readonly keys: { readonly concept: number; readonly properties: readonly number[] }[] = []
  /** Which side of each "either … or" is taken for true; undefined where nothing may be concluded from that. */
  side: Side | undefined
  readonly disjointProperties: (readonly [number, number])[] = []
  /** What something may be, where it has to be one of several things. */
  readonly choices: (readonly number[])[] = []
  readonly #numbers = new Map<string, number>([
    [owl("Nothing"), NOTHING],
    [owl("Thing"), THING],
    [`data ${rdfs("Literal")}`, VALUE],
  ])
  readonly #some = new PairTable()
  readonly #along = new PairTable()
  readonly #both = new PairTable()
  #size = 3

  /** One more than the highest number. */
  get size(): number {
    return this.#size
  }

  fresh(): number {
    return this.#size++
  }

  /** The concept for a key; `define` gives a new one its rules. */
  known(key: string, define: (concept: number) => void = () => {}): number {
    let concept = this.#numbers.get(key)
    if (concept === undefined) {
      concept = this.fresh()
      this.#numbers.set(key, concept)
      define(concept)
    }
    return concept
  }

  class(iri: Iri): number {
    return this.known(iri)
  }

  /** The class that has this individual as its only member; not everything that thinking gives a name need exist. */
  individual(name: Iri, isStated = true): number {
    return this.known(`one ${name}`, concept => {
      if (isStated) this.existing.push(concept)
      this.rules.add(ruleKinds.INDIVIDUAL, concept, 0)
      this.individuals.push(concept)
      if (!name.startsWith("_:")) this.named.add(concept)
      for (const [one, other] of this.disjointProperties) this.#excludeLinks(concept, one, other)
      for (const self of this.ofSelf) this.#findSelf(concept, self.property, self.concept)
    })
  }

  /** States that no two things have links of two of these properties between them. */
  excludeProperties(properties: readonly number[]): boolean {
    for (const [index, one] of properties.entries())
      for (const other of properties.slice(index + 1)) {
        this.disjointProperties.push([one, other])
        for (const individual of this.individuals) this.#excludeLinks(individual, one, other)
      }
    return this.areSimple(properties)
  }

  /** Whether links of the properties may be counted and told apart. */
  areSimple(properties: readonly number[]): boolean {
    const areSimple = properties.every(property => this.properties.isSimple(property))
    if (!areSimple) this.isIrregular = true
    return areSimple
  }

  /** Nothing has links of both properties to the individual, nor does that have both to anything. */
  #excludeLinks(individual: number, one: number, other: number): void {
    this.exclude(this.along(individual, inverseOf(one)), this.along(individual, inverseOf(other)))
    this.exclude(this.along(individual, one), this.along(individual, other))
  }

  /** An individual that has a link to itself has the property to itself. */
  #findSelf(individual: number, property: number, self: number): void {
    const linked = this.along(individual, inverseOf(property))
    this.include(this.together([individual, linked]), self)
  }

  /** The concept of the values in a set. */
  valuesIn(set: ValueSet): number {
    return this.known(`values ${set.key}`, concept => {
      this.sets.set(concept, set)
      const [only, ...others] = set.values(1) ?? []
      if (only && others.length === 0) this.values.set(concept, this.#literalOf(only))
    })
  }

  /** Remembers how a value was written first. */
  noteLiteral({ region, point }: DataValue, literal: Literal, isLimit: boolean): void {
    const { key } = ValueSet.of(region, point)
    const known = isLimit ? this.#limits : this.#literals
    if (!known.has(key)) known.set(key, literal)
  }

  /** Undefined for what nobody has written and a point does not tell. */
  #literalOf([region, point]: readonly [Region, Point]): Literal | undefined {
    const { key } = ValueSet.of(region, point)
    const known = this.#literals.get(key) ?? this.#limits.get(key)
    const isPlain = region === "integer" || region === "boolean"
    return known ?? (isPlain ? { value: `${point}`, datatype: xsd(region) } : undefined)
  }

  /** What lies below it has a link of the property to a member of `filler`. */
  some(property: number, filler: number): number {
    return this.#some.get(property, filler, () => {
      const concept = this.fresh()
      this.rules.add(ruleKinds.SOME, concept, property, filler)
      if (!this.linking.has(property)) this.linking = new Set([...this.linking, property])
      return concept
    })
  }

  /** What lies below it has more than one such link. */
  several(property: number, filler: number, count = 2): number {
    return this.known(`several ${property} ${filler} ${count}`, concept => {
      this.counts.set(concept, count)
      this.include(concept, this.some(property, filler))
      this.rules.add(ruleKinds.SEVERAL, concept, property, filler)
    })
  }

  /** Belonging to one of them may matter though no rule says so: for a number of links, or because of a key. */
  get countedConcepts(): ReadonlySet<number> {
    return new Set([
      ...[...this.atLeast, ...this.atMost].flatMap(({ concept, filler }) => [concept, filler]),
      ...this.keys.map(({ concept }) => concept),
    ])
  }

  /** The concept of what has so many links of the property to members of `filler`, or no more than so many. */
  counted(kind: "atLeast" | "atMost", property: number, filler: number, count: number): number {
    return this.known(`${kind} ${property} ${filler} ${count}`, concept =>
      this[kind].push({ concept, property, filler, count }),
    )
  }

  /** What a link of the property leads to from a member of `start`, chains taken in. */
  along(start: number, property: number): number {
    return this.#along.get(property, start, () => {
      const paths = this.properties.paths(property)
      const concept = this.fresh()
      const places = new Map([[0, start]])
      // With a single end this is the concept for it, else each end lies below it.
      if (paths.ends.size === 1) for (const end of paths.ends) places.set(end, concept)
      const conceptAt = (place: number) => {
        const known = places.get(place) ?? this.fresh()
        places.set(place, known)
        return known
      }
      for (const { from, property, to } of paths.steps) this.#lead(conceptAt(from), property, conceptAt(to))
      if (paths.ends.size > 1)
        for (const end of paths.ends) this.rules.add(ruleKinds.SUBCLASS, conceptAt(end), concept)
      return concept
    })
  }

  #lead(start: number, property: number, end: number): void {
    if (start === THING || start === VALUE) {
      this.ofLinked.push({ property: inverseOf(property), concept: end })
      return
    }
    this.rules.add(ruleKinds.AFTER, start, property, end)
    this.rules.add(ruleKinds.BEFORE, start, inverseOf(property), end)
  }

  /** States that nothing in the concept has links of the property to more than one thing in `filler`, or takes that back. */
  limit(concept: number, property: number, filler: number): void {
    const isAboutAll = filler === THING || filler === VALUE
    if (this.retracted) {
      this.rules.remove(ruleKinds.AT_MOST_ONE, concept, property, filler)
      this.retracted.add(concept)
    } else if (concept === THING && isAboutAll) this.functional.add(property)
    else {
      this.rules.add(ruleKinds.AT_MOST_ONE, concept, property, filler)
      this.hasLocalLimits = true
      // Says nothing, but lets those with such a link know when it comes to count.
      if (!isAboutAll) this.rules.add(ruleKinds.BEFORE, filler, property, THING)
    }
  }

  exclude(one: number, other: number): true {
    return this.include(this.together([one, other]), NOTHING)
  }

  /** Whether a single rule tells that nothing belongs to the concept. */
  isEmpty(concept: number): boolean {
    const { items, latest } = this.rules
    for (let rule = latest[concept] ?? 0; rule > 0; rule = items[rule + NEXT]!)
      if (items[rule] === ruleKinds.SUBCLASS && items[rule + X] === NOTHING) return true
    return concept === NOTHING
  }

  /** Whether a single rule tells that what belongs to the concept does not belong to one of some others. */
  excludes(concept: number, isAmongOthers: (other: number) => boolean): boolean {
    const { items, latest } = this.rules
    for (let rule = latest[concept] ?? 0; rule > 0; rule = items[rule + NEXT]!)
      if (
        items[rule] === ruleKinds.TOGETHER &&
        isAmongOthers(items[rule + X]!) &&
        this.isEmpty(items[rule + Y]!)
      )
        return true
    return false
  }

  /** States that whatever belongs to the concept belongs to one of the others at least. */
  either(concept: number, others: readonly number[]): void {
    this.rules.add(ruleKinds.EITHER, concept, this.choices.length)
    this.choices.push(others)
  }

  /** States that one concept lies below the other, or takes that back. */
  include(lower: number, upper: number): true {
    if (upper === THING || upper === lower) return true
    if (this.retracted) {
      this.rules.remove(ruleKinds.SUBCLASS, lower, upper)
      this.retracted.add(lower)
    } else this.rules.add(ruleKinds.SUBCLASS, lower, upper)
    return true
  }

  /** What belongs to all of them. */
  together(concepts: readonly number[]): number {
    const [first = THING, ...others] = [...new Set(concepts)].sort((one, other) => one - other)
    return others.reduce(
      (one, other) =>
        this.#both.get(Math.min(one, other), Math.max(one, other), () => {
          const concept = this.fresh()
          this.rules.add(ruleKinds.TOGETHER, one, other, concept)
          this.rules.add(ruleKinds.TOGETHER, other, one, concept)
          return concept
        }),
      first,
    )
  }

  /** What belongs to both; -1 where nobody has spoken of that. */
  bothOf(one: number, other: number): number {
    return this.#both.find(Math.min(one, other), Math.max(one, other))
  }

  /** What belongs to at least one of them. */
  anyOf(concepts: readonly number[]): number {
    const [first = NOTHING, ...others] = new Set(concepts)
    if (others.length === 0) return first
    return this.known(`any ${concepts.join(" ")}`, concept => {
      for (const each of concepts) this.rules.add(ruleKinds.SUBCLASS, each, concept)
    })
  }

  /** What has the property to itself, which is the same for its inverse. */
  self(either: number): number {
    const property = Math.min(either, inverseOf(either))
    return this.known(`self ${property}`, concept => {
      this.rules.add(ruleKinds.SELF, concept, property)
      this.ofSelf.push({ property, concept })
      for (const individual of this.individuals) this.#findSelf(individual, property, concept)
    })
  }
}
