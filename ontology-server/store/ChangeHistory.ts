import { hash } from "node:crypto"
import type { ChangePart, ChangeSet, Renames } from "../changes/ChangeSet.ts"
import type { LoggedContent } from "../changes/LoggedContent.ts"
import { followRenames, type NamesInTurn, renamesOf } from "../changes/renames.ts"
import type { BodyPosition } from "../disk/AppendLog.ts"
import type { Iri } from "../owl/axioms.ts"
import type { LogRecord, RefusedRequest } from "./LogRecord.ts"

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
  readonly latest?: Pick<Exclude<HistoryStep, { readonly type: "change" }>, "time" | "user" | "reason">
}

export type HistoryRecord = Exclude<
  LogRecord,
  { readonly type: "saved" | "typed" | "draftText" | "checked" | "begins" | "settles" }
>
export type HistoryStep = Exclude<HistoryRecord, { readonly type: "refused" }>

/** How a request to undo or redo ended. */
export type StepAnswer = { readonly auditId: string } | { readonly refusal: RefusedRequest }

/** What `inForce` is when nothing is. */
export const untouched = "-"

const keptAnswers = 1_000
/** One for all, as there may be hundreds of thousands. */
const noPart: ReadonlySet<number> = new Set()

/**
 * Every change set of an ontology, and which of them the next undo and the next redo take.
 * Knows nothing of axioms: it only follows the records of the change log.
 */
export class ChangeHistory {
  #entries = new Map<string, HistoryEntry>()
  /** What can be undone and redone, the next one last. */
  #next: { readonly undo: string[]; readonly redo: string[] } = { undo: [], redo: [] }
  /** Which change set each step has made, undone or redone. */
  readonly #steps: string[] = []
  /** Those that name an entity, in the order in which they were made. */
  readonly #about = new Map<Iri, string[]>()
  readonly #inForce: [number, number] = [0, 0]
  readonly #published: string[] = []
  readonly #answers = new Map<string, StepAnswer>()
  /** Each step that has renamed something, or taken that back. */
  readonly #renaming: { readonly time: number; readonly renames: Renames; readonly madeBy?: string }[] = []

  get size(): number {
    return this.#entries.size
  }

  /** All of them, the last one made first. */
  *latestFirst(): Generator<HistoryEntry> {
    for (let step = this.#steps.length; step > 0; step--) {
      const entry = this.#entries.get(this.#steps[step - 1]!)
      if (entry?.turns[0]?.step === step) yield entry
    }
  }

