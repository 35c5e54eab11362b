/*
 * Tests the whole menu bar with a real screen store, through clicks and keys as a user would give
 * them. drawBar renders the bar over a store with an open project, and the tests then look at the
 * roles on the page or at the store's state. Requests and messages to the host are answered by the
 * tests themselves. The undo controller is shared by all tests, so whoever starts a run has to
 * reset it.
 */
import { act, fireEvent, render, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { onPageEvent } from "../../../protocol/pageEvents.ts"
import { CollaborationContext } from "../../collaboration/CollaborationContext.tsx"
import { createCollaboration } from "../../collaboration/createCollaboration.ts"
import { notificationService } from "../../core/notificationService.ts"
import { sharedCopy } from "../../core/ontologyCopy.ts"
import { createSession } from "../../core/session.ts"
import { UndoQueueClient } from "../../editing/undo/UndoQueueClient.ts"
import { undoRunController } from "../../editing/undo/UndoRunController.ts"
import { createEditorScreenStore } from "../model/createEditorScreenStore.ts"
import { EditorScreenContext } from "../model/EditorScreenContext.ts"
import { answerRequests } from "../model/testRequests.ts"
import type { EditorScreenModel } from "../model/types.ts"
import { TopMenuBar } from "./TopMenuBar.tsx"

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {})
  // Answers the question for the next undo step of project "p", which drawBar opens, with nothing
  // to undo.
  answerRequests({ "GET /api/ontology/p/undo/next": () => ({}) })
})
// Runs after a failed test too, so that its fake timers, spies and stubbed host do not reach the
// next one.
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * The given model is spread last and so can replace the defaults, as with a currentProjectId of
 * null. The extra input gives the tests something to press outside the bar.
 */
function drawBar(model: Partial<EditorScreenModel> = {}) {
  const store = createEditorScreenStore()
  store.setState({
    currentProjectId: "p",
    copy: sharedCopy("p"),
    activeFileName: "my.ontology.owl",
    ...model,
  })
  render(
    <CollaborationContext value={createCollaboration(createSession())}>
      <EditorScreenContext value={store}>
        <input aria-label="Search" />
        <TopMenuBar />
      </EditorScreenContext>
    </CollaborationContext>,
  )
  return store
}

const press = (name: string) => userEvent.click(screen.getByRole("button", { name }))
/**
 * Throws when the entry is missing, so a call that ignores the result still checks that the entry
 * is there.
 */
const item = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>("menuitem", { name })

// The first row has unsaved changes as well, so that it is the missing project that disables Save.
// The last one shows that a draft's changes cannot be saved but the draft can be exported.
test.each<[who: string, model: Partial<EditorScreenModel>, save: boolean, exports: boolean]>([
  ["nothing open", { currentProjectId: null, hasUnsavedChanges: true }, false, false],
  ["a saved file", {}, false, true],
  ["an edited file", { hasUnsavedChanges: true, draftCount: 3 }, true, true],
  ["a draft", { hasUnsavedChanges: true, copy: { projectId: "p", isDraft: true } }, false, true],
])("%s", async (_, model, canSave, canExport) => {
  drawBar(model)
  await press("File")
  expect([!item(/^Save/).disabled, !item("Export As…").disabled]).toEqual([canSave, canExport])
  expect(item("Open").disabled).toBe(false)
})

test("whoever may only read is offered neither to undo nor to merge", async () => {
  const undo = vi.spyOn(undoRunController, "press")
  drawBar({ userProjectRole: "VIEWER" })
  await press("File")
  expect(screen.queryByRole("menuitem", { name: "Merge Ontologies" })).toBeNull()
  await press("Edit")
  // Undoing text in a field is still offered to viewers; what they lose is undoing changes of the
  // ontology.
  item(/^Undo text edit/)
  expect(screen.queryByRole("menuitem", { name: /ontology change/ })).toBeNull()
  // The shortcut must be off too, not just the entry.
  await userEvent.keyboard("{Control>}z{/Control}")
  expect(undo).not.toHaveBeenCalled()
})

test("pressing another title turns to its menu, pressing it again closes it", async () => {
  drawBar()
  await press("File")
  // The click first brings the pointer over the title, which already turns to Edit. The bar
  // remembers this in slidTo, or the click itself would close the menu again.
  await press("Edit")
  screen.getByRole("menu", { name: "Edit" })
  await press("Edit")
  expect(screen.queryByRole("menu")).toBeNull()
})

test("arrow keys go through the menus and their entries, Escape leaves them", async () => {
  const store = drawBar()
  screen.getByRole("button", { name: "File" }).focus()
  // Down opens File and enters it, Right turns to Edit with the focus on its title, and Escape
  // closes that.
  await userEvent.keyboard("{ArrowDown}{ArrowRight}{Escape}")
  expect([screen.queryByRole("menu"), document.activeElement?.textContent]).toEqual([null, "Edit"])
  // Left only moves the focus to File, as no menu is open. The first Enter opens the menu and
  // enters it, the second chooses its first entry.
  await userEvent.keyboard("{ArrowLeft}{Enter}{Enter}")
  expect(store.getState().dialogs.openFile).toBeDefined()
  // The chosen entry is gone from the page, so close must have given the focus back to the title.
  expect(document.activeElement?.textContent).toBe("File")
})

