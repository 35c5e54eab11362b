import { randomUUID } from "node:crypto"
import type { AppliedChange } from "../../protocol/changes.ts"
import { bulkEdit, type ChangeSet } from "../changes/ChangeSet.ts"
import { makeAgain } from "../changes/makeAgain.ts"
import { numberContent } from "../changes/numberContents.ts"
import type { NumberedChanges } from "../changes/numberedChanges.ts"
import { newStepTime, nextStepTime, rememberStepTime, type StepTime } from "../changes/stepTime.ts"
import {
  AppendLog,
  type BodyPosition,
  findBodies,
  type LogEntry,
  logIn,
  readBody,
} from "../disk/AppendLog.ts"
import type { PackedLines } from "../disk/LogFile.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { AxiomChanges, AxiomOf } from "../owl/axioms.ts"
import type { ChangesSince } from "../owl/ChangesSince.ts"
import { differenceOf } from "../owl/differenceOf.ts"
import type { Ontology } from "../owl/Ontology.ts"
import type { StoredFile } from "../projects/StoredFile.ts"
import { Refusal } from "../Refusal.ts"
import type { EditedText } from "../texts/EditedText.ts"
import { timeSlices } from "../timeSlices.ts"
import { type HistoryEntry, type HistoryStep, isStep } from "./ChangeHistory.ts"
import {
  checkedTo,
  type Damage,
  damageIn,
  damageReasons,
  firstUnreadable,
  forgetEarlierFile,
  heldTo,
  isCutShort,
  isNewToLog,
  keepEarlierFile,
  makesText,
  type OldDamage,
  oldDamage,
  tellsOfText,
} from "./damage.ts"
import { EarlierSteps, type KnownSteps } from "./EarlierSteps.ts"
import type { LogRecord } from "./LogRecord.ts"
import { type OpenLog, OpenOntology, type StoredContent } from "./OpenOntology.ts"
import { packOlder } from "./packOlder.ts"
import { keptSteps } from "./RecentSteps.ts"
import { type ReadFile, readStored } from "./readStored.ts"
import { StepPlaces } from "./StepPlaces.ts"
import { StoredText, type TextSigns, type TextVersion, type TypedText } from "./StoredText.ts"

/** Nothing was unsaved, the edits were made in the text of the file, or it got another layout. */
export type FileSave = false | "edited" | "laid out"

/** A text as somebody has typed it into another one. */
export interface TypedSource {
  readonly text: Buffer
  /** Knows what others have changed after the ontology said the same. */
  readonly since: ChangesSince
}

type Content = readonly AxiomChanges[]

/** The ontology that everybody sees: its stored file, what was typed into that, and the edits since. */
export class SharedOntology extends OpenOntology {
  readonly #touched: (ontologyId: string) => void
  #damage: Damage | undefined
  /** How many lines of the log were found to be damaged at the start, without any harm. */
  #oldDamage = 0
  #isLogDeleted = false
  /** Why the last save failed that nobody had asked for. */
  #saveFault: string | undefined
  readonly #places = new StepPlaces()
  /** The latest ones from before the ontology was opened. */
  #earlierSteps: readonly LogEntry<HistoryStep>[] = []
  /** The stored file holds everything up to this version. */
  #storedVersion = 0
  /** The `fingerprint` of what the stored file holds, and the change sets that made the difference. */
  #stored: string
  readonly #unsaved = new Set<string>()
  readonly #text: StoredText
  /** Whether some names may be used in the text without a declaration. */
  mayLackDeclarations: boolean
  /** Up to when it got typed texts of private drafts, while these had any. */
  readonly #formerTexts = new Map<string, string>()
  /** They went with what is gone by a log from when only texts had comments. */
  readonly #lostComments: AxiomOf<"Comment">[] = []
  #lastSave: Promise<unknown> = Promise.resolve()
  #saveCount = 0

