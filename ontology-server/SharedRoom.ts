interface RoomSize {
  readonly size: number
  /** What long things leave to short ones. */
  readonly keptForShort?: number
}

/** Something that people share, such as memory: nobody can take all of it, with however many requests. */
export class SharedRoom {
  readonly #all: RoomSize
  readonly #each: RoomSize
  readonly #taken = new Map<string, number>()
  #takenByAll = 0
  #waiting: (() => void)[] = []

  constructor(room: { readonly all: RoomSize; readonly each: RoomSize }) {
    this.#all = room.all
    this.#each = room.each
  }

  has(owner: string, amount: number, isLong = false): boolean {
    const limitOf = ({ size, keptForShort = 0 }: RoomSize) => size - (isLong ? keptForShort : 0)
    return (
      this.#takenByAll + amount <= limitOf(this.#all) && this.#takenBy(owner) + amount <= limitOf(this.#each)
    )
  }

  take(owner: string, amount: number): void {
    this.#takenByAll += amount
    const taken = this.#takenBy(owner) + amount
    if (taken > 0) this.#taken.set(owner, taken)
    else this.#taken.delete(owner)
  }

  free(owner: string, amount: number): void {
    this.take(owner, -amount)
    // Who still finds none waits again, in the same order.
    for (const lookAgain of this.#waiting.splice(0)) lookAgain()
  }

  /** Does the work as soon as there is room for it. */
  async within<Result>(owner: string, amount: number, work: () => Promise<Result>): Promise<Result> {
    while (!this.has(owner, amount)) await new Promise<void>(resolve => this.#waiting.push(resolve))
    this.take(owner, amount)
    try {
      return await work()
    } finally {
      this.free(owner, amount)
    }
  }

  #takenBy(owner: string): number {
    return this.#taken.get(owner) ?? 0
  }
}
