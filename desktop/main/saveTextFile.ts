import { randomUUID } from "node:crypto"
import { open, realpath, rename, rm, stat } from "node:fs/promises"

/** Writes beside the file first, so that a full disk leaves the old one as it was. */
export async function saveTextFile(chosenPath: string, content: string): Promise<void> {
  // A link keeps leading to its file, and the file keeps its readers.
  const path = await realpath(chosenPath).catch(() => chosenPath)
  const mode = (await stat(path).catch(() => undefined))?.mode
  const beside = `${path}.${randomUUID().slice(0, 8)}.part`
  try {
    const file = await open(beside, "wx", mode)
    try {
      await file.writeFile(content)
      await file.sync()
    } finally {
      await file.close()
    }
    await rename(beside, path)
  } catch (error) {
    await rm(beside, { force: true })
    throw error
  }
}
