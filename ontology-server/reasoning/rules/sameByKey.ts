import type { Concepts } from "./Concepts.ts"
import type { PropertyTable } from "./PropertyTable.ts"
import { LINK, type Prototypes, TARGET } from "./Prototypes.ts"

/**
 * Pairs of individuals that are the same because they belong to a class with a key and agree in all of its properties. Keys speak of
 * individuals with a name alone.
 */
export function sameByKey(
  terms: Concepts,
  prototypes: Prototypes,
  properties: PropertyTable,
): (readonly [number, number])[] {
  const { keys, named, values } = terms
  return keys.flatMap(({ concept, properties: [first, ...others] }) => {
    /** By value of the first property: who has it. */
    const owners = new Map<number, number[]>()
    const pairs: (readonly [number, number])[] = []
    for (const name of named) {
      const individual = prototypes.of(name)
      if (!prototypes.isIn(individual, concept)) continue
      for (const value of valuesOf(individual, first!)) {
        const known = owners.get(value) ?? []
        owners.set(value, [...known, individual])
        for (const other of known)
          if (others.every(property => agree(valuesOf(individual, property), valuesOf(other, property))))
            pairs.push([individual, other])
      }
    }
    return pairs
  })

  /** Individuals with a name and data values that it is linked to. */
  function valuesOf(individual: number, property: number): ReadonlySet<number> {
    const links = prototypes.links.of(individual)
    const found = new Set<number>()
    for (let link = 0; link < links.length; link += LINK) {
      if (!properties.isBelow(links[link]!, property)) continue
      // Others may have the same value or not.
      if ((prototypes.valueCounts.get(links[link + TARGET]!) ?? 1) > 1) terms.doubts.add("values")
      const held = prototypes.concepts.of(links[link + TARGET]!)
      for (const concept of held) if (named.has(concept) || values.has(concept)) found.add(concept)
    }
    return found
  }
}

function agree(one: ReadonlySet<number>, other: ReadonlySet<number>): boolean {
  return [...one].some(value => other.has(value))
}
