/*
 * Tests the dialogs through the real store and the real host, with server requests answered
 * locally. Each test draws the host, opens a dialog by a store call and then acts as a user would,
 * by button, key or pointer. What is checked is both what the screen shows and what is left in the
 * store. Handlers from outside are mocks, so that their calls can be counted.
 */
import { act, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { sharedCopy } from "../../core/ontologyCopy.ts"
import { ThemeProvider } from "../../core/theme/ThemeProvider.tsx"
import { drawEntityPane } from "../../entities/testClassEditor.tsx"
import { owlThing } from "../../ontology/classItem.ts"
import { createEditorScreenStore } from "../model/createEditorScreenStore.ts"
import { answerRequests } from "../model/testRequests.ts"
import type { EditorScreenModel } from "../model/types.ts"
import { ScreenDialogs } from "./ScreenDialogs.tsx"

// The file dialog fetches the files of project p as soon as it is drawn, so the answers must stand
// before a test opens anything.
beforeEach(() => {
  answerRequests({
    "GET /api/projects/p/files": () => ({ files: [] }),
    "GET /api/ontology/classes/descendants": () => ({ iris: [], truncated: false }),
  })
})

const pizza = { id: "http://x.org/p#Pizza", label: "Pizza" }

/**
 * The parent project p matches the answered file request. Values in model are set last and win
 * over the empty file list. The store is returned because the tests open dialogs through it.
 */
function drawDialogs(model: Partial<EditorScreenModel> = {}) {
  const store = createEditorScreenStore({ parentProjectId: "p" })
  store.setState({ projectFiles: [], ...model })
  drawEntityPane(
    store,
    <ThemeProvider>
      <ScreenDialogs />
    </ThemeProvider>,
  )
  return store
}

const literal = { property: "http://x.org/p#note", value: "good" }
/**
 * Kept as constants, so that the type stays the literal “subclass” and not just a string; the
 * property row below replaces it with “root”.
 */
const inThing = { type: "subclass", parentLabel: "owl:Thing", parentIri: owlThing } as const
const entity = { id: pizza.id, kind: "Classes" } as const

// The title serves as the test's name and as the heading that is looked for. Two dialogs share
// “Edit Annotation”, and the zero in “Project Files (0)” comes from the empty list set by
// drawDialogs.
test.each<[title: string, open: (model: EditorScreenModel) => void]>([
  ["Create New Subclass", model => model.openDialog("createClass", inThing)],
  [
    "Create New Annotation Property",
    model => model.openDialog("createProperty", { ...inThing, type: "root" }),
  ],
  ["Create New Datatype", model => model.openDialog("createDatatype")],
  ["Create a new Named Individual", model => model.openDialog("createIndividual")],
  ["Create Annotation", model => model.openDialog("addAnnotation", entity)],
  ["Edit Annotation", model => model.openDialog("editAnnotation", { entity, literal })],
  ["Edit Annotation", model => model.openDialog("quickNote", pizza)],
  ["Change IRI: Pizza", model => model.openDialog("changeIri", pizza)],
  ["Delete Pizza", model => model.openDialog("deleteClass", { iri: pizza.id, label: "Pizza" })],
  ["Revert pull request", model => model.openDialog("revertPullRequest", { prId: "1" })],
  ["Project Files (0)", model => model.openDialog("openFile")],
  ["Theme Settings", model => model.openDialog("themeSettings")],
  ["Delete File", model => model.openDialog("deleteFile", { projectId: "p", fileName: "pizza.owl" })],
  ["Unsaved Changes", model => model.openDialog("leave", { onLeave() {} })],
])("%s opens with its request, and closing it leaves nothing behind", async (title, open) => {
  const store = drawDialogs()
  act(() => open(store.getState()))
  expect(screen.getByRole("heading", { name: title })).toBeTruthy()
  // Escape has to work for each dialog in the table, whichever buttons it has.
  await userEvent.keyboard("{Escape}")
  await waitFor(() => expect(screen.queryByRole("heading", { name: title })).toBeNull())
  // A dialog that has vanished from view could still have its request in the store, so both are
  // checked.
  expect(store.getState().dialogs).toEqual({})
})

// One dialog of each kind is open when the project changes: createClass has to go, themeSettings
// outlives the ontology.
test("a dialog about the open ontology ends with it, at once", () => {
  const store = drawDialogs()
  const { openDialog, setCurrentProjectId } = store.getState()
  act(() => {
    openDialog("createClass", inThing)
    openDialog("themeSettings")
    setCurrentProjectId("other")
    // Checked inside act, before React has drawn anew. Closing in an effect that waits for the
    // next render would come too late for this.
    expect(Object.keys(store.getState().dialogs)).toEqual(["themeSettings"])
  })
})

test("the answer to a question may ask the next one", async () => {
  const onCancel = vi.fn()
  const store = drawDialogs()
  // Both questions go under the one name “confirm”, so the second takes the place of the first.
  const ask = (title: string, onConfirm: () => void) =>
    store.getState().openDialog("confirm", { title, message: "", onConfirm, onCancel })
  // Confirming First opens Second from within the answer. The closing that belongs to First must
  // then leave Second alone, which the host ensures by comparing the requests.
  act(() => ask("First", () => ask("Second", () => {})))
  await userEvent.click(screen.getByRole("button", { name: "Delete" }))
  expect(screen.getByRole("heading", { name: "Second" })).toBeTruthy()
  await userEvent.click(screen.getByRole("button", { name: "Cancel" }))
  // Only Second was cancelled; confirming First must not count as a cancellation too.
  expect([store.getState().dialogs, onCancel.mock.calls.length]).toEqual([{}, 1])
})

test("the dialog for another IRI closes once the server has taken it", async () => {
  answerRequests({ "POST /api/ontology/entity/p/rename": () => ({ success: true }) })
  // The stub for fetchData keeps a reload after the renaming from needing further answers.
  const store = drawDialogs({ currentProjectId: "p", copy: sharedCopy("p"), fetchData: async () => {} })
  act(() => store.getState().handleChangeEntityIri(pizza))
  await userEvent.type(screen.getByLabelText("New IRI"), "2{Enter}")
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull())
})

