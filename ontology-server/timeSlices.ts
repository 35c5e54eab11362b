import { setImmediate as nextTurn } from "node:timers/promises"

/** How long one piece of work may keep all others waiting. */
const longestSlice = 10
/** So many items are put in order in less than that. */
const sortedAtOnce = 2000

type TimeSlices = ReturnType<typeof timeSlices>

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

/** Work that can be interrupted at each `yield`. */
export type Steps<Result> = Generator<void, Result>

export function atOnce<Result>(steps: Steps<Result>): Result {
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value
  }
}

export async function inSlices<Result>(steps: Steps<Result>, pause = timeSlices()): Promise<Result> {
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value
    if (pause.isDue) await pause.take()
  }
}

/** The items in order, like `toSorted`. */
export function sortInSlices<Item>(
  items: readonly Item[],
  compare: (one: Item, other: Item) => number,
  pause: TimeSlices,
): Promise<readonly Item[]> {
  return inSlices(sorting(items, compare), pause)
}

export function* sorting<Item>(
  items: readonly Item[],
  compare: (one: Item, other: Item) => number,
): Steps<readonly Item[]> {
  if (items.length <= sortedAtOnce) return items.toSorted(compare)
  const middle = items.length >> 1
  const first = yield* sorting(items.slice(0, middle), compare)
  const second = yield* sorting(items.slice(middle), compare)
  const merged: Item[] = []
  for (let one = 0, other = 0; merged.length < items.length; ) {
    const isFirst =
      other === second.length || (one < first.length && compare(first[one]!, second[other]!) <= 0)
    merged.push(isFirst ? first[one++]! : second[other++]!)
    if (merged.length % sortedAtOnce === 0) yield
  }
  return merged
}
