import { once } from "node:events"
import { setTimeout as wait } from "node:timers/promises"
import { HttpError } from "../http/HttpError.ts"
import { startThread } from "../startThread.ts"
import type { Pattern } from "./findRanges.ts"
import type { TextMatcher } from "./searchEntities.ts"

const longestSearch = 2_000

/**
 * Lets `search` use a regular expression that somebody has written. It runs in a thread of its own and is stopped
 * when it takes too long, so that one search cannot hold up the server.
 */
export async function withPatternThread<Result>(
  pattern: Pattern,
  search: (match: TextMatcher) => Promise<Result>,
): Promise<Result> {
  const thread = startThread(new URL("./patternThread.ts", import.meta.url))
  const ended = new AbortController()
  try {
    await once(thread, "message")
    let last: Promise<unknown> = Promise.resolve()
    const match: TextMatcher = texts => {
      const answer = last.then(async () => {
        thread.postMessage({ pattern, texts })
        const [ranges] = await once(thread, "message", { signal: ended.signal })
        return ranges
      })
      last = answer.catch(() => {})
      return answer
    }
    const tooLong = wait(longestSearch, undefined, { signal: ended.signal }).then(() => {
      throw new HttpError(400, "This expression takes too long.")
    })
    return await Promise.race([search(match), tooLong])
  } finally {
    ended.abort()
    await thread.terminate()
  }
}
