/*
 * Checks the entity search from the typed text to the stored result, with a started screen,
 * scripted answers and a fake clock. Since the search waits before it asks, each test moves the
 * clock and then looks at the requests sent or at the search state.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { sharedCopy } from "../../../core/ontologyCopy.ts"
import { createEditorScreenStore } from "../createEditorScreenStore.ts"
import { startScreen } from "../startScreen.ts"
import { showOntology } from "../testOntology.ts"
import { answerRequests } from "../testRequests.ts"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const beer = { groups: { CLASS: [{ id: "x#Beer", label: "Beer" }] } }

function openSearch(answer: () => unknown) {
  const requests = answerRequests({
    "GET /api/ontology/search/": answer,
    "GET /api/ontology/classes/top-level": () => ({ classes: [] }),
  })
  const store = createEditorScreenStore()
  store.setState({ currentProjectId: "p", copy: sharedCopy("p") })
  // The screen has to be started before the search opens; the function it returns ends it after
  // each test.
  const end = startScreen(store)
  store.getState().openEntitySearch("beer")
  const searches = () => requests.filter(({ name }) => name.includes("/search/"))
  return { store, end, searches, state: () => store.getState().entitySearch }
}

test("a server that never gets ready is asked six times", async () => {
  const { end, searches, state } = openSearch(() => ({ warming: true }))
  await vi.advanceTimersByTimeAsync(400)
  expect(state().status).toBe("warming")
  await vi.advanceTimersByTimeAsync(60_000)
  expect(searches()).toHaveLength(6)
  expect(state()).toEqual({
    status: "error",
    error: "The ontology is still loading. Try again in a moment.",
    result: null,
  })
  end()
})

test("typing asks once it rests, and another ontology has hits of its own", async () => {
  const { store, end, searches, state } = openSearch(() => beer)
  // After 200 ms nothing has been asked yet. The new text starts the wait anew, so "beer" is never
  // sent, and "beers" goes out without its spaces.
  await vi.advanceTimersByTimeAsync(200)
  store.setState(({ entitySearchSettings }) => ({
    entitySearchSettings: { ...entitySearchSettings, query: " beers " },
  }))
  await vi.advanceTimersByTimeAsync(300)
  expect(searches().map(({ params }) => params.q)).toEqual(["beers"])
  expect(state().result).toMatchObject(beer)
  showOntology(store, "q")
  // The old hits vanish at once, before the new ontology has been asked.
  expect(state().result).toBeNull()
  await vi.advanceTimersByTimeAsync(300)
  expect(searches().at(-1)?.name).toBe("GET /api/ontology/search/q")
  end()
})
