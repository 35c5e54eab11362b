import { once } from "node:events"
import type { TextTable } from "../owl/TextTable.ts"
import { Refusal } from "../Refusal.ts"
import { SharedRoom } from "../SharedRoom.ts"
import { startThread } from "../startThread.ts"
import { timeLimit } from "../timeLimit.ts"
import type { TableTexts } from "./expressionThread.ts"
import type { Pattern } from "./findRanges.ts"
import type { TextQuery } from "./TextQuery.ts"

/** So few texts take no time, unless the expression is one that hardly ever ends. */
const textsAtOnce = 20_000
const longestPiece = 2_000
/** Enough for the largest ontologies. */
const longestSearch = 60_000
/** Whoever types on has given up the search before. */
const threads = new SharedRoom({ all: { size: 8 }, each: { size: 2 } })

/**
 * Lets `search` look for a regular expression that somebody has written. It runs in a thread of its own and is stopped
 * when it takes too long, or when nobody waits for it any more, so that one search cannot hold up the server.
 */
export function withExpressionQuery<Result>(
  asker: string,
  pattern: Pattern,
  givenUp: AbortSignal,
  search: (query: TextQuery) => Promise<Result>,
): Promise<Result> {
  return threads.within(asker, 1, () => searchInThread(pattern, givenUp, search))
}

async function searchInThread<Result>(
  pattern: Pattern,
  givenUp: AbortSignal,
  search: (query: TextQuery) => Promise<Result>,
): Promise<Result> {
  givenUp.throwIfAborted()
  const thread = startThread(new URL("./expressionThread.ts", import.meta.url), { workerData: pattern })
  const tooLongInAll = timeLimit(longestSearch)
  const answer = async (wanted: readonly string[] | TableTexts) => {
    const tooLong = AbortSignal.any([tooLongInAll, timeLimit(longestPiece)])
    thread.postMessage(wanted)
    try {
      return (await once(thread, "message", { signal: AbortSignal.any([tooLong, givenUp]) }))[0]
    } catch (error) {
      if (tooLong.aborted) throw new Refusal("invalid", "This expression takes too long.")
      throw error
    }
  }
  let last: Promise<unknown> = Promise.resolve()
  const ask = (wanted: readonly string[] | TableTexts) => {
    const asked = last.then(() => answer(wanted))
    last = asked
    return asked
  }
  const textsWith = async (table: TextTable) => {
    const found = new Uint8Array(table.length)
    for (let start = 0; start < found.length; start += textsAtOnce) {
      const end = Math.min(start + textsAtOnce, found.length)
      found.set(await ask({ table: table.pack(), start, end }), start)
    }
    return found
  }
  try {
    await once(thread, "message", { signal: givenUp })
    return await search({ find: ask, textsWith })
  } finally {
    await thread.terminate()
  }
}
