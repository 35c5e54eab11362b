import { blocksOf, nameIn, type SourceBlock, titleIn } from "./sourceBlocks.ts"

/** A place where a text was changed since it was loaded: by the user, by others, or by both. */
export interface SourceDifference {
  /** Lines of the text as it was loaded: from `start` up to, but not including, `end`. */
  readonly start: number
  readonly end: number
  /** The entity that is changed there, as people know it; empty when the text does not say. */
  readonly about: string
  readonly mine: readonly string[]
  readonly latest: readonly string[]
  readonly changedBy: "me" | "others" | "both"
}

export interface SourceComparison {
  readonly base: readonly string[]
  readonly differences: readonly SourceDifference[]
}

/**
 * Finds out what two texts have made of the one that both began with, entity by entity: else whoever edits one and puts another behind it
 * would have changed a single place, and lines that many have, such as their ends, would make one entity of two.
 */
export function compareSources(baseText: string, mineText: string, latestText: string): SourceComparison {
  const base = baseText.split("\n")
  const blocks = blocksOf(base)
  const mine = versionOf(base, blocks, mineText.split("\n"))
  const latest = versionOf(base, blocks, latestText.split("\n"))
  const differences: SourceDifference[] = []
  for (let place = 0; place <= blocks.length; place++) {
    const block = blocks[place]
    const start = block?.start ?? base.length
    differences.push(...additions(start, mine.added.get(place) ?? [], latest.added.get(place) ?? []))
    if (block) differences.push(...differencesIn(block, mine.changed.get(place), latest.changed.get(place)))
  }
  return { base, differences }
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

/** What both have put into one place stands there once when it is the same, else one after the other. */
function additions(
  start: number,
  mine: readonly SourceBlock[],
  latest: readonly SourceBlock[],
): readonly SourceDifference[] {
  const others = new Set(latest)
  const place = (block: SourceBlock) => ({ start, end: start, about: titleIn(block) })
  const ofMine = mine.map((block): SourceDifference => {
    const { lines } = block
    const same = latest.find(each => others.has(each) && isSame(each.lines, lines))
    if (same) others.delete(same)
    return { ...place(block), mine: lines, latest: same ? lines : [], changedBy: same ? "others" : "me" }
  })
  const ofOthers = [...others].map(
    (block): SourceDifference => ({ ...place(block), mine: [], latest: block.lines, changedBy: "others" }),
  )
  return [...ofMine, ...ofOthers]
}

/** What became of one entity. Without lines it was removed: that goes together with all that the other side has changed there. */
function differencesIn(
  block: SourceBlock,
  mine: readonly string[] | undefined,
  latest: readonly string[] | undefined,
): readonly SourceDifference[] {
  if (!mine && !latest) return []
  const { start, lines } = block
  const about = titleIn(block)
  if (mine?.length !== 0 && latest?.length !== 0)
    return lineDifferences(lines, mine ?? lines, latest ?? lines).map(difference => ({
      ...difference,
      about: otherTitle(difference, block) ?? about,
      start: start + difference.start,
      end: start + difference.end,
    }))
  const sides = { mine: mine ?? lines, latest: latest ?? lines }
  const changedBy = !mine || isSame(sides.mine, sides.latest) ? "others" : latest ? "both" : "me"
  return [{ start, end: start + lines.length, about, ...sides, changedBy }]
}

/** Where no blank lines stand between entities, a line may be about another one than the first. */
function otherTitle(
  { start, end, mine, latest }: Omit<SourceDifference, "about">,
  block: SourceBlock,
): string | undefined {
  const lines = start < end ? block.lines.slice(start, end) : [...mine, ...latest]
  const changed = { start, lines: lines.filter(line => line.trim() !== "") }
  const isNamed = /^(?:<[^>]*>|[\w-]*:\S+)\s/.test(changed.lines[0] ?? "")
  return isNamed && nameIn(changed) !== nameIn(block) ? titleIn(changed) : undefined
}

interface Change {
  readonly start: number
  readonly end: number
  readonly lines: readonly string[]
}

function lineDifferences(
  base: readonly string[],
  mineLines: readonly string[],
  latestLines: readonly string[],
): readonly Omit<SourceDifference, "about">[] {
  const mine = changesBetween(base, mineLines)
  const latest = changesBetween(base, latestLines)
  const own = new Set(mine)
  const differences: Omit<SourceDifference, "about">[] = []
  const all = [...mine, ...latest].toSorted((a, b) => a.start - b.start || a.end - b.end)
  for (let index = 0; index < all.length; ) {
    const first = all[index]!
    let { end } = first
    const together = new Set<Change>()
    for (; index < all.length && (all[index]!.start < end || isSameChange(all[index]!, first)); index++) {
      together.add(all[index]!)
      end = Math.max(end, all[index]!.end)
    }
    const ofMine = [...together].filter(change => own.has(change))
    const ofLatest = [...together].filter(change => !own.has(change))
    const result = {
      mine: withChanges(base, first.start, end, ofMine),
      latest: withChanges(base, first.start, end, ofLatest),
    }
    const isAgreed = isSame(result.mine, result.latest)
    const changedBy = isAgreed || ofMine.length === 0 ? "others" : ofLatest.length === 0 ? "me" : "both"
    differences.push({ start: first.start, end, ...result, changedBy })
  }
  return differences
}

function isSameChange(one: Change, other: Change): boolean {
  return one.start === other.start && one.end === other.end && isSame(one.lines, other.lines)
}

/** One empty line is more than none. */
function isSame(some: readonly string[], others: readonly string[]): boolean {
  return some.length === others.length && some.every((line, index) => line === others[index])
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

function changesBetween(before: readonly string[], after: readonly string[]): readonly Change[] {
  return gapsBetween(before, after).map(({ start, end, from, to }) => ({
    start,
    end,
    lines: after.slice(from, to),
  }))
}

/** What became of a text's entities, by their places in it. */
interface Version {
  /** The lines of those that are not as they were; none when they are gone. */
  readonly changed: ReadonlyMap<number, readonly string[]>
  /** Those that are new, by the place of what they stand before. */
  readonly added: ReadonlyMap<number, readonly SourceBlock[]>
}

function versionOf(
  before: readonly string[],
  former: readonly SourceBlock[],
  after: readonly string[],
): Version {
  const latter = blocksOf(after)
  const changed = new Map<number, readonly string[]>()
  const added = new Map<number, readonly SourceBlock[]>()
  let telling: ReadonlySet<string> | undefined
  const isTelling = (line: string) => {
    telling ??= linesOnceInBoth(before, after)
    return telling.has(line)
  }
  const textOf = ({ lines }: SourceBlock) => lines.join("\n")
  for (const part of gapsBetween(former.map(textOf), latter.map(textOf))) {
    const names = former.slice(part.start, part.end).map(nameIn)
    const newBlocks = latter.slice(part.from, part.to)
    const newNames = formerNames(former.slice(part.start, part.end), names, newBlocks, isTelling)
    let [next, other] = [0, 0]
    const toEnd = { start: names.length, end: names.length, from: newBlocks.length, to: newBlocks.length }
    for (const gap of [...gapsBetween(names, newNames), toEnd]) {
      while (next < gap.start) changed.set(part.start + next++, newBlocks[other++]!.lines)
      if (other < gap.to) added.set(part.start + next, newBlocks.slice(other, gap.to))
      other = gap.to
      while (next < gap.end) changed.set(part.start + next++, [])
    }
  }
  return { changed, added }
}

function linesOnceInBoth(before: readonly string[], after: readonly string[]): ReadonlySet<string> {
  const places = placesOf(after, 0, after.length)
  const once = new Set<string>()
  for (const [line, place] of placesOf(before, 0, before.length))
    if (place >= 0 && (places.get(line) ?? -1) >= 0) once.add(line)
  return once
}

/** What each entity was called before: one with a new name has lines that only it had. */
function formerNames(
  former: readonly SourceBlock[],
  names: readonly string[],
  latter: readonly SourceBlock[],
  isTelling: (line: string) => boolean,
): readonly string[] {
  const newNames = latter.map(nameIn)
  const [known, kept] = [new Set(names), new Set(newNames)]
  const owners = new Map(
    former.flatMap(({ lines }, index) =>
      kept.has(names[index]!) ? [] : lines.map(line => [line, names[index]!] as const),
    ),
  )
  return newNames.map((name, index) => {
    const line = known.has(name)
      ? undefined
      : latter[index]!.lines.find(each => owners.has(each) && isTelling(each))
    return line === undefined ? name : owners.get(line)!
  })
}

/** Where a list has something else than another: what stands from `start` to `end` became what stands from `from` to `to`. */
interface Gap {
  readonly start: number
  readonly end: number
  readonly from: number
  readonly to: number
}

/** What stands once in both holds them together, and between that what repeats. */
function gapsBetween(before: readonly string[], after: readonly string[]): readonly Gap[] {
  const gaps: Gap[] = []
  const pending: Gap[] = [{ start: 0, end: before.length, from: 0, to: after.length }]
  let room = mostPairs
  for (let part = pending.pop(); part; part = pending.pop()) {
    let { start, end, from, to } = part
    while (start < end && from < to && before[start] === after[from]) {
      start++
      from++
    }
    if (start === end && from === to) continue
    const rest = { start, end, from, to }
    let pairs = singlePairs(before, after, rest)
    if (pairs.length === 0) {
      pairs = allPairs(before, after, rest, room)
      room -= pairs.length
    }
    const anchors = longestAscending(pairs)
    if (anchors.length === 0) {
      gaps.push(rest)
      continue
    }
    for (const [line, other] of anchors) {
      pending.push({ start, end: line, from, to: other })
      start = line
      from = other
    }
    pending.push({ start, end, from, to })
  }
  return gaps.toSorted((a, b) => a.start - b.start)
}

type Pair = readonly [number, number]

/** So many of what repeats are looked at in one comparison: more would take too long. */
const mostPairs = 1_000_000

/** The places of what stands once in each part. */
function singlePairs(
  before: readonly string[],
  after: readonly string[],
  { start, end, from, to }: Gap,
): readonly Pair[] {
  const places = placesOf(after, from, to)
  return [...placesOf(before, start, end)].flatMap(([text, item]) => {
    const place = places.get(text) ?? -1
    return item >= 0 && place >= 0 ? [[item, place] as const] : []
  })
}

/** Those of all equal items. Of the pairs of one item only one can be in a row that ascends. */
function allPairs(
  before: readonly string[],
  after: readonly string[],
  { start, end, from, to }: Gap,
  most: number,
): readonly Pair[] {
  const places = new Map<string, number[]>()
  for (let place = to - 1; place >= from; place--) {
    const known = places.get(after[place]!)
    if (known) known.push(place)
    else places.set(after[place]!, [place])
  }
  const pairs: Pair[] = []
  for (let item = start; item < end && pairs.length < most; item++)
    for (const place of places.get(before[item]!) ?? []) pairs.push([item, place])
  return pairs
}

/** Where each item stands; -1 for one that stands there several times. */
function placesOf(items: readonly string[], start: number, end: number): ReadonlyMap<string, number> {
  const places = new Map<string, number>()
  for (let item = start; item < end; item++) places.set(items[item]!, places.has(items[item]!) ? -1 : item)
  return places
}

/** As many as keep their order. */
function longestAscending(pairs: readonly Pair[]): readonly Pair[] {
  interface Link {
    readonly pair: Pair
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
  const row: Pair[] = []
  for (let link = ends.at(-1); link; link = link.before) row.push(link.pair)
  return row.toReversed()
}
