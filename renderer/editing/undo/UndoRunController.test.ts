/*
 * Drives an undo/redo run controller against an in-memory server and checks what it sends,
 * announces and shows. Presses go in through the start helper, steps come back through the fake's
 * history lists, and each test reads the result from the press promises, the snapshot and the
 * fake's records. Time is simulated, so a test must advance the clock before timeouts, resends or
 * delayed answers happen. Scripted answers are used up in the order of the sends, which makes it
 * matter whether they are queued before or after a press. The later tests also cover how edits and
 * undos wait for each other.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import type { UndoRedoState } from "../../../protocol/routes/undo.ts"
import { type OntologyCopy, sharedCopy } from "../../core/ontologyCopy.ts"
import { editInTurn, editsHeld, holdEdits, noteEditUnderWay } from "../../ui/unfinishedWork.ts"
import { noteSaving } from "../typedAhead.ts"
import type { UndoQueue, UndoRunTransport, UndoStep, UndoStepOutcome } from "./UndoQueueClient.ts"
import { UndoRunController } from "./UndoRunController.ts"

/**
 * The controller compares copies by identity, so presses meant for one run must pass this same
 * value; a different one is refused while a run is going.
 */
const copy = sharedCopy("p")
const refusal = { kind: "refused", message: "Pizza changed since." } as const

// The controller waits up to 30 s for an answer, 3 s between resends and 5 s before it hides a
// summary; fake time lets tests cross these limits at once.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A server with a history of changes, of which each call can be answered differently. */
class FakeServer implements UndoRunTransport {
  /**
   * Filled before the answer is chosen, so it holds every attempt, resends and refused ones
   * included. The list of announcements holds only steps that the controller took as done.
   */
  readonly sent: { projectId: string; opId: string; changeId: string; confirmation?: unknown }[] = []
  readonly announced: string[] = []
  /** Answers in place of the next ones. */
  readonly answers: (UndoStepOutcome | "never")[] = []
  /**
   * Operation ids that have already moved a step. A resend under such an id is answered as done
   * without moving a second one.
   */
  readonly applied = new Set<string>()
  undone: UndoStep[] = []
  refusals = 0
  sendTime = 0
  blocked: UndoQueue["blocked"]
  history: UndoStep[]

  constructor(...ids: readonly string[]) {
    this.history = ids.map(changeId => ({
      changeId,
      auditId: `audit-${changeId}`,
      label: `Edit ${changeId}`,
    }))
  }

  /**
   * Cuts the queue to the requested count. The controller asks for one step more than it already
   * knows of, and that extra one is what the press will undo.
   */
  readonly fetchQueue = async (_copy: OntologyCopy, count: number): Promise<UndoQueue> => ({
    steps: this.history.slice(0, count),
    blocked: this.blocked,
  })
  readonly fetchState = async () => this.state
  readonly sendStep: UndoRunTransport["sendStep"] = async ({ projectId }, kind, step, opId, confirmation) => {
    this.sent.push({ projectId, opId, changeId: step.changeId, confirmation })
    // A scripted answer is returned before the lists are touched, so after a refusal, an unknown
    // result or silence the step still leads the history.
    const answer = this.answers.shift()
    if (answer === "never") return new Promise(() => {})
    if (answer) return answer
    // Both lists have their next step at index 0. Undoing b and then a from [b, a] leaves [a, b]
    // to redo, so redoing starts with a.
    const [from, to] = kind === "undo" ? [this.history, this.undone] : [this.undone, this.history]
    if (!this.applied.has(opId)) {
      if (from[0]?.changeId !== step.changeId)
        return { kind: "refused", message: "Your history changed. Try again." }
      to.unshift(...from.splice(0, 1))
      this.applied.add(opId)
    }
    // The delay comes after the move, so the step has left the queue while its answer is still on
    // the way. A press in that gap must not mistake this for somebody else's change.
    if (this.sendTime) await new Promise(resolve => setTimeout(resolve, this.sendTime))
    return { kind: "done", auditId: `audit-${opId}`, state: this.state }
  }
  readonly announceStep: UndoRunTransport["announceStep"] = ({ projectId }, step, kind) => {
    this.announced.push(`${kind} ${step.changeId} in ${projectId}`)
  }
  readonly leaveOut: UndoRunTransport["leaveOut"] = (_, { changeId }) => {
    // Moves the step to the far end: leaving out c turns [c, b, a] into [b, a, c]. For an id that
    // is not found, the index -1 takes the last step and puts it back, which changes nothing.
    const place = this.history.findIndex(step => step.changeId === changeId)
    this.history.push(...this.history.splice(place, 1))
  }
  readonly notifyRefusal = () => {
    this.refusals++
  }

