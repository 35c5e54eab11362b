import { randomUUID } from "node:crypto"
import type { AppliedChange } from "../../protocol/changes.ts"
import {
  type ChangeNote,
  type ChangeOrigin,
  type ChangePart,
  type ChangeSet,
  changeSetOf,
  type Edit,
  isReplacing,
} from "../changes/ChangeSet.ts"
import { joinOthers } from "../changes/joinOthers.ts"
import {
  changesIn,
  isRead,
  type LaterContent,
  type LoggedContent,
  readAll,
  readEachShort,
} from "../changes/LoggedContent.ts"
import type { LargeEdit, LargeStep, threadTasks } from "../changes/largeChanges.ts"
import { type MadeEdits, makeEdits } from "../changes/makeEdits.ts"
import type { ChangedCopy } from "../changes/OntologyCopy.ts"
import { onTopOf } from "../changes/onTopOf.ts"
import { renamesOf } from "../changes/renames.ts"
import { renamesInText } from "../changes/renamesInText.ts"
import { clockTime, newStepTime, nextStepTime, type StepTime } from "../changes/stepTime.ts"
import { type Step, type TakenStep, takeStep } from "../changes/takeStep.ts"
import type { StepNames } from "../changes/underLaterNames.ts"
import type { AppendLog, BodyPosition } from "../disk/AppendLog.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { AxiomChanges, Iri } from "../owl/axioms.ts"
import type { ChangesSince } from "../owl/ChangesSince.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import type { ChangedElsewhere, PackedOntology } from "../owl/Ontology.ts"
import { areMany, type PackedChanges, packChanges } from "../owl/PackedChanges.ts"
import type { ReadOntology } from "../owl/readOntology.ts"
import { tasksOf } from "../owl/runInThread.ts"
import type { StoredFile } from "../projects/StoredFile.ts"
import { Refusal } from "../Refusal.ts"
import type { EditedText } from "../texts/EditedText.ts"
import { withStanzas } from "../texts/isImplied.ts"
import { inSlices } from "../timeSlices.ts"
import {
  ChangeHistory,
  type HistoryEntry,
  type HistoryRecord,
  type HistoryStep,
  type LaterStep,
} from "./ChangeHistory.ts"
import type { Damage } from "./damage.ts"
import { refuseFormer } from "./formerEntities.ts"
import type { LogRecord, RefusedRequest } from "./LogRecord.ts"
import { NamedOntology } from "./NamedOntology.ts"
import { ownContent } from "./ownContent.ts"
import { directions } from "./RecentSteps.ts"
import type { SharedOntology } from "./SharedOntology.ts"
import { anything, type Difference, whatDiffers } from "./whatDiffers.ts"
import { type StepWords, wordsForStep } from "./wordsForStep.ts"

/** `words` are for notices. */
export type StepFollower = (change: AppliedChange, words: StepWords) => void

export interface StepRequest {
  readonly user: ChangeSet["user"]
  readonly opId?: string
  readonly reason?: string
  /** What came after the change set, when it is not the next one anyway. */
  readonly later?: readonly LaterContent[]
  /** See `changesSince`. */
  readonly from?: HistoryEntry | undefined
  /** Leaves out the parts that cannot be undone or redone; else nothing is done when there is one. */
  readonly partly?: boolean
  readonly dryRun?: boolean
}

export interface StepResult {
  readonly done: readonly ChangePart[]
  readonly skipped: readonly { readonly part: ChangePart; readonly reason: string }[]
  /** What a dry run would change; missing when that is very much. */
  readonly wouldChange?: readonly AxiomChanges[] | undefined
  /** Missing when nothing was changed. */
  readonly change?: AppliedChange
}

type Content = readonly AxiomChanges[]

/** One of several undos, with what it is about when those before it are done. */
interface PlannedStep {
  readonly record: NewStep
  readonly step: LargeStep
}

/** It gets its time when it is written down. */
type NewStep = HistoryStep extends infer Step
  ? Step extends unknown
    ? Omit<Step, keyof StepTime>
    : never
  : never

