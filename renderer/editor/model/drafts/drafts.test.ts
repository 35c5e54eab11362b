/*
 * Follows a draft through its life against a simulated server: waiting for the private copy,
 * choosing and finding it again, counting, publishing, conflicts and discarding. Most tests hold
 * an answer back, change the state meanwhile and then let the answer arrive, to show that late
 * answers do no harm. Time stands still unless a test moves it on. Effects run just where a test
 * starts them, and then for the one group it is about.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { firePageEvent } from "../../../../protocol/pageEvents.ts"
import { announceAppliedMutation } from "../../../core/committedChanges.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { sharedCopy, unknownCopy } from "../../../core/ontologyCopy.ts"
import { lateAnswer } from "../../../core/testAnswer.ts"
import { discardDraftMessage } from "../../dialogs/DiscardDraft.tsx"
import { createEditorScreenStore } from "../createEditorScreenStore.ts"
import { startEffects } from "../effects.ts"
import { answerRequests } from "../testRequests.ts"
import type { EditorScreenModel } from "../types.ts"
import { copyInUseGroup } from "./copyInUse.ts"
import { draftModeGroup } from "./draftMode.ts"
import { pullStatusGroup } from "./pullStatus.ts"
import { unsavedChangesGroup } from "./unsavedChanges.ts"

// With fake timers the polling and the delayed questions take place at the moment a test chooses.
// The console is silenced because several tests provoke failures.
beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ["log", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  // The choice between draft and public is kept there and is read before the server is asked, so
  // it would decide the next test.
  localStorage.clear()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * The id differs from olga, whose edits below stand for those of others.
 */
const user = { userId: "u", username: "Ann", email: "ann@x.org", token: "", roles: [], isAdmin: false }

const shared = sharedCopy("p")
const draft = { projectId: "p", isDraft: true }

/** An ontology in a browser, whose private copy reports these states one after the other. */
function openOntology(...states: readonly string[]) {
  // Each question takes the next state. Once the list is used up the last state is repeated, so
  // READY stays READY however often it is asked for.
  const left = [...states]
  const requests = answerRequests({
    "GET /api/ontology": () => ({ classes: [{ id: "x" }] }),
    "GET /api/ontology/p/draft/copy/status": () => ({ status: left.shift() ?? states.at(-1) }),
    "POST /api/ontology/p/draft/copy": () => ({ success: true }),
  })
  const store = createEditorScreenStore({ user })
  store.getState().setCurrentProjectId("p")
  // Must follow the change of ontology, which has just set the copy back to unknown.
  store.setState({ copy: shared })
  return { store, requests }
}

// A copy that is ready at once never shows a phase. NOT_FOUND is put up with for a while, and
// COPYING in between renews the patience: two, then COPYING, then one more still succeeds, while
// four in a row fail although READY would come next.
test.each([
  ["READY", "idle", draft],
  ["COPYING READY", "ready", draft],
  ["NOT_FOUND NOT_FOUND COPYING NOT_FOUND READY", "ready", draft],
  ["NOT_FOUND NOT_FOUND NOT_FOUND NOT_FOUND READY", "failed", shared],
  ["COPYING FAILED", "failed", shared],
])("a copy that reports %s", async (states, phase, copy) => {
  const { store } = openOntology(...states.split(" "))
  void store.getState().switchToDraftMode()
  // The states are asked for 2000 ms apart, the first at once. Five states need four steps, which
  // makes 8010 ms with a little to spare.
  await vi.advanceTimersByTimeAsync(2000 * (states.split(" ").length - 1) + 10)
  expect(store.getState()).toMatchObject({ draftCopyPhase: phase, copy })
})

test("whoever waits for a private copy and opens another ontology meanwhile is not taken into a draft there", async () => {
  const { store } = openOntology("COPYING", "COPYING", "READY")
  void store.getState().switchToDraftMode()
  await vi.advanceTimersByTimeAsync(2000)
  // At this point READY has not been reported yet. It would come within the ten seconds that
  // follow, if anybody were still waiting for it.
  store.getState().setCurrentProjectId("q")
  await vi.advanceTimersByTimeAsync(10_000)
  // The new ontology starts with an unknown copy, and nothing here has looked for its own.
  expect(store.getState().copy).toBe(unknownCopy)
})

