import { type Concepts, NOTHING, THING, VALUE } from "./Concepts.ts"
import { GrowingLists, grown } from "./GrowingLists.ts"
import { inverseOf } from "./Properties.ts"
import { PropertyTable } from "./PropertyTable.ts"
import { NEXT, ruleKinds, X, Y } from "./Rules.ts"

const { SUBCLASS, TOGETHER, SOME, BEFORE, AFTER, AT_MOST_ONE, INDIVIDUAL, SELF, ONE_VALUE } = ruleKinds

/** Stands for every property. */
const ANY = -1

// A link: its property, the prototype that it leads to, how much of that one's `before` has been taken in, and a number
// that it shares with the links that lead to the same thing.
const TARGET = 1
const HEARD = 2
const THE_SAME = 3
const LINK = 4

interface Source {
  readonly prototype: number
  heard: number
}

/**
 * Works out what holds for prototypes: things of which nothing is known but that they belong to certain concepts. What holds
 * for the prototype of a class holds for all its members, so the concepts of a prototype are what its class lies below.
 */
export class Saturation {
  /** False as soon as something that exists belongs to nothing. */
  isConsistent = true
  /** By prototype: the concepts that it belongs to. */
  readonly concepts: GrowingLists
  readonly #terms: Concepts
  #properties: PropertyTable
  /** By prototype: the concepts that make it. */
  readonly #cores: GrowingLists
  #byConcept: Int32Array
  readonly #byCore = new Map<string, number>()
  #size = 0

  /** By prototype: how many of its concepts have had their rules applied; none as long as it is new. */
  #applied = new Int32Array(16)
  readonly #links: GrowingLists
  /** By prototype: pairs of a property and a concept that everything belongs to that has such a link to the prototype. */
  readonly #before: GrowingLists
  /** By prototype: pairs of a property and a concept that everything belongs to that such a link of the prototype leads to. */
  readonly #after: GrowingLists
  /** By prototype: what must hear when `#before` grows. */
  readonly #linked: GrowingLists
  /** Prototypes that have to be thought about: new ones first, so that what links to them hears all at once. */
  readonly #fresh: number[] = []
  readonly #waiting: number[] = []
  #isWaiting = new Uint8Array(16)
  /** Prototypes of which there is something in every world that the axioms allow. */
  #exists = new Uint8Array(16)
  /** Prototypes whose links need more thought, see `#refine`. */
  #isSpecial = new Uint8Array(16)

  /** Prototypes that are one of the individuals, which says that both belong to the same. */
  readonly #individuals = new Map<number, Set<number>>()
  readonly #sources = new Map<number, Source[]>()
  readonly #followers = new Map<number, Set<number>>()
  /** Properties that prototypes have to themselves, and of which they have at most one link. */
  readonly #selves = new Map<number, Set<number>>()
  /** Prototypes that are a data value. */
  readonly #values = new Map<number, number>()
  readonly #limits = new Map<number, Set<number>>()
  /** Links that were found for a prototype while another one was thought about, and all that there ever were. */
  readonly #gifts = new Map<number, (readonly [property: number, target: number])[]>()
  readonly #given = new Set<string>()

  /** The concepts of the prototype that is being thought about, and by concept whether it is among them. */
  #now: Int32Array
  #count = 0
  #marks: Int32Array
  #mark = 0

  /** The first rule that came after the last run, and the prototypes that it or a later one may say something about. */
  #since = 0
  #isBehind = new Uint8Array(16)
  /** How many concepts there were when the last run began, and when the one before it did. */
  #conceptCount: number
  #knownConcepts: number
  /** Prototypes that have come to belong to more since then. */
  readonly #changed = new Set<number>()
  #linkedCount: number
  #selfCount: number

  /** `expected` is a guess at how many prototypes will come. */
  constructor(terms: Concepts, expected = terms.size) {
    this.#terms = terms
    this.#properties = new PropertyTable(terms)
    this.#knownConcepts = terms.size
    this.#conceptCount = terms.size
    this.#linkedCount = terms.ofLinked.length
    this.#selfCount = terms.ofSelf.length
    this.concepts = new GrowingLists(expected, 4)
    this.#cores = new GrowingLists(expected, 1)
    this.#links = new GrowingLists(expected, 4)
    this.#before = new GrowingLists(expected, 3)
    this.#after = new GrowingLists(16, 1)
    this.#linked = new GrowingLists(expected, 2)
    this.#byConcept = new Int32Array(terms.size).fill(-1)
    this.#now = new Int32Array(terms.size)
    this.#marks = new Int32Array(terms.size)
  }

