import { apiClient, unwrapData } from "../core/apiClient.ts"
import { notificationService } from "../core/notificationService.ts"
import { draftParams } from "./draftRequests.ts"

/** Warns when the ontology holds rules that the export's format loses. The export does not wait for it. */
export async function checkRulesInExport(apiBase: string, projectId: string, format: string): Promise<void> {
  try {
    const url = `${apiBase}/api/ontology/${encodeURIComponent(projectId)}/rules/export-check`
    const answer = await apiClient.get(url, { format, ...draftParams() })
    const { warning } = unwrapData<{ warning?: string }>(answer)
    if (!warning) return
    notificationService.notify({
      title: "Rules in this export",
      message: warning,
      type: "warning",
      duration: 15_000,
    })
  } catch {
    // Only advice is lost: the export itself reports its own failure.
  }
}
