import type { Worker } from "node:worker_threads"
import { startThread } from "../startThread.ts"
import type { OntologyTasks } from "./ontologyTasks.ts"
import { SyntaxFault } from "./SyntaxFault.ts"
import { UnwritableFault } from "./xmlText.ts"

export interface ThreadRequest {
  readonly task: keyof OntologyTasks
  readonly args: readonly unknown[]
}

export interface ThreadAnswer {
  readonly result?: unknown
  readonly syntaxFault?: { readonly reason: string; readonly line: number; readonly column: number }
  readonly unwritable?: string
}

/** Each task has a thread of its own and gives its memory back at the end; the next one starts ahead of its task. */
let next: Worker | undefined

function startNext(): Worker {
  const thread = startThread(new URL("./runOntologyTask.ts", import.meta.url), {
    resourceLimits: { maxOldGenerationSizeMb: 3072 },
  })
  thread.unref()
  return thread
}

/** Has a thread ready for the first large ontology. */
export function prepareThread(): void {
  next ??= startNext()
}

/** Large buffers among the arguments go over to the thread for good. */
export async function runInThread<Task extends keyof OntologyTasks>(
  task: Task,
  ...args: Parameters<OntologyTasks[Task]>
): Promise<ReturnType<OntologyTasks[Task]>> {
  const thread = next ?? startNext()
  next = undefined
  thread.ref()
  try {
    return await new Promise((resolve, reject) => {
      thread.once("message", ({ result, syntaxFault, unwritable }: ThreadAnswer) => {
        if (syntaxFault) reject(new SyntaxFault(syntaxFault.reason, syntaxFault.line, syntaxFault.column))
        else if (unwritable !== undefined) reject(new UnwritableFault(unwritable))
        else resolve(result as ReturnType<OntologyTasks[Task]>)
      })
      thread.once("error", error =>
        reject(isOutOfMemory(error) ? new SyntaxFault("This ontology is too large", 1, 1) : error),
      )
      thread.once("exit", () => reject(new Error("The work on this ontology was broken off.")))
      const request: ThreadRequest = { task, args }
      thread.postMessage(request, args.flatMap(transferable))
    })
  } finally {
    void thread.terminate()
    prepareThread()
  }
}

/** Small buffers are pieces of a pool that others use too. */
function transferable(value: unknown): ArrayBuffer[] {
  if (!(value instanceof Uint8Array) || !(value.buffer instanceof ArrayBuffer)) return []
  return value.buffer.byteLength === value.byteLength ? [value.buffer] : []
}

function isOutOfMemory(error: Error): boolean {
  return "code" in error && error.code === "ERR_WORKER_OUT_OF_MEMORY"
}
