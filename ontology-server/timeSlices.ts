import { setImmediate as nextTurn } from "node:timers/promises"

/** How long one piece of work may keep all others waiting. */
const longestSlice = 10

/** For long work on the server's own thread: `if (pause.isDue) await pause.take()` lets requests in between. */
export function timeSlices() {
  let start = performance.now()
  return {
    get isDue() {
      return performance.now() - start > longestSlice
    },
    async take() {
      await nextTurn()
      start = performance.now()
    },
  }
}
