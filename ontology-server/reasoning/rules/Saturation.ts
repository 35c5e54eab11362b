import type { Literal } from "../../owl/axioms.ts"
import { isEnough } from "../worlds/enough.ts"
import { count } from "../worlds/work.ts"
import { type Concepts, NOTHING, THING, VALUE } from "./Concepts.ts"
import { countLinks } from "./countLinks.ts"
import { grown, grownBytes } from "./GrowingLists.ts"
import { LinkRules, type Thinking } from "./LinkRules.ts"
import { mayContradict } from "./mayContradict.ts"
import { inverseOf } from "./Properties.ts"
import { PropertyTable } from "./PropertyTable.ts"
import { HEARD, LINK, Prototypes, SetMap, TARGET } from "./Prototypes.ts"
import { NEXT, NEXT_OTHER, ruleKinds, X, Y } from "./Rules.ts"
import { sameByKey } from "./sameByKey.ts"
import { supposeMore } from "./supposeMore.ts"
import { ValueRules } from "./ValueRules.ts"

const { SUBCLASS, TOGETHER, SOME, BEFORE, AFTER, AT_MOST_ONE, INDIVIDUAL, SELF, SEVERAL } = ruleKinds

/** Stands for every property. */
const ANY = -1

interface Source {
  readonly prototype: number
  heard: number
}

/** Applies the rules of an ontology to prototypes until nothing new follows. */
export class Saturation implements Thinking {
  /** False as soon as something that exists belongs to nothing. */
  isConsistent = true
  readonly prototypes: Prototypes
  properties: PropertyTable
  /** What links meant when all prototypes were last thought about; queries may have brought in more since. */
  #linksThen: PropertyTable
  readonly #terms: Concepts
  readonly #linkRules: LinkRules
  readonly #valueRules: ValueRules

  /** Prototypes that have to be thought about once more. New ones come first, so that what links to them hears all at once. */
  readonly #waiting: number[] = []
  #isWaiting = new Uint8Array(16)
  /** Of a prototype that is an individual, or the other way round: whatever holds for the source holds for it. */
  readonly #sources = new Map<number, Source[]>()
  readonly #followers = new SetMap()

  /** The concepts of the prototype that is being thought about, and by concept whether it is among them. */
  #now: Int32Array
  #count = 0
  #marks: Int32Array
  #mark = 0

  /** Whether its links, or how many it may have, have changed. */
  #isRelinked = false

  /** The first rule that came after the last run, and by prototype whether it has to hear of that one or a later one. */
  #since = 0
  #isBehind = new Uint8Array(16)
  /** Properties that nothing had links of before it: older rules about what they lead to have not been applied. */
  readonly #newlyLinked = new Set<number>()
  /** Prototypes that have come to belong to more since then. */
  readonly #changed = new Set<number>()
  /** What there was when the last run began, and how many concepts when the one before it did. */
  #last: { readonly concepts: number; readonly linked: number; readonly selves: number }
  #oldConcepts: number

  /** `expected` is a guess at how many prototypes will come. */
  constructor(terms: Concepts, expected = terms.size) {
    this.#terms = terms
    this.properties = new PropertyTable(terms)
    this.#linksThen = this.properties
    this.prototypes = new Prototypes(terms, expected)
    this.#linkRules = new LinkRules(terms, this.prototypes, this)
    this.#valueRules = new ValueRules(terms)
    this.#now = new Int32Array(terms.size)
    this.#marks = new Int32Array(terms.size)
    this.#last = { concepts: terms.size, linked: terms.ofLinked.length, selves: terms.ofSelf.length }
    this.#oldConcepts = terms.size
  }

