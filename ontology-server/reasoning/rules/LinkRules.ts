import { count } from "../worlds/work.ts"
import { type Concepts, NOTHING } from "./Concepts.ts"
import { inverseOf } from "./Properties.ts"
import type { PropertyTable } from "./PropertyTable.ts"
import { HEARD, LINK, type LinkKind, type Prototypes, SetMap, TARGET, THE_SAME } from "./Prototypes.ts"
import { NEXT, ruleKinds, X } from "./Rules.ts"

/** What the rules do with what they find about the prototype that is being thought about. */
export interface Thinking {
  readonly properties: PropertyTable
  /** Whether it belongs to the concept. */
  holds(concept: number): boolean
  /** It belongs to the concept. */
  hold(concept: number): void
  /** It has a link; those with the same number lead to the same thing. */
  link(prototype: number, property: number, target: number, theSame?: number): void
  /** The concept of an individual, which may turn up only now. */
  individual(name: string): number
  /** Something like this exists. */
  suppose(prototype: number): void
  /** Another one has to be thought about. */
  wake(prototype: number): void
}

/**
 * Says more about what links lead to than the concepts at their ends do: what the prototype and the properties demand of it, and
 * which links lead to the same thing because there is at most one. Only special prototypes need that.
 */
export class LinkRules {
  readonly #terms: Concepts
  readonly #prototypes: Prototypes
  readonly #thinking: Thinking
  /** By prototype: concepts that it turned out to belong to while another one was thought about. */
  readonly #gifts = new SetMap()
  /** By concept: whether the prototype that was marked last belongs to it. */
  #marks = new Int32Array(16)
  #lastMark = 0

  constructor(terms: Concepts, prototypes: Prototypes, thinking: Thinking) {
    this.#terms = terms
    this.#prototypes = prototypes
    this.#thinking = thinking
  }

  /** The prototype belongs to the concept, as it will find when it is thought about. */
  give(prototype: number, concept: number): void {
    this.#gifts.add(prototype, concept)
  }

  takeGifts(prototype: number): void {
    const gifts = this.#gifts.get(prototype)
    if (!gifts) return
    this.#gifts.delete(prototype)
    for (const concept of gifts) this.#thinking.hold(concept)
  }

