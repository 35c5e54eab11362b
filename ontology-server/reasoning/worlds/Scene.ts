import { type Concepts, THING, VALUE } from "../rules/Concepts.ts"
import type { PropertyTable } from "../rules/PropertyTable.ts"
import type { ChoiceSets } from "./ChoiceSets.ts"
import { LINK, type Thing, type World } from "./World.ts"
import { count } from "./work.ts"

/** A world with all that is needed to go on with it. */
export interface Scene {
  readonly terms: Concepts
  readonly properties: PropertyTable
  readonly choices: ChoiceSets
  readonly world: World
  /** The property between things that are not the same. */
  readonly apart: number
}

/** There is no time for it, or more to it than worlds can tell. */
export class Unsure extends Error {}

/** What may be tried out: that a thing belongs to a concept, or that two things are the same. */
export type Case =
  { readonly thing: number; readonly concept: number } | { readonly one: number; readonly other: number }

/** Cases of which one must hold, and the choices because of which that is so. */
export interface Cases {
  readonly cases: readonly Case[]
  readonly behind: number
}

interface Linked {
  readonly to: Thing
  readonly behind: number
}

/** To which members of `filler` a thing has links of a property, with the choices behind each. */
export function linkedTo(
  { properties, choices, world }: Scene,
  { links }: Thing,
  property: number,
  filler = properties.isData[property] ? VALUE : THING,
): Linked[] {
  count(links.length)
  const found: Linked[] = []
  for (let link = 0; link < links.length; link += LINK) {
    if (!properties.isBelow(links[link]!, property)) continue
    const to = world.things[links[link + 1]!]!
    const isIn = to.concepts.get(filler)
    if (to.isGone || isIn === undefined || found.some(other => other.to === to)) continue
    found.push({ to, behind: choices.union(links[link + 2]!, isIn) })
  }
  return found
}

export function isApart({ apart }: Scene, property: number): boolean {
  return property >> 1 === apart >> 1
}
