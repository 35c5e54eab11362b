/*
 * Checks how reasoner snapshots are shared, kept, dropped and cancelled, and how reasoners are
 * named and advised on. Spies on the API client stand in for the server, and fake timers drive the
 * polling. The snapshot module keeps its state between tests, so each test is followed by a
 * cleanup; its note that a server has no snapshots cannot be cleared, which fixes the place of the
 * last test.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { ApiError, apiClient } from "../../core/apiClient.ts"
import { announceAppliedMutation } from "../../core/committedChanges.ts"
import { sharedCopy } from "../../core/ontologyCopy.ts"
import { snapshotInferredChildren } from "./ReasonerSnapshot.ts"
import {
  cachedReasonerSnapshot,
  cancelReasonerSnapshots,
  getReasonerSnapshot,
  invalidateReasonerSnapshots,
  isClassUnsatisfiable,
  reasonerSnapshotScope,
  watchReasonerSnapshotInvalidation,
  withReasonerSnapshot,
} from "./reasonerSnapshots.ts"
import { hermitSizeAdvice, normalizeReasonerType, slowReasonerAdvice } from "./reasoners.ts"

const copy = sharedCopy("p")

const get = vi.spyOn(apiClient, "get")
const remove = vi.spyOn(apiClient, "delete")
const scope = reasonerSnapshotScope(copy, "ELK")

beforeEach(() => {
  vi.useFakeTimers()
  get.mockReset()
  // The reset drops the answer as well, so cancelling a job needs it set anew.
  remove.mockReset().mockResolvedValue({ cancelled: true })
})
afterEach(() => {
  // Cancelling ends requests still under way and invalidating empties the cache; otherwise the
  // next test with this scope could be served an old result.
  cancelReasonerSnapshots()
  invalidateReasonerSnapshots()
  vi.useRealTimers()
})

test("views that ask together share one request, whose job ends with the last of them", async () => {
  get.mockImplementation(async url =>
    url.endsWith("/snapshot") ? { async: true, jobId: "j" } : { status: "QUEUED" },
  )
  const [first, second] = [new AbortController(), new AbortController()]
  // The expectations are attached before anything is aborted, so no rejection goes unhandled. The
  // second call joins the request that the first one started.
  const waits = [first, second].map(({ signal }) =>
    expect(getReasonerSnapshot(scope, { signal })).rejects.toMatchObject({ cancelled: true }),
  )
  // Long enough for one poll of the job but not for two.
  await vi.advanceTimersByTimeAsync(3_000)
  expect(get.mock.calls.map(([url]) => url)).toEqual([
    "/api/ontology/p/reasoner/snapshot",
    "/api/ontology/p/reasoner/jobs/j",
  ])
  // Waiters go from 2 to 1, so the shared work goes on.
  first.abort()
  await waits[0]
  expect(remove).not.toHaveBeenCalled()
  // Waiters reach 0, which abandons the request and deletes its server job.
  second.abort()
  await waits[1]
  expect(remove).toHaveBeenCalledExactlyOnceWith("/api/ontology/p/reasoner/jobs/j")
})

test("a finished job's own fields are the snapshot, which serves until the project changes", async () => {
  onTestFinished(watchReasonerSnapshotInvalidation())
  get.mockResolvedValueOnce({ async: true, jobId: "j" })
  // There is no `result` field here, so the snapshot is what remains once job fields such as
  // `jobId` and `status` are taken off.
  get.mockResolvedValueOnce({
    jobId: "j",
    status: "COMPLETED",
    consistent: true,
    unsatisfiableClasses: [{ iri: "A" }],
  })
  const asked = getReasonerSnapshot(scope)
  await vi.advanceTimersByTimeAsync(2_500)
  expect(await asked).toEqual({ consistent: true, unsatisfiableClasses: [{ iri: "A" }] })
  // The same object comes back from the cache, without another request.
  expect(await getReasonerSnapshot(scope)).toBe(await asked)
  // "elk" is normalized to the code in `scope` and so finds the same entry. B is false, not null,
  // because a consistent snapshot is at hand.
  expect([isClassUnsatisfiable(copy, "elk", "A"), isClassUnsatisfiable(copy, "elk", "B")]).toEqual([
    true,
    false,
  ])

  announceAppliedMutation("other", [{ type: "deleteClass", iri: "A" }], undefined, false)
  expect(cachedReasonerSnapshot(scope)).toBeDefined()
  announceAppliedMutation("p", [{ type: "deleteClass", iri: "A" }], undefined, false)
  // Null means unknown: with the snapshot gone, A is no longer reported either way.
  expect(isClassUnsatisfiable(copy, "elk", "A")).toBeNull()
})

test("a result that an edit has overtaken is delivered but not kept", async () => {
  // A placeholder until the promise below hands over its `resolve`, which lets the test choose
  // when the first answer arrives.
  let answer = (_snapshot: object) => {}
  get.mockReturnValueOnce(new Promise(resolve => (answer = resolve)))
  const asked = getReasonerSnapshot(scope)
  invalidateReasonerSnapshots({ projectId: "p" })
  get.mockResolvedValueOnce({ success: true, totalClasses: 2 })
  // The invalidated request can no longer be joined, so this starts a second one while the first
  // is still open.
  const next = getReasonerSnapshot(scope)
  // The late answer still reaches its waiter, but its request is no longer the current one and it
  // is not stored.
  answer({ success: true, totalClasses: 1 })
  expect(await asked).toMatchObject({ totalClasses: 1 })
  expect(await next).toMatchObject({ totalClasses: 2 })
  expect(cachedReasonerSnapshot(scope)).toMatchObject({ totalClasses: 2 })
})

test("a failed result reaches every view and is asked for again", async () => {
  get.mockResolvedValue({ success: false, error: "Too many axioms" })
  await expect(getReasonerSnapshot(scope)).rejects.toThrow("Too many axioms")
  // A failure leaves nothing in the cache and frees the scope, hence two requests.
  await expect(getReasonerSnapshot(scope)).rejects.toThrow("Too many axioms")
  expect(get).toHaveBeenCalledTimes(2)
})

test("the children of a class come from the snapshot that knows it", () => {
  const snapshot = {
    classChildren: { A: ["B", "C"], B: ["D"] },
    classNodes: { B: { label: "Bee" }, D: { label: "" } },
    unsatisfiableClasses: [{ iri: "X", label: "" }],
  }
  // C has no node, so its IRI serves as label; B has children because it is itself a key of
  // `classChildren`.
  expect(snapshotInferredChildren(snapshot, "A")).toEqual([
    { iri: "B", label: "Bee", hasChildren: true },
    { iri: "C", label: "C", hasChildren: false },
  ])
  // D is known only as a child, which gives an empty list rather than null.
  expect(snapshotInferredChildren(snapshot, "D")).toEqual([])
  // Every plain object inherits `toString`, so a careless lookup would take it for a known class.
  expect(snapshotInferredChildren(snapshot, "toString")).toBeNull()
  expect(snapshotInferredChildren(snapshot, "http://www.w3.org/2002/07/owl#Nothing")).toEqual([
    { iri: "X", label: "X", hasChildren: false, isUnsatisfiable: true },
  ])
})

// "JFACT" is neither a display name nor a code, so it falls back to HermiT.
test.each([
  ["elk", "ELK"],
  ["JFact (FaCT++ port)", "FACTPLUSPLUS"],
  ["JFACT", "HERMIT"],
  ["", "HERMIT"],
])("the reasoner %s is %s", (name, type) => expect(normalizeReasonerType(name)).toBe(type))

test("slow reasoners come with advice", () => {
  expect(hermitSizeAdvice("HermiT", 50_000)).toBeNull()
  // The limit itself is still allowed; advice starts one axiom above it.
  expect(hermitSizeAdvice("HermiT", 50_001)).toContain("50,001 axioms")
  expect(slowReasonerAdvice("JFact (FaCT++ port)", "It Took Too Long")).toMatch(
    /^JFact .* ELK is much faster/,
  )
  expect(slowReasonerAdvice("ELK", "timed out")).toBeNull()
})

// The last test: the page does not ask again.
test("a server without snapshots is asked once", async () => {
  // 501 is one of the statuses, with 404 and 405, that mean the server has no snapshots.
  get.mockRejectedValue(new ApiError("No", 501))
  const show = () =>
    withReasonerSnapshot(
      scope,
      () => "snapshot",
      () => "direct request",
    )
  expect(await show()).toBe("direct request")
  // This call is refused before any request is made, so the count stays at one.
  expect(await show()).toBe("direct request")
  expect(get).toHaveBeenCalledOnce()
})
