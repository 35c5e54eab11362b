import { apiClient, type UploadProgress } from "../core/apiClient.ts"
import { linkDesktopFile } from "../core/desktop/desktopFiles.ts"
import { notificationService } from "../core/notificationService.ts"
import { originOf } from "../core/pickOntologyFile.ts"
import { failureStatus } from "../core/serverAnswers.ts"
import { importKey } from "./fileImports.ts"
import { copyFileName, findStoredFile } from "./projectFiles.ts"

interface Storing {
  readonly name?: string
  /** The project had no file of this name just now. */
  readonly isNameFree?: boolean
  readonly onUploadProgress?: (progress: UploadProgress) => void
}

interface StoredFile {
  /** Missing when the server does not tell it. */
  readonly fileId: string | undefined
  /** That of the ontology in an archive. */
  readonly fileName: string
}

/** Adds a file to a project: the page's one way for that. */
export async function storeProjectFile(
  projectId: string,
  file: File,
  { name = file.name, isNameFree = false, onUploadProgress }: Storing = {},
): Promise<StoredFile> {
  const body = new FormData()
  body.append("file", file, name)
  body.append("fileName", name)
  body.append("fileType", file.type || "application/rdf+xml")
  const stored: { fileId?: string; id?: string; filename?: string; notice?: string } = await apiClient
    .request("POST /api/projects/{projectId}/files", {
      params: { projectId },
      body,
      ...(onUploadProgress && { onUploadProgress }),
    })
    .catch(async failure => {
      // Perhaps the answer alone was lost.
      const isRefused = Number(failureStatus(failure)) < 500
      const arrived = isNameFree && !isRefused && (await findStoredFile(projectId, name).catch(() => null))
      if (!arrived) throw failure
      return { fileId: arrived.id, filename: arrived.name }
    })
  if (stored.notice) notificationService.info("Archive", stored.notice)
  const fileId = stored.fileId ?? stored.id
  await linkDesktopFile(originOf(file), projectId, fileId)
  return { fileId, fileName: stored.filename ?? name }
}

/** Makes a project's file say what another one says, for everybody or in the user's draft. That is one step, which undo takes back. */
export async function replaceStoredFile(
  projectId: string,
  fileId: string,
  file: File,
  {
    isDraft = false,
    onUploadProgress,
  }: Pick<Storing, "onUploadProgress"> & { readonly isDraft?: boolean } = {},
): Promise<void> {
  const body = new FormData()
  body.append("file", file, file.name)
  const { notice } = await apiClient.request("POST /api/ontology/{pid}/replace", {
    copy: { projectId: importKey(projectId, fileId), isDraft },
    body,
    edit: [{ type: "fileReplaced" }],
    ...(onUploadProgress && { onUploadProgress }),
  })
  if (notice) notificationService.info("Archive", notice)
  await linkDesktopFile(originOf(file), projectId, fileId)
}

/** A name for a file that is to stand beside the one whose name it has. */
export async function freeCopyName(projectId: string, fileName: string): Promise<string> {
  for (let copy = 1; ; copy++) {
    const name = copyFileName(fileName, copy)
    if (!(await findStoredFile(projectId, name))) return name
  }
}
