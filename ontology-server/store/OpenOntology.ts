import { randomUUID } from "node:crypto"
import { join } from "node:path"
import type { AppliedChange } from "../../protocol/changes.ts"
import type { AxiomChanges, Iri } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import type { Ontology, PackedOntology } from "../owl/Ontology.ts"
import { areMany, type PackedChanges, packChanges } from "../owl/PackedChanges.ts"
import type { ReadOntology } from "../owl/readOntology.ts"
import { tasksOf } from "../owl/runInThread.ts"
import { writeOntology } from "../owl/writeOntology.ts"
import { Refusal } from "../Refusal.ts"
import { inSlices } from "../timeSlices.ts"
import { AppendLog, type LogEntry, readBodies } from "./AppendLog.ts"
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
import {
  changesIn,
  isRead,
  type LaterContent,
  type LoggedContent,
  longestAtOnce,
  readShort,
} from "./LoggedContent.ts"
import type { LargeEdit, threadTasks } from "./largeChanges.ts"
import { isNothing, makeChanges, opposite } from "./makeChanges.ts"
import { makeEdits } from "./makeEdits.ts"
import type { ChangedCopy } from "./OntologyCopy.ts"
import { OntologyHeader } from "./OntologyHeader.ts"
import { replaceFile } from "./replaceFile.ts"
import type { StoredFile } from "./StoredFile.ts"
import { type Step, type TakenStep, takeStep } from "./takeStep.ts"
import { anything, type Difference, whatDiffers } from "./whatDiffers.ts"

/**
 * Told of every change of the axioms right after it was made, before anybody else runs; of a very large one only what is
 * about the ontology itself.
 */
export type ChangeListener = (changes: AxiomChanges) => void

export interface StepRequest {
  readonly user: ChangeSet["user"]
  readonly opId?: string
  /** What came after the change set, when it is not the next one anyway. */
  readonly later?: readonly LaterContent[]
  /** Leaves out the parts that cannot be undone or redone; else nothing is done when there is one. */
  readonly partly?: boolean
  readonly dryRun?: boolean
}

export interface StepResult {
  readonly done: readonly ChangePart[]
  readonly skipped: readonly { readonly part: ChangePart; readonly reason: string }[]
  /** Missing when nothing was changed. */
  readonly change?: AppliedChange
}

type Content = readonly AxiomChanges[]

const largeChange = tasksOf<typeof threadTasks>(new URL("./largeChanges.ts", import.meta.url))

