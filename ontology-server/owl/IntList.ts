import type { Steps } from "../timeSlices.ts"

/**
 * A growing list of whole numbers in shared memory, so that a worker thread reads it without a copy.
 * Room that is never used costs nothing, growing does: ask for plenty.
 */
export class IntList {
  items: Int32Array
  length: number

  constructor(items: Int32Array | number = 1024, length = 0) {
    this.items = typeof items === "number" ? sharedInts(items) : items
    this.length = length
  }

  push(value: number): void {
    if (this.length === this.items.length) this.items = grownInts(this.items, this.length * 2)
    this.items[this.length++] = value
  }

  /** Makes room for more numbers, which the caller sets, and returns the place of the first. */
  extend(count: number): number {
    const place = this.length
    this.length += count
    if (this.length > this.items.length) this.items = grownInts(this.items, this.length * 2)
    return place
  }

  /** Sets any place; the places before it that were never set hold 0. */
  put(index: number, value: number): void {
    if (index >= this.items.length) this.items = grownInts(this.items, index * 2)
    this.items[index] = value
    if (index >= this.length) this.length = index + 1
  }
}

export function sharedInts(length: number): Int32Array {
  return new Int32Array(new SharedArrayBuffer(Math.ceil(length) * 4))
}

export function sharedBytes(length: number): Uint8Array {
  return new Uint8Array(new SharedArrayBuffer(length))
}

/** Room for a table of about this many entries. */
export function bucketsFor(entries: number): Int32Array {
  return sharedInts(2 ** Math.ceil(Math.log2(Math.max(entries, 1024) * 2)))
}

/** A longer or shorter copy. The old array stays as it was: a worker thread may still be reading it. */
function grownInts(items: Int32Array, length: number): Int32Array {
  const grown = sharedInts(Math.max(length, 16))
  grown.set(items.subarray(0, grown.length))
  return grown
}

export function grownBytes(bytes: Uint8Array, length: number): Uint8Array {
  const grown = sharedBytes(length)
  grown.set(bytes)
  return grown
}

const copiedAtOnce = 1_000_000

/** A copy that is made while others have their turn. */
export function* copying<Numbers extends Int32Array | Uint8Array>(items: Numbers): Steps<Numbers> {
  const copy = items instanceof Int32Array ? sharedInts(items.length) : sharedBytes(items.length)
  for (let start = 0; start < items.length; start += copiedAtOnce) {
    copy.set(items.subarray(start, start + copiedAtOnce), start)
    yield
  }
  return copy as Numbers
}

/** The same in memory of its own, so that it can be changed while others go on with the first. */
export function unshared<Packed>(packed: Packed): Packed {
  if (packed instanceof Int32Array) return grownInts(packed, packed.length) as Packed
  if (packed instanceof Uint8Array) return grownBytes(packed, packed.length) as Packed
  if (Array.isArray(packed) || typeof packed !== "object" || packed === null) return packed
  return Object.fromEntries(Object.entries(packed).map(([name, part]) => [name, unshared(part)])) as Packed
}
