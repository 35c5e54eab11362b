import type { Concepts } from "../rules/Concepts.ts"
import { inverseOf } from "../rules/Properties.ts"
import { PropertyTable } from "../rules/PropertyTable.ts"
import { NEXT, ruleKinds, X, Y } from "../rules/Rules.ts"
import { Attempts } from "./Attempts.ts"
import { ChoiceSets, NO_CHOICE } from "./ChoiceSets.ts"
import { Exclusions } from "./Exclusions.ts"
import { isEnough } from "./enough.ts"
import { crossLinks, LikeThings } from "./LikeThings.ts"
import { type Cases, isApart, type Scene, Unsure } from "./Scene.ts"
import { EVENT, events, LINK, type Thing, World } from "./World.ts"
import { WorldLimits } from "./WorldLimits.ts"
import { NeedsIndividuals, WorldRules } from "./WorldRules.ts"
import { WorldValues } from "./WorldValues.ts"
import { aSecond, workSoFar } from "./work.ts"

const { SOME, SEVERAL, AT_MOST_ONE, AFTER, EITHER } = ruleKinds

/** Events that are followed up, and work, until nobody can tell; twice as many for what holds in all worlds. */
const mostSteps = 300_000
const patience = 3 * aSecond
const stepsForIndividual = 2000
const workForIndividual = aSecond / 1000

/** How far the events of a world have been followed up: what follows for sure, what has to be chosen, what is too much. */
interface Progress {
  followed: number
  decided: number
  counted: number
  /** How many of the choices that all worlds have in common were looked at. */
  shared: number
}

/** A world with all individuals that was found, to go on from there. */
interface Ground {
  readonly events: number
  readonly things: number
  readonly areSpared: boolean
  readonly choices: number
  readonly progress: Progress
}

/** More take too much memory. */
const mostChoiceSets = 500_000

/**
 * Looks for worlds in which all that an ontology says is true: with something of a kind, with what that needs, and so on. Where
 * something has to be one of several things, each is tried out until nothing is contradicted any more. When none is left there
 * cannot be anything of that kind.
 */
export class Worlds {
  readonly #scene: Scene
  readonly #rules: WorldRules
  readonly #limits: WorldLimits
  readonly #values: WorldValues
  readonly #like: LikeThings
  readonly #attempts: Attempts<Progress>
  /** By concept: whether its rules offer a choice, limit links, or speak of how many links lead to it. */
  readonly #isOpen: Uint8Array
  readonly #isLimiting: Uint8Array
  readonly #isCounted: Uint8Array
  #progress: Progress = { followed: 0, decided: 0, counted: 0, shared: 0 }
  /** The events that hold in all worlds. */
  #common = 0
  /** Those of them that offer a choice, one individual after the other. */
  #shared: readonly number[] = []
  #ground: Ground | undefined
  /** The thing that a question is about. */
  #example = 0
  #isPossible = true
  /** Even what holds for the individuals in any case takes too long. */
  #isLost = false
  #isStrict = false
  #steps = 0
  #end = 0

  constructor(terms: Concepts) {
    const apart = terms.properties.numberOf("urn:question:apart")
    const properties = new PropertyTable(terms)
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
      counting.some(other => properties.isBelow(inverseOf(property), other)),
    )
    const choices = new ChoiceSets()
    const world = new World(choices, isLinking, apart)
    this.#scene = { terms, properties, choices, world, apart }
    const exclusions = new Exclusions(this.#scene)
    this.#rules = new WorldRules(this.#scene, exclusions)
    this.#limits = new WorldLimits(this.#scene, exclusions)
    this.#values = new WorldValues(this.#scene)
    this.#like = new LikeThings(world, canLeadBack)
    this.#attempts = new Attempts(this.#scene, exclusions)
  }

  /**
   * What something belongs to in a world where it belongs to some concepts and not to others, each with whether that is so in all such
   * worlds. False when there is none, undefined when nobody can tell. Individuals belong to nothing that is `unwanted` for them, at least
   * where there is a choice; if that is `strict` never.
   */
  find(
    held: readonly number[],
    denied: readonly number[] = [],
    unwanted: ReadonlyMap<number, ReadonlySet<number>> = new Map(),
    isStrict = false,
  ): ReadonlyMap<number, boolean> | false | undefined {
    if (this.#isLost || isEnough()) return undefined
    this.#attempts.unwanted = unwanted
    this.#isStrict = isStrict
    try {
      return this.#isPossible && this.#find(held, denied)
    } catch (error) {
      if (error instanceof Unsure) return undefined
      if (!(error instanceof NeedsIndividuals)) throw error
    }
    this.supposeIndividuals()
    return this.find(held, denied, unwanted, isStrict)
  }

  #find(held: readonly number[], denied: readonly number[]): ReadonlyMap<number, boolean> | false {
    // Most classes have nothing to do with what individuals may be: these can stay as they were found once.
    if (this.#rules.individuals.size > 0 && held.length > 0 && this.#attempts.unwanted.size === 0) {
      const found = this.#standOnGround() && this.#findFromHere(held, denied)
      if (found !== undefined) return found
    }
    this.#restart()
    const found = this.#findFromHere(held, denied)
    if (found === undefined) throw new Unsure()
    return found
  }