  get state(): UndoRedoState {
    // An empty list gives only `available: false`, since spreading an undefined step adds no
    // fields.
    const preview = ([step]: readonly UndoStep[]) => ({ ...step, available: step !== undefined })
    return { undo: preview(this.history), redo: preview(this.undone) }
  }
}

function start(...ids: readonly string[]) {
  const server = new FakeServer(...ids)
  const controller = new UndoRunController(server)
  const pressUndo = (of = copy) => controller.press(of, "undo")
  // The redo preview is read at the moment of the press, as the first redo of a run is taken from
  // this hint. Further presses in that run only add credits and ignore it.
  const pressRedo = (of = copy) => controller.press(of, "redo", server.state.redo)
  return { server, controller, pressUndo, pressRedo }
}

/**
 * Promise callbacks run too while the clock advances, so a call with 0 is enough when the fake
 * answers without delay.
 */
const settle = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds)

// The two times lie on either side of the 1 s that a press waits for the step in flight. At 4 s
// the press has to find its step by seeing that the one in flight has left the queue.
test.each([40, 4_000])(
  "quick presses undo one step each, in order, also when each answer takes %i ms",
  async sendTime => {
    const { server, controller, pressUndo } = start("d", "c", "b", "a")
    server.sendTime = sendTime
    const presses = [pressUndo(), pressUndo(), pressUndo(), pressUndo(), pressUndo()]
    // Four steps of 4 s end at 16 s and the summary stays until 21 s, so at 20 s the run still
    // counts as finished. The 5 s added below pass that end.
    await settle(5 * sendTime)

    expect((await Promise.all(presses)).map(press => press.accepted)).toEqual([true, true, true, true, false])
    expect((await presses[4])?.message).toBe("Nothing to undo")
    expect(server.announced).toEqual(["d", "c", "b", "a"].map(id => `undo ${id} in p`))
    expect(controller.getSnapshot()).toMatchObject({
      phase: "finished",
      completed: 4,
      summary: "4 change sets undone · 4 changes",
    })
    await settle(5_000)
    expect(controller.getSnapshot().phase).toBe("idle")
  },
)

test("a press that means an edit under way takes back nothing else when that fails", async () => {
  const { server, pressUndo } = start("b", "a")
  // The promise executor runs at once, so this placeholder is replaced by the real reject before
  // it is called.
  let refuse = (_: Error) => {}
  noteEditUnderWay(new Promise((_, reject) => (refuse = reject)))
  const press = pressUndo()
  await settle()
  refuse(new Error("refused"))
  expect(await press).toMatchObject({ accepted: false, message: expect.stringContaining("failed") })
  expect(server.sent).toEqual([])
  // The failed edit has been answered by now, so it no longer stands in for the next press.
  expect(await pressUndo()).toEqual({ accepted: true })
})

test("a press after somebody else's change is refused once the step in flight cannot explain it", async () => {
  const { server, pressUndo } = start("b", "a")
  server.answers.push("never")
  await pressUndo()
  // The unanswered b is still in the queue, now behind x. After waiting 1 s the press sees [x, b]
  // again, and since b has not left, its being in flight cannot account for x.
  server.history.unshift({ changeId: "x" })
  const press = pressUndo()
  await settle(1_000)
  expect(await press).toEqual({ accepted: false, message: "Your history changed. Try again." })
})

