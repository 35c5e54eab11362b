import { useEffect } from "react"
import { type ReadingOptions, useReading } from "./useReading.ts"

/** What an editor has read of its entity: all of it is read again after every change. */
export class EntityReadings {
  readonly #loads = new Set<() => Promise<void>>()

  /** Gives what takes it out again. */
  add(load: () => Promise<void>): () => void {
    this.#loads.add(load)
    return () => this.#loads.delete(load)
  }

  /** Ends when all answers are there; what is on its way already may have left the server before the change. */
  readonly again = async (): Promise<void> => {
    await Promise.all([...this.#loads].map(load => load()))
  }
}

/** Something more that an editor shows of its entity, read with the rest. */
export function useEntityReading<Answer>(
  readings: EntityReadings,
  read: (signal: AbortSignal) => Promise<Answer>,
  options: ReadingOptions,
) {
  const reading = useReading(read, options)
  const { load } = reading
  useEffect(() => {
    void load()
    return readings.add(load)
  }, [load, readings])
  return reading
}
