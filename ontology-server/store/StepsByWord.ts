import { crc32 } from "node:zlib"

/** A sign takes these many values; with the number of a step it is one number without a fraction. */
const signs = 2 ** 27
/** Nobody makes so many. */
const mostSteps = 2 ** 26

/** Finds the steps that are about something by its name, or one by its id, in 8 bytes for each. */
export class StepsByWord {
  readonly #sorted: Float64Array

  private constructor(sorted: Float64Array) {
    this.#sorted = sorted
  }

  static of(
    words: Iterable<readonly [word: string, step: number]>,
    known = new StepsByWord(new Float64Array()),
  ) {
    const more = Float64Array.from(words, ([word, step]) => signOf(word) * mostSteps + step)
    const all = new Float64Array(known.#sorted.length + more.length)
    all.set(known.#sorted)
    all.set(more, known.#sorted.length)
    return new StepsByWord(all.sort())
  }

  static fromText(text: string): StepsByWord {
    return new StepsByWord(new Float64Array(bytesIn(text)))
  }

  toText(): string {
    return textOf(this.#sorted)
  }

  /** In order; now and then one has another word with the same sign. */
  find(word: string): number[] {
    const first = signOf(word) * mostSteps
    let [from, to] = [0, this.#sorted.length]
    while (from < to) {
      const middle = (from + to) >> 1
      if (this.#sorted[middle]! < first) from = middle + 1
      else to = middle
    }
    const steps: number[] = []
    for (; from < this.#sorted.length && this.#sorted[from]! < first + mostSteps; from++)
      steps.push(this.#sorted[from]! - first)
    return steps
  }
}

function signOf(word: string): number {
  return crc32(word) % signs
}

export function textOf({ buffer, byteOffset, byteLength }: Float64Array | Int32Array): string {
  return Buffer.from(buffer, byteOffset, byteLength).toString("base64")
}

/** They begin a buffer of their own, as lists of numbers need. */
export function bytesIn(text: string): ArrayBuffer {
  return new Uint8Array(Buffer.from(text, "base64")).buffer
}
