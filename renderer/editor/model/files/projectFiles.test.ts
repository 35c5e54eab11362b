/*
 * These tests drive the store's file operations with canned answers in place of a server and with
 * fake timers in place of real waiting. openProject builds a store whose files "a" and "b" are
 * already held by the server, and a test overrides the answers it cares about. choose() starts an
 * opening without waiting for it; the timers are then run so that its pauses and polls pass, and
 * the state is compared.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { copyFileName } from "../../../files/projectFiles.ts"
import { createEditorScreenStore } from "../createEditorScreenStore.ts"
import { answerRequests } from "../testRequests.ts"

// An opening pauses and polls, which would take real seconds without fake timers. The console is
// silenced because several tests provoke warnings on purpose.
beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ["debug", "log", "warn", "error"] as const) {
    vi.spyOn(console, level).mockImplementation(() => {})
  }
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

type Answers = Parameters<typeof answerRequests>[0]

/** A project whose files are all held by the server, each with one class of its own name. */
function openProject(overrides: Answers = {}) {
  // The overrides are spread last, so a test can replace any of these answers. The class is named
  // after the part behind "--", so p--a shows the class "a", which tells the tests whose ontology
  // is on screen.
  const requests = answerRequests({
    "GET /api/ontology": () => ({ data: [] }),
    "GET /api/ontology/metadata": () => ({ classCount: 1 }),
    "GET /api/ontology/classes/top-level": ({ name }) => ({
      classes: [{ id: name.split("--").at(-1), label: "" }],
    }),
    "GET /api/projects/p/files": () => ({ files: [], userProjectRole: "EDITOR" }),
    ...Object.fromEntries(
      ["a", "b"].map(id => [
        `GET /api/ontology/p--${id}/graphdb/check`,
        () => ({ exists: true, graphSize: 5 }),
      ]),
    ),
    ...overrides,
  })
  const store = createEditorScreenStore({ parentProjectId: "p" })
  // Without a hierarchy this is undefined, not an empty list; the case in which a code editor
  // delivers the file relies on that.
  const shown = () => store.getState().classHierarchy[0]?.children?.map(({ id }) => id)
  const choose = (id: string) => void store.getState().handleLoadProjectFile(id, `${id}.owl`)
  // Counts by the beginning of the name, so asked("GET") covers every GET request so far.
  const asked = (name: string) => requests.filter(request => request.name.startsWith(name)).length
  return { store, shown, choose, asked }
}

test("the file chosen last is shown, and choosing it again asks for nothing", async () => {
  const { store, shown, choose, asked } = openProject()
  choose("a")
  // The second choice comes while "a" is still being opened, and the third repeats a file that is
  // in flight, so it returns at once.
  choose("b")
  choose("b")
  await vi.runAllTimersAsync()
  expect(shown()).toEqual(["b"])
  expect(store.getState()).toMatchObject({
    currentProjectId: "p--b",
    activeFileName: "b.owl",
    userProjectRole: "EDITOR",
    isLoadingOntology: false,
    fileLoadInFlight: false,
  })
  const before = asked("GET")
  // The mark is set by hand to see that choosing the open file again clears it, although nothing
  // is requested.
  store.setState({ isLoadingOntology: true })
  choose("b")
  await vi.runAllTimersAsync()
  expect(asked("GET")).toBe(before)
  expect(store.getState().isLoadingOntology).toBe(false)
})

test.each(["the user", "the application"])(
  "unsaved work is left only after a question, whether %s chose the other file",
  async chooser => {
    const { store, shown, choose } = openProject()
    choose("a")
    await vi.runAllTimersAsync()
    const onFileSelected = vi.fn()
    // The host is told of a selection only while isMounted is true, so the calls checked below
    // depend on it.
    store.setState({ hasUnsavedChanges: true, draftCount: 2, onFileSelected, isMounted: true })
    store.setState({ selectedFileId: "b", selectedFileName: "b.owl" })
    if (chooser === "the user") choose("b")
    else void store.getState().openSelectedFile()
    await vi.runAllTimersAsync()
    expect(shown()).toEqual(["a"])
    // The host may already have turned to "b", so it is told once more that "a" is the open file.
    // The opening of "b" waits in the leave dialog until onLeave runs it.
    expect(onFileSelected.mock.calls).toEqual([["a", "a.owl"]])
    expect(store.getState().isLoadingOntology).toBe(false)
    store.getState().dialogs.leave?.onLeave()
    await vi.runAllTimersAsync()
    expect(shown()).toEqual(["b"])
    expect(store.getState()).toMatchObject({
      hasUnsavedChanges: false,
      draftCount: 0,
    })
  },
)

test("a file that arrives in its project after the user has gone to another one is not looked for there", async () => {
  // This becomes the resolver of the upload once the request is made, so the test decides when the
  // server answers.
  let answer = (_: object) => {}
  const { store, choose } = openProject({
    "POST /api/projects/p/files": () => new Promise(resolve => (answer = resolve)),
  })
  choose("a")
  await vi.runAllTimersAsync()
  const local = { file: new File([""], "large.owl"), storedId: "b" }
  store.setState({
    duplicateFileDialog: { isOpen: true, requestId: null, fileName: "large.owl", projectId: "p", local },
  })
  store.getState().answerDuplicateFilePrompt("create_copy", "large-copy.owl")
  // The user moves to another project while the upload is still unanswered. The late answer must
  // not pull the screen back to the new file.
  store.setState({ parentProjectId: "q" })
  store.getState().setCurrentProjectId("q--c")
  answer({ fileId: "large" })
  await vi.runAllTimersAsync()
  expect(store.getState().currentProjectId).toBe("q--c")
})

