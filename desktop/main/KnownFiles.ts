import { createHash } from "node:crypto"
import { readFile } from "node:fs/promises"
import type { SettingsStore } from "./SettingsStore.ts"

/** Whoever works with more files than this is asked less often. */
const mostFiles = 200

/**
 * What the user's files held when they were first read or last written here. Other programs change them too, and an export must not
 * take that away unasked.
 */
export class KnownFiles {
  readonly #store: SettingsStore

  constructor(store: SettingsStore) {
    this.#store = store
  }

  async noteRead(path: string): Promise<void> {
    if (this.#signs[path] === undefined) await this.noteWritten(path)
  }

  async noteWritten(path: string): Promise<void> {
    const sign = await signOf(path)
    if (sign === undefined) return
    const others = Object.entries(this.#signs).filter(([known]) => known !== path)
    try {
      this.#store.set("fileSigns", Object.fromEntries([...others, [path, sign]].slice(-mostFiles)))
    } catch (error) {
      // The user's file itself was read or written all the same.
      console.error("What a file held could not be noted:", error)
    }
  }

  async isChanged(path: string): Promise<boolean> {
    const known = this.#signs[path]
    const sign = known === undefined ? undefined : await signOf(path)
    return sign !== undefined && sign !== known
  }

  get #signs(): Readonly<Record<string, string>> {
    return this.#store.get("fileSigns", {})
  }
}

/** Undefined for a file that is not there or cannot be read. */
async function signOf(path: string): Promise<string | undefined> {
  const content = await readFile(path).catch(() => undefined)
  return content && createHash("sha256").update(content).digest("base64")
}
