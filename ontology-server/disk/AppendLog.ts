import { renameSync, statSync } from "node:fs"
import { type FileHandle, open, rm } from "node:fs/promises"
import { dirname, join } from "node:path"
import { promisify } from "node:util"
import { constants, crc32, deflate, inflate } from "node:zlib"
import { Refusal } from "../Refusal.ts"
import { isGone } from "./isMissing.ts"
import {
  checksumLength,
  endOf,
  isAboutPacked,
  LogFile,
  lineEnd,
  openExisting,
  type PackedLines,
  readLines,
  readLogged,
} from "./LogFile.ts"
import { replaceFile, syncFolder } from "./replaceFile.ts"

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

interface OpenedLog<Head extends object, Body extends object, Known> {
  readonly log: AppendLog<Head, Body>
  readonly entries: LogEntry<Head>[]
  /** The places of lines that could not be read. */
  readonly damagedAt: readonly number[]
  /** What is not among the entries. */
  readonly packed?: PackedLines<Known> | undefined
}

/** What heads say of entries that count all or not at all. */
export interface Together {
  /** So many of the next ones belong to this one. */
  readonly more?: number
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

/**
 * Of a longer body the line has only a number: that of the packed bytes which follow, with a line end of their own. Whoever wants the
 * heads passes them by.
 */
const longestPlain = 20_000
const pack = promisify(deflate)
const unpack = promisify(inflate)

/**
 * An append-only file whose entries count once they are flushed to disk. Entries that arrive while one is
 * being flushed go to disk together with the next flush.
 */
export class AppendLog<Head extends object, Body extends object> {
  readonly #path: string
  /** Up to here the log is known to be whole; whatever lies behind is overwritten. */
  #length: number
  /** See `LogFile`: places begin with lines that may be packed by now. */
  #shift: number
  #from: number
  /** How often somebody has deleted the file. */
  #deletions = 0
  #exists: boolean
  #pending: PendingEntry[] = []
  #flushing: Promise<void> | undefined
  /** Somebody has deleted the file: gives what has to stand in a new one first. */
  onDeleted: () => Promise<readonly (readonly [head: Head, body?: Body])[]> = async () => []

  private constructor(path: string, length = 0, file?: LogFile) {
    this.#path = path
    this.#length = length
    this.#shift = file?.shift ?? 0
    this.#from = file?.from ?? 0
    this.#exists = file !== undefined
  }

