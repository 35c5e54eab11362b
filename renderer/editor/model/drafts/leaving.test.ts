/*
 * Checks when leaving the editor asks a question, waits or simply goes ahead. The tests on the
 * Back button put two entries into the browser's history and start the group's effects on a fresh
 * store, then compare the address with the open dialog. The others call the store's operations
 * directly, with answers that they settle by hand. Work under way and typed text are noted outside
 * the store, so a test has to settle or clear what it noted.
 */
import { expect, onTestFinished, test, vi } from "vitest"
import { closeFeedbackPage, openFeedbackPage } from "../../../core/addresses/feedbackRoutes.ts"
import { sharedCopy } from "../../../core/ontologyCopy.ts"
import { lateAnswer } from "../../../core/testAnswer.ts"
import { isUnanswered, noteEditUnderWay, noteTyped } from "../../../ui/unfinishedWork.ts"
import { editorCommands } from "../commands.ts"
import { createEditorScreenStore } from "../createEditorScreenStore.ts"
import { startEffects } from "../effects.ts"
import { leavingGroup } from "./leaving.ts"

test("after many edits and savings, Back asks once and Leave leaves at once", async () => {
  window.history.pushState(null, "", "/library")
  window.history.pushState(null, "", "/file")
  const store = createEditorScreenStore()
  onTestFinished(startEffects(store, leavingGroup.effects ?? []))
  // The first round gives /file its second history entry, and the later ones must add none.
  // Leaving goes back two entries, so one more would keep the user on /file.
  for (let draftCount = 1; draftCount <= 5; draftCount++) {
    store.setState({ hasUnsavedChanges: true, draftCount })
    store.setState({ hasUnsavedChanges: false, draftCount: 0 })
  }
  store.setState({ hasUnsavedChanges: true, draftCount: 1 })
  window.history.back()
  await expect.poll(() => store.getState().dialogs.leave).toBeDefined()
  expect(window.location.pathname).toBe("/file")
  // Stands for the user's choice to leave: it runs the action that was handed to the dialog.
  store.getState().dialogs.leave?.onLeave()
  await expect.poll(() => window.location.pathname).toBe("/library")

  // There the screen shows another file, in which the user goes on.
  store.getState().setCurrentProjectId("other")
  // `pushState` fires no popstate event. It is the store change after it that makes the effect
  // secure the new address.
  window.history.pushState(null, "", "/other")
  store.setState({ hasUnsavedChanges: true, draftCount: 1 })
  window.history.back()
  await expect.poll(() => store.getState().dialogs.leave).toBeDefined()
  expect(window.location.pathname).toBe("/other")
})

test("the way back from a report leaves nothing, and is no question", async () => {
  window.history.pushState(null, "", "/library")
  window.history.pushState(null, "", "/file")
  const store = createEditorScreenStore()
  onTestFinished(startEffects(store, leavingGroup.effects ?? []))
  store.setState({ hasUnsavedCodeViewChanges: true })
  openFeedbackPage("bug")
  // Any store change runs the effect's check. While the report covers the editor, that must not
  // add a history entry.
  store.setState({ searchQuery: "x" })
  closeFeedbackPage()
  await expect.poll(() => window.location.pathname).toBe("/file")
  expect(store.getState().dialogs.leave).toBeUndefined()
  // Now the step leads away from the editor itself, so the same unsaved text does raise the
  // question.
  window.history.back()
  await expect.poll(() => store.getState().dialogs.leave).toBeDefined()
  expect(window.location.pathname).toBe("/file")
})

test("whoever leaves right after the first edit is asked", () => {
  const onBackToProjects = vi.fn()
  const store = createEditorScreenStore()
  store.setState({ currentProjectId: "p", copy: { projectId: "p", isDraft: true }, onBackToProjects })
  // Unsaved changes count only together with a `draftCount` above 0, and that starts at 0. The
  // question must come without waiting for the server's count.
  store.getState().markAsUnsaved()
  store.getState().handleBackToProjects()
  expect(store.getState().dialogs.leave).toBeDefined()
  expect(onBackToProjects).not.toHaveBeenCalled()
})

test("saving a source text publishes no private draft", async () => {
  const saved: string[] = []
  const store = createEditorScreenStore()
  store.setState({
    copy: sharedCopy("p"),
    hasUnsavedChanges: true,
    draftCount: 1,
    hasUnsavedCodeViewChanges: true,
    // Clearing the flag is what sets the second run of the command apart from the first.
    async saveCodeView() {
      saved.push("text")
      store.setState({ hasUnsavedCodeViewChanges: false })
      return true
    },
    handleSave: async () => void saved.push("draft"),
  })
  await editorCommands.save.run(store.getState())
  expect(saved).toEqual(["text"])
  await editorCommands.save.run(store.getState())
  expect(saved).toEqual(["text", "draft"])
})

test("nothing is asked once all is saved", async () => {
  window.history.pushState(null, "", "/library")
  window.history.pushState(null, "", "/file")
  const store = createEditorScreenStore()
  onTestFinished(startEffects(store, leavingGroup.effects ?? []))
  store.setState({ hasUnsavedChanges: true, draftCount: 1 })
  store.setState({ hasUnsavedChanges: false, draftCount: 0 })
  // The second entry made for the unsaved edit is still there after saving. The effect has to take
  // another step back by itself to reach /library.
  window.history.back()
  await expect.poll(() => window.location.pathname).toBe("/library")
  expect(store.getState().dialogs.leave).toBeUndefined()
})

test("leaving waits for what was confirmed, stays when that has failed, and asks about what was only typed", async () => {
  const store = createEditorScreenStore()
  const onLeave = vi.fn()
  const edit = () => {
    const answer = lateAnswer()
    noteEditUnderWay(answer.promise)
    // The edit is noted first, so that leaving finds an unanswered one and waits.
    store.getState().leaveSafely(onLeave)
    return answer
  }
  const failing = edit()
  failing.reject(new Error("Refused"))
  await expect.poll(isUnanswered).toBe(false)
  expect([onLeave.mock.calls.length, store.getState().dialogs.leave]).toEqual([0, undefined])

  const typed = {}
  noteTyped(typed, true)
  // Nothing is unanswered here, so the question comes at once, without a wait.
  store.getState().leaveSafely(onLeave)
  expect(store.getState().dialogs.leave).toBeDefined()
  store.getState().closeDialog("leave")
  // Otherwise the typed text would still count below, and the last step would ask instead of
  // leaving.
  noteTyped(typed, false)

  const made = edit()
  expect(onLeave).not.toHaveBeenCalled()
  made.resolve()
  await expect.poll(() => onLeave.mock.calls.length).toBe(1)
})

test("whoever waits long for the last answer is asked, and stays if they say so", async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const store = createEditorScreenStore()
  const onLeave = vi.fn()
  const late = lateAnswer()
  noteEditUnderWay(late.promise)
  store.getState().leaveSafely(onLeave)
  // Longer than the 1500 ms after which a waiting user is asked.
  await vi.advanceTimersByTimeAsync(2000)
  expect(store.getState().dialogs.leave).toBeDefined()
  // Closing the dialog means staying, so the answer that comes afterwards must not run `onLeave`.
  store.getState().closeDialog("leave")
  late.resolve()
  await vi.advanceTimersByTimeAsync(2000)
  expect(onLeave).not.toHaveBeenCalled()
})
