import { assistantRefusal } from "./refusals.ts"

/** Gives a request that is sent again the answer that it got the first time. */
export class Repeats<Answer> {
  readonly #keptFor: number
  readonly #answers = new Map<string, { readonly answer?: Answer }>()

  constructor(keptFor: number) {
    this.#keptFor = keptFor
  }

  /** Requests with the same key are the same. One that was refused may be tried again. */
  async once(key: string, work: () => Promise<Answer>): Promise<Answer> {
    const known = this.#answers.get(key)
    if (known?.answer) return known.answer
    if (known) throw assistantRefusal("IDEMPOTENCY_KEY_REUSED", "This request is still being worked on.")
    this.#answers.set(key, {})
    try {
      const answer = await work()
      this.#answers.set(key, { answer })
      setTimeout(() => this.#answers.delete(key), this.#keptFor).unref()
      return answer
    } catch (error) {
      this.#answers.delete(key)
      throw error
    }
  }
}
