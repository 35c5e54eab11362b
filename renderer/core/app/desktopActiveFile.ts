import { localStore } from "../browserStorage.ts"
import { readField } from "../readField.ts"

/** Which project file was opened for a local file, so that the same path leads back to it. */
export interface DesktopActiveFile {
  readonly filePath: string
  readonly fileName: string
  readonly projectId?: string | undefined
  readonly projectName?: string | undefined
  readonly fileId?: string | undefined
}

const KEY = "kelvarin_desktopActiveFile"

export function readDesktopActiveFile(): DesktopActiveFile | null {
  const stored = localStore.getJson(KEY)
  const text = (name: string) => {
    const value = readField(stored, name)
    return typeof value === "string" && value !== "" ? value : undefined
  }
  const filePath = text("filePath")
  const fileName = text("fileName")
  if (!filePath || !fileName) return null
  return {
    filePath,
    fileName,
    projectId: text("projectId"),
    projectName: text("projectName"),
    fileId: text("fileId"),
  }
}

export function writeDesktopActiveFile(file: DesktopActiveFile): void {
  localStore.set(KEY, JSON.stringify(file))
}

/** Unties the local file, so that the same path is offered to a project again. */
export function clearDesktopActiveFile(): void {
  localStore.remove(KEY)
  void window.desktopBridge?.clearActiveFilePath?.()
}

export function normalizeDesktopPath(path: string): string {
  return path.replaceAll("\\", "/").toLowerCase()
}

export function sameDesktopPath(one: string | undefined, other: string | undefined): boolean {
  return Boolean(one && other) && normalizeDesktopPath(one ?? "") === normalizeDesktopPath(other ?? "")
}
