import { existsSync } from "node:fs"
import { type FileHandle, open } from "node:fs/promises"
import { dirname, join } from "node:path"
import { promisify } from "node:util"
import { constants, crc32, deflate, inflate } from "node:zlib"
import { isFormerComment, linesOf } from "../owl/comments.ts"
import { Refusal } from "../Refusal.ts"
import { isMissing } from "./isMissing.ts"

/** One entry of a log: what is always needed in `head`, and where to find what is rarely read again. */
export interface LogEntry<Head> {
  readonly head: Head
  readonly body: BodyPosition
}

export interface BodyPosition {
  readonly offset: number
  readonly length: number
  readonly isPacked?: true
}

interface OpenedLog<Head extends object, Body extends object> {
  readonly log: AppendLog<Head, Body>
  readonly entries: LogEntry<Head>[]
  /** The places of lines that could not be read. */
  readonly damagedAt: readonly number[]
}

interface EncodedEntry {
  readonly head: Buffer
  readonly body: Uint8Array
}

interface PendingEntry extends EncodedEntry {
  readonly revert: () => void
  readonly resolve: (body: BodyPosition) => void
  readonly reject: (error: unknown) => void
}

const newline = 10
const tab = 9
/** A line is `{checksum in 8 hex digits}{head}\t{body}\n`; JSON texts hold neither raw tabs nor line ends. */
const checksumLength = 8
const nothing = Buffer.alloc(0)
const lineEnd = Buffer.from([newline])
/**
 * Of a longer body the line has only a number: that of the packed bytes which follow, with a line end of their own. Whoever wants the
 * heads passes them by.
 */