test("a redo run takes each next step from the server's answer and drops presses that find none", async () => {
  const { server, controller, pressUndo, pressRedo } = start("b", "a")
  await Promise.all([pressUndo(), pressUndo()])
  await settle()
  server.sendTime = 10
  const presses = await Promise.all([pressRedo(), pressRedo(), pressRedo()])
  expect(presses.every(press => press.accepted)).toBe(true)
  // The first redo is in flight and does not count as pending; the other two presses are credits.
  // The answer to a names b and uses one credit, and the answer to b names nothing, which drops
  // the last.
  expect(controller.getSnapshot().pending).toBe(2)
  expect(await pressUndo()).toEqual({ accepted: false, message: "Wait for the current run to finish." })
  await settle(100)
  expect(server.history.map(step => step.changeId)).toEqual(["b", "a"])
  expect(controller.getSnapshot()).toMatchObject({ phase: "finished", completed: 2, pending: 0 })
  expect((await pressRedo()).message).toBe("Nothing to redo")
})

test("a redo that is pressed while an edit is under way finds nothing, and keeps the edit from nothing", async () => {
  const { server, controller, pressUndo, pressRedo } = start("b", "a")
  await pressUndo()
  await settle()
  noteEditUnderWay(new Promise(resolve => setTimeout(resolve, 10)))
  expect(await pressRedo()).toEqual({ accepted: false, message: "Nothing to redo" })
  // The refused redo started no run, and the earlier undo has finished, so there is nothing for an
  // edit to wait for.
  expect(controller.pressesDone()).toBeUndefined()
  expect(server.sent).toHaveLength(1)
  // Lets the edit end here, so that it is not still under way when the next test begins.
  await settle(10)
})

test("a lost answer is sent again under the same id and counts once", async () => {
  const { server, controller, pressUndo } = start("b", "a")
  server.answers.push("never", { kind: "unknown", message: "busy" })
  await pressUndo()
  // Exactly the time after which a send without an answer is given up and the run turns to
  // checking.
  await settle(30_000)
  expect(controller.getSnapshot()).toMatchObject({ phase: "checking", running: true })
  expect((await pressUndo()).message).toBe("Undo is paused. Continue or stop it first.")
  // Two resend pauses of 3 s: the first resend gets the scripted unknown result, the second gets
  // through. With the original send that makes three.
  await settle(6_000)
  expect(new Set(server.sent.map(send => send.opId)).size).toBe(1)
  expect(server.sent).toHaveLength(3)
  expect(server.announced).toEqual(["undo b in p"])
  expect(controller.getSnapshot().phase).toBe("finished")
})

test("a step whose result stays unknown pauses the run and goes on under its old id", async () => {
  const { server, controller, pressUndo } = start("a")
  // One first attempt and ten resends use up all eleven answers, and ten pauses of 3 s fill the 30
  // s below.
  server.answers.push(...Array.from({ length: 11 }, () => ({ kind: "running" }) as const))
  await pressUndo()
  await settle(30_000)
  expect(controller.getSnapshot()).toMatchObject({
    phase: "paused",
    reason: "Result unknown",
    item: "Edit a",
    pending: 1,
  })
  // The step may have been applied after all, so it must keep its id; under a new one the server
  // could not recognise it as the same operation.
  await controller.resume()
  await settle()
  expect(new Set(server.sent.map(send => send.opId)).size).toBe(1)
  expect(controller.getSnapshot().phase).toBe("finished")
})

