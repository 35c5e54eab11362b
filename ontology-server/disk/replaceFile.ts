import { randomBytes } from "node:crypto"
import { readdirSync } from "node:fs"
import { open, rename, rm, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"

const unfinished = ".new"

/** Blocks are written one after the other, while others have their turn. */
type Content = string | Uint8Array | Iterable<Uint8Array>

/** A name for new content until it takes a file's place. */
export function besideOf(path: string): string {
  return `${path}.${randomBytes(6).toString("hex")}${unfinished}`
}

/** After a kill at any moment the file holds either what it held before or all of the new content. */
export async function replaceFile(path: string, content: Content): Promise<void> {
  const beside = besideOf(path)
  try {
    await writeFlushed(beside, content)
    await rename(beside, path)
  } catch (error) {
    await rm(beside, { force: true })
    throw error
  }
  await syncFolder(dirname(path))
}

/** Removes what a kill has left of new contents, in a folder and all below it. */
export async function removeUnfinished(folder: string): Promise<void> {
  // Several times as fast as if others could work meanwhile, and at the start there is nobody else.
  for (const name of readdirSync(folder, { encoding: "utf8", recursive: true }))
    if (name.endsWith(unfinished)) await rm(join(folder, name), { force: true })
}

export async function writeFlushed(path: string, content: Content): Promise<void> {
  const file = await open(path, "wx")
  try {
    await writeFile(file, content)
    await file.sync()
  } finally {
    await file.close()
  }
}

/** Makes new, renamed and removed names in a folder survive a power cut. */
export async function syncFolder(path: string): Promise<void> {
  // Windows neither needs this nor opens folders.
  if (process.platform === "win32") return
  const folder = await open(path, "r")
  try {
    await folder.sync()
  } finally {
    await folder.close()
  }
}