  /** Those that say of an operation, a renaming or a deletion that it was about one of these, in the order in which they were made. */
  about(...iris: readonly Iri[]): HistoryEntry[] {
    const [ids = [], ...others] = iris.map(iri => this.#about.get(iri) ?? [])
    if (others.length === 0) return this.#existing(ids)
    return inOrder(this.#existing([...new Set([...ids, ...others.flat()])]))
  }

  /** The last ones that have renamed one entity, in the order in which they were made. */
  lastRenamings(count: number): readonly HistoryEntry[] {
    const found: HistoryEntry[] = []
    for (let place = this.#renaming.length - 1; place >= 0 && found.length < count; place--) {
      const entry = this.#entries.get(this.#renaming[place]!.madeBy ?? "")
      if (entry?.set.previousIri !== undefined) found.unshift(entry)
    }
    return found
  }

  /** A short sign for all that is done and not undone: the sum of what each change set adds to it. */
  get inForce(): string {
    const sum = this.#inForce.map(half => half.toString(36)).join()
    return sum === "0,0" ? untouched : sum
  }

  get(id: string): HistoryEntry | undefined {
    return this.#entries.get(id)
  }

  /** The IRIs that an entity has had through renames, this one among them. */
  irisOf(iri: Iri): Iri[] {
    const iris = new Set([iri])
    // It grows while it is gone through.
    for (const known of iris)
      for (const { set } of this.about(known))
        for (const [former, name] of renamesOf(set)) {
          if (former === known) iris.add(name)
          if (name === known) iris.add(former)
        }
    return [...iris]
  }

  /** All names of what was renamed since a version; `learned` are later change sets that somebody knows besides. */
  namesSince(version: number, learned: readonly string[] = []): readonly NamesInTurn[] {
    let all: readonly NamesInTurn[] = []
    const known = this.#renaming.findLastIndex(({ time }) => time <= version)
    for (const { renames, madeBy = "" } of this.#renaming.slice(known + 1)) {
      all = followRenames(all, renames)
      // Whoever has learned of it begins with the new name.
      const learnedNames = new Set(learned.includes(madeBy) ? renames.map(([, name]) => name) : [])
      all = all.filter(names => !learnedNames.has(names.at(-1)!))
    }
    return all
  }

  /** Whether an entity was here that was deleted or renamed, or whose creation was undone. */
  tellsOfEnd(iri: Iri): boolean {
    const hasEnded = ({ operations, gone }: ChangePart, isUndone: boolean) =>
      isUndone
        ? operations.some(
            ({ operationType, operationData }) =>
              operationType.startsWith("create") && operationData.iri === iri,
          )
        : gone?.includes(iri)
    return this.about(iri).some(({ set, undone }) =>
      set.parts.some((part, index) => hasEnded(part, undone.has(index))),
    )
  }

  /** Everything that can be undone or redone, the next one first: whoever needs a few goes through no more. */
  *next(direction: "undo" | "redo"): Generator<HistoryEntry> {
    const ids = this.#next[direction]
    for (let place = ids.length - 1; place >= 0; place--) {
      const entry = this.#entries.get(ids[place]!)
      if (entry) yield entry
    }
  }

  /** Whether an entity was deleted, and that was taken back. */
  hasComeBack(iri: Iri): boolean {
    return this.about(iri).some(({ set, undone }) =>
      set.parts.some(({ gone }, index) => undone.has(index) && gone?.includes(iri)),
    )
  }

  /** What the next undos take, the next one first. */
  nextUndos(count: number): HistoryEntry[] {
    return this.#last(this.#next.undo, count)
  }

  nextRedos(count: number): HistoryEntry[] {
    return this.#last(this.#next.redo, count)
  }

  /** Change sets in force that came after this one, or came back after it. */
  appliedAfter({ set }: HistoryEntry): HistoryEntry[] {
    return this.#existing(this.#next.undo.slice(this.#next.undo.lastIndexOf(set.id) + 1))
  }

  /**
   * What has happened since a change set was undone: change sets that are in force since, and those that were taken back,
   * each at least in part.
   */
  changedSince({ latestStep, turns }: HistoryEntry): {
    readonly entry: HistoryEntry
    readonly isTakenBack: boolean
  }[] {
    const entries = this.#existing([...new Set(this.#steps.slice(latestStep))])
    return inOrder(entries).flatMap(entry => {
      if (entry.latestStep <= latestStep) return []
      const then = entry.turns.findLast(({ step }) => step <= latestStep)?.undone
      // Undone and made again meanwhile.
      if (then?.size === entry.undone.size && [...then].every(part => entry.undone.has(part))) return []
      const isTakenBack = madeIn(entry) < turns[0]!.step && entry.undone.size > 0
      return isTakenBack || entry.undone.size < entry.set.parts.length ? { entry, isTakenBack } : []
    })
  }

  /** Change sets that have brought a private draft to everybody. */
  get published(): readonly ChangeSet[] {
    return this.#existing(this.#published).map(({ set }) => set)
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
    const idOf = ({ set }: HistoryEntry) => set.id
    this.#next = {
      undo: this.#existing(next.undo)
        .filter(entry => isLeft(entry, false))
        .map(idOf),
      redo: this.#existing(next.redo)
        .filter(entry => isLeft(entry, true))
        .map(idOf),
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
    const entry = this.#entries.get(id)
    if (entry) this.#entries.set(id, { ...entry, content })
  }

  /** The log is gone, and with it the content of every change set that was in it. */
  forgetLogged(): void {
    for (const [id, { content }] of this.#entries) {
      if ("offset" in content) this.#put(id, undefined)
    }
    const isLeft = (id: string) => this.#entries.has(id)
    this.#next = { undo: this.#next.undo.filter(isLeft), redo: this.#next.redo.filter(isLeft) }
  }

  #make(
    { type: _, auditId, ...set }: Extract<HistoryStep, { type: "change" }>,
    content: HistoryEntry["content"],
  ): () => void {
    const { id } = set
    const former = this.#entries.get(id)
    const step = this.#steps.push(id)
    const turns = [{ step, undone: noPart }]
    this.#put(id, { set, auditId, undone: noPart, content, latestStep: step, turns })
    this.#next.undo.push(id)
    // Whoever edits goes on from here. What others have undone they can still make again.
    const own = this.#existing(this.#next.redo).filter(({ latest }) => latest?.user.id === set.user.id)
    const putBack = own.map(({ set }) => this.#take("redo", set.id))
    if (set.publishes) this.#published.push(id)
    const named = namedBy(set)
    for (const iri of named) {
      const known = this.#about.get(iri)
      if (known) known.push(id)
      else this.#about.set(iri, [id])
    }
    const forgetRenames = this.#noteRenames(set.time, renamesOf(set), id)
    return () => {
      forgetRenames()
      for (const iri of named) take(this.#about.get(iri)!, id)
      take(this.#published, id)
      for (const back of putBack.reverse()) back()
      this.#take("undo", id)
      this.#put(id, former)
    }
  }

  #move({
    type,
    id,
    auditId,
    parts,
    time,
    user,
    reason,
  }: Exclude<HistoryStep, { type: "change" }>): () => void {
    const entry = this.#entries.get(id)
    // Its line in the log was damaged.
    if (!entry) return () => {}
    const undone = new Set(entry.undone)
    for (const part of parts) {
      if (type === "undo") undone.add(part)
      else undone.delete(part)
    }
    const forgetRenames = this.#noteRenames(time, this.#renamedBack(entry, type))
    const latest = { time, user, ...(reason !== undefined && { reason }) }
    const step = this.#steps.push(id)
    const turns = [...entry.turns, { step, undone }]
    this.#put(id, { ...entry, auditId, undone, latestStep: step, turns, latest })
    const opposite = type === "undo" ? "redo" : "undo"
    const isAllMoved = undone.size === (type === "undo" ? entry.set.parts.length : 0)
    const putBack = isAllMoved ? this.#take(type, id) : () => {}
    // Nobody looks through years for what cannot be there.
    const isThere = type === "undo" || entry.undone.size < entry.set.parts.length
    const putInPlace = isThere ? this.#take(opposite, id) : () => {}
    this.#next[opposite].push(id)
    return () => {
      this.#take(opposite, id)
      putInPlace()
      putBack()
      this.#put(id, entry)
      forgetRenames()
    }
  }

  /** The renamings of a change set that an undo or redo takes back: whoever has renamed it later has the last word. */
  #renamedBack({ set }: HistoryEntry, type: "undo" | "redo"): Renames {
    const renames = renamesOf(set)
    if (renames.length === 0) return renames
    const since = new Map(this.namesSince(Date.parse(set.time)).map(names => [names[0], names.at(-1)]))
    const own = renames.filter(([former, latter]) => {
      const now = since.get(latter)
      return now === undefined || now === (type === "undo" ? latter : former)
    })
    return type === "undo" ? own.map(([former, latter]) => [latter, former]) : own
  }

  /** Gives the way back. */
  #take(list: "undo" | "redo", id: string): () => void {
    const place = take(this.#next[list], id)
    return () => {
      if (place >= 0) this.#next[list].splice(place, 0, id)
    }
  }

  #put(id: string, entry: HistoryEntry | undefined): void {
    this.#count(this.#entries.get(id), -1)
    this.#count(entry, 1)
    if (entry) this.#entries.set(id, entry)
    else this.#entries.delete(id)
  }

