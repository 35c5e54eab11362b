import { apiClient } from "../../../core/apiClient.ts"
import { notificationService } from "../../../core/notificationService.ts"
import type { OntologyCopy } from "../../../core/ontologyCopy.ts"

/** Warns when the ontology holds rules or other statements that the export's format loses, or names that some programs cannot read. The export does not wait for it. */
export async function checkRulesInExport(apiBase: string, copy: OntologyCopy, format: string): Promise<void> {
  try {
    const answer = await apiClient.request("GET /api/ontology/{pid}/rules/export-check", {
      baseUrl: apiBase,
      copy,
      query: { format },
    })
    const { warning, hasRules, title } = answer
    if (!warning) return
    notificationService.notify({
      title: title ?? (hasRules === false ? "Missing from this export" : "Rules in this export"),
      message: warning,
      type: "warning",
      duration: 15_000,
    })
  } catch {
    // Only advice is lost: the export itself reports its own failure.
  }
}