test.each<[string, (model: EditorScreenModel) => unknown]>([
  ["created", model => model.handleAddClassInline("subclass", "http://x#Food", "Soup")],
  ["renamed", model => model.handleRenameItem("http://x#Food", "Meals")],
  ["deleted", model => model.handleDeleteClasses(["http://x#Food"])],
])("what is being %s in a draft does not show in what everybody sees", async (_, edit) => {
  const { store } = openOntology("READY")
  // Holds the answer of the server back until the test has changed the copy.
  const answer = lateAnswer()
  answerRequests({ "POST /api/ontology/mutations/p": () => answer.promise })
  const classHierarchy = [{ id: "http://x#Food", label: "Food" }]
  store.setState({ copy: draft, classHierarchy })
  const edited = edit(store.getState())
  await vi.advanceTimersByTimeAsync(0)
  // The edit was sent for the draft and is still under way. From here on the tree is that of the
  // public copy, so neither the success nor an optimistic change may show in it.
  store.setState({ copy: shared })
  answer.resolve()
  await edited
  expect(store.getState().classHierarchy).toEqual(classHierarchy)
})

test("an edit that is refused because it needs a draft offers one", () => {
  const { store } = openOntology("READY")
  // startEffects returns the function that ends them. Handed over here, it runs even when the test
  // fails, and no listener is left for the next test.
  onTestFinished(startEffects(store, draftModeGroup.effects ?? []))
  firePageEvent("kelvarin:public-edit-disabled")
  expect(store.getState().accessNotice).toBe("draftRequired")
})

// Goes through both sources of the choice: first the server, as this computer knows nothing, then
// the local storage.
test("a draft that was begun on another computer goes on here, until the user decides otherwise", async () => {
  const { store } = openOntology("READY")
  // Is replaced by the resolver when the question arrives, so that the test decides when the
  // server speaks.
  let tell = (_: object) => {}
  answerRequests({
    "GET /api/preferences/p": () => new Promise(resolve => (tell = resolve)),
    "PUT /api/preferences/p": () => ({}),
    "GET /api/ontology/p": () => ({}),
  })
  const { findCopy, startRequest, onToggleSyncMode } = store.getState()
  // Imitates a new opening. With a known copy of the same ontology `findCopy` would return at
  // once.
  const openAnew = () => {
    store.setState({ copy: unknownCopy })
    return findCopy(startRequest())
  }
  const found = openAnew()
  await vi.advanceTimersByTimeAsync(1500)
  // Until the server has told it, nothing can be edited.
  expect(store.getState().copy).toBe(unknownCopy)
  tell({ syncMode: "private" })
  await found
  expect(store.getState().copy).toEqual(draft)
  await onToggleSyncMode()
  // Switching has stored public on this computer, so the server is not asked again. If it were,
  // this would wait forever, since nothing answers a second question.
  await openAnew()
  expect(store.getState().copy).toEqual(shared)
})

test("where a user has worked is not guessed when the server does not answer", async () => {
  const { store } = openOntology("READY")
  store.setState({ copy: unknownCopy })
  answerRequests({ "GET /api/preferences/p": () => Promise.reject(new Error("Busy")) })
  // The failure is passed on. Falling back to public is meant for a server that answers without a
  // preference; here it could put the edits of a draft user before everybody.
  await expect(store.getState().findCopy(store.getState().startRequest())).rejects.toThrow()
  expect(store.getState().copy).toBe(unknownCopy)
})

test("whoever may only read now sees what everybody sees, and is back in the draft with a new role", async () => {
  const { store } = openOntology("READY")
  await store.getState().switchToDraftMode()
  onTestFinished(startEffects(store, copyInUseGroup.effects ?? []))
  // The effect turns the screen to the public copy and notes that a draft was lost, which is what
  // brings the user back with the next role.
  store.setState({ userProjectRole: "VIEWER" })
  await vi.advanceTimersByTimeAsync(0)
  expect(store.getState().copy).toEqual(shared)
  store.setState({ userProjectRole: "EDITOR" })
  await vi.advanceTimersByTimeAsync(0)
  expect(store.getState().copy).toEqual(draft)
  // The changes of role went through `showCopy`, which stores nothing. The choice made by
  // switching is still private, so a new opening finds the draft.
  store.setState({ copy: unknownCopy })
  await store.getState().findCopy(store.getState().startRequest())
  expect(store.getState().copy).toEqual(draft)
})

