/*
 * Tests the class editor through what is on the screen, which requests went out and what the store
 * holds. `openClassEditor` takes replacement answers by request name; a test holds some of them
 * back with `held` and moves the fake clock with `pass`, which fixes the order in which answers,
 * selections and changes meet. Most of the cases are about such meetings: late answers, slow or
 * busy servers, refused edits and locks.
 */
import { act, fireEvent, screen } from "@testing-library/react"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { ApiError } from "../../core/apiClient.ts"
import { announceAppliedMutation } from "../../core/committedChanges.ts"
import { notificationService } from "../../core/notificationService.ts"
import { detailsOf, iri, openClassEditor } from "../testClassEditor.tsx"

beforeEach(() => {
  // Time stands still unless a test calls `pass`, so waits of many seconds cost nothing and timers
  // fire at known moments.
  vi.useFakeTimers()
  for (const level of ["log", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  Object.assign(window, { desktopBridge: {} })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  delete window.desktopBridge
})

/**
 * The async variant also lets promises settle between timers, and `act` applies the resulting
 * React updates. Even `pass(10)` is therefore enough for an answer that is ready to reach the
 * screen.
 */
const pass = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds))
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole("button", { name }))

/** An answer that comes when the test says so. */
function held<Value>() {
  // The promise runs its callback at once, so `give` is already the real resolver when `held`
  // returns; the empty function only serves as a first value.
  let give: (value: Value) => void = () => {}
  const answer = new Promise<Value>(resolve => {
    give = resolve
  })
  return { answer, give }
}

test("the class selected last is shown, whatever comes late for those before it", async () => {
  const slow = held<object>()
  const { select, store, requests } = openClassEditor({
    "classes/details": subject => (subject === iri("Pizza") ? slow.answer : detailsOf(subject)),
  })
  select("Pizza")
  // Long enough for the reading of Pizza to be under way before Pasta is selected; its answer then
  // arrives a full second after the switch.
  await pass(150)
  select("Pasta")
  await pass(1000)
  slow.give(detailsOf(iri("Pizza")))
  await pass(1000)
  screen.getByText("Kind of Pasta")
  expect(screen.queryByText("Kind of Pizza")).toBeNull()
  expect(requests).not.toContain(`classes/annotations ${iri("Pizza")}`)
  // Looking at classes, even with answers out of order, must not count as an edit.
  expect(store.getState().hasUnsavedChanges).toBe(false)
})

test("a deletion whose result comes after another class was selected stays with its own", async () => {
  const slow = held<object>()
  // Counts readings of Pizza: the first finds 0 and is answered at once, while the one after the
  // deletion finds 1 and is held back.
  let reads = 0
  const { select } = openClassEditor({
    "classes/details": subject =>
      subject === iri("Pizza") && reads++ > 0 ? slow.answer : detailsOf(subject),
  })
  select("Pizza")
  await pass(1000)
  press("Delete")
  await pass(10)
  select("Pasta")
  await pass(1000)
  // The late answer has no superclass axioms. Were it applied to the class now shown, "Kind of
  // Pasta" would vanish.
  slow.give({ ...detailsOf(iri("Pizza")), subClassOfAxioms: [] })
  await pass(1000)
  screen.getByText("Kind of Pasta")
})

test("an annotation added while the class is being read is not taken away by the late answer", async () => {
  const early = held<object>()
  const withNotes = (notes: readonly string[]) => ({
    ...detailsOf(iri("Pizza")),
    annotations: { note: notes },
  })
  // Each reading takes the next reply: the first waits for `early`, the second already has both
  // notes.
  const replies = [early.answer, withNotes(["old", "new"])]
  const { select } = openClassEditor({
    "classes/details": () => replies.shift(),
    "classes/annotations": () => withNotes(["old", "new"]),
  })
  select("Pizza")
  fireEvent.click(screen.getByRole("tab", { name: /^Annotations/ }))
  await pass(10)
  // Announced while the first reading is still open, so that its answer describes the class as it
  // was before the change.
  announceAppliedMutation("p", [{ type: "addAnnotation", iri: iri("Pizza") }], undefined, false)
  await pass(100)
  screen.getByText("new")
  // This outdated answer knows only "old"; taking it over would remove "new" from the screen.
  early.give(withNotes(["old"]))
  await pass(10)
  screen.getByText("new")
})

