import { type BodyPosition, endOf } from "../disk/AppendLog.ts"

/** When the steps of a log were made and where their lines end, so that nobody has to read it from the beginning. */
export class StepPlaces {
  readonly #times: number[] = []
  readonly #ends: number[] = []

  note(time: string, body: BodyPosition): void {
    // The clock may have been set back in between.
    this.#times.push(Math.max(Date.parse(time) || 0, this.#times.at(-1) ?? 0))
    this.#ends.push(endOf(body))
  }

  /** Everything that came after a version stands behind this place. */
  endAt(version: number): number {
    let [from, to] = [0, this.#times.length]
    while (from < to) {
      const middle = (from + to) >> 1
      if (this.#times[middle]! <= version) from = middle + 1
      else to = middle
    }
    return this.#ends[from - 1] ?? 0
  }

  /** The log is gone. */
  clear(): void {
    this.#times.length = this.#ends.length = 0
  }
}
