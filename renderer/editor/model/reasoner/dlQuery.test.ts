/*
 * Runs DL queries and the making of classes from them through a real screen store, with the server
 * replaced by canned answers and the clock by a fake one. A query is answered with job "j" unless
 * a test says otherwise, so its result comes from the polls of that job or from a live page event.
 * Tests move the clock in steps and then read dlQueryRun, the requests sent and the notices.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { firePageEvent, onPageEvent } from "../../../../protocol/pageEvents.ts"
import { ApiError } from "../../../core/apiClient.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { sharedCopy } from "../../../core/ontologyCopy.ts"
import { describeDlQueryQueue, friendlyDlQueryError } from "../../../editing/reasoning/dlQueries.ts"
import { createEditorScreenStore } from "../createEditorScreenStore.ts"
import { showOntology } from "../testOntology.ts"
import { answerRequests } from "../testRequests.ts"

const query = "POST /api/ontology/p/dl-query"
const job = "GET /api/dl-query/jobs/j"
const entity = { iri: "http://x#A", label: "A", type: "class" }
/**
 * Shared by the tests and emptied before each one, so a test sees only its own notices.
 */
const notices: string[] = []

beforeEach(() => {
  vi.useFakeTimers()
  notices.length = 0
  for (const level of ["log", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  vi.spyOn(notificationService, "notify").mockImplementation(({ message }) => void notices.push(message))
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * The async form also lets promises settle between timers, which polls need: each awaits an answer
 * before the next step.
 */
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

/**
 * The given answers are spread last, so a test can replace the job answer too. The class has two
 * "#" in its id, which shows where a namespace is cut.
 */
function openProject(answers: Parameters<typeof answerRequests>[0]) {
  const requests = answerRequests({ [query]: () => ({ async: true, jobId: "j", taskId: "j" }), ...answers })
  const store = createEditorScreenStore()
  const label = "Ice cream"
  store.setState({
    currentProjectId: "p",
    copy: sharedCopy("p"),
    classHierarchy: [{ id: "http://x#a#IceCream", label }],
  })
  const sent = (name: string) => requests.filter(request => request.name.startsWith(name))
  return { store, model: store.getState, sent }
}

test("a queued query shows what was left out, whichever way its answer comes", async () => {
  const answer = { queryType: ["subclasses"], results: { subclasses: [entity] }, downgradedWarning: "Keys" }
  // Each poll takes one answer off the front: the first finds the job queued, the second finds it
  // done.
  const answers: object[] = [
    { status: "QUEUED", queuePosition: 3 },
    { ...answer, status: "COMPLETED", executionTime: 7 },
  ]
  const left = vi.fn()
  const stop = onPageEvent("dlQueryUnsubscribe", left)
  const { model } = openProject({ [job]: () => answers.shift() })
  void model().runDlQuery("A")
  await pass(10)
  expect(model().dlQueryRun).toEqual({ state: "running", progress: "Your query is queued — position 3" })
  // An update about another job must not end this wait, though it says FAILED.
  firePageEvent("dlQueryJobUpdate", { jobId: "other", status: "FAILED" })
  await pass(1500)
  expect(model().dlQueryRun).toMatchObject({
    state: "done",
    result: { executionTime: 7, downgradedWarning: "Keys", results: { subclasses: [entity] } },
  })
  // However the answer came, the page stops listening for the job, and says so once.
  expect(left).toHaveBeenCalledExactlyOnceWith({ jobId: "j" })
  stop()

  // The list is empty by now, so this one poll leaves the job running and the result has to come
  // by the live message. That message holds bare lists without a queryType, which must end up
  // under results.
  answers.push({ status: "PROCESSING" })
  void model().runDlQuery("A")
  await pass(10)
  firePageEvent("dlQueryJobUpdate", { jobId: "j", status: "COMPLETED", result: { instances: [] } })
  await pass(0)
  expect(model().dlQueryRun).toMatchObject({ state: "done", result: { results: { instances: [] } } })

  answers.push({ status: "PROCESSING" })
  void model().runDlQuery("A")
  await pass(10)
  // A job may be COMPLETED and still carry a failure; its own text is what the user sees.
  const result = { success: false, error: "Nothing is called Fisch." }
  firePageEvent("dlQueryJobUpdate", { jobId: "j", status: "COMPLETED", result })
  await pass(0)
  expect(model().dlQueryRun).toMatchObject({ state: "failed", error: result.error })

  // Without any result the lists are an empty object, not undefined. The clock stands still here,
  // so the first poll must not wait for a timer.
  answers.push({ status: "COMPLETED" })
  await model().runDlQuery("A")
  expect(model().dlQueryRun).toHaveProperty("result.results", {})
})

test("a job that the server has lost ends the wait; other failures of a poll do not", async () => {
  // Read anew at each poll, so changing it later changes what the running query meets.
  let status = 503
  const { model } = openProject({
    [job]: () => {
      throw new ApiError("No answer", status)
    },
  })
  void model().runDlQuery("A")
  await pass(5000)
  expect(model().dlQueryRun.state).toBe("running")
  // Five seconds of 503 left the query running; the first 404 ends it with the general text.
  status = 404
  await pass(1500)
  expect(model().dlQueryRun).toMatchObject({
    state: "failed",
    error: "Could not run this query. Please try again.",
  })
})

test("a query that is stopped ends on the server; one of another ontology shows nothing", async () => {
  const { store, model, sent } = openProject({ [job]: () => ({ status: "PROCESSING" }) })
  void model().runDlQuery("A")
  await pass(10)
  // Stopping has to do both: delete the job on the server and clear what is shown.
  model().stopDlQuery()
  await pass(10)
  expect(sent("DELETE /api/dl-query/jobs/j")).toHaveLength(1)
  expect(model().dlQueryRun).toEqual({ state: "none" })
  void model().runDlQuery("A")
  await pass(10)
  // The job still runs while the screen turns to another ontology; nothing of it may appear there.
  showOntology(store, "other")
  await pass(5000)
  expect(model().dlQueryRun).toEqual({ state: "none" })
})

test.each([
  ["  ", ["instances"] as const, "Please enter a class expression"],
  ["A", [], "Please select at least one query type"],
])("“%s” with the types %j is not asked", async (expression, dlQueryTypes, error) => {
  const { store, model, sent } = openProject({})
  store.setState({ dlQueryTypes })
  await model().runDlQuery(expression)
  expect(model().dlQueryRun).toMatchObject({ state: "failed", error })
  // A refused query must fail before a request goes out, not merely show the text.
  expect(sent(query)).toEqual([])
})

// Waits are shown in whole seconds: 1 ms reads as 1 sec and 1500 ms as 2 sec. Position 3 means
// that 2 are ahead, and without a position the query counts as next.
test.each([
  [{ status: "PROCESSING" }, "Running your query…"],
  [{ status: "QUEUED", estimatedWaitTimeMs: 1 }, "Your query is next in line (about 1 sec)"],
  [
    { status: "QUEUED", queuePosition: 3, estimatedWaitTimeMs: 1500 },
    "Your query is queued — position 3 (2 ahead, about 2 sec)",
  ],
])("%j reads “%s”", (update, text) => {
  expect(describeDlQueryQueue({ jobId: "j", ...update })).toBe(text)
})

test("what is inconsistent is named first", () => {
  // This text names a reasoner as well as the inconsistency, and the inconsistency must win. A
  // text that fits no known case passes unchanged.
  expect(friendlyDlQueryError("HermiT reasoner: Inconsistent ontology")).toMatch(/inconsistent data/)
  expect(friendlyDlQueryError("Unknown name: Foo")).toBe("Unknown name: Foo")
})

const add = "POST /api/ontology/p/dl/add"
/**
 * Gives back a function, so the error is thrown when the request is answered and not while the
 * answers are listed.
 */
const refuse = (status: number) => () => {
  throw new ApiError("Refused", status, { error: "There is such a class." })
}

test("a server that cannot define classes gets one batch of two edits", async () => {
  const { model, sent } = openProject({ [add]: refuse(404), "POST /api/ontology/mutations/p": () => ({}) })
  await model().addDlQueryClass(" ice CREAM ", "Cold  treat")
  const [batch, ...others] = sent("POST /api/ontology/mutations/p")
  expect(others).toEqual([])
  expect(batch?.body).toMatchObject({
    ops: [
      { type: "createClass", iri: "http://x#Cold_treat", label: "Cold  treat" },
      { type: "addEquivalentClass", iri: "http://x#Cold_treat", target: "http://x#a#IceCream" },
    ],
  })
  expect(notices).toEqual(['Created class "Cold  treat"'])
  // A compound expression matches no label and is no IRI, so the way by edits has nothing to point
  // at.
  await expect(model().addDlQueryClass("has some A", "B")).rejects.toThrow("Only simple class names")
})

// Only a 404 leads to the edits; a 500 is the server's final word.
test("a refusal reaches the dialog with the server's reason and nothing else is tried", async () => {
  const { model, sent } = openProject({ [add]: refuse(500) })
  await expect(model().addDlQueryClass("A", "B")).rejects.toThrow("There is such a class.")
  expect(sent("POST /api/ontology/mutations")).toEqual([])
  expect(notices).toEqual([])
})
