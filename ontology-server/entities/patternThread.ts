import { parentPort } from "node:worker_threads"
import { findRanges, type Pattern } from "./findRanges.ts"

/** Runs expressions that users have written, in a thread that can be ended. */
parentPort?.on("message", ({ pattern, texts }: { pattern: Pattern; texts: readonly string[] }) => {
  parentPort?.postMessage(findRanges(pattern, texts))
})
parentPort?.postMessage("ready")
