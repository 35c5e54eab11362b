import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { firePageEvent } from "../../../protocol/pageEvents.ts"
import type { RemoteEditMessage } from "../../../protocol/records.ts"
import { notificationService } from "../../core/notificationService.ts"
import { OWL_THING } from "../../ontology/classItem.ts"
import { answerRequests } from "./answerRequests.ts"
import { createEditorScreenStore } from "./createEditorScreenStore.ts"
import { startScreen } from "./startScreen.ts"

const notices: string[] = []
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, "error").mockImplementation(() => {})
  notices.length = 0
  vi.spyOn(notificationService, "notify").mockImplementation(({ message }) => void notices.push(message))
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const classes: Record<string, string[]> = { [OWL_THING]: ["Food", "Drink"], Food: ["Cake"], Drink: ["Tea"] }
const records = (parent: unknown) =>
  (classes[String(parent)] ?? []).map(id => ({ id, label: id, hasChildren: id in classes }))

/** A screen with Food expanded and Cake selected. */
async function openScreen() {
  const requests = answerRequests({
    "GET /api/ontology/classes/top-level": () => ({ classes: records(OWL_THING) }),
    "GET /api/ontology/classes/children": ({ params }) => ({ classes: records(params.parentIri) }),
    "GET /api/ontology/classes/details": () => ({ label: "Gâteau" }),
    "GET /api/ontology/individuals": () => ({ individuals: [] }),
    "GET /api/ontology/metadata": () => ({ classCount: Object.values(classes).flat().length }),
    "GET /api/ontology/search": () => ({ groups: { CLASS: [{ id: "Cake", label: "Cake" }] } }),
  })
  const store = createEditorScreenStore({
    user: { userId: "me", username: "Me", email: "", token: "", roles: [], isAdmin: false },
  })
  store.getState().setCurrentProjectId("p")
  await store.getState().refreshClassHierarchy()
  onTestFinished(startScreen(store))
  await store.getState().toggleNode("Food")
  store.setState({ selectedItem: { id: "Cake", label: "Cake" }, metadata: {} })
  await vi.advanceTimersByTimeAsync(3000)
  requests.length = 0
  const edit = async (message: Partial<RemoteEditMessage>) => {
    firePageEvent("remoteEditReceived", {
      type: "CLASS_MODIFIED",
      userId: "ann",
      username: "Ann",
      ...message,
    })
    await vi.advanceTimersByTimeAsync(1000)
  }
  const asked = (path: string) => requests.filter(({ name }) => name.includes(path)).length
  const food = () => store.getState().classHierarchy[0]?.children?.[0]?.children?.map(({ label }) => label)
  return { store, edit, asked, food }
}

test("a class that somebody else adds shows though its parent is loaded already, and is no own edit", async () => {
  const { store, edit, food } = await openScreen()
  classes.Food = ["Cake", "Pie"]
  await edit({ type: "CLASS_ADDED", parent: "Food", nodeId: "Pie" })
  expect(food()).toEqual(["Cake", "Pie"])
  expect(store.getState().metadata?.classCount).toBe(5)
  await edit({ nodeId: "Cake" })
  expect(food()).toEqual(["Gâteau", "Pie"])
  expect(store.getState().selectedItem).toEqual({ id: "Cake", label: "Gâteau" })
  expect(store.getState().hasUnsavedChanges).toBe(false)
  classes.Food = ["Pie"]
  await edit({ type: "CLASS_DELETED", metadata: { iri: "Cake" } })
  expect([food(), store.getState().selectedItem]).toEqual([["Pie"], null])
})

test("the source that is shown follows what others edit in the tree", async () => {
  const { store, edit } = await openScreen()
  store.setState({ codeViewStale: false })
  await edit({ userId: "me" })
  expect(store.getState().codeViewStale).toBe(false)
  await edit({ type: "CLASS_ADDED", parent: "Food", nodeId: "Pie" })
  expect(store.getState().codeViewStale).toBe(true)
})

test("own edits come back unheeded, but for those of the header", async () => {
  const { edit, asked } = await openScreen()
  await edit({ userId: "me", nodeId: "Cake" })
  expect(asked("")).toBe(0)
  await edit({ userId: "me", type: "IMPORT_ADDED" })
  expect(asked("metadata")).toBe(1)
})

test("many edits at once read each list once", async () => {
  const { edit, asked } = await openScreen()
  const types = ["SUBCLASS_ADDED", "INDIVIDUAL_ADDED", "SUBCLASS_REMOVED", "INDIVIDUAL_DELETED"]
  await Promise.all(types.map(type => edit({ type })))
  expect([asked("top-level"), asked("individuals")]).toEqual([1, 1])
})

test("a rollback by somebody else is told and followed, own steps only followed", async () => {
  const { store, asked } = await openScreen()
  firePageEvent("ontologyRollback", { projectId: "other", username: "Ann" })
  expect(notices).toEqual([])
  firePageEvent("ontologyRollback", { projectId: "p", direction: "UNDO", isRedo: false, username: "Me" })
  const rollback = { projectId: "p", username: "Ann", originalAuthor: "Ben", oldValue: "a", newValue: "b" }
  firePageEvent("ontologyRollback", rollback)
  expect(notices).toEqual(['Ann rolled back change by Ben (from "a" back to "b"). Refreshing data...'])
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked("top-level")).toBe(1)
  expect(store.getState().selectedItem?.id).toBe("Cake")
})
