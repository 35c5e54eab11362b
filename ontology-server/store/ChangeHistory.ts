import { createHash } from "node:crypto"
import type { Iri } from "../owl/axioms.ts"
import type { BodyPosition } from "./AppendLog.ts"
import type { ChangePart, ChangeSet, LogRecord, RefusedRequest, Renames } from "./ChangeSet.ts"
import type { LoggedContent } from "./LoggedContent.ts"
import { followRenames, type NamesInTurn, renamesOf } from "./renames.ts"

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

/**
 * Every change set of an ontology, and which of them the next undo and the next redo take.
 * Knows nothing of axioms: it only follows the records of the change log.
 */
export class ChangeHistory {
  #entries = new Map<string, HistoryEntry>()
  #undoable: string[] = []
  #redoable: string[] = []
  #steps = 0
  #published: string[] = []
  readonly #answers = new Map<string, StepAnswer>()
  /** Each step that has renamed something, or taken that back. */
  #renaming: { readonly time: string; readonly renames: Renames; readonly madeBy?: string }[] = []

  /** All of them, in the order in which they were made. */
  get entries(): Iterable<HistoryEntry> {
    return this.#entries.values()
  }

  /** A short sign for all that is done and not undone. */
  get inForce(): string {
    const inForce = [...this.#entries.values()].filter(({ set, undone }) => undone.size < set.parts.length)
    if (inForce.length === 0) return untouched
    const hash = createHash("sha256")
    for (const { set, undone } of inForce) hash.update(`${set.id} ${[...undone].sort().join()}\n`)
    return hash.digest("base64url").slice(0, 22)
  }

  get(id: string): HistoryEntry | undefined {
    return this.#entries.get(id)
  }

  /** The IRIs that an entity has had through renames, this one among them. */
  irisOf(iri: Iri): Iri[] {
    const iris = new Set([iri])
    // It grows while it is gone through.
    for (const known of iris)
      for (const { set } of this.#entries.values())
        for (const [former, name] of renamesOf(set)) {
          if (former === known) iris.add(name)
          if (name === known) iris.add(former)
        }
    return [...iris]
  }

  /** All names of what was renamed since a version; `learned` are later change sets that somebody knows besides. */
  namesSince(version: number, learned: readonly string[] = []): readonly NamesInTurn[] {
    let all: readonly NamesInTurn[] = []
    for (const { time, renames, madeBy = "" } of this.#renaming) {
      if (Date.parse(time) <= version) continue
      all = followRenames(all, renames)
      // Whoever has learned of it begins with the new name.
      const known = new Set(learned.includes(madeBy) ? renames.map(([, name]) => name) : [])
      all = all.filter(names => !known.has(names.at(-1)!))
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
    return [...this.#entries.values()].some(({ set, undone }) =>
      set.parts.some((part, index) => hasEnded(part, undone.has(index))),
    )
  }

  /** What the next undos take, the next one first. */
  nextUndos(count: number): HistoryEntry[] {
    return this.#last(this.#undoable, count)
  }

  nextRedos(count: number): HistoryEntry[] {
    return this.#last(this.#redoable, count)
  }

  /** Change sets in force that came after this one, or came back after it. */
  appliedAfter({ set }: HistoryEntry): HistoryEntry[] {
    return this.#existing(this.#undoable.slice(this.#undoable.lastIndexOf(set.id) + 1))
  }

  /**
   * What has happened since a change set was undone: change sets that are in force since, and those that were taken back,
   * each at least in part.
   */
  changedSince({ set, latestStep }: HistoryEntry): {
    readonly entry: HistoryEntry
    readonly isTakenBack: boolean
  }[] {
    const entries = [...this.#entries.values()]
    const place = entries.findIndex(entry => entry.set.id === set.id)
    return entries.flatMap((entry, index) => {
      if (entry.latestStep <= latestStep) return []
      const then = entry.turns.findLast(({ step }) => step <= latestStep)?.undone
      // Undone and made again meanwhile.
      if (then?.size === entry.undone.size && [...then].every(part => entry.undone.has(part))) return []
      const isTakenBack = index < place && entry.undone.size > 0
      return isTakenBack || entry.undone.size < entry.set.parts.length ? { entry, isTakenBack } : []
    })
  }

  /** Change sets that have brought a private draft to everybody. */
  get published(): readonly ChangeSet[] {
    return this.#existing(this.#published).map(({ set }) => set)
  }

  /** Nothing can be undone or redone. */
  get isEmpty(): boolean {
    return this.#undoable.length + this.#redoable.length === 0
  }

  /** Lets go of change sets of which nothing is left to undo or redo. Their ids stay known. */
  leave(isGone: (id: string, part: number) => boolean): void {
    const isLeft = ({ set, undone }: HistoryEntry, isUndone: boolean) =>
      set.parts.some((_, part) => undone.has(part) === isUndone && !isGone(set.id, part))
    const idOf = ({ set }: HistoryEntry) => set.id
    this.#undoable = this.#existing(this.#undoable)
      .filter(entry => isLeft(entry, false))
      .map(idOf)
    this.#redoable = this.#existing(this.#redoable)
      .filter(entry => isLeft(entry, true))
      .map(idOf)
  }

  /** What a request with this id was answered. */
  answer(opId: string): StepAnswer | undefined {
    return this.#answers.get(opId)
  }

  follow(record: HistoryRecord, content: HistoryEntry["content"]): void {
    if (record.type === "refused") this.#remember(record.opId, { refusal: record.refusal })
    else if (record.type === "change") {
      const { type: _, auditId, ...set } = record
      const step = ++this.#steps
      const undone = new Set<number>()
      const turns = [{ step, undone }]
      this.#entries.set(set.id, { set, auditId, undone, content, latestStep: step, turns })
      this.#undoable.push(set.id)
      // Whoever edits goes on from here. What others have undone they can still make again.
      this.#redoable = this.#existing(this.#redoable)
        .filter(({ latest }) => latest?.user.id !== set.user.id)
        .map(({ set }) => set.id)
      if (set.publishes) this.#published.push(set.id)
      this.#noteRenames(set.time, renamesOf(set), set.id)
    } else {
      this.#move(record)
      if (record.opId) this.#remember(record.opId, { auditId: record.auditId })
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
      if (!("offset" in content)) continue
      this.#entries.delete(id)
      take(this.#undoable, id)
      take(this.#redoable, id)
    }
  }

  /** The way back to how things are now, for when the next step does not reach the disk. */
  remember(id: string): () => void {
    const entry = this.#entries.get(id)
    const undoable = [...this.#undoable]
    const redoable = [...this.#redoable]
    const renaming = [...this.#renaming]
    return () => {
      this.#renaming = renaming
      if (entry) this.#entries.set(id, entry)
      else this.#entries.delete(id)
      this.#undoable = undoable
      this.#redoable = redoable
    }
  }

  #move({ type, id, auditId, parts, time, user, reason }: Exclude<HistoryStep, { type: "change" }>): void {
    const entry = this.#entries.get(id)
    // Its line in the log was damaged.
    if (!entry) return
    const undone = new Set(entry.undone)
    for (const part of parts) {
      if (type === "undo") undone.add(part)
      else undone.delete(part)
    }
    // Whoever has renamed it later has the last word.
    const since = new Map(this.namesSince(Date.parse(entry.set.time)).map(names => [names[0], names.at(-1)]))
    const isLast = ([former, latter]: Renames[number]) => {
      const now = since.get(latter)
      return now === undefined || now === (type === "undo" ? latter : former)
    }
    const own = renamesOf(entry.set).filter(isLast)
    this.#noteRenames(time, type === "undo" ? own.map(([former, latter]) => [latter, former]) : own)
    const latest = { time, user, ...(reason !== undefined && { reason }) }
    const step = ++this.#steps
    const turns = [...entry.turns, { step, undone }]
    this.#entries.set(id, { ...entry, auditId, undone, latestStep: step, turns, latest })
    if (type === "undo") {
      if (undone.size === entry.set.parts.length) take(this.#undoable, id)
      take(this.#redoable, id)
      this.#redoable.push(id)
    } else {
      if (undone.size === 0) take(this.#redoable, id)
      take(this.#undoable, id)
      this.#undoable.push(id)
    }
  }

  #noteRenames(time: string, renames: Renames, madeBy?: string): void {
    if (renames.length > 0) this.#renaming.push({ time, renames, ...(madeBy !== undefined && { madeBy }) })
  }

  #remember(opId: string, answer: StepAnswer): void {
    this.#answers.set(opId, answer)
    const [oldest] = this.#answers.keys()
    if (this.#answers.size > keptAnswers && oldest !== undefined) this.#answers.delete(oldest)
  }

  #last(ids: readonly string[], count: number): HistoryEntry[] {
    return count > 0 ? this.#existing(ids.slice(-count).reverse()) : []
  }

  #existing(ids: readonly string[]): HistoryEntry[] {
    return ids.map(id => this.#entries.get(id)).filter(entry => entry !== undefined)
  }
}

function take(ids: string[], id: string): void {
  const place = ids.lastIndexOf(id)
  if (place >= 0) ids.splice(place, 1)
}
