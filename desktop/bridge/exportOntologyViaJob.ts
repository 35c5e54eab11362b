import { exportedFileName } from "../../protocol/ontologyFiles.ts"
import { routeAddress } from "../../protocol/routes/routeAddress.ts"
import { askServer } from "./askServer.ts"
import type { HostSurroundings } from "./HostSurroundings.ts"

/** The longest pause between two questions; small exports are done in the first short ones. */
export const EXPORT_POLL_INTERVAL_MS = 3000
const firstPauseMs = 100
export const EXPORT_MAX_POLL_MS = 3_600_000

interface ExportRequest {
  readonly projectId: string
  readonly format: string
  readonly filename?: string
}

/** More does not fit into one text; the page's download then asks for the place, and nobody learns the answer. */
const longestText = 400 * 1024 ** 2

/** Has the server write an ontology, and the desktop process store it where the user says; gives the file's path. */
export async function exportOntologyViaJob(
  { projectId, format, filename }: ExportRequest,
  surroundings: HostSurroundings,
): Promise<string | undefined> {
  const jobId = await submitExportJob({ projectId, format }, surroundings)
  await waitForExportJob(jobId, surroundings)
  const address = routeAddress("GET /api/ontology/export-async/download/{jobId}", { params: { jobId } })
  const file = await askServer(surroundings, address, { timeoutMs: 300_000 })
  if (!file.ok) throw new Error(`Export download failed (${file.status}).`)
  const content = await file.blob()
  const defaultName = filename || exportedFileName(format)
  if (content.size > longestText) {
    surroundings.saveFile(content, defaultName)
    return undefined
  }
  // `text()` would take away the mark with which some files begin.
  const text = new TextDecoder("utf-8", { ignoreBOM: true }).decode(await content.arrayBuffer())
  const path = await surroundings.request("file:saveAs", { content: text, defaultName })
  if (!path) throw new Error("The export was cancelled.")
  return path
}

async function submitExportJob(
  { projectId, format }: ExportRequest,
  surroundings: HostSurroundings,
): Promise<string> {
  const request = { params: { pid: projectId }, query: { format } }
  const address = routeAddress("POST /api/ontology/export-async/{pid}", request)
  const answer = await askServer(surroundings, address, { method: "POST" })
  if (!answer.ok) throw new Error(`Export could not be started (HTTP ${answer.status}).`)
  const { jobId }: { jobId?: string } = await answer.json()
  if (!jobId) throw new Error("Export could not be started.")
  return jobId
}

async function waitForExportJob(jobId: string, surroundings: HostSurroundings): Promise<void> {
  const deadline = Date.now() + EXPORT_MAX_POLL_MS
  for (let pause = firstPauseMs; ; pause = Math.min(2 * pause, EXPORT_POLL_INTERVAL_MS)) {
    const { status, error } = await readJobStatus(jobId, surroundings)
    if (status === "COMPLETED") return
    if (status === "ERROR") throw new Error(error || "Export failed.")
    if (Date.now() > deadline) {
      throw new Error("Export is taking much longer than expected. Please try again later.")
    }
    await new Promise(resolve => setTimeout(resolve, pause))
  }
}

/** A server that cannot be reached for a moment says nothing about the job; one that has lost the job does. */
async function readJobStatus(
  jobId: string,
  surroundings: HostSurroundings,
): Promise<{ status?: string; error?: string }> {
  try {
    const address = routeAddress("GET /api/ontology/export-async/status/{jobId}", { params: { jobId } })
    const answer = await askServer(surroundings, address, { timeoutMs: 15_000 })
    return answer.status === 404 ? { status: "ERROR" } : await answer.json()
  } catch {
    return {}
  }
}
