import { onPageEvent } from "../../../../protocol/pageEvents.ts"
import { getBaseUrl } from "../../../core/apiClient.ts"
import { downloadBlob } from "../../../core/downloadBlob.ts"
import { getAuthHeaders, resolveUserId } from "../../../core/hostEnvironment.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { checkRulesInExport } from "../../../editing/checkRulesInExport.ts"
import { isDraftRequestMode, withDraftUser } from "../../../editing/draftRequests.ts"
import { exportThroughHost, type HostExportOutcome } from "../../hostExport.ts"
import { exportFileName } from "../../menu/exportMenuFormats.ts"
import { isViewOnly } from "../access.ts"
import type { ScreenGroup } from "../screenGroup.ts"

export interface ExportGroup {
  readonly ofScreen: {
    /** The format under way, whose menu row shows a spinner. */
    readonly exportingFormat: string | null
    readonly exportInProgress: { readonly projectId: string; readonly filename: string } | null
  }
  readonly operations: {
    /** Saves the open ontology as a file in another format. */
    exportOntology(format: string, extension: string): Promise<void>
  }
}

export const exportGroup: ScreenGroup<ExportGroup> = {
  ofScreen: { exportingFormat: null, exportInProgress: null },
  operations: (set, get) => {
    let isHostBusy = false

    async function run(projectId: string, format: string, filename: string): Promise<void> {
      const url = withDraftUser(
        `${getBaseUrl()}/api/ontology/export/${encodeURIComponent(projectId)}?format=${format}`,
      )
      if (!window.vscode) {
        const answer = await fetch(url, { headers: getAuthHeaders() })
        if (!answer.ok) throw new Error(`Export failed: HTTP ${answer.status}`)
        downloadBlob(await answer.blob(), filename)
        return tell({ kind: "complete" }, filename)
      }
      isHostBusy = true
      try {
        const outcome = exportThroughHost({
          url,
          filename,
          projectId,
          format,
          draft: isDraftRequestMode(),
          userId: resolveUserId(get().user?.userId),
        })
        notificationService.info(
          "Exporting…",
          `${filename} — this can take a few minutes for large ontologies`,
        )
        tell(await outcome, filename)
      } finally {
        isHostBusy = false
      }
    }

    return {
      async exportOntology(format, extension) {
        const { currentProjectId: projectId, activeFileName, myFiles } = get()
        if (!projectId || isHostBusy || isViewOnly(get())) return
        set({ exportingFormat: format })
        void checkRulesInExport(getBaseUrl(), projectId, format)
        const known = activeFileName || myFiles.find(file => file.id === projectId)?.filename
        try {
          await run(projectId, format, exportFileName(known || projectId, extension))
        } catch (error) {
          console.error("Export failed:", error)
          const reason = error instanceof Error ? error.message : ""
          notificationService.error("Export Failed", reason || "Could not export ontology")
        }
        set({ exportingFormat: null })
      },
    }
  },
  effects: [
    {
      reads: () => [],
      run: (_model, store) =>
        onPageEvent("kelvarin:export-status", ({ projectId, filename, status }) => {
          if (status === "started") store.setState({ exportInProgress: { projectId, filename } })
          else if (store.getState().exportInProgress?.projectId === projectId) {
            store.setState({ exportInProgress: null })
          }
        }),
    },
  ],
}

function tell(outcome: HostExportOutcome, filename: string): void {
  if (outcome.kind === "complete") {
    notificationService.success("Export Complete", `${filename} downloaded`)
  } else if (outcome.kind === "timedOut") {
    notificationService.error(
      "Export Timed Out",
      `${filename} export did not finish in time. Please try again.`,
    )
  } else if (!outcome.cancelled) {
    notificationService.error("Export Failed", outcome.error || `Could not export ${filename}`)
  }
}