test("a refusal that comes late is no unknown result: the step goes on under a new id", async () => {
  const { server, controller, pressUndo } = start("a")
  server.answers.push(...Array.from({ length: 11 }, () => ({ kind: "running" }) as const))
  // Meets the send that follows the first resume. A refusal settles the result, so the step is no
  // longer unknown and the second resume may give it a new id.
  server.answers.push(refusal)
  await pressUndo()
  await settle(30_000)
  await controller.resume()
  await settle()
  expect(controller.getSnapshot()).toMatchObject({ phase: "paused", reason: "Conflict" })
  await controller.resume()
  await settle()
  expect(new Set(server.sent.map(send => send.opId)).size).toBe(2)
  expect(controller.getSnapshot().phase).toBe("finished")
})

test("a change of an earlier session waits for the user's consent", async () => {
  const { server, controller, pressUndo } = start("a")
  server.history = server.history.map(step => ({ ...step, earlierSession: true }))
  await pressUndo()
  // No settling is needed: the run pauses before the press resolves, and before anything is sent.
  expect(controller.getSnapshot()).toMatchObject({
    phase: "paused",
    reason: "Earlier session",
    running: false,
  })
  expect(server.sent).toEqual([])
  await controller.resume()
  await settle()
  expect(server.announced).toEqual(["undo a in p"])
})

test("a refused undo goes on only when its steps still lead the history", async () => {
  const { server, controller, pressUndo } = start("b", "a")
  server.answers.push(refusal)
  await Promise.all([pressUndo(), pressUndo()])
  await settle()
  // The refused step goes back to the front of what waits, so it counts as pending together with
  // a.
  expect(controller.getSnapshot()).toMatchObject({
    phase: "paused",
    reason: "Conflict",
    message: "Pizza changed since.",
    pending: 2,
  })
  expect(server.refusals).toBe(1)

  // With x in front, the waiting b and a no longer lead the history, so resuming only changes the
  // message and the run stays paused.
  server.history.unshift({ changeId: "x" })
  await controller.resume()
  expect(controller.getSnapshot()).toMatchObject({
    phase: "paused",
    message: "History changed since these were queued. Stop pending and try again.",
  })
  server.history.shift()
  await controller.resume()
  await settle()
  expect(server.announced).toHaveLength(2)
  expect(server.sent[1]?.opId).not.toBe(server.sent[0]?.opId)
})

test("a refused undo can be left out, and the step before it is undone instead", async () => {
  const { server, controller, pressUndo } = start("c", "b", "a")
  server.answers.push(refusal)
  await pressUndo()
  await settle()
  await controller.leaveOut()
  await settle()
  expect(server.announced).toEqual(["undo b in p"])
  expect(controller.getSnapshot()).toMatchObject({ phase: "finished", completed: 1 })
  expect(server.history.map(step => step.changeId)).toEqual(["a", "c"])
})

test("a run does not come back to what was left out, and the next press does", async () => {
  const { server, controller, pressUndo } = start("b", "a")
  // One refusal each for b, for a, and for b again in the new run.
  server.answers.push(refusal, refusal, refusal)
  await pressUndo()
  await settle()
  expect(await controller.leaveOut()).toEqual({ accepted: true })
  await settle()
  // Leaving out b and then a brings b back to the front, but this run remembers both. It ends with
  // nothing completed, so it goes straight to idle without a summary.
  expect(await controller.leaveOut()).toEqual({ accepted: false, message: "Nothing else to undo" })
  await settle()
  expect(controller.getSnapshot().phase).toBe("idle")
  // A new run forgets what the last one left out, so b is tried again.
  await pressUndo()
  await settle()
  expect(controller.getSnapshot()).toMatchObject({ phase: "paused", item: "Edit b" })
})

test("a refused redo goes on while it is still the next redo", async () => {
  const { server, controller, pressUndo, pressRedo } = start("a")
  await pressUndo()
  await settle()
  server.answers.push({ kind: "refused", message: "Pizza was created again." })
  await pressRedo()
  await settle()
  expect(controller.getSnapshot()).toMatchObject({ phase: "paused", reason: "Conflict" })
  await controller.resume()
  await settle()
  expect(server.announced).toEqual(["undo a in p", "redo a in p"])
})

