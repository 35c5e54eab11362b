import type { ImportQueueFigures } from "../../protocol/records.ts"
import { unwrapData } from "../core/apiClient.ts"
import { countOf } from "../core/countOf.ts"
import { readText } from "../core/readField.ts"
import { formatEta, formatTripleCount, humanizeImportMessage } from "./importMessages.ts"

/** A file's place in the server's import queue; position 0 is being processed now. */
interface QueueInfo {
  readonly inQueue: true
  readonly queuePosition: number
  readonly totalInQueue: number
  readonly estimatedWaitMs: number
}

/** What the library knows of one file's import. */
export interface ImportState extends Partial<QueueInfo> {
  readonly status: "IMPORTING" | "COMPLETED" | "FAILED"
  /** 0 to 100. */
  readonly progress: number
  readonly message: string
  /** Why the import failed, as the server says it. */
  readonly reason?: string | undefined
  /** Triples loaded so far. */
  readonly graphSize?: number | undefined
}

export interface ImportQueuePositionRecord {
  readonly inQueue?: boolean
  readonly status?: string
  readonly position?: number
  readonly totalInQueue?: number
  readonly estimatedWaitMs?: number
  readonly message?: string
}

/** The whole import queue; `projectId` is an import key here. */
export interface ImportQueueStatsRecord extends ImportQueueFigures {
  readonly activeProjectIds?: readonly string[]
  readonly queue?: readonly {
    readonly projectId: string
    readonly position: number
    readonly estimatedWaitTimeMs?: number
  }[]
}

/** The id under which the server keeps the ontology of a stored file. */
export function importKey(projectId: string, fileId: string): string {
  return `${projectId}--${fileId}`
}

/** An ontology that was stored without a project is one itself. */
export function projectOfFile(key: string): string | null {
  return key.split("--")[0] || null
}

export function fileIdIn(key: string): string | undefined {
  return key.split("--")[1]
}

/** The place of an import, from the server's answer about it, else from the state of the whole queue. */
export function resolveQueueInfo(
  key: string,
  position: ImportQueuePositionRecord | null,
  stats: Partial<ImportQueueStatsRecord> | null,
): QueueInfo | undefined {
  const queued = stats?.queuedImports ?? 0
  const place = (queuePosition = 0, estimatedWaitMs = 0, totalInQueue = queued): QueueInfo => ({
    inQueue: true,
    queuePosition,
    totalInQueue,
    estimatedWaitMs,
  })
  if (position?.inQueue) return place(position.position, position.estimatedWaitMs, position.totalInQueue)
  if (stats?.activeProjectIds?.includes(key)) return place()
  const entry = stats?.queue?.find(({ projectId }) => projectId === key)
  return entry && place(entry.position, entry.estimatedWaitTimeMs)
}

/** How an import is doing, in one line. */
export function formatImportStatus(
  progress: number,
  message: string | undefined,
  graphSize: number | undefined,
  queue: Partial<QueueInfo> | undefined,
): string {
  const position = queue?.inQueue ? (queue.queuePosition ?? 0) : undefined
  if (position) return describeWait(position, queue)

  const loaded = graphSize && graphSize > 0 ? `${formatTripleCount(graphSize)} loaded…` : ""
  const percent = progress > 0 ? `Importing… (${progress}%)` : ""
  const told = humanizeImportMessage(message)
  if (position === 0) return `Processing now — ${loaded || told || percent || "Processing…"}`
  if (loaded) return loaded
  return message ? told : percent || "Importing…"
}

function describeWait(position: number, queue: Partial<QueueInfo> | undefined): string {
  const ahead = position - 1
  const wait = formatEta(queue?.estimatedWaitMs)
  return [
    `Waiting in queue — position #${position}${ahead > 0 ? ` (${countOf(ahead, "file")} ahead)` : ""}`,
    wait && `est. ${wait}`,
    queue?.totalInQueue && `${queue.totalInQueue} total queued`,
  ]
    .filter(Boolean)
    .join(" · ")
}

const mebibyte = 1024 * 1024

/** The server reads 50 MiB a second on a quick machine; this leaves room for slow ones. */
export function estimateImportTime(bytes: number): string {
  const size = bytes / mebibyte
  if (size < 100) return "Usually a few seconds"
  return size < 500 ? "Usually under 1 minute" : "Usually 1–3 minutes"
}

/** The server's record of an import, whatever its age and wrapping. */
interface ImportRecord {
  readonly status: string
  readonly progress: number
  readonly message: string
  readonly reason: string | undefined
  readonly graphSize: number | undefined
}

export function readImportRecord(answer: unknown): ImportRecord {
  const record = unwrapData(unwrapData(answer))
  const message =
    readText(record, "statusMessage") ??
    readText(record, "message") ??
    readText(record.metadata, "message") ??
    ""
  return {
    status: readText(record, "status") ?? readText(record, "state") ?? "",
    progress: number(record.progress) ?? Number(/(\d+)%/.exec(message)?.[1] ?? 0),
    message,
    reason: readText(record, "errorMessage") ?? readText(record, "error"),
    graphSize: number(record.graphSize),
  }
}

/** What a record means for the file; nothing when it has no status. */
export function importStateOf(record: ImportRecord, queue: QueueInfo | undefined): ImportState | undefined {
  const { status, progress, message, reason, graphSize } = record
  if (!status) return undefined
  if (status === "COMPLETED") return { status, progress: 100, message: "", graphSize }
  if (status === "ERROR" || status === "FAILED") {
    return { status: "FAILED", progress: 0, message: "Import failed", reason }
  }
  return {
    status: "IMPORTING",
    progress,
    graphSize,
    message: formatImportStatus(progress, message, graphSize, queue),
    ...queue,
  }
}

function number(value: unknown): number | undefined {
  return typeof value === "number" && Number.isFinite(value) ? value : undefined
}
