import { compareSources, mergeSources, type SourceDifference } from "../../protocol/compareSources.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { Ontology, type PackedOntology } from "../owl/Ontology.ts"
import { bufferOn } from "../owl/ontologyTasks.ts"
import { tasksOf } from "../owl/runInThread.ts"
import { layOut, longestAtOnce } from "./changeText.ts"
import { type ChangedComments, changedComments, keepComments } from "./keepComments.ts"
import { bringUpToDate } from "./patchText.ts"

/** A text that somebody has typed, and the one it was typed into. */
export interface TextsToMerge {
  readonly base: Buffer
  readonly typed: Buffer
  /** What others have made of the base meanwhile; missing when that is nothing. */
  readonly latest?: Buffer | undefined
}

const inThread = tasksOf<typeof threadTasks>(new URL("./mergeTexts.ts", import.meta.url))

export const threadTasks = {
  merge(
    [base, typed, latest]: readonly Uint8Array[],
    format: OntologyFormat,
    ontology: PackedOntology,
  ): Uint8Array {
    const texts = { base: bufferOn(base!), typed: bufferOn(typed!), latest: latest && bufferOn(latest) }
    return merge(texts, format, new Ontology(ontology))
  },

  bringUpToDate(text: Uint8Array, format: OntologyFormat, ontology: PackedOntology): Uint8Array | undefined {
    return upToDate(bufferOn(text), format, new Ontology(ontology))
  },

  comments(base: Uint8Array, typed: Uint8Array, format: OntologyFormat): ChangedComments {
    return changedComments(bufferOn(base), bufferOn(typed), format)
  },
}

/** A text with its comments for what an ontology says at the moment of the call; undefined when that cannot be proved. */
export async function textOf(
  text: Buffer,
  format: OntologyFormat,
  ontology: Ontology,
): Promise<Buffer | undefined> {
  if (text.length <= longestAtOnce) return upToDate(text, format, ontology)
  const now = await inThread("bringUpToDate", Uint8Array.from(text), format, ontology.pack(false))
  return now && bufferOn(now)
}

/** Which comments were typed, and which taken away. */
export async function typedComments(
  { base, typed }: TextsToMerge,
  format: OntologyFormat,
): Promise<ChangedComments> {
  return typed.length <= longestAtOnce
    ? changedComments(base, typed, format)
    : inThread("comments", Uint8Array.from(base), Uint8Array.from(typed), format)
}

/**
 * The text for what an ontology says at the moment of the call, with the comments and the layout that somebody has typed, and with
 * those of others.
 */
export async function mergeTexts(
  texts: TextsToMerge,
  format: OntologyFormat,
  ontology: Ontology,
): Promise<Buffer> {
  const { base, typed, latest } = texts
  if (typed.length <= longestAtOnce) return merge(texts, format, ontology)
  const all = latest ? [base, typed, latest] : [base, typed]
  return bufferOn(await inThread("merge", all, format, ontology.pack(false)))
}

function upToDate(text: Buffer, format: OntologyFormat, ontology: Ontology): Buffer | undefined {
  return orNothing(() => bringUpToDate(text, format, ontology))
}

function merge({ base, typed, latest }: TextsToMerge, format: OntologyFormat, ontology: Ontology): Buffer {
  const now = (text: Buffer) => upToDate(text, format, ontology)
  const laidOut = (text: Buffer) => Buffer.from(layOut(text, format, ontology).text)
  const isAlone = !latest || latest.equals(base) || latest.equals(typed)
  if (isAlone) return now(typed) ?? laidOut(typed)
  // What was typed together stays together: a comment, and the new class below it.
  const joined = joinLines(base, typed, latest)
  const whole = joined && saysNothingTwice(joined, base, typed, latest, false) && now(joined)
  if (whole) return whole
  const mine = now(typed)
  const theirs = now(latest) ?? laidOut(latest)
  const before = now(base)
  // Now all say the same, so that they differ in comments and layout alone.
  if (mine && before) {
    const comparison = compareSources(before.toString(), mine.toString(), theirs.toString())
    const known = new Set(comparison.base)
    const differences = inPlaces(comparison.differences).map(difference => {
      if (difference.changedBy !== "both") return difference
      const lines = comparison.base.slice(difference.start, difference.end)
      return { ...difference, latest: withBoth(lines, difference, known) }
    })
    const merged = mergeSources({ ...comparison, differences }, ({ changedBy }) => changedBy === "me")
    const whole = Buffer.from(merged)
    const proved = saysNothingTwice(whole, before, mine, theirs, true) && now(whole)
    if (proved) return proved
  }
  return now(orNothing(() => keepComments(typed, theirs, format, ontology, base)) ?? theirs) ?? theirs
}

