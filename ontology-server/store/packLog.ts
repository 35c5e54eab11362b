/*
 * Rewrites the older part of a change log as compressed blocks. `packLog` creates a file beside
 * the log and lets `packLines` write the blocks; behind them it puts the line that tells where
 * they are, the history known from them, and the newer lines as they were. The first line is
 * filled in last, as it holds the total length of the blocks. Blocks from an earlier packing are
 * taken over, so only lines behind them are read.
 */
import { randomUUID } from "node:crypto"
import { open, rm, stat, statfs, writeFile } from "node:fs/promises"
import { dirname } from "node:path"
import { promisify } from "node:util"
import { constants, deflate } from "node:zlib"
import { encodeLine } from "../disk/AppendLog.ts"
import {
  endOf,
  firstLineLength,
  type LogBeginning,
  LogFile,
  lineEnd,
  type PackedBlock,
  readLines,
  readLogged,
} from "../disk/LogFile.ts"
import { besideOf } from "../disk/replaceFile.ts"
import { ChangeHistory, isStep } from "./ChangeHistory.ts"
import { EarlierSteps, type KnownSteps } from "./EarlierSteps.ts"
import type { LogRecord } from "./LogRecord.ts"

/** Whoever asks for one step waits until its block is read. */
const stepsInBlock = 100
const longestBlock = 500_000
/** A longer body has a block of its own. */
const longestBody = 100_000
const deflated = promisify(deflate)
const pack = (bytes: Uint8Array) => deflated(bytes, { level: constants.Z_BEST_SPEED })

type Write = (bytes: Uint8Array) => Promise<void>

/**
 * Writes an ontology's change log up to a place once more, beside it, and there packs all lines that stand before another place. Gives
 * the path.
 */
export async function packLog(path: string, before: number, upTo: number): Promise<string> {
  const [{ size }, { bavail, bsize }] = await Promise.all([stat(path), statfs(dirname(path))])
  // Edits go on meanwhile, and none may be refused for this.
  if (bavail * bsize < 2 * size) throw new Error("There is too little room on the disk.")
  const log = await LogFile.open(path)
  if (!log) throw new Error("The change log does not exist any more.")
  const beside = besideOf(path)
  const file = await open(beside, "wx")
  const write: Write = bytes => writeFile(file, bytes)
  try {
    await write(Buffer.alloc(firstLineLength))
    const { beginning, known } = await packLines(log, path, before, write)
    const line = await encodeLine(beginning)
    // The line stands there twice, so that one copy still tells where the blocks are when the
    // other is damaged.
    for (const part of [line, line, known]) await write(part)
    for await (const piece of log.pieces(before, upTo)) await write(piece)
    const last = beginning.blocks.at(-1)!
    // Padded so that the line fits the place kept for it: 12345 becomes 000000000012345.
    const length = String(last.at + last.packedLength).padStart(15, "0")
    await file.write(await encodeLine({ type: "packed", length }), 0, firstLineLength, 0)
    await file.sync()
    return beside
  } catch (error) {
    await rm(beside, { force: true })
    throw error
  } finally {
    await Promise.all([file.close(), log.close()])
  }
}

/**
 * `before` has to be the end of a line that is not packed yet: the loop stops only there, and that
 * is what completes the last block.
 */
async function packLines(log: LogFile, path: string, before: number, write: Write) {
  const earlier = await log.packed<KnownSteps>()
  const history = new ChangeHistory()
  const formerTexts = new Map(earlier?.known.formerTexts)
  const blocks = [...(earlier?.beginning.blocks ?? [])]
  let { from, steps, time } = earlier?.beginning ?? { from: 0, steps: 0, time: 0 }
  if (earlier) {
    history.begin(new EarlierSteps(path, earlier.beginning), earlier.known.history)
    for await (const piece of log.packedPieces()) await write(piece)
  }
  let block: Pick<PackedBlock, "from" | "steps" | "time"> = { from, steps, time }
  // `from` and `length` count bytes of the log's text, `at` counts packed ones: behind blocks
  // packed to 300 and 200 bytes, the next is at 500.
  const endBlock = async (end: number) => {
    const text = Buffer.allocUnsafe(end - block.from)
    await log.fill(text, block.from)
    const packed = await pack(text)
    await write(packed)
    const last = blocks.at(-1)
    const at = last ? last.at + last.packedLength : 0
    blocks.push({ ...block, length: text.length, at, packedLength: packed.length })
    block = { from: end, steps, time }
  }
  for await (const { head, isWhole, body } of readLines(log, from)) {
    from = endOf(body)
    // A line that is damaged or no step does not count as one, but its bytes still go into the
    // block, which takes a whole range of the log.
    const record = isWhole ? readLogged<LogRecord>(head) : undefined
    if (record && isStep(record)) {
      history.follow(record, body)
      steps++
      // The clock may have been set back in between.
      time = Math.max(time, Date.parse(record.time) || 0)
    } else if (record?.type === "typed" && record.publishes)
      formerTexts.set(record.publishes.author, record.publishes.upTo)
    // Such a line is split: its head still belongs to the block before, which ends where the body
    // begins.
    const isLong = body.isPacked && body.length > longestBody
    if (isLong) await endBlock(body.offset)
    const isFull = steps - block.steps >= stepsInBlock || from - block.from > longestBlock
    if (isLong || isFull || from === before) await endBlock(from)
    if (from === before) break
  }
  const facts: KnownSteps = { history: history.known(), formerTexts: [...formerTexts] }
  // Ends like a line, so that the next one can be read though nobody knows any more what stands here.
  const known = Buffer.concat([await pack(Buffer.from(JSON.stringify(facts))), lineEnd])
  const name = randomUUID()
  const beginning: LogBeginning = {
    type: "continues",
    name,
    from,
    steps,
    time,
    blocks,
    knownLength: known.length,
  }
  return { beginning, known }
}

export const threadTasks = { packLog }
