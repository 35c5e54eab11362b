import type { Conclusions, ReasoningEngine } from "./ReasoningEngine.ts"

/** What is thought about an ontology and its drafts, one after the other: an engine only thinks about what differs from the last one. */
export interface SharedMind {
  /** What an engine has in mind now: queries speak of that. Nothing once the engine has had to think about something else. */
  current?:
    | {
        readonly of: object
        readonly conclusions: Conclusions
        /** Whether it did without trying out all cases. */
        readonly isQuick: boolean
      }
    | undefined
}

interface Place {
  readonly engine: ReasoningEngine
  mind: SharedMind | undefined
  isBusy: boolean
}

/** Each takes a thread with tens of megabytes at least. */
const usualNumber = 4

/** The few engines that think about all ontologies. Each stays with the one it has thought about until another one needs it. */
export class EngineRoom {
  readonly #newEngine: () => ReasoningEngine
  readonly #most: number
  /** The one used last comes last. */
  #places: Place[] = []
  #waiting: (() => void)[] = []

  constructor(newEngine: () => ReasoningEngine, most = usualNumber) {
    this.#newEngine = newEngine
    this.#most = most
  }

  /**
   * Lends the engine that has thought about an ontology before, or another one, to one at a time: nobody else changes what it has in mind.
   * Who has no `mind` needs it for a single question.
   */
  async lend<Answer>(
    mind: SharedMind | undefined,
    signal: AbortSignal | undefined,
    work: (engine: ReasoningEngine) => Promise<Answer>,
  ): Promise<Answer> {
    const place = await this.#placeFor(mind, signal)
    try {
      return await work(place.engine)
    } finally {
      place.isBusy = false
      if (!mind) place.engine.close()
      this.#places = [...this.#places.filter(other => other !== place), place]
      // Who still finds none waits again, in the same order.
      for (const lookAgain of this.#waiting.splice(0)) lookAgain()
    }
  }

  /** Gives back the memory that an ontology takes. */
  forget(mind: SharedMind): void {
    mind.current = undefined
    this.#placeOf(mind)?.engine.close()
  }

  close(): void {
    for (const { engine } of this.#places) engine.close()
  }

  #placeOf(mind: SharedMind | undefined): Place | undefined {
    return mind && this.#places.find(place => place.mind === mind)
  }

  async #placeFor(mind: SharedMind | undefined, signal: AbortSignal | undefined): Promise<Place> {
    for (;;) {
      signal?.throwIfAborted()
      const place = this.#placeOf(mind) ?? this.#freePlace()
      if (place && !place.isBusy) {
        if (place.mind && place.mind !== mind) place.mind.current = undefined
        place.mind = mind
        place.isBusy = true
        return place
      }
      const woken = new AbortController()
      await new Promise<void>(resolve => {
        this.#waiting.push(resolve)
        signal?.addEventListener("abort", () => resolve(), { signal: woken.signal })
      })
      woken.abort()
    }
  }

  #freePlace(): Place | undefined {
    const free = this.#places.filter(({ isBusy }) => !isBusy)
    const spare = free.find(({ mind }) => !mind)
    if (spare || this.#places.length >= this.#most) return spare ?? free[0]
    const place: Place = { engine: this.#newEngine(), mind: undefined, isBusy: false }
    this.#places.push(place)
    return place
  }
}