  #count(entry: HistoryEntry | undefined, times: 1 | -1): void {
    if (!entry || entry.undone.size === entry.set.parts.length) return
    const bits = Buffer.from(hash("sha1", `${entry.set.id} ${[...entry.undone].sort().join()}`), "hex")
    this.#inForce[0] = (this.#inForce[0] + times * bits.readInt32LE(0)) | 0
    this.#inForce[1] = (this.#inForce[1] + times * bits.readInt32LE(4)) | 0
  }

  #noteRenames(at: string, renames: Renames, madeBy?: string): () => void {
    if (renames.length === 0) return () => {}
    // The clock may have been set back in between.
    const time = Math.max(Date.parse(at), this.#renaming.at(-1)?.time ?? 0)
    const step = { time, renames, ...(madeBy !== undefined && { madeBy }) }
    this.#renaming.push(step)
    return () => void take(this.#renaming, step)
  }

  #remember(opId: string, answer: StepAnswer): () => void {
    this.#answers.set(opId, answer)
    const [oldest] = this.#answers.keys()
    if (this.#answers.size > keptAnswers && oldest !== undefined) this.#answers.delete(oldest)
    return () => void this.#answers.delete(opId)
  }

  #last(ids: readonly string[], count: number): HistoryEntry[] {
    return count > 0 ? this.#existing(ids.slice(-count).reverse()) : []
  }

  #existing(ids: readonly string[]): HistoryEntry[] {
    return ids.map(id => this.#entries.get(id)).filter(entry => entry !== undefined)
  }
}

function madeIn({ turns }: HistoryEntry): number {
  return turns[0]!.step
}

function inOrder(entries: HistoryEntry[]): HistoryEntry[] {
  return entries.sort((one, other) => madeIn(one) - madeIn(other))
}

function take<Item>(items: Item[], item: Item): number {
  const place = items.lastIndexOf(item)
  if (place >= 0) items.splice(place, 1)
  return place
}

/** What a change set tells of without its axioms; an empty name stands for the ontology itself. */
function namedBy(set: ChangeSet): ReadonlySet<Iri> {
  const named = new Set(renamesOf(set).flat())
  for (const { operations, gone = [] } of set.parts) {
    for (const { operationData } of operations) named.add(String(operationData.iri ?? ""))
    for (const iri of gone) named.add(iri)
  }
  return named
}
