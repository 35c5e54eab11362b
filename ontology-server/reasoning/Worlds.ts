import { ChoiceSets, NO_CHOICE } from "./ChoiceSets.ts"
import type { Concepts } from "./Concepts.ts"
import { isEnough } from "./enough.ts"
import { crossLinks, LikeThings } from "./LikeThings.ts"
import { inverseOf } from "./Properties.ts"
import { PropertyTable } from "./PropertyTable.ts"
import { NEXT, ruleKinds, X, Y } from "./Rules.ts"
import { ValueRules } from "./ValueRules.ts"
import { EVENT, events, LINK, type Thing, World } from "./World.ts"
import { type Case, type Cases, NeedsIndividuals, WorldRules } from "./WorldRules.ts"

const { SOME, SEVERAL, AT_MOST_ONE, AFTER, EITHER } = ruleKinds

/** How far the events of a world have been followed up: what follows for sure, what has to be chosen, what is too much. */
interface Progress {
  followed: number
  decided: number
  counted: number
}

/** A choice between cases, of which one is tried out. */
interface Choice extends Cases {
  /** Where to go on with the next case. */
  events: number
  readonly progress: Progress
  next: number
  /** The choices behind it and behind the failures so far. */
  failures: number
}

/** There is no time for it, or more to it than worlds can tell. */
class Unsure extends Error {}

/**
 * Looks for worlds in which all that an ontology says is true: with something of a kind, with what that needs, and so on. Where
 * something has to be one of several things, each is tried out until nothing is contradicted any more. When none is left there
 * cannot be anything of that kind.
 */
export class Worlds {
  readonly #terms: Concepts
  readonly #properties: PropertyTable
  readonly #values: ValueRules
  readonly #sets = new ChoiceSets()
  readonly #world: World
  readonly #rules: WorldRules
  readonly #like: LikeThings
  readonly #apart: number
  /** By concept: whether its rules offer a choice, limit links, or speak of how many links lead to it. */
  readonly #isOpen: Uint8Array
  readonly #isLimiting: Uint8Array
  readonly #isCounted: Uint8Array
  readonly #choices: Choice[] = []
  /** How often a concept was tried out in vain: the others come first. */
  readonly #failures = new Map<number, number>()
  #progress: Progress = { followed: 0, decided: 0, counted: 0 }
  /** The events that hold in all worlds. */
  #common = 0
  #isPossible = true
  /** Even what holds for the individuals in any case takes too long. */
  #isLost = false
  #steps = 0
  readonly #mostSteps: number
  #unwanted: ReadonlyMap<number, ReadonlySet<number>> = new Map()

