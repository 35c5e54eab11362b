/** A growing list of whole numbers in shared memory, so that a worker thread reads it without a copy. */
export class IntList {
  items: Int32Array
  length: number

  constructor(items: Int32Array = sharedInts(1024), length = 0) {
    this.items = items
    this.length = length
  }

  push(value: number): void {
    if (this.length === this.items.length) this.items = grownInts(this.items, this.length * 2)
    this.items[this.length++] = value
  }

  /** Sets any place; the places before it that were never set hold 0. */
  put(index: number, value: number): void {
    if (index >= this.items.length) this.items = grownInts(this.items, index * 2)
    this.items[index] = value
    if (index >= this.length) this.length = index + 1
  }
}

export function sharedInts(length: number): Int32Array {
  return new Int32Array(new SharedArrayBuffer(length * 4))
}

/** The old array stays as it was: a worker thread may still be reading it. */
export function grownInts(items: Int32Array, length: number): Int32Array {
  const grown = sharedInts(Math.max(length, 16))
  grown.set(items)
  return grown
}
