import { parentPort } from "node:worker_threads"
import { ontologyTasks } from "./ontologyTasks.ts"
import type { ThreadAnswer, ThreadRequest } from "./runInThread.ts"
import { SyntaxFault } from "./SyntaxFault.ts"
import { UnwritableFault } from "./xmlText.ts"

parentPort?.once("message", (request: ThreadRequest) => {
  const answer = run(request)
  const { result } = answer
  const buffer = result instanceof Uint8Array && result.buffer instanceof ArrayBuffer ? [result.buffer] : []
  parentPort?.postMessage(answer, buffer)
})

/** Errors lose their class on the way to another thread. */
function run({ task, args }: ThreadRequest): ThreadAnswer {
  try {
    const work: (...args: never) => unknown = ontologyTasks[task]
    return { result: work(...(args as never)) }
  } catch (error) {
    if (error instanceof SyntaxFault) {
      const { reason, line, column } = error
      return { syntaxFault: { reason, line, column } }
    }
    if (error instanceof UnwritableFault) return { unwritable: error.message }
    throw error
  }
}
