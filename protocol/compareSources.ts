/** One replacement of lines: those from `start` up to, but not including, `end`. */
interface Change {
  readonly start: number
  readonly end: number
  readonly lines: readonly string[]
}

/** A place where a text was changed since it was loaded: by the user, by others, or by both. */
export interface SourceDifference {
  /** Lines of the text as it was loaded. */
  readonly start: number
  readonly end: number
  readonly mine: readonly string[]
  readonly latest: readonly string[]
  readonly changedBy: "me" | "others" | "both"
}

export interface SourceComparison {
  readonly base: readonly string[]
  readonly differences: readonly SourceDifference[]
}

/** Finds out what two texts have made of the one that both began with. */
export function compareSources(baseText: string, mineText: string, latestText: string): SourceComparison {
  const base = baseText.split("\n")
  const mine = changesBetween(base, mineText.split("\n"))
  const latest = changesBetween(base, latestText.split("\n"))
  const own = new Set(mine)
  const differences: SourceDifference[] = []
  const all = [...mine, ...latest].toSorted((a, b) => a.start - b.start || a.end - b.end)
  for (let index = 0; index < all.length; ) {
    const first = all[index]!
    let { end } = first
    const together = new Set<Change>()
    // What both have put into one place stands there once when it is the same, else one after the other.
    for (; index < all.length && (all[index]!.start < end || isSame(all[index]!, first)); index++) {
      together.add(all[index]!)
      end = Math.max(end, all[index]!.end)
    }
    const ofMine = [...together].filter(change => own.has(change))
    const ofLatest = [...together].filter(change => !own.has(change))
    const result = {
      mine: withChanges(base, first.start, end, ofMine),
      latest: withChanges(base, first.start, end, ofLatest),
    }
    const isAgreed = result.mine.join("\n") === result.latest.join("\n")
    const changedBy = isAgreed || ofMine.length === 0 ? "others" : ofLatest.length === 0 ? "me" : "both"
    differences.push({ start: first.start, end, ...result, changedBy })
  }
  return { base, differences }
}

function isSame(one: Change, other: Change): boolean {
  return one.start === other.start && one.end === other.end && one.lines.join("\n") === other.lines.join("\n")
}

/** The text that results when some of the differences are taken from the user and the others from the latest text. */
export function mergeSources(
  { base, differences }: SourceComparison,
  takesMine: (difference: SourceDifference) => boolean,
): string {
  const changes = differences.map(difference => ({
    ...difference,
    lines: takesMine(difference) ? difference.mine : difference.latest,
  }))
  return withChanges(base, 0, base.length, changes).join("\n")
}

function withChanges(
  base: readonly string[],
  start: number,
  end: number,
  changes: readonly Change[],
): readonly string[] {
  let at = start
  const parts = changes.flatMap(change => {
    const kept = base.slice(at, change.start)
    at = change.end
    return [kept, change.lines]
  })
  return [...parts, base.slice(at, end)].flat()
}

/** How one list of lines becomes another. Lines that stand once in both hold the texts together. */
function changesBetween(before: readonly string[], after: readonly string[]): readonly Change[] {
  const changes: Change[] = []
  const pending = [{ start: 0, end: before.length, from: 0, to: after.length }]
  for (let part = pending.pop(); part; part = pending.pop()) {
    let { start, end, from, to } = part
    while (start < end && from < to && before[start] === after[from]) {
      start++
      from++
    }
    while (start < end && from < to && before[end - 1] === after[to - 1]) {
      end--
      to--
    }
    if (start === end && from === to) continue
    const anchors = start === end || from === to ? [] : commonLines(before, start, end, after, from, to)
    if (anchors.length === 0) {
      changes.push({ start, end, lines: after.slice(from, to) })
      continue
    }
    for (const [line, other] of anchors) {
      pending.push({ start, end: line, from, to: other })
      start = line
      from = other
    }
    pending.push({ start, end, from, to })
  }
  return changes.toSorted((a, b) => a.start - b.start)
}

/** Pairs of lines that stand once in each part, as many as keep their order. */
function commonLines(
  before: readonly string[],
  start: number,
  end: number,
  after: readonly string[],
  from: number,
  to: number,
): readonly (readonly [number, number])[] {
  const places = placesOf(after, from, to)
  const pairs = [...placesOf(before, start, end)].flatMap(([text, line]) => {
    const other = places.get(text)
    return line >= 0 && other !== undefined && other >= 0 ? [[line, other] as const] : []
  })
  return longestAscending(pairs)
}

/** Where each line stands; -1 for one that stands there several times. */
function placesOf(lines: readonly string[], start: number, end: number): ReadonlyMap<string, number> {
  const places = new Map<string, number>()
  for (let line = start; line < end; line++) places.set(lines[line]!, places.has(lines[line]!) ? -1 : line)
  return places
}

function longestAscending(
  pairs: readonly (readonly [number, number])[],
): readonly (readonly [number, number])[] {
  interface Link {
    readonly pair: readonly [number, number]
    readonly before: Link | undefined
  }
  /** The best end of a row of each length. */
  const ends: Link[] = []
  for (const pair of pairs) {
    let low = 0
    let high = ends.length
    while (low < high) {
      const middle = (low + high) >> 1
      if (ends[middle]!.pair[1] < pair[1]) low = middle + 1
      else high = middle
    }
    ends[low] = { pair, before: ends[low - 1] }
  }
  const row: (readonly [number, number])[] = []
  for (let link = ends.at(-1); link; link = link.before) row.push(link.pair)
  return row.toReversed()
}
