/** How long a stored file may stay behind its ontology; writing it anew takes a while for large ones. */
const longestDelay = 5 * 60_000

/** Writes what people edit together into the stored files, which nobody there has to save. */
export class QuietSaves {
  readonly #save: (ontologyId: string) => Promise<unknown>
  readonly #waiting = new Map<string, NodeJS.Timeout>()

  constructor(save: (ontologyId: string) => Promise<unknown>) {
    this.#save = save
  }

  /** After an edit. */
  expect(ontologyId: string): void {
    if (this.#waiting.has(ontologyId)) return
    const timer = setTimeout(() => {
      this.#waiting.delete(ontologyId)
      // Nothing is lost: the log has every edit, and the next one brings another try.
      this.#save(ontologyId).catch(error => console.error(`${ontologyId} was not saved:`, error))
    }, longestDelay)
    this.#waiting.set(ontologyId, timer.unref())
  }

  close(): void {
    for (const timer of this.#waiting.values()) clearTimeout(timer)
    this.#waiting.clear()
  }
}
