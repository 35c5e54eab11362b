/*
 * Exports an ontology in a chosen format, or downloads the text behind the source view. Without
 * `window.vscode` the page works on the export address itself; with it, the address goes to the
 * host, whose outcome comes back as a notification. Either way a check of the rules is started
 * beside the export and not waited for. Separate marks guard the two operations, so one of each
 * can be under way in the host. Page events about exports feed a further mark in the shared state.
 */
import { fileNameIn } from "../../../../protocol/ontologyFiles.ts"
import { onPageEvent } from "../../../../protocol/pageEvents.ts"
import { EXPORT_FORMAT_EXTENSIONS } from "../../../codeView/codeFormats.ts"
import { getBaseUrl, requestAddress } from "../../../core/apiClient.ts"
import { linkWrittenFile } from "../../../core/desktop/desktopFiles.ts"
import { downloadBlob } from "../../../core/downloadBlob.ts"
import { authenticatedFetch, isHostBridged, resolveUserId } from "../../../core/hostEnvironment.ts"
import { notificationService } from "../../../core/notificationService.ts"
import type { OntologyCopy } from "../../../core/ontologyCopy.ts"
import { fileIdIn, projectOfFile } from "../../../files/fileImports.ts"
import { isViewOnly } from "../access.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import { checkRulesInExport } from "./checkRulesInExport.ts"
import { exportFileName } from "./exportFileName.ts"
import { exportThroughHost, type HostExportOutcome } from "./hostExport.ts"

interface ExportGroup {
  readonly ofScreen: {
    /** The format under way, whose menu row shows a spinner. */
    readonly exportingFormat: string | null
    /** The source view's download of a text that is too large to be edited. */
    readonly isDownloadingSource: boolean
    readonly exportInProgress: { readonly projectId: string; readonly filename: string } | null
  }
  readonly operations: {
    /** Saves the open ontology as a file in another format. */
    exportOntology(format: string, extension: string): Promise<void>
    /** Downloads the whole ontology in the format of the source view. */
    downloadSource(): Promise<void>
  }
}

export const exportGroup: ScreenGroup<ExportGroup> = {
  ofScreen: { exportingFormat: null, isDownloadingSource: false, exportInProgress: null },
  operations: (set, get) => {
    // Guards `exportOntology` alone. It stays false where the page downloads by itself, so exports
    // can overlap there.
    let isHostBusy = false

    /** Gives the place of the file, where the host knows it. */
    async function run(copy: OntologyCopy, format: string, filename: string): Promise<string | undefined> {
      if (!window.vscode) {
        const answer = await authenticatedFetch(exportUrl(copy, format))
        if (!answer.ok) throw new Error(`Export failed: HTTP ${answer.status}`)
        downloadBlob(await answer.blob(), filename)
        tell({ kind: "complete" }, filename)
        return undefined
      }
      // Nothing is awaited between the test in `exportOntology` and this line, so a second call
      // cannot slip in between.
      isHostBusy = true
      try {
        // Without `await` here, `finally` would lower the mark at once instead of after the host's
        // answer.
        return await runInHost(copy, format, filename)
      } finally {
        isHostBusy = false
      }
    }

    // With `needsRequestId`, an answer that carries no number counts as 0 and matches no request,
    // since numbers begin at 1. `downloadSource` asks for this because it may run beside
    // `exportOntology`.
    async function runInHost(copy: OntologyCopy, format: string, filename: string, needsRequestId = false) {
      const download = {
        url: exportUrl(copy, format),
        filename,
        projectId: copy.projectId,
        format,
        draft: copy.isDraft,
        userId: resolveUserId(get().user?.userId),
      }
      // Not awaited yet, because the notice needs the pending promise itself.
      const running = exportThroughHost(download, needsRequestId)
      // In a plain browser a chip tells of it, as soon as the user has chosen the place.
      if (isHostBridged())
        notificationService.notify({
          title: "Exporting…",
          message: `${filename} — this can take a few minutes for large ontologies`,
          type: "info",
          during: running,
        })
      const outcome = await running
      tell(outcome, filename)
      // A failed, cancelled or timed out export ends as undefined and does not throw; `tell` has
      // dealt with it by then.
      return outcome.kind === "complete" ? outcome.filePath : undefined
    }

    return {
      async exportOntology(format, extension) {
        const { copy, activeFileName, myFiles } = get()
        const { projectId } = copy
        if (!projectId || isViewOnly(get())) return
        if (isHostBusy) return tellOfAnother()
        set({ exportingFormat: format })
        void checkRulesInExport(getBaseUrl(), copy, format)
        const known = activeFileName || myFiles.find(file => file.id === projectId)?.filename
        const filename = exportFileName(known || projectId, extension)
        try {
          const filePath = await run(copy, format, filename)
          // Only a file with the ontology's own name is linked to it: "a.owl" saved as "owl" is,
          // while "a.ttl" is a mere copy. Without a known name nothing is linked.
          if (filePath && filename === known)
            await linkWrittenFile(filePath, projectOfFile(projectId) ?? "", fileIdIn(projectId))
        } catch (error) {
          console.error("Export failed:", error)
          const reason = error instanceof Error ? error.message : ""
          notificationService.error("Export Failed", reason || "Could not export ontology")
        }
        // Reached after a failure as well, since the `catch` above does not throw again.
        set({ exportingFormat: null })
      },

      async downloadSource() {
        const { copy, codeViewFormat: format, isDownloadingSource } = get()
        const { projectId } = copy
        if (!projectId) return
        if (isDownloadingSource) return tellOfAnother()
        void checkRulesInExport(getBaseUrl(), copy, format)
        if (!window.vscode) {
          // The browser takes over from here, so no outcome is told.
          window.open(exportUrl(copy, format), "_blank", "noopener")
          return
        }
        set({ isDownloadingSource: true })
        await runInHost(copy, format, `${projectId}.${EXPORT_FORMAT_EXTENSIONS[format]}`, true)
        set({ isDownloadingSource: false })
      },
    }
  },
  effects: [
    {
      reads: () => [],
      run: (_model, store) =>
        onPageEvent("kelvarin:export-status", ({ projectId, filename, status }) => {
          // One entry holds the export started last. If A starts and then B, the end of A leaves
          // B's entry alone.
          if (status === "started") store.setState({ exportInProgress: { projectId, filename } })
          else if (store.getState().exportInProgress?.projectId === projectId) {
            store.setState({ exportInProgress: null })
          }
        }),
    },
  ],
}

/**
 * The files on this computer are written back through this address too, with "own" as the format.
 */
export function exportUrl(copy: OntologyCopy, format: string): string {
  return getBaseUrl() + requestAddress("GET /api/ontology/export/{pid}", { copy, query: { format } })
}

function tellOfAnother(): void {
  notificationService.info(
    "Export Waiting",
    "The export before this one is still running. Try again when it is done.",
  )
}

function tell(outcome: HostExportOutcome, filename: string): void {
  if (outcome.kind === "complete") {
    const { filePath } = outcome
    // The name comes from the path where there is one, as the file may have been stored under
    // another name than the proposed one.
    const outcomeText = filePath ? `${fileNameIn(filePath)} saved` : `${filename} downloaded`
    notificationService.success("Export Complete", outcomeText)
  } else if (outcome.kind === "timedOut") {
    notificationService.error(
      "Export Timed Out",
      `${filename} export did not finish in time. Please try again.`,
    )
  } else if (!outcome.cancelled) {
    notificationService.error("Export Failed", outcome.error || `Could not export ${filename}`)
  }
}
