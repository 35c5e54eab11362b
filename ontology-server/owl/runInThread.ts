import type { Worker } from "node:worker_threads"
import { Refusal, type RefusalKind } from "../Refusal.ts"
import { SharedRoom } from "../SharedRoom.ts"
import { startThread } from "../startThread.ts"
import { countShared } from "./countShared.ts"
import type { OntologyTasks } from "./ontologyTasks.ts"
import { SyntaxFault } from "./SyntaxFault.ts"
import { UnwritableFault } from "./xmlText.ts"

export interface ThreadRequest {
  /** Exports the functions that can be asked for as `threadTasks`; without it they are the `ontologyTasks`. */
  readonly module?: string
  readonly task: string
  readonly args: readonly unknown[]
}

export interface ThreadAnswer {
  readonly result?: unknown
  readonly syntaxFault?: { readonly reason: string; readonly line: number; readonly column: number }
  readonly unwritable?: string
  readonly refusal?: {
    readonly kind: RefusalKind
    readonly text: string
    readonly extra: Readonly<Record<string, unknown>>
  }
}

// biome-ignore lint/suspicious/noExplicitAny: functions of any kind fit only so.
type Tasks = Readonly<Record<string, (...args: any) => unknown>>
type RunTask<All extends Tasks> = <Name extends keyof All & string>(
  task: Name,
  ...args: Parameters<All[Name]>
) => Promise<Awaited<ReturnType<All[Name]>>>

/** Each takes memory before it has read anything: hundreds at a time would take all of it. */
const mostThreads = 16
const threads = new SharedRoom({ all: { size: mostThreads }, each: { size: mostThreads } })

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
export const runInThread: RunTask<OntologyTasks> = (task, ...args) => run({ task, args })

/** The same for the `threadTasks` of another module. */
export function tasksOf<All extends Tasks>(module: URL): RunTask<All> {
  return (task, ...args) => run({ module: module.href, task, args })
}

function run<Result>(request: ThreadRequest): Promise<Result> {
  return new Promise((resolve, reject) => {
    const work = async () => {
      const thread = next ?? startNext()
      next = undefined
      thread.ref()
      await answerOf<Result>(thread, request).then(resolve, reject)
      const end = thread.terminate()
      prepareThread()
      await end
    }
    // Only the next one waits until a thread has given its memory back. Where the system has no more threads, none can be started.
    threads.within("", 1, work).catch(reject)
  })
}

function answerOf<Result>(thread: Worker, request: ThreadRequest): Promise<Result> {
  return new Promise((resolve, reject) => {
    thread.once("message", ({ result, syntaxFault, unwritable, refusal }: ThreadAnswer) => {
      if (syntaxFault) reject(new SyntaxFault(syntaxFault.reason, syntaxFault.line, syntaxFault.column))
      else if (unwritable !== undefined) reject(new UnwritableFault(unwritable))
      else if (refusal) reject(new Refusal(refusal.kind, refusal.text, refusal.extra))
      else {
        countShared({ ...request.args, result })
        resolve(result as Result)
      }
    })
    thread.once("error", error =>
      reject(isOutOfMemory(error) ? new SyntaxFault("This ontology is too large", 1, 1) : error),
    )
    thread.once("exit", () => reject(new Error("The work on this ontology was broken off.")))
    thread.postMessage(request, request.args.flatMap(transferable))
  })
}

/** Small buffers are pieces of a pool that others use too. */
function transferable(value: unknown): ArrayBuffer[] {
  if (!(value instanceof Uint8Array) || !(value.buffer instanceof ArrayBuffer)) return []
  return value.buffer.byteLength === value.byteLength ? [value.buffer] : []
}

function isOutOfMemory(error: Error): boolean {
  return "code" in error && error.code === "ERR_WORKER_OUT_OF_MEMORY"
}
