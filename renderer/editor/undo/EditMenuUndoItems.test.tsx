/*
 * Tests the ways to undo and redo an ontology: keys, the desktop's menu, a code editor around the
 * page and the Edit menu, and when the next step is asked for again. `EditorScreen` joins the hook
 * `useOntologyUndo` to the menu's items. `fetchState` and `press` are faked, so most tests check
 * which call a gesture leads to and not an undo itself. The controller is one object for all tests
 * and is therefore reset after each.
 */
import { act, cleanup, render, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { useState } from "react"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { AppliedChange } from "../../../protocol/changes.ts"
import type { EntityCounts } from "../../../protocol/routes/opening.ts"
import type { UndoRedoState } from "../../../protocol/routes/undo.ts"
import { announceAppliedMutation, publishCommittedChange } from "../../core/committedChanges.ts"
import { postToPage } from "../../core/hostEnvironment.ts"
import { notificationService } from "../../core/notificationService.ts"
import { type OntologyCopy, sharedCopy } from "../../core/ontologyCopy.ts"
import { UndoQueueClient } from "../../editing/undo/UndoQueueClient.ts"
import { undoRunController } from "../../editing/undo/UndoRunController.ts"
import { useOntologyUndo } from "../../editing/undo/useOntologyUndo.ts"
import { EditMenuUndoItems } from "./EditMenuUndoItems.tsx"

const pizza = sharedCopy("p")

/**
 * The two steps differ in label and id, so a press that carries the wrong one shows up in the
 * comparisons.
 */
const state: UndoRedoState = {
  undo: { available: true, label: "Create class Pizza", changeId: "c1" },
  redo: { available: true, label: "Delete class Wine", changeId: "c2", auditId: "a2" },
}

const fetchState = vi.spyOn(UndoQueueClient, "fetchState")
/**
 * Can be reassigned because one test restores the real method; the set-up then spies on it anew.
 */
let press = vi.spyOn(undoRunController, "press")

beforeEach(() => {
  // The reset also drops answers that an earlier test has set, such as the `undefined` for another
  // project.
  fetchState.mockReset().mockResolvedValue(state)
  press = vi.spyOn(undoRunController, "press").mockReset().mockResolvedValue({ accepted: true })
  // jsdom has no text commands.
  document.execCommand = vi.fn(() => true)
})

// Unmounts first, while the stubbed globals are still there for the screen's own clean-up, and
// resets the controller once no screen follows it.
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  undoRunController.reset()
})

/**
 * The hook is called here and not inside the menu, so keys and announcements work while the menu
 * is closed. The items are mounted anew each time it opens.
 */
function EditorScreen({ copy = pizza }: { readonly copy?: OntologyCopy }) {
  const { menu } = useOntologyUndo({ copy, onOpenHistory: () => {} })
  const [isMenuOpen, setMenuOpen] = useState(false)
  return (
    <>
      <input aria-label="Label" />
      <button type="button" className="kelvarin-top-menu-button" onClick={() => setMenuOpen(true)}>
        Edit
      </button>
      {isMenuOpen && (
        <div className="kelvarin-top-menu-dropdown">
          <EditMenuUndoItems menu={menu} onClose={() => setMenuOpen(false)} />
        </div>
      )}
    </>
  )
}

test("keys undo and redo the ontology, but never from a field or under a dialog", async () => {
  const user = userEvent.setup()
  render(<EditorScreen />)
  await user.click(screen.getByText("Edit"))
  // Waits for the fetched state, because the presses below are expected to carry its steps.
  await screen.findByText("Redo ontology change: Delete class Wine")

  // Ctrl+Z, Ctrl+Shift+Z and Ctrl+Y in turn: one undo and two redos.
  await user.keyboard("{Control>}z{/Control}{Control>}{Shift>}z{/Shift}{/Control}{Control>}y{/Control}")
  expect(press.mock.calls).toEqual([
    [pizza, "undo", state.undo],
    [pizza, "redo", state.redo],
    [pizza, "redo", state.redo],
  ])

  press.mockClear()
  await user.type(screen.getByLabelText("Label"), "x{Control>}z{/Control}")
  // Takes the focus out of the field, so that only the dialog can hold back the next key.
  await user.click(document.body)
  expect(document.activeElement).toBe(document.body)
  // Added outside React, so unmounting would not take it away; it is removed by hand below.
  const dialog = document.body.appendChild(document.createElement("div"))
  dialog.role = "dialog"
  await user.keyboard("{Control>}z{/Control}")
  dialog.remove()
  expect(press).not.toHaveBeenCalled()
})

test("the desktop's key undoes typing until it has become a change of the ontology", async () => {
  // Receives the callback that the screen registers with the stubbed bridge, which must therefore
  // exist before the render. Calling it stands for the key of the desktop's menu.
  let pressMenuKey = (_action: "undo" | "redo") => {}
  vi.stubGlobal("desktopBridge", {
    onMenuUndoRedo(callback: typeof pressMenuKey) {
      pressMenuKey = callback
      return () => {}
    },
  })
  const user = userEvent.setup()
  render(<EditorScreen />)
  await user.type(screen.getByLabelText("Label"), "Pizza")
  act(() => pressMenuKey("undo"))
  expect(document.execCommand).toHaveBeenCalledWith("undo")
  expect(press).not.toHaveBeenCalled()

  // The focus stays in the field. Only this announcement makes the difference: the same key now
  // goes to `press`, and the count of text commands stays at one.
  announceAppliedMutation("p", [{ type: "updateClassLabel", iri: "C" }], "set-1", false)
  act(() => pressMenuKey("undo"))
  expect(document.execCommand).toHaveBeenCalledOnce()
  expect(press).toHaveBeenCalledOnce()
})

