/*
 * Drives the entity lists of a real editor store with scripted server answers and a fake clock, so
 * waits of many seconds cost no time. Some tests start a read, move the clock and look at what
 * reached the store, with a change of project or a failure on the way. Others put trees and lists
 * straight into the store and call `updateItemInState` on them, which needs no server. Timers and
 * spies are put back after each test, so none of them leaks into the next.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { ClassItem } from "../../../ontology/classItem.ts"
import { createEditorScreenStore } from "../createEditorScreenStore.ts"
import { showOntology } from "../testOntology.ts"
import { answerRequests } from "../testRequests.ts"
import { listFailure } from "./shownKind.ts"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function openScreen() {
  const store = createEditorScreenStore()
  showOntology(store, "pizza")
  return store
}

test("a list that arrives after a change of project is dropped, and its failure too", async () => {
  // The third argument of `setTimeout` is handed to `resolve` or `reject`, so one request delivers
  // a list after 5 seconds and the other fails at the same time.
  answerRequests({
    "GET /api/ontology/individuals": () =>
      new Promise(resolve => setTimeout(resolve, 5000, { data: [{ id: "i", label: "i" }] })),
    "GET /api/ontology/datatypes": () =>
      new Promise((_, reject) => setTimeout(reject, 5000, new Error("broken"))),
  })
  const store = openScreen()
  const loads = [store.getState().refreshIndividuals(), store.getState().refreshDatatypes()]
  // After 1 second both answers are still on their way. The project changes now, and the next 10
  // seconds let both arrive for an ontology that is no longer shown.
  await vi.advanceTimersByTimeAsync(1000)
  showOntology(store, "wine")
  await vi.advanceTimersByTimeAsync(10_000)
  // `refreshDatatypes` catches nothing itself, so this line would throw if the late failure came
  // through.
  await Promise.all(loads)
  expect(store.getState().individuals).toEqual([])
})

test("a list stays while the server warms up", async () => {
  answerRequests({ "GET /api/ontology/individuals": () => ({ warming: true }) })
  vi.spyOn(console, "warn").mockImplementation(() => {})
  const store = openScreen()
  const individuals = [{ id: "i", label: "i" }]
  store.setState({ individuals })
  const refreshed = store.getState().refreshIndividuals()
  await vi.advanceTimersByTimeAsync(60_000)
  await refreshed
  // `toBe` compares identity: the array must be the very same one, not an equal list that was
  // written again.
  expect(store.getState().individuals).toBe(individuals)
})

test("a list that could not be read is not taken for an empty one", async () => {
  let isBroken = true
  answerRequests({
    "GET /api/ontology/individuals": () => {
      if (isBroken) throw new Error("The disk is full")
      return { data: [{ id: "i", label: "i" }] }
    },
  })
  vi.spyOn(console, "error").mockImplementation(() => {})
  const store = openScreen()
  store.setState({ entitiesTab: "Individuals" })
  await store.getState().readShownList()
  // The failure is kept as text in the store, which is how an unreadable list differs from one
  // that has no entries.
  expect(listFailure(store.getState())).toBe("The disk is full")
  isBroken = false
  await store.getState().readShownList()
  expect(listFailure(store.getState())).toBeUndefined()
  expect(store.getState()).toMatchObject({ individuals: [{ id: "i" }], isLoadingIndividuals: false })
})

test("a changed entity goes where it belongs, whatever the user looks at by then", () => {
  const store = openScreen()
  store.setState({
    classHierarchy: [{ id: "x", label: "class", children: [{ id: "new", label: "new" }], hasChildren: true }],
    individuals: [{ id: "x", label: "individual" }],
    entitiesTab: "Individuals",
    selectedItem: { id: "x", label: "individual" },
  })
  // The class was selected before its subclass was created.
  const selected: ClassItem = { id: "x", label: "class", children: [], hasChildren: false }
  // The id "x" stands in the class tree and among the individuals, and the tab shows individuals.
  // Only the fourth argument leads the change to the class; the selection, an individual, must
  // keep its label.
  store.getState().updateItemInState({ ...selected, label: "renamed" }, false, "x", "Classes")
  expect(store.getState()).toMatchObject({
    classHierarchy: [{ label: "renamed", hasChildren: true, children: [{ id: "new" }] }],
    individuals: [{ label: "individual" }],
    selectedItem: { label: "individual" },
    hasUnsavedChanges: false,
  })

  // Without a kind the shown tab decides, so this one changes the individual and, since it is
  // selected, the selection.
  store.getState().updateItemInState({ id: "y", label: "moved" }, true, "x")
  expect(store.getState()).toMatchObject({ individuals: [{ id: "y" }], selectedItem: { id: "y" } })

  store.setState({ expandedNodes: ["x", "z"] })
  store.getState().updateItemInState({ id: "y" }, true, "x", "Classes")
  expect(store.getState().expandedNodes).toEqual(["y", "z"])
})

test("an entity that a search has brought under its new name already stands there once", () => {
  const store = openScreen()
  const children = ["old", "new"].map(id => ({ id, label: "Pie", children: [] }))
  store.setState({ classHierarchy: [{ id: "top", label: "top", hasChildren: true, children }] })
  store.getState().updateItemInState({ id: "new" }, false, "old", "Classes")
  expect(store.getState().classHierarchy[0]?.children).toEqual([children[1]])
})