  /** The prototype of a class. */
  prototype(concept: number, top = THING): number {
    const known = this.#byConcept[concept]!
    if (known >= 0) return known
    const made = this.#make([top, concept])
    this.#byConcept[concept] = made
    return made
  }

  /** Says that the individuals exist, and something at all. */
  supposeIndividuals(): void {
    this.suppose(this.prototype(THING))
    for (const individual of this.#terms.individuals) this.suppose(this.prototype(individual))
  }

  /** Says that something like this prototype exists. */
  suppose(prototype: number): void {
    const found = [prototype]
    for (let each = found.pop(); each !== undefined; each = found.pop()) {
      if (this.#exists[each] === 1) continue
      this.#exists[each] = 1
      if (this.concepts.includes(each, NOTHING)) this.isConsistent = false
      for (const individual of this.#individuals.get(each) ?? [])
        if (individual !== each) this.#follow(individual, each)
      const links = this.#links.of(each)
      for (let link = 0; link < links.length; link += LINK) found.push(links[link + TARGET]!)
    }
  }

  /** Whether everything like the prototype belongs to the concept. */
  isIn(prototype: number, concept: number): boolean {
    return this.concepts.includes(prototype, concept) || this.concepts.includes(prototype, NOTHING)
  }

  /**
   * Prototypes that would tell something new about an individual if they had members. Whether that has consequences for them
   * only shows when one of them is supposed to exist.
   */
  doubtful(): ReadonlySet<number> {
    const found = new Set<number>()
    for (const [prototype, individuals] of this.#individuals) {
      if (this.#exists[prototype] === 1) continue
      const held = this.concepts.of(prototype)
      for (const individual of individuals)
        if (!held.every(concept => this.concepts.includes(individual, concept))) found.add(prototype)
    }
    for (let prototype = 0; prototype < this.#size; prototype++)
      if (this.#exists[prototype] === 0 && this.#isSpecial[prototype] === 1 && this.#isOnlyLink(prototype))
        found.add(prototype)
    for (const prototype of found) for (const other of this.#linked.of(prototype)) found.add(other)
    return found
  }

  /** Whether it has a link to an individual that has at most one such. */
  #isOnlyLink(prototype: number): boolean {
    const links = this.#links.of(prototype)
    for (let link = 0; link < links.length; link += LINK) {
      const target = links[link + TARGET]!
      if (this.#individuals.has(target) && this.#limitsOf(target, inverseOf(links[link]!)).length > 0)
        return true
    }
    return false
  }

  #prototypeOf(core: readonly number[]): number {
    const ordered = [...new Set(core)].sort((one, other) => one - other)
    if (ordered.length <= 2) return this.prototype(ordered[1] ?? ordered[0]!, ordered[0])
    const key = ordered.join()
    let prototype = this.#byCore.get(key)
    if (prototype === undefined) {
      prototype = this.#make(ordered)
      this.#byCore.set(key, prototype)
    }
    return prototype
  }

  #make(core: readonly number[]): number {
    const made = this.#size++
    for (const lists of [this.concepts, this.#cores, this.#links, this.#before, this.#after, this.#linked])
      lists.reach(this.#size)
    if (made >= this.#applied.length) {
      this.#applied = grown(this.#applied, made * 2)
      this.#isWaiting = grownBytes(this.#isWaiting, made * 2)
      this.#exists = grownBytes(this.#exists, made * 2)
      this.#isSpecial = grownBytes(this.#isSpecial, made * 2)
      this.#isBehind = grownBytes(this.#isBehind, made * 2)
    }
    for (const concept of new Set(core)) {
      this.#cores.push(made, concept)
      this.concepts.push(made, concept)
    }
    this.#fresh.push(made)
    this.#isWaiting[made] = 1
    return made
  }

  /** Thinks until nothing new follows. */
  run(): void {
    let next = 0
    while (this.isConsistent) {
      const prototype = this.#fresh.pop() ?? this.#waiting[next++]
      if (prototype === undefined) break
      this.#isWaiting[prototype] = 0
      this.#think(prototype)
    }
    this.#waiting.length = 0
  }

  /** Whether links have come to mean something else since the last run, which changes too much to go on from there. */
  get isOutdated(): boolean {
    return !this.#properties.isLike(new PropertyTable(this.#terms))
  }

  /** Goes on from where the last run ended, with the rules from this one on. */
  resume(since: number): void {
    const { ofLinked, ofSelf } = this.#terms
    this.#since = since
    this.#knownConcepts = this.#conceptCount
    this.#conceptCount = this.#terms.size
    this.#changed.clear()
    this.#properties = new PropertyTable(this.#terms)
    this.#reachConcepts()
    const newlyLinked = ofLinked
      .slice(this.#linkedCount)
      .flatMap(({ property }) => [property, inverseOf(property)])
    this.#linkedCount = ofLinked.length
    if (ofSelf.length > this.#selfCount)
      for (const prototype of this.#selves.keys()) this.#wakeBehind(prototype)
    this.#selfCount = ofSelf.length
    const isTouched = this.#touchedSince(since)
    const { items, starts, lengths } = this.concepts
    for (let prototype = 0; prototype < this.#size; prototype++) {
      const end = starts[prototype]! + lengths[prototype]!
      let place = starts[prototype]!
      while (place < end && isTouched[items[place]!] === 0) place++
      if (place < end || (newlyLinked.length > 0 && this.#hasLinkBelow(prototype, newlyLinked)))
        this.#wakeBehind(prototype)
    }
    this.run()
  }

  /** By concept: whether something that belonged to it already has to hear of rules from this one on. */
  #touchedSince(since: number): Uint8Array {
    const { items, latest } = this.#terms.rules
    const isTouched = new Uint8Array(this.#terms.size)
    for (let concept = 0; concept < latest.length; concept++)
      for (let rule = latest[concept]!; rule >= since && isTouched[concept] === 0; rule = items[rule + NEXT]!)
        // What belongs to a new concept, too, will hear of both.
        if (items[rule] !== TOGETHER || items[rule + X]! < this.#knownConcepts) isTouched[concept] = 1
    return isTouched
  }

  /** By prototype: 1 for those that belong to the concept. */
  holders(concept: number): Uint8Array {
    const holders = new Uint8Array(this.#size)
    const note = (prototype: number) => {
      if (this.concepts.includes(prototype, concept)) holders[prototype] = 1
    }
    // Only those that have changed can belong to something new.
    if (concept >= this.#knownConcepts) for (const prototype of this.#changed) note(prototype)
    else for (let prototype = 0; prototype < this.#size; prototype++) note(prototype)
    return holders
  }

  /**
   * Forgets everything that may have followed from rules for these concepts, so that the next run works it out again. False when
   * too much hangs on it: then somebody has to begin anew.
   */
  forget(concepts: ReadonlySet<number>): boolean {
    const lost = new Set<number>()
    for (let prototype = 0; prototype < this.#size; prototype++)
      if (this.concepts.of(prototype).some(concept => concepts.has(concept))) lost.add(prototype)
    for (const prototype of lost) {
      if (this.#exists[prototype] === 1 || this.#individuals.has(prototype)) return false
      const isHeard = this.#before.lengths[prototype]! > 0
      for (const other of this.#linked.of(prototype))
        if (isHeard || this.#isSpecial[other] === 1) lost.add(other)
    }
    for (const prototype of lost) {
      for (const lists of [this.concepts, this.#links, this.#before, this.#after]) lists.clear(prototype)
      for (const known of [this.#selves, this.#limits, this.#values]) known.delete(prototype)
      for (const concept of this.#cores.of(prototype)) this.concepts.push(prototype, concept)
      this.#applied[prototype] = 0
      this.#isSpecial[prototype] = 0
      this.#isWaiting[prototype] = 1
      this.#fresh.push(prototype)
    }
    return true
  }

  #wakeBehind(prototype: number): void {
    this.#isBehind[prototype] = 1
    this.#wake(prototype)
  }

  #hasLinkBelow(prototype: number, properties: readonly number[]): boolean {
    const links = this.#links.of(prototype)
    for (let link = 0; link < links.length; link += LINK)
      if (this.#isBelowAny(links[link]!, properties)) return true
    return false
  }

  /** Applies rules that came after those which have been applied. */
  #catchUp(prototype: number, applied: number): void {
    this.#isBehind[prototype] = 0
    for (let place = 0; place < applied; place++) this.#apply(prototype, this.#now[place]!, this.#since)
    const links = this.#links.of(prototype)
    for (let link = 0; link < links.length; link += LINK) {
      for (const concept of this.#properties.starts[links[link]!]!) this.#hold(concept)
      if (this.#properties.isSpecial[links[link]!]) this.#isSpecial[prototype] = 1
    }
    for (const property of this.#selves.get(prototype) ?? []) this.#linkToItself(prototype, property)
  }

  #think(prototype: number): void {
    const { concepts } = this
    this.#mark++
    this.#count = 0
    for (const concept of concepts.of(prototype)) this.#hold(concept)
    const known = this.#count
    const before = this.#before.lengths[prototype]!
    const links = this.#links.lengths[prototype]!
    let applied = this.#applied[prototype]!
    if (this.#isBehind[prototype] === 1) this.#catchUp(prototype, applied)
    this.#takeGifts(prototype)
    let isChanged = false
    do {
      while (applied < this.#count) this.#apply(prototype, this.#now[applied++]!)
      this.#listen(prototype)
      this.#reflect(prototype)
      isChanged = applied === this.#count && this.#refine(prototype)
    } while (applied < this.#count || isChanged)
    this.#applied[prototype] = applied
    concepts.append(prototype, this.#now, known, this.#count)
    if (this.#count > known) {
      if (this.#since > 0) this.#changed.add(prototype)
      for (const follower of this.#followers.get(prototype) ?? []) this.#wake(follower)
    }
    const isHeard =
      this.#before.lengths[prototype]! > before ||
      (this.#isSpecial[prototype] === 1 && this.#links.lengths[prototype]! > links)
    if (isHeard) for (const other of this.#linked.of(prototype)) this.#wake(other)
  }

  #wake(prototype: number): void {
    if (this.#isWaiting[prototype] === 1) return
    this.#isWaiting[prototype] = 1
    this.#waiting.push(prototype)
  }

  #hold(concept: number): void {
    if (this.#marks[concept] === this.#mark) return
    this.#marks[concept] = this.#mark
    this.#now[this.#count++] = concept
  }

  /** Applies the rules for a concept, or only those from a certain one on. */
  #apply(prototype: number, concept: number, since = 1): void {
    if (concept === NOTHING && since === 1) {
      if (this.#exists[prototype] === 1) this.isConsistent = false
      this.#before.push(prototype, ANY)
      this.#before.push(prototype, NOTHING)
    }
    const { items, latest } = this.#terms.rules
    for (let rule = latest[concept] ?? 0; rule >= since; rule = items[rule + NEXT]!) {
      const x = items[rule + X]!
      const y = items[rule + Y]!
      switch (items[rule]) {
        case SUBCLASS:
          this.#hold(x)
          break
        case TOGETHER:
          if (this.#marks[x] === this.#mark) this.#hold(y)
          break
        case SOME:
          this.#link(prototype, x, this.prototype(y, this.#properties.isData[x] ? VALUE : THING))
          break
        case BEFORE:
          this.#before.push(prototype, x)
          this.#before.push(prototype, y)
          break
        case AFTER:
          if (!this.#properties.isLinked[x]) break
          this.#after.push(prototype, x)
          this.#after.push(prototype, y)
          this.#isSpecial[prototype] = 1
          break
        case AT_MOST_ONE:
          addTo(this.#limits, prototype, x)
          this.#isSpecial[prototype] = 1
          break
        case INDIVIDUAL:
          this.#identify(prototype, this.prototype(concept))
          break
        case ONE_VALUE: {
          const value = this.#values.get(prototype) ?? concept
          if (value !== concept) this.#hold(NOTHING)
          this.#values.set(prototype, value)
          break
        }
        case SELF:
          this.#linkToItself(prototype, x)
          this.#linkToItself(prototype, inverseOf(x))
          break
      }
    }
  }

  #link(prototype: number, property: number, target: number, theSame?: number): void {
    for (const concept of this.#properties.starts[property]!) this.#hold(concept)
    const links = this.#links
    const number = theSame ?? links.lengths[prototype]!
    links.push(prototype, property)
    links.push(prototype, target)
    links.push(prototype, 0)
    links.push(prototype, number)
    this.#linked.push(target, prototype)
    if (this.#properties.isSpecial[property]) this.#isSpecial[prototype] = 1
    if (this.#exists[prototype] === 1) this.suppose(target)
  }

  #linkToItself(prototype: number, property: number): void {
    addTo(this.#selves, prototype, property)
    for (const other of this.#selves.get(prototype)!)
      if (this.#properties.areDisjoint(property, other)) this.#hold(NOTHING)
    for (const concept of this.#properties.starts[property]!) this.#hold(concept)
    for (const self of this.#terms.ofSelf)
      if (this.#properties.isBelow(property, self.property)) this.#hold(self.concept)
  }

  #takeGifts(prototype: number): void {
    const gifts = this.#gifts.get(prototype)
    if (!gifts) return
    this.#gifts.delete(prototype)
    for (const [property, target] of gifts) this.#link(prototype, property, target)
  }

  /** Takes in what the prototypes that this one links to say about it, and what holds for the individual that it is. */
  #listen(prototype: number): void {
    const { items } = this.#links
    const start = this.#links.starts[prototype]!
    const end = start + this.#links.lengths[prototype]!
    const before = this.#before
    for (let link = start; link < end; link += LINK) {
      const target = items[link + TARGET]!
      const heard = items[link + HEARD]!
      const length = before.lengths[target]!
      if (heard === length) continue
      const first = before.starts[target]!
      for (let place = first + heard; place < first + length; place += 2) {
        const property = before.items[place]!
        if (property === ANY || this.#properties.isBelow(items[link]!, property))
          this.#hold(before.items[place + 1]!)
      }
      items[link + HEARD] = length
    }
    for (const source of this.#sources.get(prototype) ?? []) {
      const length = this.concepts.lengths[source.prototype]!
      for (; source.heard < length; source.heard++)
        this.#hold(this.concepts.at(source.prototype, source.heard))
    }
  }

  /** The prototype turns out to be an individual. */
  #identify(prototype: number, individual: number): void {
    addTo(this.#individuals, prototype, individual)
    if (individual === prototype) return
    this.#follow(prototype, individual)
    if (this.#exists[prototype] === 1) this.#follow(individual, prototype)
  }

  /** Whatever holds for the source holds for the prototype. */
  #follow(prototype: number, source: number): void {
    const followers = this.#followers.get(source)
    if (followers?.has(prototype)) return
    addTo(this.#followers, source, prototype)
    const sources = this.#sources.get(prototype)
    if (sources) sources.push({ prototype: source, heard: 0 })
    else this.#sources.set(prototype, [{ prototype: source, heard: 0 }])
    this.#wake(prototype)
  }

  /** What a link says about either end holds for a prototype that links to itself. */
  #reflect(prototype: number): void {
    const selves = this.#selves.get(prototype)
    if (!selves) return
    for (const lists of [this.#before, this.#after]) {
      const pairs = lists.of(prototype)
      for (let place = 0; place < pairs.length; place += 2)
        for (const property of selves)
          if (pairs[place] !== ANY && this.#properties.isBelow(property, pairs[place]!))
            this.#hold(pairs[place + 1]!)
    }
  }

  /**
   * Says more about what links lead to: what the prototype and the properties demand of it, and which links lead to the same
   * thing because there is at most one. Tells whether a link has changed.
   */
  #refine(prototype: number): boolean {
    if (this.#isSpecial[prototype] === 0) return false
    const links = this.#links.of(prototype)
    for (let link = 0; link < links.length; link += LINK)
      if (this.#applied[links[link + TARGET]!] === 0) {
        // There is more to see when all of these have been thought about.
        this.#wake(prototype)
        return false
      }
    return this.#findWaysBack(prototype) || this.#joinLinks(prototype) || this.#narrowLinks(prototype)
  }

  /** What a link leads to may have at most one link of its own like the way back: then that one leads back here. */
  #findWaysBack(prototype: number): boolean {
    const links = [...this.#links.of(prototype)]
    let isChanged = false
    for (let link = 0; link < links.length; link += LINK) {
      const back = inverseOf(links[link]!)
      const target = links[link + TARGET]!
      const limits = this.#limitsOf(target, back)
      if (limits.length === 0) continue
      const onward = this.#links.of(target)
      const isSame = (one: number, other: number) => onward[one + THE_SAME] === onward[other + THE_SAME]
      const places = Array.from({ length: onward.length / LINK }, (_, index) => index * LINK)
      for (const place of places) {
        if (!places.some(other => isSame(place, other) && this.#isBelowAny(onward[other]!, limits))) continue
        for (const concept of this.#cores.of(onward[place + TARGET]!)) this.#hold(concept)
        const way = inverseOf(onward[place]!)
        if (this.#hasLink(prototype, way, target, links[link + THE_SAME]!)) continue
        this.#link(prototype, way, target, links[link + THE_SAME]!)
        isChanged = true
      }
      if (this.#exists[prototype] === 1) this.#nameOnly(prototype, back, target)
    }
    return isChanged
  }

  /** The only thing that has a link to an individual is an individual itself, and that one has the link back. */
  #nameOnly(prototype: number, back: number, target: number): void {
    for (const individual of this.#individuals.get(target) ?? []) {
      let [self] = this.#individuals.get(prototype) ?? []
      if (self === undefined) {
        const name = this.#terms.individual(`${back} of ${individual}`)
        this.#reachConcepts()
        this.#hold(name)
        self = this.prototype(name)
      }
      const key = `${individual} ${back} ${self}`
      if (this.#given.has(key)) continue
      this.#given.add(key)
      const gifts = this.#gifts.get(individual)
      if (gifts) gifts.push([back, self])
      else this.#gifts.set(individual, [[back, self]])
      this.#wake(individual)
    }
  }

  /** Links of which there is at most one lead to the same thing. */
  #joinLinks(prototype: number): boolean {
    const links = this.#links.of(prototype)
    const selves = this.#selves.get(prototype) ?? []
    const limits = new Set(this.#limits.get(prototype))
    for (let link = 0; link < links.length; link += LINK)
      for (const limit of this.#properties.limits[links[link]!]!) limits.add(limit)
    let isChanged = false
    for (const limit of limits) {
      const isSelf = [...selves].some(property => this.#properties.isBelow(property, limit))
      let first: number | undefined
      for (let link = 0; link < links.length; link += LINK) {
        if (!this.#properties.isBelow(links[link]!, limit)) continue
        if (isSelf) for (const concept of this.#cores.of(links[link + TARGET]!)) this.#hold(concept)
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
    const links = this.#links.of(prototype)
    const after = this.#after.of(prototype)
    const done = new Set<number>()
    let isChanged = false
    for (let first = 0; first < links.length; first += LINK) {
      const theSame = links[first + THE_SAME]!
      if (done.has(theSame)) continue
      done.add(theSame)
      const targets = new Set<number>()
      const properties = new Set<number>()
      const demanded = new Set<number>()
      for (let link = first; link < links.length; link += LINK) {
        if (links[link + THE_SAME] !== theSame) continue
        targets.add(links[link + TARGET]!)
        for (const other of properties)
          if (this.#properties.areDisjoint(links[link]!, other)) this.#hold(NOTHING)
        properties.add(links[link]!)
        for (const concept of this.#properties.ends[links[link]!]!) demanded.add(concept)
        for (let place = 0; place < after.length; place += 2)
          if (this.#properties.isBelow(links[link]!, after[place]!)) demanded.add(after[place + 1]!)
      }
      const [only, ...others] = targets
      const missing = [...demanded].filter(concept => !this.concepts.includes(only!, concept))
      if (others.length === 0 && missing.length === 0) continue
      const target = this.#prototypeOf(
        [...targets].flatMap(each => [...this.#cores.of(each)]).concat(missing),
      )
      if (others.length === 0 && target === only) continue
      for (let link = first; link < links.length; link += LINK) {
        if (links[link + THE_SAME] !== theSame) continue
        links[link + TARGET] = target
        links[link + HEARD] = 0
      }
      this.#linked.push(target, prototype)
      if (this.#exists[prototype] === 1) this.suppose(target)
      isChanged = true
    }
    return isChanged
  }

  /** The properties above this one of which the prototype has at most one link. */
  #limitsOf(prototype: number, property: number): readonly number[] {
    const general = this.#properties.limits[property]!
    const own = this.#limits.get(prototype)
    return own
      ? [...general, ...[...own].filter(limit => this.#properties.isBelow(property, limit))]
      : general
  }

  #isBelowAny(property: number, others: readonly number[]): boolean {
    return others.some(other => this.#properties.isBelow(property, other))
  }

  #hasLink(prototype: number, property: number, target: number, theSame: number): boolean {
    const links = this.#links.of(prototype)
    for (let link = 0; link < links.length; link += LINK)
      if (links[link] === property && links[link + TARGET] === target && links[link + THE_SAME] === theSame)
        return true
    return false
  }

  #reachConcepts(): void {
    const { size } = this.#terms
    if (size <= this.#marks.length) return
    this.#now = grown(this.#now, size * 2)
    this.#marks = grown(this.#marks, size * 2)
    const known = this.#byConcept
    this.#byConcept = new Int32Array(size * 2).fill(-1)
    this.#byConcept.set(known)
  }
}

function addTo(sets: Map<number, Set<number>>, key: number, value: number): void {
  const known = sets.get(key)
  if (known) known.add(value)
  else sets.set(key, new Set([value]))
}

function grownBytes(bytes: Uint8Array, size: number): Uint8Array<ArrayBuffer> {
  const larger = new Uint8Array(size)
  larger.set(bytes)
  return larger
}
