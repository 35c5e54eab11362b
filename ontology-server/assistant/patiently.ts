import { setTimeout as wait } from "node:timers/promises"
import { Refusal } from "../Refusal.ts"

const pause = 300

/** Tries again while too many others wait for the same: a language model asks several things at once, and knows nothing of queues. */
export async function patiently<Answer>(work: () => Promise<Answer>, signal?: AbortSignal): Promise<Answer> {
  for (;;)
    try {
      return await work()
    } catch (error) {
      if (!(error instanceof Refusal) || error.kind !== "tooMany" || signal?.aborted) throw error
      await wait(pause)
    }
}
