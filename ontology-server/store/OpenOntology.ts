import { randomUUID } from "node:crypto"
import { join } from "node:path"
import type { Axiom, AxiomChanges, Iri } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { Ontology } from "../owl/Ontology.ts"
import type { ReadOntology } from "../owl/readOntology.ts"
import { writeOntology } from "../owl/writeOntology.ts"
import { Refusal } from "../Refusal.ts"
import { AppendLog, type LogEntry } from "./AppendLog.ts"
import { AxiomDifference } from "./AxiomDifference.ts"
import { ChangeHistory, type HistoryEntry, type HistoryRecord, type HistoryStep } from "./ChangeHistory.ts"
import {
  type ChangeNote,
  type ChangeOrigin,
  type ChangePart,
  type ChangeSet,
  type Edit,
  type LogRecord,
  labelOfParts,
  type RefusedRequest,
} from "./ChangeSet.ts"
import { EntityIndex } from "./EntityIndex.ts"
import { EntityNames } from "./EntityNames.ts"
import { LaterChanges, obstacleTo } from "./obstacleTo.ts"
import { refuseUnwritable } from "./refuseUnwritable.ts"
import { replaceFile } from "./replaceFile.ts"
import type { StoredFile } from "./StoredFile.ts"
import { UnsavedChanges } from "./UnsavedChanges.ts"
import { withDeclarations } from "./withDeclarations.ts"

/** Told of every change of the axioms right after it was made, before anybody else runs. */
export type ChangeListener = (changes: AxiomChanges) => void

export interface StepRequest {
  readonly user: ChangeSet["user"]
  readonly opId?: string
  /** What came after the change set, when it is not the next one anyway. */
  readonly later?: readonly AxiomChanges[]
  /** Leaves out the parts that cannot be undone or redone; else nothing is done when there is one. */
  readonly partly?: boolean
  readonly dryRun?: boolean
}

export interface StepResult {
  readonly done: readonly ChangePart[]
  readonly skipped: readonly { readonly part: ChangePart; readonly reason: string }[]
  /** Missing when nothing was changed. */
  readonly auditId?: string
}

type Content = readonly AxiomChanges[]

/** An ontology that another one imports, directly or not. */
export interface LoadedImport {
  readonly iri: Iri
  readonly ontology: Ontology
}

export interface StoredContent extends ReadOntology {
  readonly storedBytes: number
}

/** What the records of entities are made from; a thread can have it without the rest. */
export type NamedOntology = Pick<OpenOntology, "ontology" | "imports" | "names" | "entities">

/**
 * An ontology in memory: its stored file and the edits since. Every edit of any kind goes through `commit`,
 * `commitAll` or `step`, and is on disk before it is answered.
 */
export class OpenOntology {
  readonly file: StoredFile
  readonly ontology: Ontology
  /** Of the stored file, which each save keeps. */
  readonly format: OntologyFormat
  readonly storedBytes: number
  readonly history = new ChangeHistory()
  #imports: readonly LoadedImport[] = []
  #names: EntityNames | undefined
  readonly #log: AppendLog<LogRecord, Content>
  readonly #listeners = new Set<ChangeListener>()
  readonly #touched: (ontologyId: string) => void
  #isClosed = false
  #steps = 0
  #lastStep = { auditId: "", time: "" }
  #unsaved = new UnsavedChanges()
  /** What the save that is being written covers. */
  #beingSaved: UnsavedChanges | undefined
  #lastSave: Promise<unknown> = Promise.resolve()
  #saveCount = 0

  private constructor(
    file: StoredFile,
    { ontology, format, storedBytes }: StoredContent,
    log: AppendLog<LogRecord, Content>,
    touched: (ontologyId: string) => void,
  ) {
    this.file = file
    this.ontology = ontology
    this.format = format
    this.storedBytes = storedBytes
    this.#log = log
    this.#touched = touched
  }

  /**
   * Takes what the stored file holds and brings back the edits since, with the whole history. `touched` is told of
   * every edit and save.
   */
  static async restore(
    file: StoredFile,
    stored: StoredContent,
    touched: (ontologyId: string) => void = () => {},
  ): Promise<OpenOntology> {
    const { log, entries } = await AppendLog.open<LogRecord, Content>(join(file.folder, "changes.log"))
    const open = new OpenOntology(file, stored, log, touched)
    await open.#replay(entries)
    await EntityIndex.prepare(open.ontology)
    return open
  }

  async #replay(entries: readonly LogEntry<LogRecord>[]): Promise<void> {
    const steps: LogEntry<HistoryStep>[] = []
    let savedTo = ""
    for (const { head, body } of entries) {
      if (head.type === "saved") savedTo = head.auditId
      else {
        this.history.follow(head, body)
        if (head.type !== "refused") steps.push({ head, body })
      }
    }
    this.#steps = steps.length
    this.#lastStep = steps.at(-1)?.head ?? this.#lastStep
    // Steps that the file holds already change nothing, so it does no harm to make too many again.
    const unsaved = steps.slice(steps.findLastIndex(({ head }) => head.auditId === savedTo) + 1)
    let next = 0
    for await (const content of this.#log.readBodies(unsaved)) {
      this.#unsaved.follow(
        unsaved[next++]!.head.id,
        content.map(changes => this.#change(changes)),
      )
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
    return this.#lastStep.time
  }

