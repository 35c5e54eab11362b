import { randomUUID } from "node:crypto"
import { join } from "node:path"
import type { Axiom, AxiomChanges } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { AppendLog, type LogEntry } from "./AppendLog.ts"
import { AxiomDifference } from "./AxiomDifference.ts"
import { ChangeHistory, type HistoryEntry, type HistoryStep } from "./ChangeHistory.ts"
import type { ChangeNote, ChangeSet, LogRecord } from "./ChangeSet.ts"
import type { StoredFile } from "./StoredFile.ts"

/** Told of every change of the axioms right after it was made, before anybody else runs. */
export type ChangeListener = (changes: AxiomChanges) => void

/**
 * An ontology in memory: its stored file and the edits since. Every edit of any kind goes through `commit`,
 * `undo` or `redo`, and is on disk before it is answered.
 */
export class OpenOntology {
  readonly file: StoredFile
  readonly ontology: Ontology
  readonly history = new ChangeHistory()
  readonly #log: AppendLog<LogRecord, AxiomChanges>
  readonly #listeners = new Set<ChangeListener>()
  #steps = 0
  #updatedAt = ""
  /** What the stored file lacks, and the change sets that made the difference. */
  #unsaved = new AxiomDifference()
  #unsavedSets = new Set<string>()

  private constructor(file: StoredFile, ontology: Ontology, log: AppendLog<LogRecord, AxiomChanges>) {
    this.file = file
    this.ontology = ontology
    this.#log = log
  }

  /** Takes what the stored file holds and brings back the edits since, with the whole history. */
  static async restore(file: StoredFile, ontology: Ontology): Promise<OpenOntology> {
    const { log, entries } = await AppendLog.open<LogRecord, AxiomChanges>(join(file.folder, "changes.log"))
    const open = new OpenOntology(file, ontology, log)
    await open.#replay(entries)
    return open
  }

  async #replay(entries: readonly LogEntry<LogRecord>[]): Promise<void> {
    const steps: LogEntry<HistoryStep>[] = []
    let savedTo = ""
    for (const { head, body } of entries) {
      if (head.type === "saved") savedTo = head.auditId
      else steps.push({ head, body })
    }
    for (const { head, body } of steps) this.history.follow(head, body)
    this.#steps = steps.length
    this.#updatedAt = steps.at(-1)?.head.time ?? ""
    // Steps that the file holds already change nothing, so that it does no harm to make too many again.
    const unsaved = steps.slice(steps.findLastIndex(({ head }) => head.auditId === savedTo) + 1)
    let next = 0
    for await (const changes of this.#log.readBodies(unsaved)) {
      this.#unsaved.follow(this.#apply(changes))
      this.#noteUnsaved(unsaved[next++]!.head.id)
    }
  }

  get id(): string {
    return this.file.ontologyId
  }

  /** Goes up by one with every edit, undo and redo; a save leaves it. */
  get sourceVersion(): number {
    return this.#steps + 1
  }

  /** When the ontology was last changed; empty when it never was. */
  get updatedAt(): string {
    return this.#updatedAt
  }

  /** How many change sets lie between the stored file and the ontology as it stands; 0 when they are equal. */
  get unsavedCount(): number {
    return this.#unsaved.size === 0 ? 0 : Math.max(1, this.#unsavedSets.size)
  }

  onChange(listener: ChangeListener): () => void {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  /**
   * Makes one edit and answers when it is on disk, with the id of its change set; undefined when it changes
   * nothing. The change is visible to everybody at once: work it out and commit it without waiting in between.
   */
  async commit(changes: AxiomChanges, note: ChangeNote): Promise<string | undefined> {
    const applied = this.#apply(changes)
    const changeCount = applied.added.length + applied.removed.length
    if (changeCount === 0) return undefined
    const { user, label, operations, entityIri, source = "Editor", id = randomUUID() } = note
    const set: ChangeSet = {
      id,
      time: new Date().toISOString(),
      user: { id: user.id, name: user.name },
      label,
      source,
      ...(entityIri !== undefined && { entityIri }),
      operations,
      changeCount,
    }
    await this.#store({ type: "change", auditId: randomUUID(), ...set }, applied)
    return id
  }

  /** What is both removed and added stays as it is. */
  #apply(changes: AxiomChanges): AxiomChanges {
    const { added, removed } = this.ontology.apply(changes)
    const restored = removed.filter(axiom => this.ontology.has(axiom))
    if (restored.length === 0) return this.#tell({ added, removed })
    const unchanged = Ontology.of(restored)
    const isChange = (axiom: Axiom) => !unchanged.has(axiom)
    return this.#tell({ added: added.filter(isChange), removed: removed.filter(isChange) })
  }

  #tell(changes: AxiomChanges): AxiomChanges {
    if (changes.added.length + changes.removed.length > 0)
      for (const listener of this.#listeners) listener(changes)
    return changes
  }

  /** Writes down a step whose changes are made already; they are taken back when the disk refuses. */
  async #store(step: HistoryStep, changes: AxiomChanges): Promise<void> {
    const forget = this.history.follow(step, changes)
    const updatedAt = this.#updatedAt
    this.#unsaved.follow(changes)
    this.#noteUnsaved(step.id)
    this.#steps++
    this.#updatedAt = step.time
    const position = await this.#log.append(step, changes, () => {
      const back = this.#apply(opposite(changes))
      this.#unsaved.follow(back)
      this.#noteUnsaved(step.id)
      this.#steps--
      this.#updatedAt = updatedAt
      forget()
    })
    if (step.type === "change") this.history.get(step.id)!.content = position
  }

  /** An edit that is undone again, before the next save, is none. */
  #noteUnsaved(changeSetId: string): void {
    if (!this.#unsavedSets.delete(changeSetId)) this.#unsavedSets.add(changeSetId)
  }

  async contentOf({ content }: HistoryEntry): Promise<AxiomChanges> {
    return "offset" in content ? this.#log.readBody(content) : content
  }

  /** Waits until everything that was changed is on disk. */
  async settled(): Promise<void> {
    await this.#log.settled()
  }
}

export function opposite({ added, removed }: AxiomChanges): AxiomChanges {
  return { added: removed, removed: added }
}
