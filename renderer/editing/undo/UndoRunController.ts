import type { UndoPreview, UndoRedoState, UndoRefusal } from "../../../protocol/routes/undo.ts"
import { countOf } from "../../core/countOf.ts"
import { delay } from "../../core/delay.ts"
import { newOperationId } from "../../core/hostEnvironment.ts"
import { type OntologyCopy, unknownCopy } from "../../core/ontologyCopy.ts"
import { editsAnswered, holdEdits, isUnanswered } from "../../ui/unfinishedWork.ts"
import { areDialogsSaved, dialogsSaved } from "../typedAhead.ts"
import {
  type UndoKind,
  UndoQueueClient,
  type UndoRunTransport,
  type UndoStep,
  type UndoStepOutcome,
} from "./UndoQueueClient.ts"
import {
  blockedText,
  leadQueue,
  type RevalidationProblem,
  redoStep,
  revalidateRedo,
  revalidateUndoQueue,
  runItem,
  type UndoRunItem,
} from "./undoRunItems.ts"

export type UndoRunPhase = "idle" | "running" | "paused" | "checking" | "finished"
type UndoPauseReason = "Earlier session" | "Conflict" | "Result unknown"

/** What a run of undos or redos is doing. The record stays the same until something changes. */
export interface UndoRunSnapshot extends UndoRefusal {
  readonly phase: UndoRunPhase
  readonly kind: UndoKind
  readonly runId: number
  readonly startedAt: number
  /** Finished steps, and the single changes in them. */
  readonly completed: number
  readonly changeCount: number
  /** Whether a step is being sent. */
  readonly running: boolean
  /** How many steps wait, those included that are still to be found. */
  readonly pending: number
  readonly current?: string
  readonly currentDetail?: Pick<UndoStep, "source" | "affected" | "restoring" | "entityIRI">
  readonly reason?: UndoPauseReason
  readonly message?: string
  /** The step on which the run paused. */
  readonly item?: string
  /** For notices about a whole run; the chip has shorter words. */
  readonly summary?: string
  readonly finishedItems: readonly { readonly label: string; readonly changes: number }[]
  readonly lastState?: UndoRedoState
}

export interface UndoPressResult {
  readonly accepted: boolean
  readonly message?: string
}

const maxPending = 25
const sendTimeout = 30_000
const resendLimit = 10
const resendPause = 3_000
const longestWaitForSend = 1_000
const finishedItemsShown = 5
const summaryShownFor = 5_000

const noPause = { reason: undefined, message: undefined, item: undefined }
const noRefusal = { othersOnTop: undefined, revertPr: undefined, foreignTarget: undefined }

/**
 * Turns presses of undo and redo into a run: the steps are sent strictly one at a time, and the run pauses when
 * the user must decide. An undo run grows by presses, each resolved against the server's queue; a redo run grows
 * by credits, each spent on the next redo that the server names.
 */
