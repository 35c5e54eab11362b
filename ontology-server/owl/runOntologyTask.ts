/*
 * Runs inside a worker thread: it waits for a single request, runs the task named there and posts
 * one answer, in which the known kinds of error are plain data that `runInThread` can build anew.
 */
import { parentPort } from "node:worker_threads"
import { Refusal } from "../Refusal.ts"
import { ontologyTasks } from "./ontologyTasks.ts"
import type { ThreadAnswer, ThreadRequest } from "./runInThread.ts"
import { SyntaxFault } from "./SyntaxFault.ts"
import { UnwritableFault } from "./xmlText.ts"

parentPort?.once("message", async (request: ThreadRequest) => {
  const answer = await run(request)
  const { result } = answer
  // The memory of a byte result moves to the asking thread without a copy; shared memory cannot be
  // transferred and stays out of the list.
  const buffer = result instanceof Uint8Array && result.buffer instanceof ArrayBuffer ? [result.buffer] : []
  parentPort?.postMessage(answer, buffer)
})

/** Errors lose their class on the way to another thread. */
async function run({ module, task, args }: ThreadRequest): Promise<ThreadAnswer> {
  try {
    const tasks = module === undefined ? ontologyTasks : (await import(module)).threadTasks
    return { result: await tasks[task](...args) }
  } catch (error) {
    if (error instanceof SyntaxFault) {
      const { reason, line, column } = error
      return { syntaxFault: { reason, line, column } }
    }
    if (error instanceof UnwritableFault) return { unwritable: error.message }
    if (error instanceof Refusal) {
      const { kind, message, extra } = error
      return { refusal: { kind, text: message, extra } }
    }
    // Left unhandled, this ends the thread and reaches `answerOf` as its “error” event.
    throw error
  }
}
