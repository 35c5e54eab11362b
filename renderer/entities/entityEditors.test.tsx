/*
 * Tests the entity editors with scripted answers in place of a server, so that refusals, failures
 * and late results can be produced at will. `openEditor` sets up the answers, a store with one
 * selected entity and the pane, and returns the store and the recorded requests. Many answers read
 * a variable of their test each time they are asked; changing that variable and then causing
 * another reading is how a test plays a server whose state has moved on. Messages to the user are
 * collected in `notices`, which is emptied before each test.
 */
import { act, fireEvent, screen, waitFor, within } from "@testing-library/react"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { MutationBatch } from "../../protocol/mutations.ts"
import { firePageEvent } from "../../protocol/pageEvents.ts"
import { notificationService } from "../core/notificationService.ts"
import { sharedCopy } from "../core/ontologyCopy.ts"
import { ScreenDialogs } from "../editor/dialogs/ScreenDialogs.tsx"
import { createEditorScreenStore } from "../editor/model/createEditorScreenStore.ts"
import { answerRequests } from "../editor/model/testRequests.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import { drawEntityPane, iri } from "./testClassEditor.tsx"

const notices: string[] = []
beforeEach(() => {
  // The spy below pushes into this one array, so it is emptied in place rather than replaced.
  notices.length = 0
  vi.spyOn(console, "error").mockImplementation(() => {})
  vi.spyOn(notificationService, "notify").mockImplementation(({ message }) => void notices.push(message))
})
afterEach(() => vi.restoreAllMocks())

/**
 * The least that a property answer holds; tests spread it and override the one list they care
 * about.
 */
const detail = { type: "ObjectProperty", annotations: {}, characteristics: [], domains: [], ranges: [] }

/** The editor of one entity, whose server knows what the answers say. */
function openEditor(kind: EntityKind, answers: Parameters<typeof answerRequests>[0] = {}) {
  // `answers` is spread last, so a test replaces a default by giving the same key and adds others
  // beside it.
  const requests = answerRequests({
    "GET /api/ontology/properties/detail/": () => ({ ...detail, id: iri("knows"), label: "knows" }),
    "GET /api/ontology/classes/details/": () => ({ id: iri("knows"), label: "knows" }),
    "GET /api/ontology/properties/usage/": () => [],
    ...answers,
  })
  const user = { token: "t", userId: "me", username: "Me", email: "me@x.org", roles: [], isAdmin: false }
  const store = createEditorScreenStore({ user })
  // No project is opened here: the store is given directly what the pane reads, and it must be in
  // place before the pane is drawn.
  store.setState({
    currentProjectId: "p",
    copy: sharedCopy("p"),
    entitiesTab: kind,
    selectedItem: { id: iri("knows"), label: "knows" },
  })
  drawEntityPane(store)
  // `sent` filters when it is called, so it includes whatever has been recorded up to then.
  // Anything that is not a GET counts as a change.
  return { store, requests, sent: () => requests.filter(({ name }) => !name.startsWith("GET")) }
}

const box = (name: string) => screen.getByRole<HTMLInputElement>("checkbox", { name })

test("of two quick ticks the refused one goes with its reason, the other stays", async () => {
  // Plays the characteristics stored on the server: a reading returns what the accepted POSTs have
  // put in, so a refused tick is missing from the next one.
  const held = new Set<string>()
  openEditor("ObjectProperties", {
    "GET /api/ontology/properties/detail/": () => ({ ...detail, characteristics: [...held] }),
    "POST ": ({ body }) => {
      const { ops } = body as MutationBatch
      const target = JSON.stringify(ops)
      // The whole batch is searched as text, so the test does not depend on which operation
      // carries the characteristic.
      if (target.includes("#TransitiveProperty")) throw new Error("Somebody else edits it.")
      held.add("Symmetric")
      return { success: true }
    },
  })
  fireEvent.click(await screen.findByRole("checkbox", { name: "Transitive" }))
  fireEvent.click(box("Symmetric"))
  // Checked without waiting: both boxes must show their ticks before either answer has arrived.
  expect([box("Transitive").checked, box("Symmetric").checked]).toEqual([true, true])
  await waitFor(() => expect(box("Transitive").checked).toBe(false))
  expect(notices).toEqual([expect.stringContaining("Somebody else edits it.")])
  await waitFor(() => expect(held).toEqual(new Set(["Symmetric"])))
  // Taking back the refused tick must not reset the other one to a state read before it was
  // accepted.
  expect(box("Symmetric").checked).toBe(true)
})

