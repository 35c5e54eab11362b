/*
 * Runs the reasoner and consistency operations of a real editor store against canned server
 * answers. The tests open project "p" with openProject, call operations on the model and move fake
 * time on with pass. They then look at the model's state, the requests that were sent or the
 * notices that were shown. Answers are found by the name of a request, and a test may replace the
 * usual ones when it opens the project or in the middle of a run. The list of notices is shared by
 * all tests and is emptied before each.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { ApiError } from "../../../core/apiClient.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { sharedCopy } from "../../../core/ontologyCopy.ts"
import { createEditorScreenStore } from "../createEditorScreenStore.ts"
import { startEffects } from "../effects.ts"
import { showOntology } from "../testOntology.ts"
import { type AnsweredRequest, answerRequests } from "../testRequests.ts"
import { consistencyGroup } from "./consistency.ts"
import { reasonerGroup } from "./reasonerRuns.ts"

// The server of these tests has no snapshots and answers single questions only.

const service = "/plugin-service/api/reasoner/p"
const classify = `POST ${service}/classify`
/**
 * Only the beginning of a name, which the requests for all inferred trees have in common. Tests
 * append "class" or "object" to answer or count those of one tree.
 */
const views = "GET /api/ontology/p/reasoner/inferred-"

/**
 * Each notice as "title: message", in the order of their appearance.
 */
