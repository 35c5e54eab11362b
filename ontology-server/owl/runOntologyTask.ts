import { parentPort } from "node:worker_threads"
import { type ReadTask, read, type WriteTask, write } from "./ontologyTasks.ts"
import { SyntaxFault } from "./SyntaxFault.ts"
import { UnwritableFault } from "./xmlText.ts"

/** Errors lose their class on the way to another thread. */
export type Answer =
  | { readonly result: unknown }
  | { readonly fault: "syntax"; readonly reason: string; readonly line: number; readonly column: number }
  | { readonly fault: "unwritable"; readonly text: string }

parentPort?.once("message", (task: ReadTask | WriteTask) => {
  const { answer, transfer } = run(task)
  parentPort?.postMessage(answer, transfer)
})

function run(task: ReadTask | WriteTask): { answer: Answer; transfer: ArrayBuffer[] } {
  try {
    if (task.task === "read") return { answer: { result: read(task) }, transfer: [] }
    const text = write(task)
    return { answer: { result: text }, transfer: text.buffer instanceof ArrayBuffer ? [text.buffer] : [] }
  } catch (error) {
    if (error instanceof SyntaxFault) {
      const { reason, line, column } = error
      return { answer: { fault: "syntax", reason, line, column }, transfer: [] }
    }
    if (error instanceof UnwritableFault)
      return { answer: { fault: "unwritable", text: error.message }, transfer: [] }
    throw error
  }
}
