/*
 * Finds out the state of an import by asking up to four routes in turn, going on only while the
 * answers so far decide nothing. A request that fails, is refused or cannot be parsed counts as no
 * answer, so the outcome `failed` comes only from a status that the server reported.
 */
import { routeAddress } from "../../protocol/routes/routeAddress.ts"
import { askServer } from "./askServer.ts"
import type { HostSurroundings } from "./HostSurroundings.ts"

export type ImportOutcome =
  | { readonly kind: "done" }
  | { readonly kind: "undecided" }
  | { readonly kind: "failed"; readonly reason?: string | undefined }
  | { readonly kind: "progress"; readonly progress: number; readonly message: string }

/**
 * One shape for the answers of all the routes, hence the optional fields.
 */
interface Answer {
  readonly status?: string
  readonly progress?: number
  readonly statusMessage?: string
  readonly errorMessage?: string
  readonly owlapiReady?: boolean
  readonly data?: { readonly status?: string }
  readonly classes?: unknown
}

/**
 * How far an import is. The import queue knows best; where it cannot be asked, the ontology's own state tells
 * whether it can be worked with.
 */
export async function checkImportStatus(
  projectId: string,
  surroundings: Pick<HostSurroundings, "DESKTOP_API" | "request" | "localStorage">,
): Promise<ImportOutcome> {
  const params = { id: projectId }
  const ask = async (path: string): Promise<Answer | null> => {
    try {
      const answer = await askServer(surroundings, path)
      // Awaited here so that a body that is not JSON also ends in the catch.
      return answer.ok ? await answer.json() : null
    } catch {
      return null
    }
  }

  const queue = await ask(routeAddress("GET /api/import-queue/status/{id}", { params }))
  if (queue) {
    // An answer without a status counts as not queued and so as done. A status such as
    // "PROCESSING" with progress 40 gives progress 40 and, without a message, the text
    // "Importing…".
    const { status = "NOT_IN_QUEUE", progress = 0, statusMessage } = queue
    if (status === "COMPLETED" || status === "NOT_IN_QUEUE") return { kind: "done" }
    if (status === "FAILED") return { kind: "failed", reason: statusMessage }
    return { kind: "progress", progress, message: statusMessage || "Importing…" }
  }

  const cache = await ask(routeAddress("GET /api/ontology/cache-status/{id}", { params }))
  if (cache?.owlapiReady === true) return { kind: "done" }

  const ontology = await ask(routeAddress("GET /api/ontology/status/{id}", { params }))
  // The status may lie under `data` or at the top; the nested one wins.
  const status = ontology?.data?.status ?? ontology?.status
  if (status === "ERROR" || status === "FAILED") return { kind: "failed", reason: ontology?.errorMessage }
  if (status === "COMPLETED") return { kind: "done" }

  const firstClasses = { params: { pid: projectId }, query: { limit: 5 } }
  const top = await ask(routeAddress("GET /api/ontology/classes/top-level/{pid}", firstClasses))
  // The list may be the answer itself. One class is enough for done; an empty list proves nothing.
  const classes = top?.classes ?? top
  return { kind: Array.isArray(classes) && classes.length > 0 ? "done" : "undecided" }
}
