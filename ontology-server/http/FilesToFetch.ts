import { createReadStream } from "node:fs"
import { mkdir, rm, stat } from "node:fs/promises"
import type { IncomingMessage, ServerResponse } from "node:http"
import { join } from "node:path"
import { pipeline } from "node:stream/promises"
import { writeFlushed } from "../disk/replaceFile.ts"
import { formats, type OntologyFormat } from "../owl/formats.ts"
import type { UnderWay } from "../UnderWay.ts"
import { startFile } from "./startFile.ts"

interface FileToFetch {
  readonly userId: string
  readonly fileName: string
  readonly format: OntologyFormat
  /** Whoever has lost the right to read an ontology does not get it from here either. */
  readonly mayRead: () => boolean
}

interface Surroundings {
  readonly dataFolder: string
  readonly underWay: UnderWay
}

/** Older ones of the same person make room: no storage limit counts them, and nobody may fill the disk. */
const mostEach = 10

/** Ontologies that were written for somebody, who has some time to fetch them. */
export class FilesToFetch {
  readonly #folder: string
  readonly #keptFor: number
  readonly #ready: Promise<unknown>
  /** By their names in the folder, the oldest first. */
  readonly #files = new Map<string, FileToFetch>()

  constructor({ dataFolder, underWay }: Surroundings, name: string, keptFor: number) {
    this.#folder = join(dataFolder, name)
    this.#keptFor = keptFor
    // What an earlier run left behind belongs to nobody any more.
    this.#ready = rm(this.#folder, { recursive: true, force: true }).then(() =>
      mkdir(this.#folder, { recursive: true }),
    )
    underWay.add(this.#ready.catch(error => console.error(`There is no folder ${this.#folder}:`, error)))
  }

  async keep(id: string, file: FileToFetch, content: Uint8Array | Iterable<Uint8Array>): Promise<void> {
    await this.#ready
    await writeFlushed(join(this.#folder, id), content)
    this.#files.set(id, file)
    const own = [...this.#files].filter(([, { userId }]) => userId === file.userId)
    for (const [old] of own.slice(0, -mostEach)) this.#drop(old)
    setTimeout(() => this.#drop(id), this.#keptFor).unref()
  }

  #drop(id: string): void {
    this.#files.delete(id)
    rm(join(this.#folder, id), { force: true }).catch(() => {}) // The next start clears up.
  }

  /** False when there is none that this person may have. */
  async send(
    id: string,
    userId: string,
    request: IncomingMessage,
    response: ServerResponse,
  ): Promise<boolean> {
    const file = this.#files.get(id)
    if (file?.userId !== userId || !file.mayRead()) return false
    const path = join(this.#folder, id)
    startFile(response, { ...file, mediaType: formats[file.format].mediaType }, (await stat(path)).size)
    if (request.method === "HEAD") response.end()
    else await pipeline(createReadStream(path), response)
    return true
  }
}
