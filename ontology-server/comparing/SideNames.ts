import type { Iri } from "../owl/axioms.ts"
import type { Item } from "./itemOf.ts"
import type { Naming, SideName } from "./oneName.ts"

/** What each side calls the entities that somebody has renamed. */
export class SideNames {
  readonly #renamed = new Set<Iri>()
  readonly #byItem = new Map<Item, Naming>()
  readonly #bySide = { mine: new Map<Iri, Naming>(), theirs: new Map<Iri, Naming>() }
  /** By the names under which both are compared. */
  readonly on = { mine: new Map<Iri, Iri>(), theirs: new Map<Iri, Iri>() }

  constructor(namings: readonly Naming[]) {
    for (const naming of namings) {
      const { former, mine, theirs, name, item } = naming
      for (const each of [former, mine, theirs]) this.#renamed.add(each)
      for (const each of [name, item]) this.#byItem.set(each, naming)
      for (const side of ["mine", "theirs"] as const) {
        this.#bySide[side].set(naming[side], naming)
        this.on[side].set(name, naming[side])
      }
    }
  }

  has(entity: Iri): boolean {
    return this.#renamed.has(entity)
  }

  /** What my side calls what people choose about. */
  mine(item: Item): Iri {
    return this.#byItem.get(item)?.mine ?? item
  }

  /** What one side calls an entity of the other. */
  across(entity: Iri, from: SideName, to: SideName): Iri {
    return this.#bySide[from].get(entity)?.[to] ?? entity
  }
}

export const sameNames = new SideNames([])
