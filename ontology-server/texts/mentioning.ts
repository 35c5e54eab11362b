import type { Iri } from "../owl/axioms.ts"
import type { TextRange } from "./comments.ts"
import type { TextEdit } from "./TextEdit.ts"

/** Notes a value under a key that may have others. */
export function addTo<Key, Value>(lists: Map<Key, Value[]>, key: Key, value: Value): void {
  const others = lists.get(key)
  if (others) others.push(value)
  else lists.set(key, [value])
}

/** The last of the rising numbers that is not above the wanted one. */
export function lastUpTo(numbers: ArrayLike<number>, wanted: number): number {
  let low = 0
  let high = numbers.length - 1
  while (low < high) {
    const middle = (low + high + 1) >> 1
    if (numbers[middle]! <= wanted) low = middle
    else high = middle - 1
  }
  return low
}

/** The first of the rising numbers that is above the wanted one; -1 when there is none. */
export function firstAbove(numbers: ArrayLike<number>, wanted: number): number {
  const last = lastUpTo(numbers, wanted)
  const first = numbers[last]! <= wanted ? last + 1 : last
  return first < numbers.length ? first : -1
}

/** The text is searched for each name: to look at all blocks is quicker for more of them. */
export const mostNames = 1_000

/**
 * The blocks that hold the last part of one of these names, which nearly every way to write them has. What a text has short words for, such
 * as its prefixes, stands in `shortened`.
 */
export function mentioning(
  bytes: Buffer,
  starts: readonly number[],
  ends: readonly number[],
  names: ReadonlySet<Iri>,
  shortened: readonly string[],
): number[] {
  if (names.size > mostNames) return [...starts.keys()]
  const found = new Set<number>()
  for (const name of names) {
    const beginnings = shortened.filter(beginning => name.startsWith(beginning))
    const ending = Buffer.from(
      name.slice(Math.max(/[^#/:]*$/.exec(name)!.index, ...beginnings.map(({ length }) => length))),
    )
    // Other letters may be written in several ways.
    if (!/^\w+$/.test(ending.toString())) return [...starts.keys()]
    for (let place = bytes.indexOf(ending); place >= 0; ) {
      const index = lastUpTo(starts, place)
      const isInside = starts.length > 0 && place >= starts[index]! && place < ends[index]!
      if (isInside) found.add(index)
      place = bytes.indexOf(ending, isInside ? ends[index]! : place + 1)
    }
  }
  return [...found].sort((one, other) => one - other)
}

/** The blocks that have a part in this range. An empty range is a place, which a block has inside but not at its ends. */
export function touching(
  starts: readonly number[],
  ends: readonly number[],
  { start, end }: TextRange,
): number[] {
  const found: number[] = []
  for (let index = lastUpTo(starts, start); index < starts.length && starts[index]! < end; index++)
    if (ends[index]! > start) found.push(index)
  return found
}

/** The spaces in front of blocks in which edits begin: a part of a comment there would say something by itself. */
export function spacesWith(
  edits: readonly TextEdit[],
  starts: readonly number[],
  spaceStart: (index: number) => number,
): TextRange[] {
  const found = new Set<number>()
  for (const { at } of edits) {
    const next = firstAbove(starts, at)
    if (next >= 0 && spaceStart(next) <= at) found.add(next)
  }
  return [...found].map(index => ({ start: spaceStart(index), end: starts[index]! }))
}