  /** Says that the individuals exist, and something at all. */
  supposeIndividuals(): void {
    this.suppose(this.prototypes.of(THING))
    for (const individual of this.#terms.existing) this.suppose(this.prototypes.of(individual))
  }

  suppose(prototype: number): void {
    const { exists, concepts, individuals, links, applied, isSpecial } = this.prototypes
    const found = [prototype]
    for (let each = found.pop(); each !== undefined; each = found.pop()) {
      if (exists[each] === 1) continue
      exists[each] = 1
      // Of what exists more may be said to what it links to.
      if (applied[each]! > 0 && isSpecial[each] === 1) this.wake(each)
      if (concepts.includes(each, NOTHING)) this.isConsistent = false
      for (const individual of individuals.each(each)) {
        this.#follow(individual, each)
        found.push(individual)
      }
      const all = links.of(each)
      for (let link = 0; link < all.length; link += LINK) found.push(all[link + TARGET]!)
    }
  }

  /** Thinks until nothing new follows. */
  run(): void {
    const { fresh } = this.prototypes
    let next = 0
    do {
      while (this.#canGoOn && (fresh.length > 0 || next < this.#waiting.length))
        this.#think(fresh.pop() ?? this.#waiting[next++]!)
    } while (this.#canGoOn && (this.#applyKeys() || this.#applyCounts()))
    this.#waiting.length = 0
  }

  /** Who takes sides imagines a world, which is of no use once something is missing in it. */
  get #canGoOn(): boolean {
    const terms = this.#terms
    if (terms.side && isEnough()) terms.isCut = true
    return this.isConsistent && !(terms.side && terms.isCut)
  }

  /** Tells whether that has made individuals the same. */
  #applyKeys(): boolean {
    const { length } = this.#waiting
    for (const [one, other] of sameByKey(this.#terms, this.prototypes, this.properties)) {
      this.#follow(one, other)
      this.#follow(other, one)
    }
    return this.#waiting.length > length
  }

  /** Tells whether something has turned out to have too many links, or enough of them. */
  #applyCounts(): boolean {
    const found = countLinks(this.#terms, this.prototypes, this.properties)
    for (const [prototype, concept] of found) {
      this.#linkRules.give(prototype, concept)
      this.wake(prototype)
    }
    return found.length > 0
  }

  /** Takes in an edit's meaning for links. False when it changes too much to go on from there. */
  keepsLinks(): boolean {
    const links = new PropertyTable(this.#terms)
    if (!this.#linksThen.isLike(links)) return false
    this.#linksThen = links
    return true
  }

  /** Goes on from where the last run ended, with the rules from this one on. */
  resume(since: number): void {
    const { ofLinked, ofSelf, size, rules } = this.#terms
    const { concepts, selves, links, after } = this.prototypes
    const hasNewRule = (concept: number) => (rules.latest[concept] ?? 0) >= since
    const describedAnew = ofLinked
      .filter(({ concept }, index) => index >= this.#last.linked || hasNewRule(concept))
      .flatMap(({ property }) => [property, inverseOf(property)])
    const saysMore = (property: number) =>
      describedAnew.some(other => this.properties.isBelow(property, other))
    const isBehind = (prototype: number) => {
      const all = links.of(prototype)
      for (let link = 0; link < all.length; link += LINK) if (saysMore(all[link]!)) return true
      const own = [...selves.each(prototype)]
      return own.length > 0 && (ofSelf.length > this.#last.selves || own.some(saysMore))
    }
    /** What it links to need not belong to a concept of which it has all that follows, see `LinkRules`. */
    const demandsMore = (prototype: number) => {
      const demands = after.of(prototype)
      for (let place = 1; place < demands.length; place += 2) if (hasNewRule(demands[place]!)) return true
      return false
    }
    this.#since = since
    this.#oldConcepts = this.#last.concepts
    this.#changed.clear()
    const { isLinked } = this.properties
    this.properties = new PropertyTable(this.#terms)
    this.#newlyLinked.clear()
    for (const [property, isNow] of this.properties.isLinked.entries())
      if (isNow && !isLinked[property]) this.#newlyLinked.add(property)

    const isTouched = this.#touchedSince(since)
    const hasNewSets = [...this.#terms.sets.keys()].some(hasNewRule)
    const mayBeBehind = describedAnew.length > 0 || ofSelf.length > this.#last.selves
    for (let prototype = 0; prototype < this.prototypes.size; prototype++) {
      const end = concepts.starts[prototype]! + concepts.lengths[prototype]!
      let place = concepts.starts[prototype]!
      while (place < end && isTouched[concepts.items[place]!] === 0) place++
      const isValue = hasNewSets && concepts.items[concepts.starts[prototype]!] === VALUE
      if (place === end && !isValue && !demandsMore(prototype) && !(mayBeBehind && isBehind(prototype)))
        continue
      this.wake(prototype)
      this.#isBehind[prototype] = 1
    }
    this.#last = { concepts: size, linked: ofLinked.length, selves: ofSelf.length }
    this.run()
  }

  /** By concept: whether what belongs to it already has to hear of rules from this one on. */
  #touchedSince(since: number): Uint8Array {
    const { items, latest } = this.#terms.rules
    const isTouched = new Uint8Array(this.#terms.size)
    for (let concept = 0; concept < latest.length; concept++)
      for (let rule = latest[concept]!; rule >= since && isTouched[concept] === 0; rule = items[rule + NEXT]!)
        // What comes to belong to a new concept, too, will hear of both.
        if (items[rule] !== TOGETHER || items[rule + X]! < this.#oldConcepts) isTouched[concept] = 1
    if (this.#newlyLinked.size > 0)
      for (let concept = 0; concept < latest.length; concept++)
        if (isTouched[concept] === 0 && !this.#missedBy(concept).next().done) isTouched[concept] = 1
    return isTouched
  }

  /** Rules for a concept from before the last run that did not matter then, because nothing had such links. */
  *#missedBy(concept: number): Generator<number> {
    const { items, latest } = this.#terms.rules
    for (let rule = latest[concept] ?? 0; rule > 0; rule = items[rule + NEXT]!)
      if (rule < this.#since && items[rule] === AFTER && this.#newlyLinked.has(items[rule + X]!)) yield rule
  }

  /** By prototype: 1 for those that belong to the concept. */
  holders(concept: number): Uint8Array {
    const { size, concepts } = this.prototypes
    const holders = new Uint8Array(size)
    const note = (prototype: number) => {
      if (concepts.includes(prototype, concept)) holders[prototype] = 1
    }
    // Only those that have changed can belong to something new.
    if (concept >= this.#oldConcepts) for (const prototype of this.#changed) note(prototype)
    else for (let prototype = 0; prototype < size; prototype++) note(prototype)
    return holders
  }

  /** Gives the data values to which something like the concept's members has links of a property. */
  valuesOf(concept: number): (property: number) => readonly Literal[] {
    const { links, concepts } = this.prototypes
    const { values } = this.#terms
    const all = links.of(this.prototypes.of(concept)).slice()
    return property => {
      const found = new Set<number>()
      for (let link = 0; link < all.length; link += LINK)
        if (this.properties.isBelow(all[link]!, property))
          for (const held of concepts.of(all[link + TARGET]!)) if (values.has(held)) found.add(held)
      return [...found].map(value => values.get(value)).filter(value => value !== undefined)
    }
  }

  /** Those of some classes whose members may not be allowed to belong to another concept. */
  mayClash(classes: readonly number[], other: number): readonly number[] {
    const { concepts, links, after, limits, selves, individuals } = this.prototypes
    const { items, latest } = this.#terms.rules
    const prototype = this.prototypes.of(other)
    const held = new Set(concepts.of(prototype))
    const isEasy =
      after.lengths[prototype] === 0 &&
      !limits.has(prototype) &&
      !selves.has(prototype) &&
      !individuals.has(prototype) &&
      (links.lengths[prototype] === 0 || !this.properties.hasLimits)
    const may = mayContradict(this.#terms, this.properties, [...classes, other])
    const partners = new Set<number>()
    for (const concept of held)
      for (let rule = latest[concept] ?? 0; rule > 0; rule = items[rule + NEXT]!)
        if (items[rule] === TOGETHER && may[items[rule + Y]!] === 1) partners.add(items[rule + X]!)
    return classes.filter(concept => {
      const each = this.prototypes.of(concept)
      if (!isEasy || individuals.has(each) || (links.lengths[prototype]! > 0 && after.lengths[each]! > 0))
        return true
      return partners.size > 0 && concepts.of(each).some(own => partners.has(own))
    })
  }

  /** Tells of individuals whether they cannot belong to another concept; undefined where that takes more thought. */
  excludes(other: number): (individual: number) => boolean | undefined {
    const may = mayContradict(this.#terms, this.properties, [...this.#terms.existing, other])
    const { prototypes, properties } = this
    const { countedConcepts: counted } = this.#terms
    const known = { terms: this.#terms, properties, prototypes, followers: this.#followers, may, counted }
    const held = prototypes.concepts.of(prototypes.of(other)).slice()
    return individual => supposeMore(known, prototypes.of(individual), held)
  }

  /** See `LinkRules.doubtful`. */
  doubtful(): ReadonlySet<number> {
    return this.#linkRules.doubtful()
  }

  #think(prototype: number): void {
    const { concepts, before, linked } = this.prototypes
    this.#isWaiting[prototype] = 0
    this.#begin(concepts.of(prototype))
    const known = this.#count
    const beforeThen = before.lengths[prototype]!
    let next = this.prototypes.applied[prototype]!
    this.#isRelinked = false
    if (this.#isBehind[prototype] === 1) this.#catchUp(prototype, next)
    this.#linkRules.takeGifts(prototype)
    let isChanged = false
    do {
      while (next < this.#count) this.#apply(prototype, this.#now[next++]!)
      this.#listen(prototype)
      this.#reflect(prototype)
      if (next === this.#count && this.holds(VALUE)) this.#settle(prototype)
      isChanged = next === this.#count && this.#linkRules.apply(prototype)
      if (isChanged) this.#isRelinked = true
    } while (next < this.#count || isChanged)
    count(this.#count + this.prototypes.links.lengths[prototype]!)
    this.prototypes.applied[prototype] = next
    concepts.append(prototype, this.#now, known, this.#count)

    if (this.#count > known) {
      if (this.#since > 0) this.#changed.add(prototype)
      for (const follower of this.#followers.each(prototype)) this.wake(follower)
    }
    const isHeard =
      before.lengths[prototype]! > beforeThen ||
      (this.prototypes.isSpecial[prototype] === 1 && this.#isRelinked)
    if (isHeard) for (const other of linked.of(prototype)) this.wake(other)
  }

  /** Says to which sets of values a data value belongs. */
  #settle(prototype: number): void {
    const { concepts, count, spare } = this.#valueRules.follow(this.#now.subarray(0, this.#count))
    this.#reachConcepts()
    for (const concept of concepts) {
      this.hold(concept)
      if (count === 1 && this.#terms.values.has(concept)) this.prototypes.values.set(prototype, concept)
    }
    if (Number.isFinite(count)) this.prototypes.valueCounts.set(prototype, count)
    this.prototypes.spareValues.set(prototype, spare)
  }

  #begin(concepts: Int32Array): void {
    this.#reachConcepts()
    this.#mark++
    this.#count = 0
    for (let index = 0; index < concepts.length; index++) this.hold(concepts[index]!)
  }

  #reachConcepts(): void {
    const { size } = this.#terms
    if (size <= this.#marks.length) return
    this.#now = grown(this.#now, size * 2)
    this.#marks = grown(this.#marks, size * 2)
  }

  individual(name: string): number {
    const concept = this.#terms.individual(name, false)
    this.#reachConcepts()
    return concept
  }

  /** Applies rules that came after those which have been applied. */
  #catchUp(prototype: number, applied: number): void {
    const { links, selves } = this.prototypes
    this.#isBehind[prototype] = 0
    const { items } = this.#terms.rules
    for (let place = 0; place < applied; place++) {
      const concept = this.#now[place]!
      this.#apply(prototype, concept, this.#since)
      if (this.#newlyLinked.size > 0)
        for (const rule of this.#missedBy(concept))
          this.#demand(prototype, items[rule + X]!, items[rule + Y]!)
    }
    const all = links.of(prototype)
    for (let link = 0; link < all.length; link += LINK) {
      for (const concept of this.properties.starts[all[link]!]!) this.hold(concept)
      if (this.properties.isSpecial[all[link]!]) this.prototypes.isSpecial[prototype] = 1
    }
    for (const property of selves.each(prototype)) this.#linkToItself(prototype, property)
  }

  wake(prototype: number): void {
    if (prototype >= this.#isWaiting.length) {
      this.#isWaiting = grownBytes(this.#isWaiting, this.prototypes.size * 2)
      this.#isBehind = grownBytes(this.#isBehind, this.prototypes.size * 2)
    }
    if (this.#isWaiting[prototype] === 1) return
    this.#isWaiting[prototype] = 1
    this.#waiting.push(prototype)
  }

  holds(concept: number): boolean {
    return this.#marks[concept] === this.#mark
  }

  hold(concept: number): void {
    if (this.#marks[concept] === this.#mark) return
    this.#marks[concept] = this.#mark
    this.#now[this.#count++] = concept
  }

  /** Applies the rules for a concept that holds, or only those from a certain one on. */
  #apply(prototype: number, concept: number, since = 1): void {
    const { before, limits, several } = this.prototypes
    if (concept === NOTHING && since === 1) this.#cannotExist(prototype)
    const { items, latest, pairs } = this.#terms.rules
    // "Disease" may stand in thousands of definitions: then it is quicker to look up what it makes with what holds so far.
    const isCrowded = since === 1 && pairs[concept]! > this.#count
    for (let place = 0; isCrowded && place < this.#count; place++) {
      const both = this.#terms.bothOf(concept, this.#now[place]!)
      if (both >= 0) this.hold(both)
    }
    const next = isCrowded ? NEXT_OTHER : NEXT
    for (let rule = latest[concept] ?? 0; rule >= since; rule = items[rule + next]!) {
      const x = items[rule + X]!
      const y = items[rule + Y]!
      switch (items[rule]) {
        case SUBCLASS:
          this.hold(x)
          break
        case TOGETHER:
          if (this.#marks[x] === this.#mark) this.hold(y)
          break
        case SOME:
          this.link(prototype, x, this.prototypes.of(y, this.properties.isData[x] ? VALUE : THING))
          break
        case BEFORE:
          before.push(prototype, x)
          before.push(prototype, y)
          break
        case AFTER:
          if (this.properties.isLinked[x]) this.#demand(prototype, x, y)
          break
        case SEVERAL:
          several.set(prototype, [
            ...(several.get(prototype) ?? []),
            { property: x, filler: y, count: this.#terms.counts.get(concept) ?? 2 },
          ])
          this.prototypes.isSpecial[prototype] = 1
          break
        case AT_MOST_ONE:
          limits.set(prototype, [...(limits.get(prototype) ?? []), { property: x, filler: y }])
          this.prototypes.isSpecial[prototype] = 1
          this.#isRelinked = true
          break
        case INDIVIDUAL:
          this.#identify(prototype, this.prototypes.of(concept))
          break
        case SELF:
          this.#linkToItself(prototype, x)
          this.#linkToItself(prototype, inverseOf(x))
          break
      }
    }
  }

  /** Whatever such a link of the prototype leads to belongs to the concept. */
  #demand(prototype: number, property: number, concept: number): void {
    this.prototypes.after.push(prototype, property)
    this.prototypes.after.push(prototype, concept)
    this.prototypes.isSpecial[prototype] = 1
  }

  /** Neither can anything that has a link to it. */
  #cannotExist(prototype: number): void {
    if (this.prototypes.exists[prototype] === 1) this.isConsistent = false
    this.prototypes.before.push(prototype, ANY)
    this.prototypes.before.push(prototype, NOTHING)
  }

  link(prototype: number, property: number, target: number, theSame?: number): void {
    const { links, linked } = this.prototypes
    for (const concept of this.properties.starts[property]!) this.hold(concept)
    const number = theSame ?? links.lengths[prototype]!
    links.push(prototype, property)
    links.push(prototype, target)
    links.push(prototype, 0)
    links.push(prototype, number)
    linked.push(target, prototype)
    if (this.properties.isSpecial[property]) this.prototypes.isSpecial[prototype] = 1
    this.#isRelinked = true
    if (this.prototypes.exists[prototype] === 1) this.suppose(target)
  }

  /** Takes in what the prototypes that this one links to say about it, and what holds for the individual that it is. */
  #listen(prototype: number): void {
    const { links, before, concepts } = this.prototypes
    const { items } = links
    const start = links.starts[prototype]!
    const end = start + links.lengths[prototype]!
    for (let link = start; link < end; link += LINK) {
      const target = items[link + TARGET]!
      const heard = items[link + HEARD]!
      const length = before.lengths[target]!
      if (heard === length) continue
      const first = before.starts[target]!
      for (let place = first + heard; place < first + length; place += 2) {
        const property = before.items[place]!
        if (property === ANY || this.properties.isBelow(items[link]!, property))
          this.hold(before.items[place + 1]!)
      }
      items[link + HEARD] = length
    }
    for (const source of this.#sources.get(prototype) ?? []) {
      const length = concepts.lengths[source.prototype]!
      for (; source.heard < length; source.heard++) this.hold(concepts.at(source.prototype, source.heard))
    }
  }

  /** The prototype turns out to be an individual. */
  #identify(prototype: number, individual: number): void {
    const { individuals, linked, isSpecial } = this.prototypes
    individuals.add(prototype, individual)
    for (const other of linked.of(prototype)) if (isSpecial[other] === 1) this.wake(other)
    this.#follow(prototype, individual)
    if (this.prototypes.exists[prototype] === 0) return
    this.#follow(individual, prototype)
    this.suppose(individual)
  }

  #follow(prototype: number, source: number): void {
    if (prototype === source || this.#followers.get(source)?.has(prototype)) return
    this.#followers.add(source, prototype)
    const sources = this.#sources.get(prototype) ?? []
    sources.push({ prototype: source, heard: 0 })
    this.#sources.set(prototype, sources)
    this.wake(prototype)
  }

  #linkToItself(prototype: number, property: number): void {
    const { selves } = this.prototypes
    selves.add(prototype, property)
    if (this.properties.limits[property]!.length > 0) this.prototypes.isSpecial[prototype] = 1
    this.#isRelinked = true
    for (const other of selves.each(prototype))
      if (this.properties.areDisjoint(property, other)) this.hold(NOTHING)
    for (const concept of this.properties.starts[property]!) this.hold(concept)
    for (const self of this.#terms.ofSelf)
      if (this.properties.isBelow(property, self.property)) this.hold(self.concept)
  }

  /** What a link says about either end holds for a prototype that links to itself. */
  #reflect(prototype: number): void {
    const selves = this.prototypes.selves.get(prototype)
    if (!selves) return
    for (const lists of [this.prototypes.before, this.prototypes.after]) {
      const pairs = lists.of(prototype)
      for (let place = 0; place < pairs.length; place += 2)
        for (const property of selves)
          if (pairs[place] !== ANY && this.properties.isBelow(property, pairs[place]!))
            this.hold(pairs[place + 1]!)
    }
  }
}
