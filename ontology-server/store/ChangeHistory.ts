import { hash } from "node:crypto"
import type { ChangePart, ChangeSet, Renames } from "../changes/ChangeSet.ts"
import type { LoggedContent } from "../changes/LoggedContent.ts"
import { followRenames, type NamesInTurn, type Renaming, renamesOf } from "../changes/renames.ts"
import type { StepTime } from "../changes/stepTime.ts"
import type { BodyPosition } from "../disk/AppendLog.ts"
import type { Iri } from "../owl/axioms.ts"
import type { EarlierSteps } from "./EarlierSteps.ts"
import type { LogRecord, RefusedRequest } from "./LogRecord.ts"
import { bytesIn, StepsByWord, textOf } from "./StepsByWord.ts"

/** A change set with its place in the history. */
export interface HistoryEntry {
  readonly set: ChangeSet
  /** New at every apply, undo and redo. */
  readonly auditId: string
  /** The numbers of the parts that are undone at present. */
  readonly undone: ReadonlySet<number>
  readonly content: LoggedContent
  /** Grows with each step: which of two change sets was made, undone or redone later. */
  readonly latestStep: number
  /** What `undone` was after each step that made, undid or redid it. */
  readonly turns: readonly { readonly step: number; readonly undone: ReadonlySet<number> }[]
  /** Who undid or redid it last. */
  readonly latest?: Pick<
    Exclude<HistoryStep, { readonly type: "change" }>,
    keyof StepTime | "user" | "reason"
  >
}

/** A change set that was made or taken back after another one. */
export interface LaterStep {
  readonly entry: HistoryEntry
  readonly isTakenBack: boolean
}

export type HistoryRecord = Extract<LogRecord, { readonly type: "change" | "undo" | "redo" | "refused" }>
export type HistoryStep = Exclude<HistoryRecord, { readonly type: "refused" }>

export function isStep(record: LogRecord): record is HistoryStep {
  return record.type === "change" || record.type === "undo" || record.type === "redo"
}

/** How a request to undo or redo ended. */
export type StepAnswer = { readonly auditId: string } | { readonly refusal: RefusedRequest }

/** What `inForce` is when nothing is. */
export const untouched = "-"

const keptAnswers = 1_000
/** One for all, as there may be hundreds of thousands. */
const noPart: ReadonlySet<number> = new Set()

/** What must stay known of steps that are packed; they are named by their numbers, of which the first is 1. */
export interface KnownHistory {
  /** See `ChangeHistory`. Long lists are bytes in base64. */
  readonly steps: string
  readonly authors: string
  readonly people: readonly string[]
  readonly next: { readonly undo: string; readonly redo: string }
  readonly inForce: readonly [number, number]
  readonly renaming: readonly Renaming[]
  readonly words: string
  /** Change sets that everybody asks for all the time: those that were published, and what can be redone. */
  readonly published: readonly number[]
  readonly kept: readonly (readonly [step: number, entry: KeptEntry])[]
}

interface KeptEntry extends Omit<HistoryEntry, "undone" | "turns"> {
  readonly undone: readonly number[]
  readonly turns: readonly { readonly step: number; readonly undone: readonly number[] }[]
}

/**
 * Every change set of an ontology, and which of them the next undo and the next redo take.
 * Knows nothing of axioms: it only follows the records of the change log. Change sets go by the numbers of the steps that made them;
 * the packed ones are read again when somebody asks for them.
 */
export class ChangeHistory {
  readonly #entries = new Map<number, HistoryEntry>()
  readonly #numbers = new Map<string, number>()
  /** What can be undone and redone, the next one last. */
  #next: { readonly undo: number[]; readonly redo: number[] } = { undo: [], redo: [] }
  /** Which change set each step has made, undone or redone; 0 when its line in the log was damaged. */
  #steps: number[] = []
  /** Who took each step, by their places in `#people`. */
  #authors: number[] = []
  readonly #people = new Map<string, number>()
  /** Those that name an entity, in the order in which they were made. */
  readonly #about = new Map<Iri, number[]>()
  readonly #inForce: [number, number] = [0, 0]
  #published: number[] = []
  readonly #answers = new Map<string, StepAnswer>()
  readonly #renaming: Renaming[] = []
  /** By each name those that the same entities had before or after it. */
  readonly #otherNames = new Map<Iri, Iri[]>()
  #earlier: EarlierSteps | undefined
  /** By the earlier change sets which steps have undone or redone them. */
  #earlierMoves = new Map<number, number[]>()
  #earlierWords = StepsByWord.of([])