/** An undo or redo that is worked out, to be made or not. */
interface Attempt extends Omit<TakenStep, "made"> {
  readonly keep: (step: HistoryStep) => Promise<AppliedChange>
  readonly drop: () => void
}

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
  readonly #followers = new Set<(change: AppliedChange) => void>()
  readonly #touched: (ontologyId: string) => void
  #isClosed = false
  #steps = 0
  #lastStep = { auditId: "", time: "" }
  /** The `fingerprint` of what the stored file holds, and the change sets that made the difference. */
  #stored: string
  readonly #unsaved = new Set<string>()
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
    this.#stored = ontology.fingerprint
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
    const { log, entries } = await AppendLog.open<LogRecord, Content>(logOf(file))
    const open = new OpenOntology(file, stored, log, touched)
    await open.#replay(entries)
    await OntologyHeader.prepare(open.ontology)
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
    for (const { head } of unsaved) this.#toggleUnsaved(head.id)
    const bodies = unsaved.map(({ body }) => body)
    if (bodies.reduce((total, { length }) => total + length, 0) > longestAtOnce) {
      const changed = await largeChange("replay", this.ontology.pack(true), logOf(this.file), bodies)
      await inSlices(this.ontology.follow(changed))
    } else
      for (const content of await readBodies<Content>(logOf(this.file), bodies))
        for (const changes of content) makeChanges(this.ontology, changes)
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
    return this.ontology.fingerprint === this.#stored ? 0 : Math.max(1, this.#unsaved.size)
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

  /** Tells of every step that is on disk. */
  onApplied(follower: (change: AppliedChange) => void): () => void {
    this.#followers.add(follower)
    return () => this.#followers.delete(follower)
  }

  /**
   * Makes one edit and answers when it is on disk, with what differs since; undefined when it changes
   * nothing. The change is visible to everybody at once: work it out and commit it without waiting in between. A very
   * large one takes a while, and is refused when somebody else changes the ontology meanwhile.
   */
  commit(changes: AxiomChanges | PackedChanges, note: ChangeNote): Promise<AppliedChange | undefined> {
    const { label, operations, forgets, ...origin } = note
    if (!("isPacked" in changes) && !areMany(changes))
      return this.commitAll([{ changes, label, operations, forgets }], origin)
    return this.commitLarge(async (ontology, format) => {
      const packed = "isPacked" in changes ? changes : await inSlices(packChanges(changes))
      return largeChange("edit", ontology, format, { changes: packed, label, operations, forgets })
    }, origin)
  }

  /**
   * An edit that takes long, so that `make` works it out and makes it on a copy, which then takes the place of the
   * ontology. It is refused when somebody else edits meanwhile.
   */
  async commitLarge(
    make: (ontology: PackedOntology, format: OntologyFormat) => Promise<LargeEdit>,
    origin: ChangeOrigin & { readonly label?: string },
  ): Promise<AppliedChange | undefined> {
    this.#refuseClosed()
    const { revision } = this.ontology
    const edit = await make(this.ontology.pack(false), this.format)
    if (edit.parts.length === 0) return undefined
    const set = changeSetOf(edit.parts, origin)
    return this.#replace(edit, { type: "change", auditId: randomUUID(), ...set }, revision)
  }

  /**
   * Several edits as one change set. Each is asked for when the one before it is made, so that it can build on
   * that; when one throws, none is made.
   */
  async commitAll(
    edits: Iterable<Edit>,
    origin: ChangeOrigin & { readonly label?: string },
  ): Promise<AppliedChange | undefined> {
    this.#refuseClosed()
    const { topLevelChanges } = this.entities
    const changes: AxiomChanges[] = []
    const apply = (change: AxiomChanges) => {
      const made = this.#apply(change)
      changes.push(made)
      return made
    }
    let edited: ReturnType<typeof makeEdits>
    try {
      edited = makeEdits(this.ontology, edits, this.format, apply)
    } catch (error) {
      this.#takeBack(changes)
      throw error
    }
    if (edited.parts.length === 0) return undefined
    const set = changeSetOf(edited.parts, origin)
    const difference = this.#differenceSince(topLevelChanges, edited.made)
    const takeBack = () => this.#takeBack(edited.made)
    return this.#store({ type: "change", auditId: randomUUID(), ...set }, edited.made, difference, takeBack)
  }

  /**
   * Undoes or redoes a change set whose content is at hand (see `contentOf`). What cannot be taken back exactly,
   * because later changes build on it, is skipped.
   */
  async step(
    type: "undo" | "redo",
    { set, undone }: HistoryEntry,
    content: LoggedContent,
    { user, opId, later = [], partly = false, dryRun = false }: StepRequest,
  ): Promise<StepResult> {
    this.#refuseClosed()
    const isShort = isRead(content) && later.every(each => isRead(each.content))
    const attempt = isShort
      ? this.#attempt({ type, content, undone, later: later.flatMap(changesIn) })
      : await this.#attemptLarge(type, undone, content, later)
    const done = attempt.parts.map(part => set.parts[part]!)
    const skipped = attempt.skipped.map(({ part, reason }) => ({ part: set.parts[part]!, reason }))
    if (dryRun || done.length === 0 || (skipped.length > 0 && !partly)) {
      attempt.drop()
      return { done: dryRun ? done : [], skipped }
    }
    const auditId = randomUUID()
    const time = new Date().toISOString()
    const by = { id: user.id, name: user.name }
    const { parts } = attempt
    const record = { type, id: set.id, auditId, time, user: by, parts, ...(opId && { opId }) }
    return { done, skipped, change: await attempt.keep(record) }
  }

  #attempt(step: Step): Attempt {
    const { topLevelChanges } = this.entities
    const apply = (changes: AxiomChanges) => this.#apply(changes)
    const { made, ...taken } = takeStep(this.ontology, step, apply, iri => this.names.label(iri))
    const drop = () => this.#takeBack(made)
    const keep = (record: HistoryStep) =>
      this.#store(record, made, this.#differenceSince(topLevelChanges, made), drop)
    return { ...taken, drop, keep }
  }

  async #attemptLarge(
    type: Step["type"],
    undone: ReadonlySet<number>,
    content: LoggedContent,
    later: readonly LaterContent[],
  ): Promise<Attempt> {
    const { revision } = this.ontology
    const log = logOf(this.file)
    const step = await largeChange("step", this.ontology.pack(false), { type, undone, log, content, later })
    return { ...step, drop() {}, keep: record => this.#replace(step, record, revision) }
  }

  /** Keeps the refusal of a request, so that the same request gets it again. */
  async refuse(opId: string, refusal: RefusedRequest): Promise<void> {
    const record: HistoryRecord = { type: "refused", opId, refusal, time: new Date().toISOString() }
    await this.#log.append(record, undefined, () => {})
    this.history.follow(record, [])
  }

  /** What a change set has changed. */
  contentOf({ content }: HistoryEntry): Promise<LoggedContent> {
    return readShort(logOf(this.file), content)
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
    if (this.unsavedCount === 0) return false
    const { auditId } = this.#lastStep
    const { fingerprint } = this.ontology
    const saved = [...this.#unsaved]
    await replaceFile(this.file.path, await writeOntology(this.ontology, this.format))
    this.#stored = fingerprint
    for (const id of saved) this.#toggleUnsaved(id)
    // Should this not be kept, the next start finds that the file holds these steps already.
    await this.#log.append({ type: "saved", auditId, time: new Date().toISOString() }, undefined, () => {})
    this.#touched(this.id)
    return true
  }

  /** What has changed since a change set was made, and what it may have built on: see `StepRequest.later`. */
  async changesSince(type: "undo" | "redo", entry: HistoryEntry): Promise<LaterContent[]> {
    const read = async (each: HistoryEntry, isTakenBack: boolean) => ({
      content: await this.contentOf(each),
      undone: each.undone,
      isTakenBack,
    })
    const changes: LaterContent[] = []
    const made = type === "undo" ? this.history.appliedAfter(entry) : this.history.madeAfter(entry)
    for (const each of made) changes.push(await read(each, false))
    if (type === "redo")
      for (const each of this.history.undoneBefore(entry)) changes.push(await read(each, true))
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

  /** An edit that is undone before the next save is none. */
  #toggleUnsaved(changeSetId: string): void {
    if (!this.#unsaved.delete(changeSetId)) this.#unsaved.add(changeSetId)
  }

  #refuseOutdated(revision: number): void {
    if (this.ontology.revision !== revision)
      throw new Refusal("conflict", "Somebody else has changed this ontology meanwhile. Please try again.")
  }

  /** Makes the change beside the ontology and then puts that in its place, with all that is known of it: nobody sees a half. */
  async #replace(
    { ontology, content, header }: ChangedCopy,
    step: HistoryStep,
    revision: number,
  ): Promise<AppliedChange> {
    this.#refuseOutdated(revision)
    const copy = this.ontology.copy()
    const changed = copy.changesFromNow()
    await inSlices(copy.follow(ontology))
    await OntologyHeader.prepare(copy)
    this.#refuseClosed()
    this.#refuseOutdated(revision)
    const exchange = (changes: AxiomChanges) => {
      this.entities.exchange(EntityIndex.of(copy))
      OntologyHeader.of(this).exchange(OntologyHeader.of({ ontology: copy }))
      this.ontology.exchange(copy, changed)
      this.#tellOthers(changes)
    }
    exchange(header)
    return this.#store(step, content, anything, () => exchange(opposite(header)))
  }

  #apply(changes: AxiomChanges): AxiomChanges {
    const made = makeChanges(this.ontology, changes)
    if (isNothing(made)) return made
    this.entities.follow(made)
    OntologyHeader.of(this).follow(made)
    this.#tellOthers(made)
    return made
  }

  #takeBack(made: Content): void {
    for (const changes of made.toReversed()) this.#apply(opposite(changes))
  }

  #tellOthers(changes: AxiomChanges): void {
    if ([...changes.added, ...changes.removed].some(({ type }) => type === "Prefix")) this.#names = undefined
    for (const listener of this.#listeners) listener(changes)
  }

  #differenceSince(topLevelChanges: number, made: Content): Difference {
    return whatDiffers(this, made, topLevelChanges !== this.entities.topLevelChanges)
  }

  /** Writes down a step whose changes are made already; `takeBack` undoes them when the disk refuses. */
  async #store(
    step: HistoryStep,
    content: Content | Uint8Array,
    difference: Difference,
    takeBack: () => void,
  ): Promise<AppliedChange> {
    const restoreHistory = this.history.remember(step.id)
    const lastStep = this.#lastStep
    this.history.follow(step, content)
    this.#toggleUnsaved(step.id)
    this.#steps++
    this.#lastStep = step
    const change: AppliedChange = {
      changeSetId: step.id,
      auditId: step.auditId,
      direction: directions[step.type],
      user: step.user,
      label: this.history.get(step.id)?.set.label ?? "",
      version: this.sourceVersion,
      ...difference,
    }
    const position = await this.#log.append(step, content, () => {
      takeBack()
      this.#toggleUnsaved(step.id)
      this.#steps--
      this.#lastStep = lastStep
      restoreHistory()
    })
    if (step.type === "change") this.history.locate(step.id, position)
    this.#touched(this.id)
    for (const follower of this.#followers) follower(change)
    return change
  }
}

const directions = { change: "APPLY", undo: "UNDO", redo: "REDO" } as const

function logOf({ folder }: StoredFile): string {
  return join(folder, "changes.log")
}

function changeSetOf(
  parts: readonly ChangePart[],
  {
    user,
    entityIri,
    entityLabel,
    previousIri,
    source = "Editor",
    id = randomUUID(),
    label = labelOfParts(parts),
  }: ChangeOrigin & { readonly label?: string },
): ChangeSet {
  return {
    id,
    time: new Date().toISOString(),
    user: { id: user.id, name: user.name },
    label,
    source,
    ...(entityIri !== undefined && { entityIri }),
    ...(entityLabel !== undefined && { entityLabel }),
    ...(previousIri !== undefined && { previousIri }),
    parts,
  }
}
