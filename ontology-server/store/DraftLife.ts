import { randomUUID } from "node:crypto"
import type { AppliedChange } from "../../protocol/changes.ts"
import { changeSetOf, type RecordedOperation } from "../changes/ChangeSet.ts"
import { makeChanges, opposite } from "../changes/makeChanges.ts"
import { numberContents } from "../changes/numberContents.ts"
import { axiomsOf, changesTo, type NumberedChanges, numbered, statesIn } from "../changes/numberedChanges.ts"
import { nextStepTime, rememberStepTime } from "../changes/stepTime.ts"
import type { AppendLog, LogEntry } from "../disk/AppendLog.ts"
import { changesOf, OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { AxiomChanges } from "../owl/axioms.ts"
import { withoutLostComments } from "../owl/comments.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { mostAtOnce } from "../owl/PackedChanges.ts"
import { inSlices, timeSlices } from "../timeSlices.ts"
import type { HistoryStep } from "./ChangeHistory.ts"
import { type DraftBase, publishedBy, type Settling } from "./DraftBase.ts"
import type { LogRecord, SettledRecord } from "./LogRecord.ts"
import type { OpenOntology } from "./OpenOntology.ts"
import { anything, type Difference } from "./whatDiffers.ts"

/** What a draft takes over, and why. */
export interface SettlingNote extends Pick<SettledRecord, "learns" | "restores"> {
  readonly user: AppliedChange["user"]
  /** For what the draft wants otherwise. */
  readonly label: string
  readonly operations?: readonly RecordedOperation[]
}

/** What takes long lets others have their turn. */
export type Work<Result> = Result | Promise<Result>

interface StepMark {
  readonly auditId: string
  readonly time: string
}

/** What only the open draft itself can do. */
export interface DraftHands {
  readonly log: AppendLog<LogRecord, readonly AxiomChanges[]>
  readonly logPath: string
  /** By this the draft's text is told from earlier ones. */
  lastStep: StepMark
  readonly apply: (changes: AxiomChanges) => {
    readonly difference: Difference
    readonly takeBack: () => void
  }
  /** Takes over all that a copy says, and gives it what was said here. */
  readonly exchange: (copy: Ontology, changes: Int32Array) => void
  readonly tell: (change: AppliedChange) => void
}

/** How a private draft goes on after a restart, and takes over what others do. Its author's own edits are those of any ontology. */
export class DraftLife {
  readonly #draft: OpenOntology
  readonly #base: DraftBase
  readonly #hands: DraftHands
  /** Pull requests that were reverted and whose changes the draft has again, with the time. */
  readonly restored = new Map<string, string>()
  #catchingUp: Promise<void> | undefined

  constructor(draft: OpenOntology, base: DraftBase, hands: DraftHands) {
    this.#draft = draft
    this.#base = base
    this.#hands = hands
  }

  /** Goes back to what the draft knew of the shared ontology, and makes what is left of its own steps on top of that. */
  async goOn(entries: readonly LogEntry<LogRecord>[]): Promise<void> {
    const { history } = this.#draft
    const { shared } = this.#base
    const { version, known, learned } = await this.#follow(entries)
    rememberStepTime(this.#hands.lastStep.time)
    if (version === 0) return
    // Without changes of its own it begins anew on what is public.
    if (!history.isEmpty) await this.#goBack(version, known, learned)
    if (this.#isShared) this.#hands.lastStep = markOf(shared)
  }

  async #goBack(
    version: number,
    known: ReadonlyMap<number, boolean>,
    learned: ReadonlySet<string>,
  ): Promise<void> {
    const { ontology, history } = this.#draft
    const { shared, steps } = this.#base
    const since = ontology.changesFromNow()
    await shared.takeBackTo(version, ontology)
    const differing = [...known].filter(([node, isStated]) => ontology.isStated(node) !== isStated)
    await inSlices(ontology.toggle(differing.map(([node]) => node)))
    this.#base.goBack(version, since.changed, learned)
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
    return this.#draft.ontology.fingerprint === this.#base.shared.ontology.fingerprint
  }

  /**
   * Reads the log. The draft builds on the shared ontology at `version` (0: there is none yet), and besides on what it `learned` of
   * it since, which is what it has `known` about some axioms.
   */
  async #follow(entries: readonly LogEntry<LogRecord>[]) {
    const { ontology, history } = this.#draft
    const { steps } = this.#base
    const begin = entries.findLastIndex(({ head }) => head.type === "begins")
    const changes = entries
      .slice(begin + 1)
      .filter(({ head }) => head.type === "change" || head.type === "settles")
    const bodies = changes.map(({ body }) => body)
    const numbers = await numberContents(ontology.table, this.#hands.logPath, bodies)
    const contents = new Map(changes.map(({ head }, index) => [head, numbers[index]!]))
    let version = 0
    const learned = new Set<string>()
    const known = new Map<number, boolean>()
    for (const { head } of entries) {
      const content = contents.get(head)
      if (head.type === "saved" || head.type === "typed" || head.type === "checked") continue
      if (head.type === "draftText") this.#hands.lastStep = { auditId: "", time: head.time }
      else if (head.type === "begins") {
        history.leave(() => true)
        version = head.version
      } else if (head.type === "settles") {
        if (head.restores !== undefined) this.restored.set(head.restores, head.time)
        const [named, wanted] = content ?? []
        if (!named || !wanted) continue
        const settled = await this.#statesNamed(head, named)
        if (head.version !== undefined) {
          version = head.version
          learned.clear()
          known.clear()
        } else for (const [node, isStated] of settled) known.set(node, isStated)
        if (head.learns !== undefined) learned.add(head.learns)
        steps.forget(settled)
        history.leave((id, part) => steps.isForgotten(id, part))
        if (head.change) {
          history.follow(head.change, [])
          steps.note(head.change, [wanted])
        }
        if (head.auditId !== undefined) this.#hands.lastStep = { auditId: head.auditId, time: head.time }
      } else {
        history.follow(head, [])
        if (head.type === "refused") continue
        // Without the line that says where the draft begins, which may be damaged, its first step tells when that was.
        version ||= Date.parse(head.time)
        steps.note(head, content ?? [])
        this.#hands.lastStep = head
      }
    }
    return { version, known, learned }
  }

  /** What the draft knows of the shared ontology by a line of its log. */
  async #statesNamed(
    { learns }: SettledRecord,
    named: NumberedChanges,
  ): Promise<ReadonlyMap<number, boolean>> {
    const { shared } = this.#base
    const published = learns === undefined ? undefined : shared.history.get(learns)
    if (!published) return statesIn([named])
    const numbers = await shared.numbersIn(published)
    const states = new Map(publishedBy(published.set, numbers, shared.ontology.table))
    for (const node of [...named.added, ...named.removed]) states.delete(node)
    return states
  }

  /** Remembers what a step of its author has changed: `changed` after very many changes, whose content is only a text. Gives the way back. */
  note(
    step: HistoryStep,
    content: readonly AxiomChanges[] | Uint8Array,
    changed: Int32Array = new Int32Array(),
  ): () => void {
    const { ontology } = this.#draft
    if (!(content instanceof Uint8Array))
      return this.#base.steps.note(
        step,
        content.map(changes => numbered(ontology.table, changes)),
      )
    const all = changesTo(ontology, changed)
    const parts = step.type === "change" ? step.parts : []
    return this.#base.steps.note(
      step,
      parts.map((_, part) => (part === 0 ? all : { added: [], removed: [] })),
    )
  }

  /** For when somebody has deleted the log: the draft's own changes, as one. */
  linesForNewLog(): [LogRecord, (readonly AxiomChanges[])?][] {
    const { ontology, history } = this.#draft
    const { version, learned, mine } = this.#base
    const [latest] = history.nextUndos(1)
    if (!latest) return []
    const { time, user } = latest.set
    const set = changeSetOf([{ label: "Earlier changes", operations: [] }], { user })
    const nothing = { added: [], removed: [] }
    return [
      [{ type: "begins", version, time }],
      ...learned.map((learns): [LogRecord, readonly AxiomChanges[]] => [
        { type: "settles", time, learns },
        [nothing, nothing],
      ]),
      [{ type: "change", auditId: randomUUID(), time, ...set }, [changesOf(ontology, mine)]],
    ]
  }

  async catchUp(): Promise<void> {
    const { ontology, history } = this.#draft
    const base = this.#base
    while (base.isOutdated || base.unlearned.length > 0) {
      this.#catchingUp ??= this.#catchUp().finally(() => {
        this.#catchingUp = undefined
      })
      await this.#catchingUp
    }
    const isOver = history.isEmpty && ontology.fingerprint === base.shared.ontology.fingerprint
    if (!isOver || base.steps.isEmpty) return
    base.begin()
    // Else its steps would count again after a restart, against what is published of an earlier request.
    base.write(this.#hands.log).catch(() => {})
  }

  async #catchUp(): Promise<void> {
    const base = this.#base
    const { shared } = base
    await shared.settled()
    for (const { id } of base.unlearned) {
      const entry = shared.history.get(id)!
      const numbers = await shared.numbersIn(entry)
      const note = { user: entry.set.user, label: "Changed since publishing", learns: id }
      await this.#takeOver(() => base.learning(entry.set, numbers), note, false)
    }
    const everything = () =>
      base.isOutdated ? { settled: base.theirs, wanted: new Set<number>() } : undefined
    await this.#takeOver(everything, { user: { id: base.author, name: "" }, label: "" }, false)
  }

  /**
   * Takes over what the shared ontology says: `work` tells how much of that, as soon as all of it is on disk. What the draft wants
   * otherwise is one step, the next to be undone.
   */
  settle(work: () => Work<Settling | undefined>, note: SettlingNote): Promise<AppliedChange | undefined> {
    return this.#takeOver(work, note, true)
  }

  /** Without `isAsked` it follows from what is on disk already, so that nobody has to wait for the disk. */
  async #takeOver(
    work: () => Work<Settling | undefined>,
    { user, label, operations, ...about }: SettlingNote,
    isAsked: boolean,
  ): Promise<AppliedChange | undefined> {
    const draft = this.#draft
    const { ontology, history } = draft
    const [base, hands] = [this.#base, this.#hands]
    const { shared, steps } = base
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
      if (pause.isDue) await pause.take()
      if (base.state !== state) continue
      const applied = copy
        ? this.#becomeCopy(copy, changed)
        : hands.apply(opposite(changesOf(ontology, changed)))
      const forgets = [...steps.axioms()].some(node => settling.settled.has(node))
      const mark = { auditId: randomUUID(), time: nextStepTime() }
      const wanted = changesTo(ontology, settling.wanted)
      const partOf = () => ({ label, operations: operations ?? this.#operationsIn(settling) })
      const change =
        settling.wanted.size > 0
          ? ({
              type: "change",
              ...mark,
              ...changeSetOf([partOf()], { user, renames: settling.renames }),
            } as const)
          : undefined
      const { lastStep } = hands
      const restoreBase = base.settle(
        settling,
        { time: mark.time, ...about, ...(changed.size > 0 && mark), ...(change && { change }) },
        isAsked ? () => takeBack() : undefined,
      )
      const restoreHistory = history.leave((id, index) => steps.isForgotten(id, index))
      const forgetChange = change && steps.note(change, [wanted])
      const forgetInHistory = change && history.follow(change, [])
      if (this.#isShared) hands.lastStep = markOf(shared)
      else if (changed.size > 0) hands.lastStep = mark
      const takeBack = () => {
        forgetInHistory?.()
        forgetChange?.()
        restoreBase()
        restoreHistory()
        applied.takeBack()
        hands.lastStep = lastStep
      }
      if (isAsked) await base.write(hands.log)
      // Else it may wait for the next step.
      else if (forgets) base.write(hands.log).catch(() => {})
      if (about.restores !== undefined) this.restored.set(about.restores, mark.time)
      if (changed.size === 0) return undefined
      const told: AppliedChange = {
        changeSetId: change?.id ?? mark.auditId,
        auditId: mark.auditId,
        direction: "APPLY",
        user,
        label,
        version: draft.sourceVersion,
        ...applied.difference,
        counts: OntologyHeader.of(draft).counts,
      }
      if (!isFollower) hands.tell(told)
      return told
    }
  }

  /** Very many changes are made beside the draft, while others go on. */
  async #copyWith(settling: Settling, changed: ReadonlySet<number>): Promise<Ontology> {
    const isPart = settling.known !== undefined
    const copy = OntologyHeader.copyOf((isPart ? this.#draft : this.#base.shared).ontology)
    const since = copy.changesFromNow()
    await inSlices(copy.toggle(isPart ? changed : this.#base.ownAfter(settling)))
    await OntologyHeader.renew(copy, since.changed)
    return copy
  }

  #becomeCopy(copy: Ontology, changed: ReadonlySet<number>): ReturnType<DraftHands["apply"]> {
    const steps = Int32Array.from(changed)
    this.#hands.exchange(copy, steps)
    return { difference: anything, takeBack: () => this.#hands.exchange(copy, steps) }
  }

  /** What the user did, as far as nothing of it is left but what the draft wants against the shared ontology. */
  #operationsIn({ settled, wanted }: Settling): readonly RecordedOperation[] {
    const { steps } = this.#base
    const isMeant = ({ added, removed }: NumberedChanges) =>
      [...added, ...removed].every(node => settled.has(node)) &&
      [...added, ...removed].some(node => wanted.has(node))
    const kept = this.#draft.history
      .nextUndos(Number.POSITIVE_INFINITY)
      .reverse()
      .flatMap(({ set, undone }) =>
        set.parts.filter((_, part) => !undone.has(part) && isMeant(steps.contentOf(set.id)[part]!)),
      )
    if (kept.length > 0) return kept.flatMap(({ operations }) => operations)
    const value = `${wanted.size} ${wanted.size === 1 ? "axiom" : "axioms"} changed`
    return [{ operationType: "bulkGraphEdit", operationData: { label: "Kept in the draft", value } }]
  }
}

/** The draft's text is that of the shared ontology. */
function markOf({ updatedAt }: OpenOntology): StepMark {
  return { auditId: "", time: updatedAt }
}
