/*
 * Drives the screen's store with page events and prepared answers, without drawing anything, and
 * checks what is requested and what the state becomes. openScreen builds a started screen and
 * empties the request log; a test then fires events, moves the fake clock past the pauses and
 * counts requests. The class tree and the switch for a lost server are shared and not reset
 * between tests, so a test that depends on Food's subclasses sets them itself.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { firePageEvent } from "../../../protocol/pageEvents.ts"
import type { RemoteEditMessage } from "../../../protocol/records.ts"
import { announceAppliedMutation } from "../../core/committedChanges.ts"
import { notificationService } from "../../core/notificationService.ts"
import { appliedChange } from "../../core/testChange.ts"
import { owlThing } from "../../ontology/classItem.ts"
import { noteEditUnderWay } from "../../ui/unfinishedWork.ts"
import { createEditorScreenStore } from "./createEditorScreenStore.ts"
import { applyOntologyMetadata } from "./files/metadata.ts"
import { startScreen } from "./startScreen.ts"
import { showOntology } from "./testOntology.ts"
import { answerRequests } from "./testRequests.ts"

const notices: string[] = []
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, "error").mockImplementation(() => {})
  notices.length = 0
  // The texts that notifyUser passes on end up here in their order.
  vi.spyOn(notificationService, "notify").mockImplementation(({ message }) => void notices.push(message))
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Maps a parent to its subclasses. An id that is itself a key counts as having children, so Food
 * and Drink can be expanded, Cake and Tea cannot.
 */
const classes: Record<string, string[]> = { [owlThing]: ["Food", "Drink"], Food: ["Cake"], Drink: ["Tea"] }
let isServerGone = false
const records = (parent: unknown) => {
  // Fails the class lists alone; the other answers do not go through here.
  if (isServerGone) throw new Error("No connection")
  return (classes[String(parent)] ?? []).map(id => ({ id, label: id, hasChildren: id in classes }))
}

/** A screen with Food expanded and Cake selected. */
async function openScreen() {
  // The class count is the number of entries in all lists: Food, Drink, Cake and Tea give 4 at
  // first.
  const requests = answerRequests({
    "GET /api/ontology/classes/top-level": () => ({ classes: records(owlThing) }),
    "GET /api/ontology/classes/children": ({ params }) => ({ classes: records(params.parentIri) }),
    "GET /api/ontology/classes/details": () => ({ label: "Gâteau" }),
    "GET /api/ontology/individuals": () => ({ individuals: [] }),
    "GET /api/ontology/datatypes": () => [],
    "GET /api/ontology/metadata": () => ({ classCount: Object.values(classes).flat().length }),
    "GET /api/ontology/search": () => ({ groups: { CLASS: [{ id: "Cake", label: "Cake" }] } }),
  })
  const store = createEditorScreenStore({
    user: { userId: "me", username: "Me", email: "", token: "", roles: [], isAdmin: false },
  })
  showOntology(store, "p")
  await store.getState().refreshClassHierarchy()
  // The screen starts here, and the function this returns waits for the end of the test. Without
  // it the old screen would still react to events that the next test fires.
  onTestFinished(startScreen(store))
  await store.getState().toggleNode("Food")
  store.setState({ selectedItem: { id: "Cake", label: "Cake" }, metadata: {} })
  await vi.advanceTimersByTimeAsync(3000)
  // Emptied in place, because answers go on being logged in this same array. From here on the log
  // holds what the test itself causes.
  requests.length = 0
  // A remote edit pauses for less than 300 ms before it is followed, so one second covers the
  // pause and the reading after it.
  const edit = async (message: Partial<RemoteEditMessage>) => {
    firePageEvent("remoteEditReceived", {
      type: "CLASS_MODIFIED",
      userId: "ann",
      username: "Ann",
      ...message,
    })
    await vi.advanceTimersByTimeAsync(1000)
  }
  // Matches a part of the name, so an empty path counts all requests.
  const asked = (path: string) => requests.filter(({ name }) => name.includes(path)).length
  const food = () => store.getState().classHierarchy[0]?.children?.[0]?.children?.map(({ label }) => label)
  return { store, edit, asked, food }
}