const notices: string[] = []
beforeEach(() => {
  // Waiting for a pause in the edits and telling how long a run takes both depend on the clock, so
  // the tests move it by hand.
  vi.useFakeTimers()
  notices.length = 0
  for (const level of ["log", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  // The notices that operations send through success, info, warning or error arrive here too, so
  // this one spy sees them all.
  vi.spyOn(notificationService, "notify").mockImplementation(
    ({ title, message }) => void notices.push(`${title}: ${message}`),
  )
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * The asynchronous variant also lets promises settle between timers. With 0 it only gives requests
 * already under way a chance to finish.
 */
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
const row = (iri: string) => ({ iri, label: iri, depth: 0, childrenCount: 0 })
/**
 * A classification without a contradiction: one ordinary class, and one that can have no members.
 */
const classified = { classHierarchy: [row("A")], unsatisfiableClasses: [{ iri: "B", label: "B" }] }

/**
 * Opens project "p" with both groups' effects at work. The given answers are spread last, so they
 * replace a usual answer that has the same key.
 */
function openProject(answers: Parameters<typeof answerRequests>[0] = {}) {
  const requests = answerRequests({
    "GET /api/ontology/p/reasoner/snapshot": () => {
      // Without a snapshot a run has to send the classify request, which is what the tests count.
      throw new ApiError("Not Found", 404)
    },
    [classify]: () => classified,
    [`GET ${service}/inferred-axioms`]: () => ({ axioms: [], totalInferredAxioms: 0 }),
    [views]: () => ({ hierarchy: [] }),
    "POST /api/ontology/p/reasoner/stop": () => ({}),
    // stopReasoner calls two routes, so both need an answer.
    [`POST ${service}/stop`]: () => ({}),
    ...answers,
  })
  const store = createEditorScreenStore()
  store.setState({ currentProjectId: "p", copy: sharedCopy("p") })
  // What startEffects returns is called when the test ends, so that no effect of one store lives
  // on into the next test.
  onTestFinished(
    startEffects(
      store,
      [reasonerGroup, consistencyGroup].flatMap(({ effects = [] }) => effects),
    ),
  )
  // Filters the list at the time of the call, so the same function can count requests before and
  // after a step.
  const sent = (name: string) => requests.filter(request => request.name.startsWith(name))
  return { store, model: store.getState, sent }
}

test("a run shows what follows, the impossible classes first", async () => {
  const { model } = openProject()
  await model().startReasoner()
  const [root] = model().inferredClassHierarchy
  // Comparing with true turns a missing mark into false, so "A" need not carry the field.
  expect(root?.children?.map(({ label, isUnsatisfiable }) => [label, isUnsatisfiable === true])).toEqual([
    ["owl:Nothing", true],
    ["A", false],
  ])
  // Only Classes is switched to the inferred view by a run; the other kinds keep the view they
  // had.
  expect(model()).toMatchObject({
    isReasonerRunning: true,
    isReasonerLoading: false,
    hierarchyViewModes: { Classes: "inferred", Individuals: "asserted" },
  })
  expect(notices).toEqual([expect.stringMatching(/^Classification Complete/)])
})

test("a tree that may lack something says so until a complete one takes its place", async () => {
  // A mock rather than a plain function, so that the second run can be given a complete answer.
  const found = vi.fn(() => ({ ...classified, downgradedWarning: "A key was left out." }))
  const { model } = openProject({
    [classify]: found,
    // The classification brings the warning about classes, while the tree of object properties is
    // fetched on its own and brings another. Each has to end up under its own kind.
    [`${views}object`]: () => ({ hierarchy: [row("p")], downgradedWarning: "So it was here." }),
  })
  await model().startReasoner()
  expect(model().inferenceGaps).toMatchObject({
    Classes: "A key was left out.",
    ObjectProperties: "So it was here.",
  })
  found.mockReturnValue({ ...classified, downgradedWarning: "" })
  await model().startReasoner()
  expect(model().inferenceGaps.Classes).toBe("")
})

test("an edit overtakes what the reasoner has found, until it runs again", async () => {
  const { model } = openProject({ [`${views}class`]: () => ({ hierarchy: [row("A")] }) })
  // Nothing has been found yet, so there is nothing that an edit could make outdated.
  model().followEdit()
  expect(model().isReasonerOutdated).toBe(false)
  // Either finding is enough: a single inferred tree without any session, or a whole
  // classification.
  for (const find of ["loadInferredClassHierarchy", "startReasoner"] as const) {
    await model()[find]()
    model().followEdit()
    expect(model().isReasonerOutdated).toBe(true)
  }
  await model().startReasoner()
  expect(model().isReasonerOutdated).toBe(false)
  // It may have begun without this one.
  const run = model().startReasoner()
  // Three edits had been heard when the run began and this is the fourth. As 4 is more than 3, the
  // result counts as outdated the moment it arrives.
  model().followEdit()
  await run
  expect(model().isReasonerOutdated).toBe(true)
})

test("whoever has the reasoner follow edits has it take in the last ones; what it failed at is offered again", async () => {
  const { store, model, sent } = openProject()
  await model().startReasoner()
  model().followEdit()
  // Turning the sync on while the results are outdated starts a run at once, without waiting for a
  // pause. That is the second classify request.
  model().toggleReasonerSync()
  await pass(100)
  expect(sent(classify)).toHaveLength(2)
  expect(model()).toMatchObject({ isReasonerOutdated: false, isReasonerFollowing: false })

  // From here on the server refuses, so the rerun fails and the results stay outdated.
  answerRequests({ [classify]: () => Promise.reject(new ApiError("Busy", 503)) })
  model().followEdit()
  // The flag is up as soon as the edit is heard, long before a request is sent.
  expect(store.getState().isReasonerFollowing).toBe(true)
  await pass(10_000)
  expect(model()).toMatchObject({ isReasonerOutdated: true, isReasonerFollowing: false })
})

test("a long run says how long it has been, and what is quicker", async () => {
  // Replaced by the resolve function of the open request, so the test decides when the
  // classification ends.
  let finish = (_: unknown) => {}
  const { model } = openProject({ [classify]: () => new Promise(resolve => (finish = resolve)) })
  const run = model().startReasoner()
  await pass(60_000)
  expect(model().longRunAdvice).toContain("HermiT has been at work for a minute. ELK answers within seconds")
  await pass(60_000)
  expect(model().longRunAdvice).toContain("2 minutes")
  finish(classified)
  await run
  expect(model().longRunAdvice).toBeNull()

  // A run that is stopped has to take its advice along, just as one that finishes does.
  void model().startReasoner()
  await pass(60_000)
  await model().stopReasoner()
  expect(model().longRunAdvice).toBeNull()
})

test("a refusal fails the run with its text, and is no empty result", async () => {
  // The request itself succeeds and the refusal is in its body. Taken for a result, it would look
  // like an ontology without classes.
  const { model } = openProject({ [classify]: () => ({ error: "Out of paper" }) })
  await model().startReasoner()
  expect(notices).toEqual(["Classification Failed: Out of paper"])
  expect(model()).toMatchObject({ isReasonerRunning: false, isReasonerLoading: false, reasonerBundle: null })
})

test("whoever turns to another ontology hears nothing more of the run", async () => {
  // The answer names a job instead of a result, so the run is still waiting when the ontology
  // changes.
  const { store, model } = openProject({ [classify]: () => ({ async: true, jobId: "j", taskId: "j" }) })
  const run = model().startReasoner()
  await pass(100)
  showOntology(store, "other")
  // The run has to settle although its job never answered. A minute more then shows that nothing
  // of it comes later.
  await run
  await pass(60_000)
  expect(notices).toEqual([])
  expect(model()).toMatchObject({ isReasonerRunning: false, isReasonerLoading: false })
})

// The other stop route answers in both cases, so one failure out of two is enough for the warning.
test.each([
  [() => ({}), "Reasoner Stopped: Reasoner session has been disposed"],
  [
    () => {
      throw new ApiError("Gone")
    },
    expect.stringContaining("could not be told"),
  ],
])("stopping ends the job and tells the server twice, with one notice", async (answer, notice) => {
  const { model, sent } = openProject({
    [classify]: () => ({ async: true, jobId: "j", taskId: "j" }),
    "POST /api/ontology/p/reasoner/stop": answer,
  })
  const run = model().startReasoner()
  await pass(100)
  await model().stopReasoner()
  await run
  // The job is ended by a request of its own, in addition to the two stop routes.
  expect(sent("DELETE /api/dl-query/jobs/j")).toHaveLength(1)
  expect(sent(`POST ${service}/stop`)).toHaveLength(1)
  // The interrupted run adds no notice to the one that stopReasoner shows.
  expect(notices).toEqual([notice])
})

test("edits are taken in once the user pauses, also those made while a run goes on", async () => {
  const { store, model, sent } = openProject()
  store.setState({ isReasonerSynced: true })
  await model().startReasoner()
  // Each edit begins the wait anew. After the loop the last one is 1000 ms old, and 3900 ms more
  // make 4900, still too early; at 5100 ms the rerun has been sent.
  for (let edit = 0; edit < 3; edit++) {
    model().followEdit()
    await pass(1000)
  }
  await pass(3900)
  expect(sent(classify)).toHaveLength(1)
  await pass(200)
  expect(sent(classify)).toHaveLength(2)

  store.setState({ isReasonerRunning: false })
  let finish = (_: unknown) => {}
  // The next run hangs, so the edit below falls into the middle of it.
  answerRequests({ [classify]: () => new Promise(resolve => (finish = resolve)) })
  void model().startReasoner()
  await pass(100)
  model().followEdit()
  // Long enough for the pause to end. The rerun finds a classification under way and only notes
  // that another is due.
  await pass(10_000)
  const later = answerRequests({ [classify]: () => ({ ...classified, unsatisfiableClasses: [] }) })
  finish(classified)
  await pass(100)
  // The end of the hanging run sets off the rerun, once and without a further pause.
  expect(later.filter(({ name }) => name === classify)).toHaveLength(1)
  // The rerun found no impossible class, so "A" stands alone. The result before it would have
  // given two children, with owl:Nothing first.
  expect(model().inferredClassHierarchy[0]?.children).toHaveLength(1)
})

// The verdict may come as isConsistent or as consistent, and an answer without either is a
// failure, not a contradiction.
test.each([
  [{ isConsistent: true }, "Consistency Checked: HermiT reports the ontology is consistent"],
  [
    { isConsistent: true, downgradedWarning: "Some conclusions may be missing." },
    "Consistency Checked: No contradiction found, but some conclusions may be missing.",
  ],
  [{ consistent: false }, "Ontology Inconsistent: Open the explanation to inspect the causes."],
  [{ success: false, error: "Out of paper" }, "Consistency Check Failed: Out of paper"],
  [{ timeout: true }, "Consistency Check Failed: Consistency check failed for an unknown reason."],
])("the consistency answer %j reads “%s”", async (answer, notice) => {
  const { model } = openProject({ [`POST ${service}/consistency`]: () => answer })
  await model().checkConsistency()
  expect(notices).toEqual([notice])
  expect(model().isConsistencyLoading).toBe(false)
})

test("the inferred tree tells of a contradiction once, with the way to its explanation", async () => {
  const { model } = openProject({ [views]: () => ({ success: false, inconsistent: true, message: "No." }) })
  await model().loadInferredClassHierarchy()
  const [notice] = vi.mocked(notificationService.notify).mock.lastCall!
  expect(notice).toMatchObject({ message: "No.", actions: [{ label: "Explain" }] })
  // The second answer reports the same contradiction, which the user has already been told of.
  await model().loadInferredClassHierarchy()
  expect(notices).toHaveLength(1)
})

test("the notice of a contradiction leads to its explanation and stays until it is mended", async () => {
  // Changed halfway through the test. Every request gets a copy of what it says at that time.
  const answer = { consistent: false }
  const { model, sent } = openProject({
    [`POST ${service}/consistency`]: () => ({ ...answer }),
    [`POST ${service}/explain-inconsistency`]: () => ({ isConsistent: false }),
  })
  await model().checkConsistency()
  const [notice] = vi.mocked(notificationService.notify).mock.lastCall!
  const hasEnded = vi.fn()
  // The promise of a notice settles when the notice has no more reason to stay.
  void notice.during?.then(hasEnded)
  // Does what a click on the first button of the notice would do.
  notice.actions?.[0]?.run()
  await pass(0)
  expect(sent(`POST ${service}/explain-inconsistency`)).toHaveLength(1)
  expect(hasEnded).toHaveBeenCalled()

  await model().checkConsistency()
  const [second] = vi.mocked(notificationService.notify).mock.lastCall!
  const isMended = vi.fn()
  void second.during?.then(isMended)
  // Time alone neither mends the ontology nor ends the notice.
  await pass(20_000)
  expect(isMended).not.toHaveBeenCalled()
  // An edit is no proof of mending either: the server still reports a contradiction.
  model().followEdit()
  await pass(3000)
  expect(isMended).not.toHaveBeenCalled()
  answer.consistent = true
  model().followEdit()
  await pass(6000)
  expect(isMended).toHaveBeenCalled()
  expect(notices.at(-1)).toMatch(/^Consistency Checked/)
  // With the contradiction gone, an edit no longer calls for a check, so this one adds nothing to
  // the count below.
  model().followEdit()
  await pass(20_000)
  expect(sent(`POST ${service}/consistency`)).toHaveLength(4)
})

test("an explanation that finds nothing wrong has the ontology checked anew", async () => {
  const { model, sent } = openProject({
    [`POST ${service}/explain-inconsistency`]: () => ({ isConsistent: true }),
    [`POST ${service}/consistency`]: () => ({ isConsistent: true }),
  })
  // The explanation disagrees with the assumption that there is a contradiction, so a check has to
  // settle it. It is sent without the test asking for it.
  await model().explainInconsistency()
  expect(model().inconsistencyExplanation).toEqual({ data: { isConsistent: true } })
  await pass(0)
  expect(sent(`POST ${service}/consistency`)).toHaveLength(1)
})

const tree = (iri: string) => ({ success: true, hierarchy: [{ iri, children: [] }] })

// The limit itself still belongs to HermiT, the selected reasoner; one triple more and ELK is
// asked instead.
test.each([
  [500_000, "HERMIT"],
  [500_001, "ELK"],
])("with %i triples %s is asked for a tree", async (tripleCount, reasonerType) => {
  const { store, model, sent } = openProject({ [`${views}class`]: () => tree("A") })
  store.setState({ metadata: { tripleCount } })
  await model().loadInferredClassHierarchy()
  expect(sent(`${views}class`).map(({ params }) => params.reasonerType)).toEqual([reasonerType])
})

test("for classes that are too many the structural reasoner is asked once; properties stay empty", async () => {
  // Gives up on every reasoner except the structural one.
  const giveUp = ({ params }: AnsweredRequest) =>
    params.reasonerType === "STRUCTURAL" ? tree("A") : { tooLargeForReasoner: true }
  const { model, sent } = openProject({ [views]: giveUp })
  await model().loadInferredClassHierarchy()
  // The first request is refused as too large, the second names STRUCTURAL and succeeds.
  expect(sent(`${views}class`)).toHaveLength(2)
  expect(model().inferredClassHierarchy).toMatchObject([{ id: "A" }])
  // Two loads at the same time share one request. Its refusal is final, as properties have no
  // structural second try.
  await Promise.all([
    model().loadInferredObjectPropertyHierarchy(),
    model().loadInferredObjectPropertyHierarchy(),
  ])
  expect(sent(`${views}object`)).toHaveLength(1)
  expect(model().inferredObjectPropertyHierarchy).toEqual([])
})

test("a server with too much to do says so", async () => {
  const { model } = openProject({
    [views]: () => {
      throw new ApiError("Too Many Requests", 429)
    },
  })
  await model().loadInferredClassHierarchy()
  expect(notices).toHaveLength(1)
})

// The IRIs end in mere numbers, so without the labels the user could not tell which property is
// meant.
test("properties that mean the same are called by their names", async () => {
  const equivalentClasses = [{ iri: "http://x.org/RO_2", label: "close to" }]
  const near = { iri: "http://x.org/RO_1", label: "near", equivalentClasses }
  const { model } = openProject({ [`${views}object`]: () => ({ success: true, hierarchy: [near] }) })
  await model().loadInferredObjectPropertyHierarchy()
  expect(model().inferredObjectPropertyHierarchy).toMatchObject([{ label: "near", equivalentClasses }])
})
