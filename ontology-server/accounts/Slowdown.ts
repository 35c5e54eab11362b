/** Whoever tries again and again has to wait: some tries are free, then there is one in each interval. */
export class Slowdown {
  readonly #freeTries: number
  readonly #interval: number
  /** When each of them will have all free tries again. */
  readonly #restedAt = new Map<string, number>()

  /** `interval` is in milliseconds. */
  constructor(freeTries: number, interval: number) {
    this.#freeTries = freeTries
    this.#interval = interval
  }

  /** Counts a try and gives 0, or how many milliseconds are left to wait. */
  wait(who: string, now = Date.now()): number {
    const restedAt = Math.max(now, this.#restedAt.get(who) ?? 0) + this.#interval
    const wait = restedAt - now - this.#freeTries * this.#interval
    if (wait > 0) return wait
    this.#forgetRested(now)
    this.#restedAt.set(who, restedAt)
    return 0
  }

  /** Takes a try back that was no guess. */
  forgive(who: string): void {
    const restedAt = this.#restedAt.get(who)
    if (restedAt !== undefined) this.#restedAt.set(who, restedAt - this.#interval)
  }

  #forgetRested(now: number): void {
    if (this.#restedAt.size < 10_000) return
    for (const [who, restedAt] of this.#restedAt) if (restedAt <= now) this.#restedAt.delete(who)
  }
}
