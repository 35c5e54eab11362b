import { once } from "node:events"
import { setTimeout as wait } from "node:timers/promises"
import { Refusal } from "../Refusal.ts"
import { startThread } from "../startThread.ts"
import type { Pattern } from "./findRanges.ts"
import type { TextQuery } from "./TextQuery.ts"

const longestSearch = 2_000

/**
 * Lets `search` look for a regular expression that somebody has written. It runs in a thread of its own and is stopped
 * when it takes too long, so that one search cannot hold up the server.
 */
export async function withExpressionQuery<Result>(
  pattern: Pattern,
  search: (query: TextQuery) => Promise<Result>,
): Promise<Result> {
  const thread = startThread(new URL("./expressionThread.ts", import.meta.url), { workerData: pattern })
  const ended = new AbortController()
  try {
    await once(thread, "message")
    let last: Promise<unknown> = Promise.resolve()
    const ask = (message: unknown) => {
      const answer = last.then(async () => {
        thread.postMessage(message)
        return (await once(thread, "message", { signal: ended.signal }))[0]
      })
      last = answer.catch(() => {})
      return answer
    }
    const query: TextQuery = { find: ask, textsWith: table => ask(table.pack()) }
    const tooLong = wait(longestSearch, undefined, { signal: ended.signal }).then(() => {
      throw new Refusal("invalid", "This expression takes too long.")
    })
    return await Promise.race([search(query), tooLong])
  } finally {
    ended.abort()
    await thread.terminate()
  }
}
