import { IntList, sharedInts } from "../../owl/IntList.ts"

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

/** By number: the lists that hold it, of which there are `count`. */
export function inverted({ starts, numbers }: NumberLists, count: number): NumberLists {
  const places = sharedInts(count + 1)
  for (const number of numbers) places[number + 1]!++
  for (let number = 0; number < count; number++) places[number + 1]! += places[number]!
  const owners = sharedInts(numbers.length)
  const next = places.slice()
  for (let list = 0; list < starts.length - 1; list++)
    for (let place = starts[list]!; place < starts[list + 1]!; place++)
      owners[next[numbers[place]!]!++] = list
  return { starts: places, numbers: owners }
}
