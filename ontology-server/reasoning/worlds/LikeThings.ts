import { LINK, type Thing, type World } from "./World.ts"
import { count } from "./work.ts"

/** More of them would take memory without being of use. */
const mostKnown = 10_000

type Concepts = Pick<ReadonlySet<number>, "size" | "has" | "keys">

/** All that decides what a thing needs. */
interface Likeness {
  readonly concepts: Concepts
  /** What it comes from, and how that is linked to it, where it matters. */
  readonly origin?: { readonly concepts: Concepts; readonly properties: readonly number[] }
}

/**
 * Gives things what they need, but only the first of those that are alike: whatever the others need looks the same. Without this
 * everybody would have a parent, who has a parent, who …
 */
export class LikeThings {
  readonly #world: World
  /** Whether what a thing comes from may be something that it needs, or count among its links. */
  readonly #canLeadBack: boolean
  readonly #known = new Map<number, Likeness[]>()
  /** Things that are like others, and what comes from them. */
  #spared = new Set<number>()

  constructor(world: World, canLeadBack: boolean) {
    this.#world = world
    this.#canLeadBack = canLeadBack
  }

  /** Whether some things have been spared, so that the world is larger than what is there of it. */
  get areSpared(): boolean {
    return this.#spared.size > 0
  }

  /** `give` makes what a thing needs; tells whether there was anything to make. With a root only for what comes from that. */
  expand(give: (thing: Thing) => boolean, root?: number): boolean {
    const { things } = this.#world
    const seen = new Map<number, Likeness[]>()
    this.#spared = new Set()
    let isChanged = false
    const all = root === undefined ? things : (this.#world.families.get(root) ?? [])
    count(all.length)
    for (const thing of all.slice()) {
      if (thing.isGone || thing.isValue) continue
      if (this.#spared.has(thing.origin)) {
        this.#spared.add(thing.number)
        continue
      }
      const likeness = this.#likenessOf(thing)
      if (likeness) {
        const hash = hashOf(thing, likeness, things)
        const isLike = (other: Likeness) => areAlike(likeness, other)
        const others = seen.get(hash)
        if (thing.origin >= 0 && (others?.some(isLike) || this.#known.get(hash)?.some(isLike))) {
          this.#spared.add(thing.number)
          continue
        }
        if (others) others.push(likeness)
        else seen.set(hash, [likeness])
      }
      if (give(thing)) isChanged = true
    }
    return isChanged
  }

  /** Remembers the things of a world that was found: those that are like them can be spared in others. */
  keep(): void {
    const { things } = this.#world
    if (this.#known.size > mostKnown) return
    for (const thing of things) {
      const likeness = this.#likenessOf(thing)
      if (thing.isGone || thing.isValue || !likeness || this.#spared.has(thing.number)) continue
      const hash = hashOf(thing, likeness, things)
      const others = this.#known.get(hash) ?? []
      if (others.some(other => areAlike(likeness, other))) continue
      const { concepts, origin } = likeness
      others.push({
        concepts: new Set(concepts.keys()),
        ...(origin && { origin: { ...origin, concepts: new Set(origin.concepts.keys()) } }),
      })
      this.#known.set(hash, others)
    }
  }

  forget(): void {
    this.#known.clear()
  }

  #likenessOf({ concepts, origin, number }: Thing): Likeness | undefined {
    if (!this.#canLeadBack) return { concepts }
    const from = this.#world.things[origin]
    if (!from) return undefined
    const properties = this.#world.linksBetween(origin, number).map(link => from.links[link]!)
    return { concepts, origin: { concepts: from.concepts, properties } }
  }
}

function hashOf({ hash, origin }: Thing, { origin: from }: Likeness, things: readonly Thing[]): number {
  return from ? hash + things[origin]!.hash * 3 + from.properties.reduce((sum, each) => sum + each, 0) : hash
}

function areAlike(one: Likeness, other: Likeness): boolean {
  if (!areEqual(one.concepts, other.concepts)) return false
  if (!one.origin || !other.origin) return one.origin === other.origin
  const { properties } = one.origin
  return (
    properties.length === other.origin.properties.length &&
    other.origin.properties.every(property => properties.includes(property)) &&
    areEqual(one.origin.concepts, other.origin.concepts)
  )
}

function areEqual(one: Concepts, other: Concepts): boolean {
  if (one.size !== other.size) return false
  count(one.size)
  for (const concept of one.keys()) if (!other.has(concept)) return false
  return true
}

/** Where links go, other than along the lines in which things come from each other. */
export function crossLinks({ things }: World): (readonly [from: Thing, property: number, to: Thing])[] {
  return things.flatMap(thing => {
    const found: (readonly [Thing, number, Thing])[] = []
    for (let link = 0; link < thing.links.length && !thing.isGone; link += LINK) {
      const to = things[thing.links[link + 1]!]!
      const isInLine = to.origin === thing.number || thing.origin === to.number || to === thing
      if (!to.isGone && !isInLine) found.push([thing, thing.links[link]!, to])
    }
    return found
  })
}
