/*
 * Checks when a late answer may still reach the store. The table starts one request for a
 * selection, lets a single thing happen and then tries to write through the request. The last test
 * follows a request without a name through a change of project and back.
 */
import { expect, test } from "vitest"
import { createEditorScreenStore } from "./createEditorScreenStore.ts"

function openScreen() {
  const store = createEditorScreenStore()
  store.getState().setCurrentProjectId("pizza")
  return store
}

test.each([
  ["nothing changed", () => {}, true],
  [
    "a newer request of the same name",
    store => store.getState().startRequest({ name: "individuals" }),
    false,
  ],
  ["a request of another name", store => store.getState().startRequest({ name: "datatypes" }), true],
  ["another project", store => store.getState().setCurrentProjectId("wine"), false],
  ["another selection", store => store.setState({ selectedItem: { id: "b", label: "b" } }), false],
  ["the end of the screen", store => store.getState().cancelAllRequests(), false],
] satisfies [string, (store: ReturnType<typeof openScreen>) => unknown, boolean][])(
  "after %s an answer is written: %s",
  (_, happen, isWritten) => {
    // The selection has to be in place before the request starts, because startRequest remembers
    // the selected id at that moment and compares it at each write.
    const store = openScreen()
    store.setState({ selectedItem: { id: "a", label: "a" } })
    const request = store.getState().startRequest({ name: "individuals", forSelection: true })
    happen(store)
    expect(request.set({ activeFileName: "late" })).toBe(isWritten)
    // A refused write must leave the start value, null, untouched, besides returning false.
    expect(store.getState().activeFileName).toBe(isWritten ? "late" : null)
  },
)

test("a replaced request is cancelled, and coming back to a project revives none of its old ones", () => {
  const store = openScreen()
  const request = store.getState().startRequest()
  store.getState().setCurrentProjectId("wine")
  store.getState().setCurrentProjectId("pizza")
  // The current project is "pizza" again, as when the request began, so comparing ids alone would
  // let it write. The aborted signal is what keeps it out.
  expect(request.signal.aborted).toBe(true)
  expect(request.isCurrent()).toBe(false)
})
