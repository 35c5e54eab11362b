import { workSoFar } from "./work.ts"

/** Shared with whoever has asked: holds a 1 once no further cases need be tried out. */
let flag: Int32Array | undefined
let end = Number.POSITIVE_INFINITY

/** For the work that comes next; without a flag and a limit nobody ends that early. */
export function listenFor(next: Int32Array | undefined, mostWork = Number.POSITIVE_INFINITY): void {
  flag = next
  end = workSoFar() + mostWork
}

export function isEnough(): boolean {
  return workSoFar() > end || (flag !== undefined && Atomics.load(flag, 0) === 1)
}
