import { closeSync, openSync, readSync } from "node:fs"
import { constants, inflateSync } from "node:zlib"
import type { LogEntry } from "../disk/AppendLog.ts"
import {
  firstLineLength,
  type LogBeginning,
  lastIndex,
  linesIn,
  type PackedBlock,
  readLogged,
} from "../disk/LogFile.ts"
import { type HistoryStep, isStep, type KnownHistory } from "./ChangeHistory.ts"
import type { LogRecord } from "./LogRecord.ts"

/** What must stay known of packed lines. */
export interface KnownSteps {
  readonly history: KnownHistory
  /** By author: see `PublishedText`. */
  readonly formerTexts: readonly (readonly [author: string, upTo: string])[]
}

/** So many blocks are kept for whoever reads on. */
const mostPages = 30

/**
 * The steps of an ontology that are packed. Whoever asks for one waits while a block is read, about a millisecond: so the history
 * can be asked about all of its steps alike.
 */
export class EarlierSteps {
  readonly #beginning: LogBeginning
  readonly #path: string
  /** The steps in each block, the one that was read last at the end. */
  readonly #pages = new Map<PackedBlock, readonly LogEntry<HistoryStep>[]>()
  readonly #damaged = new Set<PackedBlock>()

  constructor(log: string, beginning: LogBeginning) {
    this.#path = log
    this.#beginning = beginning
  }

  get count(): number {
    return this.#beginning.steps
  }

  /** How many steps are known to be missing, because somebody has asked for one of a damaged block. */
  get damagedCount(): number {
    const { blocks, steps } = this.#beginning
    const countIn = (block: PackedBlock) => (blocks[blocks.indexOf(block) + 1]?.steps ?? steps) - block.steps
    return [...this.#damaged].reduce((count, block) => count + countIn(block), 0)
  }

  /** The first step has the number 1. Undefined when it cannot be read any more. */
  read(step: number): LogEntry<HistoryStep> | undefined {
    const { blocks } = this.#beginning
    const block = blocks[lastIndex(blocks, ({ steps }) => steps < step)]
    return block && this.#page(block)[step - block.steps - 1]
  }

  #page(block: PackedBlock): readonly LogEntry<HistoryStep>[] {
    const page = this.#pages.get(block) ?? this.#read(block)
    if (!page) return []
    this.#pages.delete(block)
    this.#pages.set(block, page)
    const [oldest] = this.#pages.keys()
    if (this.#pages.size > mostPages && oldest) this.#pages.delete(oldest)
    return page
  }

  #read(block: PackedBlock): readonly LogEntry<HistoryStep>[] | undefined {
    const { at, packedLength, from, length } = block
    let file: number
    try {
      file = openSync(this.#path, "r")
    } catch {
      // Deleted, or out of reach for a moment: whoever asks now is told that these steps are not in the history.
      return undefined
    }
    try {
      const packed = Buffer.alloc(packedLength)
      readSync(file, packed, 0, packedLength, firstLineLength + at)
      return [
        ...linesIn(inflateSync(packed, { chunkSize: Math.max(length, constants.Z_MIN_CHUNK) }), from),
      ].flatMap(({ head, isWhole, body }) => {
        const record = isWhole && readLogged<LogRecord>(head)
        return record && isStep(record) ? [{ head: record, body }] : []
      })
    } catch {
      this.#damaged.add(block)
      return []
    } finally {
      closeSync(file)
    }
  }
}