test("a description that was on its way when the class changed is read again", async () => {
  const early = held<object>()
  // The second reply deliberately carries Pasta's text although Pizza is selected, so the screen
  // shows which of the two answers was used.
  const replies = [early.answer, detailsOf(iri("Pasta"))]
  const { select } = openClassEditor({ "classes/details": () => replies.shift() })
  select("Pizza")
  await pass(10)
  announceAppliedMutation("p", [{ type: "addSubClassOf", iri: iri("Pizza") }], undefined, false)
  await pass(300)
  early.give(detailsOf(iri("Pizza")))
  await pass(10)
  screen.getByText("Kind of Pasta")
})

test("a description that does not come in time can be asked for again", async () => {
  let isSlow = true
  const { select } = openClassEditor({
    "classes/details": subject => (isSlow ? new Promise(() => {}) : detailsOf(subject)),
  })
  select("Pizza")
  await pass(1000)
  // Makes 20 seconds in all, at which point the wait is explained but not given up. The next 26
  // seconds bring it to 46, past the limit.
  await pass(19_000)
  screen.getByText(/Loading axioms and restrictions \(\d+s\)/)
  screen.getByText(/Still running/)
  screen.getByText("Loading description for Pizza…")
  await pass(26_000)
  screen.getByText(/Description load timed out/)
  isSlow = false
  press("Retry")
  await pass(10)
  screen.getByText("Kind of Pizza")
})

test("who looks at annotations asks for nothing else, until the description is opened", async () => {
  const { select, requests } = openClassEditor()
  select("Pizza")
  fireEvent.click(screen.getByRole("tab", { name: /^Annotations/ }))
  await pass(1000)
  // Emptied in place, because the editor goes on adding to this same array.
  requests.length = 0
  select("Pasta")
  await pass(1000)
  // The exact comparison matters: a request for details or instances would make it fail, and so
  // would a different order.
  expect(requests).toEqual([`classes/annotations ${iri("Pasta")}`, `classes/usage ${iri("Pasta")}`])
  fireEvent.click(screen.getByRole("tab", { name: "Description" }))
  await pass(10)
  screen.getByText("Kind of Pasta")
  expect(requests).toContain(`classes/instances ${iri("Pasta")}`)
})

test("a busy server is named, and asked again by itself until it has read the ontology", async () => {
  // The three replies stand for a refusal, a server still warming up, and a result wrapped twice
  // in `data`. The test never presses Retry, so the second and third must be fetched by the editor
  // itself.
  const replies: (() => unknown)[] = [
    () => {
      throw new ApiError("", 503)
    },
    () => ({ warming: true }),
    () => ({ data: { data: detailsOf(iri("Pizza")) } }),
  ]
  const { select } = openClassEditor({ "classes/details": () => replies.shift()?.() })
  select("Pizza")
  await pass(100)
  screen.getByText(/Could not load class axioms: The server is busy/)
  await pass(6000)
  screen.getByText("Kind of Pizza")
})

test("without the reasoner the inferred view still shows what is stated", async () => {
  const warning = vi.spyOn(notificationService, "warning").mockImplementation(() => {})
  const { select, store } = openClassEditor({
    "inferred-class-details": () => {
      // Neither 404 nor 501, which `loadClassDetails` passes over in silence, so a warning is due.
      throw new ApiError("", 504)
    },
  })
  // Set before the selection, so that the first reading is already made in the inferred view.
  store.setState(({ hierarchyViewModes }) => ({
    hierarchyViewModes: { ...hierarchyViewModes, Classes: "inferred" },
  }))
  select("Pizza")
  await pass(100)
  screen.getByText("Kind of Pizza")
  expect(warning).toHaveBeenCalledWith(
    "Inferred axioms unavailable",
    expect.stringMatching(/^Reasoner timed/),
  )
})

