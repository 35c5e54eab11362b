/** Shared with whoever has asked: holds a 1 once no further cases need be tried out. */
let flag: Int32Array | undefined

/** For the work that comes next; nobody ends that early without a flag. */
export function listenFor(next: Int32Array | undefined): void {
  flag = next
}

export function isEnough(): boolean {
  return flag !== undefined && Atomics.load(flag, 0) === 1
}