  /** Tells whether a link has changed. */
  apply(prototype: number): boolean {
    const { applied, links, isSpecial } = this.#prototypes
    if (isSpecial[prototype] === 0) return false
    const all = links.of(prototype)
    for (let link = 0; link < all.length; link += LINK)
      if (applied[all[link + TARGET]!] === 0) {
        // There is more to see when all of these have been thought about.
        this.#thinking.wake(prototype)
        return false
      }
    this.#countLinks(prototype)
    this.#compareValues(prototype)
    const { hasLimits } = this.#thinking.properties
    const isChanged =
      (hasLimits && (this.#findWaysBack(prototype) || this.#joinLinks(prototype))) ||
      this.#narrowLinks(prototype)
    if (isChanged && hasLimits) this.#dropDoubles(prototype)
    return isChanged
  }

  /** Links that lead to the same thing may have become the same ones; soon there would be hundreds. */
  #dropDoubles(prototype: number): void {
    const { links } = this.#prototypes
    const all = links.of(prototype).slice()
    /** By number that some links share: the new one, which is the place of the first of them. */
    const numbers = new Map<number, number>()
    const known = new Set<string>()
    links.clear(prototype)
    for (let link = 0; link < all.length; link += LINK) {
      const [property, target, heard, theSame] = all.subarray(link, link + LINK) as unknown as number[]
      const key = `${property} ${target} ${theSame}`
      if (known.has(key)) continue
      known.add(key)
      const number = numbers.get(theSame!) ?? links.lengths[prototype]!
      numbers.set(theSame!, number)
      for (const item of [property!, target!, heard!, number]) links.push(prototype, item)
    }
  }

  /** Where there is more than one link there cannot be at most one, nor can all lead to the same individual. */
  #countLinks(prototype: number): void {
    const { several, links, individuals, valueCounts, spareValues } = this.#prototypes
    const all = links.of(prototype)
    for (const { property, filler, count } of several.get(prototype) ?? []) {
      const linked: number[] = []
      let areAllNamed = true
      // Each of the several values is in the largest set; other links may lead to one of them.
      let [mostValues, mostSpare] = [0, 0]
      for (let link = 0; link < all.length; link += LINK) {
        const target = all[link + TARGET]!
        if (all[link] !== property || !this.#prototypes.isIn(target, filler)) continue
        linked.push(target)
        mostValues = Math.max(mostValues, valueCounts.get(target) ?? Number.POSITIVE_INFINITY)
        mostSpare = Math.max(mostSpare, spareValues.get(target) ?? Number.POSITIVE_INFINITY)
        areAllNamed &&= individuals.has(target)
      }
      if (linked.length > 0 && (areAllNamed || mostValues < count)) this.#thinking.hold(NOTHING)
      else if (linked.length > 0 && mostSpare < count) this.#terms.doubts.add("values")
      // What is known of all that the links lead to, such as a range, holds for each of the several things.
      const general = this.#prototypes.of(filler)
      const areIn = (concept: number) =>
        this.#prototypes.isIn(general, concept) ||
        (linked.length > 0 && linked.every(target => this.#prototypes.isIn(target, concept)))
      if (this.#limitsOf(prototype, property).some(limit => areIn(limit.filler))) this.#thinking.hold(NOTHING)
    }
  }

  /** Nothing has the same value of two data properties that exclude each other. */
  #compareValues(prototype: number): void {
    const { links, values, valueCounts } = this.#prototypes
    const { properties } = this.#thinking
    const all = links.of(prototype)
    for (let link = 0; link < all.length; link += LINK) {
      const target = all[link + TARGET]!
      if (!valueCounts.has(target)) continue
      for (let other = 0; other < link; other += LINK) {
        const otherTarget = all[other + TARGET]!
        if (!valueCounts.has(otherTarget) || !properties.areDisjoint(all[link]!, all[other]!)) continue
        const [one, two] = [values.get(target), values.get(otherTarget)]
        if (one === undefined || two === undefined) this.#terms.doubts.add("values")
        else if (one === two) this.#thinking.hold(NOTHING)
      }
    }
  }

  /** What a link leads to may have at most one link of its own like the way back: then that one leads back here. */
  #findWaysBack(prototype: number): boolean {
    const links = [...this.#prototypes.links.of(prototype)]
    /** Links that turn out to lead back to the prototype itself. */
    const own = new Set<number>()
    let isChanged = false
    for (let link = 0; link < links.length; link += LINK) {
      const back = inverseOf(links[link]!)
      const target = links[link + TARGET]!
      const limits = this.#limitsOf(target, back).filter(({ filler }) => this.#thinking.holds(filler))
      if (limits.length === 0) continue
      const isSelf = (property: number) => limits.some(limit => this.#isCounted(property, target, limit))
      if ([...this.#prototypes.selves.each(target)].some(isSelf)) {
        this.#holdAll(target)
        own.add(link)
      }
      const onward = this.#prototypes.links.of(target)
      const isSame = (one: number, other: number) => onward[one + THE_SAME] === onward[other + THE_SAME]
      const places = Array.from({ length: onward.length / LINK }, (_, index) => index * LINK)
      const isOnlyOne = (place: number) =>
        limits.some(limit => this.#isCounted(onward[place]!, onward[place + TARGET]!, limit))
      for (const place of places) {
        if (!places.some(other => isSame(place, other) && isOnlyOne(other))) continue
        this.#holdAll(onward[place + TARGET]!)
        const way = inverseOf(onward[place]!)
        if (this.#hasLink(prototype, way, target, links[link + THE_SAME]!)) continue
        this.#thinking.link(prototype, way, target, links[link + THE_SAME]!)
        isChanged = true
      }
      if (this.#prototypes.exists[prototype] === 1) this.#nameOnly(prototype, back, limits[0]!.filler, target)
    }
    // Nothing is two things.
    for (const { property, filler } of own.size > 0 ? (this.#prototypes.several.get(prototype) ?? []) : []) {
      const isMeant = (link: number) =>
        links[link] === property && this.#prototypes.isIn(links[link + TARGET]!, filler)
      const meant = [...links.keys()].filter(place => place % LINK === 0 && isMeant(place))
      if (meant.length > 0 && meant.every(link => own.has(link))) this.#thinking.hold(NOTHING)
    }
    return isChanged
  }

  /** The prototype that is being thought about turns out to be the same as another one. */
  #holdAll(other: number): void {
    for (const concept of this.#prototypes.cores.of(other)) this.#thinking.hold(concept)
  }

  /** The only thing of a kind that has a link to an individual is an individual itself, and that one has the link back. */
  #nameOnly(prototype: number, back: number, filler: number, target: number): void {
    const [individual] = this.#prototypes.individuals.each(target)
    if (individual === undefined) return
    let [self] = this.#prototypes.individuals.each(prototype)
    if (self === undefined) {
      if (!this.#prototypes.mayCombine()) return
      // Prototypes have other numbers elsewhere, concepts don't.
      const owner = this.#prototypes.cores.at(individual, 1)
      const name = this.#thinking.individual(`_:${filler} ${back} of ${owner}`)
      this.#thinking.hold(name)
      self = this.#prototypes.of(name)
    }
    const linked = this.#terms.some(back, this.#prototypes.cores.at(self, 1))
    if (this.#prototypes.concepts.includes(individual, linked)) return
    this.give(individual, linked)
    this.#thinking.wake(individual)
  }

  /** Links of which there is at most one lead to the same thing. */
  #joinLinks(prototype: number): boolean {
    const links = this.#prototypes.links.of(prototype)
    const selves = this.#prototypes.selves.each(prototype)
    const limits = new Set(this.#prototypes.limits.get(prototype))
    for (let link = 0; link < links.length; link += LINK)
      for (const limit of this.#thinking.properties.limits[links[link]!]!) limits.add(limit)
    let isChanged = false
    for (const limit of limits) {
      const isSelf =
        this.#thinking.holds(limit.filler) &&
        [...selves].some(property => this.#thinking.properties.isBelow(property, limit.property))
      let first: number | undefined
      for (let link = 0; link < links.length; link += LINK) {
        if (!this.#isCounted(links[link]!, links[link + TARGET]!, limit)) continue
        if (isSelf) this.#holdAll(links[link + TARGET]!)
        const other = links[link + THE_SAME]!
        first ??= other
        if (other === first) continue
        for (let place = 0; place < links.length; place += LINK)
          if (links[place + THE_SAME] === other) links[place + THE_SAME] = first
        isChanged = true
      }
    }
    return isChanged
  }

  /** Has each link lead to a prototype that belongs to all that its target must belong to. */
  #narrowLinks(prototype: number): boolean {
    const { links, after, linked, exists } = this.#prototypes
    const all = links.of(prototype)
    const demands = after.of(prototype)
    let isChanged = false
    for (let first = 0; first < all.length; first += LINK) {
      // Links to the same thing are looked at together, when the first of them comes.
      if (all[first + THE_SAME] !== first) continue
      const same = [first]
      const { hasLimits } = this.#thinking.properties
      if (hasLimits)
        for (let link = 0; link < all.length; link += LINK)
          if (link !== first && all[link + THE_SAME] === first) same.push(link)
      const missing = this.#missingOf(all, same, demands)
      if (!hasLimits && missing.length === 0) continue
      const targets = new Set(same.map(link => all[link + TARGET]!))
      if (targets.size === 1 && missing.length === 0) continue
      const target = this.#bothOf(targets, missing)
      if (target === undefined || (targets.size === 1 && targets.has(target))) continue
      for (const link of same) {
        all[link + TARGET] = target
        all[link + HEARD] = 0
      }
      linked.push(target, prototype)
      if (exists[prototype] === 1) this.#thinking.suppose(target)
      isChanged = true
    }
    return isChanged
  }

  /** What is like all of these and belongs to some more concepts. */
  #bothOf(prototypes: ReadonlySet<number>, more: readonly number[]): number | undefined {
    const { individuals, cores, concepts } = this.#prototypes
    const core = [...prototypes].flatMap(prototype => [...cores.of(prototype)]).concat(more)
    const [individual] = [...prototypes].flatMap(prototype => [...individuals.each(prototype)])
    if (individual === undefined) return this.#prototypes.withCore(core)
    // It belongs to all that the individual does: without saying so again, many turn out to be one.
    const isNew = (concept: number) => !concepts.includes(individual, concept)
    return this.#prototypes.withCore([...cores.of(individual), ...core.filter(isNew)])
  }

  /** What a thing must belong to that some links lead to, and does not yet. */
  #missingOf(links: Int32Array, same: readonly number[], demands: Int32Array): readonly number[] {
    const { properties } = this.#thinking
    const target = links[same[0]! + TARGET]!
    const missing: number[] = []
    this.#mark(target)
    for (const [index, link] of same.entries()) {
      const property = links[link]!
      if (same.slice(0, index).some(other => properties.areDisjoint(property, links[other]!)))
        this.#thinking.hold(NOTHING)
      for (const concept of properties.ends[property]!)
        if (!this.#isMarked(concept) && !this.#has(target, concept)) missing.push(concept)
      for (let place = 0; place < demands.length; place += 2)
        if (
          !this.#isMarked(demands[place + 1]!) &&
          properties.isBelow(property, demands[place]!) &&
          !this.#has(target, demands[place + 1]!)
        )
          missing.push(demands[place + 1]!)
    }
    return missing
  }

  /** Notes what a prototype belongs to: an individual with many relations is asked for it thousands of times. */
  #mark(prototype: number): void {
    if (this.#marks.length < this.#terms.size) this.#marks = new Int32Array(this.#terms.size * 2)
    this.#lastMark++
    const { items, starts, lengths } = this.#prototypes.concepts
    const start = starts[prototype]!
    const end = start + lengths[prototype]!
    count(end - start)
    for (let place = start; place < end; place++) this.#marks[items[place]!] = this.#lastMark
  }

  #isMarked(concept: number): boolean {
    return this.#marks[concept] === this.#lastMark
  }

  /** Whether the prototype belongs to the concept, or to all that follows from it, which says as much to whatever links to it. */
  #has(prototype: number, concept: number): boolean {
    const { concepts, exists } = this.#prototypes
    if (concepts.includes(prototype, concept)) return true
    const { items, latest } = this.#terms.rules
    let rule = latest[concept] ?? 0
    // An individual has to belong to the concept itself, since somebody may ask for its members.
    if (rule === 0 || exists[prototype] === 1) return false
    while (rule > 0 && items[rule] === ruleKinds.SUBCLASS && concepts.includes(prototype, items[rule + X]!))
      rule = items[rule + NEXT]!
    return rule === 0
  }

  /** What speaks of such links among those of which the prototype has at most one. */
  #limitsOf(prototype: number, property: number): readonly LinkKind[] {
    const { limits } = this.#thinking.properties
    const own = this.#prototypes.limits.get(prototype)
    return own
      ? [
          ...limits[property]!,
          ...own.filter(limit => this.#thinking.properties.isBelow(property, limit.property)),
        ]
      : limits[property]!
  }

  #isCounted(property: number, target: number, limit: LinkKind): boolean {
    return (
      this.#thinking.properties.isBelow(property, limit.property) &&
      this.#prototypes.isIn(target, limit.filler)
    )
  }

  /**
   * Prototypes that would tell something new about an individual if they had members. Whether that has consequences for them only
   * shows when one of them is supposed to exist.
   */
  doubtful(): ReadonlySet<number> {
    const { size, concepts, exists, individuals, isSpecial, linked } = this.#prototypes
    const found = new Set<number>()
    for (const [prototype, own] of individuals)
      if (exists[prototype] === 0)
        for (const individual of own)
          if (!concepts.of(prototype).every(concept => concepts.includes(individual, concept)))
            found.add(prototype)
    for (let prototype = 0; prototype < size; prototype++)
      if (exists[prototype] === 0 && isSpecial[prototype] === 1 && this.#isOnlyLink(prototype))
        found.add(prototype)
    for (const prototype of found) for (const other of linked.of(prototype)) found.add(other)
    return found
  }

  /** Whether it has a link to an individual that has at most one such. */
  #isOnlyLink(prototype: number): boolean {
    const { links, individuals } = this.#prototypes
    const all = links.of(prototype)
    for (let link = 0; link < all.length; link += LINK) {
      const target = all[link + TARGET]!
      if (individuals.has(target) && this.#limitsOf(target, inverseOf(all[link]!)).length > 0) return true
    }
    return false
  }

  #hasLink(prototype: number, property: number, target: number, theSame: number): boolean {
    const links = this.#prototypes.links.of(prototype)
    for (let link = 0; link < links.length; link += LINK)
      if (links[link] === property && links[link + TARGET] === target && links[link + THE_SAME] === theSame)
        return true
    return false
  }
}