  private constructor(
    file: StoredFile,
    stored: StoredContent,
    opened: OpenLog,
    touched: (ontologyId: string) => void,
  ) {
    super(file, stored, opened)
    const { ontology, format } = stored
    const { path, log } = opened
    this.#touched = touched
    this.#stored = ontology.fingerprint
    this.mayLackDeclarations = stored.lacksDeclarations !== false
    this.#text = new StoredText(file.path, format, ontology, {
      inForce: () => this.history.inForce,
      isInForce: id => this.history.get(id)?.undone.size === 0,
      isWriting: () => log.isWriting && !this.#isLogDeleted,
      settled: () => log.settled(),
      readEdits: position => readBody(path, position),
      expect: async (from, to) => {
        if (!this.#isLogDeleted) await this.#expect(from, to)
      },
    })
  }

  /** From then on the log knows both texts of the file, and tells when the end of one is missing. */
  async #expect(from: string, { sign: to, beginnings }: TextSigns): Promise<void> {
    const time = new Date().toISOString()
    await this.log.append({ type: "saves", from, to, beginnings, time }, undefined, () => {})
  }

  get shared(): this {
    return this
  }

  protected async beginLog(): Promise<[LogRecord, Content?][]> {
    this.#isLogDeleted = true
    await this.#text.saveForGood().finally(() => {
      this.#isLogDeleted = false
    })
    this.history.forgetLogged()
    this.#places.clear()
    return []
  }

  /**
   * Takes what the stored file holds and brings back the edits since, with the whole history. `touched` is told of
   * every edit and save.
   */
  static async restore(
    file: StoredFile,
    stored: ReadFile,
    touched: (ontologyId: string) => void = () => {},
  ): Promise<SharedOntology> {
    const path = logIn(file.folder)
    const { log, entries, damagedAt, packed } = await AppendLog.open<LogRecord, Content, KnownSteps>(path)
    const open = new SharedOntology(file, stored, { path, log }, touched)
    const old = oldDamage(entries, damagedAt, file.path)
    if (old) open.#tellOfOldDamage(old)
    const left = old ? damagedAt.filter(offset => offset > old.upTo) : damagedAt
    open.#damage = damageIn(entries, left, file.path)
    if (packed) open.#goOnFrom(packed)
    const isCut = await open.#replay(entries, damagedAt, stored)
    if (isCut) open.#tellOfCut(stored.sign)
    // On a full disk, people can still read.
    else if (!packed && isNewToLog(entries, stored.sign))
      await open.#expect(stored.sign, stored).catch(() => {})
    if (!open.#damage) await open.#text.removeUnknown()
    await OntologyHeader.prepare(open.ontology)
    if (open.unsavedCount === 0) open.#storedVersion = open.sourceVersion
    open.#lastSave = open.#packLog()
    return open
  }

  /** Takes a copy of the ontology back to an earlier version. */
  async takeBackTo(version: number, copy: Ontology): Promise<void> {
    const isLater = (head: LogRecord) =>
      "auditId" in head &&
      head.type !== "saved" &&
      Date.parse(head.time) > version &&
      Date.parse(head.time) <= this.sourceVersion
    const later = await findBodies(this.logPath, this.#places.endAt(version), isLater)
    await makeAgain(copy, this.logPath, later, true)
    const isBack = ({ subject }: AxiomOf<"Comment">) => copy.kindsOf(subject).length > 0
    copy.apply({ added: this.#lostComments.filter(isBack), removed: [] })
  }

  /** Once, and from then on the log says that nobody has to look at it. */
  #tellOfOldDamage({ count, upTo }: OldDamage): void {
    this.#oldDamage = count
    const record = { type: "checked", time: new Date().toISOString(), upTo } as const
    this.log.append(record, undefined, () => {}).catch(() => {})
  }

  #goOnFrom({ beginning, known }: PackedLines<KnownSteps>): void {
    this.history.begin(new EarlierSteps(this.logPath, beginning), known.history)
    this.#places.begin(beginning)
    for (const [author, upTo] of known.formerTexts) this.#formerTexts.set(author, upTo)
  }

  /** Packs what stands in the log before the latest steps. Edits go on meanwhile, and saves while there is more. */
  async #packLog(): Promise<void> {
    const before = this.#places.packable(this.log.from, this.#storedVersion)
    if (before === undefined || this.#damage || this.isClosed) return
    try {
      const pack = (upTo: number) => packOlder(this.logPath, before, upTo)
      const { beginning, known } = await this.log.replace<KnownSteps>(pack)
      this.history.letGo(new EarlierSteps(this.logPath, beginning), known.history)
      this.#lastSave = this.#lastSave.then(() => this.#packLog())
    } catch (error) {
      // The log is as it was, and the next save tries again.
      console.error("A long change log could not be packed:", error)
    }
  }

  /** Goes on from a stored file; tells whether that has lost its end, of which the log does not know yet. */
  async #replay(
    entries: readonly LogEntry<LogRecord>[],
    damagedAt: readonly number[],
    stored: ReadFile,
  ): Promise<boolean> {
    const steps: LogEntry<HistoryStep>[] = []
    /** The last text that was typed since, and how many steps came before it. */
    let typed: (TypedText & { readonly steps: number; readonly by: readonly string[] }) | undefined
    let typedAt: StepTime = { time: "" }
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
        const step = steps.findLast(({ head: { time } }) => time === head.time)
        typed = {
          ...text,
          steps: steps.length,
          by: [...(typed?.by ?? []), ...(step ? [step.head.id] : [])],
          ...(changes !== undefined && { changes: inForce }),
          ...(isWhole && { hasComments }),
        }
        typedAt = { time: head.time, clock: head.clock }
        if (head.publishes) this.#formerTexts.set(head.publishes.author, head.publishes.upTo)
      } else if (head.type === "refused") this.history.follow(head, body)
      else if (isStep(head)) {
        this.history.follow(head, body)
        steps.push({ head, body })
        this.#places.note(head.time, body)
      }
    }
    this.lastStep = steps.at(-1)?.head ?? this.lastStep
    if (typedAt.time > this.lastStep.time) this.lastStep = { auditId: this.lastStep.auditId, ...typedAt }
    rememberStepTime(this.lastStep.time)
    this.#earlierSteps = steps.slice(-keptSteps)
    // Steps that the file holds already change nothing, so it does no harm to make too many again.
    const { held, isCut = false } = await this.#heldByFile(entries, damagedAt, stored)
    const saved = steps.findLastIndex(({ body }) => body.offset <= held) + 1
    for (const { head } of steps.slice(saved)) this.#toggleUnsaved(head.id)
    const again = async (from: number, to?: number) => {
      const bodies = steps.slice(from, to).map(({ body }) => body)
      if (await makeAgain(this.ontology, this.logPath, bodies, false, this.#lostComments)) return
      const checked = checkedTo(entries)
      const unread = await firstUnreadable(
        this.logPath,
        bodies.filter(({ offset }) => offset > checked),
      )
      if (unread !== undefined) this.#damage ??= damageIn(entries, [unread], this.file.path)
    }
    if (typed) {
      this.mayLackDeclarations = true
      await again(saved, typed.steps)
      await this.#text.resume(typed, typed.by)
    }
    await again(typed ? Math.max(saved, typed.steps) : saved)
    return isCut
  }

  /** Up to where in the log the stored file holds everything. When that is unknown, all of it has to be made again. */
  async #heldByFile(
    entries: readonly LogEntry<LogRecord>[],
    damagedAt: readonly number[],
    stored: ReadFile,
  ): Promise<{ readonly held: number; readonly isCut?: boolean }> {
    const made = entries.findLastIndex(({ head }) => makesText(head, stored.sign))
    if (made >= 0) return { held: heldTo(entries.slice(0, made + 1), damagedAt) }
    const { from } = this.log
    const isAbout = (head: LogRecord) => tellsOfText(head, stored.sign)
    // A copied folder may have a file from before the packed steps.
    const packed = from > 0 ? await findBodies(this.logPath, 0, isAbout) : []
    const found = entries.findIndex(({ head }) => isAbout(head))
    const isOlder = packed.some(({ offset }) => offset < from) || entries[found]?.head.type === "cut"
    const isCut = !isOlder && found < 0 && (await isCutShort(entries, stored))
    // It was there before the first save that tells of it. Later ones may have found it put back.
    if (!isOlder && !isCut)
      return { held: heldTo(entries.slice(0, found < 0 ? undefined : found), damagedAt) }
    const steps = from > 0 ? await findBodies(this.logPath, 0, isStep) : []
    const before = steps.filter(({ offset }) => offset < from)
    await makeAgain(this.ontology, this.logPath, before, false, this.#lostComments)
    return { held: -1, isCut }
  }

  /** The log keeps it, as the next save makes a whole file of what is left. */
  #tellOfCut(text: string): void {
    const time = new Date().toISOString()
    const record = { type: "cut", text, time } as const
    this.log.append(record, undefined, () => {}).catch(() => {})
    this.#damage ??= { reason: damageReasons.file, from: Number.POSITIVE_INFINITY, foundAt: time }
  }

  /** How many change sets lie between the stored file and the ontology as it stands; 0 when they are equal. */
  get unsavedCount(): number {
    const isSaved = this.ontology.fingerprint === this.#stored && !this.#text.isTyped
    return isSaved ? 0 : Math.max(1, this.#unsaved.size)
  }

  get damage(): Damage | undefined {
    return this.#damage
  }

  /** Takes what is left of a damaged ontology for good. */
  async acceptDamage(): Promise<void> {
    await this.log.append({ type: "checked", time: new Date().toISOString() }, undefined, () => {})
    this.#damage = undefined
    await forgetEarlierFile(this.file.path)
  }

  /** Makes the ontology say again what it said before the damage, by a change like any other: what came after stays in the history. */
  async restoreEarlier(user: ChangeSet["user"]): Promise<AppliedChange | undefined> {
    const { earlierFile, from } = this.#damage ?? {}
    if (earlierFile === undefined || from === undefined)
      throw new Refusal("conflict", "There is no version from before the damage.")
    const stored = await readStored(earlierFile, this.file.folder)
    const path = this.logPath
    const { log, entries, damagedAt } = await AppendLog.open<LogRecord, Content>(path)
    const earlier = new SharedOntology(this.file, stored, { path, log }, () => {})
    await earlier.#replay(
      entries.filter(({ body }) => body.offset < from),
      damagedAt.filter(offset => offset < from),
      stored,
    )
    const label = "Restore the version from before the damage"
    const changes = differenceOf(this.ontology, earlier.ontology)
    const operations = [bulkEdit(label, changes)]
    const change = await this.commit(changes, { user, label, operations, source: "Recovery", forgets: true })
    await this.acceptDamage()
    return change
  }

  override get warnings(): readonly string[] {
    const damaged = this.#oldDamage + this.history.damagedCount
    return [
      ...super.warnings,
      ...(damaged > 0 ? [`Nothing is lost, but ${oldEntries(damaged)} damaged.`] : []),
      ...(this.#saveFault === undefined
        ? []
        : [`Your changes are kept, but the file could not be brought up to date: ${this.#saveFault}`]),
    ]
  }

  /** How often somebody has saved, whether there was anything to save or not. */
  get saveCount(): number {
    return this.#saveCount
  }

  /** Up to when somebody's draft has brought the texts to everybody that were typed there. */
  formerTextsUpTo(author: string): string {
    return this.#formerTexts.get(author) ?? ""
  }

  /** The latest steps from before the ontology was opened, and the log that holds them. Given once. */
  takeEarlierSteps() {
    const steps = this.#earlierSteps
    this.#earlierSteps = []
    const isAll = steps.length < keptSteps && this.log.from === 0
    return { log: this.logPath, steps, isAll }
  }

  /** What a change set has changed, by the numbers of the axioms. */
  numbersIn({ content }: HistoryEntry): Promise<readonly NumberedChanges[]> {
    return numberContent(this.ontology.table, this.logPath, content)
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
        return this.#packLog()
      },
      error => {
        // Whoever has asked for a save is told by its answer.
        if (isQuiet) this.#saveFault = error instanceof Refusal ? error.message : "the disk refuses it."
      },
    )
    return save
  }

  async #save(): Promise<FileSave> {
    await this.log.settled()
    this.refuseClosed()
    if (this.unsavedCount === 0) return false
    if (this.#damage) this.#damage = await keepEarlierFile(this.#damage, this.file.path)
    let { auditId } = this.lastStep
    let { sourceVersion } = this
    let { fingerprint } = this.ontology
    let included = [...this.#unsaved]
    const { saved, edits, isLaidOut } = await this.#text.save(() => {
      auditId = this.lastStep.auditId
      sourceVersion = this.sourceVersion
      fingerprint = this.ontology.fingerprint
      included = [...this.#unsaved]
    })
    this.#stored = fingerprint
    for (const id of included) this.#toggleUnsaved(id)
    // Should this not be kept, the next start finds that the file holds these steps already.
    const time = nextStepTime()
    const record = { type: "saved", auditId, time, ...saved } as const
    const position = await this.log.append(record, Buffer.from(JSON.stringify(edits)), () => {})
    this.#text.remember({ ...saved, edits: position })
    this.#storedVersion = sourceVersion
    this.#touched(this.id)
    return isLaidOut ? "laid out" : "edited"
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
    const keeping = this.#lastSave.then(async () => {
      this.refuseClosed()
      // Both are one step.
      const made = change ? { time: new Date(change.version).toISOString() } : newStepTime()
      await this.#text.type(text, since, change?.changeSetId, typed => {
        const record = { type: "typed", ...typed, ...made, hasComments: true } as const
        return this.log.append(record, undefined, () => {})
      })
      this.mayLackDeclarations = true
      if (made.time > this.lastStep.time) this.lastStep = { auditId: this.lastStep.auditId, ...made }
    })
    // No save may run while the text changes.
    this.#lastSave = keeping.catch(() => {})
    await keeping.catch(error => {
      // The edit is on the disk, which has no room for its layout.
      if (!change) throw error
      console.error("A typed text could not be kept:", error)
    })
    this.#touched(this.id)
    if (change) return change
    const step = { id: "", auditId: randomUUID(), user: { id: user.id, name: user.name } }
    const typed = this.recordOf(step, "Edit source", { lists: [], iris: [], parents: [] })
    this.tell(typed, "Edited the source text")
    return typed
  }

  protected write(begin: () => void): Promise<EditedText> {
    return this.#text.now(begin)
  }

  protected note({ id }: HistoryStep): () => void {
    this.#toggleUnsaved(id)
    return () => this.#toggleUnsaved(id)
  }

  protected kept({ time }: HistoryStep, position: BodyPosition): void {
    this.#places.note(time, position)
    this.#touched(this.id)
  }

  override async close(): Promise<void> {
    this.isClosed = true
    await this.#lastSave
    await super.close()
  }

  /** An edit that is undone before the next save is none. */
  #toggleUnsaved(changeSetId: string): void {
    if (!this.#unsaved.delete(changeSetId)) this.#unsaved.add(changeSetId)
  }
}

function oldEntries(count: number): string {
  return count === 1 ? "one old entry of the history is" : `${count} old entries of the history are`
}
