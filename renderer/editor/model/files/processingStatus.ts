/*
 * Asks the server how far an ontology is and turns the answers into one verdict on whether it can
 * be loaded. waitForProjectReady polls, and readStatus judges each answer, writes the progress
 * into the screen's state and returns null as long as polling should go on. Once the deadline has
 * passed, a state that would have meant waiting becomes a failure with an error text.
 */
import { apiClient } from "../../../core/apiClient.ts"
import { isDesktopApp } from "../../../core/hostEnvironment.ts"
import { failureStatus, fieldIn, numberIn, textIn } from "../../../core/serverAnswers.ts"
import { humanizeImportMessage, importStageMessage } from "../../../files/importMessages.ts"
import type { ScreenRequest } from "../requests.ts"

interface ProjectReadiness {
  readonly ready: boolean
  readonly status: string
  readonly error?: string
}

/**
 * In milliseconds, so fifteen minutes. It is compared only when an answer is judged, so the last
 * round may end a little later.
 */
const patience = 900_000

/** The server's record of how far reading or importing an ontology is. */
export function fetchProcessingStatus(projectId: string, signal?: AbortSignal): Promise<unknown> {
  return apiClient.request("GET /api/ontology/status/{id}", {
    params: { id: projectId },
    ...(signal && { signal }),
  })
}

/** Waits until the server has processed a file; null when it is no longer wanted. */
export async function waitForProjectReady(request: ScreenRequest): Promise<ProjectReadiness | null> {
  const deadline = Date.now() + patience
  // The pause grows by half each round up to this limit: 200, 300, then 400 on the desktop; 200,
  // 300, 450, 675 and so on up to 2000 elsewhere.
  const longestWait = isDesktopApp() ? 400 : 2000
  // A small file is ready at once; a large one is asked for less often.
  for (let wait = 200; ; wait = Math.min(longestWait, wait * 1.5)) {
    let answer: unknown
    try {
      answer = await request.answer(fetchProcessingStatus(request.projectId, request.signal))
    } catch (error) {
      // Without a record nobody has asked for this file yet, and a broken status says nothing about the ontology.
      if (failureStatus(error) === 404) return { ready: true, status: "NOT_REGISTERED" }
      console.warn("[Dashboard] Could not read the processing status:", error)
      return { ready: true, status: "UNKNOWN" }
    }
    // No answer ends the waiting without a verdict, as does a pause that is cut short below.
    // Callers must take null as neither ready nor failed.
    if (!answer) return null
    const readiness = readStatus(request, answer, Date.now() > deadline)
    if (readiness) return readiness
    if (!(await request.pause(wait))) return null
  }
}

/** Null while it is worth waiting. */
function readStatus(request: ScreenRequest, answer: unknown, isLate: boolean): ProjectReadiness | null {
  // A missing status becomes text as well, matches no case and ends in the default branch.
  const status = String(fieldIn(answer, "status"))
  switch (status) {
    case "COMPLETED": {
      const hasClasses = (numberIn(answer, "topLevelClasses") ?? 0) > 0
      // graphReady decides when it is present, even when it is false; the size is looked at only
      // without it.
      const isGraphReady = fieldIn(answer, "graphReady") ?? (numberIn(answer, "graphSize") ?? 0) > 0
      const isWarming = isGraphReady || fieldIn(answer, "hierarchyWarming")
      // With a graph of size 5, no top-level classes and no hierarchyReady, the waiting goes on.
      // With nothing in the graph and nothing warming, the file counts as ready, since an empty
      // ontology would otherwise be waited for until the deadline.
      if (fieldIn(answer, "hierarchyReady") || hasClasses || !isWarming) {
        request.set({ loadingStatusMessage: "" })
        return { ready: true, status }
      }
      const message = humanizeImportMessage(textIn(answer, "statusMessage"))
      request.set({ loadingStatusMessage: message || "Loading class hierarchy…", isLoadingClasses: true })
      if (!isLate) return null
      const error =
        "Class hierarchy is still building. The file is large — try opening it again in a few minutes."
      return { ready: false, status: "HIERARCHY_WARMING", error }
    }
    case "ERROR": {
      const error = textIn(answer, "errorMessage") ?? textIn(answer, "error") ?? "Import failed"
      return { ready: false, status, error }
    }
    case "PROCESSING": {
      const progress = numberIn(answer, "progress")
      const stage = importStageMessage(textIn(answer, "stage"), textIn(answer, "statusMessage"))
      // With a progress of 40 the text ends in "(40%)"; without a number, the stage stands alone.
      request.set({
        loadingStatusMessage: progress === undefined ? stage : `${stage} (${progress}%)`,
        isLoadingOntology: true,
      })
      if (!isLate) return null
      const error =
        "Processing is taking longer than expected. The file is large — please check back in a few minutes."
      return { ready: false, status, error }
    }
    default:
      // A status that is not known here does not block the file; loading it will show whether it
      // can be read.
      console.warn("[Dashboard] Unknown status, allowing load attempt:", status)
      return { ready: true, status }
  }
}
