/*
 * Turns an error of the file system into a sentence that names the file and tells what is wrong
 * with it, looked up by the error's code.
 */
import { basename } from "node:path"

const notAllowed = "cannot be read or changed with the rights that you have."
const reasons: Readonly<Record<string, string>> = {
  EISDIR: "is a folder, not a file.",
  ENOENT: "does not exist any more.",
  EACCES: notAllowed,
  EPERM: notAllowed,
  EROFS: "is on a disk that can only be read.",
  ENOSPC: "does not fit on the disk.",
  EBUSY: "is in use by another program.",
}

/** What the system says about a file, in words for its owner. */
export function fileFault(error: unknown, path: string): unknown {
  const code = error instanceof Error && "code" in error ? String(error.code) : ""
  const reason = reasons[code]
  // The result is returned, so throwing it is up to the caller. An error with an unlisted code, or
  // none, comes back unchanged.
  return reason ? new Error(`“${basename(path)}” ${reason}`, { cause: error }) : error
}