test("a data property can be functional only; the reasoner is asked in the inferred view alone", async () => {
  const { store, requests } = openEditor("DataProperties", {
    "GET /api/ontology/p/reasoner/inferred-property-details": () => ({
      data: { inferredSubPropertyOfAxioms: [iri("related")], inferredEquivalentPropertiesAxioms: [] },
    }),
  })
  await screen.findByRole("checkbox", { name: "Functional" })
  expect(screen.getAllByRole("checkbox")).toHaveLength(1)
  const asked = () => requests.filter(({ name }) => name.includes("/reasoner/"))
  // This empty list gives the later check its meaning: the request found there was caused by the
  // change of view.
  expect(asked()).toEqual([])
  act(() =>
    store.setState({
      hierarchyViewModes: { ...store.getState().hierarchyViewModes, DataProperties: "inferred" },
    }),
  )
  await screen.findByText("related")
  // `toMatchObject` compares the length of an array too, so exactly one request is expected. The
  // test picks no reasoner; `HERMIT` is what the store starts with.
  expect(asked().map(({ params }) => params)).toMatchObject([
    { propertyIri: iri("knows"), reasonerType: "HERMIT" },
  ])
})

test("what a reasoner has found about an individual stands among its types, in the asserted view too", async () => {
  const { store, requests } = openEditor("Individuals", {
    "GET /api/ontology/individual-details/": () => ({ id: iri("knows"), types: [iri("Person")] }),
    "GET /api/ontology/p/reasoner/inferred-individual-types": () => ({
      inferredTypes: [{ iri: iri("Parent"), label: "parent" }],
    }),
  })
  await screen.findByText("Person")
  expect(requests.filter(({ name }) => name.includes("/reasoner/"))).toEqual([])
  // Only the presence of a reasoner result changes here. The view mode is left alone, which is
  // what the title means by the asserted view.
  act(() => store.setState({ reasonerBundle: { success: true } }))
  await screen.findByText("parent")
  // Without a result the inferred type has to go again, while the asserted one remains.
  act(() => store.setState({ reasonerBundle: null }))
  await screen.findByText("Person")
  expect(screen.queryByText("parent")).toBeNull()
})

test("what a reasoner finds later appears in the open description", async () => {
  const found: string[] = []
  const { store } = openEditor("Individuals", {
    "GET /api/ontology/individual-details/": () => ({ id: iri("knows"), types: [iri("Person")] }),
    "GET /api/ontology/p/reasoner/inferred-individual-types": () => ({
      inferredTypes: found.map(label => ({ iri: iri(label), label })),
    }),
  })
  act(() => store.setState({ reasonerBundle: { success: true } }))
  await screen.findByText("Person")
  // The result must be there before the event is fired, since the event starts the reading that is
  // to find it. The first reading got an empty list.
  found.push("Parent")
  act(() => void firePageEvent("ontology:reasoned", { projectId: "p" }))
  await screen.findByText("Parent")
})

test("of two individuals picked for an edited row the first takes its place, the other is added", async () => {
  const { store, sent } = openEditor("Individuals", {
    "GET /api/ontology/individual-details/": () => ({ id: iri("knows"), sameIndividualAs: [iri("Ann")] }),
    "POST ": () => ({ success: true }),
  })
  store.setState({ individuals: ["Ann", "Bob", "Eve"].map(label => ({ id: iri(label), label })) })
  drawEntityPane(store, <ScreenDialogs />)
  fireEvent.click(await screen.findByRole("button", { name: "Edit Ann" }))
  // Ann is the value of the edited row, so clicking her takes her out of the choice; Bob and Eve
  // are then picked in that order.
  for (const name of ["Ann", "Bob", "Eve"]) fireEvent.click(await screen.findByRole("treeitem", { name }))
  fireEvent.click(screen.getByRole("button", { name: "Save" }))
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull())
  // One outer entry means one request: the removal and both additions travel in a single batch,
  // with the removal first.
  expect(sent().map(({ body }) => (body as MutationBatch).ops)).toEqual([
    [
      { type: "deleteSameIndividual", iri: iri("knows"), target: iri("Ann") },
      { type: "addSameIndividual", iri: iri("knows"), target: iri("Bob") },
      { type: "addSameIndividual", iri: iri("knows"), target: iri("Eve") },
    ],
  ])
})

test("who may only look changes no characteristic and no definition", async () => {
  const definition = { id: "d", expression: "xsd:int", names: {}, definitionType: "builtin" }
  const { store, sent } = openEditor("Datatypes", {
    "GET /api/ontology/datatypes/definitions/": () => ({ success: true, data: [definition] }),
  })
  act(() => store.setState({ userProjectRole: "VIEWER" }))
  // The role is changed after the pane was drawn, so the buttons are still there to be clicked;
  // what counts is that a click leads to nothing but the notice.
  fireEvent.click(await screen.findByRole("button", { name: "Delete definition" }))
  fireEvent.click(screen.getByRole("button", { name: /^Datatype Definitions/ }))
  act(() => store.setState({ entitiesTab: "ObjectProperties" }))
  fireEvent.click(await screen.findByRole("checkbox", { name: "Functional" }))
  expect(box("Functional").checked).toBe(false)
  const { dialogs, accessNotice } = store.getState()
  // Three things at once: nothing was sent, no picker was opened, and the user was told why.
  expect([sent(), dialogs.picker, accessNotice]).toEqual([[], undefined, "viewer"])
})