test("consent to undo someone else's change is sent with the step", async () => {
  const { server, controller, pressUndo } = start("a")
  server.answers.push({
    kind: "refused",
    message: "This is Ana's change.",
    foreignTarget: { username: "Ana", changes: 1 },
    othersOnTop: [{ changeId: "a", username: "Ana" }],
  })
  await pressUndo()
  await settle()
  controller.confirmOthers()
  await settle()
  // The consent is "target" because the refusal named a foreign target; with only others' changes
  // on top it would be `true`.
  expect(server.sent.map(send => send.confirmation)).toEqual([undefined, "target"])
  expect(controller.getSnapshot()).toMatchObject({ phase: "finished", foreignTarget: undefined })
})

test("stopping drops what waits and lets the step in flight finish", async () => {
  const { server, controller, pressUndo } = start("c", "b", "a")
  server.sendTime = 50
  pressUndo()
  pressUndo()
  await settle(10)
  // The second press is still waiting for c to be answered, and this one queues behind it.
  // Stopping outdates both, so it resolves as not accepted and without a message.
  const late = pressUndo()
  controller.stopPending()
  await settle(100)
  expect(await late).toEqual({ accepted: false })
  expect(server.announced).toEqual(["undo c in p"])
  expect(controller.getSnapshot()).toMatchObject({ phase: "finished", completed: 1, pending: 0 })
})

test("a press after stopping is told when it is refused", async () => {
  const { server, controller, pressUndo } = start("b", "a")
  server.sendTime = 50
  await pressUndo()
  controller.stopPending()
  void pressUndo()
  // Queued after the first send has passed the script, so it meets the second. The request to stop
  // must end with the first step, or this refusal would be swallowed instead of pausing the run.
  server.answers.push(refusal)
  await settle(100)
  expect(controller.getSnapshot()).toMatchObject({ phase: "paused", message: "Pizza changed since." })
})

test("after a reset no late answer reaches the next project", async () => {
  const { server, controller, pressUndo } = start("b", "a")
  server.sendTime = 1_000
  await pressUndo(sharedCopy("old"))
  controller.reset()
  expect(controller.getSnapshot().phase).toBe("idle")
  await pressUndo(sharedCopy("new"))
  await settle(3_000)
  // The old send had already moved b on the shared fake, so the new run finds a. The old answer
  // arrives after 1 s but is neither announced nor counted.
  expect(server.announced).toEqual(["undo a in new"])
  expect(controller.getSnapshot()).toMatchObject({ phase: "finished", completed: 1 })
})

test("at most 25 undos wait", async () => {
  const { server, pressUndo } = start(...Array.from({ length: 40 }, (_, index) => `${index}`))
  server.answers.push("never")
  // All presses are made before any can resolve. The 25 still looking for their step already count
  // as waiting, so the 26th is refused at once.
  const presses = Array.from({ length: 26 }, () => pressUndo())
  expect((await presses[25])?.message).toBe("At most 25 undos can wait at once.")
})

test("an edit waits for the undos that were pressed before it, and those after it wait for the edit", async () => {
  const { server, controller, pressUndo } = start("b", "a")
  server.sendTime = 40
  expect(controller.pressesDone()).toBeUndefined()
  void pressUndo()
  void pressUndo()
  // Only the two presses made so far are waited for. The third, below, waits for the edit in turn;
  // if the edit waited for it too, neither would ever go on.
  const edit = controller
    .pressesDone()
    ?.then(() => server.history.unshift({ changeId: "new", label: "Edit new" }))
  noteEditUnderWay(edit!)
  void pressUndo()
  await settle(2000)
  expect(server.sent.map(({ changeId }) => changeId)).toEqual(["b", "a", "new"])
  expect(controller.pressesDone()).toBeUndefined()
})

