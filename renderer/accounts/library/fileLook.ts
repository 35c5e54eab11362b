import type { ImportState } from "../../files/fileImports.ts"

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

/** Whether a click on the file is ignored. One that is being imported opens afterwards. */
export function isBusy(look: FileLook): boolean {
  return look === "opening" || look === "blocked"
}

/** What an importing file says: its place in the queue as a badge, and the rest beside it. */
export function importTexts(importState: ImportState | undefined): { badge?: string; message: string } {
  const message = importState?.message || "Importing…"
  if (!importState?.inQueue) return { message }
  const badge = importState.queuePosition ? `Queue #${importState.queuePosition}` : "Processing now"
  return { badge, message: message.replace(`${badge} — `, "") }
}
