import type { AxiomChanges } from "../owl/axioms.ts"
import type { BodyPosition } from "./AppendLog.ts"
import type { ChangeSet, LogRecord } from "./ChangeSet.ts"

/** A change set with its place in the history. */
export interface HistoryEntry {
  readonly set: ChangeSet
  /** New at every apply, undo and redo. */
  auditId: string
  applied: boolean
  /** The axioms it added and removed: in memory until they are on disk. */
  content: AxiomChanges | BodyPosition
}

export type HistoryStep = Exclude<LogRecord, { readonly type: "saved" }>

/**
 * Every change set of an ontology, and which of them the next undo and the next redo take.
 * Knows nothing of axioms: it only follows the steps of the change log.
 */
export class ChangeHistory {
  readonly #entries = new Map<string, HistoryEntry>()
  readonly #undoable: HistoryEntry[] = []
  #redoable: HistoryEntry[] = []

  /** Oldest first; the last one is the next to undo. */
  get undoable(): readonly HistoryEntry[] {
    return this.#undoable
  }

  /** The last one is the next to redo. */
  get redoable(): readonly HistoryEntry[] {
    return this.#redoable
  }

  /** All of them, in the order in which they were made. */
  get entries(): Iterable<HistoryEntry> {
    return this.#entries.values()
  }

  get(id: string): HistoryEntry | undefined {
    return this.#entries.get(id)
  }

  /** Follows a step and returns the way back, for when it does not reach the disk. */
  follow(step: HistoryStep, content: HistoryEntry["content"]): () => void {
    return step.type === "change" ? this.#add(step, content) : this.#move(step)
  }

  #add({ type: _, auditId, ...set }: HistoryStep & { type: "change" }, content: HistoryEntry["content"]) {
    const entry: HistoryEntry = { set, auditId, applied: true, content }
    const redoable = this.#redoable
    this.#entries.set(set.id, entry)
    this.#undoable.push(entry)
    this.#redoable = []
    return () => {
      this.#entries.delete(set.id)
      this.#undoable.pop()
      this.#redoable = redoable
    }
  }

  #move({ type, id, auditId }: Exclude<HistoryStep, { type: "change" }>) {
    const entry = this.#entries.get(id)
    // Its line in the log was damaged.
    if (!entry) return () => {}
    const { applied, auditId: lastAuditId } = entry
    const [from, to] = type === "undo" ? [this.#undoable, this.#redoable] : [this.#redoable, this.#undoable]
    const place = from.lastIndexOf(entry)
    if (place >= 0) from.splice(place, 1)
    to.push(entry)
    entry.applied = type === "redo"
    entry.auditId = auditId
    return () => {
      entry.applied = applied
      entry.auditId = lastAuditId
      to.pop()
      if (place >= 0) from.splice(place, 0, entry)
    }
  }
}