const longestPlain = 20_000
const mostDigits = 20
const pieceLength = 4_000_000
const pack = promisify(deflate)
const unpack = promisify(inflate)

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
  /** Somebody has deleted the file: gives what has to stand in a new one first. */
  onDeleted: () => Promise<readonly (readonly [head: Head, body?: Body])[]> = async () => []

  private constructor(path: string, length: number, exists: boolean) {
    this.#path = path
    this.#length = length
    this.#exists = exists
  }

  /**
   * Opens the log at `path`, made by the first append, and gives what it holds `from` the beginning of a line on. A half-written end
   * is dropped.
   */
  static async open<Head extends object, Body extends object>(
    path: string,
    from = 0,
  ): Promise<OpenedLog<Head, Body>> {
    const file = await openExisting(path)
    if (!file) return { log: new AppendLog(path, 0, false), entries: [], damagedAt: [] }
    try {
      const entries: LogEntry<Head>[] = []
      let length = from
      const damagedAt: number[] = []
      for await (const { head, isWhole, body } of readLines(file, from)) {
        // A damaged line is skipped, so that it cannot take the changes behind it away.
        if (isWhole) entries.push({ head: readLogged(head), body })
        else damagedAt.push(body.offset)
        length = endOf(body)
      }
      return { log: new AppendLog(path, length, true), entries, damagedAt }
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
        this.#pending.push({ ...encoded(head, body), revert, resolve, reject })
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

  /** Waits like `settled`, and begins a new file when somebody has deleted this one: no later entry will. */
  async close(): Promise<void> {
    await this.settled()
    if (this.#isDeleted) await this.#write([])
  }

  get #isDeleted(): boolean {
    return this.#exists && !existsSync(this.#path)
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

  async #write(batch: readonly EncodedEntry[]): Promise<BodyPosition[]> {
    if (this.#isDeleted) {
      const first = await this.onDeleted()
      this.#exists = false
      this.#length = 0
      if (first.length > 0) await this.#write(first.map(([head, body]) => encoded(head, body)))
    }
    const positions: BodyPosition[] = []
    const parts: Uint8Array[] = []
    let offset = this.#length
    const add = (...pieces: readonly Uint8Array[]) => {
      parts.push(...pieces)
      for (const { length } of pieces) offset += length
    }
    for (const { head, body } of batch) {
      const isPacked = body.length > longestPlain
      const packed = isPacked ? await pack(body, { level: constants.Z_BEST_SPEED }) : body
      const line = isPacked ? Buffer.from(String(packed.length)) : body
      const checksum = crc32(line, crc32(head))
      add(Buffer.from(checksum.toString(16).padStart(checksumLength, "0")), head)
      if (isPacked) add(line, lineEnd)
      positions.push({ offset, length: packed.length, ...(isPacked && { isPacked }) })
      add(packed, lineEnd)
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

/** The change log of an ontology or draft in this folder. */
export function logIn(folder: string): string {
  return join(folder, "changes.log")
}

/** Where the next line begins. */
export function endOf({ offset, length }: BodyPosition): number {
  return offset + length + lineEnd.length
}

function encoded(head: object, body: object | undefined): EncodedEntry {
  const bytes = body instanceof Uint8Array ? body : Buffer.from(body ? JSON.stringify(body) : "")
  return { head: Buffer.from(`${JSON.stringify(head)}\t`), body: bytes }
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
    if (isMissing(error)) return undefined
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

/** The body of an entry, of which only the position is known. */
export async function readBody<Body>(path: string, body: BodyPosition): Promise<Body> {
  const [only] = await readBodies<Body>(path, [body])
  if (only === undefined) throw new Refusal("failed", "This part of the change history is damaged.")
  return only
}

/** The same for entries that follow each other; undefined for what is damaged. */
export async function readBodies<Body>(
  path: string,
  bodies: readonly BodyPosition[],
): Promise<(Body | undefined)[]> {
  const [first] = bodies
  const last = bodies.at(-1)
  if (!first || !last) return []
  const file = await open(path, "r")
  try {
    const bytes = Buffer.allocUnsafe(last.offset + last.length - first.offset)
    await readFully(file, bytes, first.offset)
    const read = async ({ offset, length, isPacked }: BodyPosition): Promise<Body> => {
      const start = offset - first.offset
      const body = bytes.subarray(start, start + length)
      return readLogged((isPacked ? await unpack(body) : body).toString())
    }
    return await Promise.all(bodies.map(body => read(body).catch(() => undefined)))
  } finally {
    await file.close()
  }
}

function readLogged<Record>(text: string): Record {
  return JSON.parse(text, text.includes('"HeadComment"') ? withLines : undefined)
}

/** Lists of axioms may hold a former kind of comment, of which each line is an axiom of its own by now. */
function withLines(_: string, value: unknown): unknown {
  return Array.isArray(value)
    ? value.flatMap(member => (isFormerComment(member) ? linesOf(member) : member))
    : value
}

/** About how long the text of bodies is. */
export function lengthOf(bodies: readonly BodyPosition[]): number {
  return bodies.reduce((total, { length, isPacked }) => total + length * (isPacked ? 15 : 1), 0)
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
async function* readLines(file: FileHandle, from: number): AsyncGenerator<Line> {
  const { size } = await file.stat()
  const chunk = Buffer.allocUnsafe(Math.min(pieceLength, Math.max(1, size - from)))
  let start = from
  /** The checksum and the head, and behind the tab at least the number of a packed body. */
  let beginning: Buffer = nothing
  let headLength = 0
  let passed = 0
  let checksum = 0
  for (let offset = from; ; ) {
    const { bytesRead } = await file.read(chunk, 0, chunk.length, offset)
    if (bytesRead === 0) return
    let next = offset + bytesRead
    for (let place = 0; place < bytesRead; ) {
      const found = chunk.subarray(0, bytesRead).indexOf(newline, place)
      const piece = chunk.subarray(place, found < 0 ? bytesRead : found)
      if (headLength === 0 || beginning.length < headLength + mostDigits) {
        const isAll = found >= 0 && beginning.length === 0
        beginning = isAll ? piece : Buffer.concat([beginning, piece])
        headLength = beginning.indexOf(tab) + 1
      }
      checksum = crc32(piece.subarray(Math.max(0, checksumLength - passed)), checksum)
      passed += piece.length
      place += piece.length + lineEnd.length
      if (found < 0) continue
      const expected = Number.parseInt(beginning.toString("latin1", 0, checksumLength), 16)
      const isWhole = headLength > 0 && expected === checksum
      const head = beginning.toString("utf8", checksumLength, headLength - 1)
      const length = passed - headLength
      const packed = isWhole && length < mostDigits ? Number(beginning.toString("latin1", headLength)) : 0
      const body = { offset: start + headLength, length }
      start = offset + place
      beginning = nothing
      headLength = passed = checksum = 0
      if (packed > 0) {
        next = start + packed + lineEnd.length
        if (next > size) return
        yield { head, isWhole, body: { offset: start, length: packed, isPacked: true } }
        start = next
        break
      }
      yield { head, isWhole, body }
    }
    offset = next
  }
}
