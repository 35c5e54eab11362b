import { randomUUID } from "node:crypto"
import { readFile } from "node:fs/promises"
import type { AppliedChange } from "../../protocol/changes.ts"
import {
  bulkEdit,
  type ChangeNote,
  type ChangeOrigin,
  type ChangePart,
  type ChangeSet,
  changeSetOf,
  type Edit,
} from "../changes/ChangeSet.ts"
import { joinOthers } from "../changes/joinOthers.ts"
import {
  changesIn,
  isRead,
  type LaterContent,
  type LoggedContent,
  readShort,
} from "../changes/LoggedContent.ts"
import type { LargeEdit, LargeStep, threadTasks } from "../changes/largeChanges.ts"
import { makeAgain } from "../changes/makeAgain.ts"
import { isNothing, makeChanges, opposite } from "../changes/makeChanges.ts"
import { type MadeEdits, makeEdits } from "../changes/makeEdits.ts"
import { numberContent } from "../changes/numberContents.ts"
import { axiomsOf, type NumberedChanges } from "../changes/numberedChanges.ts"
import type { ChangedCopy } from "../changes/OntologyCopy.ts"
import { renamesOf } from "../changes/renames.ts"
import { renamesInText } from "../changes/renamesInText.ts"
import { nextStepTime, rememberStepTime } from "../changes/stepTime.ts"
import { type Step, type TakenStep, takeStep } from "../changes/takeStep.ts"
import type { StepNames } from "../changes/underLaterNames.ts"
import { AppendLog, type LogEntry, logIn, readBody } from "../disk/AppendLog.ts"
import { EntityIndex } from "../indexes/EntityIndex.ts"
import { EntityNames } from "../indexes/EntityNames.ts"
import { headerChanges, OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { AxiomChanges, AxiomOf, Iri } from "../owl/axioms.ts"
import type { ChangesSince } from "../owl/ChangesSince.ts"
import { differenceOf } from "../owl/differenceOf.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import type { Ontology, PackedOntology } from "../owl/Ontology.ts"
import { areMany, mostAtOnce, type PackedChanges, packChanges } from "../owl/PackedChanges.ts"
import type { ReadOntology } from "../owl/readOntology.ts"
import { tasksOf } from "../owl/runInThread.ts"
import type { StoredFile } from "../projects/StoredFile.ts"
import { Refusal } from "../Refusal.ts"
import type { EditedText } from "../texts/EditedText.ts"
import { withStanzas } from "../texts/isImplied.ts"
import { readWithComments } from "../texts/readWithComments.ts"
import { inSlices, timeSlices } from "../timeSlices.ts"
import { ChangeHistory, type HistoryEntry, type HistoryRecord, type HistoryStep } from "./ChangeHistory.ts"
import { DraftBase, type Settling } from "./DraftBase.ts"
import { type DraftHands, DraftLife, type SettlingNote, type Work } from "./DraftLife.ts"
import type { DraftPlace } from "./Drafts.ts"
import {
  checkedTo,
  type Damage,
  damageIn,
  firstUnreadable,
  forgetEarlierFile,
  heldTo,
  keepEarlierFile,
  type OldDamage,
  oldDamage,
} from "./damage.ts"
import { draftText } from "./draftText.ts"
import { refuseFormer } from "./formerEntities.ts"
import { formerTypings } from "./formerTypings.ts"
import type { LogRecord, RefusedRequest } from "./LogRecord.ts"
import { directions, keptSteps } from "./RecentSteps.ts"
import { StepPlaces } from "./StepPlaces.ts"
import { StoredText, type TextVersion, type TypedText } from "./StoredText.ts"
import { anything, type Difference, whatDiffers } from "./whatDiffers.ts"
import { type StepWords, wordsForStep } from "./wordsForStep.ts"

/** Nothing was unsaved, the edits were made in the text of the file, or it got another layout. */
export type FileSave = false | "edited" | "laid out"

/**
 * Told of every change of the axioms right after it was made, before anybody else runs; of a very large one only what is
 * about the ontology itself.
 */
export type ChangeListener = (changes: AxiomChanges) => void

/** `words` are for notices. */
export type StepFollower = (change: AppliedChange, words: StepWords) => void

export interface StepRequest {
  readonly user: ChangeSet["user"]
  readonly opId?: string
  readonly reason?: string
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

/** A text as somebody has typed it into another one. */
export interface TypedSource {
  readonly text: Buffer
  /** Knows what others have changed after the ontology said the same. */
  readonly since: ChangesSince
}

type Content = readonly AxiomChanges[]

/** It gets its time when it is written down. */
type NewStep = HistoryStep extends infer Step ? (Step extends unknown ? Omit<Step, "time"> : never) : never

/** Nobody edits the same thing so often by hand while a large change of it is made. */
const mostTries = 20

const largeChange = tasksOf<typeof threadTasks>(new URL("../changes/largeChanges.ts", import.meta.url))

/** An undo or redo that is worked out, to be made or not. */
interface Attempt extends Omit<TakenStep, "made"> {
  /** Undefined when others have changed the same meanwhile. */
  readonly keep: (step: NewStep) => Promise<AppliedChange | undefined>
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
  /** Only private drafts have one. Their `file` is that of the shared ontology, and not theirs to change. */
  readonly base: DraftBase | undefined
  readonly history = new ChangeHistory()
  #imports: readonly LoadedImport[] = []
  /** Those that could not be loaded. */
  missingImports: readonly Iri[] = []
  #names: EntityNames | undefined
  readonly #logPath: string
  readonly #log: AppendLog<LogRecord, Content>
  readonly #listeners = new Set<ChangeListener>()
  readonly #followers = new Set<StepFollower>()
  readonly #touched: (ontologyId: string) => void
  #isClosed = false
  #damage: Damage | undefined
  /** How many lines of the log are damaged without any harm. */
  #oldDamage = 0
  #isLogDeleted = false
  /** Why the last save failed that nobody had asked for. */
  #saveFault: string | undefined
  #lastStep = { auditId: "", time: "" }
  readonly #places = new StepPlaces()
  /** The latest ones from before the ontology was opened. */
  #earlierSteps: readonly LogEntry<HistoryStep>[] = []
  /** The `fingerprint` of what the stored file holds, and the change sets that made the difference. */
  #stored: string
  readonly #unsaved = new Set<string>()
  readonly #text: StoredText
  /** Only private drafts have these. */
  readonly #life: DraftLife | undefined
  /** Up to when it got typed texts of private drafts, while these had any. */
  readonly #formerTexts = new Map<string, string>()
  /** They went with what is gone by a log from when only texts had comments. */
  readonly #lostComments: AxiomOf<"Comment">[] = []
  #lastSave: Promise<unknown> = Promise.resolve()
  #lastTyping: Promise<unknown> = Promise.resolve()
  #saveCount = 0

  private constructor(
    file: StoredFile,
    { ontology, format, storedBytes }: StoredContent,
    { path, log }: { readonly path: string; readonly log: AppendLog<LogRecord, Content> },
    touched: (ontologyId: string) => void,
    base?: DraftBase,
  ) {
    this.file = file
    this.ontology = ontology
    this.format = format
    this.storedBytes = storedBytes
    this.base = base
    this.#logPath = path
    this.#log = log
    this.#touched = touched
    this.#stored = ontology.fingerprint
    this.#text = new StoredText(file.path, format, ontology, {
      inForce: () => this.history.inForce,
      isWriting: () => log.isWriting && !this.#isLogDeleted,
      settled: () => log.settled(),
      readEdits: position => readBody(path, position),
    })
    log.onDeleted = () => this.#beginLog()
    this.#life = base && new DraftLife(this, base, this.#handsFor(path, log))
  }

  #handsFor(logPath: string, log: AppendLog<LogRecord, Content>): DraftHands {
    const open = this
    return {
      log,
      logPath,
      get lastStep() {
        return open.#lastStep
      },
      set lastStep(step) {
        open.#lastStep = step
      },
      apply(changes) {
        const { topLevelMark } = open.entities
        const made = [open.#apply(changes)]
        return { difference: open.#differenceSince(topLevelMark, made), takeBack: () => open.#takeBack(made) }
      },
      exchange: (copy, changes) => open.#exchange(copy, changes),
      tell(change) {
        const words = { type: "CHANGE_SET_APPLIED", metadata: { description: change.label } }
        for (const follower of open.#followers) follower(change, words)
      },
    }
  }

  /** Somebody has deleted the log: what only that has known goes into the stored file, or into a draft's new log. */
  async #beginLog(): Promise<[LogRecord, Content?][]> {
    if (!this.base) {
      this.#isLogDeleted = true
      await this.#text.saveForGood().finally(() => {
        this.#isLogDeleted = false
      })
    }
    const lines = this.#life?.linesForNewLog() ?? []
    this.history.forgetLogged()
    this.#places.clear()
    return lines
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
    const path = logIn(file.folder)
    const { log, entries, damagedAt } = await AppendLog.open<LogRecord, Content>(path)
    const open = new OpenOntology(file, stored, { path, log }, touched)
    const old = oldDamage(entries, damagedAt, file.path)
    if (old) open.#tellOfOldDamage(old)
    const left = old ? damagedAt.filter(offset => offset > old.upTo) : damagedAt
    open.#damage = damageIn(entries, left, file.path)
    await open.#replay(entries, damagedAt)
    if (!open.#damage) await open.#text.removeUnknown()
    await OntologyHeader.prepare(open.ontology)
    return open
  }

  /**
   * A private draft of an open ontology: the one that the log in `folder` tells of, else a new one. With `upTo`, the time of a
   * step, it is the copy that belongs to a pull request, which nobody may edit.
   */
  static async openDraft(
    shared: OpenOntology,
    { folder, author, upTo }: Omit<DraftPlace, "ontologyId">,
  ): Promise<OpenOntology> {
    const path = logIn(folder)
    const { log, entries, damagedAt } = await AppendLog.open<LogRecord, Content>(path)
    // What a kill could still take away is no base to build on.
    await shared.settled()
    const ontology = OntologyHeader.copyOf(shared.ontology)
    const base = new DraftBase(shared, author, ontology, upTo !== undefined)
    const { file, format, storedBytes, imports, missingImports } = shared
    const draft = new OpenOntology(file, { ontology, format, storedBytes }, { path, log }, () => {}, base)
    draft.imports = imports
    draft.missingImports = missingImports
    draft.#lastStep = shared.#lastStep
    draft.#damage = damageIn(entries, damagedAt, path)
    const known = entries.filter(({ head }) => upTo === undefined || head.time <= upTo)
    await draft.#life?.goOn(known)
    await draft.catchUp()
    const comments = await formerTypings(path, known, shared.#formerTexts.get(author) ?? "")
    if (comments && upTo !== undefined) draft.#apply(comments)
    else if (comments) {
      const label = "Comments in the source"
      const operations = [bulkEdit(label, comments)]
      await draft.commit(comments, { user: { id: author, name: "" }, label, operations })
      await log.append({ type: "draftText", time: nextStepTime(), isForgotten: true }, undefined, () => {})
    }
    return draft
  }

  /** Takes a copy of the ontology back to an earlier version. */
  async takeBackTo(version: number, copy: Ontology): Promise<void> {
    const from = this.#places.endAt(version)
    const { entries } = await AppendLog.open<LogRecord, Content>(this.#logPath, from)
    const isLater = ({ head }: LogEntry<LogRecord>) =>
      "auditId" in head &&
      head.type !== "saved" &&
      Date.parse(head.time) > version &&
      Date.parse(head.time) <= this.sourceVersion
    const later = entries.filter(isLater).map(({ body }) => body)
    await makeAgain(copy, this.#logPath, later, true)
    const isBack = ({ subject }: AxiomOf<"Comment">) => copy.kindsOf(subject).length > 0
    copy.apply({ added: this.#lostComments.filter(isBack), removed: [] })
  }

  /** Lets a draft know what was published of it, and, while it has no changes of its own, say what the shared ontology says. */
  async catchUp(): Promise<void> {
    await this.#life?.catchUp()
  }

  /** Lets a draft take over what the shared ontology says: see `DraftLife`. */
  async settle(
    work: () => Work<Settling | undefined>,
    note: SettlingNote,
  ): Promise<AppliedChange | undefined> {
    if (!this.#life) throw new Error("Only a draft can take something over.")
    this.#refuseClosed()
    return this.#life.settle(work, note)
  }

  /** Only drafts: when they got the changes of a reverted pull request back. */
  restoredAt(request: string): string | undefined {
    return this.#life?.restored.get(request)
  }

  /** Once, and from then on the log says that nobody has to look at it. */
  #tellOfOldDamage({ count, upTo }: OldDamage): void {
    this.#oldDamage = count
    const record = { type: "checked", time: new Date().toISOString(), upTo } as const
    this.#log.append(record, undefined, () => {}).catch(() => {})
  }

  async #replay(entries: readonly LogEntry<LogRecord>[], damagedAt: readonly number[]): Promise<void> {
    const steps: LogEntry<HistoryStep>[] = []
    /** The last text that was typed since, and how many steps came before it. */
    let typed: (TypedText & { readonly steps: number }) | undefined
    let typedAt = ""
    /** Logs may have other signs for the change sets in force. */
    const signs = new Map<string, string>()
    const now = ({ text, changes }: TextVersion) => ({ text, changes: signs.get(changes) ?? changes })
    const pause = timeSlices()
    for (const { head, body } of entries) {
      if (pause.isDue) await pause.take()
      if (head.type === "saved") {
        typed = undefined
        const { from, to, auditId } = head
        // Unless others have edited while the file was written.
        if (to && auditId === (steps.at(-1)?.head.auditId ?? "")) signs.set(to.changes, this.history.inForce)
        if (from && to) this.#text.remember({ from: now(from), to: now(to), edits: body })
      } else if (head.type === "typed") {
        // Comments of a former text may still stand in no change set.
        const { hasComments, changes, ...text } = head
        const { inForce } = this.history
        if (changes !== undefined) signs.set(changes, inForce)
        const isWhole = hasComments && (!typed || typed.hasComments)
        typed = {
          ...text,
          steps: steps.length,
          ...(changes !== undefined && { changes: inForce }),
          ...(isWhole && { hasComments }),
        }
        typedAt = head.time
        if (head.publishes) this.#formerTexts.set(head.publishes.author, head.publishes.upTo)
      } else if (
        head.type !== "draftText" &&
        head.type !== "checked" &&
        head.type !== "begins" &&
        head.type !== "settles"
      ) {
        this.history.follow(head, body)
        if (head.type === "refused") continue
        steps.push({ head, body })
        this.#places.note(head.time, body)
      }
    }
    this.#lastStep = steps.at(-1)?.head ?? this.#lastStep
    if (typedAt > this.#lastStep.time) this.#lastStep = { ...this.#lastStep, time: typedAt }
    rememberStepTime(this.#lastStep.time)
    this.#earlierSteps = steps.slice(-keptSteps)
    // Steps that the file holds already change nothing, so it does no harm to make too many again.
    const held = heldTo(entries, damagedAt)
    const saved = steps.findLastIndex(({ body }) => body.offset <= held) + 1
    for (const { head } of steps.slice(saved)) this.#toggleUnsaved(head.id)
    const again = async (from: number, to?: number) => {
      const bodies = steps.slice(from, to).map(({ body }) => body)
      if (await makeAgain(this.ontology, this.#logPath, bodies, false, this.#lostComments)) return
      const checked = checkedTo(entries)
      const unread = await firstUnreadable(
        this.#logPath,
        bodies.filter(({ offset }) => offset > checked),
      )
      if (unread !== undefined) this.#damage ??= damageIn(entries, [unread], this.file.path)
    }
    if (typed) {
      await again(saved, typed.steps)
      await this.#text.resume(typed)
    }
    await again(typed ? Math.max(saved, typed.steps) : saved)
  }

  get id(): string {
    return this.file.ontologyId
  }

  /** Another one after every edit, undo and redo; a save leaves it. No two states of an ontology and its drafts share one. */
  get sourceVersion(): number {
    return Date.parse(this.#lastStep.time) || 1
  }

  /** When the ontology was last changed; empty when it never was. */
  get updatedAt(): string {
    return this.#lastStep.time
  }

  /** How many change sets lie between the stored file and the ontology as it stands; 0 when they are equal. */
  get unsavedCount(): number {
    const isSaved = this.ontology.fingerprint === this.#stored && !this.#text.isTyped
    return isSaved ? 0 : Math.max(1, this.#unsaved.size)
  }

  /** Some changes could not be read from the log: this is what remains without them. Only until somebody has looked at it. */
  get damage(): Damage | undefined {
    return this.#damage
  }

  /** Takes what is left of a damaged ontology for good. */
  async acceptDamage(): Promise<void> {
    await this.#log.append({ type: "checked", time: new Date().toISOString() }, undefined, () => {})
    this.#damage = undefined
    await forgetEarlierFile(this.file.path)
  }

  /** Makes the ontology say again what it said before the damage, by a change like any other: what came after stays in the history. */
  async restoreEarlier(user: ChangeSet["user"]): Promise<AppliedChange | undefined> {
    const { earlierFile, from } = this.#damage ?? {}
    if (earlierFile === undefined || from === undefined)
      throw new Refusal("conflict", "There is no version from before the damage.")
    const source = await readFile(earlierFile)
    const stored = { storedBytes: source.length, ...(await readWithComments(source)) }
    const path = this.#logPath
    const { log, entries, damagedAt } = await AppendLog.open<LogRecord, Content>(path)
    const earlier = new OpenOntology(this.file, stored, { path, log }, () => {})
    await earlier.#replay(
      entries.filter(({ body }) => body.offset < from),
      damagedAt.filter(offset => offset < from),
    )
    const label = "Restore the version from before the damage"
    const changes = differenceOf(this.ontology, earlier.ontology)
    const operations = [bulkEdit(label, changes)]
    const change = await this.commit(changes, { user, label, operations, source: "Recovery", forgets: true })
    await this.acceptDamage()
    return change
  }

  /** What people should know about how the ontology is kept. */
  get warnings(): readonly string[] {
    return [
      ...(this.#damage
        ? [
            "A part of this ontology's change history is damaged. What could be read is here; please look it through.",
          ]
        : []),
      ...(this.#oldDamage > 0 ? [`Nothing is lost, but ${oldEntries(this.#oldDamage)} damaged.`] : []),
      ...(this.#saveFault === undefined
        ? []
        : [`Your changes are kept, but the file could not be brought up to date: ${this.#saveFault}`]),
    ]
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
  onApplied(follower: StepFollower): () => void {
    this.#followers.add(follower)
    return () => this.#followers.delete(follower)
  }

  /** The latest steps from before the ontology was opened, and the log that holds them. Given once. */
  takeEarlierSteps(): { readonly log: string; readonly steps: readonly LogEntry<HistoryStep>[] } {
    const steps = this.#earlierSteps
    this.#earlierSteps = []
    return { log: this.#logPath, steps }
  }

  /**
   * Makes one edit and answers when it is on disk, with what differs since; undefined when it changes
   * nothing. The change is visible to everybody at once: work it out and commit it without waiting in between. A very
   * large one takes a while.
   */
  commit(changes: AxiomChanges | PackedChanges, note: ChangeNote): Promise<AppliedChange | undefined> {
    const { label, operations, forgets, isKept, ...origin } = note
    if (!("isPacked" in changes) && !areMany(changes))
      return this.commitAll([{ changes, label, operations, forgets, isKept }], origin)
    return this.commitLarge(async (ontology, format) => {
      const packed = "isPacked" in changes ? changes : await inSlices(packChanges(changes))
      return largeChange("edit", ontology, format, { changes: packed, label, operations, forgets })
    }, origin)
  }

  /**
   * An edit that takes long, so that `make` works it out and makes it on a copy, which then takes the place of the
   * ontology. It is worked out anew when others have edited the same meanwhile.
   */
  async commitLarge(
    make: (ontology: PackedOntology, format: OntologyFormat) => Promise<LargeEdit>,
    origin: ChangeOrigin & { readonly label?: string },
  ): Promise<AppliedChange | undefined> {
    const { change } = await this.#untilMade(async () => {
      this.#refuseClosed()
      const since = this.ontology.changesFromNow()
      const edit = await make(this.ontology.pack(false), this.format)
      if (edit.parts.length === 0) return { change: undefined }
      refuseFormer(this, edit.strangers, origin)
      const set = changeSetOf(edit.parts, { ...origin, renames: origin.renames ?? edit.renames })
      const change = await this.#replace(edit, { type: "change", auditId: randomUUID(), ...set }, since)
      return change && { change }
    })
    return change
  }

  /** Tries a large change until nobody else changes the same meanwhile. */
  async #untilMade<Result>(attempt: () => Promise<Result | undefined>): Promise<Result> {
    for (let tries = 0; tries < mostTries; tries++) {
      const result = await attempt()
      if (result) return result
    }
    throw new Refusal("conflict", "Others are changing the same all the time. Please try again later.")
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
    const { topLevelMark } = this.entities
    const changes: AxiomChanges[] = []
    const apply = (change: AxiomChanges) => {
      const made = this.#apply(change)
      changes.push(made)
      return made
    }
    let edited: MadeEdits
    try {
      edited = makeEdits(this.ontology, edits, this.format, apply)
      refuseFormer(this, edited.strangers, origin)
    } catch (error) {
      this.#takeBack(changes)
      throw error
    }
    if (edited.parts.length === 0) return undefined
    const renames = origin.renames ?? renamesInText(this.ontology, edited)
    const set = changeSetOf(edited.parts, { ...origin, renames })
    const difference = this.#differenceSince(topLevelMark, edited.made)
    const takeBack = () => this.#takeBack(edited.made)
    return this.#store({ type: "change", auditId: randomUUID(), ...set }, edited.made, difference, takeBack)
  }

  /**
   * Undoes or redoes a change set whose content is at hand (see `contentOf`). What cannot be taken back exactly,
   * because later changes build on it, is skipped.
   */
  async step(
    type: "undo" | "redo",
    { set, ...entry }: HistoryEntry,
    content: LoggedContent,
    { user, opId, reason, later = [], partly = false, dryRun = false }: StepRequest,
  ): Promise<StepResult> {
    let { undone } = entry
    let since = later
    return this.#untilMade(async () => {
      this.#refuseClosed()
      const isShort = isRead(content) && since.every(each => isRead(each.content))
      const names = this.#namesFor(type, set)
      const attempt = isShort
        ? this.#attempt({ type, content, undone, later: since.flatMap(changesIn), names })
        : await this.#attemptLarge({ type, undone, content, later: since, names })
      const done = attempt.parts.map(part => set.parts[part]!)
      const skipped = attempt.skipped.map(({ part, reason }) => ({ part: set.parts[part]!, reason }))
      if (dryRun || done.length === 0 || (skipped.length > 0 && !partly)) {
        attempt.drop()
        return { done: dryRun ? done : [], skipped }
      }
      const auditId = randomUUID()
      const by = { id: user.id, name: user.name }
      const { parts } = attempt
      const record = {
        type,
        id: set.id,
        auditId,
        user: by,
        parts,
        ...(opId && { opId }),
        ...(reason && { reason }),
      }
      const change = await attempt.keep(record)
      if (change) return { done, skipped, change }
      const latest = this.history.get(set.id)!
      undone = latest.undone
      since = await this.changesSince(type, latest)
      return undefined
    })
  }

  /** A draft's own steps hold all that names what it has renamed. */
  #namesFor(type: Step["type"], set: ChangeSet): StepNames | undefined {
    if (this.base || set.parts.length > 1) return undefined
    const since = this.history.namesSince(Date.parse(set.time))
    const names = { renames: renamesOf(set), since, isBack: type === "undo" }
    return names.renames.length + names.since.length > 0 ? names : undefined
  }

  #attempt(step: Step): Attempt {
    const { topLevelMark } = this.entities
    const apply = (changes: AxiomChanges) => this.#apply(withStanzas(changes, this.format, this.ontology))
    const { made, ...taken } = takeStep(this.ontology, step, apply, iri => this.names.label(iri))
    const drop = () => this.#takeBack(made)
    const keep = (record: NewStep) =>
      this.#store(record, made, this.#differenceSince(topLevelMark, made), drop)
    return { ...taken, drop, keep }
  }

  async #attemptLarge(large: Omit<LargeStep, "log">): Promise<Attempt> {
    const since = this.ontology.changesFromNow()
    const step = await largeChange("step", this.ontology.pack(false), { ...large, log: this.#logPath })
    return { ...step, drop() {}, keep: record => this.#replace(step, record, since) }
  }

  /** Keeps the refusal of a request, so that the same request gets it again. */
  async refuse(opId: string, refusal: RefusedRequest): Promise<void> {
    const record: HistoryRecord = { type: "refused", opId, refusal, time: new Date().toISOString() }
    await this.#log.append(record, undefined, () => {})
    this.history.follow(record, [])
  }

  /** Waits until everything that the ontology says is on disk. What is done next, without waiting, builds on that. */
  async settled(): Promise<void> {
    while (this.#log.isWriting) await this.#log.settled()
  }

  /** What a change set has changed, by the numbers of the axioms. */
  numbersIn({ content }: HistoryEntry): Promise<readonly NumberedChanges[]> {
    return numberContent(this.ontology.table, this.#logPath, content)
  }

  /** What a change set has changed; in a draft what is left of that. */
  async contentOf({ set, content }: HistoryEntry): Promise<LoggedContent> {
    if (!this.base) return readShort(this.#logPath, content)
    const numbered = this.base.steps.contentOf(set.id)
    const size = numbered.reduce((total, { added, removed }) => total + added.length + removed.length, 0)
    return size > mostAtOnce ? { numbered } : numbered.map(changes => axiomsOf(this.ontology.table, changes))
  }

  /**
   * Brings the stored file up to date; false when it is already. Edits go on meanwhile, and count as unsaved. A text that cannot
   * be changed piece by piece is laid out anew.
   * Nobody has asked for a quiet save, so it changes nothing else.
   */
  save(isQuiet = false): Promise<FileSave> {
    if (!isQuiet) this.#saveCount++
    const save = this.#lastSave.then(() => this.#save())
    this.#lastSave = save.then(
      () => {
        this.#saveFault = undefined
      },
      error => {
        // Whoever has asked for a save is told by its answer.
        if (isQuiet) this.#saveFault = error instanceof Refusal ? error.message : "the disk refuses it."
      },
    )
    return save
  }

  async #save(): Promise<FileSave> {
    if (this.base) throw new Error("A draft has no file of its own.")
    await this.#log.settled()
    this.#refuseClosed()
    if (this.unsavedCount === 0) return false
    if (this.#damage) this.#damage = await keepEarlierFile(this.#damage, this.file.path)
    let { auditId } = this.#lastStep
    let { fingerprint } = this.ontology
    let included = [...this.#unsaved]
    const { saved, edits, isLaidOut } = await this.#text.save(() => {
      auditId = this.#lastStep.auditId
      fingerprint = this.ontology.fingerprint
      included = [...this.#unsaved]
    })
    this.#stored = fingerprint
    for (const id of included) this.#toggleUnsaved(id)
    // Should this not be kept, the next start finds that the file holds these steps already.
    const time = nextStepTime()
    const record = { type: "saved", auditId, time, ...saved } as const
    const position = await this.#log.append(record, Buffer.from(JSON.stringify(edits)), () => {})
    this.#text.remember({ ...saved, edits: position })
    this.#touched(this.id)
    return isLaidOut ? "laid out" : "edited"
  }

  /**
   * For a change that comes with a text: nobody gets a text while only one of both is there, or their next save would take the typed
   * comments away. Whoever needs the turns of a draft and of the shared ontology takes the draft's first.
   */
  withText<Result>(work: () => Promise<Result>): Promise<Result> {
    const done = this.#lastTyping.then(work)
    this.#lastTyping = done.catch(() => {})
    return done
  }

  /** The latest turns on which the text depends: a draft's text is made from the shared one. */
  get #typings(): readonly Promise<unknown>[] {
    return this.base ? [this.#lastTyping, ...this.base.shared.#typings] : [this.#lastTyping]
  }

  #isLatest(typings: readonly Promise<unknown>[]): boolean {
    return this.#typings.every((typing, index) => typing === typings[index])
  }

  /** The text in the format of the stored file, as a save would write it now. */
  async text(): Promise<{ readonly text: EditedText; readonly version: number }> {
    const typings = this.#typings
    await Promise.all(typings)
    if (!this.#isLatest(typings)) return this.text()
    let version = this.sourceVersion
    const begin = () => {
      version = this.sourceVersion
    }
    const text = await (this.base ? draftText(this, this.base, begin) : this.#text.now(begin))
    return this.#isLatest(typings) ? { text, version } : this.text()
  }

  /** The text from which the next save goes on. */
  storedText(): ReturnType<StoredText["read"]> {
    return this.#text.read()
  }

  /**
   * Goes on from a text in the format of the stored file as somebody has typed it. Without a `change` of the axioms the text alone is
   * a new version.
   */
  async keepText(
    { text, since }: TypedSource,
    user: ChangeSet["user"],
    change: AppliedChange | undefined,
  ): Promise<AppliedChange> {
    await this.#changeText(async () => {
      // Both are one step.
      const time = change ? new Date(change.version).toISOString() : this.#newVersion()
      await this.#type(text, since, time, change !== undefined)
    })
    return change ?? this.#tellOfText(user)
  }

  /** No save may run while the text changes. */
  async #changeText(work: () => Promise<void>): Promise<void> {
    const changing = this.#lastSave.then(() => {
      this.#refuseClosed()
      return work()
    })
    this.#lastSave = changing.catch(() => {})
    await changing
    this.#touched(this.id)
  }

  #newVersion(): string {
    const time = nextStepTime()
    this.#lastStep = { ...this.#lastStep, time }
    return time
  }

  async #type(text: Buffer, since: ChangesSince, time: string, isUndoStep: boolean): Promise<void> {
    await this.#text.type(text, since, isUndoStep, typed => {
      const record = { type: "typed", ...typed, time, hasComments: true } as const
      return this.#log.append(record, undefined, () => {})
    })
  }

  #tellOfText({ id, name }: ChangeSet["user"]): AppliedChange {
    const typed: AppliedChange = {
      changeSetId: "",
      auditId: randomUUID(),
      direction: "APPLY",
      user: { id, name },
      label: "Edit source",
      version: this.sourceVersion,
      lists: [],
      iris: [],
      parents: [],
      counts: OntologyHeader.of(this).counts,
    }
    const words = { type: "CHANGE_SET_APPLIED", metadata: { description: "Edited the source text" } }
    for (const follower of this.#followers) follower(typed, words)
    return typed
  }

  /** What has changed since a change set was made, and what it may have built on: see `StepRequest.later`. */
  async changesSince(type: "undo" | "redo", entry: HistoryEntry): Promise<LaterContent[]> {
    const since =
      type === "undo"
        ? this.history.appliedAfter(entry).map(entry => ({ entry, isTakenBack: false }))
        : this.history.changedSince(entry)
    const changes: LaterContent[] = []
    for (const { entry, isTakenBack } of since)
      changes.push({ content: await this.contentOf(entry), undone: entry.undone, isTakenBack })
    return changes
  }

  /** Waits until everything is on disk and refuses further edits. */
  async close(): Promise<void> {
    this.#isClosed = true
    await this.#lastSave
    await this.#log
      .close()
      .catch(error => console.error("A deleted change log could not be begun anew:", error))
  }

  #refuseClosed(): void {
    if (this.#isClosed) throw new Refusal("missing", "This ontology does not exist any more.")
  }

  /** An edit that is undone before the next save is none. */
  #toggleUnsaved(changeSetId: string): void {
    if (!this.#unsaved.delete(changeSetId)) this.#unsaved.add(changeSetId)
  }

  /**
   * Makes the change beside the ontology and then puts that in its place, with all that is known of it: nobody sees a half.
   * Undefined, and without effect, when it does not go with what others have changed `since` it was begun.
   */
  async #replace(
    { ontology, content }: ChangedCopy,
    step: NewStep,
    since: ChangesSince,
  ): Promise<AppliedChange | undefined> {
    const copy = this.ontology.copy()
    const sinceCopy = this.ontology.changesFromNow()
    const made = copy.changesFromNow()
    await inSlices(copy.follow(ontology))
    const large = made.steps
    await OntologyHeader.prepare(copy)
    this.#refuseClosed()
    const meanwhile = { byOthers: since.changed, missing: sinceCopy.changed, large }
    if (!joinOthers(this.ontology, copy, meanwhile)) return undefined
    this.#exchange(copy, large)
    return this.#store(step, content, anything, () => this.#exchange(copy, large), large)
  }

  /** Takes over all that a copy says; it gets in return what was said here. `changes` lead from one to the other. */
  #exchange(copy: Ontology, changes: Int32Array): void {
    this.entities.exchange(EntityIndex.of(copy))
    OntologyHeader.of(this).exchange(OntologyHeader.of({ ontology: copy }))
    this.ontology.exchange(copy, changes)
    this.#tellOthers(headerChanges(this.ontology, changes))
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

  #differenceSince(topLevelMark: number, made: Content): Difference {
    return whatDiffers(this, made, topLevelMark !== this.entities.topLevelMark)
  }

  #wordsFor({ type, id }: HistoryStep, content: Content | Uint8Array): StepWords {
    const changes = content instanceof Uint8Array ? undefined : content
    return wordsForStep(this, directions[type], this.history.get(id)!.set, changes)
  }

  /** Writes down a step whose changes are made already; `takeBack` undoes them when the disk refuses. */
  async #store(
    made: NewStep,
    content: Content | Uint8Array,
    difference: Difference,
    takeBack: () => void,
    changed?: Int32Array,
  ): Promise<AppliedChange> {
    const step: HistoryStep = { ...made, time: nextStepTime() }
    const forgetNumbers = this.#life?.note(step, content, changed)
    const lastStep = this.#lastStep
    const restoreHistory = this.history.follow(step, content)
    this.#toggleUnsaved(step.id)
    this.#lastStep = step
    const { warnings } = this
    const change: AppliedChange = {
      changeSetId: step.id,
      auditId: step.auditId,
      direction: directions[step.type],
      user: step.user,
      label: this.history.get(step.id)?.set.label ?? "",
      version: this.sourceVersion,
      ...difference,
      counts: OntologyHeader.of(this).counts,
      ...(warnings.length > 0 && { warnings }),
    }
    const words = this.#followers.size > 0 && this.#wordsFor(step, content)
    // They go to disk together, and whoever waits for the step is told when that fails.
    this.base?.write(this.#log).catch(() => {})
    const position = await this.#log.append(step, content, () => {
      takeBack()
      forgetNumbers?.()
      this.#toggleUnsaved(step.id)
      this.#lastStep = lastStep
      restoreHistory()
    })
    this.#places.note(step.time, position)
    if (step.type === "change") this.history.locate(step.id, position)
    this.#touched(this.id)
    if (words) for (const follower of this.#followers) follower(change, words)
    return change
  }
}

function oldEntries(count: number): string {
  return count === 1 ? "one old entry of the history is" : `${count} old entries of the history are`
}
