/*
 * Runs the real `undoRunController` behind the chip, the panel and the dialog, while the answers
 * of `UndoQueueClient` are faked. `undo` lines up the outcomes, draws the chip and presses once;
 * the tests then read the screen, the controller's snapshot and the arguments of the last
 * `sendStep`. The clock is faked so that a long wait can be skipped, and the shared controller is
 * reset after each test.
 */
import { act, fireEvent, render, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { apiClient } from "../../core/apiClient.ts"
import { sharedCopy } from "../../core/ontologyCopy.ts"
import { UndoQueueClient, type UndoStepOutcome } from "../../editing/undo/UndoQueueClient.ts"
import { undoRunController } from "../../editing/undo/UndoRunController.ts"
import { useOntologyUndo } from "../../editing/undo/useOntologyUndo.ts"
import { UndoStatusIndicator } from "./UndoStatusIndicator.tsx"

const copy = sharedCopy("p")

const sendStep = vi.spyOn(UndoQueueClient, "sendStep")
/**
 * user-event waits on a timer between its actions, so it is told how to move the fake clock on.
 */
const user = userEvent.setup({ advanceTimers: vi.advanceTimersByTimeAsync })

beforeEach(() => {
  // The fake clock also runs on with real time, so the waiting inside `findBy…` still comes to an
  // end.
  vi.useFakeTimers({ shouldAdvanceTime: true })
  vi.spyOn(UndoQueueClient, "fetchState").mockResolvedValue(undefined)
  // Gives as many steps as are asked for, numbered from 0, so the step of a single press is "Edit
  // 0".
  vi.spyOn(UndoQueueClient, "fetchQueue").mockImplementation(async (_projectId, count) => ({
    steps: Array.from({ length: count }, (_, index) => ({ changeId: `${index}`, label: `Edit ${index}` })),
  }))
  // Also drops outcomes that an earlier test lined up but did not use.
  sendStep.mockReset()
})

afterEach(() => {
  // A chip that is still mounted follows the controller and draws again, hence `act`.
  act(() => undoRunController.reset())
  vi.useRealTimers()
})

function MenuBar() {
  const { menu } = useOntologyUndo({ copy, onOpenHistory: () => {} })
  return <UndoStatusIndicator menu={menu} />
}

/**
 * Each call of `sendStep` takes the next outcome, so a second one answers the step when it is sent
 * again after a confirmation. A promise is passed on as it is, which lets a test keep a step
 * running.
 */
async function undo(...outcomes: readonly (UndoStepOutcome | Promise<UndoStepOutcome>)[]) {
  for (const outcome of outcomes) sendStep.mockReturnValueOnce(Promise.resolve(outcome))
  render(<MenuBar />)
  await act(() => undoRunController.press(copy, "undo"))
}

const never = new Promise<UndoStepOutcome>(() => {})

test("the panel opens by itself once in a run", async () => {
  await undo(never)
  // With the press in `undo` these make five: one running and four pending, as the chip says.
  for (let press = 0; press < 4; press++) await act(() => undoRunController.press(copy, "undo"))
  await screen.findByRole("region", { name: "Undo progress" })
  const chip = await screen.findByRole("button", { name: "Undoing… · 0 completed · 1 running · 4 pending" })
  // Closes the panel that opened by itself. The later change to "Taking longer than usual…" must
  // not open it again.
  await user.click(chip)
  expect(screen.queryByRole("region")).toBeNull()

  await act(() => vi.advanceTimersByTimeAsync(8_000))
  await screen.findByRole("button", { name: /Taking longer than usual…/ })
  expect(screen.queryByRole("region")).toBeNull()
})

test("a refusal is explained, can be put aside and comes back from the chip", async () => {
  await undo({ kind: "refused", message: "2 classes still refer to Pizza." })
  await screen.findByText(
    "Other items still use it, so it can't be removed yet. (2 classes still refer to Pizza.)",
  )
  // The keys undo nothing behind it: neither an edit nor, as the browser would, what was typed in a field there.
  expect(fireEvent.keyDown(screen.getByRole("dialog"), { key: "z", ctrlKey: true })).toBe(false)
  // The one pending step is the refused one; the key has added none.
  expect(undoRunController.getSnapshot().pending).toBe(1)
  // Its cross is a "Close" too.
  await user.click(screen.getAllByRole("button", { name: "Close" }).at(-1) ?? document.body)
  expect(screen.queryByRole("dialog")).toBeNull()
  await user.click(screen.getByRole("button", { name: "Undo paused · Conflict · 1 pending" }))
  await user.click(screen.getByRole("button", { name: "Stop pending" }))
  expect(screen.queryByRole("dialog")).toBeNull()
  expect(undoRunController.getSnapshot().phase).toBe("idle")
})

test("someone else's change is undone after a question", async () => {
  // The first outcome also names a change on top, yet the question about someone else's change
  // comes first. The second answers the step once it is confirmed.
  await undo(
    {
      kind: "refused",
      message: "Ana made this change.",
      foreignTarget: { username: "Ana", label: "Create class Soup", changes: 3 },
      othersOnTop: [{ changeId: "0", username: "Ana" }],
    },
    { kind: "done" },
  )
  await screen.findByText(
    "Create class Soup was made by Ana and is part of an edit with 3 changes. Undoing it removes all of them from the shared ontology.",
  )
  await user.click(screen.getByRole("button", { name: "Undo it anyway" }))
  await screen.findByRole("button", { name: "Undone · Edit 0" })
  // The fifth argument tells the two confirmations apart: "target" for a step that is someone
  // else's, `true` for changes on top of one's own.
  expect(sendStep.mock.lastCall?.[4]).toBe("target")
  expect(screen.queryByRole("dialog")).toBeNull()
})

test("what was built on a step is named, and only that is undone with it", async () => {
  // Newest first. The second is marked as the user's own, so it reads "by you" in spite of its
  // name, and the heading drops "by other people".
  const othersOnTop = [
    { changeId: "8", label: "Create class Soup", username: "Ana" },
    { changeId: "7", label: "Create class Food", username: "Ben", isOwn: true },
  ]
  await undo({ kind: "refused", message: "Still in use.", othersOnTop }, { kind: "done" })
  await screen.findByText(/^These changes are on top of yours/)
  expect(screen.getAllByRole("listitem").map(item => item.textContent)).toEqual([
    "Create class Soup by Ana",
    "Create class Food by you",
  ])
  await user.click(screen.getByRole("button", { name: "Undo their changes too" }))
  await screen.findByRole("button", { name: "Undone · Edit 0" })
  // The step is sent again with the id of the first entry in the list, "8", as the newest change
  // that the user has seen on top of it.
  expect(sendStep.mock.lastCall?.[2]).toMatchObject({ newestOnTop: "8" })
  expect(sendStep.mock.lastCall?.[4]).toBe(true)
})

test("a change of a pull request leads to its revert; cancelling that stops the run", async () => {
  // Answers posts with an empty object, so the revert dialog can open without a server.
  vi.spyOn(apiClient, "post").mockResolvedValue({})
  await undo({ kind: "refused", message: "Part of a request.", revertPr: { prId: "7", title: "Soups" } })
  await screen.findByRole("dialog", { name: "Revert pull request" })
  // Cancelling here is more than closing: the refused step no longer waits, and the run is over.
  await user.click(screen.getByRole("button", { name: "Cancel" }))
  expect(undoRunController.getSnapshot()).toMatchObject({ phase: "idle", pending: 0 })
})
