import { localStore } from "./browserStorage.ts"
import { sameDesktopPath } from "./desktopActiveFile.ts"
import { type FileOrigin, originOf } from "./pickOntologyFile.ts"

/** A project's file that came from one of this computer, where other programs may change it. */
export interface DesktopFile {
  readonly filePath: string
  readonly projectId: string
  readonly fileId: string
  /** The user has heard that saving leaves the file on the computer as it is. */
  readonly isCopyTold?: boolean
}

const KEY = "kelvarin_desktopFiles"
const MOST_FILES = 200

function read(): readonly DesktopFile[] {
  const stored = localStore.getJson(KEY)
  // Only `write` writes there.
  return Array.isArray(stored) ? (stored as readonly DesktopFile[]) : []
}

function write(files: readonly DesktopFile[]): void {
  localStore.set(KEY, JSON.stringify(files.slice(0, MOST_FILES)))
}

export function desktopFileOf(fileId: string | null | undefined): DesktopFile | undefined {
  return read().find(file => file.fileId === fileId)
}

/** What the project has of the file at this path. */
export function desktopFileAt(filePath: string | undefined, projectId: string): DesktopFile | undefined {
  return read().find(file => file.projectId === projectId && sameDesktopPath(file.filePath, filePath))
}

/** The project has what the file says now, or said when it was read. One path belongs to one file of a project. */
export async function linkDesktopFile(
  { filePath, sign }: FileOrigin,
  projectId: string,
  fileId: string | undefined,
): Promise<void> {
  if (!filePath || !fileId) return
  const others = read().filter(file => file.fileId !== fileId && !sameDesktopPath(file.filePath, filePath))
  write([{ filePath, projectId, fileId }, ...others])
  await window.desktopBridge?.noteKnownFile?.(filePath, sign)
}

/** An ontology has taken in what the file says. */
export function noteTakenIn(file: File): void {
  const { filePath, sign } = originOf(file)
  if (filePath) void window.desktopBridge?.noteKnownFile?.(filePath, sign)
}

export function noteCopyTold(fileId: string): void {
  write(read().map(file => (file.fileId === fileId ? { ...file, isCopyTold: true } : file)))
}

export function unlinkDesktopFile(fileId: string): void {
  write(read().filter(file => file.fileId !== fileId))
}
