import { localStore } from "../browserStorage.ts"
import { type FileOrigin, originOf } from "../pickOntologyFile.ts"
import { readDesktopActiveFile, sameDesktopPath } from "./desktopActiveFile.ts"

/** A project's file that came from one of this computer, where other programs may change it. */
interface DesktopFile {
  readonly filePath: string
  readonly projectId: string
  readonly fileId: string
  /** What it and its project were called when it was last open. */
  readonly fileName?: string
  readonly projectName?: string | undefined
}

const key = "kelvarin_desktopFiles"
const mostFiles = 200

function read(): readonly DesktopFile[] {
  const stored = localStore.getJson(key)
  if (Array.isArray(stored)) return stored as readonly DesktopFile[]
  // Earlier versions knew one file alone.
  const { filePath, projectId, fileId, ...names } = readDesktopActiveFile() ?? {}
  return filePath && projectId && fileId ? [{ filePath, projectId, fileId, ...names }] : []
}

function write(files: readonly DesktopFile[]): void {
  localStore.set(key, JSON.stringify(files.slice(0, mostFiles)))
}

export function desktopFileOf(fileId: string | null | undefined): DesktopFile | undefined {
  return read().find(file => file.fileId === fileId)
}

export function desktopFilesIn(projectId: string): readonly DesktopFile[] {
  return read().filter(file => file.projectId === projectId)
}

/** What a project has of the file at this path. */
export function desktopFileAt(filePath: string | undefined): DesktopFile | undefined {
  return read().find(file => sameDesktopPath(file.filePath, filePath))
}

/** The project has what the file says now, or said when it was read. */
export async function linkDesktopFile(
  { filePath, sign }: FileOrigin,
  projectId: string,
  fileId: string | undefined,
): Promise<void> {
  if (!filePath || !fileId) return
  link({ ...desktopFileOf(fileId), filePath, projectId, fileId })
  await window.desktopBridge?.noteKnownFile?.(filePath, sign)
}

/**
 * The project's file was written there in its own format. One that did not come from this computer, or is gone from its place, has
 * its place there from now on, so that what other programs make of it is noticed.
 */
export async function linkWrittenFile(
  filePath: string,
  projectId: string,
  fileId: string | undefined,
): Promise<void> {
  const known = desktopFileOf(fileId)
  const isElsewhere = known !== undefined && !sameDesktopPath(known.filePath, filePath)
  // The sign doesn't matter.
  if (isElsewhere && (await window.desktopBridge?.isFileUnlike?.(known.filePath, "")) !== null) return
  if (fileId) link({ ...known, filePath, projectId, fileId })
}

/** One path belongs to one file of a project. */
function link(linked: DesktopFile): void {
  const others = read().filter(
    file => file.fileId !== linked.fileId && !sameDesktopPath(file.filePath, linked.filePath),
  )
  write([linked, ...others])
}

/** An ontology has taken in what the file says. */
export function noteTakenIn(file: File): void {
  const { filePath, sign } = originOf(file)
  if (filePath) void window.desktopBridge?.noteKnownFile?.(filePath, sign)
}

export function describeDesktopFile(
  fileId: string,
  facts: Pick<DesktopFile, "fileName" | "projectName">,
): void {
  write(read().map(file => (file.fileId === fileId ? { ...file, ...facts } : file)))
}

/** The file, or the project with all of its files, is gone. */
export function unlinkDesktopFiles(deletedId: string): void {
  write(read().filter(({ fileId, projectId }) => fileId !== deletedId && projectId !== deletedId))
}
