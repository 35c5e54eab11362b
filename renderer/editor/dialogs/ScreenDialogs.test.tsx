import { act, render, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { beforeEach, expect, test, vi } from "vitest"
import { ThemeProvider } from "../../core/ThemeProvider.tsx"
import { answerRequests } from "../model/answerRequests.ts"
import { createEditorScreenStore } from "../model/createEditorScreenStore.ts"
import { closedDialogs, type DialogFields } from "../model/dialogs.ts"
import { EditorScreenContext } from "../model/EditorScreenContext.ts"
import type { EditorScreenModel } from "../model/types.ts"
import { ScreenDialogs } from "./ScreenDialogs.tsx"

beforeEach(() => {
  answerRequests({
    "GET /api/projects/p/files": () => ({ files: [] }),
    "GET /api/ontology/classes/descendants": () => ({ iris: [], truncated: false }),
  })
})

const pizza = { id: "http://x.org/p#Pizza", label: "Pizza" }

function drawDialogs(model: Partial<EditorScreenModel> = {}) {
  const store = createEditorScreenStore({ parentProjectId: "p" })
  store.setState({ projectFiles: [], ...model })
  render(
    <ThemeProvider>
      <EditorScreenContext value={store}>
        <ScreenDialogs />
      </EditorScreenContext>
    </ThemeProvider>,
  )
  return store
}

const literal = { property: "http://x.org/p#note", value: "good" }
const entity = { id: pizza.id, kind: "Classes" } as const

test.each<[title: string, opened: Partial<DialogFields>]>([
  ["Create New Subclass", { createClassDialogOpen: true }],
  ["Create New Annotation Property", { createPropertyDialogOpen: true }],
  ["Create New Datatype", { createDatatypeDialogOpen: true }],
  ["Create a new Named Individual", { createIndividualDialogOpen: true }],
  ["Create Annotation", { annotationDialogOpen: true, annotationTarget: entity }],
  ["Edit Annotation", { annotationEditDialogOpen: true, annotationEditTarget: { entity, literal } }],
  ["Edit Annotation", { quickNoteDialogOpen: true, quickNoteTarget: pizza }],
  ["Change IRI: Pizza", { changeIriDialogOpen: true, changeIriTarget: pizza }],
  ["Delete Pizza", { deleteClassDialog: { isOpen: true, iri: pizza.id, label: "Pizza" } }],
  ["Revert pull request", { revertPrRequest: { prId: "1" } }],
  ["Project Files (0)", { openFileDialogOpen: true }],
  ["Theme Settings", { themeSettingsOpen: true }],
  ["Delete File", { deleteFileConfirm: { isOpen: true, projectId: "p", fileName: "pizza.owl" } }],
  ["Unsaved Changes", { leaveDialog: { isOpen: true } }],
])("%s opens by its flag, and closing it leaves nothing behind", async (title, opened) => {
  const store = drawDialogs()
  act(() => store.setState(opened))
  expect(screen.getByRole("heading", { name: title })).toBeTruthy()
  await userEvent.keyboard("{Escape}")
  await waitFor(() => expect(screen.queryByRole("heading", { name: title })).toBeNull())
  expect(store.getState()).toMatchObject(closedDialogs)
})

test("the dialog for another IRI closes once the server has taken it", async () => {
  answerRequests({ "POST /api/ontology/entity/p/rename": () => ({ success: true }) })
  const store = drawDialogs({ currentProjectId: "p", fetchData: async () => {} })
  act(() => store.getState().handleChangeEntityIri(pizza))
  await userEvent.type(screen.getByLabelText("New IRI"), "2{Enter}")
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull())
})

test("a question runs its answer once, however it is given", async () => {
  const onConfirm = vi.fn()
  const onCancel = vi.fn()
  const store = drawDialogs({ entitiesTab: "Classes" })
  const ask = () =>
    act(() =>
      store.setState({
        confirmDialog: { isOpen: true, title: "Delete", message: "Sure?", onConfirm, onCancel },
      }),
    )
  ask()
  await userEvent.click(screen.getByRole("button", { name: "Delete" }))
  expect([onConfirm.mock.calls.length, onCancel.mock.calls.length]).toEqual([1, 0])
  ask()
  await userEvent.click(screen.getByRole("button", { name: "Cancel" }))
  ask()
  await userEvent.pointer({ keys: "[MouseLeft]", target: screen.getByRole("alertdialog").parentElement! })
  expect([onConfirm.mock.calls.length, onCancel.mock.calls.length]).toEqual([1, 2])
})

test("publishing waits until every conflict has an answer", async () => {
  const handleSave = vi.fn(async () => {})
  const conflicts = [{ entityIRI: "http://x.org/p#A" }, { entityIRI: "http://x.org/p#B" }]
  const store = drawDialogs({ handleSave })
  act(() =>
    store.setState({
      publishConflictDialog: { isOpen: true, title: "Merge conflicts", message: "", conflicts },
    }),
  )
  const choose = (action: string, card: string) =>
    userEvent.click(
      Array.from(screen.getByRole("region", { name: card }).querySelectorAll("button")).find(
        button => button.textContent === action,
      )!,
    )
  await choose("Keep Mine", "A")
  expect(screen.getByRole<HTMLButtonElement>("button", { name: "Resolve 1 more…" }).disabled).toBe(true)
  await choose("Keep Both", "B")
  await userEvent.click(screen.getByRole("button", { name: "Apply & Publish" }))
  expect(handleSave).toHaveBeenCalledWith({
    merge: true,
    resolutions: { "http://x.org/p#A": "KEEP_SOURCE", "http://x.org/p#B": "MERGE" },
  })
})
