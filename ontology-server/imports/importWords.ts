/*
 * Turns the state of an import record into the status words, percentage and message that are shown
 * for it.
 */
import type { ImportRecord } from "./ImportQueue.ts"

/** The states of an import as the page knows them. */
export const importWords = {
  waiting: "PROCESSING",
  running: "PROCESSING",
  done: "COMPLETED",
  failed: "ERROR",
} as const

export const queueWords = {
  waiting: "QUEUED",
  running: "PROCESSING",
  done: "COMPLETED",
  failed: "FAILED",
} as const

/**
 * Started 3 s ago with 4 s expected gives 75. An overdue import stays at 95 until its state
 * changes, and `startTime` must come from `performance.now()` too.
 */
export function progressOf(record: ImportRecord): number {
  if (record.state !== "running") return record.state === "done" ? 100 : 0
  const { startTime, expectedTime } = record
  return Math.min(95, Math.round((100 * (performance.now() - startTime)) / Math.max(1, expectedTime)))
}

export function messageFor(record: ImportRecord): string {
  switch (record.state) {
    case "waiting":
      return "Waiting for other imports…"
    case "running":
      return "Reading the ontology…"
    case "done":
      return "Import completed"
    case "failed":
      return record.reason
  }
}
