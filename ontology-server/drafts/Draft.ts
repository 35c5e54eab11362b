import { randomUUID } from "node:crypto"
import type { AppliedChange } from "../../protocol/changes.ts"
import { bulkEdit, changeSetOf, type RecordedOperation } from "../changes/ChangeSet.ts"
import type { LoggedContent } from "../changes/LoggedContent.ts"
import { makeChanges, opposite } from "../changes/makeChanges.ts"
import { numberContents } from "../changes/numberContents.ts"
import { axiomsOf, changesTo, type NumberedChanges, numbered, statesIn } from "../changes/numberedChanges.ts"
import { clockTime, newStepTime, nextStepTime, rememberStepTime } from "../changes/stepTime.ts"
import { AppendLog, type LogEntry, logIn } from "../disk/AppendLog.ts"
import { changesOf, OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { AxiomChanges } from "../owl/axioms.ts"
import { withoutLostComments } from "../owl/comments.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { mostAtOnce } from "../owl/PackedChanges.ts"
import { type HistoryEntry, type HistoryStep, isStep } from "../store/ChangeHistory.ts"
import { type Damage, damageIn } from "../store/damage.ts"
import type { LogRecord, SettledRecord } from "../store/LogRecord.ts"
import { type OpenLog, OpenOntology } from "../store/OpenOntology.ts"
import type { SharedOntology } from "../store/SharedOntology.ts"
import { anything, type Difference } from "../store/whatDiffers.ts"
import type { EditedText } from "../texts/EditedText.ts"
import { inSlices, timeSlices } from "../timeSlices.ts"
import { DraftBase, publishedBy, type Settling } from "./DraftBase.ts"
import type { DraftPlace } from "./Drafts.ts"
import { draftText } from "./draftText.ts"
import { formerTypings } from "./formerTypings.ts"
import { formerlyDeclined, learning, operationsBeyond, renamesBeyond, stepsAfter } from "./settledSteps.ts"

/** What a draft takes over, and why. */
interface SettlingNote extends Pick<SettledRecord, "learns" | "restores"> {
  readonly user: AppliedChange["user"]
  /** For what the draft wants otherwise. */
  readonly label: string
  readonly operations?: readonly RecordedOperation[]
}

/** What takes long lets others have their turn. */
type Work<Result> = Result | Promise<Result>

interface MadeChange {
  readonly difference: Difference
  readonly takeBack: () => void
}

/** Somebody's private copy of an ontology: how it begins, goes on after a restart, and takes over what others do there. */
export class Draft extends OpenOntology {
  readonly base: DraftBase
  readonly damage: Damage | undefined
  /** Pull requests that were reverted and whose changes the draft has again, with the time. */
  readonly #restored = new Map<string, string>()
  #catchingUp: Promise<void> | undefined
  /** Why something that its author has undone last can't be redone any more. */
  lostRedo: string | undefined

  private constructor(base: DraftBase, ontology: Ontology, opened: OpenLog, damage: Damage | undefined) {
    const { file, format, storedBytes, imports, missingImports } = base.shared
    super(file, { ontology, format, storedBytes }, opened)
    this.base = base
    this.damage = damage
    this.imports = imports
    this.missingImports = missingImports
    this.lastStep = markOf(base.shared)
  }

  /**
   * The draft that the log in `folder` tells of, else a new one. With `upTo`, the time of a step, it is the copy that belongs to a pull
   * request, which nobody may edit.
   */
  static async open(
    shared: SharedOntology,
    { folder, author, upTo }: Omit<DraftPlace, "ontologyId">,
  ): Promise<Draft> {
    const path = logIn(folder)
    const { log, entries, damagedAt } = await AppendLog.open<LogRecord, readonly AxiomChanges[]>(path)
    // What a kill could still take away is no base to build on.
    await shared.settled()
    const ontology = OntologyHeader.copyOf(shared.ontology)
    const base = new DraftBase(shared, author, ontology, upTo !== undefined)
    const draft = new Draft(base, ontology, { path, log }, damageIn(entries, damagedAt, path))
    const known = entries.filter(({ head }) => upTo === undefined || head.time <= upTo)
    await draft.#goOn(known)
    await draft.catchUp()
    await draft.#takeFormerTypings(known)
    return draft
  }

  /** Comments from when only texts had them. */
  async #takeFormerTypings(entries: readonly LogEntry<LogRecord>[]): Promise<void> {
    const { author, isCopy, shared } = this.base
    const comments = await formerTypings(this.logPath, entries, shared.formerTextsUpTo(author))
    if (!comments) return
    const label = "Comments in the source"
    const part = { label, operations: [bulkEdit(label, comments)] }
    const user = { id: author, name: "" }
    if (isCopy) {
      this.apply(comments)
      const { auditId, time } = this.lastStep
      const step = { type: "change", auditId, time, ...changeSetOf([part], { user }) } as const
      this.history.follow(step, [])
      this.base.steps.note(step, [numbered(this.ontology.table, comments)])
      return
    }
    await this.commit(comments, { user, ...part })
    const record = { type: "draftText", time: nextStepTime(), isForgotten: true } as const
    await this.log.append(record, undefined, () => {})
  }

  get shared(): SharedOntology {
    return this.base.shared
  }

  protected override get hasOwnLog(): boolean {
    return !this.base.isCopy
  }

  /** When it got the changes of a reverted pull request back, for people. */
  restoredAt(request: string): string | undefined {
    return this.#restored.get(request)
  }

  /** What is left of a change set: see `DraftSteps`. */
  protected override async contentsOf(entries: readonly HistoryEntry[]): Promise<readonly LoggedContent[]> {
    return entries.map(({ set }) => {
      const numbered = this.base.steps.contentOf(set.id)
      const size = numbered.reduce((total, { added, removed }) => total + added.length + removed.length, 0)
      return size > mostAtOnce
        ? { numbered }
        : numbered.map(changes => axiomsOf(this.ontology.table, changes))
    })
  }

  protected write(begin: () => void): Promise<EditedText> {
    return draftText(this, begin)
  }

  /** Goes back to what the draft knew of the shared ontology, and makes what is left of its own steps on top of that. */
  async #goOn(entries: readonly LogEntry<LogRecord>[]): Promise<void> {
    const { history, shared } = this
    const { version, known, learned } = await this.#follow(entries)
    rememberStepTime(this.lastStep.time)
    if (version === 0) return
    // Without changes of its own it begins anew on what is public.
    if (!history.isEmpty) await this.#goBack(version, known, learned)
    if (this.#isShared) this.lastStep = markOf(shared)
  }

  async #goBack(
    version: number,
    known: ReadonlyMap<number, boolean>,
    learned: ReadonlySet<string>,
  ): Promise<void> {
    const { ontology, history, shared } = this
    const { steps } = this.base
    const since = ontology.changesFromNow()
    await shared.takeBackTo(version, ontology)
    const differing = [...known].filter(([node, isStated]) => ontology.isStated(node) !== isStated)
    await inSlices(ontology.toggle(differing.map(([node]) => node)))
    this.base.goBack(version, since.changed, learned, known)
    for (const { set, undone } of history.nextUndos(Number.POSITIVE_INFINITY).reverse())
      for (const [part, changes] of steps.contentOf(set.id).entries()) {
        if (undone.has(part)) continue
        if (changes.added.length + changes.removed.length > mostAtOnce)
          await inSlices(ontology.toggle([...changes.removed, ...changes.added]))
        else {
          const left = withoutLostComments(ontology, axiomsOf(ontology.table, changes))
          steps.include(set.id, part, numbered(ontology.table, makeChanges(ontology, left, true)))
        }
      }
    await OntologyHeader.renew(ontology, since.changed)
  }

  /** The draft is what everybody sees. */
  get #isShared(): boolean {
    return this.ontology.fingerprint === this.shared.ontology.fingerprint
  }

  /**
   * Reads the log. The draft builds on the shared ontology at `version` (0: there is none yet), and besides on what it `learned` of
   * it since, which is what it has `known` about some axioms.
   */
  async #follow(entries: readonly LogEntry<LogRecord>[]) {
    const { ontology, history } = this
    const { steps } = this.base
    const begin = entries.findLastIndex(({ head }) => head.type === "begins")
    const changes = entries
      .slice(begin + 1)
      .filter(({ head }) => head.type === "change" || head.type === "settles")
    const bodies = changes.map(({ body }) => body)
    const numbers = await numberContents(ontology.table, this.logPath, bodies)
    const contents = new Map(changes.map(({ head }, index) => [head, numbers[index]!]))
    let version = 0
    const learned = new Set<string>()
    const known = new Map<number, boolean>()
    for (const { head } of entries) {
      const content = contents.get(head)
      if (head.type === "draftText") this.lastStep = { auditId: "", time: head.time }
      else if (head.type === "begins") {
        history.leave(() => true)
        steps.clear()
        version = head.version
      } else if (head.type === "settles") {
        if (head.restores !== undefined) this.#restored.set(head.restores, clockTime(head))
        const [named, wanted, ...others] = content ?? []
        if (!named || !wanted) continue
        const { dropped = [], remade } = head
        const settled = remade
          ? statesIn([named, ...dropped.flatMap(([id, part]) => steps.contentOf(id)[part] ?? [])])
          : await this.#formerlySettled(head, named)
        if (head.version !== undefined) {
          version = head.version
          learned.clear()
          known.clear()
        } else for (const [node, isStated] of settled) known.set(node, isStated)
        if (head.learns !== undefined) learned.add(head.learns)
        if (remade) steps.remake(remade.map((part, index) => [part, others[index]!]))
        else {
          steps.forget(settled)
          steps.forget(statesIn(others))
        }
        history.leave((id, part) => steps.isForgotten(id, part))
        if (head.change) {
          history.follow(head.change, [])
          steps.note(head.change, [wanted])
        }
        if (head.auditId !== undefined)
          this.lastStep = { auditId: head.auditId, time: head.time, clock: head.clock }
      } else if (head.type === "refused") history.follow(head, [])
      else if (isStep(head)) {
        history.follow(head, [])
        // Without the line that says where the draft begins, which may be damaged, its first step tells when that was.
        version ||= Date.parse(head.time)
        steps.note(head, content ?? [])
        this.lastStep = head
      }
    }
    return { version, known, learned }
  }

  /** What the draft knows of the shared ontology by a line of its log from when steps lost single axioms. */
  async #formerlySettled(
    { learns }: SettledRecord,
    named: NumberedChanges,
  ): Promise<ReadonlyMap<number, boolean>> {
    const { shared } = this
    const published = learns === undefined ? undefined : shared.history.get(learns)
    if (!published) return statesIn([named])
    const numbers = await shared.numbersIn(published)
    const states = new Map(publishedBy(published.set, numbers, shared.ontology.table))
    for (const node of [...named.added, ...named.removed]) states.delete(node)
    return states
  }

  protected note(
    step: HistoryStep,
    content: readonly AxiomChanges[] | Uint8Array,
    changed: Int32Array = new Int32Array(),
  ): () => void {
    if (step.type !== "redo") this.lostRedo = undefined
    // They go to disk together, and whoever waits for the step is told when that fails.
    this.base.write(this.log).catch(() => {})
    const { ontology } = this
    if (!(content instanceof Uint8Array))
      return this.base.steps.note(
        step,
        content.map(changes => numbered(ontology.table, changes)),
      )
    const all = changesTo(ontology, changed)
    const parts = step.type === "change" ? step.parts : []
    return this.base.steps.note(
      step,
      parts.map((_, part) => (part === 0 ? all : { added: [], removed: [] })),
    )
  }

  protected kept(): void {}

  /** Its own changes, as one. */
  protected async beginLog(): Promise<[LogRecord, (readonly AxiomChanges[])?][]> {
    const { ontology, history } = this
    const { version, learned, learnedStates, mine } = this.base
    const [latest] = history.nextUndos(1)
    history.forgetLogged()
    // An earlier loss has left changes of which no step tells.
    if (!latest && mine.size === 0) return []
    const { time, user } = latest?.set ?? { ...this.lastStep, user: { id: this.base.author, name: "" } }
    const set = changeSetOf([{ label: "Earlier changes", operations: [] }], { user })
    const nothing = { added: [], removed: [] }
    const known = { added: [] as number[], removed: [] as number[] }
    for (const [node, isStated] of learnedStates) known[isStated ? "added" : "removed"].push(node)
    return [
      [{ type: "begins", version, time }],
      ...learned.map((learns, index): [LogRecord, readonly AxiomChanges[]] => [
        { type: "settles", time, learns, remade: [] },
        [index === 0 ? axiomsOf(ontology.table, known) : nothing, nothing],
      ]),
      [{ type: "change", auditId: randomUUID(), time, ...set }, [changesOf(ontology, mine)]],
    ]
  }

  /** Lets the draft know what was published of it, and, while it has no changes of its own, say what the shared ontology says. */
  override async catchUp(): Promise<void> {
    const { base, history } = this
    while (base.isOutdated || base.unlearned.length > 0) {
      this.#catchingUp ??= this.#catchUp().finally(() => {
        this.#catchingUp = undefined
      })
      await this.#catchingUp
    }
    const isOver = history.isEmpty && this.#isShared
    if (!isOver || base.steps.isEmpty) return
    base.begin()
    // Else its steps would count again after a restart, against what is published of an earlier request.
    base.write(this.log).catch(() => {})
  }

  async #catchUp(): Promise<void> {
    const { base, shared } = this
    await shared.settled()
    for (const { id } of base.unlearned) {
      const entry = shared.history.get(id)!
      const { upTo = "", declined = await formerlyDeclined(this, entry) } = entry.set.publishes ?? {}
      const note = { user: entry.set.user, label: "Changed since publishing", learns: id }
      await this.#takeOver(() => learning(this, upTo, new Set(declined)), note, false)
    }
    const everything = () => (base.isOutdated ? { own: new Set<number>() } : undefined)
    const note = { user: { id: base.author, name: "" }, label: "Changed by others" }
    await this.#takeOver(everything, note, false)
  }

  /**
   * Takes over what the shared ontology says: `work` tells how much of that, as soon as all of it is on disk. What the draft wants
   * otherwise is one step, the next to be undone.
   */
  async settle(
    work: () => Work<Settling | undefined>,
    note: SettlingNote,
  ): Promise<AppliedChange | undefined> {
    this.refuseClosed()
    return this.#takeOver(work, note, true)
  }

  /** Without `isAsked` it follows from what is on disk already, so that nobody has to wait for the disk. */
  async #takeOver(
    work: () => Work<Settling | undefined>,
    { user, label, operations, ...about }: SettlingNote,
    isAsked: boolean,
  ): Promise<AppliedChange | undefined> {
    const { base, shared, ontology, history } = this
    const { steps } = base
    for (;;) {
      await shared.settled()
      const pause = timeSlices()
      const { state } = base
      const settling = await work()
      // Somebody has changed one of the two meanwhile.
      if (base.state !== state) continue
      if (!settling) return undefined
      const changed = base.changesFor(settling)
      // What everybody hears of a change there is said of the draft as well.
      const isFollower = !isAsked && history.isEmpty && steps.isEmpty
      const copy = changed.size > mostAtOnce && (await this.#copyWith(settling, changed))
      const remade = stepsAfter(this, settling, changed)
      if (pause.isDue) await pause.take()
      if (base.state !== state) continue
      const applied = copy
        ? this.#becomeCopy(copy, changed)
        : this.#make(opposite(changesOf(ontology, changed)))
      const made = newStepTime()
      const mark = { auditId: randomUUID(), ...made }
      const wanted = changesTo(ontology, remade.wanted)
      const renames = renamesBeyond(this, settling, remade, wanted)
      const partOf = () => ({ label, operations: operations ?? operationsBeyond(this, remade) })
      const change =
        remade.wanted.size > 0
          ? ({
              type: "change",
              ...mark,
              ...changeSetOf([partOf()], { user, renames }),
            } as const)
          : undefined
      this.lostRedo = remade.lostRedo ?? this.lostRedo
      const { lastStep } = this
      const restoreBase = base.settle(
        settling,
        remade,
        { ...made, ...about, ...(changed.size > 0 && mark), ...(change && { change }) },
        isAsked ? () => takeBack() : undefined,
      )
      const restoreHistory = history.leave((id, index) => steps.isForgotten(id, index))
      const forgetChange = change && steps.note(change, [wanted])
      const forgetInHistory = change && history.follow(change, [])
      if (this.#isShared) this.lastStep = markOf(shared)
      else if (changed.size > 0) this.lastStep = mark
      const takeBack = () => {
        forgetInHistory?.()
        forgetChange?.()
        restoreBase()
        restoreHistory()
        applied.takeBack()
        this.lastStep = lastStep
      }
      if (isAsked) await base.write(this.log)
      // Else it may wait for the next step, unless that is told by the time of this one.
      else if (change || remade.steps.size > 0) base.write(this.log).catch(() => {})
      if (about.restores !== undefined) this.#restored.set(about.restores, clockTime(mark))
      if (changed.size === 0) return undefined
      const { auditId } = mark
      const told = this.recordOf({ id: change?.id ?? auditId, auditId, user }, label, applied.difference)
      if (!isFollower) this.tell(told, label)
      return told
    }
  }

  /** Very many changes are made beside the draft, while others go on. */
  async #copyWith(settling: Settling, changed: ReadonlySet<number>): Promise<Ontology> {
    const { learned, own } = settling
    const copy = OntologyHeader.copyOf((learned ? this : this.shared).ontology)
    const since = copy.changesFromNow()
    await inSlices(copy.toggle(learned ? changed : own))
    await OntologyHeader.renew(copy, since.changed)
    return copy
  }

  #make(changes: AxiomChanges): MadeChange {
    const { topLevelMark } = this.entities
    const made = [this.apply(changes)]
    return { difference: this.differenceSince(topLevelMark, made), takeBack: () => this.takeBack(made) }
  }

  #becomeCopy(copy: Ontology, changed: ReadonlySet<number>): MadeChange {
    const steps = Int32Array.from(changed)
    this.exchange(copy, steps)
    return { difference: anything, takeBack: () => this.exchange(copy, steps) }
  }
}

/** The draft's text is that of the shared ontology. */
function markOf({ updatedAt, changedAt }: SharedOntology) {
  return { auditId: "", time: updatedAt, clock: changedAt }
}

/** For what was opened by a name that `Drafts` has given. */
export function asDraft(open: OpenOntology): Draft {
  if (open instanceof Draft) return open
  throw new Error("Only a private draft can be published or brought up to date.")
}
