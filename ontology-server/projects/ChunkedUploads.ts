import { createHash } from "node:crypto"
import { createReadStream, createWriteStream } from "node:fs"
import { mkdir, readdir, readFile, rename, rm, stat } from "node:fs/promises"
import { basename, join } from "node:path"
import { pipeline } from "node:stream/promises"
import type { StoredOntology } from "../../protocol/routes/files.ts"
import { replaceFile } from "../disk/replaceFile.ts"
import { Refusal } from "../Refusal.ts"
import type { User } from "./User.ts"

const lifetime = 24 * 60 * 60 * 1000

/** The pieces of large uploads until the last one has come. Each upload belongs to whoever sends it. */
export class ChunkedUploads {
  readonly #folder: string
  readonly #sizeLimit: number

  /** `sizeLimit` is for a whole upload. */
  constructor(dataFolder: string, sizeLimit: number) {
    this.#folder = join(dataFolder, "chunks")
    this.#sizeLimit = sizeLimit
  }

  /** Where the pieces of an upload lie; uploads that nobody has gone on with for a day are removed. */
  async folderFor(user: User, uploadId: string): Promise<string> {
    await mkdir(this.#folder, { recursive: true })
    for (const name of await readdir(this.#folder)) {
      const path = join(this.#folder, name)
      const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: Date.now() }))
      if (Date.now() - mtimeMs > lifetime) await rm(path, { recursive: true, force: true })
    }
    const folder = join(this.#folder, `${hashOf(user.id)}-${hashOf(uploadId)}`)
    await mkdir(folder, { recursive: true })
    return folder
  }

  /** Takes a received piece; one that was sent again replaces its first copy. Some pages cannot tell its hash. */
  async keep(folder: string, received: string, index: number, expectedHash: string): Promise<void> {
    const hash = createHash("sha256")
    await pipeline(createReadStream(received), hash)
    if (expectedHash && hash.digest("hex") !== expectedHash) {
      await rm(received, { force: true })
      throw new Refusal("invalid", "A part of the upload arrived damaged. Please send it again.")
    }
    await rename(received, join(folder, `piece-${index}`))
    const size = await sizeOf(folder)
    if (size <= this.#sizeLimit) return this.#dropAbandoned(folder, size)
    await rm(folder, { recursive: true })
    throw new Refusal("tooLarge", "This file is too large.")
  }

  /** Nobody keeps more than two whole uploads here: those that have not gone on for longest give way. */
  async #dropAbandoned(folder: string, size: number): Promise<void> {
    const [person] = basename(folder).split("-")
    const names = await readdir(this.#folder)
    const others = names.filter(name => name.startsWith(`${person}-`) && name !== basename(folder))
    const held = await Promise.all(
      others.map(async name => {
        const path = join(this.#folder, name)
        const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: 0 }))
        return { path, mtimeMs, size: await sizeOf(path).catch(() => 0) }
      }),
    )
    let total = size
    for (const upload of held.sort((one, other) => other.mtimeMs - one.mtimeMs)) {
      total += upload.size
      if (total > 2 * this.#sizeLimit) await rm(upload.path, { recursive: true, force: true })
    }
  }

  /** Puts all pieces together at `target` and flushes them there. */
  async join(folder: string, count: number, target: string): Promise<void> {
    const names = new Set(await readdir(folder))
    const pieces = Array.from({ length: count }, (_, index) => `piece-${index}`)
    if (!pieces.every(piece => names.has(piece)))
      throw new Refusal("invalid", "A part of the upload is missing. Please upload the file again.")
    await pipeline(
      async function* () {
        for (const piece of pieces) yield* createReadStream(join(folder, piece))
      },
      createWriteStream(target, { flush: true }),
    )
  }

  /** Remembers the answer to the last piece, in case that it is lost on the way and the piece comes again. */
  async finish(folder: string, answer: StoredOntology): Promise<void> {
    await replaceFile(join(folder, "answer"), JSON.stringify(answer))
    for (const name of await readdir(folder)) if (name !== "answer") await rm(join(folder, name))
  }

  async answerOf(folder: string): Promise<StoredOntology | undefined> {
    const text = await readFile(join(folder, "answer"), "utf8").catch(() => undefined)
    return text === undefined ? undefined : JSON.parse(text)
  }
}

function hashOf(text: string): string {
  return createHash("sha256").update(text).digest("hex")
}

async function sizeOf(folder: string): Promise<number> {
  let size = 0
  for (const name of await readdir(folder)) size += (await stat(join(folder, name))).size
  return size
}
