import { readFile } from "node:fs/promises"
import { isMissing } from "./isMissing.ts"

/** For whoever misses what it is about. */
export const whyUnreadable = "Its record cannot be read; ask whoever runs the server."

/** A record from its file; undefined, and a line in the log, when it cannot be read. */
export async function readRecord<Record>(path: string): Promise<Record | undefined> {
  try {
    const record = JSON.parse(await readFile(path, "utf8"))
    if (typeof record !== "object" || !record) throw new SyntaxError("This is no record.")
    return record
  } catch (error) {
    // It stays on disk for whoever can mend it; everything else goes on.
    console.error("A stored record cannot be read and was left out:", path, error)
    return undefined
  }
}

/**
 * What was noted in a file; `nothing` when there is none, or only damage. Whatever else keeps the disk from telling is thrown: what is
 * written next would take the place of all notes.
 */
export async function readNotes<Notes>(path: string, nothing: Notes): Promise<Notes> {
  try {
    return JSON.parse(await readFile(path, "utf8"))
  } catch (error) {
    if (isMissing(error) || error instanceof SyntaxError) return nothing
    throw error
  }
}
