import { statSync } from "node:fs"

/** Whether there is no such file or folder. */
export function isMissing(error: unknown): boolean {
  return error instanceof Error && "code" in error && error.code === "ENOENT"
}

/** Only when the disk says so: one that fails to tell has lost nothing. */
export function isGone(path: string): boolean {
  try {
    statSync(path)
    return false
  } catch (error) {
    return isMissing(error)
  }
}
