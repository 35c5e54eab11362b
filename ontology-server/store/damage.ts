import { constants, existsSync } from "node:fs"
import { copyFile, readFile, rm } from "node:fs/promises"
import { type BodyPosition, type LogEntry, readBodies } from "../disk/AppendLog.ts"
import { inUtf8 } from "../owl/decodeText.ts"
import { EditedText } from "../texts/EditedText.ts"
import type { LogRecord } from "./LogRecord.ts"
import { beginningsOf, lengthBySign } from "./StoredText.ts"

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

/** Whether a line of a log tells of the moment when the stored file got a text, or was about to. */
export function makesText(head: LogRecord, sign: string): boolean {
  return (head.type === "saves" && head.to === sign) || (head.type === "saved" && head.to?.text === sign)
}

/** Whether it tells of the text in any way. */
export function tellsOfText(head: LogRecord, sign: string): boolean {
  if (head.type === "cut") return head.text === sign
  const isLeft =
    (head.type === "saves" && head.from === sign) || (head.type === "saved" && head.from?.text === sign)
  return isLeft || makesText(head, sign)
}

/**
 * Whether a stored file whose text the log does not know is what is left of the latest one. Former logs did not learn of a text before
 * the file had it, so a kill may have kept them from knowing the last one.
 */
export async function isCutShort(
  entries: readonly LogEntry<LogRecord>[],
  { path, sign }: { readonly path: string; readonly sign: string },
): Promise<boolean> {
  const saves = entries.flatMap(({ head }) => (head.type === "saves" ? [head] : []))
  const latest = saves.at(-1)
  // A kill may have left the text before.
  const whole = saves.filter(({ to }) => to === latest?.to || to === latest?.from)
  const longer = whole.filter(({ to }) => lengthBySign(sign) < lengthBySign(to))
  if (longer.length === 0) return false
  const left = EditedText.of(inUtf8(await readFile(path)))
  for (const { to, beginnings } of longer) {
    const sums = await beginningsOf(left, lengthBySign(to))
    if (!beginnings || sums.every((sum, index) => sum === beginnings[index])) return true
  }
  return false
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
