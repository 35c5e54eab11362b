import { type FileHandle, open } from "node:fs/promises"
import { dirname } from "node:path"
import { crc32 } from "node:zlib"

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
  readonly head: string
  readonly body: string
  readonly revert: () => void
  readonly resolve: (body: BodyPosition) => void
  readonly reject: (error: unknown) => void
}

const newline = 10
const tab = 9
/** A line is `{checksum in 8 hex digits}{head}\t{body}\n`; JSON texts hold neither raw tabs nor line ends. */
const checksumLength = 8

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
      for await (const { start, line } of readLines(file, 0)) {
        const entry = parseLine<Head>(line, start)
        if (entry) entries.push(entry)
        length = start + line.length + 1
      }
      return { log: new AppendLog(path, length, true), entries }
    } finally {
      await file.close()
    }
  }

  /**
   * Resolves when the entry is on disk. When that fails, `revert` is called for every entry that is not on
   * disk, the newest first, before anybody else runs; then this and the others are rejected.
   */
  append(head: Head, body: Body | undefined, revert: () => void): Promise<BodyPosition> {
    return new Promise((resolve, reject) => {
      try {
        const texts = { head: JSON.stringify(head), body: body ? JSON.stringify(body) : "" }
        this.#pending.push({ ...texts, revert, resolve, reject })
      } catch (error) {
        // Too long for one text.
        revert()
        throw error
      }
      this.#flushing ??= this.#flush()
    })
  }

  /** The bodies of neighbouring entries in one go. */
  async *readBodies(entries: readonly LogEntry<Head>[]): AsyncGenerator<Body> {
    const [first] = entries
    if (!first) return
    const file = await open(this.#path, "r")
    try {
      let next = 0
      for await (const { start, line } of readLines(file, first.body.offset)) {
        const body = entries[next]?.body
        if (!body) return
        if (start + line.length !== body.offset + body.length) continue
        yield JSON.parse(line.toString("utf8", body.offset - start))
        next++
      }
    } finally {
      await file.close()
    }
  }

  async readBody({ offset, length }: BodyPosition): Promise<Body> {
    const file = await open(this.#path, "r")
    try {
      const bytes = Buffer.allocUnsafe(length)
      await readFully(file, bytes, offset)
      return JSON.parse(bytes.toString("utf8"))
    } finally {
      await file.close()
    }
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
    const parts: Buffer[] = []
    let offset = this.#length
    for (const { head, body } of batch) {
      const headBytes = Buffer.from(`${head}\t`)
      const bodyBytes = Buffer.from(`${body}\n`)
      const checksum = crc32(bodyBytes.subarray(0, -1), crc32(headBytes))
      parts.push(Buffer.from(checksum.toString(16).padStart(checksumLength, "0")), headBytes, bodyBytes)
      offset += checksumLength + headBytes.length
      positions.push({ offset, length: bodyBytes.length - 1 })
      offset += bodyBytes.length
    }
    const file = await open(this.#path, this.#exists ? "r+" : "w+")
    try {
      const { size } = await file.stat()
      // Left by a write that failed half-way.
      if (size > this.#length) await file.truncate(this.#length)
      await writeFully(file, Buffer.concat(parts), this.#length)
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

async function writeFully(file: FileHandle, bytes: Buffer, offset: number): Promise<void> {
  let done = 0
  while (done < bytes.length) {
    done += (await file.write(bytes, done, bytes.length - done, offset + done)).bytesWritten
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

/** Every whole line from `start` on, as long as it has not changed hands: the bytes are used again afterwards. */
async function* readLines(file: FileHandle, start: number): AsyncGenerator<{ start: number; line: Buffer }> {
  let rest = Buffer.alloc(0)
  for (;;) {
    // Grows with the line, so that a very long one is not copied again and again.
    const chunk = Buffer.allocUnsafe(Math.max(1 << 20, rest.length))
    const { bytesRead } = await file.read(chunk, 0, chunk.length, start + rest.length)
    if (bytesRead === 0) return
    let bytes = Buffer.concat([rest, chunk.subarray(0, bytesRead)])
    let searchedTo = rest.length
    for (;;) {
      const end = bytes.indexOf(newline, searchedTo)
      if (end < 0) break
      yield { start, line: bytes.subarray(0, end) }
      start += end + 1
      bytes = bytes.subarray(end + 1)
      searchedTo = 0
    }
    rest = bytes
  }
}

/** Undefined for a damaged line: it is skipped, so that it cannot take the changes behind it away. */
function parseLine<Head>(line: Buffer, start: number): LogEntry<Head> | undefined {
  const content = line.subarray(checksumLength)
  const headEnd = content.indexOf(tab)
  if (headEnd < 0 || Number.parseInt(line.toString("latin1", 0, checksumLength), 16) !== crc32(content)) {
    console.error("A damaged line of a change log was skipped.")
    return undefined
  }
  return {
    head: JSON.parse(content.toString("utf8", 0, headEnd)),
    body: { offset: start + checksumLength + headEnd + 1, length: content.length - headEnd - 1 },
  }
}
