import { createWriteStream } from "node:fs"
import { rename, rm } from "node:fs/promises"
import { pipeline } from "node:stream/promises"
import { type Entry, openPromise } from "yauzl"
import { isOntologyFilePath } from "../../protocol/ontologyFiles.ts"
import { Refusal } from "../Refusal.ts"
import { lastSegment } from "./names.ts"

interface UnpackedOntology {
  readonly name: string
  /** For its owner, when the archive holds others. */
  readonly notice?: string
}

/**
 * Puts the largest ontology file of the archive at `path` in its place. Names within the
 * archive never become paths, and what an entry says about its size is checked while it is unpacked.
 */
export async function unpackOntology(path: string, sizeLimit: number): Promise<UnpackedOntology> {
  const unpacked = `${path}.unpacked`
  try {
    const archive = await openPromise(path, { autoClose: false })
    try {
      let largest: Entry | undefined
      let count = 0
      for await (const entry of archive.eachEntry()) {
        if (!isOntologyFilePath(entry.fileName)) continue
        count++
        if (!largest || entry.uncompressedSize > largest.uncompressedSize) largest = entry
      }
      if (!largest) throw new Refusal("invalid", "This archive contains no ontology file.")
      if (largest.uncompressedSize > sizeLimit)
        throw new Refusal("tooLarge", "The ontology in this archive is too large.")
      const content = await archive.openReadStreamPromise(largest)
      await pipeline(content, createWriteStream(unpacked, { flush: true }))
      await rename(unpacked, path)
      const name = lastSegment(largest.fileName)
      return { name, ...(count > 1 && { notice: `Took ${name}, the largest of ${count} ontologies.` }) }
    } finally {
      archive.close()
    }
  } catch (error) {
    await rm(unpacked, { force: true })
    if (error instanceof Refusal || isSystemError(error)) throw error
    throw new Refusal("invalid", "This archive is damaged or not a zip file.")
  }
}

/** A full disk, for instance: not the archive's fault. */
function isSystemError(error: unknown): boolean {
  return error instanceof Error && "syscall" in error
}