const readAtOnce = 500

/** Nobody edits the same thing so often by hand while a large change of it is made. */
const mostTries = 20

const largeChange = tasksOf<typeof threadTasks>(new URL("../changes/largeChanges.ts", import.meta.url))

/** An undo or redo that is worked out, to be made or not. */
interface Attempt extends Omit<TakenStep, "made"> {
  /** Missing when that is very much. */
  readonly made?: Content
  /** Undefined when others have changed the same meanwhile. */
  readonly keep: (step: NewStep) => Promise<AppliedChange | undefined>
  readonly drop: () => void
}

export interface StoredContent extends ReadOntology {
  readonly storedBytes: number
}

/** The change log of an ontology or draft. */
export interface OpenLog {
  readonly path: string
  readonly log: AppendLog<LogRecord, Content>
}

/**
 * An ontology in memory that people edit: what everybody sees (`SharedOntology`), or somebody's private draft of that. Every edit of
 * any kind goes through `commit`, `commitAll` or `step`, and is on disk before it is answered.
 */
export abstract class OpenOntology extends NamedOntology {
  /** That of the shared ontology, also in a draft, which must not change it. */
  readonly file: StoredFile
  /** Of the stored file, which each save keeps. */
  readonly format: OntologyFormat
  readonly storedBytes: number
  readonly history = new ChangeHistory()
  /** Those that could not be loaded. */
  missingImports: readonly Iri[] = []
  protected readonly logPath: string
  protected readonly log: AppendLog<LogRecord, Content>
  readonly #followers = new Set<StepFollower>()
  protected isClosed = false
  protected lastStep: StepTime & { readonly auditId: string } = { auditId: "", time: "" }
  #lastTyping: Promise<unknown> = Promise.resolve()

  protected constructor(
    file: StoredFile,
    { ontology, format, storedBytes }: StoredContent,
    { path, log }: OpenLog,
  ) {
    super(ontology)
    this.file = file
    this.format = format
    this.storedBytes = storedBytes
    this.logPath = path
    this.log = log
    log.onDeleted = () => this.beginLog()
  }

  /** What everybody sees: this one, unless it is a private draft. */
  abstract get shared(): SharedOntology

  /** Else it only reads that of another one, and would begin a new log without what came later. */
  protected get hasOwnLog(): boolean {
    return true
  }

  get isDraft(): boolean {
    return this.shared.ontology !== this.ontology
  }

  /** Some changes could not be read from the log: this is what remains without them. Only until somebody has looked at it. */
  abstract get damage(): Damage | undefined

  get id(): string {
    return this.file.ontologyId
  }

  /** Another one after every edit, undo and redo; a save leaves it. No two states of an ontology and its drafts share one. */
  get sourceVersion(): number {
    return Date.parse(this.lastStep.time) || 1
  }

  /** The time of the last step, as logs and drafts know it; empty when the ontology was never changed. */
  get updatedAt(): string {
    return this.lastStep.time
  }

  /** The same for people. */
  get changedAt(): string {
    return clockTime(this.lastStep)
  }

  /** What people should know about how the ontology is kept. */
  get warnings(): readonly string[] {
    return this.damage ? [`${this.damage.reason} What could be read is here; please look it through.`] : []
  }

