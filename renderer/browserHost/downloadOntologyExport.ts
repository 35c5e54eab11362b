/*
 * Exports an ontology as a job on the server and brings the finished file to the user. The place
 * to save is asked first, then the job is started, its status polled, and the result downloaded.
 * The project's entry in runningExports holds the AbortController through which cancelExport can
 * stop the run, and it is removed however the run ends. A run that was announced as started is
 * also announced with its outcome.
 */
import { exportedFileName } from "../../protocol/ontologyFiles.ts"
import { routeAddress } from "../../protocol/routes/routeAddress.ts"
import { apiClient } from "../core/apiClient.ts"
import { delay } from "../core/delay.ts"
import { authenticatedFetch } from "../core/hostEnvironment.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import {
  announceExportStatus,
  downloadExportBlob,
  exportDownloadTimeout,
  exportPollInterval,
  exportTimeLimit,
  runningExports,
  startExportJob,
  streamResponseToFile,
} from "./exportDownload.ts"

declare global {
  interface Window {
    /**
     * Optional because not every browser has it; without it the file goes through the ordinary
     * download.
     */
    showSaveFilePicker?: (options: { readonly suggestedName: string }) => Promise<FileSystemFileHandle>
  }
}

const cancelled = "Export download cancelled."
const firstPause = 100

/** Has the server write an ontology into a file and saves it where the user wants it. One at a time for a project. */
export async function downloadOntologyExport(
  baseUrl: string,
  copy: OntologyCopy,
  format: string,
  fileName = exportedFileName(format),
): Promise<Blob | undefined> {
  const { projectId } = copy
  if (runningExports.has(projectId)) throw new Error("An export is already in progress for this project.")
  // Asked before anything is registered or announced, so a dismissed dialog leaves no trace.
  // Browsers also want a recent user action for this dialog, which a long wait for the server
  // would use up.
  const file = await pickExportSaveFile(fileName)
  const controller = new AbortController()
  const { signal } = controller
  runningExports.set(projectId, controller)
  announceExportStatus(projectId, fileName, "started")
  let outcome: "completed" | "failed" | "cancelled" = "failed"
  let isTimeout = false
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    const jobId = await startExportJob(baseUrl, copy, format)
    await pollExportStatus(baseUrl, jobId, signal)
    // Limits the download alone, since polling has its own deadline. Timeout and cancellation
    // abort the same controller; isTimeout tells them apart.
    timer = setTimeout(() => {
      isTimeout = true
      controller.abort()
    }, exportDownloadTimeout)
    const blob = await saveExport(baseUrl, jobId, fileName, file, signal)
    outcome = "completed"
    return blob
  } catch (error) {
    // Must come before the test of the signal, which a timeout has aborted too. The outcome then
    // stays "failed" rather than "cancelled".
    if (isTimeout) throw new Error("Export download timed out. Please try again.")
    if (!signal.aborted) throw error
    outcome = "cancelled"
    throw new Error(cancelled)
  } finally {
    clearTimeout(timer)
    runningExports.delete(projectId)
    announceExportStatus(projectId, fileName, outcome)
  }
}

/** Into the picked file piece by piece; without one through the browser's own download. */
async function saveExport(
  baseUrl: string,
  jobId: string,
  fileName: string,
  file: FileSystemFileHandle | undefined,
  signal: AbortSignal,
): Promise<Blob | undefined> {
  // Kept as a function because the body of a response can be read just once: the fallback after a
  // failed write needs a new one.
  const download = async () => {
    const address = routeAddress("GET /api/ontology/export-async/download/{jobId}", { params: { jobId } })
    const answer = await authenticatedFetch(baseUrl + address, { signal })
    if (!answer.ok) throw new Error(`Export download failed (${answer.status}).`)
    return answer
  }
  let answer = await download()
  if (file) {
    try {
      if (await streamResponseToFile(answer, file)) return undefined
    } catch (error) {
      // After a cancellation or timeout there is no second download.
      if (signal.aborted) throw error
      console.error("[exportService] The export could not be written into the chosen file:", error)
      answer = await download()
    }
  }
  const blob = await answer.blob()
  downloadExportBlob(blob, fileName)
  return blob
}

export async function pollExportStatus(baseUrl: string, jobId: string, signal: AbortSignal): Promise<void> {
  // The pauses run 100, 200, 400, 800, 1600 and then 3000 milliseconds until this moment has
  // passed.
  const deadline = Date.now() + exportTimeLimit
  // Small exports are done in the first short pauses.
  for (let pause = firstPause; ; pause = Math.min(2 * pause, exportPollInterval)) {
    // Neither the request nor the pause listens to the signal, so a cancellation takes effect at
    // the next round.
    if (signal.aborted) throw new Error(cancelled)
    const { status, error } = await apiClient.request("GET /api/ontology/export-async/status/{jobId}", {
      baseUrl,
      params: { jobId },
    })
    if (status === "COMPLETED") return
    if (status === "ERROR") throw new Error(error || "Export failed.")
    // Tested after the status, so a job that finishes late but is seen as completed still counts.
    if (Date.now() > deadline)
      throw new Error("Export is taking much longer than expected. Please try again later.")
    await delay(pause)
  }
}

async function pickExportSaveFile(suggestedName: string): Promise<FileSystemFileHandle | undefined> {
  try {
    return await window.showSaveFilePicker?.({ suggestedName })
  } catch (error) {
    // The browser reports a dialog closed by the user as AbortError. Other errors lead to the
    // ordinary download instead.
    if (error instanceof DOMException && error.name === "AbortError") throw new Error(cancelled)
    console.warn(
      "[exportService] The save dialog is not available, so the browser downloads the file:",
      error,
    )
    return undefined
  }
}
