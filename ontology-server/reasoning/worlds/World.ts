import { NOTHING, THING, VALUE } from "../rules/Concepts.ts"
import { inverseOf } from "../rules/Properties.ts"
import { type ChoiceSets, NO_CHOICE } from "./ChoiceSets.ts"
import { count } from "./work.ts"

/** A link in `Thing.links`: its property, the thing that it leads to, and the choices that led to it. */
export const LINK = 3

/** One thing or data value in a world. */
export interface Thing {
  readonly number: number
  readonly isValue: boolean
  /** The thing that needs it; -1 for those that are there from the start. */
  readonly origin: number
  /** Where its line of origins begins. */
  readonly root: number
  /** What it belongs to, each with the choices that led to that. */
  readonly concepts: Map<number, number>
  /** What it must not belong to, in the same way. */
  readonly denied: Map<number, number>
  /** Those of its concepts that speak of links. */
  readonly linking: number[]
  /** In both directions: of two linked things each has a link. */
  readonly links: number[]
  /** It has turned out to be another one, or nothing needs it any more. */
  isGone: boolean
  /** The thing that it has turned out to be, or -1, and the choices that led to that. */
  became: number
  behind: number
  /** Nearly always another one for other concepts. */
  hash: number
}

/** An event: its kind, the thing, the concept or the other end of the link. */
export const EVENT = 3
export const events = { BORN: 0, HELD: 1, LINKED: 2, DENIED: 3, GONE: 4 } as const

/** Things, what they belong to, and the links between them. All that has happened can be taken back, the latest first. */
export class World {
  readonly things: Thing[] = []
  /** By root: the things whose origins lead back to it, itself included. */
  readonly families = new Map<number, Thing[]>()
  /** All that has happened so far. */
  readonly events: number[] = []
  /** The choices behind a contradiction; -1 as long as there is none. */
  clash = -1
  readonly #choices: ChoiceSets
  /** By concept: 1 when rules for it speak of links. */
  readonly #isLinking: Uint8Array
  /** The property between things that are not the same. */
  readonly #apart: number

  constructor(choices: ChoiceSets, isLinking: Uint8Array, apart: number) {
    this.#choices = choices
    this.#isLinking = isLinking
    this.#apart = apart
  }

  create(isValue: boolean, origin = -1): number {
    const number = this.things.length
    const root = this.things[origin]?.root ?? number
    const thing: Thing = {
      number,
      isValue,
      origin,
      root,
      concepts: new Map(),
      denied: new Map(),
      linking: [],
      links: [],
      isGone: false,
      became: -1,
      behind: NO_CHOICE,
      hash: 0,
    }
    this.things.push(thing)
    if (root === number) this.families.set(root, [thing])
    else this.families.get(root)!.push(thing)
    this.events.push(events.BORN, number, 0)
    this.hold(number, isValue ? VALUE : THING, NO_CHOICE)
    return number
  }

  /** What a thing has turned out to be. */
  current(number: number): Thing {
    const thing = this.things[number]!
    return thing.became < 0 ? thing : this.current(thing.became)
  }

  /** What a thing belongs to, each with whether that depends on no choice. */
  heldBy(number: number): Map<number, boolean> {
    const { concepts, became, behind } = this.things[number]!
    if (became < 0) return new Map([...concepts].map(([concept, set]) => [concept, set === NO_CHOICE]))
    const held = this.heldBy(became)
    if (behind !== NO_CHOICE)
      for (const concept of held.keys()) held.set(concept, concepts.get(concept) === NO_CHOICE)
    return held
  }

  /** The thing belongs to the concept. */
  hold(thing: number, concept: number, choices: number): void {
    const { concepts, linking, denied, isGone } = this.things[thing]!
    if (isGone || concepts.has(concept)) return
    concepts.set(concept, choices)
    if (this.#isLinking[concept] === 1) linking.push(concept)
    this.things[thing]!.hash += mixed(concept)
    this.events.push(events.HELD, thing, concept)
    const against = concept === NOTHING ? NO_CHOICE : denied.get(concept)
    if (against !== undefined) this.#contradict(this.#choices.union(choices, against))
  }

  deny(thing: number, concept: number, choices: number): void {
    const { concepts, denied } = this.things[thing]!
    if (denied.has(concept)) return
    denied.set(concept, choices)
    this.events.push(events.DENIED, thing, concept)
    const held = concepts.get(concept)
    if (held !== undefined) this.#contradict(this.#choices.union(choices, held))
  }

  /** The first thing has a link of the property to the other one. */
  link(from: number, property: number, to: number, choices: number): void {
    if (this.linksBetween(from, to).some(link => this.things[from]!.links[link] === property)) return
    this.things[from]!.links.push(property, to, choices)
    this.things[to]!.links.push(inverseOf(property), from, choices)
    this.events.push(events.LINKED, from, to)
    if (from === to && property >> 1 === this.#apart >> 1) this.#contradict(choices)
  }

  /** The places of the links from one thing to another one. */
  linksBetween(from: number, to: number): number[] {
    const { links } = this.things[from]!
    count(links.length)
    const found: number[] = []
    for (let link = 0; link < links.length; link += LINK) if (links[link + 1] === to) found.push(link)
    return found
  }

  /** Both have turned out to be the same. */
  join(one: number, other: number, choices: number): void {
    const [stays, goes] = one < other ? [one, other] : [other, one]
    const { concepts, denied, links } = this.things[goes]!
    const both = (set: number) => this.#choices.union(set, choices)
    this.#remove(goes)
    Object.assign(this.things[goes]!, { became: stays, behind: choices })
    for (const [concept, set] of denied) this.deny(stays, concept, both(set))
    for (const [concept, set] of concepts) this.hold(stays, concept, both(set))
    for (let link = 0; link < links.length; link += LINK) {
      const to = links[link + 1]! === goes ? stays : links[link + 1]!
      if (!this.things[to]!.isGone) this.link(stays, links[link]!, to, both(links[link + 2]!))
    }
  }

  /** What only the thing needed goes with it. */
  #remove(thing: number): void {
    for (let each = thing; each < this.things.length; each++) {
      const other = this.things[each]!
      if (other.isGone || (each !== thing && !(this.things[other.origin]?.isGone ?? false))) continue
      other.isGone = true
      this.events.push(events.GONE, each, 0)
    }
  }

  #contradict(choices: number): void {
    if (this.clash < 0) this.clash = choices
  }

  /** Takes back all that has happened since there were so many events. */
  undo(length: number): void {
    this.clash = -1
    while (this.events.length > length) {
      const last = this.events.length - EVENT
      const [kind, thing, other] = [this.events[last], this.events[last + 1]!, this.events[last + 2]!]
      this.events.length = last
      const { concepts, denied, linking, links } = this.things[thing]!
      switch (kind) {
        case events.BORN:
          this.families.get(this.things.pop()!.root)!.pop()
          break
        case events.HELD:
          concepts.delete(other)
          if (this.#isLinking[other] === 1) linking.pop()
          this.things[thing]!.hash -= mixed(other)
          break
        case events.LINKED:
          this.things[other]!.links.length -= LINK
          links.length -= LINK
          break
        case events.DENIED:
          denied.delete(other)
          break
        case events.GONE:
          this.things[thing]!.isGone = false
          this.things[thing]!.became = -1
      }
    }
  }
}

/** Small enough to be added up exactly. */
function mixed(concept: number): number {
  return Math.imul(concept + 1, 0x9e3779b1) >>> 0
}