  /** Opens the log at `path`, made by the first append, and gives what of it is not packed. A half-written end is dropped. */
  static async open<Head extends object, Body extends object, Known = unknown>(
    path: string,
  ): Promise<OpenedLog<Head, Body, Known>> {
    const file = await LogFile.open(path)
    if (!file) return { log: new AppendLog(path), entries: [], damagedAt: [] }
    try {
      const packed = await file.packed<Known>()
      const { entries, damagedAt, end } = await readEntries<Head>(file, packed ? file.from : 0)
      return { log: new AppendLog(path, end, file), entries, damagedAt, packed }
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

  /** Where the first line stands that is not packed. */
  get from(): number {
    return this.#from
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

  /** Begins a new file at once when somebody has deleted this one. */
  async renew(): Promise<void> {
    if (!this.#isDeleted) return
    this.#flushing ??= this.#flush()
    await this.#flushing
  }

  /**
   * Goes on in the file that `pack` makes, a log that says the same up to a place, with some of its lines packed. Entries wait only while
   * the latest ones are copied. Gives what is packed by then.
   */
  async replace<Known>(pack: (upTo: number) => Promise<string>): Promise<PackedLines<Known>> {
    await this.settled()
    const upTo = this.#length
    const { ino } = statSync(this.#path)
    const deletions = this.#deletions
    const path = await pack(upTo)
    try {
      const copy = await LogFile.open(path)
      const packed = await copy?.packed<Known>().finally(() => copy.close())
      if (!copy || !packed) throw new Error("A packed change log cannot be read.")
      // Nobody may come in between.
      while (this.#flushing) await this.#flushing
      if (deletions !== this.#deletions) throw new Error("Somebody has deleted this change log.")
      const replacing = this.#takeOver(path, copy, upTo, ino)
      const goOn = () => this.#flush()
      this.#flushing = replacing.then(goOn, goOn)
      await replacing
      return packed
    } finally {
      await rm(path, { force: true })
    }
  }

  async #takeOver(copy: string, { shift, from }: LogFile, upTo: number, former: number): Promise<void> {
    await copyLines(this.#path, copy, { from: upTo, to: this.#length, shift })
    const { ino, size } = statSync(this.#path)
    // Another server may have taken the folder over while this one's machine slept.
    if (ino !== former || size !== this.#length - this.#shift)
      throw new Error("Somebody else has written into this change log.")
    renameSync(copy, this.#path)
    this.#shift = shift
    this.#from = from
    await syncFolder(dirname(this.#path))
  }

  /** Not when the whole folder is away, as that of a disk that cannot be reached for a moment: it comes back with its log. */
  get #isDeleted(): boolean {
    return this.#exists && isGone(this.#path) && !isGone(dirname(this.#path))
  }

  async #flush(): Promise<void> {
    // Edits that are made in the same turn share a flush.
    await Promise.resolve()
    do {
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
    } while (this.#pending.length > 0)
    this.#flushing = undefined
  }

  async #cut(): Promise<void> {
    if (!this.#exists) return
    const file = await openExisting(this.#path, "r+")
    try {
      await file?.truncate(this.#length - this.#shift)
      await file?.datasync()
    } finally {
      await file?.close()
    }
  }

  /** Whole or not at all: what only the old file has known would else be missing when the disk was full for a moment. */
  async #beginAnew(): Promise<void> {
    const first = await this.onDeleted()
    const { parts, end } = await encodeLines(
      first.map(([head, body]) => encoded(head, body)),
      0,
    )
    await replaceFile(this.#path, parts)
    this.#length = end
    this.#shift = this.#from = 0
    this.#deletions++
  }

  async #write(batch: readonly EncodedEntry[]): Promise<BodyPosition[]> {
    if (this.#isDeleted) await this.#beginAnew()
    // Else what somebody else has written behind the last line would go for nothing.
    if (batch.length === 0) return []
    const { parts, positions, end } = await encodeLines(batch, this.#length)
    const length = this.#length - this.#shift
    const isNew = !this.#exists
    // Never over one that could not be seen for a moment, or that somebody has brought back.
    const file = await open(this.#path, isNew ? "wx+" : "r+")
    this.#exists = true
    try {
      if (isNew) await syncFolder(dirname(this.#path))
      const { size } = await file.stat()
      // Left by a write that failed half-way.
      if (size > length) await file.truncate(length)
      await writeFully(file, parts, length)
      await file.datasync()
    } finally {
      await file.close()
    }
    this.#length = end
    return positions
  }
}

/** Lines as they stand in a file, the first one at a place. */
async function encodeLines(batch: readonly EncodedEntry[], from: number) {
  const positions: BodyPosition[] = []
  const parts: Uint8Array[] = []
  let end = from
  const add = (...pieces: readonly Uint8Array[]) => {
    parts.push(...pieces)
    for (const { length } of pieces) end += length
  }
  for (const { head, body } of batch) {
    const isPacked = body.length > longestPlain
    const packed = isPacked ? await pack(body, { level: constants.Z_BEST_SPEED }) : body
    const line = isPacked ? Buffer.from(String(packed.length)) : body
    const checksum = crc32(line, crc32(head))
    add(Buffer.from(checksum.toString(16).padStart(checksumLength, "0")), head)
    if (isPacked) add(line, lineEnd)
    positions.push({ offset: end, length: packed.length, ...(isPacked && { isPacked }) })
    add(packed, lineEnd)
  }
  return { parts, positions, end }
}

/** A line without a body, as it stands in a file. */
export async function encodeLine(head: object): Promise<Uint8Array> {
  return Buffer.concat((await encodeLines([encoded(head, undefined)], 0)).parts)
}

/** Gives the end of a log's copy some lines, whose places are ahead by `shift` there. */
async function copyLines(
  path: string,
  copy: string,
  { from, to, shift }: { readonly from: number; readonly to: number; readonly shift: number },
): Promise<void> {
  const log = await LogFile.open(path)
  const file = await open(copy, "r+")
  try {
    const bytes = Buffer.allocUnsafe(to - from)
    await log?.fill(bytes, from)
    await writeFully(file, [bytes], from - shift)
    await file.sync()
  } finally {
    await Promise.all([log?.close(), file.close()])
  }
}

/**
 * Where the bodies of those entries lie in the log at `path` whose heads are wanted, from the beginning of a line on, whether that is
 * packed or not. There may be hundreds of thousands, so no head is kept.
 */
export async function findBodies<Head>(
  path: string,
  from: number,
  isWanted: (head: Head) => boolean,
): Promise<readonly BodyPosition[]> {
  const file = await LogFile.open(path)
  if (!file) return []
  const bodies: BodyPosition[] = []
  try {
    for await (const { head, isWhole, body } of readLines(file, from))
      if (isWhole && isWanted(readLogged(head))) bodies.push(body)
    return bodies
  } finally {
    await file.close()
  }
}

async function readEntries<Head>(file: LogFile, from: number) {
  const entries: LogEntry<Head>[] = []
  const starts: number[] = []
  const damagedAt: number[] = []
  let end = from
  for await (const { head, isWhole, body } of readLines(file, from)) {
    // A damaged line is skipped, so that it cannot take the changes behind it away. Packed ones may be lost with what tells of them.
    if (isWhole && !isAboutPacked(head)) {
      starts.push(end)
      entries.push({ head: readLogged(head), body })
    } else damagedAt.push(body.offset)
    end = endOf(body)
  }
  // A kill can leave some of the lines that only count together.
  const half = entries.findIndex(
    ({ head }, place) => place + ((head as Together).more ?? 0) >= entries.length,
  )
  if (half >= 0) {
    entries.splice(half)
    end = starts[half]!
  }
  return { entries, damagedAt, end }
}

/** The change log of an ontology or draft in this folder. */
export function logIn(folder: string): string {
  return join(folder, "changes.log")
}

function encoded(head: object, body: object | undefined): EncodedEntry {
  const bytes = body instanceof Uint8Array ? body : Buffer.from(body ? JSON.stringify(body) : "")
  return { head: Buffer.from(`${JSON.stringify(head)}\t`), body: bytes }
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
  const file = await LogFile.open(path)
  if (!file) throw new Error("This change log does not exist any more.")
  try {
    const bytes = Buffer.allocUnsafe(last.offset + last.length - first.offset)
    await file.fill(bytes, first.offset)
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

/** Groups entries that follow each other and can be read at once, unless one alone is longer than that. */
export function inRuns(bodies: readonly BodyPosition[], longest: number): readonly BodyPosition[][] {
  const runs: BodyPosition[][] = []
  for (const body of bodies) {
    const run = runs.at(-1)
    const isNext = run && body.offset > run.at(-1)!.offset && endOf(body) - run[0]!.offset <= longest
    if (isNext) run.push(body)
    else runs.push([body])
  }
  return runs
}

/** About how long the text of bodies is. */
export function lengthOf(bodies: readonly BodyPosition[]): number {
  return bodies.reduce((total, { length, isPacked }) => total + length * (isPacked ? 15 : 1), 0)
}