  constructor(terms: Concepts, mostSteps = 300_000) {
    this.#terms = terms
    this.#mostSteps = mostSteps
    const apart = terms.properties.numberOf("urn:question:apart")
    this.#apart = apart
    this.#properties = new PropertyTable(terms)
    this.#values = new ValueRules(terms)
    const { size, rules, functional, atMost, atLeast, linking } = terms
    const isLinking = new Uint8Array(size)
    this.#isOpen = new Uint8Array(size)
    this.#isLimiting = new Uint8Array(size)
    this.#isCounted = new Uint8Array(size)
    const limited = new Set(functional)
    const { items, latest } = rules
    for (let concept = 0; concept < Math.min(latest.length, size); concept++)
      for (let rule = latest[concept]!; rule > 0; rule = items[rule + NEXT]!) {
        const kind = items[rule]
        if (kind === EITHER) this.#isOpen[concept] = 1
        if (kind === SOME || kind === SEVERAL || kind === AFTER || kind === AT_MOST_ONE)
          isLinking[concept] = 1
        if (kind !== AT_MOST_ONE) continue
        this.#isLimiting[concept] = 1
        this.#isCounted[items[rule + Y]!] = 1
        limited.add(items[rule + X]!)
      }
    for (const { concept, property, filler } of [...atMost, ...atLeast]) {
      this.#isLimiting[concept] = 1
      this.#isCounted[filler] = 1
      limited.add(property)
    }
    const counting = [...linking, ...limited]
    const canLeadBack = [...linking].some(property =>
      counting.some(other => this.#properties.isBelow(inverseOf(property), other)),
    )
    this.#world = new World(this.#sets, isLinking, apart)
    this.#rules = new WorldRules(terms, this.#properties, this.#sets, this.#world, apart)
    this.#like = new LikeThings(this.#world, canLeadBack)
  }

  /**
   * What something belongs to in a world where it belongs to some concepts and not to others, each with whether that is so in all such
   * worlds. False when there is none, undefined when nobody can tell. Where there is a choice,
   * individuals belong to nothing that is `unwanted` for them.
   */
  find(
    held: readonly number[],
    denied: readonly number[] = [],
    unwanted: ReadonlyMap<number, ReadonlySet<number>> = new Map(),
  ): ReadonlyMap<number, boolean> | false | undefined {
    if (this.#isLost || isEnough()) return undefined
    this.#unwanted = unwanted
    try {
      return this.#isPossible && this.#find(held, denied)
    } catch (error) {
      if (error instanceof Unsure) {
        if (process.env.WHY) console.log("unsure", error.message)
        return undefined
      }
      if (!(error instanceof NeedsIndividuals)) throw error
    }
    this.supposeIndividuals()
    return this.find(held, denied, unwanted)
  }

  #find(held: readonly number[], denied: readonly number[]): ReadonlyMap<number, boolean> | false {
    const world = this.#world
    this.#restart()
    const thing = world.create(false)
    for (const concept of denied) world.deny(thing, concept, NO_CHOICE)
    for (const concept of held) world.hold(thing, concept, NO_CHOICE)
    if (!this.#run()) return false
    if (this.#rules.individuals.size === 0) this.#like.keep()
    return world.heldBy(thing)
  }

  /** The same for an individual in the world that was found last. */
  heldBy(individual: number): ReadonlyMap<number, boolean> {
    const thing = this.#rules.individuals.get(individual)
    return thing === undefined ? new Map() : this.#world.heldBy(thing)
  }

  /** From now on all worlds have the ontology's individuals in them. */
  supposeIndividuals(): void {
    try {
      this.#supposeIndividuals()
    } catch (error) {
      if (!(error instanceof Unsure)) throw error
      this.#isLost = true
    }
  }

  #supposeIndividuals(): void {
    const world = this.#world
    this.#restart()
    this.#like.forget()
    for (const individual of this.#terms.individuals)
      this.#rules.individuals.set(individual, world.create(false))
    for (const [individual, thing] of this.#rules.individuals) world.hold(thing, individual, NO_CHOICE)
    // What holds for them in any case need not be worked out again.
    while (this.#choices.length === 0 && this.#follow()) if (!this.#goOn()) break
    if (this.#choices.length === 0) this.#isPossible = world.clash < 0
    else world.undo(this.#choices[0]!.events)
    this.#common = world.events.length
  }

  #restart(): void {
    this.#steps = 0
    this.#failures.clear()
    this.#choices.length = 0
    this.#world.undo(this.#common)
    this.#sets.clear()
    this.#progress = { followed: this.#common, decided: 0, counted: 0 }
  }

  /** Whether there is a world like the one that has been begun. */
  #run(): boolean {
    for (;;) {
      if (!this.#follow()) {
        if (!this.#retreat()) return false
      } else if (!this.#goOn()) {
        this.#doubt()
        return true
      }
    }
  }

  /** Does what is to be done next when nothing else follows for sure; false when the world is finished. */
  #goOn(): boolean {
    return (
      this.#count() ||
      this.#decide() ||
      this.#compare() ||
      this.#like.expand(thing => this.#rules.supply(thing))
    )
  }

  /** Draws all conclusions that need no choice; false when there is a contradiction. */
  #follow(): boolean {
    const world = this.#world
    while (world.clash < 0 && this.#progress.followed < world.events.length) {
      if (++this.#steps > this.#mostSteps || isEnough()) throw new Unsure("steps")
      const place = this.#progress.followed
      const [kind, thing, other] = [world.events[place], world.events[place + 1]!, world.events[place + 2]!]
      this.#progress.followed += EVENT
      if (world.things[thing]!.isGone) continue
      if (kind === events.HELD) this.#rules.follow(thing, other)
      if (kind !== events.LINKED || world.things[other]!.isGone) continue
      this.#rules.followLinks(thing, other)
      if (thing !== other) this.#rules.followLinks(other, thing)
    }
    return world.clash < 0
  }

  /** Chooses where something has to be one of several things. */
  #decide(): boolean {
    const { items, latest } = this.#terms.rules
    const { events: all, things } = this.#world
    for (; this.#progress.decided < all.length; this.#progress.decided += EVENT) {
      const concept = all[this.#progress.decided + 2]!
      if (this.#isOpen[concept] !== 1 || all[this.#progress.decided] !== events.HELD) continue
      const number = all[this.#progress.decided + 1]!
      const { isGone, concepts } = things[number]!
      if (isGone) continue
      for (let rule = latest[concept]!; rule > 0; rule = items[rule + NEXT]!) {
        if (items[rule] !== EITHER) continue
        const options = this.#terms.choices[items[rule + X]!]!
        if (options.some(option => concepts.has(option))) continue
        const cases = options.map(option => ({ thing: number, concept: option }))
        this.#choose({ cases, behind: concepts.get(concept)! })
        return true
      }
    }
    return false
  }

  /** What is unwanted, has failed or asks for much comes last. */
  #doubtAbout(each: Case): number {
    if (!("concept" in each)) return 1
    // Individuals are the first things.
    const individual = this.#terms.individuals[each.thing] ?? -1
    if (this.#unwanted.get(individual)?.has(each.concept)) return 1_000_000
    const thing = this.#world.things[each.thing]!
    return Math.min(this.#failures.get(each.concept) ?? 0, 3) + this.#rules.effort(thing, each.concept)
  }

  /** Looks for things with too many links, and at data values. */
  #count(): boolean {
    const { things, events: all } = this.#world
    const open = new Set<Thing>()
    for (let place = this.#progress.counted; place < all.length; place += EVENT) {
      const [kind, thing, other] = [all[place], things[all[place + 1]!]!, all[place + 2]!]
      if (thing.isGone) continue
      if (kind === events.LINKED) open.add(thing).add(things[other]!)
      if (kind !== events.HELD) continue
      if (thing.isValue && this.#settle(thing)) return true
      if (this.#isLimiting[other] === 1) open.add(thing)
      if (this.#isCounted[other] === 1)
        for (let link = 0; link < thing.links.length; link += LINK) open.add(things[thing.links[link + 1]!]!)
    }
    for (const thing of open) {
      const exceeded = thing.isGone ? undefined : this.#rules.exceeded(thing)
      if (!exceeded) continue
      this.#choose(exceeded)
      return true
    }
    this.#progress.counted = all.length
    return false
  }

  /** Works out to which sets a data value belongs. Tells whether something has come of it. */
  #settle({ number, concepts, links }: Thing): boolean {
    const { sets, values } = this.#terms
    const known = this.#values.follow(Int32Array.from(concepts.keys()))
    const missing = known.concepts.filter(concept => !concepts.has(concept))
    const behind = [...concepts].reduce(
      (all, [concept, choices]) => (sets.has(concept) ? this.#sets.union(all, choices) : all),
      NO_CHOICE,
    )
    for (const concept of missing) this.#world.hold(number, concept, behind)
    if (missing.length > 0) return true
    if (known.choice.length > 0) {
      this.#choose({ cases: known.choice.map(concept => ({ thing: number, concept })), behind })
      return true
    }
    // The same value twice is one.
    for (const [concept, ofConcept] of concepts) {
      if (!values.has(concept)) continue
      for (let link = 0; link < links.length; link += LINK) {
        const owner = this.#world.things[links[link + 1]!]!
        if (owner.isValue || owner.isGone) continue
        for (let place = 0; place < owner.links.length; place += LINK) {
          const other = this.#world.things[owner.links[place + 1]!]!
          const isIn = other.concepts.get(concept)
          if (other.number === number || other.isGone || isIn === undefined) continue
          this.#world.join(number, other.number, this.#sets.union(ofConcept, isIn))
          return true
        }
      }
    }
    return false
  }

  /** Looks for individuals that are the same because of a key. */
  #compare(): boolean {
    const same = this.#rules.sameByKey()
    if (same) this.#choose(same)
    return same !== undefined
  }

  #choose({ cases, behind }: Cases): void {
    let all = behind
    const possible = cases.filter(each => {
      const denial = "concept" in each ? this.#rules.denial(each.thing, each.concept) : undefined
      if (denial !== undefined) all = this.#sets.union(all, denial)
      return denial === undefined
    })
    const doubts = new Map(possible.map(each => [each, possible.length > 1 ? this.#doubtAbout(each) : 0]))
    this.#choices.push({
      cases: possible.sort((one, other) => doubts.get(one)! - doubts.get(other)!),
      behind: all,
      failures: all,
      events: this.#world.events.length,
      progress: { ...this.#progress },
      next: 0,
    })
    this.#tryNext()
  }

  /** Tries out the next case of the latest choice. Of the last one it is no choice any more. */
  #tryNext(): void {
    const level = this.#choices.length - 1
    const choice = this.#choices[level]!
    const each = choice.cases[choice.next++]
    const isLast = choice.next >= choice.cases.length
    const behind = isLast ? choice.failures : this.#sets.with(choice.behind, level)
    if (isLast) this.#choices.pop()
    if (!each) this.#world.clash = behind
    else if ("concept" in each) this.#world.hold(each.thing, each.concept, behind)
    else this.#world.join(each.one, each.other, behind)
  }

  /** Goes back to the latest choice that has led to the contradiction; false when there is none. */
  #retreat(): boolean {
    const { clash } = this.#world
    const level = this.#sets.latest(clash)
    const choice = this.#choices[level]
    if (!choice) return false
    this.#choices.length = level + 1
    const reasons = this.#sets.rest(clash)
    choice.failures = this.#sets.union(choice.failures, reasons)
    this.#world.undo(choice.events)
    const failed = choice.cases[choice.next - 1]!
    if ("concept" in failed) {
      this.#world.deny(failed.thing, failed.concept, reasons)
      this.#failures.set(failed.concept, (this.#failures.get(failed.concept) ?? 0) + 1)
    }
    choice.events = this.#world.events.length
    this.#progress = { ...choice.progress }
    this.#tryNext()
    return true
  }

  /** Some worlds go on beyond what is there of them, and then it is not always sure that they can. */
  #doubt(): void {
    const { things } = this.#world
    const { disjointProperties, keys } = this.#terms
    const isTangled =
      this.#like.areSpared &&
      crossLinks(this.#world).some(
        ([from, property, to]) =>
          property >> 1 !== this.#apart >> 1 &&
          to.origin >= 0 &&
          (from.origin >= 0 || this.#rules.isLimited(from, property)),
      )
    if (isTangled) throw new Unsure("tangled")
    // Where values have to differ there must be enough of them.
    const values = things.filter(thing => thing.isValue && !thing.isGone)
    const compared = [...disjointProperties.flat(), ...keys.flatMap(({ properties }) => properties)]
    const mustDiffer = compared.some(property => this.#properties.isData[property])
    for (const { concepts, links } of values) {
      const isApart = links.some(
        (property, place) => place % LINK === 0 && property >> 1 === this.#apart >> 1,
      )
      if (!mustDiffer && !isApart) continue
      const { count, spare } = this.#values.follow(Int32Array.from(concepts.keys()))
      if (count > 1 && spare < values.length) throw new Unsure("values")
    }
  }
}
