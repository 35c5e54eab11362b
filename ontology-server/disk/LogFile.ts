import { type FileHandle, open } from "node:fs/promises"
import { promisify } from "node:util"
import { constants, crc32, inflate } from "node:zlib"
import { isFormerComment, linesOf } from "../owl/comments.ts"
import type { BodyPosition } from "./AppendLog.ts"
import { isMissing } from "./isMissing.ts"

/**
 * Some lines of a log that are packed. All places in a log count from the first line that it ever had, so that none changes when lines
 * are packed.
 */
export interface PackedBlock {
  readonly from: number
  readonly length: number
  /** Where it stands behind the first line of the file. */
  readonly at: number
  readonly packedLength: number
  /** How many steps came before it, and the time of the latest of them. */
  readonly steps: number
  readonly time: number
}

/**
 * What stands in the file between packed lines and those that follow them. The first line of such a file has the length of the packed
 * ones; they keep their places in the file when others join them.
 */
export interface LogBeginning {
  readonly type: "continues"
  /** No other file goes on from this name. */
  readonly name: string
  /** The place of the next line. */
  readonly from: number
  /** How many steps are packed, and the time of the latest. */
  readonly steps: number
  readonly time: number
  readonly blocks: readonly PackedBlock[]
  /** How long that is which must stay known of them; it follows this line, packed as well. */
  readonly knownLength: number
}

/** What is packed of a log, and what must stay known of that. */
export interface PackedLines<Known> {
  readonly beginning: LogBeginning
  readonly known: Known
}

export interface Line {
  readonly head: string
  readonly isWhole: boolean
  readonly body: BodyPosition
}

interface Layout {
  readonly beginning: LogBeginning
  /** Where what must stay known stands in the file itself, and behind that the lines that are not packed. */
  readonly known: number
  /** The block that was read last. */
  latest?: { readonly block: PackedBlock; readonly text: Promise<Buffer> }
}

const newline = 10
const tab = 9
/** A line is `{checksum in 8 hex digits}{head}\t{body}\n`; JSON texts hold neither raw tabs nor line ends. */
export const checksumLength = 8
export const lineEnd = Buffer.from([newline])
const nothing = Buffer.alloc(0)
const mostDigits = 20
const pieceLength = 4_000_000
const unpack = promisify(inflate)

