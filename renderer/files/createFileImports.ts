import { createStore, type StoreApi } from "zustand/vanilla"
import type { ImportQueueFigures, ImportQueueStatus } from "../../protocol/records.ts"
import { ApiError, apiClient } from "../core/apiClient.ts"
import {
  formatImportStatus,
  type ImportQueueStatsRecord,
  type ImportState,
  importKey,
  importStateOf,
  readImportRecord,
  resolveQueueInfo,
} from "./fileImports.ts"
import type { ProjectFile } from "./projectFiles.ts"

interface FileImportsState {
  /** By file id; a file without an entry has had no import since the page was opened. */
  readonly imports: ReadonlyMap<string, ImportState>
  /** How busy the server is, while any of the files is being imported. */
  readonly queue: Pick<ImportQueueFigures, "activeImports" | "queuedImports"> | null
}

/** One file's polling. Answers may overtake each other, so every question has a number. */
interface Poll {
  timer?: ReturnType<typeof setTimeout>
  asked: number
  answered: number
  isOver: boolean
}

/** In milliseconds. Small files are done at once, so the first questions come sooner. */
const firstPause = 400
const longestPause = 3000

interface FileImports extends StoreApi<FileImportsState> {
  /** Imports a file; with `skipPost` it only follows an import that runs already. */
  startFileImport(file: Pick<ProjectFile, "id">, skipPost?: boolean): Promise<void>
  /** Shows what has become of earlier imports, and follows those that still run. */
  resumeImportPolls(files: readonly ProjectFile[]): Promise<void>
  takeQueueStatus(status: ImportQueueStatus): void
  /** The file is gone. */
  forget(fileId: string): void
  stop(): void
}

/** Imports the files of one project and follows them until it is stopped; the server goes on by itself. */
export function createFileImports(projectId: string, workspaceId: string | undefined): FileImports {
  const store = createStore<FileImportsState>(() => ({ imports: new Map(), queue: null }))
  const polls = new Map<string, Poll>()
  let lastStats: Partial<ImportQueueStatsRecord> | null = null
  let isStopped = false

  function show(fileId: string, state: ImportState | null): void {
    store.setState(({ imports, queue }) => {
      const next = new Map(imports)
      if (state) next.set(fileId, state)
      else next.delete(fileId)
      const isBusy = [...next.values()].some(({ status }) => status === "IMPORTING")
      return { imports: next, queue: isBusy ? queue : null }
    })
  }

  function endPoll(fileId: string): void {
    const poll = polls.get(fileId)
    if (!poll) return
    poll.isOver = true
    clearTimeout(poll.timer)
    polls.delete(fileId)
  }

  function takeStats(stats: Partial<ImportQueueStatsRecord> | null): void {
    if (typeof stats?.activeImports !== "number") return
    lastStats = stats
    store.setState({ queue: { activeImports: stats.activeImports, queuedImports: stats.queuedImports ?? 0 } })
  }

  async function pollImportStatus(fileId: string, poll: Poll): Promise<void> {
    poll.asked += 1
    const turn = poll.asked
    const isLate = () => poll.isOver || turn < poll.answered
    const key = importKey(projectId, fileId)
    try {
      const [answer, position, stats] = await Promise.all([
        apiClient.request("GET /api/ontology/status/{id}", { params: { id: key } }),
        optional(apiClient.request("GET /api/import-queue/position/{id}", { params: { id: key } })),
        readQueue(),
      ])
      if (isLate()) return
      poll.answered = turn
      takeStats(stats)
      const state = importStateOf(readImportRecord(answer), resolveQueueInfo(key, position, lastStats))
      if (!state) return
      if (state.status !== "IMPORTING") endPoll(fileId)
      show(fileId, state)
    } catch (error) {
      // Any other failure passes: the next question comes soon.
      if (isLate() || !(error instanceof ApiError && error.status === 404)) return
      endPoll(fileId)
      show(fileId, { status: "FAILED", progress: 0, message: "Import record not found" })
    }
  }

  /** Asks again and again, whether or not the last answer has come. */
  function pollAfter(pause: number, fileId: string, poll: Poll): void {
    if (poll.isOver) return
    poll.timer = setTimeout(() => {
      void pollImportStatus(fileId, poll)
      pollAfter(Math.min(longestPause, pause * 2), fileId, poll)
    }, pause)
  }

  async function startFileImport({ id }: Pick<ProjectFile, "id">, skipPost = false): Promise<void> {
    if (isStopped) return
    endPoll(id)
    const poll: Poll = { asked: 0, answered: 0, isOver: false }
    polls.set(id, poll)
    const message = skipPost ? "Import in progress…" : "Starting import…"
    show(id, { status: "IMPORTING", progress: 0, message })
    if (!skipPost) {
      const query = {
        fileId: id,
        parentProjectId: projectId,
        workspaceId: workspaceId ?? "",
        action: "replace",
      }
      const params = { id: importKey(projectId, id) }
      try {
        await apiClient.request("POST /api/ontology/upload-by-file-ref/{id}", { params, query })
      } catch (error) {
        console.warn("[ProjectLibrary] The import could not be triggered; its record tells more:", error)
      }
    }
    await pollImportStatus(id, poll)
    pollAfter(firstPause, id, poll)
  }

  return {
    ...store,
    startFileImport,

    async resumeImportPolls(files) {
      for (const { id, importFailure: reason } of files)
        if (reason && !store.getState().imports.has(id))
          show(id, { status: "FAILED", progress: 0, message: "Import failed", reason })
      // The queue names every import that waits or runs, so that hundreds of idle files cost one question.
      const stats = await readQueue()
      const running = new Set([
        ...(stats?.activeProjectIds ?? []),
        ...(stats?.queue ?? []).map(entry => entry.projectId),
      ])
      const isRunning = ({ id }: ProjectFile) => running.has(importKey(projectId, id)) && !polls.has(id)
      await Promise.all(files.filter(isRunning).map(file => startFileImport(file, true)))
    },

    takeQueueStatus({ projectId: key, queuePosition, totalInQueue, estimatedWaitTimeMs, message }) {
      if (!key.startsWith(`${projectId}--`)) return
      const fileId = key.slice(projectId.length + 2)
      const state = store.getState().imports.get(fileId)
      if (state?.status !== "IMPORTING") return
      const position = {
        inQueue: true,
        ...(queuePosition !== undefined && { position: queuePosition }),
        ...(totalInQueue !== undefined && { totalInQueue }),
        ...(estimatedWaitTimeMs !== undefined && { estimatedWaitMs: estimatedWaitTimeMs }),
      }
      const queue = resolveQueueInfo(key, position, lastStats)
      const { progress, graphSize } = state
      const text = formatImportStatus(progress, message || state.message, graphSize, queue)
      show(fileId, { ...state, ...queue, message: text })
    },

    forget(fileId) {
      endPoll(fileId)
      show(fileId, null)
    },

    stop() {
      isStopped = true
      for (const fileId of [...polls.keys()]) endPoll(fileId)
    },
  }
}

/** An answer that only adds to others; null when it cannot be had. */
function optional<Answer>(answer: Promise<Answer>): Promise<Answer | null> {
  return answer.catch(() => null)
}

function readQueue() {
  return optional(apiClient.request("GET /api/import-queue/stats"))
}
