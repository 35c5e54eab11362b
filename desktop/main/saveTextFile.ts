import { randomUUID } from "node:crypto"
import { open, readlink, realpath, rename, rm, stat } from "node:fs/promises"
import { dirname, join, resolve } from "node:path"
import { fileFault } from "./fileFault.ts"

/** Writes beside the file first, so that a full disk leaves the old one as it was. */
export async function saveTextFile(chosenPath: string, content: string): Promise<void> {
  // A link keeps leading to its file, and the file keeps its readers.
  const path = await endOfLinks(chosenPath)
  const mode = (await stat(path).catch(() => undefined))?.mode
  // A name of its own, because that of the file may be as long as names can be.
  const beside = join(dirname(path), `.${randomUUID()}.part`)
  try {
    // The folder's rights would be enough to replace a file that its owner has made read-only.
    if (mode !== undefined) await (await open(path, "r+")).close()
    const file = await open(beside, "wx", mode)
    try {
      // What is new gets only the rights that new files have here; some disks know none.
      if (mode !== undefined) await file.chmod(mode).catch(() => {})
      await file.writeFile(content)
      await file.sync()
    } finally {
      await file.close()
    }
    await rename(beside, path)
  } catch (error) {
    await rm(beside, { force: true })
    // The file need not be there yet, so it is the folder that is missing.
    throw fileFault(error, isMissing(error) ? dirname(path) : path)
  }
}

/** Also for a link whose file is gone: there it comes back. */
async function endOfLinks(path: string): Promise<string> {
  try {
    return await realpath(path)
  } catch (error) {
    if (!isMissing(error)) throw error
    const target = await readlink(path).catch(() => undefined)
    return target === undefined ? path : endOfLinks(resolve(dirname(path), target))
  }
}

const isMissing = (error: unknown) => error instanceof Error && "code" in error && error.code === "ENOENT"
