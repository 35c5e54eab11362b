import type { Iri } from "../owl/axioms.ts"
import type { ChangeSet, Renames } from "./ChangeSet.ts"

/** All names that an entity has had since some time, the present one last. */
export type NamesInTurn = readonly Iri[]

/** A step that has renamed something, or taken that back. */
export interface Renaming {
  readonly time: number
  readonly renames: Renames
  readonly madeBy?: string
  /** When something was renamed that is taken back here, or made again. */
  readonly madeAt?: number
}

/** By what names a change set calls things: those of its time. */
export interface NamesThen {
  readonly time: number
  /** In turn, also those from before that time. */
  readonly renamings: readonly Renaming[]
}

/** Most change sets were made between the same two renamings as the one before. */
let latest: {
  readonly left: number
  readonly of: NamesThen["renamings"]
  readonly names: ReadonlyMap<Iri, Iri>
} = {
  left: 0,
  of: [],
  names: new Map(),
}

/**
 * How things are called by now, by their names at some time: before a change set of that time, or after it. When something was
 * deleted and another thing has its name by now, the deleted one gets a name that nothing has.
 */
export function presentNames({ time, renamings }: NamesThen, isBefore: boolean): ReadonlyMap<Iri, Iri> {
  const past = renamings.findLastIndex(each => (isBefore ? each.time < time : each.time <= time))
  const left = renamings.length - past - 1
  if (latest.of === renamings && latest.left === left) return latest.names
  const names = new Map<Iri, Iri>()
  const firstNames = new Map<Iri, Iri>()
  for (const { renames } of renamings.slice(past + 1)) {
    const moves = renames.map(([name, latter]) => [firstNames.get(name) ?? name, latter] as const)
    for (const [name] of renames) firstNames.delete(name)
    for (const [first, latter] of moves) {
      if (!names.has(latter)) names.set(latter, `former ${latter}`)
      names.set(first, latter)
      firstNames.set(latter, first)
    }
  }
  for (const [name, latter] of names)
    if (latter === `former ${name}` && !firstNames.has(name)) names.delete(name)
  latest = { of: renamings, left, names }
  return names
}

/** What a change set has renamed. */
export function renamesOf({
  previousIri,
  entityIri,
  renames,
}: Pick<ChangeSet, "previousIri" | "entityIri" | "renames">): Renames {
  return renames ?? (previousIri !== undefined && entityIri !== undefined ? [[previousIri, entityIri]] : [])
}

/** In what order things got their present names. */
const named = new WeakMap<NamesInTurn, number>()
let namedCount = 0

function noted(names: NamesInTurn): NamesInTurn {
  named.set(names, ++namedCount)
  return names
}

/** Goes on from what is known of earlier names. All of these are given at once. */
export function followRenames(known: readonly NamesInTurn[], renames: Renames): readonly NamesInTurn[] {
  const latter = new Map(renames)
  // Of several with one name only the last to get it is there: the others had been deleted.
  const present = new Map<Iri, NamesInTurn>()
  for (const names of known) {
    const other = present.get(names.at(-1)!)
    if (!other || (named.get(other) ?? 0) < (named.get(names) ?? 0)) present.set(names.at(-1)!, names)
  }
  const goOn = (names: NamesInTurn) => {
    const name = latter.get(names.at(-1)!)
    return name === undefined || present.get(names.at(-1)!) !== names ? names : noted([...names, name])
  }
  return [...known.map(goOn), ...renames.filter(([name]) => !present.has(name)).map(pair => noted([...pair]))]
}
