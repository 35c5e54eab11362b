import type { AxiomChanges } from "../owl/axioms.ts"
import { AxiomDifference } from "./AxiomDifference.ts"

/** What the stored file lacks, and the change sets that made the difference. */
export class UnsavedChanges {
  readonly #difference = new AxiomDifference()
  readonly #changeSets = new Set<string>()

  /** 0 when all of it cancels out. */
  get count(): number {
    return this.#difference.size === 0 ? 0 : Math.max(1, this.#changeSets.size)
  }

  follow(changeSetId: string, content: readonly AxiomChanges[]): void {
    for (const changes of content) this.#difference.follow(changes)
    this.#toggle(changeSetId)
  }

  /** Goes on with what has gathered elsewhere meanwhile. */
  join(later: UnsavedChanges): void {
    this.#difference.follow({ added: [...later.#difference.added], removed: [...later.#difference.removed] })
    for (const id of later.#changeSets) this.#toggle(id)
  }

  /** An edit that is undone before the next save is none. */
  #toggle(changeSetId: string): void {
    if (!this.#changeSets.delete(changeSetId)) this.#changeSets.add(changeSetId)
  }
}
