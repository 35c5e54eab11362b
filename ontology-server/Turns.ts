/** Runs one piece of work after the other, so that each sees what the one before it has left. */
export class Turns {
  #last: Promise<unknown> = Promise.resolve()

  run<Result>(work: () => Promise<Result>): Promise<Result> {
    const turn = this.#last.then(work)
    this.#last = turn.catch(() => {})
    return turn
  }

  /** Resolves when everything that has been begun is done. */
  async finished(): Promise<void> {
    await this.#last
  }
}