test("many public edits cause one question, and one more when a draft may have been published", async () => {
  const { store } = openOntology("READY")
  const requests = answerRequests({
    "GET /api/ontology/p/draft/pull-status": () => ({ pending: true }),
    "GET /api/ontology/p/drafts/stats": () => ({ unappliedDrafts: 0 }),
    "GET /api/ontology/p/draft-prs": () => ({ openCount: 0 }),
  })
  store.setState({ copy: draft, draftCount: 2, openPrCount: 1 })
  onTestFinished(startEffects(store, pullStatusGroup.effects ?? []))
  await vi.advanceTimersByTimeAsync(10)
  // Set back by hand, so that the true expected at the end must come from a second answer.
  store.setState({ isPullPending: false })
  const edit = (type: string) => firePageEvent("remoteEditReceived", { type, userId: "olga" })
  // The three edits arrive together, before the waiting time is over, and have to share one
  // question.
  for (const type of ["CLASS_ADDED", "CHANGE_SET_APPLIED", "CLASS_ADDED"]) edit(type)
  await vi.advanceTimersByTimeAsync(2100)
  // The first pull-status belongs to the start of the effect, the second to all three edits. The
  // numbers of drafts and of pull requests are asked for once.
  expect(requests.map(({ name }) => name.split("/").at(-1))).toEqual([
    "pull-status",
    "pull-status",
    "stats",
    "draft-prs",
  ])
  expect(store.getState()).toMatchObject({ isPullPending: true, draftCount: 0, openPrCount: 0 })
})

test("an edit that comes while the draft is published stays unsaved", async () => {
  let publish = () => {}
  answerRequests({
    "GET /api/ontology": () => ({ classes: [{ id: "x" }] }),
    "GET /api/ontology/p/drafts/stats": () => ({ unappliedDrafts: 1 }),
    "POST /api/ontology/save/p": () =>
      new Promise(resolve => {
        // Reports two published changes, while the statistics above still count one. That one is
        // the edit made in the meantime.
        publish = () => resolve({ success: true, appliedDrafts: 2 })
      }),
  })
  const success = vi.spyOn(notificationService, "success").mockImplementation(() => {})
  const store = createEditorScreenStore({ user })
  store.getState().setCurrentProjectId("p")
  store.setState({ copy: draft })
  store.setState({ hasUnsavedChanges: true, draftCount: 2 })
  const saved = store.getState().handleSave()
  // Works just because `handleSave` sends its request before it first waits. Otherwise publish
  // would still be the empty function and the save would never end.
  publish()
  await vi.advanceTimersByTimeAsync(10)
  await saved
  expect(success).toHaveBeenCalledWith("Saved to Database", "2 changes saved.")
  // The count of the server wins over the success of the save: two were published, one is left, so
  // the draft is not called saved.
  expect(store.getState()).toMatchObject({ hasUnsavedChanges: true, draftCount: 1, isSaving: false })
})

test("a count that was asked for before an edit does not call that saved", async () => {
  let count = () => {}
  answerRequests({
    "GET /api/ontology/p/drafts/stats": () =>
      new Promise(resolve => {
        count = () => resolve({ unappliedDrafts: 0 })
      }),
  })
  const store = createEditorScreenStore({ user })
  store.getState().setCurrentProjectId("p")
  store.setState({ copy: draft })
  const edit = () => store.getState().markAsUnsaved()
  edit()
  // Asked between the two edits. The answer of zero knows nothing of the second one and must not
  // be taken over.
  const counted = store.getState().updateDraftCount()
  edit()
  count()
  await counted
  expect(store.getState()).toMatchObject({ hasUnsavedChanges: true, draftCount: 1 })
})

