import { type LogEntry, readBodies } from "../disk/AppendLog.ts"
import type { AxiomChanges } from "../owl/axioms.ts"
import type { DraftTextRecord, LogRecord } from "../store/LogRecord.ts"
import { commentsBetween } from "../texts/readBack.ts"
import { parseWithComments } from "../texts/readWithComments.ts"
import { applyEdits, type TextEdit } from "../texts/TextEdit.ts"

/** What was typed into a text, and that text when the draft had none of its own before. */
interface LoggedTyping {
  readonly base?: string
  readonly edit: TextEdit
}

function isTyping(entry: LogEntry<LogRecord>): entry is LogEntry<DraftTextRecord> {
  return entry.head.type === "draftText"
}

/**
 * Until comments were axioms, a private draft's log kept the texts that its author had typed. This gives the comments in them that are
 * not public yet; undefined when there are none, or when what is left of the log does not tell them.
 */
export async function formerTypings(
  log: string,
  entries: readonly LogEntry<LogRecord>[],
  publishedUpTo: string,
): Promise<AxiomChanges | undefined> {
  const lines = entries.filter(isTyping)
  const typings = lines.slice(lines.findLastIndex(({ head }) => head.isForgotten) + 1)
  const last = typings.at(-1)
  if (!last || last.head.time <= publishedUpTo) return undefined
  const begin = typings.findLastIndex(({ head }) => head.version !== undefined)
  const published = typings.findLastIndex(({ head }) => head.time <= publishedUpTo)
  const bodies = typings.slice(Math.max(begin, 0)).map(({ body }) => body)
  const [first, ...others] = await readBodies<LoggedTyping>(log, bodies)
  const latest = others.length > 0 ? others.at(-1) : first
  if (first?.base === undefined || !latest) return undefined
  const base = Buffer.from(first.base)
  const before =
    published < begin ? base : applyEdits(base, [[first, ...others][published - begin]?.edit ?? first.edit])
  const after = applyEdits(base, [latest.edit])
  const comments = commentsBetween(parseWithComments(before).ontology, parseWithComments(after).ontology)
  return comments.added.length + comments.removed.length > 0 ? comments : undefined
}
