import { readFile } from "node:fs/promises"

/** A record from its file; undefined, and a line in the log, when it cannot be read. */
export async function readRecord<Record>(path: string): Promise<Record | undefined> {
  try {
    return JSON.parse(await readFile(path, "utf8"))
  } catch (error) {
    // It stays on disk for whoever can mend it; everything else goes on.
    console.error("A stored record cannot be read and was left out:", path, error)
    return undefined
  }
}
