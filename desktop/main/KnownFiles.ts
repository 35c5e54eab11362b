import { createHash } from "node:crypto"
import { mkdir, readFile, rm, stat, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { promisify } from "node:util"
import { gunzip, gzip } from "node:zlib"
import type { ChangedFile } from "../../protocol/records.ts"
import { readOntologyFilePayload } from "./readOntologyFilePayload.ts"
import type { SettingsStore } from "./SettingsStore.ts"
import { signOf } from "./signOf.ts"

/** Whoever works with more files than this is asked less often. */
const mostFiles = 200
/** Nobody compares longer texts place by place. */
const longestCopy = 20_000_000

/**
 * What the user's files held when they were last read into a project or written here. Other programs change them too: an export must
 * not take that away unasked, and the project is to learn of it.
 */
export class KnownFiles {
  readonly #store: SettingsStore
  /** Of the files' texts, so that it shows later who has changed what. */
  readonly #copies: string
  /** When files that had not changed were last written: they need not be read again. */
  readonly #unchangedSince = new Map<string, number>()

  constructor(store: SettingsStore, copies: string) {
    this.#store = store
    this.#copies = copies
  }

  /** The user has opened the file. What it held when that happened first goes on counting. */
  async noteOpened(path: string): Promise<void> {
    if (this.#signs[path] === undefined) await this.noteKnown(path)
  }

  /** A project has what the file says, or the user does without it. `sign` tells what was read, when that was earlier. */
  async noteKnown(path: string, sign?: string): Promise<void> {
    const content = await readFile(path).catch(() => undefined)
    const known = sign ?? (content && signOf(content))
    if (known === undefined) return
    const others = Object.entries(this.#signs).filter(([other]) => other !== path)
    const kept = [...others, [path, known] as const].slice(-mostFiles)
    this.#unchangedSince.delete(path)
    try {
      this.#store.set("fileSigns", Object.fromEntries(kept))
      for (const [other] of others.slice(0, -mostFiles + 1)) await rm(this.#copyOf(other), { force: true })
      const isSame = content !== undefined && content.length <= longestCopy && signOf(content) === known
      if (isSame) {
        await mkdir(this.#copies, { recursive: true, mode: 0o700 })
        await writeFile(this.#copyOf(path), await promisify(gzip)(content), { mode: 0o600 })
      } else await rm(this.#copyOf(path), { force: true })
    } catch (error) {
      // The user's file itself was read or written all the same.
      console.error("What a file held could not be noted:", error)
    }
  }

  isKnown(path: string): boolean {
    return this.#signs[path] !== undefined
  }

  async isChanged(path: string): Promise<boolean> {
    const known = this.#signs[path]
    const content = known === undefined ? undefined : await readFile(path).catch(() => undefined)
    return content !== undefined && signOf(content) !== known
  }

  /** What another program has made of the file; null when it has not. */
  async readChanged(path: string): Promise<ChangedFile | null> {
    const writtenAt = (await stat(path).catch(() => undefined))?.ctimeMs
    if (writtenAt === undefined || this.#unchangedSince.get(path) === writtenAt) return null
    if (await this.isChanged(path)) {
      // A copy that was broken off by a kill or a full disk must not keep the change itself from the user.
      const before = await readFile(this.#copyOf(path))
        .then(copy => promisify(gunzip)(copy))
        .catch(() => undefined)
      const isBefore = before !== undefined && signOf(before) === this.#signs[path]
      return { ...readOntologyFilePayload(path), ...(isBefore && { before: before.toString() }) }
    }
    this.#unchangedSince.set(path, writtenAt)
    return null
  }

  #copyOf(path: string): string {
    return join(this.#copies, createHash("sha256").update(path).digest("hex"))
  }

  get #signs(): Readonly<Record<string, string>> {
    return this.#store.get("fileSigns", {})
  }
}