export class UndoRunController {
  readonly #transport: UndoRunTransport
  readonly #listeners = new Set<() => void>()
  #snapshot: UndoRunSnapshot = {
    phase: "idle",
    kind: "undo",
    runId: 0,
    startedAt: 0,
    completed: 0,
    changeCount: 0,
    running: false,
    pending: 0,
    finishedItems: [],
  }
  #copy = unknownCopy
  #waiting: UndoRunItem[] = []
  #current: UndoRunItem | undefined
  #pressesInResolution = 0
  #redoCredits = 0
  /** The changes that this run has left out: it does not come back to them. */
  readonly #leftOut = new Set<string>()
  /** How many undos of this run were pressed, and how many of these have come to something or were stopped. */
  #pressed = 0
  #ended = 0
  #isDraining = false
  #stopRequested = false
  /** Raised when what is under way must have no effect any more: all of it, or only the presses. */
  #generation = 0
  #pressGeneration = 0
  #lastPress: Promise<unknown> = Promise.resolve()
  #sendInFlight: Promise<unknown> = Promise.resolve()
  #finishTimer: ReturnType<typeof setTimeout> | undefined

  constructor(transport: UndoRunTransport = UndoQueueClient) {
    this.#transport = transport
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  readonly getSnapshot = (): UndoRunSnapshot => this.#snapshot

  /** Adds one step to the run, or starts one. The message says why a press was refused. */
  press(copy: OntologyCopy, kind: UndoKind, hint?: UndoPreview): Promise<UndoPressResult> {
    const { phase } = this.#snapshot
    const refuse = (message: string) => Promise.resolve({ accepted: false, message })
    if (phase === "paused" || phase === "checking") {
      return refuse("Undo is paused. Continue or stop it first.")
    }
    if (phase === "running" && (kind !== this.#snapshot.kind || copy !== this.#copy)) {
      return refuse("Wait for the current run to finish.")
    }
    if (this.#pending >= maxPending) return refuse(`At most ${maxPending} ${kind}s can wait at once.`)
    if (phase === "running" && kind === "redo") {
      this.#redoCredits++
      this.#publish()
      return Promise.resolve({ accepted: true })
    }
    // An edit ends what could be redone before it, also while its answer is still to come.
    if (kind === "redo" && isUnanswered()) return refuse("Nothing to redo")
    if (phase !== "running") this.#startRun(copy, kind)
    this.#pressesInResolution++
    this.#publish()
    const generation = this.#pressGeneration
    // An edit that is still under way is what the user means; those that come later wait for the undo. What a dialog saves may
    // have yet to be sent: held, it would wait for the undo that waits for it.
    const editsBefore = Promise.all([editsAnswered(), dialogsSaved()])
    const countPress = () => {
      if (generation === this.#pressGeneration) this.#pressed++
    }
    if (areDialogsSaved()) countPress()
    else void editsBefore.finally(countPress)
    const resolution = this.#lastPress.then(() => this.#resolvePress(generation, editsBefore, hint))
    this.#lastPress = resolution
    return resolution
  }

  /** For an edit that comes now: resolves when all that was pressed before it is done or left to the user. */
  readonly pressesDone = (): Promise<void> | undefined => {
    const pressed = this.#pressed
    const areDone = () => {
      const { phase, kind } = this.#snapshot
      const isUnderWay = phase === "running" || phase === "checking"
      return !isUnderWay || (kind === "undo" && this.#ended >= pressed)
    }
    if (areDone()) return undefined
    return new Promise(resolve => {
      const unsubscribe = this.subscribe(() => {
        if (!areDone()) return
        unsubscribe()
        resolve()
      })
    })
  }

  /** Drops what waits; a step that is being sent runs to its end. */
  readonly stopPending = (): void => {
    this.#dropWaiting()
    if (this.#isDraining) {
      this.#stopRequested = true
      this.#publish()
    } else if (this.#snapshot.phase === "paused" || this.#snapshot.phase === "running") {
      this.#publish({ phase: "running", ...noPause, ...noRefusal })
      this.#finishRun()
    }
  }

  /** Goes on with a paused run. */
  readonly resume = async (): Promise<void> => {
    const item = this.#waiting[0]
    if (this.#snapshot.phase !== "paused" || !item) return
    if (this.#snapshot.reason === "Earlier session") {
      item.confirmedEarlier = true
    } else {
      if (this.#snapshot.reason === "Conflict") {
        const problem = await this.#revalidate()
        const isStillPaused = this.#snapshot.phase === "paused" && this.#waiting[0] === item
        if (!isStillPaused) return
        if (problem) return this.#publish(problem)
      }
      if (!item.unknown) item.opId = newOperationId()
    }
    this.#continueRun()
  }

  /** Sends the refused step again, with the user's consent to undo what others did. */
  readonly confirmOthers = (): void => {
    const { phase, reason, othersOnTop, foreignTarget } = this.#snapshot
    const item = this.#waiting[0]
    if (phase !== "paused" || reason !== "Conflict" || !othersOnTop || !item) return
    item.opId = newOperationId()
    item.confirmOther = foreignTarget ? "target" : true
    item.step = foreignTarget
      ? { ...item.step, author: foreignTarget.username }
      : { ...item.step, newestOnTop: othersOnTop[0]?.changeId }
    this.#continueRun()
  }

  /** Goes on with the step before the refused one, which stays as it is. The message says why there is none. */
  readonly leaveOut = async (): Promise<UndoPressResult> => {
    const { phase, reason, kind } = this.#snapshot
    const item = this.#waiting[0]
    if (phase !== "paused" || reason !== "Conflict" || !item) return { accepted: false }
    this.#transport.leaveOut(this.#copy, item.step)
    this.#leftOut.add(item.step.changeId)
    this.#waiting.shift()
    this.#pressesInResolution++
    this.#publish({ phase: "running", ...noPause, ...noRefusal })
    const generation = this.#pressGeneration
    const next = kind === "redo" ? await this.#transport.fetchState(this.#copy) : undefined
    return this.#resolvePress(generation, Promise.resolve([]), next?.redo)
  }

  /** Forgets the run, for another copy. A step that is being sent ends unseen. */
  readonly reset = (): void => {
    this.#generation++
    this.#dropWaiting()
    this.#current = undefined
    this.#isDraining = false
    this.#stopRequested = false
    clearTimeout(this.#finishTimer)
    this.#publish({ phase: "idle", ...noPause, ...noRefusal, summary: undefined, lastState: undefined })
  }

  get #pending(): number {
    return this.#waiting.length + this.#pressesInResolution + this.#redoCredits
  }

  #publish(change: Partial<UndoRunSnapshot> = {}): void {
    const snapshot = { ...this.#snapshot, ...change }
    const shown = this.#current ?? (snapshot.phase === "paused" ? this.#waiting[0] : undefined)
    this.#snapshot = {
      ...snapshot,
      running: this.#current !== undefined,
      pending: this.#pending,
      current: this.#current?.label,
      currentDetail: shown && stepDetail(shown.step),
    }
    for (const listener of [...this.#listeners]) listener()
  }

  #startRun(copy: OntologyCopy, kind: UndoKind): void {
    clearTimeout(this.#finishTimer)
    this.#copy = copy
    this.#redoCredits = 0
    this.#leftOut.clear()
    this.#pressed = 0
    this.#ended = 0
    this.#publish({
      ...noPause,
      ...noRefusal,
      phase: "running",
      kind,
      runId: this.#snapshot.runId + 1,
      startedAt: Date.now(),
      completed: 0,
      changeCount: 0,
      finishedItems: [],
      summary: undefined,
    })
  }

  #continueRun(): void {
    this.#publish({ phase: "running", ...noPause, ...noRefusal })
    this.#proceed()
  }

  #dropWaiting(): void {
    this.#pressGeneration++
    this.#waiting = []
    this.#pressesInResolution = 0
    this.#redoCredits = 0
    this.#ended = this.#pressed - (this.#current ? 1 : 0)
    this.#lastPress = Promise.resolve()
  }

  async #resolvePress(
    generation: number,
    editsBefore: Promise<readonly boolean[]>,
    hint: UndoPreview | undefined,
  ): Promise<UndoPressResult> {
    if (generation !== this.#pressGeneration) return { accepted: false }
    const { kind } = this.#snapshot
    const next =
      kind === "redo"
        ? (redoStep(hint) ?? hint?.lost ?? "Nothing to redo")
        : await this.#findNextUndo(editsBefore)
    if (generation !== this.#pressGeneration) return { accepted: false }
    const isLeftOut = typeof next !== "string" && this.#leftOut.has(next.changeId)
    const found = isLeftOut ? `Nothing else to ${kind}` : next
    this.#pressesInResolution--
    if (typeof found === "string") {
      this.#ended++
      this.#redoCredits = 0
      this.#proceed()
      return { accepted: false, message: found }
    }
    this.#waiting.push(runItem(found))
    this.#proceed()
    return { accepted: true }
  }

  /** The step after those that wait already, or why there is none. */
  async #findNextUndo(editsBefore: Promise<readonly boolean[]>): Promise<UndoStep | string> {
    // In the place of an edit that has failed nothing else goes.
    const areMade = await editsBefore
    if (areMade.includes(false)) return "Your last edit has failed, so nothing was undone."
    let awaited: UndoRunItem | undefined
    for (;;) {
      const inFlight = this.#current
      const waiting = [...this.#waiting]
      const known = inFlight ? [inFlight, ...waiting] : waiting
      const queue = await this.#transport.fetchQueue(this.#copy, known.length + 1).catch(() => undefined)
      if (!queue) return "Could not check what to undo"
      // The step in flight may have left the queue long before its answer comes.
      const hasLeft =
        inFlight !== undefined &&
        inFlight === awaited &&
        queue.steps.every(({ changeId }) => changeId !== inFlight.step.changeId)
      const expected = hasLeft ? waiting : known
      if (leadQueue(expected, queue.steps)) {
        return (
          queue.steps[expected.length] ?? (queue.blocked ? blockedText(queue.blocked) : "Nothing to undo")
        )
      }
      // Any other difference, or one that stays, means that somebody else changed the history.
      if (!inFlight || inFlight === awaited) return "Your history changed. Try again."
      awaited = inFlight
      await within(longestWaitForSend, this.#sendInFlight)
    }
  }

  #proceed(): void {
    if (this.#snapshot.phase !== "running" || this.#isDraining) this.#publish()
    else if (this.#waiting.length > 0) this.#drain()
    else if (this.#pressesInResolution === 0) this.#finishRun()
    else this.#publish()
  }

  async #drain(): Promise<void> {
    const generation = this.#generation
    this.#isDraining = true
    while (this.#snapshot.phase === "running") {
      const item = this.#waiting.shift()
      if (!item) break
      if (this.#snapshot.kind === "undo" && item.step.earlierSession && !item.confirmedEarlier) {
        this.#pause(item, "Earlier session", "This change was made in an earlier session. Undo it anyway?")
        break
      }
      this.#current = item
      this.#publish()
      const sending = this.#send(item)
      this.#sendInFlight = sending
      const outcome = await sending
      if (generation !== this.#generation) return
      this.#current = undefined
      this.#settle(item, outcome)
      this.#stopRequested = false
    }
    this.#isDraining = false
    this.#proceed()
  }

  #settle(item: UndoRunItem, outcome: SettledOutcome): void {
    if (outcome.kind === "done") {
      this.#noteDone(item, outcome)
    } else if (this.#stopRequested) {
      this.#ended++
      this.#publish({ phase: "running" })
    } else if (outcome.kind === "refused") {
      const { message, state, othersOnTop, revertPr, foreignTarget } = outcome
      this.#pause(item, "Conflict", message, {
        lastState: state ?? this.#snapshot.lastState,
        othersOnTop: othersOnTop?.length ? othersOnTop : undefined,
        revertPr,
        foreignTarget,
      })
      this.#transport.notifyRefusal(this.#copy)
    } else {
      const message = "The server did not confirm whether this change was undone."
      this.#pause(item, "Result unknown", message)
    }
  }

  #noteDone(item: UndoRunItem, outcome: Extract<SettledOutcome, { kind: "done" }>): void {
    const { completed, changeCount, finishedItems, kind, lastState } = this.#snapshot
    const changes = item.step.changeCount ?? 1
    this.#ended++
    this.#transport.announceStep(this.#copy, item.step, kind, outcome.auditId)
    if (kind === "redo" && this.#redoCredits > 0) {
      const next = redoStep(outcome.state?.redo)
      if (next) this.#waiting.push(runItem(next))
      this.#redoCredits = next ? this.#redoCredits - 1 : 0
    }
    this.#publish({
      completed: completed + 1,
      changeCount: changeCount + changes,
      finishedItems: [...finishedItems, { label: item.label, changes }].slice(-finishedItemsShown),
      lastState: outcome.state ?? lastState,
    })
  }

  /** Sends a step until the server says how it ended; its answer may be late or lost. */
  async #send(item: UndoRunItem): Promise<SettledOutcome> {
    const generation = this.#generation
    const copy = this.#copy
    const { kind } = this.#snapshot
    const attempt = async () => {
      const { step, opId, confirmOther } = item
      const sending = this.#transport.sendStep(copy, kind, step, opId, confirmOther)
      const outcome = await within(sendTimeout, sending)
      if (outcome?.kind !== "done" && outcome?.kind !== "refused") return undefined
      item.unknown = false
      return outcome
    }

    const outcome = await attempt()
    if (outcome || generation !== this.#generation) return outcome ?? { kind: "unresolved" }
    item.unknown = true
    this.#publish({ phase: "checking" })
    for (let resends = 0; resends < resendLimit; resends++) {
      await delay(resendPause)
      if (generation !== this.#generation) break
      const late = await attempt()
      if (generation !== this.#generation) break
      if (late) {
        this.#publish({ phase: "running" })
        return late
      }
    }
    return { kind: "unresolved" }
  }

  #pause(
    item: UndoRunItem,
    reason: UndoPauseReason,
    message: string,
    details: Partial<UndoRunSnapshot> = {},
  ): void {
    this.#waiting.unshift(item)
    this.#publish({ phase: "paused", reason, message, item: item.label, ...details })
  }

  #finishRun(): void {
    const { completed, changeCount, kind, runId } = this.#snapshot
    if (completed === 0) {
      this.#publish({ phase: "idle" })
      return
    }
    const sets = `${countOf(completed, "change set")} ${kind === "redo" ? "redone" : "undone"}`
    const changes = countOf(changeCount, "change")
    this.#publish({ phase: "finished", summary: `${sets} · ${changes}` })
    this.#finishTimer = setTimeout(() => {
      const isShown = this.#snapshot.phase === "finished" && this.#snapshot.runId === runId
      if (isShown) this.#publish({ phase: "idle" })
    }, summaryShownFor)
  }

  /** Whether what waits is still what comes next; if not, what to tell the user. */
  #revalidate(): Promise<RevalidationProblem | undefined> {
    return this.#snapshot.kind === "redo"
      ? revalidateRedo(this.#transport, this.#copy, this.#waiting)
      : revalidateUndoQueue(this.#transport, this.#copy, this.#waiting)
  }
}

type SettledOutcome =
  | Extract<UndoStepOutcome, { kind: "done" | "refused" }>
  /** Sending it again and again never settled the result. */
  | { readonly kind: "unresolved" }

function stepDetail({ source, affected, restoring, entityIRI }: UndoStep): UndoRunSnapshot["currentDetail"] {
  return source || affected || restoring ? { source, affected, restoring, entityIRI } : undefined
}

/** The promise's result, or undefined when it takes longer. */
async function within<Result>(milliseconds: number, promise: Promise<Result>): Promise<Result | undefined> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<undefined>(resolve => {
    timer = setTimeout(resolve, milliseconds, undefined)
  })
  try {
    return await Promise.race([promise, timeout])
  } finally {
    clearTimeout(timer)
  }
}

/** The page's one run. */
export const undoRunController = new UndoRunController()
holdEdits(undoRunController.pressesDone)