  /** Tells of every step that is on disk. */
  onApplied(follower: StepFollower): () => void {
    this.#followers.add(follower)
    return () => this.#followers.delete(follower)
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
      this.refuseClosed()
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
    this.refuseClosed()
    const { topLevelMark } = this.entities
    const changes: AxiomChanges[] = []
    const apply = (change: AxiomChanges) => {
      const made = this.apply(change)
      changes.push(made)
      return made
    }
    let edited: MadeEdits
    try {
      edited = makeEdits(this.ontology, edits, this.format, apply)
      refuseFormer(this, edited.strangers, origin)
    } catch (error) {
      this.takeBack(changes)
      throw error
    }
    if (edited.parts.length === 0) return undefined
    const renames = origin.renames ?? renamesInText(this.ontology, edited)
    const set = changeSetOf(edited.parts, { ...origin, renames })
    const difference = this.differenceSince(topLevelMark, edited.made)
    const takeBack = () => this.takeBack(edited.made)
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
    { user, opId, reason, later = [], from, partly = false, dryRun = false }: StepRequest,
  ): Promise<StepResult> {
    let { undone } = entry
    let since = later
    const replacing = new Set([...set.parts.keys()].filter(part => isReplacing(set.parts[part]!)))
    return this.#untilMade(async () => {
      this.refuseClosed()
      const isShort = isRead(content) && since.every(each => isRead(each.content))
      const names = this.#namesFor(type, this.history.get(set.id)!)
      const step = { type, undone, names, replacing }
      const attempt = isShort
        ? this.#attempt({ ...step, content, later: since.flatMap(changesIn) })
        : await this.#attemptLarge({ ...step, content, later: since })
      const done = attempt.parts.map(part => set.parts[part]!)
      const skipped = attempt.skipped.map(({ part, reason }) => ({ part: set.parts[part]!, reason }))
      if (dryRun || done.length === 0 || (skipped.length > 0 && !partly)) {
        attempt.drop()
        return { done: dryRun ? done : [], skipped, wouldChange: attempt.made }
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
      since = await this.changesSince(type, latest, from)
      return undefined
    })
  }

  /** A draft's own steps hold all that names what it has renamed. */
  #namesFor(type: Step["type"], { set, latest }: HistoryEntry): StepNames | undefined {
    if (this.isDraft) return undefined
    const version = Date.parse(set.time)
    const since = this.history.namesSince(version)
    const renames = renamesOf(set)
    if (renames.length + since.length === 0) return undefined
    const ofGone = this.history.namesOfGone(version, Date.parse(latest?.time ?? set.time))
    const formerNames = new Map(renames.map(([former]) => [former, this.history.nameBefore(former, version)]))
    const isRenamedAgain = (name: Iri) => this.history.isRenamedAgain(name, version)
    const renamedAgain = new Set(renames.map(([, latter]) => latter).filter(isRenamedAgain))
    return { renames, formerNames, renamedAgain, since, ofGone, isBack: type === "undo" }
  }

  /** By what names change sets call things. */
  get #namesAt(): (set: ChangeSet) => Pick<LaterContent, "names"> {
    const renamings = this.isDraft ? [] : this.history.renamings
    return ({ time }) => (renamings.length > 0 ? { names: { time: Date.parse(time), renamings } } : {})
  }

  #take(step: Step): TakenStep {
    const apply = (changes: AxiomChanges) => this.apply(withStanzas(changes, this.format, this.ontology))
    return takeStep(this.ontology, step, apply, iri => this.names.label(iri))
  }

  #attempt(step: Step): Attempt {
    const { topLevelMark } = this.entities
    const { made, ...taken } = this.#take(step)
    const drop = () => this.takeBack(made)
    const keep = (record: NewStep) =>
      this.#store(record, made, this.differenceSince(topLevelMark, made), drop)
    return { ...taken, made, drop, keep }
  }

  async #attemptLarge(large: LargeStep): Promise<Attempt> {
    const since = this.ontology.changesFromNow()
    const { ontology, steps } = await largeChange("steps", this.ontology.pack(false), this.logPath, [large])
    const { content, ...taken } = steps[0]!
    return { ...taken, drop() {}, keep: record => this.#replace({ ontology, content }, record, since) }
  }

  /**
   * Undoes several change sets, each of which stands on the next one: all of them or none. Gives the changes, or why the last one that
   * was tried cannot be undone.
   */
  async undoAll(
    ids: readonly string[],
    { user, opId }: Pick<StepRequest, "user" | "opId">,
  ): Promise<readonly AppliedChange[] | string> {
    return this.#untilMade(async () => {
      const lowest = this.history.get(ids.at(-1)!)!
      const logged = await this.#contentsFrom(lowest)
      this.refuseClosed()
      const contents = new Map(logged.map(({ entry, content }) => [entry.set.id, content]))
      for (const id of ids) contents.set(id, (await ownContent(this, this.history.get(id)!)).content)
      const isLogged = ({ entry }: LaterStep) => contents.has(entry.set.id)
      if (![...this.history.since("undo", lowest)].every(isLogged)) return undefined
      const by = { id: user.id, name: user.name }
      const planned = this.#plan(ids, contents, { user: by, ...(opId && { opId }) })
      const isShort = planned.every(
        ({ step }) => isRead(step.content) && step.later.every(each => isRead(each.content)),
      )
      return isShort ? this.#makeAll(planned) : this.#makeAllLarge(planned)
    })
  }

  /** For this the history goes through all of them, and back. */
  #plan(
    ids: readonly string[],
    contents: ReadonlyMap<string, LoggedContent>,
    { opId, user }: Pick<HistoryStep, "user"> & { readonly opId?: string },
  ): readonly PlannedStep[] {
    const planned: PlannedStep[] = []
    const back: (() => void)[] = []
    for (const id of ids) {
      const entry = this.history.get(id)!
      const { set, undone } = entry
      const parts = [...set.parts.keys()].filter(part => !undone.has(part)).reverse()
      // Somebody has just undone it.
      if (parts.length === 0) continue
      const namesAt = this.#namesAt
      const later = Array.from(this.history.since("undo", entry), each => ({
        content: contents.get(each.entry.set.id)!,
        undone: each.entry.undone,
        isTakenBack: each.isTakenBack,
        ...namesAt(each.entry.set),
      }))
      const names = this.#namesFor("undo", entry)
      const isLast = id === ids.at(-1)
      const record = {
        type: "undo",
        id,
        auditId: randomUUID(),
        user,
        parts,
        ...(isLast && opId && { opId }),
      } as const
      planned.push({ record, step: { type: "undo", undone, content: contents.get(id)!, later, names } })
      back.push(this.history.follow({ ...record, time: nextStepTime() }, []))
    }
    for (const restore of back.reverse()) restore()
    return planned.map(({ record, step }, place) => {
      const more = planned.length - 1 - place
      return { step, record: more > 0 ? { ...record, more } : record }
    })
  }

  async #makeAll(planned: readonly PlannedStep[]): Promise<readonly AppliedChange[] | string> {
    const { topLevelMark } = this.entities
    const attempts: TakenStep[] = []
    for (const { step } of planned) {
      const content = step.content as Content
      const attempt = this.#take({ ...step, content, later: step.later.flatMap(changesIn) })
      attempts.push(attempt)
      if (!attempt.skipped[0]) continue
      for (const { made } of attempts.toReversed()) this.takeBack(made)
      return attempt.skipped[0].reason
    }
    // In one turn, so that they stand together in the log.
    return Promise.all(
      attempts.map(({ made }, index) =>
        this.#store(planned[index]!.record, made, this.differenceSince(topLevelMark, made), () =>
          this.takeBack(made),
        ),
      ),
    )
  }

  async #makeAllLarge(
    planned: readonly PlannedStep[],
  ): Promise<readonly AppliedChange[] | string | undefined> {
    const since = this.ontology.changesFromNow()
    const large = planned.map(({ step }) => step)
    const { ontology, steps } = await largeChange("steps", this.ontology.pack(false), this.logPath, large)
    const refused = steps.at(-1)!.skipped[0]
    if (refused) return refused.reason
    return this.#replaceAll(
      ontology,
      steps.map(({ content }, index) => ({ step: planned[index]!.record, content })),
      since,
    )
  }

  /** What a change set has changed, and each one in force that came after it. */
  async #contentsFrom(
    entry: HistoryEntry,
  ): Promise<readonly { readonly entry: HistoryEntry; readonly content: LoggedContent }[]> {
    const entries = [entry, ...Array.from(this.history.since("undo", entry), later => later.entry)]
    const contents = await this.contentsOf(entries)
    return entries.map((entry, index) => ({ entry, content: contents[index]! }))
  }

  /** The change sets that have to be undone ahead of one because they build on it, the next one first. */
  async builtOn(entry: HistoryEntry): Promise<readonly HistoryEntry[]> {
    const logged = await this.#contentsFrom(entry)
    if (logged.length === 1) return []
    const namesAt = this.#namesAt
    const contents = logged.map(({ entry: { set, undone }, content }) => ({
      content,
      undone,
      isTakenBack: false,
      ...namesAt(set),
    }))
    const names = this.#namesFor("undo", entry)
    const found = contents.every(({ content }) => isRead(content))
      ? onTopOf(this.ontology.copy(), contents, names)
      : await largeChange("onTop", this.ontology.pack(false), this.logPath, contents, names)
    return logged
      .slice(1)
      .flatMap(({ entry }, place) => (found.has(place) ? [entry] : []))
      .reverse()
  }

  /** Keeps the refusal of a request, so that the same request gets it again. */
  async refuse(opId: string, refusal: RefusedRequest): Promise<void> {
    const record: HistoryRecord = { type: "refused", opId, refusal, time: new Date().toISOString() }
    await this.log.append(record, undefined, () => {})
    this.history.follow(record, [])
  }

  /** What a change set has changed; in a draft what is left of that. */
  async contentOf(entry: HistoryEntry): Promise<LoggedContent> {
    const [content] = await this.contentsOf([entry])
    return content!
  }

  /** The same, however much that is. */
  async readWhole(entry: HistoryEntry): Promise<readonly AxiomChanges[]> {
    return readAll(this.logPath, await this.contentOf(entry), this.ontology.table)
  }

  protected contentsOf(entries: readonly HistoryEntry[]): Promise<readonly LoggedContent[]> {
    return readEachShort(
      this.logPath,
      entries.map(({ content }) => content),
    )
  }

  /**
   * What has changed since a change set was made, and what it may have built on: see `StepRequest.later`. With `from` what has changed
   * since that one.
   */
  async changesSince(type: "undo" | "redo", entry: HistoryEntry, from = entry): Promise<LaterContent[]> {
    const changes: LaterContent[] = []
    const namesAt = this.#namesAt
    let next: LaterStep[] = []
    const read = async () => {
      const contents = await this.contentsOf(next.map(({ entry }) => entry))
      for (const [index, { entry, isTakenBack }] of next.entries())
        changes.push({ content: contents[index]!, undone: entry.undone, isTakenBack, ...namesAt(entry.set) })
      next = []
    }
    for (const later of this.history.allSince(type, from))
      if (later.entry.set.id !== entry.set.id && next.push(later) === readAtOnce) await read()
    await read()
    return changes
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
    return [this.#lastTyping, this.shared.#lastTyping]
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
    const text = await this.write(begin)
    return this.#isLatest(typings) ? { text, version } : this.text()
  }

  /** The text as the next save would write it. `begin` is called at the moment whose state that is. */
  protected abstract write(begin: () => void): Promise<EditedText>

  /** Waits until everything that the ontology says is on disk. What is done next, without waiting, builds on that. */
  async settled(): Promise<void> {
    while (this.log.isWriting) await this.log.settled()
  }

  /** When somebody has deleted the log, nobody may ask for what it held, and what only that has known is saved. */
  async renewLog(): Promise<void> {
    if (this.isDraft) await this.shared.renewLog()
    // What is closed may be on its way out, with its whole folder.
    if (!this.isClosed && this.hasOwnLog) await this.log.renew()
  }

  /** A draft hears of what was done to the shared ontology. */
  async catchUp(): Promise<void> {}

  /** Waits until everything is on disk and refuses further edits. */
  async close(): Promise<void> {
    this.isClosed = true
    if (!this.hasOwnLog) return
    await this.log
      .close()
      .catch(error => console.error("A deleted change log could not be begun anew:", error))
  }

  protected refuseClosed(): void {
    if (this.isClosed) throw new Refusal("missing", "This ontology does not exist any more.")
  }

  /**
   * Makes the change beside the ontology and then puts that in its place, with all that is known of it: nobody sees a half.
   * Undefined, and without effect, when it does not go with what others have changed `since` it was begun.
   */
  async #replaceAll(
    ontology: ChangedElsewhere,
    steps: readonly { readonly step: NewStep; readonly content: Uint8Array }[],
    since: ChangesSince,
  ): Promise<readonly AppliedChange[] | undefined> {
    const copy = this.ontology.copy()
    const sinceCopy = this.ontology.changesFromNow()
    const made = copy.changesFromNow()
    await inSlices(copy.follow(ontology))
    const large = made.steps
    await OntologyHeader.prepare(copy)
    this.refuseClosed()
    const meanwhile = { byOthers: since.changed, missing: sinceCopy.changed, large }
    if (!joinOthers(this.ontology, copy, meanwhile)) return undefined
    this.exchange(copy, large)
    return Promise.all(
      steps.map(({ step, content }, index) => {
        const takeBack = index === 0 ? () => this.exchange(copy, large) : () => {}
        return this.#store(step, content, anything, takeBack, large)
      }),
    )
  }

  async #replace(
    { ontology, content }: ChangedCopy,
    step: NewStep,
    since: ChangesSince,
  ): Promise<AppliedChange | undefined> {
    return (await this.#replaceAll(ontology, [{ step, content }], since))?.[0]
  }

  protected differenceSince(topLevelMark: number, made: Content): Difference {
    return whatDiffers(this, made, topLevelMark !== this.entities.topLevelMark)
  }

  #wordsFor(step: HistoryStep, content: Content | Uint8Array): StepWords {
    const { type, id } = step
    const changes = content instanceof Uint8Array ? undefined : content
    const words = wordsForStep(this, directions[type], this.history.get(id)!.set, changes)
    return { ...words, timestamp: Date.parse(clockTime(step)) }
  }

  /** What a change that was just made is told by. */
  protected recordOf(
    step: Pick<HistoryStep, "id" | "auditId" | "user"> & { readonly type?: HistoryStep["type"] },
    label: string,
    difference: Difference,
  ): AppliedChange {
    const { type = "change", id, auditId, user } = step
    const { warnings } = this
    return {
      changeSetId: id,
      auditId,
      direction: directions[type],
      user,
      label,
      version: this.sourceVersion,
      ...difference,
      counts: OntologyHeader.of(this).counts,
      ...(warnings.length > 0 && { warnings }),
    }
  }

  /** Tells of a change that is no step of the history. */
  protected tell(change: AppliedChange, description: string): void {
    const words = { type: "CHANGE_SET_APPLIED", metadata: { description }, timestamp: Date.now() }
    for (const follower of this.#followers) follower(change, words)
  }

  /** Somebody has deleted the log: gives the first lines of a new one, so that nothing is lost that only the old one has known. */
  protected abstract beginLog(): Promise<[LogRecord, Content?][]>

  /** Takes note of a step that goes to disk next, and gives the way back. After very many changes its content is only a text. */
  protected abstract note(step: HistoryStep, content: Content | Uint8Array, changed?: Int32Array): () => void

  /** Called when a step is on disk. */
  protected abstract kept(step: HistoryStep, position: BodyPosition): void

  /** Writes down a step whose changes are made already; `takeBack` undoes them when the disk refuses. */
  async #store(
    made: NewStep,
    content: Content | Uint8Array,
    difference: Difference,
    takeBack: () => void,
    changed?: Int32Array,
  ): Promise<AppliedChange> {
    const step: HistoryStep = { ...made, ...newStepTime() }
    const forget = this.note(step, content, changed)
    const lastStep = this.lastStep
    const restoreHistory = this.history.follow(step, content)
    this.lastStep = step
    const change = this.recordOf(step, this.history.get(step.id)?.set.label ?? "", difference)
    const words = this.#followers.size > 0 && this.#wordsFor(step, content)
    const position = await this.log.append(step, content, () => {
      takeBack()
      forget()
      this.lastStep = lastStep
      restoreHistory()
    })
    if (step.type === "change") this.history.locate(step.id, position)
    this.kept(step, position)
    if (words) for (const follower of this.#followers) follower(change, words)
    return change
  }
}
