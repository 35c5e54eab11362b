import { setImmediate as nextTurn } from "node:timers/promises"

/** How long one piece of work may keep all others waiting. */
const longestSlice = 10
/** So many items are put in order in less than that. */
const sortedAtOnce = 2000

export type TimeSlices = ReturnType<typeof timeSlices>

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

/** The items in order, like `toSorted`. */
export async function sortInSlices<Item>(
  items: readonly Item[],
  compare: (one: Item, other: Item) => number,
  pause: TimeSlices,
): Promise<readonly Item[]> {
  if (items.length <= sortedAtOnce) return items.toSorted(compare)
  const middle = items.length >> 1
  const first = await sortInSlices(items.slice(0, middle), compare, pause)
  const second = await sortInSlices(items.slice(middle), compare, pause)
  const merged: Item[] = []
  for (let one = 0, other = 0; merged.length < items.length; ) {
    const isFirst =
      other === second.length || (one < first.length && compare(first[one]!, second[other]!) <= 0)
    merged.push(isFirst ? first[one++]! : second[other++]!)
    if (merged.length % sortedAtOnce === 0 && pause.isDue) await pause.take()
  }
  return merged
}
