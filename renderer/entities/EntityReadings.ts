import { useEffect, useRef } from "react"
import type { CommittedChange } from "../../protocol/pageEvents.ts"
import { type ReadingOptions, useReading } from "./useReading.ts"

interface KeptReading {
  readonly load: () => Promise<void>
  /** Whether a change may have made the last answer wrong. */
  readonly isOutdated: (change: CommittedChange) => boolean
}

/** What an editor has read of its entity, and reads again when a change concerns it. */
export class EntityReadings {
  readonly #readings = new Set<KeptReading>()

  /** Gives what takes it out again. */
  add(reading: KeptReading): () => void {
    this.#readings.add(reading)
    return () => this.#readings.delete(reading)
  }

  /** Ends when all answers are there; what is on its way already may have left the server before the changes. */
  async follow(changes: readonly CommittedChange[]): Promise<void> {
    const outdated = [...this.#readings].filter(({ isOutdated }) => changes.some(isOutdated))
    await Promise.all(outdated.map(({ load }) => load()))
  }

  readonly again = async (): Promise<void> => {
    await Promise.all([...this.#readings].map(({ load }) => load()))
  }
}

/** Something more that an editor shows of its entity. */
export function useEntityReading<Answer>(
  readings: EntityReadings,
  read: (signal: AbortSignal) => Promise<Answer>,
  options: ReadingOptions & Partial<Pick<KeptReading, "isOutdated">>,
) {
  const reading = useReading(read, options)
  const { load } = reading
  const isOutdated = useRef(options.isOutdated)
  isOutdated.current = options.isOutdated
  useEffect(() => {
    void load()
    return readings.add({ load, isOutdated: change => isOutdated.current?.(change) ?? true })
  }, [load, readings])
  return reading
}
