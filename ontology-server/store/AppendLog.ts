import { type FileHandle, open } from "node:fs/promises"
import { dirname } from "node:path"
import { crc32 } from "node:zlib"
import { timeSlices } from "../timeSlices.ts"

/** One entry of a log: what is always needed in `head`, and where to find what is rarely read again. */
export interface LogEntry<Head> {
  readonly head: Head
  readonly body: BodyPosition
}

export interface BodyPosition {
  readonly offset: number
  readonly length: number
}

interface PendingEntry {
  readonly head: Buffer
  readonly body: Uint8Array
  readonly revert: () => void
  readonly resolve: (body: BodyPosition) => void
  readonly reject: (error: unknown) => void
}

const newline = 10
const tab = 9
/** A line is `{checksum in 8 hex digits}{head}\t{body}\n`; JSON texts hold neither raw tabs nor line ends. */
const checksumLength = 8
const lineEnd = Buffer.from([newline])
/** So much is read through in no time. */
const pieceLength = 4_000_000

/**
 * An append-only file whose entries count once they are flushed to disk. Entries that arrive while one is
 * being flushed go to disk together with the next flush.
 */
export class AppendLog<Head extends object, Body extends object> {
  readonly #path: string
  /** Up to here the file is known to be whole; whatever lies behind is overwritten. */
  #length: number
  #exists: boolean
  #pending: PendingEntry[] = []
  #flushing: Promise<void> | undefined

  private constructor(path: string, length: number, exists: boolean) {
    this.#path = path
    this.#length = length
    this.#exists = exists
  }

  /** Opens the log at `path`, made by the first append, and gives what it holds. A half-written end is dropped. */
  static async open<Head extends object, Body extends object>(
    path: string,
  ): Promise<{ log: AppendLog<Head, Body>; entries: LogEntry<Head>[] }> {
    const file = await openExisting(path)
    if (!file) return { log: new AppendLog(path, 0, false), entries: [] }
    try {
      const entries: LogEntry<Head>[] = []
      let length = 0
      for await (const { head, isWhole, body } of readLines(file)) {
        // It is skipped, so that it cannot take the changes behind it away.
        if (isWhole) entries.push({ head: JSON.parse(head), body })
        else console.error("A damaged line of a change log was skipped.")
        length = body.offset + body.length + lineEnd.length
      }
      return { log: new AppendLog(path, length, true), entries }
    } finally {
      await file.close()
    }
  }

  /**
   * Resolves when the entry is on disk. When that fails, `revert` is called for every entry that is not on
   * disk, the newest first, before anybody else runs; then this and the others are rejected. A body may be its JSON text.
   */
  append(head: Head, body: Body | Uint8Array | undefined, revert: () => void): Promise<BodyPosition> {
    return new Promise((resolve, reject) => {
      try {
        const bytes = body instanceof Uint8Array ? body : Buffer.from(body ? JSON.stringify(body) : "")
        const headBytes = Buffer.from(`${JSON.stringify(head)}\t`)
        this.#pending.push({ head: headBytes, body: bytes, revert, resolve, reject })
      } catch (error) {
        // Too long for one text.
        revert()
        throw error
      }
      this.#flushing ??= this.#flush()
    })
  }

  /** Whether something is on its way to the disk. */
  get isWriting(): boolean {
    return this.#flushing !== undefined
  }