/** No fault in here may keep anybody from publishing. */
function orNothing(work: () => Buffer | undefined): Buffer | undefined {
  try {
    return work()
  } catch (error) {
    console.error("What was typed could not be brought into another text:", error)
    return undefined
  }
}

/** All that two people have made of a text; undefined when both have changed the same lines. */
function joinLines(base: Buffer, typed: Buffer, latest: Buffer): Buffer | undefined {
  const comparison = compareSources(base.toString(), typed.toString(), latest.toString())
  const differences: SourceDifference[] = []
  for (const difference of comparison.differences) {
    if (difference.changedBy === "both") return undefined
    const last = differences.at(-1)
    // Only what was put into one place can end where it begins.
    if (last?.start !== difference.end) differences.push(difference)
    else {
      const mine = [...last.mine, ...difference.mine]
      const latest = withNew([...last.latest, ...difference.latest], mine)
      differences[differences.length - 1] = { ...last, latest, changedBy: "others" }
    }
  }
  return Buffer.from(mergeSources({ ...comparison, differences }, ({ changedBy }) => changedBy === "me"))
}

/** New lines of two people: each one's together, and once what both have. */
function withNew(latest: readonly string[], mine: readonly string[]): readonly string[] {
  const isShared = mine.some(line => line.trim() !== "" && latest.includes(line))
  if (!isShared) return latest.toSpliced(lastComment(latest), 0, ...mine)
  const text = latest.join("\n")
  const comparison = compareSources(text, mine.join("\n"), text)
  const differences = comparison.differences.map(difference => ({
    ...difference,
    mine: [...comparison.base.slice(difference.start, difference.end), ...difference.mine],
  }))
  return mergeSources({ ...comparison, differences }, () => true).split("\n")
}

/** Where the comment begins that belongs to what stands below these lines. */
function lastComment(lines: readonly string[]): number {
  for (let start = lines.length; ; ) {
    const isXml = lines[start - 1]?.trimEnd().endsWith("-->")
    const begin = isXml ? lines.slice(0, start).findLastIndex(line => line.includes("<!--")) : start - 1
    if (!/^\s*(?:[#!]|<!--)/.test(lines[begin] ?? "")) return start
    start = begin
  }
}

/** What two people have put side by side is one difference: it may be the same in part. */
function inPlaces(differences: readonly SourceDifference[]): readonly SourceDifference[] {
  const places: SourceDifference[] = []
  for (const difference of differences) {
    const { start, end, mine, latest } = difference
    const last = places.at(-1)
    if (last?.end !== start) places.push(difference)
    else
      places[places.length - 1] = {
        start: last.start,
        end,
        mine: [...last.mine, ...mine],
        latest: [...last.latest, ...latest],
        changedBy: last.changedBy === difference.changedBy ? last.changedBy : "both",
      }
  }
  return places
}

/** What others have made of some lines, without those that were taken away here, and with the new ones where they stood. */
function withBoth(
  base: readonly string[],
  { mine, latest }: SourceDifference,
  known: ReadonlySet<string>,
): readonly string[] {
  const merged = latest.filter(line => mine.includes(line) || !base.includes(line))
  for (const [place, line] of mine.entries()) {
    if (base.includes(line) || latest.includes(line)) continue
    const next = mine.slice(place + 1).find(other => merged.includes(other))
    // What has only moved is no comment, and must not come between one and what stands below it.
    const end = known.has(line) ? 0 : merged.length
    merged.splice(next === undefined ? end : merged.indexOf(next), 0, line)
  }
  return merged
}

/**
 * Both may have moved the same to different places, or have the same new class there. `mayBeAlike` allows it for what is new to the
 * base: then that is only comments.
 */
function saysNothingTwice(
  merged: Buffer,
  base: Buffer,
  mine: Buffer,
  theirs: Buffer,
  mayBeAlike: boolean,
): boolean {
  const [before, own, others] = [base, mine, theirs].map(countLines)
  return [...countLines(merged)].every(([line, count]) => {
    const [known = 0, here = 0, there = 0] = [before, own, others].map(lines => lines?.get(line))
    const both = known > 0 || mayBeAlike ? here + there - known : 0
    return count <= Math.max(here, there, both)
  })
}

function countLines(text: Buffer): ReadonlyMap<string, number> {
  const counts = new Map<string, number>()
  for (const line of text.toString().split("\n"))
    if (line.trim() !== "") counts.set(line, (counts.get(line) ?? 0) + 1)
  return counts
}
