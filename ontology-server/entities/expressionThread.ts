import { parentPort, workerData } from "node:worker_threads"
import { type PackedTexts, TextTable } from "../owl/TextTable.ts"
import { findRanges, type Pattern } from "./findRanges.ts"

/** Some of the texts of a table, by their numbers. */
export interface TableTexts {
  readonly table: PackedTexts
  readonly start: number
  readonly end: number
}

/** Runs an expression that a user has written, in a thread that can be ended. */
const pattern: Pattern = workerData
/** For texts that are only met or not. */
const expression = new RegExp(pattern.source, pattern.flags.replace("g", ""))

parentPort?.on("message", (wanted: readonly string[] | TableTexts) => {
  parentPort?.postMessage("table" in wanted ? textsWith(wanted) : findRanges(pattern, wanted))
})
parentPort?.postMessage("ready")

/** Each text for itself, since the expression may ask for its beginning or end. */
function textsWith({ table, start, end }: TableTexts): Uint8Array {
  const texts = new TextTable(table)
  return Uint8Array.from({ length: end - start }, (_, index) =>
    expression.test(texts.at(start + index)) ? 1 : 0,
  )
}
