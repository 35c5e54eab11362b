import type { Worker } from "node:worker_threads"
import { startThread } from "../startThread.ts"
import type { ReadAnswer, ReadTask, WriteTask } from "./ontologyTasks.ts"
import type { Answer } from "./runOntologyTask.ts"
import { SyntaxFault } from "./SyntaxFault.ts"
import { UnwritableFault } from "./xmlText.ts"

/** Each task has a thread of its own and gives its memory back at the end; the next one starts ahead of its task. */
let next: Worker | undefined

function startNext(): Worker {
  const thread = startThread(new URL("./runOntologyTask.ts", import.meta.url), {
    // Texts come and go quickly here: room for them saves half of the clearing up.
    resourceLimits: { maxYoungGenerationSizeMb: 128, maxOldGenerationSizeMb: 3072 },
  })
  thread.unref()
  return thread
}

/** Has a thread ready for the first large ontology. */
export function prepareThread(): void {
  next ??= startNext()
}

export function runInThread(task: ReadTask): Promise<ReadAnswer>
export function runInThread(task: WriteTask): Promise<Uint8Array>
export async function runInThread(task: ReadTask | WriteTask): Promise<unknown> {
  const thread = next ?? startNext()
  next = undefined
  thread.ref()
  try {
    return await new Promise((resolve, reject) => {
      thread.once("message", (answer: Answer) => {
        if ("result" in answer) resolve(answer.result)
        else reject(faultOf(answer))
      })
      thread.once("error", error =>
        reject(isOutOfMemory(error) ? new SyntaxFault("This ontology is too large", 1, 1) : error),
      )
      thread.once("exit", () => reject(new Error("The work on this ontology was broken off.")))
      thread.postMessage(task, transferable(task))
    })
  } finally {
    void thread.terminate()
    prepareThread()
  }
}

function transferable(task: ReadTask | WriteTask): ArrayBuffer[] {
  if (task.task === "write" || typeof task.source === "string") return []
  const { buffer, byteLength } = task.source
  // Small buffers are pieces of a pool that others use too.
  return buffer instanceof ArrayBuffer && buffer.byteLength === byteLength ? [buffer] : []
}

function faultOf(answer: Exclude<Answer, { result: unknown }>): Error {
  return answer.fault === "syntax"
    ? new SyntaxFault(answer.reason, answer.line, answer.column)
    : new UnwritableFault(answer.text)
}

function isOutOfMemory(error: Error): boolean {
  return "code" in error && error.code === "ERR_WORKER_OUT_OF_MEMORY"
}
