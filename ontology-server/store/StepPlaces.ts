import type { BodyPosition } from "../disk/AppendLog.ts"
import { endOf, type LogBeginning } from "../disk/LogFile.ts"

/** So many steps stay in a log, and a tenth as many again until it is worth while to pack these; more at a time would take much memory. */
export const logLength = { kept: 10_000, packedAtOnce: 50_000 }

/** When the steps of a log were made and where their lines end, so that nobody has to read it from the beginning. */
export class StepPlaces {
  readonly #times: number[] = []
  readonly #ends: number[] = []

  note(time: string, body: BodyPosition): void {
    this.#note(Date.parse(time) || 0, endOf(body))
  }

  /** Of packed lines it knows where each block begins. */
  begin({ blocks, time, from }: LogBeginning): void {
    for (const block of blocks) this.#note(block.time, block.from)
    this.#note(time, from)
  }

  #note(time: number, end: number): void {
    // The clock may have been set back in between.
    this.#times.push(Math.max(time, this.#times.at(-1) ?? 0))
    this.#ends.push(end)
  }

  /** Everything that came after a version stands behind this place. */
  endAt(version: number): number {
    return this.#ends[this.#upTo(this.#times, version) - 1] ?? 0
  }

  /**
   * Where the lines end that can be packed, if these begin at a place, the latest steps stay, and so does the last one of a version
   * with all that came after it. Undefined when there are too few to be worth it.
   */
  packable(from: number, version: number): number | undefined {
    const { kept, packedAtOnce } = logLength
    const first = this.#upTo(this.#ends, from)
    const last = Math.min(
      this.#times.length - kept,
      this.#upTo(this.#times, version) - 1,
      first + packedAtOnce,
    )
    return last - first < kept / 10 ? undefined : this.#ends[last - 1]
  }

  #upTo(sorted: readonly number[], value: number): number {
    let [from, to] = [0, sorted.length]
    while (from < to) {
      const middle = (from + to) >> 1
      if (sorted[middle]! <= value) from = middle + 1
      else to = middle
    }
    return from
  }

  /** The log is gone. */
  clear(): void {
    this.#times.length = this.#ends.length = 0
  }
}