test("what somebody else has changed is read again and nothing else, and is no own edit", async () => {
  const { store, edit, asked, food } = await openScreen()
  const below = (parent: string) => appliedChange({ lists: ["classes"], parents: [parent] })
  classes.Food = ["Cake", "Pie"]
  store.setState({ reasonerBundle: { success: true } })
  const added = below("Food")
  await edit({ change: { ...added, counts: { ...added.counts, classCount: 5 } } })
  expect([food(), store.getState().metadata?.classCount]).toEqual([["Cake", "Pie"], 5])
  // Those that were made before it come late, among them a large one.
  const former = appliedChange({ version: added.version - 1 })
  // A change that does not name what it touched. Its lower version must be enough to keep it from
  // lowering the count or causing a read.
  const { iris: _, ...large } = appliedChange({ version: added.version - 1 })
  for (const late of [former, large])
    await edit({ change: { ...late, counts: { ...late.counts, classCount: 4 } } })
  // An answer to a metadata request can be late as well: its 4 belongs to the former version, so
  // the 5 stays.
  store.setState(applyOntologyMetadata({ classCount: 4, sourceVersion: former.version }))
  expect(store.getState().metadata?.classCount).toBe(5)
  // The one request is that for Food's children. The count of 5 came with the change, without
  // asking for metadata.
  expect([asked(""), asked("children")]).toEqual([1, 1])
  expect(store.getState()).toMatchObject({
    hasUnsavedChanges: false,
    codeViewStale: true,
    isReasonerOutdated: true,
  })
  // What nobody sees is read when it is expanded.
  await edit({ change: below("Drink") })
  // The same change a second time is known already and asks for nothing.
  await edit({ change: added })
  expect(asked("")).toBe(1)
  // Cake is the selected item, so its disappearance must also clear the selection.
  classes.Food = ["Pie"]
  await edit({ change: below("Food") })
  expect([food(), store.getState().selectedItem]).toEqual([["Pie"], null])
  // A restored backup has fewer.
  await edit({ change: appliedChange({ lists: ["header"], version: former.version }) })
  // This version was refused above. Once a change to the header has brought the lower version
  // itself, the same answer is current and 3 replaces 5.
  store.setState(applyOntologyMetadata({ classCount: 3, sourceVersion: former.version }))
  expect(store.getState().metadata?.classCount).toBe(3)
})

test("edits of the same person in another window are followed, those of this one are known", async () => {
  const { asked } = await openScreen()
  const own = appliedChange({ lists: ["datatypes"] })
  // Two messages arrive under the same user: the first belongs to the edit announced below, the
  // second to another window.
  for (const change of [own, appliedChange({ lists: ["datatypes"] })])
    firePageEvent("ownEditReceived", { type: "CLASS_ADDED", userId: "me", change })
  announceAppliedMutation("p", [], own.changeSetId, false, own)
  // Still short of the 500 ms that handleOwnEdit waits, so this one read comes from the
  // announcement.
  await vi.advanceTimersByTimeAsync(450)
  expect(asked("datatypes")).toBe(1)
  // Both messages are past their pause now. The announced change is recognised, and the other adds
  // one read: 1 + 1 = 2.
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked("datatypes")).toBe(2)
})

test("an own edit is read with its answer, however late that is: others may have gone on since", async () => {
  const { asked } = await openScreen()
  const own = appliedChange({ lists: ["datatypes"] })
  let answer = () => {}
  noteEditUnderWay(new Promise<void>(resolve => (answer = resolve)))
  firePageEvent("ownEditReceived", { type: "CLASS_ADDED", userId: "me", change: own })
  // Ten times the usual pause passes without a read, because the pause begins after the edits
  // under way are answered.
  await vi.advanceTimersByTimeAsync(5000)
  expect(asked("datatypes")).toBe(0)
  // This releases the handler into its pause of 500 ms. The announcement falls within it, so the
  // message then finds its change known and the list is read once, not twice.
  answer()
  announceAppliedMutation("p", [], own.changeSetId, false, own)
  await vi.advanceTimersByTimeAsync(2000)
  expect(asked("datatypes")).toBe(1)
})