test("arrow keys fold the formats out and in before they turn to another menu", async () => {
  drawBar()
  await press("File")
  item("Export As…").focus()
  // Right clicks an entry that is folded in, and Left one that is folded out; otherwise they turn
  // to another menu.
  await userEvent.keyboard("{ArrowRight}")
  item("Turtle (.ttl)")
  await userEvent.keyboard("{ArrowLeft}")
  expect(screen.queryByRole("menuitem", { name: "Turtle (.ttl)" })).toBeNull()
  // The list is in again, so this one turns: File is 0 of 7 menus, and (0 + 6) % 7 is 6, which is
  // Help.
  await userEvent.keyboard("{ArrowLeft}")
  screen.getByRole("menu", { name: "Help" })
})

test("the list of formats stays folded out until the user turns elsewhere", async () => {
  drawBar()
  await press("File")
  await userEvent.click(item("Export As…"))
  // The first press closes the menu and the second opens it anew; the list survives because the
  // bar keeps it, not the menu.
  await press("File")
  await press("File")
  item("Turtle (.ttl)")
  // A press outside the bar closes the menu and folds the formats in.
  fireEvent.mouseDown(screen.getByLabelText("Search"))
  expect(screen.queryByRole("menu")).toBeNull()
  await press("File")
  expect(screen.queryByRole("menuitem", { name: "Turtle (.ttl)" })).toBeNull()
})

test("a run of undos leads to the full history, in a plugin's tab where one shows it", async () => {
  vi.spyOn(UndoQueueClient, "fetchQueue").mockResolvedValue({ steps: [{ changeId: "c", label: "Edit" }] })
  // Never settles, so the run stays at "1 running" for the rest of the test.
  vi.spyOn(UndoQueueClient, "sendStep").mockReturnValue(new Promise(() => {}))
  const store = drawBar()
  await act(() => undoRunController.press(sharedCopy("p"), "undo"))
  await userEvent.click(await screen.findByRole("button", { name: /1 running/ }))
  // The plugin is not loaded yet, so the history opens as a dialog.
  await press("View full history")
  expect(store.getState().dialogs.editHistory).toBeDefined()

  const id = "change-assistant"
  // With the plugin loaded, the same button must lead to its tab instead.
  act(() =>
    store.setState({ installedPlugins: new Set([id]), pluginLoadStates: { [id]: { loading: false } } }),
  )
  const shown: string[] = []
  const end = onPageEvent("change-assistant:show-tab", ({ tab }) => shown.push(tab))
  await press("View full history")
  end()
  expect([store.getState().activeEditorTab, shown]).toEqual(["Changes", ["changes"]])
  // The step that never settles would otherwise leave its run to later tests.
  act(() => undoRunController.reset())
})

test("a template of blanks changes nothing", async () => {
  const store = drawBar()
  await press("View")
  await userEvent.click(screen.getByRole("menuitemradio", { name: /Custom rendering/ }))
  const template = screen.getByLabelText("Template")
  await userEvent.clear(template)
  // Enter must not apply the two blanks, and they stay in the field for the next step.
  await userEvent.type(template, "  {Enter}")
  expect(store.getState()).toMatchObject({
    displayMode: "custom",
    customTemplate: "{label} ({id})",
  })
  // A doubled brace types a single one, so "{id}!" is added after the two blanks that are still
  // there.
  await userEvent.type(template, "{{id}!{Enter}")
  expect(store.getState().customTemplate).toBe("  {id}!")
  expect(screen.queryByRole("menu")).toBeNull()
})

test("one export at a time, ended by its own answer", async () => {
  const sent: { requestId?: number; filename?: string }[] = []
  vi.stubGlobal("vscode", { postMessage: (message: object) => sent.push(message) })
  const success = vi.spyOn(notificationService, "success").mockImplementation(() => {})
  const error = vi.spyOn(notificationService, "error").mockImplementation(() => {})
  const info = vi.spyOn(notificationService, "info").mockImplementation(() => {})
  const store = drawBar()
  const { exportOntology } = store.getState()
  // Plays the host's answer as a message from the page's own window and origin.
  const answer = (data: object) =>
    window.dispatchEvent(
      new MessageEvent("message", { data, origin: window.location.origin, source: window }),
    )

  // Not awaited here, because it ends only with the answer further down.
  const first = exportOntology("turtle", "ttl")
  // Can be awaited at once: it is turned away with a notice and sends no request.
  await exportOntology("obo", "obo")
  expect(info).toHaveBeenLastCalledWith("Export Waiting", expect.stringContaining("still running"))
  const { requestId = 0, filename } = sent.find(message => message.requestId) ?? {}
  expect([filename, sent.filter(message => message.requestId).length]).toEqual(["my.ontology.ttl", 1])
  // An answer with another number must leave the running export alone.
  answer({ type: "downloadOntologyComplete", requestId: requestId + 1 })
  expect(store.getState().exportingFormat).toBe("turtle")
  answer({ type: "downloadOntologyComplete", requestId })
  await first
  expect(store.getState().exportingFormat).toBeNull()
  expect(success).toHaveBeenCalledWith("Export Complete", "my.ontology.ttl downloaded")

  const second = exportOntology("obo", "obo")
  // The refused export used up no number, so this one has the next. Cancelling ends it without an
  // error message.
  answer({ type: "downloadOntologyFailed", requestId: requestId + 1, error: "", cancelled: true })
  await second
  expect(error).not.toHaveBeenCalled()

  // Set before the third export starts, so that its time limit runs on the fake clock.
  vi.useFakeTimers()
  const third = exportOntology("obo", "obo")
  // One hour in milliseconds passes without an answer, and the export must have given up by then.
  await vi.advanceTimersByTimeAsync(3_600_000)
  await third
  expect(error).toHaveBeenCalledWith("Export Timed Out", expect.stringContaining("my.ontology.obo"))
})
