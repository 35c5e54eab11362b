import { isOntologyFilePath, listExtensions } from "../../protocol/ontologyFiles.ts"
import type { ProjectRole } from "../../protocol/roles.ts"
import type { ProjectFile } from "../../protocol/routes/files.ts"
import { apiClient } from "../core/apiClient.ts"
import { localDate } from "../core/localDate.ts"
import { normalizeProjectRole } from "../core/roles.ts"

export type { ProjectFile }

interface FileListAnswer {
  readonly files?: unknown
  readonly data?: unknown
  readonly unreadable?: number
  readonly userProjectRole?: string
}

interface FileList {
  readonly files: readonly ProjectFile[]
  /** How many files are missing in the list, because their records are damaged. */
  readonly unreadable: number
  /** Absent when the server does not tell it. */
  readonly role: ProjectRole | null
}

export async function fetchProjectFiles(projectId: string): Promise<FileList> {
  const answer: FileListAnswer = await apiClient.request("GET /api/projects/{projectId}/files", {
    params: { projectId },
  })
  const files = answer.files ?? answer.data
  return {
    files: Array.isArray(files) ? files.map(toProjectFile) : [],
    unreadable: answer.unreadable ?? 0,
    role: normalizeProjectRole(answer.userProjectRole),
  }
}

/** Some servers spell the name differently. */
function toProjectFile(file: ProjectFile & { readonly fileName?: string }): ProjectFile {
  return { ...file, name: file.name ?? file.fileName ?? "" }
}

/** Whether the user may rename and delete a file: editors only their own ones. */
export function canManageFile(
  file: Pick<ProjectFile, "uploadedByUserId">,
  role: ProjectRole,
  userId: string | undefined,
): boolean {
  if (role === "EDITOR") return Boolean(userId) && file.uploadedByUserId === userId
  return role === "OWNER" || role === "ADMIN"
}

/** A stored file of that name, if there is one. */
export async function findStoredFile(
  projectId: string,
  fileName: string,
): Promise<{ readonly id: string | undefined; readonly name: string } | null> {
  const answer = await apiClient.request("GET /api/projects/{projectId}/files/check", {
    params: { projectId },
    query: { fileName },
  })
  if (answer.exists !== true) return null
  const file: { fileId?: string; id?: string; fileName?: string; name?: string } | undefined =
    answer.existingFile
  return { id: file?.fileId ?? file?.id, name: file?.fileName ?? file?.name ?? fileName }
}

/** Why a typed name is none for an ontology file. */
export function refuseTypedName(fileName: string): string | undefined {
  if (/[/\\]/.test(fileName)) return "A file's name cannot contain “/” or “\\”."
  if (!isOntologyFilePath(fileName)) return `File must have a valid extension: ${listExtensions()}`
}

/** The last dot and what follows; a dot at the very beginning hides the file and begins no extension. */
export function fileExtensionOf(fileName: string): string {
  const dot = fileName.lastIndexOf(".")
  return dot > 0 ? fileName.slice(dot) : ""
}

/** The name that is proposed for a copy. */
export function copyFileName(fileName: string, copy = 1): string {
  const extension = fileExtensionOf(fileName)
  return `${fileName.slice(0, fileName.length - extension.length)}-copy-${copy}${extension}`
}

export function formatFileSize(bytes: number): string {
  const units = ["B", "KB", "MB", "GB"]
  let unit = 0
  let size = bytes
  for (; size >= 1024 && unit < 3; unit++) size /= 1024
  return `${unit === 0 ? size : size.toFixed(1)} ${units[unit]}`
}

const day = 86_400_000

export function formatFileDate(time: string, now = Date.now()): string {
  const days = Math.floor((now - Date.parse(time)) / day)
  if (days <= 0) return "Today"
  if (days === 1) return "Yesterday"
  return days < 7 ? `${days} days ago` : localDate(time)
}