test.each([
  ["public", undefined, true],
  ["public", true, false],
  ["private", undefined, false],
  ["private", true, true],
] as const)("in %s mode an edit with draft %s is followed: %s", async (syncMode, draft, isFollowed) => {
  const { store, edit, asked } = await openScreen()
  // With one edit in the draft, the draft and the shared ontology differ. For a private copy and a
  // shared edit, showsCopy gives false, and the edit is merely noted as unread.
  store.setState({ copy: { projectId: "p", isDraft: syncMode === "private" }, draftCount: 1 })
  await edit({ draft, change: appliedChange({ lists: ["datatypes"] }) })
  expect(asked("datatypes")).toBe(isFollowed ? 1 : 0)
  // A draft without edits of its own says what everybody sees, also what it did not follow until then.
  store.setState({ draftCount: 0 })
  await vi.advanceTimersByTimeAsync(1000)
  // What stays unread is a draft's edit on a public screen, since the count of the draft matters
  // just while the copy is a draft.
  const isRead = isFollowed || syncMode === "private"
  expect(asked("datatypes")).toBe(isRead ? 1 : 0)
  // A shared edit now concerns all four cases, so each count rises by one.
  await edit({ change: appliedChange({ lists: ["datatypes"] }) })
  expect(asked("datatypes")).toBe(isRead ? 2 : 1)
})

test("subclasses that were asked for in vain are read when the server or the network is back", async () => {
  // Earlier tests may have left other subclasses here.
  classes.Food = ["Cake"]
  const { edit, food } = await openScreen()
  const comeBack = [
    () => firePageEvent("collaborationReconnected", { timestamp: 0 }),
    () => void window.dispatchEvent(new Event("online")),
  ]
  for (const [number, happen] of comeBack.entries()) {
    // The dish differs in each round, so the list of the former round cannot pass for a successful
    // read.
    classes.Food = ["Cake", `Dish ${number}`]
    isServerGone = true
    await edit({ change: appliedChange({ lists: ["classes"], parents: ["Food"] }) })
    expect(food()).not.toEqual(classes.Food)
    isServerGone = false
    // Either way leads to readWhatFailed, which asks again for the subclasses in sight.
    happen()
    await vi.advanceTimersByTimeAsync(1000)
    expect(food()).toEqual(classes.Food)
  }
})

test("an ontology that could not be opened opens when the server is back", async () => {
  const { store, asked } = await openScreen()
  // While this is set, readWhatFailed tries to open the file again and leaves out its other
  // retries.
  store.setState({ loadFailure: { message: "Network error.", projectId: "p" } })
  firePageEvent("collaborationReconnected", { timestamp: 0 })
  await vi.advanceTimersByTimeAsync(1000)
  expect([asked("top-level"), store.getState().loadFailure]).toEqual([1, null])
})

test("many edits at once read each list once", async () => {
  const { edit, asked } = await openScreen()
  // Each page waits a moment of its own, else all would ask the server together.
  vi.spyOn(Math, "random").mockReturnValue(0.5)
  const lists = ["datatypes", "individuals", "datatypes", "individuals"] as const
  // All four messages are fired before the clock moves, and each pauses 0.5 × 300 = 150 ms. They
  // fall due together, so two reads serve four edits.
  await Promise.all(lists.map(list => edit({ change: appliedChange({ lists: [list] }) })))
  expect([asked("datatypes"), asked("individuals")]).toEqual([1, 1])
  // A message that does not say what differs.
  await edit({})
  // Without a change to narrow it down, the lists and the metadata are read anew; datatypes goes
  // from 1 to 2.
  expect([asked("top-level"), asked("datatypes"), asked("metadata")]).toEqual([1, 2, 1])
})

