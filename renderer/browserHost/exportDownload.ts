import { type ExportStatus, firePageEvent } from "../../protocol/pageEvents.ts"
import { apiClient } from "../core/apiClient.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"

export { downloadBlob as downloadExportBlob } from "../core/downloadBlob.ts"
export { getAuthHeaders as exportAuthHeaders } from "../core/hostEnvironment.ts"

export const exportPollInterval = 3000
export const exportTimeLimit = 3_600_000
export const exportDownloadTimeout = 1_800_000

/** The exports that run, by project; a project has one at a time. */
export const runningExports = new Map<string, AbortController>()

/** Has the server write an ontology into a file; gives the id of that job. */
export async function startExportJob(baseUrl: string, copy: OntologyCopy, format: string): Promise<string> {
  const { jobId } = await apiClient.request("POST /api/ontology/export-async/{pid}", {
    baseUrl,
    copy,
    query: { format },
  })
  if (!jobId) throw new Error("Export could not be started.")
  return jobId
}

/** False when no export of the project runs. */
export function cancelExport(projectId: string): boolean {
  const running = runningExports.get(projectId)
  running?.abort()
  return running !== undefined
}

export function announceExportStatus(
  projectId: string,
  filename: string,
  status: ExportStatus["status"],
): void {
  firePageEvent("kelvarin:export-status", { projectId, filename, status })
}

/** Writes a download into the file that the user chose, piece by piece; false when there is nothing to write. */
export async function streamResponseToFile(response: Response, file: FileSystemFileHandle): Promise<boolean> {
  if (!response.body) return false
  const writable = await file.createWritable()
  await response.body.pipeTo(writable)
  return true
}
