/*
 * Turns each change in the import queue into messages: how far that import is, the place of every
 * import running or waiting, and figures for the whole queue. Each message is built from the
 * queue's present state. While an import runs, a loop repeats its progress between the queue's own
 * calls.
 */
import { setTimeout as wait } from "node:timers/promises"
import type { ImportQueueStatus, ImportStatusRecord } from "../../protocol/records.ts"
import type { ImportQueue, ImportRecord } from "../imports/ImportQueue.ts"
import { messageFor, progressOf, queueWords } from "../imports/importWords.ts"
import type { ProjectStore } from "../projects/ProjectStore.ts"
import type { Live } from "./Live.ts"

const progressInterval = 1_000

const events = {
  waiting: { type: "IMPORT_STARTED", status: "PROCESSING" },
  running: { type: "IMPORT_PROGRESS", status: "PROCESSING" },
  done: { type: "IMPORT_COMPLETED", status: "COMPLETED" },
  failed: { type: "IMPORT_FAILED", status: "FAILED" },
} as const satisfies Record<ImportRecord["state"], Pick<ImportStatusRecord, "type" | "status">>

/** Tells how far imports are, and whose turn it is. */
export function tellImports(
  imports: ImportQueue,
  projects: ProjectStore,
  live: Pick<Live, "isHeard" | "tell">,
): void {
  const tellImport = (id: string) => {
    const record = imports.get(id)
    if (!record) return
    const message = messageFor(record)
    live.tell("/topic/import/{pid}", id, {
      ...events[record.state],
      projectId: id,
      progress: progressOf(record),
      filename: projects.find(id)?.name,
      metadata: { message, ...(record.state === "failed" && { error: message }) },
    })
  }
  const tellPlace = (id: string) => {
    const record = imports.get(id)
    if (record) live.tell("/topic/queue/{pid}", id, placeOf(imports, id, record))
  }
  const tellProgress = async (id: string) => {
    // The state is read again after the pause, because the import may have ended meanwhile; its
    // end would then be told twice. The timer does not keep the process alive.
    while (imports.get(id)?.state === "running") {
      await wait(progressInterval, undefined, { ref: false })
      if (imports.get(id)?.state === "running") tellImport(id)
    }
  }

  imports.follow(id => {
    tellImport(id)
    // One import that starts or ends moves the others, so all places are told again. The changed
    // id is added because a finished import is in neither list, and the set keeps it from being
    // told twice.
    for (const each of new Set([id, ...imports.running, ...imports.waiting])) tellPlace(each)
    live.tell("/topic/queue/stats", "", {
      queueStats: {
        activeImports: imports.running.length,
        queuedImports: imports.waiting.length,
        averageProcessingTimeMs: imports.averageTime,
      },
    })
    if (imports.get(id)?.state === "running") void tellProgress(id)
  })
}

function placeOf(imports: ImportQueue, projectId: string, record: ImportRecord): ImportQueueStatus {
  // Counted from 1: the first in the waiting list has index 0 and position 1. Imports that are not
  // waiting have 0.
  const queuePosition = record.state === "waiting" ? imports.waiting.indexOf(projectId) + 1 : 0
  return {
    projectId,
    status: queueWords[record.state],
    queuePosition,
    totalInQueue: imports.waiting.length,
    estimatedWaitTimeMs: imports.estimatedWait(queuePosition),
    message: messageFor(record),
  }
}
