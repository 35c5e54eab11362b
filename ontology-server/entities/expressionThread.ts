import { parentPort, workerData } from "node:worker_threads"
import { type PackedTexts, TextTable } from "../owl/TextTable.ts"
import { findRanges, type Pattern } from "./findRanges.ts"

/** Runs an expression that a user has written, in a thread that can be ended. */
const pattern: Pattern = workerData

parentPort?.on("message", (wanted: readonly string[] | PackedTexts) => {
  parentPort?.postMessage(isTexts(wanted) ? findRanges(pattern, wanted) : textsWith(new TextTable(wanted)))
})
parentPort?.postMessage("ready")

/** Each text for itself, since the expression may ask for its beginning or end. */
function textsWith(table: TextTable): Uint8Array {
  const expression = new RegExp(pattern.source, pattern.flags.replace("g", ""))
  return Uint8Array.from({ length: table.length }, (_, index) => (expression.test(table.at(index)) ? 1 : 0))
}

function isTexts(wanted: readonly string[] | PackedTexts): wanted is readonly string[] {
  return Array.isArray(wanted)
}
