import { bearer } from "../../protocol/bearer.ts"
import { routeAddress } from "../../protocol/routes/routeAddress.ts"
import { fetchWithTimeout } from "./fetchWithTimeout.ts"
import { getAuthToken, type HostSurroundings } from "./HostSurroundings.ts"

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
  const { DESKTOP_API } = surroundings
  const headers = bearer(await getAuthToken(surroundings))
  const jobId = await submitExportJob(
    DESKTOP_API +
      routeAddress("POST /api/ontology/export-async/{pid}", {
        params: { pid: projectId },
        query: { format },
      }),
    headers,
  )
  const params = { jobId }
  const statusAddress = routeAddress("GET /api/ontology/export-async/status/{jobId}", { params })
  await waitForExportJob(DESKTOP_API + statusAddress, headers)
  const file = await fetchWithTimeout(
    DESKTOP_API + routeAddress("GET /api/ontology/export-async/download/{jobId}", { params }),
    { headers },
    300_000,
  )
  if (!file.ok) throw new Error(`Export download failed (${file.status}).`)
  const content = await file.blob()
  const defaultName = filename || `ontology-export.${extensionOf(format)}`
  if (content.size > longestText) {
    surroundings.saveFile(content, defaultName)
    return undefined
  }
  const path = await surroundings.request("file:saveAs", { content: await content.text(), defaultName })
  if (!path) throw new Error("The export was cancelled.")
  return path
}

async function submitExportJob(address: string, headers: Record<string, string>): Promise<string> {
  const answer = await fetchWithTimeout(address, {
    method: "POST",
    headers: { "Content-Type": "application/json", ...headers },
  })
  if (!answer.ok) throw new Error(`Export could not be started (HTTP ${answer.status}).`)
  const { jobId }: { jobId?: string } = await answer.json()
  if (!jobId) throw new Error("Export could not be started.")
  return jobId
}

async function waitForExportJob(address: string, headers: Record<string, string>): Promise<void> {
  const deadline = Date.now() + EXPORT_MAX_POLL_MS
  for (let pause = firstPauseMs; ; pause = Math.min(2 * pause, EXPORT_POLL_INTERVAL_MS)) {
    const { status, error } = await readJobStatus(address, headers)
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
  address: string,
  headers: Record<string, string>,
): Promise<{ status?: string; error?: string }> {
  try {
    const answer = await fetchWithTimeout(address, { headers }, 15_000)
    return answer.status === 404 ? { status: "ERROR" } : await answer.json()
  } catch {
    return {}
  }
}

function extensionOf(format: string): string {
  if (format === "turtle") return "ttl"
  return format === "ntriples" ? "nt" : "owl"
}
