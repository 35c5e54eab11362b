import { type BodyPosition, inRuns, lengthOf, readBodies, readBody } from "../disk/AppendLog.ts"
import type { AxiomTable } from "../owl/AxiomTable.ts"
import type { AxiomChanges } from "../owl/axioms.ts"
import { opposite } from "./makeChanges.ts"
import { axiomsOf, type NumberedChanges } from "./numberedChanges.ts"
import type { NamesThen } from "./renames.ts"
import { underPresentNames } from "./underLaterNames.ts"

/**
 * The axioms that each part of a change set added and removed. Very many of them stay where they lie in the change log,
 * or, on their way there, the JSON text that they are in it; in private drafts they are numbers of the table.
 */
export type LoggedContent =
  readonly AxiomChanges[] | BodyPosition | Uint8Array | { readonly numbered: readonly NumberedChanges[] }

/** Longer texts are only read in a thread of their own. */
export const longestAtOnce = 2_000_000

/** Reads what is no trouble to read. */
export async function readShort(log: string, content: LoggedContent): Promise<LoggedContent> {
  return "offset" in content && lengthOf([content]) <= longestAtOnce ? readBody(log, content) : content
}

/** The same for several, most of which may follow each other in the log. */
export async function readEachShort(
  log: string,
  contents: readonly LoggedContent[],
): Promise<readonly LoggedContent[]> {
  const places = contents.filter(content => "offset" in content && lengthOf([content]) <= longestAtOnce)
  const read = new Map<LoggedContent, readonly AxiomChanges[]>()
  for (const run of inRuns(places as readonly BodyPosition[], longestAtOnce))
    for (const [index, changes] of (await readBodies<readonly AxiomChanges[]>(log, run)).entries())
      read.set(run[index]!, changes ?? (await readBody(log, run[index]!)))
  return contents.map(content => read.get(content) ?? content)
}

export function isRead(content: LoggedContent): content is readonly AxiomChanges[] {
  return Array.isArray(content)
}

export async function readAll(
  log: string,
  content: LoggedContent,
  table: AxiomTable,
): Promise<readonly AxiomChanges[]> {
  if (content instanceof Uint8Array) return JSON.parse(Buffer.from(content).toString())
  if ("numbered" in content) return content.numbered.map(changes => axiomsOf(table, changes))
  return "offset" in content ? readBody(log, content) : content
}

/** Changes that were made or taken back after others. */
export interface LaterContent {
  readonly content: LoggedContent
  readonly undone: ReadonlySet<number>
  /** Means the parts that were undone, else those in force. */
  readonly isTakenBack: boolean
  /** Missing when these are the names by which things go. */
  readonly names?: NamesThen
}

/** What is read of it already, by present names: then a renaming changes nothing. */
export function changesIn({ content, undone, isTakenBack, names }: LaterContent): readonly AxiomChanges[] {
  if (!isRead(content)) return []
  const written = content.filter((_, part) => undone.has(part) === isTakenBack)
  const changes = names ? written.map(each => underPresentNames(each, names)) : written
  return isTakenBack ? changes.map(opposite) : changes
}