  /** Goes on from what is known of packed steps. */
  begin(earlier: EarlierSteps, known: KnownHistory): void {
    const { steps, authors, people, next, inForce, renaming, published, kept } = known
    this.#steps = numbersIn(steps)
    this.#authors = numbersIn(authors)
    for (const [place, person] of people.entries()) this.#people.set(person, place)
    this.#next = { undo: numbersIn(next.undo), redo: numbersIn(next.redo) }
    this.#inForce.splice(0, 2, ...inForce)
    for (const each of renaming) this.#noteRenaming(each)
    this.#published = [...published]
    for (const [step, entry] of kept) {
      const turns = entry.turns.map(({ step, undone }) => ({ step, undone: new Set(undone) }))
      this.#entries.set(step, { ...entry, undone: new Set(entry.undone), turns })
      this.#numbers.set(entry.set.id, step)
    }
    this.#readEarlier(earlier, known)
  }

  /** What must stay known when all of these steps are packed. */
  known(): KnownHistory {
    const kept = new Set([...this.#published, ...this.#next.redo])
    return {
      steps: textOf(Int32Array.from(this.#steps)),
      authors: textOf(Int32Array.from(this.#authors)),
      people: [...this.#people.keys()],
      next: {
        undo: textOf(Int32Array.from(this.#next.undo)),
        redo: textOf(Int32Array.from(this.#next.redo)),
      },
      inForce: this.#inForce,
      renaming: this.#renaming,
      words: StepsByWord.of(this.#words(), this.#earlierWords).toText(),
      published: this.#published,
      kept: [...kept].flatMap(step => {
        const entry = this.#at(step)
        const turns = entry?.turns.map(({ step, undone }) => ({ step, undone: [...undone] }))
        return entry && turns ? [[step, { ...entry, undone: [...entry.undone], turns }] as const] : []
      }),
    }
  }

  /** The words of steps that are not packed yet. */
  *#words(): Generator<readonly [word: string, step: number]> {
    for (const [step, { set }] of this.#entries)
      if (step > this.#earlierCount) for (const word of [set.id, ...namedBy(set)]) yield [word, step]
  }

  /** Lets go of steps that are packed by now. */
  letGo(earlier: EarlierSteps, known: KnownHistory): void {
    const steps = numbersIn(known.steps)
    // Unless a line was damaged, or the log deleted, after these were read.
    if (steps.some((made, index) => made !== this.#steps[index])) return
    this.#readEarlier(earlier, known)
    const kept = new Set([...this.#published, ...this.#next.redo])
    for (const [step, { set, latestStep }] of this.#entries) {
      if (latestStep > earlier.count || kept.has(step)) continue
      this.#entries.delete(step)
      this.#numbers.delete(set.id)
    }
    for (const [iri, about] of this.#about) {
      const left = about.filter(step => step > earlier.count)
      if (left.length > 0) this.#about.set(iri, left)
      else this.#about.delete(iri)
    }
  }

  #readEarlier(earlier: EarlierSteps, { words }: KnownHistory): void {
    this.#earlier = earlier
    this.#earlierWords = StepsByWord.fromText(words)
    this.#earlierMoves.clear()
    for (let step = 1; step <= earlier.count; step++) {
      const made = this.#steps[step - 1]!
      if (made !== step) addTo(this.#earlierMoves, made, step)
    }
  }

  get #earlierCount(): number {
    return this.#earlier?.count ?? 0
  }

  /** How many packed steps turned out to be damaged when somebody asked for them. */
  get damagedCount(): number {
    return this.#earlier?.damagedCount ?? 0
  }

  get size(): number {
    return this.#steps.reduce((size, made, index) => size + (made === index + 1 ? 1 : 0), 0)
  }

  /** All of them, the last one made first. */
  *latestFirst(): Generator<HistoryEntry> {
    for (let step = this.#steps.length; step > 0; step--) {
      const entry = this.#steps[step - 1] === step ? this.#at(step) : undefined
      if (entry) yield entry
    }
  }

  /**
   * Those that say of an operation, a renaming or a deletion that it was about one of these, the last one made first. Whoever needs a few
   * reads no more of what is packed.
   */
  *about(...names: readonly string[]): Generator<HistoryEntry> {
    for (const step of this.#stepsAbout(names)) {
      const entry = this.#at(step)
      if (!entry) continue
      const named = step > this.#earlierCount || namedBy(entry.set)
      if (named === true || names.some(name => named.has(name))) yield entry
    }
  }

  #stepsAbout(names: readonly string[]): readonly number[] {
    const steps = names.flatMap(name => [...this.#earlierWords.find(name), ...(this.#about.get(name) ?? [])])
    return [...new Set(steps)].sort((one, other) => other - one)
  }

  /** The last ones that have renamed one entity, in the order in which they were made; none that are packed. */
  lastRenamings(count: number): readonly HistoryEntry[] {
    const found: HistoryEntry[] = []
    for (let place = this.#renaming.length - 1; place >= 0 && found.length < count; place--) {
      const { madeBy } = this.#renaming[place]!
      if (madeBy === undefined) continue
      const entry = this.#entries.get(this.#numbers.get(madeBy) ?? 0)
      if (!entry) break
      if (entry.set.previousIri !== undefined) found.unshift(entry)
    }
    return found
  }

  /** A short sign for all that is done and not undone: the sum of what each change set adds to it. */
  get inForce(): string {
    const sum = this.#inForce.map(half => half.toString(36)).join()
    return sum === "0,0" ? untouched : sum
  }

  get(id: string): HistoryEntry | undefined {
    return this.#at(this.#numberOf(id))
  }

  /** 0 when there is none. */
  #numberOf(id: string): number {
    const isMeant = (step: number) => this.#at(step)?.set.id === id
    return this.#numbers.get(id) ?? this.#earlierWords.find(id).find(isMeant) ?? 0
  }

  #at(step: number): HistoryEntry | undefined {
    return this.#entries.get(step) ?? (step <= this.#earlierCount ? this.#readAgain(step) : undefined)
  }

  #readAgain(step: number): HistoryEntry | undefined {
    const made = this.#earlier?.read(step)
    if (made?.head.type !== "change") return undefined
    const moves = this.#earlierMoves.get(step) ?? []
    return moves.reduce(
      (entry, move) => {
        const record = this.#earlier?.read(move)?.head
        return record && record.type !== "change" ? entryAfter(entry, record, move) : entry
      },
      entryOf(made.head, made.body, step),
    )
  }

  /** The IRIs that an entity has had through renames, this one among them. */
  irisOf(iri: Iri): Iri[] {
    const iris = new Set([iri])
    // It grows while it is gone through.
    for (const known of iris) for (const other of this.#otherNames.get(known) ?? []) iris.add(other)
    return [...iris]
  }

  /** All names of what was renamed since a version; of those that somebody `hasLearned` besides they begin with the new one. */
  namesSince(
    version: number,
    hasLearned: (name: Iri, madeBy: string) => boolean = () => false,
  ): readonly NamesInTurn[] {
    let all: readonly NamesInTurn[] = []
    const known = this.#renaming.findLastIndex(({ time }) => time <= version)
    for (const { renames, madeBy = "" } of this.#renaming.slice(known + 1)) {
      all = followRenames(all, renames)
      const learned = new Set(renames.map(([, name]) => name).filter(name => hasLearned(name, madeBy)))
      all = all.filter(names => !learned.has(names.at(-1)!))
    }
    return all
  }

  /**
   * The same for what went at some time: from then on only earlier renamings of it can be taken back or made again, unless a draft
   * that had kept it has brought it back.
   */
  namesOfGone(version: number, wentAt: number): readonly NamesInTurn[] {
    const revivals = this.#revivals.filter(({ time }) => time > wentAt)
    const revived = new Set<Iri>()
    let all: readonly NamesInTurn[] = []
    for (const { time, renames, madeBy, madeAt = madeBy ? time : 0 } of this.#renaming) {
      if (time <= version) continue
      while (revivals[0] && revivals[0].time <= time)
        for (const name of revivals.shift()!.names) revived.add(name)
      const own = renames.filter(([name]) => madeAt <= wentAt || revived.has(name))
      const latter = own.flatMap(([former, name]) => (revived.delete(former) ? name : []))
      for (const name of latter) revived.add(name)
      all = followRenames(all, own)
    }
    return all
  }

  /** What was deleted and then brought back by drafts that had kept it, by the names that it had when it went. */
  get #revivals(): readonly { readonly time: number; readonly names: readonly Iri[] }[] {
    return this.publications.flatMap(({ set: { time, publishes }, undone }) =>
      publishes?.revived && undone.size === 0 ? { time: Date.parse(time), names: publishes.revived } : [],
    )
  }

  /** What something was called before a change set gave it another name: renamings that are undone since do not count. */
  nameBefore(former: Iri, time: number): Iri {
    const earlier = this.#renaming.findLast(
      ({ madeBy, renames, ...made }) =>
        madeBy && made.time < time && renames.some(([, name]) => name === former),
    )
    const entry = earlier?.madeBy === undefined ? undefined : this.get(earlier.madeBy)
    if (!earlier || !entry?.undone.size || Date.parse(entry.latest?.time ?? "") < time) return former
    const [name] = earlier.renames.find(([, name]) => name === former)!
    return this.nameBefore(name, earlier.time)
  }

  /** Whether something that got a name at some time has got yet another one since, which counts still. */
  isRenamedAgain(name: Iri, since: number): boolean {
    let present = name
    for (const { time, renames, madeBy } of this.#renaming) {
      const latter = time > since && renames.find(([former]) => former === present)?.[1]
      if (!latter || this.#wasAway(present, since, time)) continue
      if (madeBy !== undefined && !this.get(madeBy)?.undone.size) return true
      present = latter
    }
    return false
  }

  /** Whether something that had a name since some time was deleted at another one: then that was the name of something else. */
  #wasAway(iri: Iri, since: number, then: number): boolean {
    for (const { set, undone, latest = set } of this.about(iri)) {
      const time = Date.parse(set.time)
      if (time <= since) return false
      const isAway = ({ gone }: ChangePart, index: number) =>
        gone?.includes(iri) && (!undone.has(index) || Date.parse(latest.time) > then)
      const isRenamed = renamesOf(set).some(([former]) => former === iri)
      if (time < then && !isRenamed && set.parts.some(isAway)) return true
    }
    return false
  }

  /** What the entity that had a name last is called by now; undefined when it was not renamed, or went since. */
  laterName(iri: Iri): Iri | undefined {
    let name = iri
    const place = this.#renaming.findLastIndex(({ renames }) => renames.some(([former]) => former === iri))
    const renaming = this.#renaming[place]
    // A new name that was taken back may have been that of something else for a while, which is gone again.
    if (!renaming || this.#hasEnded(iri, renaming.madeAt ?? renaming.time)) return undefined
    let since = Number.NEGATIVE_INFINITY
    for (const { time, renames } of this.#renaming.slice(place)) {
      const latter = renames.find(([former]) => former === name)?.[1]
      if (latter === undefined) continue
      if (name !== iri && this.#hasEnded(name, since, time)) return undefined
      name = latter
      since = time
    }
    return this.#hasEnded(name, since) ? undefined : name
  }

  /** Whether an entity with this name was deleted in some time, or created and that undone. */
  #hasEnded(iri: Iri, since: number, until = Number.POSITIVE_INFINITY): boolean {
    let isPast = false
    for (const step of this.#stepsAbout([iri])) {
      // Of what was made before, only that is read which was taken back or made again: that may have been since.
      const isMoved = this.#earlierMoves.has(step) || this.#entries.get(step)?.latest !== undefined
      const entry = isPast && !isMoved ? undefined : this.#at(step)
      if (!entry) continue
      const { set, undone, latest } = entry
      const madeAt = Date.parse(set.time)
      isPast ||= madeAt <= since
      const time = latest ? Date.parse(latest.time) : madeAt
      const isRenamed = renamesOf(set).some(([former]) => former === iri)
      const hasEnded = (part: ChangePart, index: number) =>
        undone.has(index) ? creates(part, iri) : part.gone?.includes(iri)
      if (time > since && time < until && !isRenamed && set.parts.some(hasEnded)) return true
    }
    return false
  }

  /** All that was renamed, in turn. */
  get renamings(): readonly Renaming[] {
    return [...this.#renaming]
  }

  /** Whether an entity was here that was deleted or renamed, or whose creation was undone. */
  tellsOfEnd(iri: Iri): boolean {
    const hasEnded = (part: ChangePart, isUndone: boolean) =>
      isUndone ? creates(part, iri) : part.gone?.includes(iri)
    for (const { set, undone } of this.about(iri))
      if (set.parts.some((part, index) => hasEnded(part, undone.has(index)))) return true
    return false
  }

  /**
   * Everything that can be undone or redone, the next one first: whoever needs a few goes through no more. With `isBy` only what
   * these people have made, or undone.
   */
  *next(direction: "undo" | "redo", isBy?: (userId: string) => boolean): Generator<HistoryEntry> {
    const steps = this.#next[direction]
    const isWanted = isBy && [...this.#people.keys()].map(isBy)
    for (let place = steps.length - 1; place >= 0; place--) {
      const step = steps[place]!
      const taken = direction === "undo" ? step : (this.#at(step)?.latestStep ?? 0)
      if (isWanted && !isWanted[this.#authors[taken - 1]!]) continue
      const entry = this.#at(step)
      if (entry) yield entry
    }
  }

  /** Whether an entity was deleted, and that was taken back, or a draft has brought it back. */
  hasComeBack(iri: Iri): boolean {
    if (this.#revivals.some(({ names }) => names.includes(iri))) return true
    for (const { set, undone } of this.about(iri))
      if (set.parts.some(({ gone }, index) => undone.has(index) && gone?.includes(iri))) return true
    return false
  }

  /** What the next undos take, the next one first. */
  nextUndos(count: number): HistoryEntry[] {
    return this.#last(this.#next.undo, count)
  }

  nextRedos(count: number): HistoryEntry[] {
    return this.#last(this.#next.redo, count)
  }

  /**
   * What a change set may have to give way to when it is undone or made again. For an undo these are the change sets in force that came
   * after it, or came back after it; for a redo what has happened since it was undone.
   */
  since(type: "undo" | "redo", entry: HistoryEntry): Generator<LaterStep> {
    return type === "undo" ? this.#appliedAfter(entry) : this.#changedSince(entry)
  }

  *#appliedAfter(entry: HistoryEntry): Generator<LaterStep> {
    const { undo } = this.#next
    const made = madeIn(entry)
    // One that is undone itself would stand before what was made later.
    const place = undo.includes(made) ? undo.lastIndexOf(made) + 1 : undo.findIndex(step => step > made)
    for (const step of place < 0 ? [] : undo.slice(place)) {
      const later = this.#at(step)
      if (later) yield { entry: later, isTakenBack: false }
    }
  }

  /** The same with earlier change sets that were undone after one that is undone: they only matter where names have changed. */
  *allSince(type: "undo" | "redo", entry: HistoryEntry): Generator<LaterStep> {
    yield* this.since(type, entry)
    if (type === "undo") yield* this.#undoneSince(entry)
  }

  *#undoneSince(entry: HistoryEntry): Generator<LaterStep> {
    const made = madeIn(entry)
    for (const step of new Set(this.#steps.slice(entry.latestStep))) {
      const earlier = step < made ? this.#at(step) : undefined
      if (earlier?.undone.size) yield { entry: earlier, isTakenBack: true }
    }
  }

  /** Change sets that are in force since, and those that were taken back, each at least in part. */
  *#changedSince({ latestStep, turns }: HistoryEntry): Generator<LaterStep> {
    const steps = [...new Set(this.#steps.slice(latestStep))].sort((one, other) => one - other)
    for (const step of steps) {
      const entry = this.#at(step)
      if (!entry || entry.latestStep <= latestStep) continue
      const then = entry.turns.findLast(({ step }) => step <= latestStep)?.undone
      // Undone and made again meanwhile.
      if (then?.size === entry.undone.size && [...then].every(part => entry.undone.has(part))) continue
      const isTakenBack = madeIn(entry) < turns[0]!.step && entry.undone.size > 0
      if (isTakenBack || entry.undone.size < entry.set.parts.length) yield { entry, isTakenBack }
    }
  }

  /** Change sets that have brought a private draft to everybody. */
  get publications(): readonly HistoryEntry[] {
    return this.#existing(this.#published)
  }

  /** Nothing can be undone or redone. */
  get isEmpty(): boolean {
    return this.#next.undo.length + this.#next.redo.length === 0
  }

  /** Lets go of change sets of which nothing is left to undo or redo. Their ids stay known. Gives the way back. */
  leave(isGone: (id: string, part: number) => boolean): () => void {
    const next = this.#next
    const isLeft = ({ set, undone }: HistoryEntry, isUndone: boolean) =>
      set.parts.some((_, part) => undone.has(part) === isUndone && !isGone(set.id, part))
    this.#next = {
      undo: this.#existing(next.undo)
        .filter(entry => isLeft(entry, false))
        .map(madeIn),
      redo: this.#existing(next.redo)
        .filter(entry => isLeft(entry, true))
        .map(madeIn),
    }
    return () => {
      this.#next = next
    }
  }

  /** What a request with this id was answered. */
  answer(opId: string): StepAnswer | undefined {
    return this.#answers.get(opId)
  }

  /** Gives the way back, for when the record does not reach the disk: the newest one is taken back first. */
  follow(record: HistoryRecord, content: HistoryEntry["content"]): () => void {
    if (record.type === "refused") return this.#remember(record.opId, { refusal: record.refusal })
    if (record.type === "change") return this.#make(record, content)
    const takeBack = this.#move(record)
    const forget = record.opId ? this.#remember(record.opId, { auditId: record.auditId }) : () => {}
    return () => {
      forget()
      takeBack()
    }
  }

  /** The content of a change set has reached the disk. */
  locate(id: string, content: BodyPosition): void {
    const step = this.#numbers.get(id) ?? 0
    const entry = this.#entries.get(step)
    if (entry) this.#entries.set(step, { ...entry, content })
  }

  /** The log is gone, and with it the content of every change set that was in it. */
  forgetLogged(): void {
    const left = [...this.#entries].filter(([, { content }]) => !("offset" in content))
    this.#earlier = undefined
    this.#earlierWords = StepsByWord.of([])
    this.#entries.clear()
    this.#numbers.clear()
    this.#inForce.fill(0)
    for (const [step, entry] of left) this.#put(step, entry)
    const isLeft = (step: number) => this.#entries.has(step)
    this.#steps = this.#steps.map(step => (isLeft(step) ? step : 0))
    this.#next = { undo: this.#next.undo.filter(isLeft), redo: this.#next.redo.filter(isLeft) }
  }

  #make(record: Extract<HistoryStep, { type: "change" }>, content: HistoryEntry["content"]): () => void {
    const step = this.#steps.length + 1
    const takeBack = this.#count(step, record.user)
    const entry = entryOf(record, content, step)
    const { set } = entry
    this.#put(step, entry)
    this.#next.undo.push(step)
    // Whoever edits goes on from here. What others have undone they can still make again.
    const own = this.#existing(this.#next.redo).filter(({ latest }) => latest?.user.id === set.user.id)
    const putBack = own.map(entry => this.#take("redo", madeIn(entry)))
    if (set.publishes) this.#published.push(step)
    const named = namedBy(set)
    for (const name of named) addTo(this.#about, name, step)
    const forgetRenames = this.#noteRenames(set.time, renamesOf(set), { madeBy: set.id })
    return () => {
      forgetRenames()
      for (const name of named) take(this.#about.get(name)!, step)
      take(this.#published, step)
      for (const back of putBack.reverse()) back()
      this.#take("undo", step)
      this.#put(step, undefined)
      takeBack()
    }
  }

  #move(record: Exclude<HistoryStep, { type: "change" }>): () => void {
    const { type, time } = record
    const made = this.#numberOf(record.id)
    const entry = this.#at(made)
    const takeBack = this.#count(made, record.user)
    // Its line in the log was damaged.
    if (!entry) return takeBack
    const madeAt = Date.parse(entry.set.time)
    const forgetRenames = this.#noteRenames(time, this.#renamedBack(entry, type), { madeAt })
    const after = entryAfter(entry, record, this.#steps.length)
    const { undone } = after
    this.#put(made, after)
    const opposite = type === "undo" ? "redo" : "undo"
    const isAllMoved = undone.size === (type === "undo" ? entry.set.parts.length : 0)
    const putBack = isAllMoved ? this.#take(type, made) : () => {}
    // Nobody looks through years for what cannot be there.
    const isThere = type === "undo" || entry.undone.size < entry.set.parts.length
    const putInPlace = isThere ? this.#take(opposite, made) : () => {}
    this.#next[opposite].push(made)
    return () => {
      this.#take(opposite, made)
      putInPlace()
      putBack()
      this.#put(made, entry)
      forgetRenames()
      takeBack()
    }
  }

  /** Counts a step, with the change set that it is about. */
  #count(made: number, { id }: ChangeSet["user"]): () => void {
    const person = this.#people.get(id) ?? this.#people.size
    this.#people.set(id, person)
    this.#steps.push(made)
    this.#authors.push(person)
    return () => {
      this.#steps.pop()
      this.#authors.pop()
    }
  }

  /** The renamings of a change set that an undo or redo takes back: whoever has renamed it later has the last word. */
  #renamedBack({ set }: HistoryEntry, type: "undo" | "redo"): Renames {
    const renames = renamesOf(set)
    if (renames.length === 0) return renames
    const time = Date.parse(set.time)
    const since = new Map(this.namesSince(time).map(names => [names[0], names.at(-1)]))
    const now = renames.map(([former, latter]) => [this.nameBefore(former, time), latter] as const)
    const own = now.filter(([former, latter]) => {
      const now = since.get(latter)
      if (this.isRenamedAgain(latter, time)) return false
      return now === undefined || now === (type === "undo" ? latter : former)
    })
    return type === "undo" ? own.map(([former, latter]) => [latter, former]) : own
  }

  /** Gives the way back. */
  #take(list: "undo" | "redo", step: number): () => void {
    const place = take(this.#next[list], step)
    return () => {
      if (place >= 0) this.#next[list].splice(place, 0, step)
    }
  }

  #put(step: number, entry: HistoryEntry | undefined): void {
    const former = this.#at(step)
    this.#sum(former, -1)
    this.#sum(entry, 1)
    if (entry) {
      this.#entries.set(step, entry)
      this.#numbers.set(entry.set.id, step)
    } else if (former) {
      this.#entries.delete(step)
      this.#numbers.delete(former.set.id)
    }
  }

  #sum(entry: HistoryEntry | undefined, times: 1 | -1): void {
    if (!entry || entry.undone.size === entry.set.parts.length) return
    const bits = Buffer.from(hash("sha1", `${entry.set.id} ${[...entry.undone].sort().join()}`), "hex")
    this.#inForce[0] = (this.#inForce[0] + times * bits.readInt32LE(0)) | 0
    this.#inForce[1] = (this.#inForce[1] + times * bits.readInt32LE(4)) | 0
  }

  #noteRenames(at: string, renames: Renames, made: Pick<Renaming, "madeBy" | "madeAt">): () => void {
    if (renames.length === 0) return () => {}
    // The clock may have been set back in between.
    const time = Math.max(Date.parse(at), this.#renaming.at(-1)?.time ?? 0)
    return this.#noteRenaming({ time, renames, ...made })
  }

  #noteRenaming(renaming: Renaming): () => void {
    this.#renaming.push(renaming)
    for (const [former, name] of renaming.renames) {
      addTo(this.#otherNames, former, name)
      addTo(this.#otherNames, name, former)
    }
    return () => {
      take(this.#renaming, renaming)
      for (const [former, name] of renaming.renames) {
        take(this.#otherNames.get(former)!, name)
        take(this.#otherNames.get(name)!, former)
      }
    }
  }

  #remember(opId: string, answer: StepAnswer): () => void {
    this.#answers.set(opId, answer)
    const [oldest] = this.#answers.keys()
    if (this.#answers.size > keptAnswers && oldest !== undefined) this.#answers.delete(oldest)
    return () => void this.#answers.delete(opId)
  }

  #last(steps: readonly number[], count: number): HistoryEntry[] {
    return count > 0 ? this.#existing(steps.slice(-count).reverse()) : []
  }

  #existing(steps: readonly number[]): HistoryEntry[] {
    return steps.map(step => this.#at(step)).filter(entry => entry !== undefined)
  }
}

function entryOf(
  { type: _, auditId, ...set }: Extract<HistoryStep, { type: "change" }>,
  content: HistoryEntry["content"],
  step: number,
): HistoryEntry {
  return { set, auditId, undone: noPart, content, latestStep: step, turns: [{ step, undone: noPart }] }
}

/** A change set after an undo or redo. */
function entryAfter(
  entry: HistoryEntry,
  { type, auditId, parts, time, clock, user, reason }: Exclude<HistoryStep, { type: "change" }>,
  step: number,
): HistoryEntry {
  const undone = new Set(entry.undone)
  for (const part of parts) {
    if (type === "undo") undone.add(part)
    else undone.delete(part)
  }
  const latest = { time, clock, user, ...(reason !== undefined && { reason }) }
  return { ...entry, auditId, undone, latestStep: step, turns: [...entry.turns, { step, undone }], latest }
}

function creates({ operations }: ChangePart, iri: Iri): boolean {
  return operations.some(
    ({ operationType, operationData }) => operationType.startsWith("create") && operationData.iri === iri,
  )
}

function madeIn({ turns }: HistoryEntry): number {
  return turns[0]!.step
}

function numbersIn(text: string): number[] {
  const packed = new Int32Array(bytesIn(text))
  const numbers = new Array<number>(packed.length)
  // Much faster than `Array.from`.
  for (let index = 0; index < packed.length; index++) numbers[index] = packed[index]!
  return numbers
}

function addTo<Key, Item>(lists: Map<Key, Item[]>, key: Key, item: Item): void {
  const list = lists.get(key)
  if (list) list.push(item)
  else lists.set(key, [item])
}

function take<Item>(items: Item[], item: Item): number {
  const place = items.lastIndexOf(item)
  if (place >= 0) items.splice(place, 1)
  return place
}

/** What a change set tells of without its axioms: entities, the ontology itself by an empty name, and change sets by their ids. */
function namedBy(set: ChangeSet): ReadonlySet<string> {
  const named = new Set<string>(renamesOf(set).flat())
  for (const { operations, gone = [] } of set.parts) {
    for (const { operationData } of operations) {
      named.add(String(operationData.iri ?? ""))
      if (operationData.changeId !== undefined) named.add(String(operationData.changeId))
    }
    for (const iri of gone) named.add(iri)
  }
  return named
}
