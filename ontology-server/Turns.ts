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

/** The same for each of many things, by its name. */
export class NamedTurns {
  readonly #last = new Map<string, Promise<void>>()

  run<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
    const turn = (this.#last.get(name) ?? Promise.resolve()).then(work)
    const end = () => {
      if (this.#last.get(name) === last) this.#last.delete(name)
    }
    const last = turn.then(end, end)
    this.#last.set(name, last)
    return turn
  }
}
