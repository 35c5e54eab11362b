import type { Iri } from "../owl/axioms.ts"
import type { ChangeSet, Renames } from "./ChangeSet.ts"

/** All names that an entity has had since some time, the present one last. */
export type NamesInTurn = readonly Iri[]

/** What a change set has renamed. */
export function renamesOf({
  previousIri,
  entityIri,
  renames,
}: Pick<ChangeSet, "previousIri" | "entityIri" | "renames">): Renames {
  return renames ?? (previousIri !== undefined && entityIri !== undefined ? [[previousIri, entityIri]] : [])
}

/** Goes on from what is known of earlier names. All of these are given at once. */
export function followRenames(known: readonly NamesInTurn[], renames: Renames): readonly NamesInTurn[] {
  const latter = new Map(renames)
  const present = new Set(known.map(names => names.at(-1)))
  const goOn = (names: NamesInTurn) => {
    const name = latter.get(names.at(-1)!)
    return name === undefined ? names : [...names, name]
  }
  return [...known.map(goOn), ...renames.filter(([name]) => !present.has(name))]
}
