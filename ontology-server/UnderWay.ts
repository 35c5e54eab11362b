/** Work for which nobody may wait any more, such as what goes on after an answer: the server ends when it is done. */
export class UnderWay {
  readonly #work = new Set<Promise<unknown>>()

  /** Whoever begins the work tells of its failures. */
  add(work: Promise<unknown>): void {
    const ended = work.catch(() => {}).finally(() => this.#work.delete(ended))
    this.#work.add(ended)
  }

  /** Also waits for what begins meanwhile. */
  async finished(): Promise<void> {
    while (this.#work.size > 0) await Promise.all(this.#work)
  }
}
