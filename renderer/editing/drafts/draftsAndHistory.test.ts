/*
 * Checks the draft and history services and the draft settings hook without a network. `get` and
 * `post` of the API client are spies that decide each answer, and the draft service reaches them
 * through `apiClient.request`. The hook tests hold back or overtake an answer to show which of
 * several writers to the same state wins.
 */
import { act, renderHook } from "@testing-library/react"
import { Activity, createElement, type ReactNode } from "react"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { ApiError, apiClient } from "../../core/apiClient.ts"
import { sharedCopy } from "../../core/ontologyCopy.ts"
import { preferencesService } from "../../core/preferencesService.ts"
import { testToken } from "../../core/testToken.ts"
import { changeTrackingService } from "../undo/changeTrackingService.ts"
import { draftTrackingService } from "./draftTrackingService.ts"
import { useDraftSettings } from "./useDraftSettings.ts"

const get = vi.spyOn(apiClient, "get")
const post = vi.spyOn(apiClient, "post")

beforeEach(() => {
  vi.spyOn(console, "log").mockImplementation(() => {})
  vi.spyOn(console, "error").mockImplementation(() => {})
  // The reset drops the calls and answers of the test before. An empty object is then the answer
  // unless a test sets another.
  get.mockReset().mockResolvedValue({})
  post.mockReset().mockResolvedValue({})
})
afterEach(() => {
  vi.unstubAllGlobals()
})

test("reading the history never fails", async () => {
  // The same answer is read in two ways: `success: false` empties the recent changes, while the
  // history still takes the rows that came with it.
  get.mockResolvedValue({ success: false, changes: [{ id: 1 }] })
  expect(await changeTrackingService.getRecentChanges("a/b")).toEqual([])
  expect(await changeTrackingService.getHistory("a/b")).toEqual([{ id: 1 }])
  // The slash is encoded so that the id stays one segment of the path. The limit of 50 is sent
  // although the caller named none.
  expect(get).toHaveBeenLastCalledWith("/api/ontology/a%2Fb/changes/history", { limit: 50 }, {})
  get.mockRejectedValue(new ApiError("No", 500))
  expect(await changeTrackingService.getHistory("p")).toEqual([])
  expect(await changeTrackingService.getChangeDetails("p", "c")).toBeNull()
})

test("acting on a change tells its failure in the result", async () => {
  post.mockRejectedValue(new ApiError("No", 409, { error: "In use", skipped: [{ reason: "changed since" }] }))
  expect(await changeTrackingService.addComment("p", "c", "Why?")).toEqual({
    success: false,
    error: "Comment request failed",
  })
  // The rejected body holds only `error` and `skipped`. The status comes from the `ApiError`, and
  // `dryRun` and `direction` are filled in on the client's side.
  expect(await changeTrackingService.undoChangeSet(sharedCopy("p"), "c", { dryRun: true })).toMatchObject({
    success: false,
    status: 409,
    error: "In use",
    dryRun: true,
    direction: "UNDO",
    skipped: [{ reason: "changed since" }],
  })

  // A session without a user id cannot say who asks.
  localStorage.setItem("authToken", testToken({}))
  // Forgets the calls made above, so that the last check counts only those without a user id. The
  // rejecting answer stays in place.
  post.mockClear()
  expect(await changeTrackingService.rollbackSubChange("p", "c", "s")).toMatchObject({ success: false })
  await expect(changeTrackingService.undoChangeSet(sharedCopy("p"), "c")).rejects.toThrow("no user id")
  expect(post).not.toHaveBeenCalled()
})

test("publishing a draft sends choices only when merging", async () => {
  // With `merge` false the resolutions are dropped and the body is undefined. A flag that is false
  // is left out of the query, not sent as false.
  await draftTrackingService.applyDrafts("p", "a&b", true, false, { X: "merge" })
  await draftTrackingService.applyDrafts("p", "u", false, true, { X: "merge" })
  expect(post.mock.calls).toEqual([
    ["/api/ontology/p/drafts/apply", undefined, { params: { userId: "a&b", force: true } }],
    ["/api/ontology/p/drafts/apply", { X: "merge" }, { params: { userId: "u", merge: true } }],
  ])
})

test("a draft copy that cannot start says why", async () => {
  // The request itself succeeds here; it is `success: false` in the answer that
  // `initiateDraftCopy` turns into an error with the given reason.
  post.mockResolvedValue({ success: false, reason: "An import is running" })
  await expect(draftTrackingService.initiateDraftCopy("p", "u")).rejects.toThrow("An import is running")
})

test("the draft settings stay while another page covers the screen", async () => {
  get.mockResolvedValue({ requireDraftForMembers: true, isOwner: false, shared: true })
  let mode: "visible" | "hidden" = "visible"
  const wrapper = ({ children }: { readonly children: ReactNode }) =>
    createElement(Activity, { mode, children })
  const { result, rerender } = renderHook(() => useDraftSettings("a"), { wrapper })
  await act(() => result.current.loadDraftSettings("a", "u"))
  // The loop assigns the outer `mode`, which the wrapper reads at each render. Showing an
  // `Activity` again reruns the effects below it, so the hook's effect must notice that the
  // project is still "a" and keep the settings.
  for (mode of ["hidden", "visible"] as const) rerender()
  expect(result.current).toMatchObject({ requireDraftForMembers: true, isProjectShared: true })
})

test("what the owner has just decided about drafts is not taken back by an older answer", async () => {
  // Replaced by the promise's own `resolve`, so the test decides when the load gets its answer.
  let answer = (_: object) => {}
  get.mockReturnValue(new Promise(resolve => (answer = resolve)))
  const { result } = renderHook(() => useDraftSettings("a"))
  const late = result.current.loadDraftSettings("a", "u")
  // The load took number 1 and this raises the counter to 2, so the answer below finds itself
  // outdated and is ignored.
  act(() => result.current.setRequireDraftForMembers(true))
  answer({ requireDraftForMembers: false })
  await act(() => late)
  expect(result.current.requireDraftForMembers).toBe(true)
})

test("the draft settings of one project never reach the next", async () => {
  const noSettings = { requireDraftForMembers: false, isProjectOwner: false, isProjectShared: false }
  const { result, rerender } = renderHook(({ projectId }) => useDraftSettings(projectId), {
    initialProps: { projectId: "a" },
  })
  // The answer is the empty object, whose absent fields `getDraftSettings` turns into false.
  expect(await act(() => result.current.loadDraftSettings("a", "u"))).toEqual({
    requireDraftForMembers: false,
    isOwner: false,
    shared: false,
  })
  get.mockResolvedValue({ requireDraftForMembers: true, isOwner: true, shared: true })
  // Started for "a" and not awaited, so the project changes to "b" before the answer is handled.
  // The load then gives undefined and leaves the settings of "b" alone.
  const late = result.current.loadDraftSettings("a", "u")
  rerender({ projectId: "b" })
  expect(await act(() => late)).toBeUndefined()
  expect(result.current).toMatchObject(noSettings)
  await act(() => result.current.loadDraftSettings("b", "u"))
  expect(result.current).toMatchObject({ requireDraftForMembers: true, isProjectOwner: true })
})

// The mode may stand at the top of the answer or under `data`. A value that is neither private nor
// public counts as none stored.
test.each([
  [{ syncMode: "private" }, "private"],
  [{ data: { syncMode: "public" } }, "public"],
  [{ syncMode: "draft" }, null],
])("the stored edit mode %o is %s", async (answer, mode) => {
  get.mockResolvedValue(answer)
  expect(await preferencesService.getSyncMode("p")).toBe(mode)
})