test("a rollback by somebody else is told and followed, own steps only followed", async () => {
  const { store, asked } = await openScreen()
  firePageEvent("ontologyRollback", { projectId: "other", username: "Ann" })
  expect(notices).toEqual([])
  // An isRedo of false still marks a step of the undo queue, because the handler compares it with
  // undefined. Such a step gives no notice.
  firePageEvent("ontologyRollback", { projectId: "p", direction: "UNDO", isRedo: false, username: "Me" })
  // No direction is given, so the text says "rolled back", while the change is published as an
  // UNDO.
  const rollback = { projectId: "p", username: "Ann", originalAuthor: "Ben", oldValue: "a", newValue: "b" }
  firePageEvent("ontologyRollback", rollback)
  expect(notices).toEqual(['Ann rolled back change by Ben (from "a" back to "b"). Refreshing data...'])
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked("top-level")).toBe(1)
  // Reading the hierarchy anew must not lose the selection.
  expect(store.getState().selectedItem?.id).toBe("Cake")
})

test("a screen that another page has covered keeps its results, and asks what was changed meanwhile", async () => {
  answerRequests({})
  const versions = { shared: 7, draft: 0 }
  const setCurrentProject = vi.fn(() => versions)
  const [noteVersion, addNotification, removeNotification] = [vi.fn(), vi.fn(), vi.fn()]
  const collaboration = { setCurrentProject, noteVersion, addNotification, removeNotification }
  const store = createEditorScreenStore({ collaboration })
  showOntology(store, "p")
  const cover = startScreen(store)
  store.setState({
    reasonerBundle: { success: true },
    hierarchyViewModes: { ...store.getState().hierarchyViewModes, Classes: "inferred" },
  })
  // Ends the screen's effects but leaves the store, which is then started a second time with its
  // results.
  cover()
  onTestFinished(startScreen(store))
  // The first start has no versions to pass on. Leaving reports null, and the versions handed back
  // by the mock go along with the second start.
  expect(setCurrentProject.mock.calls).toEqual([["p", undefined], [null], ["p", versions]])
  expect(store.getState()).toMatchObject({
    reasonerBundle: { success: true },
    hierarchyViewModes: { Classes: "inferred" },
  })
})

test("a new role shows at once in the open project, and in no other", async () => {
  // Read when a request is answered, so a later assignment changes the role that the next request
  // reports.
  let userProjectRole = "VIEWER"
  const roles = answerRequests({
    "GET /api/projects/lab/files": () => ({ files: [], userProjectRole }),
  })
  // The surrounding project and the open ontology have different ids here; messages about rights
  // are matched with the former.
  const store = createEditorScreenStore({ parentProjectId: "lab" })
  showOntology(store, "p")
  onTestFinished(startScreen(store))
  await vi.advanceTimersByTimeAsync(1000)
  roles.length = 0
  // Hides the list of texts above: these mocks receive whole notices and the ids of withdrawn
  // ones.
  const [notices, withdrawn] = [vi.fn(), vi.fn()]
  const { collaboration } = store.getState()
  // The notice needs somebody who could edit until now, and its sentence about the draft needs a
  // draft with edits.
  store.setState({
    collaboration: { ...collaboration!, addNotification: notices, removeNotification: withdrawn },
    userProjectRole: "EDITOR",
    copy: { projectId: "p", isDraft: true },
    draftCount: 2,
  })
  for (const projectId of ["other", "lab"])
    firePageEvent("workspaceEvent", { type: "PROJECT_RIGHTS_CHANGED", projectId })
  await vi.advanceTimersByTimeAsync(1000)
  expect(store.getState().userProjectRole).toBe("VIEWER")
  const message = "You can only view this project now. Your draft is kept."
  expect(notices).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ message }))
  // The notice stays as long as the user may only view.
  expect(withdrawn).not.toHaveBeenCalled()
  // As for somebody who was removed and is back.
  userProjectRole = "EDITOR"
  // Any type but PROJECT_DELETED makes the handler fetch the role again, so this one restores the
  // rights too.
  firePageEvent("workspaceEvent", { type: "PROJECT_CREATED", projectId: "lab" })
  await vi.advanceTimersByTimeAsync(1000)
  // One request for each of the two messages about lab; the one about the other project caused
  // none.
  expect(roles.filter(({ name }) => name === "GET /api/projects/lab/files")).toHaveLength(2)
  // The id must be that of the notice given before, else the warning would stay although editing
  // is possible again.
  expect(withdrawn).toHaveBeenCalledWith(notices.mock.calls[0]?.[0].id)
})
