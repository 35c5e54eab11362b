import { localStore } from "../browserStorage.ts"
import { readText } from "../readField.ts"

/** Which project file was opened for a local file, so that the same path leads back to it. */
export interface DesktopActiveFile {
  readonly filePath: string
  readonly fileName: string
  readonly projectId?: string | undefined
  readonly projectName?: string | undefined
  readonly fileId?: string | undefined
}

const key = "kelvarin_desktopActiveFile"

export function readDesktopActiveFile(): DesktopActiveFile | null {
  const stored = localStore.getJson(key)
  const filePath = readText(stored, "filePath")
  const fileName = readText(stored, "fileName")
  if (!filePath || !fileName) return null
  return {
    filePath,
    fileName,
    projectId: readText(stored, "projectId"),
    projectName: readText(stored, "projectName"),
    fileId: readText(stored, "fileId"),
  }
}

export function writeDesktopActiveFile(file: DesktopActiveFile): void {
  localStore.set(key, JSON.stringify(file))
}

/** Unties the local file, so that the same path is offered to a project again. */
export function clearDesktopActiveFile(): void {
  localStore.remove(key)
  void window.desktopBridge?.clearActiveFilePath?.()
}

/** Windows and macOS take paths that differ in the case of their letters for one file. */
export function normalizeDesktopPath(path: string): string {
  return /linux/i.test(navigator.platform) ? path : path.replaceAll("\\", "/").toLowerCase()
}

export function sameDesktopPath(one: string | undefined, other: string | undefined): boolean {
  return Boolean(one && other) && normalizeDesktopPath(one ?? "") === normalizeDesktopPath(other ?? "")
}
