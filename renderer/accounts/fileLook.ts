import type { ImportState } from "./fileImports.ts"

/** How a file looks in the library; the first that applies. */
export type FileLook =
  "queued" | "importing" | "opening" | "blocked" | "completed" | "failed" | "selected" | "plain"

export function fileLook(
  fileId: string,
  importState: ImportState | undefined,
  page: { readonly openingFileId: string | null; readonly selectedFileId: string | null },
): FileLook {
  if (importState?.status === "IMPORTING") {
    return importState.inQueue && (importState.queuePosition ?? 0) > 0 ? "queued" : "importing"
  }
  if (page.openingFileId === fileId) return "opening"
  if (page.openingFileId !== null) return "blocked"
  if (importState?.status === "COMPLETED") return "completed"
  if (importState?.status === "FAILED") return "failed"
  return page.selectedFileId === fileId ? "selected" : "plain"
}

export function isImporting(look: FileLook): boolean {
  return look === "importing" || look === "queued"
}

/** Whether a click on the file is ignored. */
export function isBusy(look: FileLook): boolean {
  return isImporting(look) || look === "opening" || look === "blocked"
}

/** What the badge of an importing file says about the queue. */
export function queueBadge(importState: ImportState | undefined): string | undefined {
  if (!importState?.inQueue) return undefined
  return importState.queuePosition ? `Queue #${importState.queuePosition}` : "Processing now"
}