  /** Waits until nothing is on its way to the disk. */
  async settled(): Promise<void> {
    while (this.#flushing) await this.#flushing
  }

  async #flush(): Promise<void> {
    // Edits that are made in the same turn share a flush.
    await Promise.resolve()
    while (this.#pending.length > 0) {
      const batch = this.#pending
      this.#pending = []
      try {
        const positions = await this.#write(batch)
        batch.forEach((entry, index) => {
          entry.resolve(positions[index]!)
        })
      } catch (error) {
        // What is refused must not be there at the next start.
        await this.#cut().catch(reason => console.error("A change log could not be cut back:", reason))
        const lost = [...batch, ...this.#pending]
        this.#pending = []
        for (const entry of lost.toReversed()) entry.revert()
        for (const entry of lost) entry.reject(error)
      }
    }
    this.#flushing = undefined
  }

  async #cut(): Promise<void> {
    const file = await openExisting(this.#path, "r+")
    try {
      await file?.truncate(this.#length)
      await file?.datasync()
    } finally {
      await file?.close()
    }
  }

  async #write(batch: readonly PendingEntry[]): Promise<BodyPosition[]> {
    const positions: BodyPosition[] = []
    const parts: Uint8Array[] = []
    let offset = this.#length
    for (const { head, body } of batch) {
      const checksum = await checksumOf(head, body)
      parts.push(Buffer.from(checksum.toString(16).padStart(checksumLength, "0")), head, body, lineEnd)
      offset += checksumLength + head.length
      positions.push({ offset, length: body.length })
      offset += body.length + lineEnd.length
    }
    const file = await open(this.#path, this.#exists ? "r+" : "w+")
    try {
      const { size } = await file.stat()
      // Left by a write that failed half-way.
      if (size > this.#length) await file.truncate(this.#length)
      await writeFully(file, parts, this.#length)
      await file.datasync()
    } finally {
      await file.close()
    }
    if (!this.#exists) await syncFolder(dirname(this.#path))
    this.#exists = true
    this.#length = offset
    return positions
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

async function openExisting(path: string, flags = "r"): Promise<FileHandle | undefined> {
  try {
    return await open(path, flags)
  } catch (error) {
    if (error instanceof Error && "code" in error && error.code === "ENOENT") return undefined
    throw error
  }
}

async function writeFully(file: FileHandle, parts: readonly Uint8Array[], offset: number): Promise<void> {
  let done = (await file.writev(parts, offset)).bytesWritten
  const length = parts.reduce((total, part) => total + part.length, 0)
  if (done === length) return
  // Most often the disk is full, which the next try says.
  const bytes = Buffer.concat(parts)
  while (done < length) done += (await file.write(bytes, done, length - done, offset + done)).bytesWritten
}

/** Large bodies take a while. */
async function checksumOf(head: Uint8Array, body: Uint8Array): Promise<number> {
  const pause = timeSlices()
  let checksum = crc32(head)
  for (let start = 0; start < body.length; start += pieceLength) {
    checksum = crc32(body.subarray(start, start + pieceLength), checksum)
    if (pause.isDue) await pause.take()
  }
  return checksum
}

/** The body of an entry, of which only the position is known. */
export async function readBody<Body>(path: string, body: BodyPosition): Promise<Body> {
  const [only] = await readBodies<Body>(path, [body])
  return only!
}

/** The same for entries that follow each other. */
export async function readBodies<Body>(path: string, bodies: readonly BodyPosition[]): Promise<Body[]> {
  const [first] = bodies
  const last = bodies.at(-1)
  if (!first || !last) return []
  const file = await open(path, "r")
  try {
    const bytes = Buffer.allocUnsafe(last.offset + last.length - first.offset)
    await readFully(file, bytes, first.offset)
    return bodies.map(({ offset, length }) =>
      JSON.parse(bytes.toString("utf8", offset - first.offset, offset - first.offset + length)),
    )
  } finally {
    await file.close()
  }
}

async function readFully(file: FileHandle, bytes: Buffer, offset: number): Promise<void> {
  let done = 0
  while (done < bytes.length) {
    const { bytesRead } = await file.read(bytes, done, bytes.length - done, offset + done)
    if (bytesRead === 0) throw new Error("The change log is shorter than expected.")
    done += bytesRead
  }
}

interface Line {
  readonly head: string
  readonly isWhole: boolean
  readonly body: BodyPosition
}

/** Every line with an end. Bodies may be very long, so they are only passed by. */
async function* readLines(file: FileHandle): AsyncGenerator<Line> {
  const chunk = Buffer.allocUnsafe(pieceLength)
  let offset = 0
  /** The checksum and the head, as soon as the tab behind them is there. */
  let beginning = Buffer.alloc(0)
  let headLength = 0
  let checksum = 0
  let start = 0
  for (;;) {
    const { bytesRead } = await file.read(chunk, 0, chunk.length, offset)
    if (bytesRead === 0) return
    for (let from = 0; from < bytesRead; ) {
      const found = chunk.subarray(0, bytesRead).indexOf(newline, from)
      const end = found < 0 ? bytesRead : found
      let piece = chunk.subarray(from, end)
      if (headLength === 0) {
        beginning = Buffer.concat([beginning, piece])
        headLength = beginning.indexOf(tab) + 1
        piece = beginning.subarray(checksumLength)
      }
      if (headLength > 0) checksum = crc32(piece, checksum)
      from = end + 1
      if (found < 0) continue
      const expected = Number.parseInt(beginning.toString("latin1", 0, checksumLength), 16)
      yield {
        head: beginning.toString("utf8", checksumLength, headLength - 1),
        isWhole: headLength > 0 && expected === checksum,
        body: { offset: start + headLength, length: offset + end - start - headLength },
      }
      start = offset + from
      beginning = Buffer.alloc(0)
      headLength = 0
      checksum = 0
    }
    offset += bytesRead
  }
}
