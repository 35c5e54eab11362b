/*
 * Opens ontologies through the store's own operations, with fake timers and canned server answers,
 * and checks the tree, the loading marks and the failure that remain. The shared answers cover
 * everything beside the class tree, so a test adds its own answer for the tree and, where it
 * matters, for the processing status. State that changes during a test lives in local variables
 * which the answers read at each request.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { createEditorScreenStore } from "../createEditorScreenStore.ts"
import { type AnsweredRequest, answerRequests } from "../testRequests.ts"

const topLevel = "GET /api/ontology/classes/top-level"
const statusRequest = "GET /api/ontology/status"

beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ["debug", "log", "warn", "error"] as const) {
    vi.spyOn(console, level).mockImplementation(() => {})
  }
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  // Tests put the bridge on the window by plain assignment, which restoring mocks does not undo;
  // left there, it would carry over into the web tests.
  delete window.desktopBridge
})

/**
 * The status decides what the opening does: 503 is asked again, while another failure of the first
 * read ends it.
 */
const failure = (status: number) => Object.assign(new Error(`HTTP ${status}`), { status })

const lists = {
  "GET /api/ontology/metadata": () => ({ classCount: 1, filename: "pizza.owl", prefixes: [], imports: [] }),
  "GET /api/ontology/properties": () => ({ data: [{ id: "p", label: "p", type: "ObjectProperty" }] }),
  "GET /api/ontology/individuals": () => ({ data: [{ id: "i", label: "i" }] }),
  "GET /api/ontology/annotation-properties": () => ({ data: [] }),
  "GET /api/ontology/datatypes": () => ({ data: [] }),
  "GET /api/ontology/classes/instance-counts": () => ({ data: { a: { direct: 2, inferred: 1 } } }),
  "GET /api/ontology/projects": () => ({ success: true, myFiles: [], sharedFiles: [] }),
}

/** The class of an ontology is called like the ontology. */
const oneClass = ({ name }: AnsweredRequest) => ({
  classes: [{ id: name.split("/").at(-1), label: "a" }],
  topLevelTotal: 1,
})

function openScreen() {
  const store = createEditorScreenStore()
  // The top-level classes hang below a single root. Before there is a tree this gives undefined,
  // for an ontology without classes an empty list.
  const shown = () => store.getState().classHierarchy[0]?.children?.map(({ id }) => id)
  const open = (projectId: string) => {
    // Has to come first, since fetchData returns at once for an id that is not the current one.
    store.getState().setCurrentProjectId(projectId)
    return store.getState().fetchData(projectId, true)
  }
  return { store, shown, open }
}

test("an ontology opens with its tree, lists and counts, and nothing is left loading", async () => {
  answerRequests({ ...lists, [topLevel]: oneClass })
  const { store, open } = openScreen()
  void open("a")
  await vi.runAllTimersAsync()
  const model = store.getState()
  expect(model).toMatchObject({
    activeFileName: "pizza.owl",
    metadata: { classCount: 1 },
    objectProperties: [{ id: "p" }],
    individuals: [{ id: "i" }],
    isLoadingOntology: false,
    isLoadingClasses: false,
    isLoadingMetadata: false,
    isLoadingProperties: false,
    isLoadingIndividuals: false,
    loadFailure: null,
  })
  // Two direct and one inferred instance make 3.
  expect(model.classHierarchy[0]?.children).toMatchObject([{ id: "a", totalInstanceCount: 3 }])
})

test("the ontology chosen last stays, however late the others answer", async () => {
  let isProcessed = false
  const status = () => ({ status: isProcessed ? "COMPLETED" : "PROCESSING", hierarchyReady: isProcessed })
  answerRequests({ ...lists, [topLevel]: oneClass, [statusRequest]: status })
  const { store, shown, open } = openScreen()
  // Makes the opening of "a" wait for the processing status, which still says PROCESSING. Taking
  // the mark away before "b" lets that one open without waiting.
  store.setState({ isExpectingFileReady: true })
  void open("a")
  await vi.advanceTimersByTimeAsync(3000)
  store.setState({ isExpectingFileReady: false })
  await open("b")
  // Now the wait for "a" could end well too, and its late tree must not replace the one of "b".
  isProcessed = true
  await vi.runAllTimersAsync()
  expect(shown()).toEqual(["b"])
})