test("answers from before a pull or a new request change neither the conflicts nor the number of requests", async () => {
  const answers: (() => void)[] = []
  // Keeps the resolvers in a list. Each splice(0) below empties it, so a round answers the
  // questions of that round and no older ones.
  const late = (answer: object) => new Promise(resolve => answers.push(() => resolve(answer)))
  answerRequests({
    "GET /api/ontology": () => ({}),
    "GET /api/ontology/p/drafts/stats": () => ({ unappliedDrafts: 1 }),
    "GET /api/ontology/p/drafts/publish-preview": () => late({ conflicts: [{}] }),
    "GET /api/ontology/p/draft-prs": () => late({ openCount: 0 }),
  })
  const store = createEditorScreenStore({ user })
  store.getState().setCurrentProjectId("p")
  store.setState({ copy: draft })
  onTestFinished(startEffects(store, unsavedChangesGroup.effects ?? []))
  store.getState().markAsUnsaved()
  // Long enough for the question about conflicts to be sent after the edit.
  await vi.advanceTimersByTimeAsync(3000)
  const raised = store.getState().refreshOpenPrCount()
  // Newer than the question just asked, so its answer of zero has to be dropped and the number
  // stays 1.
  store.getState().showOpenPrCount(1)
  for (const answer of answers.splice(0)) answer()
  await raised
  await vi.advanceTimersByTimeAsync(10)
  expect(store.getState()).toMatchObject({ conflictStatus: "conflict", openPrCount: 1 })

  store.getState().markAsUnsaved()
  await vi.advanceTimersByTimeAsync(3000)
  // The pull takes place while the second check is under way. That check compared the draft before
  // the pull, so its conflict no longer says anything, and the status stays idle.
  announceAppliedMutation("p", [{ type: "draftPull" }], undefined, true)
  for (const answer of answers.splice(0)) answer()
  await vi.advanceTimersByTimeAsync(10)
  expect(store.getState()).toMatchObject({ conflictStatus: "idle", draftCount: 1 })

  // Whoever edits in public may have changed the same.
  store.setState({ conflictStatus: "clean" })
  firePageEvent("remoteEditReceived", { type: "CLASS_MODIFIED", userId: "olga" })
  expect(store.getState().conflictStatus).toBe("idle")
})

test("a save that is asked for during another one takes place after it, also when that fails", async () => {
  const saves: (() => void)[] = []
  answerRequests({
    "GET /api/ontology/p/drafts/stats": () => ({ unappliedDrafts: saves.length === 3 ? 0 : 1 }),
    "POST /api/ontology/save/p": () =>
      new Promise((resolve, reject) => {
        // The first save fails and the later ones succeed, which shows that a failure does not
        // hold up those waiting.
        saves.push(saves.length === 0 ? () => reject(new Error("Busy")) : () => resolve({ success: true }))
      }),
  })
  const store = createEditorScreenStore({ user })
  store.getState().setCurrentProjectId("p")
  store.setState({ copy: draft })
  store.setState({ hasUnsavedChanges: true, draftCount: 1 })
  // Four calls make three saves. The first fails, after the second the server still counts one
  // draft, after the third it counts none, and no fourth is sent.
  const all = Promise.all([1, 2, 3, 4].map(() => store.getState().handleSave()))
  for (const count of [1, 2, 3]) {
    await vi.advanceTimersByTimeAsync(10)
    // Checked before the newest save is answered: there is one more in each round, so no two are
    // under way together.
    expect(saves).toHaveLength(count)
    saves.at(-1)?.()
  }
  // Would reject if one of the calls did, so a failed save must be dealt with inside `handleSave`.
  await all
  expect(saves).toHaveLength(3)
  expect(store.getState()).toMatchObject({ hasUnsavedChanges: false, isSaving: false })
})

// The number in the first message is the length of the list, so a conflict without an entity
// counts as well. Where the server sends a text of its own, as in the last row, it takes the place
// of the general one.
test.each([
  [
    { conflictType: "IRI_OVERLAP", conflicts: [{ entityIRI: "a" }, {}] },
    "Merge conflicts",
    "2 entities were changed by someone else",
  ],
  [{ conflictType: "MAIN_CHANGED" }, "Shared ontology changed", "was updated while you were editing"],
  [{ error: "Somebody was quicker." }, "Shared ontology changed", "Somebody was quicker."],
])("changes of others are put to the user: %o", async (data, title, message) => {
  answerRequests({
    "POST /api/ontology/save/p": () => {
      // A status of 409 with the details in data is what marks a conflict, as opposed to a save
      // that merely failed.
      throw Object.assign(new Error("Conflict"), { status: 409, data })
    },
  })
  const store = createEditorScreenStore({ user })
  store.getState().setCurrentProjectId("p")
  store.setState({ copy: draft })
  await store.getState().handleSave()
  // The save itself does not reject. Its outcome is the request for the dialog, which carries the
  // finished title and message.
  expect(store.getState().dialogs.publishConflicts).toMatchObject({
    title,
    message: expect.stringContaining(message),
  })
})

// With a count of zero the message names no number, since it would say that nothing is lost; one
// and two check singular and plural.
test("discarding names what is lost", () => {
  expect(discardDraftMessage(0)).toContain("all your draft changes")
  expect(discardDraftMessage(1)).toContain("all 1 unsaved draft change and")
  expect(discardDraftMessage(2)).toContain("all 2 unsaved draft changes and")
})