test("whoever was asked on the way back is not asked again", async () => {
  const { store, shown, choose } = openProject()
  choose("a")
  await vi.runAllTimersAsync()
  // The agreement given beforehand lets the opening through without a dialog. It is used up by
  // that, as the last check shows, so the next unsaved work is asked about again.
  store.setState({ hasUnsavedChanges: true, draftCount: 2, isLeaveAgreed: true })
  choose("b")
  await vi.runAllTimersAsync()
  expect(shown()).toEqual(["b"])
  expect(store.getState().isLeaveAgreed).toBe(false)
})

test("a file that the server does not hold is imported first, and its progress is told", async () => {
  // The status answer reads this variable at each poll, so changing it later ends the import. The
  // graph of "a" exists but has size 0, which counts as not held.
  let status = "PROCESSING"
  const { store, shown, choose } = openProject({
    "GET /api/ontology/p--a/graphdb/check": () => ({ exists: true, graphSize: 0 }),
    "POST /api/ontology/upload-by-file-ref/p--a": () => ({ success: true, status: "PROCESSING" }),
    "GET /api/ontology/status/p--a": () => ({ status, stage: "parsing", progress: 40, hierarchyReady: true }),
    "GET /api/import-queue": () => ({ inQueue: false }),
  })
  choose("a")
  await vi.advanceTimersByTimeAsync(1000)
  expect(store.getState()).toMatchObject({
    isLoadingOntology: true,
    loadingStatusMessage: "Parsing ontology file… (40%)",
  })
  status = "COMPLETED"
  await vi.runAllTimersAsync()
  expect(shown()).toEqual(["a"])
  expect(store.getState()).toMatchObject({
    isLoadingOntology: false,
    isExpectingFileReady: false,
    pendingImportProjectId: null,
  })
})

test.each([
  ["the page reads", true, ["a"]],
  ["a code editor delivers", false, undefined],
])("%s an ontology from the list of all files", async (_, isBrowser, expected) => {
  const postMessage = vi.fn()
  // The message channel is there in both rows; only the flag differs. This shows that the channel
  // alone does not decide who delivers the file.
  vi.stubGlobal("vscode", { postMessage })
  vi.stubGlobal("__KELVARIN_BROWSER_BRIDGE__", isBrowser)
  const { store, shown } = openProject()
  store.getState().handleSwitchFile("p--a")
  await vi.advanceTimersByTimeAsync(1000)
  expect(shown()).toEqual(expected)
  expect(postMessage.mock.calls.flat().some(({ type }) => type === "fileLoaded")).toBe(!isBrowser)
})

test.each([
  ["a refused import", { exists: false, givenUp: "" }],
  ["a file that the server has given up", { exists: false, givenUp: "The file is empty" }],
])("%s can be tried again", async (_, held) => {
  // The status stays ERROR until a reload is asked for, so the file can open only if the retry
  // really goes through the reload request.
  let isRefused = true
  const { store, shown, choose } = openProject({
    "GET /api/ontology/p--a/graphdb/check": () => held,
    "POST /api/ontology/upload-by-file-ref/p--a": () =>
      held.givenUp ? expect.fail("Nobody has said so.") : { success: false, message: "The file is empty" },
    "POST /api/ontology/reload/p--a": () => {
      isRefused = false
      return { success: true }
    },
    "GET /api/ontology/status/p--a": () =>
      isRefused ? { status: "ERROR" } : { status: "COMPLETED", hierarchyReady: true },
  })
  choose("a")
  // A short advance is enough for the failure to appear. In the second row the upload must not be
  // requested at all, so its answer fails the test.
  await vi.advanceTimersByTimeAsync(100)
  const failure = {
    loadFailure: { message: "The file is empty", projectId: "p--a" },
    isExpectingFileReady: false,
    isLoadingClasses: false,
  }
  expect(store.getState()).toMatchObject(failure)
  // Whoever then chooses no other file still has none.
  store.getState().openAnotherFile()
  // Closing the dialog without a choice must bring back neither a loading mark nor an empty screen
  // without its failure.
  store.getState().closeDialog("openFile")
  expect(store.getState()).toMatchObject(failure)

  void store.getState().retryOpenFailedFile()
  await vi.runAllTimersAsync()
  expect(shown()).toEqual(["a"])
  expect(store.getState()).toMatchObject({ loadFailure: null, fileLoadInFlight: false })
})

test("nothing of the former file is left, even when the new one's lists fail to load", async () => {
  const { store, choose } = openProject({
    "GET /api/ontology/properties/p--a": () => ({
      data: [
        { id: "o", label: "o", type: "ObjectProperty" },
        { id: "d", label: "d", type: "DatatypeProperty" },
      ],
    }),
    "GET /api/ontology/properties/p--b": () => Promise.reject(new Error("broken")),
  })
  choose("a")
  await vi.runAllTimersAsync()
  // Makes sure that "a" did fill a list; otherwise the empty lists after "b" would prove nothing.
  expect(store.getState().objectPropertyHierarchy[0]?.children).toHaveLength(1)
  choose("b")
  await vi.runAllTimersAsync()
  expect(store.getState()).toMatchObject({
    objectProperties: [],
    objectPropertyHierarchy: [],
    dataProperties: [],
    dataPropertyHierarchy: [],
  })
})

// The number goes before the extension. A leading dot begins the name and is not taken for one, so
// .hidden gets its suffix at the end.
test.each([
  ["pizza.owl", "pizza-copy-1.owl"],
  [".hidden", ".hidden-copy-1"],
  ["notes", "notes-copy-1"],
])("a copy of %s is called %s", (name, copy) => {
  expect(copyFileName(name)).toBe(copy)
})
