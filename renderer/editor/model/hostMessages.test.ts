/*
 * Plays the host by sending window messages to a started editor screen and reads the result from
 * its store and the collected notices. The tests follow uploads from the first loading mark to
 * success or failure, including what happens to an ontology that is already open. They also cover
 * which project ids count as the same ontology, files of a foreign project, and where a citation
 * is placed in the source text.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest"
import type { HostToPageMessage } from "../../../protocol/hostMessages.ts"
import { notificationService } from "../../core/notificationService.ts"
import { isCovered } from "../layout/LoadingOverlay.tsx"
import { withCitationAtEnd } from "./codeView/codeViewCitations.ts"
import { createEditorScreenStore } from "./createEditorScreenStore.ts"
import { startScreen } from "./startScreen.ts"
import { answerRequests } from "./testRequests.ts"
import type { EditorScreenModel } from "./types.ts"

const notices: string[] = []
// The list is emptied in place, since the mock below keeps adding to the same array. Console
// output is silenced because failures are provoked on purpose.
beforeEach(() => {
  notices.length = 0
  for (const level of ["log", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  vi.spyOn(notificationService, "notify").mockImplementation(({ message }) => void notices.push(message))
})
afterEach(() => vi.restoreAllMocks())

/**
 * Starts a screen with the given state and canned answers; the file list holds "f", so a stored
 * file is found at the first look.
 */
function openScreen(model: Partial<EditorScreenModel>) {
  const requests = answerRequests({
    "GET /api/projects/p/files": () => ({ files: [{ id: "f", name: "new.ttl" }] }),
    "GET /api/ontology/code-view": () => ({ content: "<rdf:RDF>\n</rdf:RDF>\n" }),
  })
  const store = createEditorScreenStore()
  store.setState(model)
  // The stop function that `startScreen` returns runs when the test finishes, so listeners of one
  // screen don't hear the messages of the next test.
  onTestFinished(startScreen(store))
  // `origin` can be set to imitate a message from another site. The 20 ms afterwards let
  // asynchronous handlers get going before the next step.
  const say = async (data: HostToPageMessage, origin = window.location.origin) => {
    window.dispatchEvent(new MessageEvent("message", { data, origin, source: window }))
    await new Promise(resolve => setTimeout(resolve, 20))
  }
  return { store, say, requests }
}

// Each ending runs twice: with nothing open the failure may stay on the overlay, with "open" the
// screen must become usable again.
describe.each([null, "open"])("while the open ontology is %j", currentProjectId => {
  test.each<[HostToPageMessage, offersRetry: boolean, notice?: string]>([
    [{ type: "importFailed", projectId: "new", error: "Broken file" }, true, "import ontology: Broken file"],
    [{ type: "importTimeout", projectId: "new" }, false, "took too long"],
    [{ type: "loadingFailed", error: "Broken file" }, false, "Broken file"],
    [{ type: "hideLoading", projectId: "new" }, false],
    [
      {
        type: "importStatusUpdate",
        status: {
          type: "IMPORT_FAILED",
          status: "FAILED",
          projectId: "new",
          statusMessage: "Connection refused",
        },
      },
      true,
      'import "new.ttl": Ontology service connection refused',
    ],
  ])("the overlay for an upload ends with %o", async (end, offersRetry, notice) => {
    const { store, say } = openScreen({ currentProjectId })
    await say({ type: "showLoading", projectId: "new", fileName: "new.ttl" })
    expect(isCovered(store.getState())).toBe(true)
    await say(end)
    // What has failed never keeps anybody from the ontology that is open.
    const stays = offersRetry && currentProjectId === null
    // Covered and failed go together: both true when the failure stays on screen, both false when
    // the overlay has gone.
    const shown = () => [isCovered(store.getState()), store.getState().loadFailure !== null]
    await expect.poll(shown).toEqual([stays, stays])
    // Whoever waits reads it there.
    await expect.poll(() => notices).toEqual(notice && !stays ? [expect.stringContaining(notice)] : [])
  })
})

// The saved case goes straight to "new". The unsaved case stays on "open" until the question is
// answered.
test.each([false, true])(
  "an import that ends opens its ontology; with unsaved work (%s) it asks",
  async isUnsaved => {
    const { store, say } = openScreen({ currentProjectId: "open" })
    await say({ type: "showLoading", projectId: "new", fileName: "new.ttl" })
    store.setState({ hasUnsavedCodeViewChanges: isUnsaved })
    const status = { type: "IMPORT_COMPLETED", status: "COMPLETED", projectId: "new" } as const
    await say({ type: "importStatusUpdate", status })
    const shown = () => [store.getState().currentProjectId, store.getState().dialogs.leave !== undefined]
    await expect.poll(shown).toEqual(isUnsaved ? ["open", true] : ["new", false])
    // Without unsaved work there is no dialog and this does nothing, so both runs end on "new".
    store.getState().dialogs.leave?.onLeave()
    expect(store.getState().currentProjectId).toBe("new")
  },
)

test("two files of one project are two ontologies, two copies of an upload are one", async () => {
  const { store, say } = openScreen({ currentProjectId: "p--12" })
  const fetchData = vi.fn(async () => {})
  store.setState({ fetchData })
  // "p--13" and "p--12" differ only in the number at the end, yet must be opened as another
  // ontology.
  await say({ type: "fileReady", projectId: "p--13" })
  await expect.poll(() => fetchData.mock.calls).toHaveLength(1)
  expect(store.getState().currentProjectId).toBe("p--13")
  // "wine-1" and "wine-2" are copies of one upload: the data is fetched again, but the open id
  // stays "wine-1".
  store.getState().setCurrentProjectId("wine-1")
  await say({ type: "fileReady", projectId: "wine-2" })
  await expect.poll(() => fetchData.mock.calls).toHaveLength(2)
  expect(store.getState().currentProjectId).toBe("wine-1")
  // A message from a foreign origin must have no effect, so the count of fetches stays at 2.
  await say({ type: "fileReady", projectId: "other" }, "http://elsewhere.example")
  expect(fetchData).toHaveBeenCalledTimes(2)
})

test("a file that the host has stored in the project opens once, one of another project never", async () => {
  const { store, say } = openScreen({ parentProjectId: "p" })
  const handleLoadProjectFile = vi.fn(async () => {})
  store.setState({ handleLoadProjectFile })
  // The project id equals the parent project, so the uploaded file is loaded by its file id
  // instead of being opened as an ontology of its own.
  await say({ type: "fileReady", projectId: "p", uploadedFileId: "f", uploadedFileName: "new.ttl" })
  await expect.poll(() => handleLoadProjectFile.mock.calls).toHaveLength(1)
  // Project "q" is not the open "p": the file is refused with a notice and the recorded calls stay
  // at one.
  await say({ type: "openProjectFile", projectId: "q", fileId: "g", fileName: "g.ttl" })
  expect(handleLoadProjectFile.mock.calls).toEqual([["f", "new.ttl"]])
  expect(notices).toEqual(["Selected file belongs to a different project."])
})

// Three cases: an empty source becomes the citation alone, RDF/XML takes it before the closing
// tag, and other text gets it after a blank line at the end.
test.each([
  ["", "<cite/>"],
  ["<rdf:RDF>\n  <a/>\n</rdf:RDF>\n", "<rdf:RDF>\n  <a/>\n\n<cite/>\n</rdf:RDF>\n"],
  [":a :b :c .\n", ":a :b :c .\n\n<cite/>"],
])("a citation is put into %j", (source, expected) => {
  expect(withCitationAtEnd(source, "<cite/>")).toBe(expected)
})
