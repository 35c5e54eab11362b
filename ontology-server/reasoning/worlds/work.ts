/** More or less what a computer looks at in a second that has nothing else to do. */
export const aSecond = 15_000_000

let total = 0

/**
 * Notes that so much was looked at. Limits count this and not time: whether something is found out must not depend on how busy the
 * computer is.
 */
export function count(work: number): void {
  total += work
}

/** How much this thread has looked at so far. */
export function workSoFar(): number {
  return total
}
