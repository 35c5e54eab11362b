import { constants, existsSync } from "node:fs"
import { copyFile, rm } from "node:fs/promises"
import { type BodyPosition, type LogEntry, readBodies } from "./AppendLog.ts"
import type { LogRecord } from "./ChangeSet.ts"

/** A part of an ontology's change log that could not be read, and that nobody has looked at yet. */
export interface Damage {
  /** Where in the log it begins. */
  readonly from: number
  /** ISO 8601. */
  readonly foundAt: string
  /** Where the ontology's file from before the damage lies; missing when there is none. */
  readonly earlierFile?: string
}

/** Up to where somebody has looked at what is left of a damaged log. */
export function checkedTo(entries: readonly LogEntry<LogRecord>[]): number {
  return entries.findLast(({ head }) => head.type === "checked")?.body.offset ?? -1
}

/** `damagedAt` are the places of lines that could not be read; `path` is that of the stored file. */
export function damageIn(
  entries: readonly LogEntry<LogRecord>[],
  damagedAt: readonly number[],
  path: string,
): Damage | undefined {
  const checked = checkedTo(entries)
  const from = damagedAt.find(offset => offset > checked)
  if (from === undefined) return undefined
  const saved = entries.findLast(({ head }) => head.type === "saved")?.body.offset ?? -1
  const earlierFile = existsSync(asideOf(path)) ? asideOf(path) : saved < from ? path : undefined
  return { from, foundAt: new Date().toISOString(), ...(earlierFile !== undefined && { earlierFile }) }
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