test("usages that could not be loaded are not taken for none", async () => {
  let isRefused = true
  const { select } = openClassEditor({
    "classes/usage": () => {
      if (isRefused) throw new ApiError("Out of order", 500)
      const context = `Calzone SubClassOf 'بيتزا!'`
      return {
        data: { data: [{ type: "subclass", subject: iri("Calzone"), subjectLabel: "Calzone", context }] },
      }
    },
  })
  select("Pizza")
  fireEvent.click(screen.getByRole("tab", { name: "Usage" }))
  await pass(300)
  // After a failure there must be no count at all, since "Found 0" would claim that nobody uses
  // the class.
  expect(screen.queryByText(/Found/)).toBeNull()
  isRefused = false
  press("Retry")
  await pass(10)
  expect(screen.getByText(/Found/).textContent).toBe("Found 1 uses of Pizza")
  // A name that is read from the right keeps its signs on its own side.
  expect(screen.getByText("'بيتزا!'").tagName).toBe("BDI")
  fireEvent.click(screen.getByRole("checkbox", { name: "subclasses (1)" }))
  screen.getByText("No usages found")

  // A kind that was switched off stays off for the next class.
  select("Pasta")
  await pass(300)
  expect(screen.getByRole<HTMLInputElement>("checkbox", { name: "subclasses (0)" }).checked).toBe(false)
})

test("a new IRI alone sends no label, and the shown name follows it", async () => {
  // Makes the label equal to the last part of the IRI, the case in which the shown name has to
  // follow a rename.
  const { select, store, requests } = openClassEditor({
    "classes/details": subject => ({ ...detailsOf(subject), label: subject.split("#")[1] }),
  })
  select("Pizza")
  await pass(1000)
  await rename({ "Entity IRI": "Calzone" })
  expect(store.getState()).toMatchObject({
    selectedItem: { id: iri("Calzone"), label: "Calzone" },
    classHierarchy: [{ id: iri("Calzone") }, {}, {}],
    hasUnsavedChanges: true,
  })
  expect(requests).toContain("/rename")
  expect(requests).not.toContain("mutations updateClassLabel")
  expect(screen.queryByRole("dialog")).toBeNull()
})

test("a new IRI and a new label are one edit, and both stay in the dialog when it is refused", async () => {
  let isTaken = true
  const { select, store, requests } = openClassEditor({
    "/rename": () => {
      // Refused the first time only; the second press of the same dialog goes through once
      // `isTaken` is cleared.
      if (isTaken) throw new ApiError("This name is taken.", 409)
      return { success: true }
    },
  })
  select("Pizza")
  await pass(1000)
  await rename({ "Entity IRI": "Calzone", "Display Label (rdfs:label)": "Folded" })
  expect(screen.getByRole("dialog").textContent).toContain("This name is taken.")
  expect(screen.getByLabelText<HTMLInputElement>(/Display Label/).value).toBe("Folded")
  isTaken = false
  press("Rename Entity")
  await pass(100)
  expect(store.getState().selectedItem).toMatchObject({ id: iri("Calzone"), label: "Folded" })
  // The label must travel with the rename, not as a second mutation that could fail on its own.
  expect(requests).not.toContain("mutations updateClassLabel")
})

test("a class is locked while it is being renamed, and not renamed while others hold it", async () => {
  const { select, collaboration } = openClassEditor()
  const { operations, store } = collaboration
  const requestLock = vi.spyOn(operations, "requestLock")
  const releaseLock = vi.spyOn(operations, "releaseLock")
  const warning = vi.spyOn(notificationService, "warning").mockImplementation(() => {})
  select("Pizza")
  await pass(1000)
  const lock = { nodeId: iri("Pizza"), userId: "ana", username: "Ana" }
  act(() => store.setState({ locks: new Map([[iri("Pizza"), { ...lock, expiresAt: Date.now() + 1000 }]]) }))
  press("Edit IRI and Label")
  expect(warning).toHaveBeenCalledWith("Locked", expect.stringMatching(/^Ana is/))
  expect(screen.queryByRole("dialog")).toBeNull()

  // One millisecond past the 1000 for which Ana's lock was valid, so the class is free again.
  await pass(1001)
  press("Edit IRI and Label")
  await pass(40_000)
  press("Cancel")
  // Two presses and 40 seconds with an open dialog make three requests but a single release: the
  // refused attempt must not release a lock that it never got.
  expect(requestLock.mock.calls).toEqual([[iri("Pizza")], [iri("Pizza")], [iri("Pizza")]])
  expect(releaseLock.mock.calls).toEqual([[iri("Pizza")]])
})

/**
 * Needs a selected class. Fields that are not named keep what the dialog put into them, which is
 * how a test changes the IRI alone.
 */
async function rename(fields: Readonly<Record<string, string>>) {
  press("Edit IRI and Label")
  for (const [label, value] of Object.entries(fields)) {
    fireEvent.change(screen.getByLabelText(label), { target: { value } })
  }
  fireEvent.submit(screen.getByLabelText("Entity IRI"))
  await pass(10)
}