const nameStart = `{"type":"continues","name":"`
const nameEnd = checksumLength + nameStart.length + 36
/** Of a log without packed lines. */
const plainStart = /^[\da-f]{8}{"type":"(?!packed)/
/** Of the first line of a file with packed lines. */
export const firstLineLength = 8 + 44 + 2
/** By their names, the latest one at the end; whoever reads a body would else read the whole beginning each time. */
const layouts = new Map<string, Layout>()
const mostLayouts = 100

/** Whether this line only tells where packed ones are. */
export function isAboutPacked(head: string): boolean {
  return head.startsWith(nameStart) || head.startsWith('{"type":"packed"')
}

/** Where the next line begins. */
export function endOf({ offset, length }: BodyPosition): number {
  return offset + length + lineEnd.length
}

/** A log for reading, whether its lines are packed or not. */
export class LogFile {
  readonly #file: FileHandle
  readonly #layout: Layout | undefined

  private constructor(file: FileHandle, layout: Layout | undefined) {
    this.#file = file
    this.#layout = layout
  }

  static async open(path: string): Promise<LogFile | undefined> {
    const file = await openExisting(path)
    if (!file) return undefined
    try {
      return new LogFile(file, await layoutOf(file))
    } catch (error) {
      await file.close()
      throw error
    }
  }

  /** By so much a place is ahead of where it is found in the file itself. */
  get shift(): number {
    if (!this.#layout) return 0
    const { beginning, known } = this.#layout
    return beginning.from - known - beginning.knownLength
  }

  /** Where the first line stands that is not packed. */
  get from(): number {
    return this.#layout?.beginning.from ?? 0
  }

  async end(): Promise<number> {
    return (await this.#file.stat()).size + this.shift
  }

  /** Undefined while no line is packed, or when all have to be read again because what was known of them is damaged. */
  async packed<Known>(): Promise<PackedLines<Known> | undefined> {
    if (!this.#layout) return undefined
    const { beginning, known } = this.#layout
    const bytes = Buffer.alloc(beginning.knownLength)
    await this.#file.read(bytes, 0, bytes.length, known)
    try {
      return { beginning, known: JSON.parse((await unpack(bytes, { chunkSize: pieceLength })).toString()) }
    } catch {
      return undefined
    }
  }

  /** Reads some bytes, up to as many as there is room for. */
  async read(into: Buffer, place: number): Promise<number> {
    if (place >= this.from) return (await this.#file.read(into, 0, into.length, place - this.shift)).bytesRead
    const { blocks } = this.#layout!.beginning
    const first = lastIndex(blocks, ({ from }) => from <= place)
    const last = lastIndex(blocks, ({ from }) => from < place + into.length)
    const wanted = blocks.slice(first, last + 1)
    const texts = await Promise.all(wanted.map(block => this.#unpacked(block)))
    const start = place - wanted[0]!.from
    return texts.reduce((done, text) => done + text.copy(into, done, done > 0 ? 0 : start), 0)
  }

  /** All between two places, one piece after the other. */
  async *pieces(from: number, to: number): AsyncGenerator<Uint8Array> {
    for (let place = from; place < to; place += pieceLength) {
      const piece = Buffer.allocUnsafe(Math.min(pieceLength, to - place))
      await this.fill(piece, place)
      yield piece
    }
  }

  /** The packed lines as they stand in the file. */
  async *packedPieces(): AsyncGenerator<Uint8Array> {
    for (const { at, packedLength } of this.#layout?.beginning.blocks ?? []) {
      const piece = Buffer.alloc(packedLength)
      await this.#file.read(piece, 0, packedLength, firstLineLength + at)
      yield piece
    }
  }

  async fill(bytes: Buffer, place: number): Promise<void> {
    let done = 0
    while (done < bytes.length) {
      const count = await this.read(bytes.subarray(done), place + done)
      if (count === 0) throw new Error("The change log is shorter than expected.")
      done += count
    }
  }

  close(): Promise<void> {
    return this.#file.close()
  }

  #unpacked(block: PackedBlock): Promise<Buffer> {
    const layout = this.#layout!
    // Many logs are known, and few have room for such a one.
    if (block.length > pieceLength) return this.#unpack(block)
    if (layout.latest?.block !== block) layout.latest = { block, text: this.#unpack(block) }
    return layout.latest.text
  }

  async #unpack({ length, at, packedLength }: PackedBlock): Promise<Buffer> {
    const packed = Buffer.alloc(packedLength)
    await this.#file.read(packed, 0, packedLength, firstLineLength + at)
    const text = await unpack(packed, { chunkSize: Math.max(length, constants.Z_MIN_CHUNK) }).catch(
      () => undefined,
    )
    // When it is damaged, one line that nobody can read.
    return text?.length === length ? text : Buffer.alloc(length).fill(lineEnd, length - 1)
  }
}

/** The place of the last block of which something holds that holds of all before it. */
export function lastIndex(blocks: readonly PackedBlock[], holds: (block: PackedBlock) => boolean): number {
  let [from, to] = [0, blocks.length]
  while (from < to) {
    const middle = (from + to) >> 1
    if (holds(blocks[middle]!)) from = middle + 1
    else to = middle
  }
  return from - 1
}

async function layoutOf(file: FileHandle): Promise<Layout | undefined> {
  const start = await bytesAt(file, 0, firstLineLength)
  if (plainStart.test(start.toString("latin1"))) return undefined
  const [first] = linesIn(start, 0)
  const length = first?.isWhole ? Number(JSON.parse(first.head).length) : 0
  // All history hangs on it and a disk may damage it, or the first line: so it stands there twice, and is looked for.
  for (let place = firstLineLength + length; place >= 0; place = await nextBeginning(file, place + 1)) {
    const name = (await bytesAt(file, place, nameEnd)).toString("latin1")
    const layout = layouts.get(name) ?? (await readLayout(file, place))
    if (!layout) continue
    layouts.delete(name)
    const [oldest] = layouts.keys()
    if (layouts.size >= mostLayouts && oldest !== undefined) layouts.delete(oldest)
    layouts.set(name, layout)
    return layout
  }
  return undefined
}

async function readLayout(file: FileHandle, place: number): Promise<Layout | undefined> {
  const line = await lineAt(file, place)
  if (!line?.isWhole || !line.head.startsWith(nameStart)) return undefined
  const beginning: LogBeginning = JSON.parse(line.head)
  const { at, packedLength } = beginning.blocks.at(-1)!
  return { beginning, known: firstLineLength + at + packedLength + 2 * (endOf(line.body) - place) }
}

/** -1 when there is none. */
async function nextBeginning(file: FileHandle, from: number): Promise<number> {
  for (let place = from; ; place += pieceLength - nameEnd) {
    const piece = await bytesAt(file, place, pieceLength)
    const found = piece.indexOf(nameStart, checksumLength)
    if (found >= 0) return place + found - checksumLength
    if (piece.length < pieceLength) return -1
  }
}

async function bytesAt(file: FileHandle, place: number, length: number): Promise<Buffer> {
  const bytes = Buffer.alloc(length)
  return bytes.subarray(0, (await file.read(bytes, 0, length, place)).bytesRead)
}

async function lineAt(file: FileHandle, from: number): Promise<Line | undefined> {
  const read = async (into: Buffer, offset: number) =>
    (await file.read(into, 0, into.length, offset)).bytesRead
  const { value } = await linesBetween({ read, from, end: (await file.stat()).size }).next()
  return value ?? undefined
}

export async function openExisting(path: string, flags = "r"): Promise<FileHandle | undefined> {
  try {
    return await open(path, flags)
  } catch (error) {
    if (isMissing(error)) return undefined
    throw error
  }
}

interface LinesToRead {
  readonly read: (into: Buffer, place: number) => Promise<number>
  readonly from: number
  readonly end: number
}

/** Every line with an end, from the beginning of one on. */
export async function* readLines(file: LogFile, from = file.from): AsyncGenerator<Line> {
  yield* linesBetween({ read: (into, place) => file.read(into, place), from, end: await file.end() })
}

/** Bodies may be very long, so they are only passed by. */
async function* linesBetween({ read, from, end }: LinesToRead): AsyncGenerator<Line> {
  const chunk = Buffer.allocUnsafe(Math.min(pieceLength, Math.max(1, end - from)))
  let start = from
  /** The checksum and the head, and behind the tab at least the number of a packed body. */
  let beginning: Buffer = nothing
  let headLength = 0
  let passed = 0
  let checksum = 0
  for (let offset = from; ; ) {
    const bytesRead = await read(chunk, offset)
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
      const line = lineOf(beginning, { start, length: passed, checksum })
      beginning = nothing
      headLength = passed = checksum = 0
      start = endOf(line.body)
      if (line.body.isPacked && start > end) return
      yield line
      if (!line.body.isPacked) continue
      next = start
      break
    }
    offset = next
  }
}

/** The same of lines that are at hand, the first one at a place. */
export function* linesIn(text: Buffer, from: number): Generator<Line> {
  for (let start = from; start < from + text.length; ) {
    const found = text.indexOf(newline, start - from)
    const piece = text.subarray(start - from, found < 0 ? text.length : found)
    const checksum = crc32(piece.subarray(checksumLength))
    const line = lineOf(piece, { start, length: piece.length, checksum })
    yield line
    start = endOf(line.body)
  }
}

/** `beginning` has at least the head, and all of a packed body's number. */
function lineOf(
  beginning: Buffer,
  { start, length, checksum }: { readonly start: number; readonly length: number; readonly checksum: number },
): Line {
  const headLength = beginning.indexOf(tab) + 1
  const expected = Number.parseInt(beginning.toString("latin1", 0, checksumLength), 16)
  const isWhole = headLength > 0 && expected === checksum
  const head = beginning.toString("utf8", checksumLength, headLength - 1)
  const left = length - headLength
  const packed = isWhole && left < mostDigits ? Number(beginning.toString("latin1", headLength)) : 0
  const body =
    packed > 0
      ? ({ offset: start + length + lineEnd.length, length: packed, isPacked: true } as const)
      : { offset: start + headLength, length: left }
  return { head, isWhole, body }
}

/** A head or body, as it means the same today. */
export function readLogged<Record>(text: string): Record {
  return JSON.parse(text, text.includes('"HeadComment"') ? withLines : undefined)
}

/** Lists of axioms may hold a former kind of comment, of which each line is an axiom of its own by now. */
function withLines(_: string, value: unknown): unknown {
  return Array.isArray(value)
    ? value.flatMap(member => (isFormerComment(member) ? linesOf(member) : member))
    : value
}