  /** Undefined when the ground would have to be another one. */
  #findFromHere(
    held: readonly number[],
    denied: readonly number[],
  ): ReadonlyMap<number, boolean> | false | undefined {
    const { world } = this.#scene
    this.#example = world.create(false)
    for (const concept of denied) world.deny(this.#example, concept, NO_CHOICE)
    for (const concept of held) world.hold(this.#example, concept, NO_CHOICE)
    if (this.#isStrict)
      for (const [individual, concepts] of this.#attempts.unwanted) {
        const { number } = world.current(this.#rules.individuals.get(individual)!)
        for (const concept of concepts) world.deny(number, concept, NO_CHOICE)
      }
    const isFound = this.#run()
    if (!isFound) return isFound
    if (this.#rules.individuals.size === 0) this.#like.keep()
    return world.heldBy(this.#example)
  }

  /** False when there is no world at all. */
  #standOnGround(): boolean {
    const { world, choices } = this.#scene
    if (!this.#ground || choices.size > mostChoiceSets) {
      this.#restart()
      if (!this.#findFromHere([], [])) return false
      this.#ground = {
        events: world.events.length,
        things: world.things.length,
        areSpared: this.#like.areSpared,
        choices: this.#attempts.count,
        progress: { ...this.#progress },
      }
    }
    this.#attempts.restart(this.#ground.choices)
    world.undo(this.#ground.events)
    this.#progress = { ...this.#ground.progress }
    this.#takeTime()
    return true
  }

  /** The same for an individual in the world that was found last. */
  heldBy(individual: number): ReadonlyMap<number, boolean> {
    const thing = this.#rules.individuals.get(individual)
    return thing === undefined ? new Map() : this.#scene.world.heldBy(thing)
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
    const { terms, world } = this.#scene
    this.#restart(2)
    this.#like.forget()
    for (const individual of terms.individuals) this.#rules.individuals.set(individual, world.create(false))
    for (const [individual, thing] of this.#rules.individuals) world.hold(thing, individual, NO_CHOICE)
    // What holds for them in any case need not be worked out again.
    while (this.#attempts.firstChoice === undefined && this.#follow()) if (!this.#goOn()) break
    const { firstChoice } = this.#attempts
    if (firstChoice === undefined) this.#isPossible = world.clash < 0
    else world.undo(firstChoice)
    this.#common = world.events.length
    this.#shared = Array.from({ length: this.#common / EVENT }, (_, index) => index * EVENT)
      .filter(place => this.#offersChoice(place))
      .sort((one, other) => this.#rootAt(one) - this.#rootAt(other))
  }

  #restart(patienceFactor = 1): void {
    const { world, choices } = this.#scene
    this.#takeTime(patienceFactor)
    this.#attempts.restart()
    this.#ground = undefined
    world.undo(this.#common)
    choices.clear()
    this.#progress = { followed: this.#common, decided: this.#common, counted: 0, shared: 0 }
  }

  #takeTime(patienceFactor = 1): void {
    const { size } = this.#rules.individuals
    this.#steps = mostSteps * patienceFactor + size * stepsForIndividual
    this.#end = workSoFar() + patience * patienceFactor + size * workForIndividual
  }

  /** Whether there is a world like the one that has been begun; undefined when that would need another ground. */
  #run(): boolean | undefined {
    for (;;) {
      if (!this.#follow()) {
        const { choices, world } = this.#scene
        const progress = this.#attempts.retreat()
        if (!progress) return choices.latest(world.clash) < 0 ? false : undefined
        this.#progress = progress
      } else if (!this.#goOn()) {
        if (!this.#isSure()) throw new Unsure()
        return true
      }
    }
  }

  /** Draws all conclusions that need no choice; false when there is a contradiction. */
  #follow(): boolean {
    const { world } = this.#scene
    if (workSoFar() > this.#end || isEnough()) throw new Unsure()
    while (world.clash < 0 && this.#progress.followed < world.events.length) {
      if (--this.#steps < 0) throw new Unsure()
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

  /** Does what is to be done next when nothing else follows for sure; false when the world is finished. */
  #goOn(): boolean {
    const { events } = this.#scene.world
    const { length } = events
    const exceeded = this.#count()
    // What has been found out about data values comes first.
    if (events.length > length) return true
    let cases = exceeded ?? this.#openChoice()
    // One individual after the other: where something goes wrong for one, nothing has been found out about others in vain.
    while (!cases && this.#progress.shared < this.#shared.length) {
      const next = this.#shared[this.#progress.shared]!
      const last = this.#shared[this.#progress.shared - 1]
      const root = last === undefined ? this.#example : this.#rootAt(last)
      if (root !== this.#rootAt(next) && this.#supply(root)) return true
      cases = this.#choiceAt(next)
      if (!cases) this.#progress.shared++
    }
    cases ??= this.#values.sameByKey(this.#rules.individuals)
    if (cases) this.#attempts.choose(cases, this.#progress)
    return cases !== undefined || this.#supply(this.#example) || (this.#isGroundOpen() && this.#supply())
  }

  /** Where the thing that an event is about comes from. */
  #rootAt(place: number): number {
    const { events, things } = this.#scene.world
    return things[events[place + 1]!]!.root
  }

  /** Whether individuals may need more than they did in the world from which the search went on. */
  #isGroundOpen(): boolean {
    if (!this.#ground) return this.#rules.individuals.size > 0
    const { events: all } = this.#scene.world
    for (let place = this.#ground.events; place < all.length; place += EVENT)
      if (all[place + 1]! < this.#ground.things && (all[place] === events.HELD || all[place] === events.GONE))
        return true
    return false
  }

  #supply(root?: number): boolean {
    return this.#like.expand(thing => this.#rules.supply(thing), root)
  }

  /** Looks for things with too many links, and at data values. */
  #count(): Cases | undefined {
    const { things, events: all } = this.#scene.world
    const open = new Set<Thing>()
    for (let place = this.#progress.counted; place < all.length; place += EVENT) {
      const [kind, thing, other] = [all[place], things[all[place + 1]!]!, all[place + 2]!]
      if (thing.isGone) continue
      if (kind === events.LINKED) open.add(thing).add(things[other]!)
      if (kind !== events.HELD) continue
      const settled = thing.isValue ? this.#values.settle(thing) : undefined
      if (settled) return settled
      if (this.#isLimiting[other] === 1) open.add(thing)
      if (this.#isCounted[other] === 1)
        for (let link = 0; link < thing.links.length; link += LINK) open.add(things[thing.links[link + 1]!]!)
    }
    for (const thing of open) {
      const exceeded = thing.isGone ? undefined : this.#limits.exceededBy(thing)
      if (exceeded) return exceeded
    }
    this.#progress.counted = all.length
    return undefined
  }

  /** The next event after which something has to be one of several things. */
  #openChoice(): Cases | undefined {
    const { length } = this.#scene.world.events
    for (; this.#progress.decided < length; this.#progress.decided += EVENT) {
      const cases = this.#offersChoice(this.#progress.decided) && this.#choiceAt(this.#progress.decided)
      if (cases) return cases
    }
    return undefined
  }

  #offersChoice(place: number): boolean {
    const { events: all } = this.#scene.world
    return this.#isOpen[all[place + 2]!] === 1 && all[place] === events.HELD
  }

  /** What a thing may be because of what it belongs to, where it is nothing of that yet. */
  #choiceAt(place: number): Cases | undefined {
    const { terms, world } = this.#scene
    const { items, latest } = terms.rules
    const [thing, concept] = [world.things[world.events[place + 1]!]!, world.events[place + 2]!]
    for (let rule = latest[concept]!; rule > 0 && !thing.isGone; rule = items[rule + NEXT]!) {
      if (items[rule] !== EITHER) continue
      const options = terms.choices[items[rule + X]!]!
      if (options.some(option => thing.concepts.has(option))) continue
      return {
        cases: options.map(option => ({ thing: thing.number, concept: option })),
        behind: thing.concepts.get(concept)!,
      }
    }
    return undefined
  }

  /** Some worlds go on beyond what is there of them, and then it is not always sure that they can. */
  #isSure(): boolean {
    const isTangled =
      (this.#like.areSpared || this.#ground?.areSpared === true) &&
      crossLinks(this.#scene.world).some(
        ([from, property, to]) =>
          !isApart(this.#scene, property) &&
          to.origin >= 0 &&
          (from.origin >= 0 || this.#limits.isLimited(from, property)),
      )
    return !isTangled && this.#values.areEnough()
  }
}