  /** How many change sets lie between the stored file and the ontology as it stands; 0 when they are equal. */
  get unsavedCount(): number {
    return this.#unsaved.count + (this.#beingSaved?.count ?? 0)
  }

  /** How often somebody has saved, whether there was anything to save or not. */
  get saveCount(): number {
    return this.#saveCount
  }

  /** Labels, kinds and the class tree, without imports. */
  get entities(): EntityIndex {
    return EntityIndex.of(this.ontology)
  }

  /** How people name the entities of this ontology and its imports. */
  get names(): EntityNames {
    this.#names ??= new EntityNames(
      this.ontology,
      this.#imports.map(({ ontology }) => ontology),
    )
    return this.#names
  }

  /** What could be loaded of the ontologies that this one imports. */
  get imports(): readonly LoadedImport[] {
    return this.#imports
  }

  set imports(imports: readonly LoadedImport[]) {
    this.#imports = imports
    this.#names = undefined
  }

  onChange(listener: ChangeListener): () => void {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  /**
   * Makes one edit and answers when it is on disk, with the id of its change set; undefined when it changes
   * nothing. The change is visible to everybody at once: work it out and commit it without waiting in between.
   */
  commit(
    changes: AxiomChanges,
    { label, operations, forgets, ...origin }: ChangeNote,
  ): Promise<string | undefined> {
    return this.commitAll([{ changes, label, operations, forgets }], origin)
  }

  /**
   * Several edits as one change set. Each is asked for when the one before it is made, so that it can build on
   * that; when one throws, none is made.
   */
  async commitAll(
    edits: Iterable<Edit>,
    origin: ChangeOrigin & { readonly label?: string },
  ): Promise<string | undefined> {
    this.#refuseClosed()
    const parts: ChangePart[] = []
    const content: AxiomChanges[] = []
    let total: AxiomChanges
    try {
      for (const { changes, label, operations, forgets } of edits) {
        const made = this.#apply(withDeclarations(this.ontology, changes, forgets))
        if (isNothing(made)) continue
        parts.push({ label, operations })
        content.push(made)
      }
      total = inTotal(content)
      refuseUnwritable(total, this.format)
    } catch (error) {
      this.#takeBack(content)
      throw error
    }
    if (isNothing(total)) return undefined
    const { user, entityIri, entityLabel, previousIri, source = "Editor", id = randomUUID() } = origin
    const set: ChangeSet = {
      id,
      time: new Date().toISOString(),
      user: { id: user.id, name: user.name },
      label: origin.label ?? labelOfParts(parts),
      source,
      ...(entityIri !== undefined && { entityIri }),
      ...(entityLabel !== undefined && { entityLabel }),
      ...(previousIri !== undefined && { previousIri }),
      parts,
    }
    await this.#store({ type: "change", auditId: randomUUID(), ...set }, content)
    return id
  }

  /**
   * Undoes or redoes a change set whose content is at hand (see `contentOf`). What cannot be taken back exactly,
   * because later changes build on it, is skipped.
   */
  async step(
    type: "undo" | "redo",
    { set, undone }: HistoryEntry,
    content: Content,
    { user, opId, later = [], partly = false, dryRun = false }: StepRequest,
  ): Promise<StepResult> {
    this.#refuseClosed()
    let since = later.length > 0 ? LaterChanges.of(later) : undefined
    const made: AxiomChanges[] = []
    const numbers: number[] = []
    const skipped: { part: ChangePart; reason: string }[] = []
    const order = set.parts
      .map((_, number) => number)
      .filter(number => undone.has(number) === (type === "redo"))
    if (type === "undo") order.reverse()
    for (const number of order) {
      const changes = type === "undo" ? opposite(content[number]!) : content[number]!
      const reason = obstacleTo(changes, this.ontology, since, iri => this.names.label(iri))
      if (reason === undefined) {
        made.push(this.#apply(changes))
        numbers.push(number)
      } else {
        skipped.push({ part: set.parts[number]!, reason })
        // Whatever else of this change set builds on it has to stay as it is too.
        since ??= LaterChanges.of([])
        since.include(opposite(changes))
      }
    }
    const done = numbers.map(number => set.parts[number]!)
    if (dryRun || made.length === 0 || (skipped.length > 0 && !partly)) {
      this.#takeBack(made)
      return { done: dryRun ? done : [], skipped }
    }
    const auditId = randomUUID()
    const time = new Date().toISOString()
    const by = { id: user.id, name: user.name }
    await this.#store(
      { type, id: set.id, auditId, time, user: by, parts: numbers, ...(opId && { opId }) },
      made,
    )
    return { done, skipped, auditId }
  }

  /** Keeps the refusal of a request, so that the same request gets it again. */
  async refuse(opId: string, refusal: RefusedRequest): Promise<void> {
    const record: HistoryRecord = { type: "refused", opId, refusal, time: new Date().toISOString() }
    await this.#log.append(record, undefined, () => {})
    this.history.follow(record, [])
  }

  /** The axioms that each part of a change set added and removed. */
  async contentOf({ content }: HistoryEntry): Promise<Content> {
    return "offset" in content ? this.#log.readBody(content) : content
  }

  /**
   * Brings the stored file up to date; false when it is already. Edits go on meanwhile, and count as unsaved.
   * Nobody has asked for a quiet save, so it changes nothing else.
   */
  save(isQuiet = false): Promise<boolean> {
    if (!isQuiet) this.#saveCount++
    const save = this.#lastSave.then(() => this.#save())
    this.#lastSave = save.catch(() => {})
    return save
  }

  async #save(): Promise<boolean> {
    // The file must not hold an edit that the log then fails to keep.
    await this.#log.settled()
    this.#refuseClosed()
    if (this.#unsaved.count === 0) return false
    const { auditId } = this.#lastStep
    const saved = this.#unsaved
    this.#beingSaved = saved
    this.#unsaved = new UnsavedChanges()
    try {
      await replaceFile(this.file.path, await writeOntology(this.ontology, this.format))
    } catch (error) {
      saved.join(this.#unsaved)
      this.#unsaved = saved
      throw error
    } finally {
      this.#beingSaved = undefined
    }
    // Should this not be kept, the next start finds that the file holds these steps already.
    await this.#log.append({ type: "saved", auditId, time: new Date().toISOString() }, undefined, () => {})
    this.#touched(this.id)
    return true
  }

  /** What has changed since a change set was made, and what it may have built on: see `StepRequest.later`. */
  async changesSince(type: "undo" | "redo", entry: HistoryEntry): Promise<AxiomChanges[]> {
    const changes: AxiomChanges[] = []
    const made = type === "undo" ? this.history.appliedAfter(entry) : this.history.madeAfter(entry)
    for (const each of made) {
      const content = await this.contentOf(each)
      changes.push(...content.filter((_, number) => !each.undone.has(number)))
    }
    if (type === "redo")
      for (const each of this.history.undoneBefore(entry)) {
        const content = await this.contentOf(each)
        changes.push(...content.filter((_, number) => each.undone.has(number)).map(opposite))
      }
    return changes
  }

  /** Waits until everything is on disk and refuses further edits. */
  async close(): Promise<void> {
    this.#isClosed = true
    await this.#lastSave
    await this.#log.settled()
  }

  #refuseClosed(): void {
    if (this.#isClosed) throw new Refusal("missing", "This ontology does not exist any more.")
  }

  #apply(changes: AxiomChanges): AxiomChanges {
    return this.#tell(this.#change(changes))
  }

  /** What is both removed and added stays as it is. */
  #change(changes: AxiomChanges): AxiomChanges {
    const { added, removed } = this.ontology.apply(changes)
    const restored = removed.filter(axiom => this.ontology.has(axiom))
    if (restored.length === 0) return { added, removed }
    const unchanged = Ontology.of(restored)
    const isChange = (axiom: Axiom) => !unchanged.has(axiom)
    return { added: added.filter(isChange), removed: removed.filter(isChange) }
  }

  #takeBack(made: Content): void {
    for (const changes of made.toReversed()) this.#apply(opposite(changes))
  }

  #tell(changes: AxiomChanges): AxiomChanges {
    if (isNothing(changes)) return changes
    this.entities.follow(changes)
    if ([...changes.added, ...changes.removed].some(({ type }) => type === "Prefix")) this.#names = undefined
    for (const listener of this.#listeners) listener(changes)
    return changes
  }

  /** Writes down a step whose changes are made already; they are taken back when the disk refuses. */
  async #store(step: HistoryStep, content: Content): Promise<void> {
    const restoreHistory = this.history.remember(step.id)
    const lastStep = this.#lastStep
    this.history.follow(step, content)
    this.#unsaved.follow(step.id, content)
    this.#steps++
    this.#lastStep = step
    const position = await this.#log.append(step, content, () => {
      this.#takeBack(content)
      this.#unsaved.follow(step.id, content.toReversed().map(opposite))
      this.#steps--
      this.#lastStep = lastStep
      restoreHistory()
    })
    if (step.type === "change") this.history.locate(step.id, position)
    this.#touched(this.id)
  }
}

function opposite({ added, removed }: AxiomChanges): AxiomChanges {
  return { added: removed, removed: added }
}

function isNothing({ added, removed }: AxiomChanges): boolean {
  return added.length === 0 && removed.length === 0
}

function inTotal(content: Content): AxiomChanges {
  const [only, ...others] = content
  if (only && others.length === 0) return only
  const total = new AxiomDifference()
  for (const changes of content) total.follow(changes)
  return { added: [...total.added], removed: [...total.removed] }
}
