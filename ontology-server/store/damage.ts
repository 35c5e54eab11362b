import { constants, existsSync } from "node:fs"
import { copyFile, rm } from "node:fs/promises"
import { type BodyPosition, type LogEntry, readBodies } from "../disk/AppendLog.ts"
import type { LogRecord } from "./LogRecord.ts"
import { lengthBySign } from "./StoredText.ts"

/** What could not be read of an ontology's change log, or of its file, and that nobody has looked at yet. */
export interface Damage {
  /** What is damaged, for people. */
  readonly reason: string
  /** Where in the log it begins. */
  readonly from: number
  /** ISO 8601. */
  readonly foundAt: string
  /** Where the ontology's file from before the damage lies; missing when there is none. */
  readonly earlierFile?: string
}

export const damageReasons = {
  file: "This ontology's file was cut short on the disk.",
  /** What is left of it cannot be read. */
  wholeFile:
    "This ontology's file was cut short on the disk and cannot be read any more. It can be brought back from a backup.",
  log: "A part of this ontology's change history is damaged.",
} as const

export interface OldDamage {
  readonly count: number
  /** Behind this place nothing is old. */
  readonly upTo: number
}

/** Up to where nobody has to look at what is left of a damaged log any more. */
export function checkedTo(entries: readonly LogEntry<LogRecord>[]): number {
  return entries.reduce(
    (place, { head, body }) => (head.type === "checked" ? Math.max(place, head.upTo ?? body.offset) : place),
    -1,
  )
}

/** What a log told when the stored file got its text; all of it when that is unknown. A copy of the folder may have an older file. */
export function upToText(
  entries: readonly LogEntry<LogRecord>[],
  sign: string,
): readonly LogEntry<LogRecord>[] {
  for (let index = entries.length - 1; index >= 0; index--) {
    const { head } = entries[index]!
    // While the file got its text, others may have edited.
    if (head.type === "saves" && tellsOfText(head, sign)) return entries.slice(0, index)
    if (head.type !== "saved") continue
    if (head.to?.text === sign) return entries.slice(0, index + 1)
    if (head.from?.text === sign) return entries.slice(0, index)
    // Former saves do not tell what they have written.
    if (!head.to) break
  }
  return entries
}

/** Whether a line of a log tells of a text that the stored file has had, or was about to get. */
export function tellsOfText(head: LogRecord, sign: string): boolean {
  if (head.type === "saves") return head.from === sign || head.to === sign
  if (head.type === "cut") return head.text === sign
  return head.type === "saved" && (head.from?.text === sign || head.to?.text === sign)
}

/**
 * Whether a stored file whose text the log does not know has lost its end. Former logs did not learn of a text before the file had it,
 * so a kill may have kept them from knowing the last one.
 */
export function isCutShort(entries: readonly LogEntry<LogRecord>[], sign: string): boolean {
  const latest = entries.findLast(({ head }) => head.type === "saves")?.head
  if (latest?.type !== "saves") return false
  return lengthBySign(sign) < Math.max(lengthBySign(latest.from), lengthBySign(latest.to))
}

/** Whether a log has to learn what the stored file holds. One that tells of saves knows better what an older text lacks. */
export function isNewToLog(entries: readonly LogEntry<LogRecord>[], sign: string): boolean {
  if (entries.some(({ head }) => head.type === "saves")) return false
  const latest = entries.findLast(({ head }) => head.type === "saved")?.head
  return latest?.type !== "saved" || latest.to?.text === sign
}

/** The place of the last step that the stored file holds; its line may be damaged. */
export function heldTo(entries: readonly LogEntry<LogRecord>[], damagedAt: readonly number[]): number {
  const index = entries.findLastIndex(({ head }) => head.type === "saved")
  const saved = entries[index]
  if (saved?.head.type !== "saved") return -1
  const { auditId } = saved.head
  const before = entries.slice(0, index)
  const step = before.findLast(
    ({ head }) => head.type !== "saved" && "auditId" in head && head.auditId === auditId,
  )
  if (step) return step.body.offset
  const earlier = heldTo(before, damagedAt)
  return damagedAt.find(offset => offset > earlier && offset < saved.body.offset) ?? earlier
}

/** Damaged lines that nobody has been told of and that have cost nothing, because the file was saved before the damage. */
export function oldDamage(
  entries: readonly LogEntry<LogRecord>[],
  damagedAt: readonly number[],
  path: string,
): OldDamage | undefined {
  if (damagedAt.length === 0) return undefined
  const [checked, upTo] = [checkedTo(entries), heldTo(entries, damagedAt)]
  const count = damagedAt.filter(offset => offset > checked && offset <= upTo).length
  return count > 0 && !existsSync(asideOf(path)) ? { count, upTo } : undefined
}

/** `damagedAt` are the places of lines that could not be read; `path` is that of the stored file. */
export function damageIn(
  entries: readonly LogEntry<LogRecord>[],
  damagedAt: readonly number[],
  path: string,
): Damage | undefined {
  const checked = checkedTo(entries)
  const cut = entries.find(({ head, body }) => head.type === "cut" && body.offset > checked)
  const damaged = damagedAt.find(offset => offset > checked)
  const from = damaged ?? cut?.body.offset
  if (from === undefined) return undefined
  const saved = entries.findLast(({ head }) => head.type === "saved")?.body.offset ?? -1
  const isBefore = !cut && saved < from
  const earlierFile = existsSync(asideOf(path)) ? asideOf(path) : isBefore ? path : undefined
  return {
    reason: cut ? damageReasons.file : damageReasons.log,
    from,
    foundAt: new Date().toISOString(),
    ...(earlierFile !== undefined && { earlierFile }),
  }
}

/** The place of the first content that cannot be read. */
export async function firstUnreadable(
  log: string,
  bodies: readonly BodyPosition[],
): Promise<number | undefined> {
  for (const body of bodies) if ((await readBodies(log, [body]))[0] === undefined) return body.offset
  return undefined
}

/** Before a save writes over the file from before the damage, that is kept beside it. */
export async function keepEarlierFile(damage: Damage, path: string): Promise<Damage> {
  if (damage.earlierFile !== path) return damage
  await copyFile(path, asideOf(path), constants.COPYFILE_EXCL)
  return { ...damage, earlierFile: asideOf(path) }
}

export async function forgetEarlierFile(path: string): Promise<void> {
  await rm(asideOf(path), { force: true })
}

function asideOf(path: string): string {
  return `${path}.earlier`
}