test.each([
  ["a busy server", () => Promise.reject(failure(503))],
  ["a server that still prepares the classes", () => ({ warming: true })],
  ["an answer without the classes that it counts", () => ({ classes: [], topLevelTotal: 3 })],
])("%s is asked again until the tree is there", async (_, firstAnswer) => {
  let asked = 0
  // Only the first request gets the odd answer; from the second on the tree is there.
  answerRequests({ ...lists, [topLevel]: request => (asked++ === 0 ? firstAnswer() : oneClass(request)) })
  const { store, shown, open } = openScreen()
  // Resolves although the tree is missing, because the further asking goes on unawaited. That is
  // why the marks can be checked in between.
  await open("a")
  expect(store.getState()).toMatchObject({ isLoadingOntology: true, isLoadingClasses: true })
  // Exactly one pause between two attempts.
  await vi.advanceTimersByTimeAsync(2000)
  expect(shown()).toEqual(["a"])
  expect(store.getState()).toMatchObject({ isLoadingOntology: false, isLoadingClasses: false })
})

test("an ontology without classes is open at once", async () => {
  const requests = answerRequests({
    ...lists,
    // A total of 0 makes the empty list a complete answer; with a total of 3, as above, it would
    // be asked for again.
    [topLevel]: () => ({ classes: [], topLevelTotal: 0 }),
    "GET /api/ontology/metadata": () => ({ classCount: 0 }),
  })
  const { store, shown, open } = openScreen()
  await open("a")
  // Time for several further attempts, so that the single request counted below proves there were
  // none.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(shown()).toEqual([])
  // The header counts as loaded after its first answer, even though a class count of 0 has it read
  // again in the background.
  expect(store.getState()).toMatchObject({ isLoadingOntology: false, isLoadingMetadata: false })
  expect(requests.filter(({ name }) => name.startsWith(topLevel))).toHaveLength(1)
})

test("a failed opening can be tried again; a failed reload leaves the tree as it was", async () => {
  let isBroken = true
  answerRequests({
    ...lists,
    // A 500 is not asked again, so the opening fails on its first read.
    [topLevel]: request => (isBroken ? Promise.reject(failure(500)) : oneClass(request)),
  })
  const { store, shown, open } = openScreen()
  await open("a")
  expect(store.getState()).toMatchObject({ loadFailure: { projectId: "a" }, isLoadingOntology: false })

  isBroken = false
  await store.getState().fetchData("a", true)
  expect(shown()).toEqual(["a"])
  isBroken = true
  // Reloads by force and without the overlay. With a tree on screen the failure is not kept in
  // loadFailure, which stays null.
  await store.getState().fetchData("a", false, undefined, true)
  expect(shown()).toEqual(["a"])
  expect(store.getState()).toMatchObject({ loadFailure: null, isLoadingClasses: false })
})

test("the desktop waits until the server holds the ontology, and reports a file that cannot be read", async () => {
  Object.assign(window, { desktopBridge: {} })
  let isReady = false
  let error: string | undefined
  answerRequests({
    ...lists,
    [topLevel]: oneClass,
    "POST /api/ontology/warm": () => ({ ready: isReady, pending: !isReady }),
    "GET /api/ontology/cache-status": () => ({ owlapiReady: isReady }),
    [statusRequest]: () => ({ status: error ? "ERROR" : "PROCESSING", error }),
  })
  const { store, shown, open } = openScreen()
  void open("a")
  // Longer than one ten-second wait for readiness, so the opening has to go round again without
  // giving up.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(store.getState().isLoadingOntology).toBe(true)
  isReady = true
  // Lets a wait that is already running come to its end and the tree be read after it.
  await vi.advanceTimersByTimeAsync(12_000)
  expect(shown()).toEqual(["a"])
  expect(store.getState()).toMatchObject({ isLoadingOntology: false, copy: { isDraft: false } })

  isReady = false
  // With a text set, the status turns to ERROR, and that text becomes the failure's message.
  error = "Line 3 cannot be read"
  await open("b")
  expect(store.getState()).toMatchObject({ loadFailure: { message: error }, isLoadingOntology: false })
})

test("the desktop says why a file cannot be read any more that could be read before", async () => {
  Object.assign(window, { desktopBridge: {} })
  const error = "The file was cut short"
  answerRequests({
    ...lists,
    // The reason travels in the data of the error and is preferred to the general text about the
    // class hierarchy.
    [topLevel]: () => Promise.reject(Object.assign(failure(500), { data: { error } })),
    "POST /api/ontology/warm": () => ({ ready: false, pending: true }),
    // COMPLETED ends the wait although the ontology is not in memory, so the class request is made
    // and its failure gives the reason.
    [statusRequest]: () => ({ status: "COMPLETED" }),
  })
  const { store, open } = openScreen()
  await open("a")
  expect(store.getState()).toMatchObject({ loadFailure: { message: error }, isLoadingOntology: false })
})