// The first entry of each row completes the title, the second is what sets off the new reading.
// The server is mended before it runs, so a reading that is not repeated leaves the error standing
// and the test fails.
test.each([
  ["the user asks for it", () => fireEvent.click(screen.getByRole("button", { name: "Retry" }))],
  ["the server is back", () => firePageEvent("collaborationReconnected", { timestamp: 0 })],
  ["the network is back", () => window.dispatchEvent(new Event("online"))],
])("what could not be read does not look like nothing, and is read again when %s", async (_, readAgain) => {
  let isBroken = true
  openEditor("Datatypes", {
    "GET /api/ontology/datatypes/definitions/": () => {
      if (isBroken) throw new Error("The disk is full.")
      return { success: true, data: [] }
    },
  })
  await screen.findByText(/The disk is full/)
  // An empty list and a failed reading must be told apart: the text for "none" may appear only
  // after a successful answer.
  expect(screen.queryByText(/^No datatype definitions/)).toBeNull()
  isBroken = false
  // `void` drops what the three triggers return, so `act` gets nothing that it could take for a
  // promise.
  act(() => void readAgain())
  await screen.findByText(/^No datatype definitions/)
})

test("usages of a property stand under their headings, those of an individual in a list", async () => {
  const entry = (type: string, subjectLabel: string, value?: string) => ({
    type,
    subject: iri(subjectLabel),
    subjectLabel,
    value,
  })
  let isBroken = true
  const { store } = openEditor("ObjectProperties", {
    "GET /api/ontology/properties/usage/": () => {
      if (isBroken) throw new Error("The disk is full.")
      // "rumour" is a type without a heading of its own. In the property editor such an entry is
      // not shown, so searching for it below finds nothing.
      return [entry("domain", "Person"), entry("rumour", "Ann"), entry("assertion_data", "Bob", "Marley")]
    },
    "GET /api/ontology/individual-details/": () => ({ id: iri("knows"), label: "knows" }),
    "GET /api/ontology/individuals/usage/": () => [
      entry("same", "Ann"),
      entry("rumour", "Anna"),
      entry("same", "Bob"),
    ],
  })
  fireEvent.click(screen.getByRole("tab", { name: "Usage" }))
  await screen.findByText(/The disk is full/)
  expect(screen.queryByText("No usage found.")).toBeNull()
  isBroken = false
  fireEvent.click(screen.getByRole("button", { name: "Retry" }))
  await screen.findByText("Domain (1)")
  // "marley" occurs only in the value of Bob's assertion, so the search has to look beyond the
  // subject, and in any case of letters.
  fireEvent.change(screen.getByRole("searchbox"), { target: { value: "marley" } })
  expect(screen.getAllByRole("heading", { level: 3 }).map(({ textContent }) => textContent)).toContain(
    "Data assertions (1)",
  )
  expect(screen.queryByText("Domain (1)")).toBeNull()
  fireEvent.change(screen.getByRole("searchbox"), { target: { value: "rumour" } })
  screen.getByText("No usage found.")

  act(() => store.setState({ entitiesTab: "Individuals" }))
  fireEvent.click(screen.getByRole("tab", { name: "Usage" }))
  const found = await screen.findByText(/^Found/)
  fireEvent.change(screen.getByRole("searchbox"), { target: { value: "ann" } })
  // "ann" matches Ann and Anna but not Bob, so one "same as" entry is left. Unticking the box
  // hides it and the count falls from 1 to 0.
  fireEvent.click(screen.getByRole("checkbox", { name: "same as (1)" }))
  // The total stays at 3, because it counts what was read and not what the filters let through.
  within(found).getByText("3")
  screen.getByRole("checkbox", { name: "same as (0)" })
  // Anna's entry of the unknown type still matches, so the list is not empty: here, unlike for
  // properties, such entries are kept.
  expect(screen.queryByText("No usages found")).toBeNull()
})

test("after a deletion with the keyboard the next row has the focus", async () => {
  let domains = [iri("Person"), iri("Robot"), iri("Dog")]
  openEditor("ObjectProperties", {
    "GET /api/ontology/properties/detail/": () => ({ ...detail, domains }),
    "POST ": () => {
      domains = domains.filter(domain => domain !== iri("Robot"))
      return { success: true }
    },
  })
  // The text sits inside the row, while the focus belongs to the ancestor that carries the
  // attribute. The row is looked up afresh at each call, as it may have been redrawn.
  const rowOf = (name: string) => screen.getByText(name).closest<HTMLElement>("[data-focus-stop]")
  await screen.findByText("Robot")
  rowOf("Robot")?.focus()
  fireEvent.keyDown(document.activeElement ?? document.body, { key: "Delete" })
  await waitFor(() => expect(screen.queryByText("Robot")).toBeNull())
  // Of Person, Robot and Dog the middle one goes, so Dog, the row after it, is expected rather
  // than Person. This is a separate wait because the focus may move after the row has gone.
  await waitFor(() => expect(document.activeElement).toBe(rowOf("Dog")))
})