test("a question runs its answer once, however it is given", async () => {
  const onConfirm = vi.fn()
  const onCancel = vi.fn()
  const store = drawDialogs({ entitiesTab: "Classes" })
  // Asks anew each time with the same two mocks, so the counts add up over the whole test.
  const ask = () =>
    act(() =>
      store.getState().openDialog("confirm", { title: "Delete", message: "Sure?", onConfirm, onCancel }),
    )
  ask()
  await userEvent.click(screen.getByRole("button", { name: "Delete" }))
  // Confirming closes the dialog as well, yet that closing must not be reported as a cancellation.
  expect([onConfirm.mock.calls.length, onCancel.mock.calls.length]).toEqual([1, 0])
  ask()
  await userEvent.click(screen.getByRole("button", { name: "Cancel" }))
  ask()
  // The parent of the alert dialog is the backdrop. Pressing it counts as the second cancellation,
  // after the Cancel button, while the one confirmation stays at one.
  await userEvent.pointer({ keys: "[MouseLeft]", target: screen.getByRole("alertdialog").parentElement! })
  expect([onConfirm.mock.calls.length, onCancel.mock.calls.length]).toEqual([1, 2])
})

test("“Save” leaves once nothing is unsaved any more; a private draft is not offered for it", async () => {
  const onLeave = vi.fn()
  // At first a save that resolves but changes nothing, so the store still says that something is
  // unsaved.
  const handleSave = vi.fn(async () => {})
  const store = drawDialogs({ handleSave, currentProjectId: "p--a", hasUnsavedChanges: true, draftCount: 1 })
  const save = async () => {
    act(() => store.getState().openDialog("leave", { onLeave }))
    await userEvent.click(screen.getByRole("button", { name: "Save" }))
  }
  // Without the desktop bridge on window, the draft p--a gets no Save button.
  act(() => store.getState().openDialog("leave", { onLeave }))
  expect(screen.queryByRole("button", { name: "Save" })).toBeNull()
  // With the bridge in place Save is offered. It is removed when the test ends, even if it fails,
  // since window is shared with the tests that follow.
  Object.assign(window, { desktopBridge: {} })
  onTestFinished(() => void Reflect.deleteProperty(window, "desktopBridge"))
  await save()
  // The save has run but hasUnsavedChanges is still true, so the user is not taken away.
  expect([handleSave.mock.calls.length, onLeave.mock.calls.length]).toEqual([1, 0])
  // Now saving clears the flag and the draft count, and leaving may go ahead. The single call
  // expected below is therefore from this second round.
  handleSave.mockImplementation(async () => store.setState({ hasUnsavedChanges: false, draftCount: 0 }))
  await save()
  expect(onLeave).toHaveBeenCalledOnce()
})

test("publishing waits until every conflict has an answer", async () => {
  const handleSave = vi.fn(async () => {})
  const conflicts = [{ entityIRI: "http://x.org/p#A" }, { entityIRI: "http://x.org/p#B" }]
  const store = drawDialogs({ handleSave })
  act(() =>
    store.getState().openDialog("publishConflicts", { title: "Merge conflicts", message: "", conflicts }),
  )
  // Looks for the button inside the named card only, so that a button of the same text on another
  // card cannot be hit.
  const choose = (action: string, card: string) =>
    userEvent.click(
      Array.from(screen.getByRole("region", { name: card }).querySelectorAll("button")).find(
        button => button.textContent === action,
      )!,
    )
  await choose("Keep Mine", "A")
  // One of two conflicts is answered, which leaves one, and the button stays disabled while it
  // says so.
  expect(screen.getByRole<HTMLButtonElement>("button", { name: "Resolve 1 more…" }).disabled).toBe(true)
  await choose("Keep Both", "B")
  await userEvent.click(screen.getByRole("button", { name: "Apply & Publish" }))
  // The answers are keyed by the full IRI, although the cards go by the short name: “Keep Mine” on
  // A becomes KEEP_SOURCE, “Keep Both” on B becomes MERGE.
  expect(handleSave).toHaveBeenCalledWith({
    merge: true,
    resolutions: { "http://x.org/p#A": "KEEP_SOURCE", "http://x.org/p#B": "MERGE" },
  })
})