test("an edit also waits while the lost answer to an undo before it is asked for again", async () => {
  const { server, controller, pressUndo } = start("b", "a")
  // The fake does not apply b on this answer, so the resend after 3 s undoes it, and a follows.
  // The edit must wait through the checking phase, or it would land on top of a before a is
  // undone.
  server.answers.push({ kind: "unknown", message: "lost" })
  void pressUndo()
  void pressUndo()
  await settle()
  expect(controller.getSnapshot().phase).toBe("checking")
  void controller.pressesDone()?.then(() => server.history.unshift({ changeId: "new" }))
  await settle(5000)
  expect(server.sent.map(({ changeId }) => changeId)).toEqual(["b", "b", "a"])
  expect(server.history).toEqual([{ changeId: "new" }])
})

// Each case ends presses in a different way before the real check. If the counts of pressed and
// ended undos were then out of step, the next edit would go too early or wait forever.
test.each<[string, (run: ReturnType<typeof start>) => unknown]>([
  ["stopping", ({ controller, pressUndo }) => [pressUndo(), pressUndo(), controller.stopPending()]],
  [
    "leaving out a refused one",
    async ({ server, controller, pressUndo }) => {
      server.answers.push(refusal)
      await pressUndo()
      await settle()
      return controller.leaveOut()
    },
  ],
  [
    "redoing several",
    async ({ pressUndo, pressRedo }) => {
      await Promise.all([pressUndo(), settle(100)])
      await Promise.all([pressUndo(), settle(100)])
      return [pressRedo(), pressRedo()]
    },
  ],
])("after %s an edit has its place between two undos", async (_, before) => {
  const run = start("d", "c", "b", "a")
  const { server, controller, pressUndo } = run
  server.sendTime = 40
  await before(run)
  // Lets the preparing run end, so that the next press starts a new one with its counts at zero.
  await settle(300)
  void pressUndo()
  const edit = controller
    .pressesDone()
    ?.then(() => server.history.unshift({ changeId: "new", label: "Edit new" }))
  noteEditUnderWay(edit!)
  void pressUndo()
  await settle(2000)
  // The edit went in after the first undo and before the second, which therefore took it back.
  expect(server.sent.at(-1)?.changeId).toBe("new")
})

test("what a dialog has yet to send does not wait for the undo that waits for the dialog", async () => {
  const { server, controller, pressUndo } = start("a")
  // The callback runs only after the press below has been made. That press is not counted until
  // the dialog is saved, so `pressesDone` has nothing to wait for; counted at once, the two would
  // block each other.
  const saved = Promise.resolve().then(async () => {
    await controller.pressesDone()
    server.history.unshift({ changeId: "new", label: "Edit new" })
  })
  noteSaving(saved, () => true)
  void pressUndo()
  await settle(2000)
  expect(server.sent.map(({ changeId }) => changeId)).toEqual(["new"])
})

test("an edit that cannot be sent at once comes before an undo that was pressed after it", async () => {
  const { server, controller, pressUndo } = start("a")
  // Loading the controller's module made edits wait for the page's own run, so this test's
  // controller has to take that place. The hook below puts in one that holds nothing, for the
  // tests that follow.
  holdEdits(controller.pressesDone)
  onTestFinished(() => holdEdits(() => undefined))
  const edit = (ready: Promise<unknown>, changeId: string) => {
    const own = editInTurn(ready, async () => {
      await editsHeld()
      server.history.unshift({ changeId })
    })
    noteEditUnderWay(own)
    return own
  }
  // Not ready for 100 ms, but noted before the press, so the undo waits for it and takes it back.
  const early = edit(new Promise(resolve => setTimeout(resolve, 100)), "early")
  void pressUndo()
  void edit(early, "late")
  await settle(2000)
  expect(server.sent.map(({ changeId }) => changeId)).toEqual(["early"])
  // The edit noted after the press goes in once the undo is done, and so stays on top of the
  // untouched a.
  expect(server.history.map(({ changeId }) => changeId)).toEqual(["late", "a"])
})
