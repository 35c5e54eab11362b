import {
  isUploadPath,
  largeJsonText,
  largestFile,
  largestJson,
  listExtensions,
  uploadExtensions,
} from "../../protocol/ontologyFiles.ts"
import { apiErrorText, serverReason } from "../core/apiErrorText.ts"
import { readField } from "../core/readField.ts"
import { findStoredFile } from "./projectFiles.ts"

const mebibyte = 1024 * 1024

/** From this size on the page says that it takes a while. */
export const largeFile = 10 * mebibyte
/** From this size on the page says how long. */
export const slowFile = 50 * mebibyte

/** Why a file cannot be added, as far as it shows without asking the server. */
export function refuseFile({ name, size }: Pick<File, "name" | "size">): string | undefined {
  if (size > largestFile) {
    return `File too large. Maximum size is 1GB. Your file is ${(size / mebibyte).toFixed(1)}MB`
  }
  if (size > largestJson && /\.jsonld$/i.test(name)) return largeJsonText
  if (!isUploadPath(name)) {
    return `Invalid file type. Only ${listExtensions(uploadExtensions)} files are allowed`
  }
}

/** Why a name cannot be used in the project: it is taken. */
export async function refuseFileName(projectId: string, fileName: string): Promise<string | undefined> {
  const stored = await findStoredFile(projectId, fileName)
  return stored ? takenNameText(stored) : undefined
}

export function takenNameText({
  id,
  name,
}: {
  readonly id: string | undefined
  readonly name: string
}): string {
  return id
    ? `File "${name}" already exists in this project.`
    : `File "${name}" already exists but cannot be opened. Please contact support.`
}

export function uploadFailureText(failure: unknown): string {
  const code = readField(failure, "code")
  const isTimeout = code === "ECONNABORTED" || code === "TIMEOUT"
  if (isTimeout || apiErrorText(failure, "").includes("timeout")) {
    return "Upload timeout. Please try a smaller file or check your connection."
  }
  const reason = serverReason(failure)
  if (reason) return reason
  if (readField(failure, "status") === 413) {
    return "There is not enough storage left for this file. Delete files that are no longer needed and try again."
  }
  const message = apiErrorText(failure, "")
  return message ? `Failed to upload file: ${message}` : "Failed to upload file"
}