test("a code editor's own keys reach the ontology, and it knows when they should", async () => {
  const postMessage = vi.fn()
  vi.stubGlobal("vscode", { postMessage })
  vi.spyOn(document, "hasFocus").mockReturnValue(true)
  const user = userEvent.setup()
  const { unmount } = render(<EditorScreen />)
  // Polls because the message may come later, and looks at the last one only, so repeated messages
  // do no harm.
  const lastContext = (ontology: boolean) =>
    expect.poll(() => postMessage).toHaveBeenLastCalledWith({ type: "focusContext", ontology })
  await lastContext(true)
  await user.click(screen.getByLabelText("Label"))
  await lastContext(false)
  await user.click(document.body)
  await lastContext(true)
  // The code editor sends its undo as a message to the page; with the focus outside the field it
  // has to lead to one press.
  act(() => postToPage({ type: "ontologyUndo" }))
  expect(press).toHaveBeenCalledExactlyOnceWith(pizza, "undo", expect.anything())
  // A screen that goes away must take its claim to the keys back, or the last message would still
  // say `true`.
  unmount()
  await lastContext(false)
})

test("publishing a draft ends a paused run, whose steps are gone", async () => {
  vi.spyOn(UndoQueueClient, "fetchQueue").mockResolvedValue({
    steps: [{ changeId: "c", earlierSession: true }],
  })
  // This test needs the real `press`. The only step in the queue comes from an earlier session, so
  // the run pauses before it.
  press.mockRestore()
  render(<EditorScreen />)
  await act(() => undoRunController.press(pizza, "undo"))
  expect(undoRunController.getSnapshot().phase).toBe("paused")
  act(() => announceAppliedMutation("p", [{ type: "draftPublish" }], undefined, false))
  expect(undoRunController.getSnapshot().phase).toBe("idle")
})

test("the Edit menu acts on the field that the user just left", async () => {
  const user = userEvent.setup()
  render(<EditorScreen />)
  await user.click(screen.getByLabelText("Label"))
  // This click moves the focus to the button, so the field has to be remembered for the text undo
  // to reach it.
  await user.click(screen.getByText("Edit"))
  await user.click(screen.getByText("Undo text edit"))
  expect(document.activeElement).toBe(screen.getByLabelText("Label"))
  expect(document.execCommand).toHaveBeenCalledWith("undo")
})

test("what the next undo does is asked again after changes and forgotten with the project", async () => {
  const { rerender } = render(<EditorScreen />)
  await userEvent.click(screen.getByText("Edit"))
  await screen.findByText("Undo ontology change: Create class Pizza")
  // Set before the announcement, which is what makes the open menu ask again.
  fetchState.mockResolvedValue({ ...state, undo: { available: true, label: "Delete class Soup" } })
  announceAppliedMutation("p", [{ type: "deleteClass", iri: "C" }], "set-2", false)
  await screen.findByText("Undo ontology change: Delete class Soup")

  // Holds back an answer for "p" until the screen shows another project. The request after the
  // focus event takes this one-time promise, and the requests for "other" get `undefined`. If the
  // late answer were accepted, the menu would offer "Create class Pizza" in the wrong project.
  let answerLate = (_state: UndoRedoState) => {}
  fetchState.mockReturnValueOnce(new Promise(resolve => (answerLate = resolve)))
  act(() => window.dispatchEvent(new Event("focus")))
  fetchState.mockResolvedValue(undefined)
  rerender(<EditorScreen copy={sharedCopy("other")} />)
  await act(async () => answerLate(state))
  screen.getByText("Undo ontology change: nothing to undo")
})

test("what a draft takes over from others ends no redo in it", async () => {
  const user = userEvent.setup()
  render(<EditorScreen copy={{ projectId: "p", isDraft: true }} />)
  await user.click(screen.getByText("Edit"))
  await screen.findByText("Redo ontology change: Delete class Wine")
  // Compared with a later count, so the test needs no fixed number of requests for the first
  // drawing.
  const asked = fetchState.mock.calls.length
  const change: AppliedChange = {
    changeSetId: "set-3",
    auditId: "a3",
    direction: "APPLY",
    user: { id: "me", name: "" },
    label: "",
    version: 2,
    lists: [],
    counts: {} as EntityCounts,
  }
  // A remote change makes the screen ask for the state again. The answer still holds a redo, so
  // Ctrl+Y must still pass it on.
  publishCommittedChange({ projectId: "p", draft: true, direction: "APPLY", isRemote: true, change })
  await expect.poll(() => fetchState.mock.calls.length).toBeGreaterThan(asked)
  await user.keyboard("{Control>}y{/Control}")
  expect(press).toHaveBeenCalledWith(expect.anything(), "redo", state.redo)
})

test("a refused press tells why", async () => {
  const info = vi.spyOn(notificationService, "info")
  // Overrides the accepted answer of the set-up; its message has to reach the user unchanged.
  press.mockResolvedValue({ accepted: false, message: "Nothing to undo" })
  render(<EditorScreen />)
  await userEvent.keyboard("{Control>}z{/Control}")
  expect(info).toHaveBeenCalledWith("Undo", "Nothing to undo")
})
