import { availableParallelism } from "node:os"
import type { Worker } from "node:worker_threads"
import { Refusal } from "../Refusal.ts"
import { startThread } from "../startThread.ts"
import type { PasswordTask } from "./passwordThread.ts"

/** A key is slow to work out on purpose, so several are side by side, in threads that files don't need. */
const mostThreads = availableParallelism()
/** About ten seconds of work. */
const longestQueue = 50 * mostThreads
const idleTime = 30_000

interface Job {
  readonly task: PasswordTask
  readonly resolve: (key: Uint8Array) => void
  readonly reject: (error: unknown) => void
}

const waiting: Job[] = []
const idle: { readonly thread: Worker; readonly end: NodeJS.Timeout }[] = []
let threads = 0

export function deriveKey(task: PasswordTask): Promise<Uint8Array> {
  if (waiting.length >= longestQueue)
    throw new Refusal("tooMany", "Very many people are signing in just now. Please try again in a moment.", {
      retryAfter: 5,
    })
  return new Promise((resolve, reject) => {
    waiting.push({ task, resolve, reject })
    const next = idle.pop()
    if (next) {
      clearTimeout(next.end)
      work(next.thread)
    } else if (threads < mostThreads) {
      const thread = startThread(new URL("./passwordThread.ts", import.meta.url))
      threads++
      work(thread)
    }
  })
}

function work(thread: Worker): void {
  const job = waiting.shift()
  if (!job) {
    thread.unref()
    const end = setTimeout(() => {
      idle.splice(
        idle.findIndex(each => each.thread === thread),
        1,
      )
      threads--
      void thread.terminate()
    }, idleTime).unref()
    idle.push({ thread, end })
    return
  }
  thread.ref()
  const fail = (error: unknown) => {
    threads--
    thread.removeAllListeners()
    job.reject(error)
    // Others wait for a thread in its place.
    const next = waiting.shift()
    if (next) deriveKey(next.task).then(next.resolve, next.reject)
  }
  thread.once("error", fail)
  thread.once("message", (key: Uint8Array) => {
    thread.off("error", fail)
    job.resolve(key)
    work(thread)
  })
  thread.postMessage(job.task)
}
