/*
 * Runs the watchdog's effect on a real store, with fake timers and canned answers to the status
 * request. The helper puts the overlay up for a project file and starts the effects; the tests
 * then move the clock past the three-second polls and look at the marks left in the store.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { createEditorScreenStore } from "../createEditorScreenStore.ts"
import { startEffects } from "../effects.ts"
import { answerRequests } from "../testRequests.ts"
import { loadingWatchdogGroup } from "./loadingWatchdog.ts"

const status = "GET /api/ontology/status"

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal("desktopBridge", {})
  vi.spyOn(console, "warn").mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

function waitBeforeOverlay() {
  const store = createEditorScreenStore()
  store.getState().setCurrentProjectId("p--a")
  store.setState({ isLoadingOntology: true })
  onTestFinished(startEffects(store, loadingWatchdogGroup.effects ?? []))
  return store
}

test("a stuck opening ends after three minutes, however its marks change meanwhile", async () => {
  answerRequests({ [status]: () => ({ status: "PROCESSING" }) })
  const store = waitBeforeOverlay()
  // The changing marks must not restart the watch, or the limit would move along with them. The
  // loop ends at 175 s; six more seconds take in the poll at 180 s, where the limit is met.
  for (let second = 0; second < 175; second++) {
    store.setState({ isProcessingFile: second % 2 === 0, loadingStatusMessage: `${second}` })
    await vi.advanceTimersByTimeAsync(1000)
  }
  expect(store.getState().isLoadingOntology).toBe(true)
  await vi.advanceTimersByTimeAsync(6000)
  expect(store.getState()).toMatchObject({ isLoadingOntology: false, loadFailure: { projectId: "p--a" } })
})

test("a file is missing only when the server says so twice", async () => {
  // One answer for each poll, at 3, 6, 9 and 12 s. PROCESSING wipes out the first 404, so the
  // third answer counts as a first one again and the fourth reports.
  let answers = ["404", "PROCESSING", "404", "404"]
  answerRequests({
    [status]: () => {
      const [status, ...rest] = answers
      answers = rest
      if (status === "404") throw Object.assign(new Error("none"), { status: 404 })
      return { status }
    },
  })
  const store = waitBeforeOverlay()
  await vi.advanceTimersByTimeAsync(9000)
  expect(store.getState().loadFailure).toBeNull()
  await vi.advanceTimersByTimeAsync(3000)
  expect(store.getState().loadFailure?.message).toMatch(/could not be found/)
})

test("the overlay of an imported file stays until its class tree is there, unless that is stuck", async () => {
  answerRequests({ [status]: () => ({ status: "COMPLETED" }) })
  const store = waitBeforeOverlay()
  // The poll at 3 s merely notes that the file is ready; the one at 6 s ends the overlay.
  await vi.advanceTimersByTimeAsync(3500)
  expect(store.getState()).toMatchObject({ isLoadingOntology: true, readyToBrowse: false })
  await vi.advanceTimersByTimeAsync(3000)
  expect(store.getState()).toMatchObject({ isLoadingOntology: false, readyToBrowse: true })
})
