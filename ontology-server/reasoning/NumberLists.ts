import { IntList } from "../owl/IntList.ts"

/** Lists of numbers, one behind the other: list `n` goes from `starts[n]` to `starts[n + 1]`. */
export interface NumberLists {
  readonly starts: Int32Array
  readonly numbers: Int32Array
}

export function listAt({ starts, numbers }: NumberLists, index: number): Int32Array {
  return numbers.subarray(starts[index], starts[index + 1])
}

/** Writes one list after the other into shared memory. */
export class ListWriter {
  readonly #starts: IntList
  readonly #numbers: IntList

  constructor(expected: number) {
    this.#starts = new IntList(expected + 1, 1)
    this.#numbers = new IntList(expected * 4)
  }

  push(number: number): void {
    this.#numbers.push(number)
  }

  /** What is pushed from now on belongs to the next list. */
  end(): void {
    this.#starts.push(this.#numbers.length)
  }

  finish(): NumberLists {
    return {
      starts: this.#starts.items.subarray(0, this.#starts.length),
      numbers: this.#numbers.items.subarray(0, this.#numbers.length),
    }
  }
}

export function listsOf(lists: readonly (readonly number[])[]): NumberLists {
  const writer = new ListWriter(lists.length)
  for (const list of lists) {
    for (const number of list) writer.push(number)
    writer.end()
  }
  return writer.finish()
}
