/*
 * Drives the tab through the rendered screen, once against a server of its own with a stored
 * ontology file and twice with canned answers. The first test follows one individual from class
 * choice through filter and selection to removal. The other two control what the requests return,
 * to pin down the order of answers, failures and the list after a removal.
 */
import { act, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, expect, test, vi } from "vitest"
import { drawEntityPane } from "../../entities/testClassEditor.tsx"
import { createEditorScreenStore } from "../model/createEditorScreenStore.ts"
import { showOntology } from "../model/testOntology.ts"
import { answerRequests } from "../model/testRequests.ts"
import { createProject, showScreen, startOwnServer, storeFile } from "../model/testScreen.ts"
import { IndividualsTab } from "./IndividualsTab.tsx"

afterEach(() => vi.restoreAllMocks())

const iri = (name: string) => `http://x.org/p#${name}`
/**
 * Bob is stated only as a Teacher, so he is an inferred Person, while Ann is a direct one. That
 * gives each scope exactly one individual.
 */
const people = `Prefix(:=<http://x.org/p#>)
Ontology(<http://x.org/p>
Declaration(ObjectProperty(:knows))
SubClassOf(:Teacher :Person)
ClassAssertion(:Person :Ann)
ClassAssertion(:Teacher :Bob)
)`

test("the individuals of the selected class, whatever the screen showed before", async () => {
  await startOwnServer()
  const parentProjectId = await createProject("People")
  const selectedFileId = await storeFile(parentProjectId, "people.ofn", people)
  const { store, ended } = showScreen({ parentProjectId, selectedFileId, selectedFileName: "people.ofn" })
  await ended()
  // Leaves a selected property behind from another tab; it must neither count as a class here nor
  // become the target of the annotation dialog below.
  store.setState({
    entitiesTab: "ObjectProperties",
    selectedItem: { id: iri("knows"), label: "knows" },
    activeEditorTab: "IndividualsByClass",
  })
  drawEntityPane(store, <IndividualsTab />)
  await screen.findByText("Select a class to view its instances.")
  await userEvent.click(await screen.findByRole("treeitem", { name: "Person" }))

  await screen.findByRole("tab", { name: "Inferred (1)" })
  const filter = screen.getByRole("searchbox", { name: "Filter individuals" })
  await userEvent.type(filter, "BO")
  // The direct scope is empty because "BO" matches only Bob, yet the heading still counts him
  // among all.
  screen.getByText("No instances found for Person.")
  screen.getByText("(1 instance)")
  await userEvent.clear(filter)

  await userEvent.click(screen.getByRole("option", { name: /Ann/ }))
  store.getState().openAddAnnotationDialog()
  expect(store.getState().dialogs.addAnnotation).toEqual({ id: iri("Ann"), kind: "Individuals" })
  // Opening the dialog is no edit. The flag turns true only after the removal below.
  expect(store.getState().hasUnsavedChanges).toBe(false)
  screen.getByRole("listbox", { name: "Individuals of Person" }).focus()
  await userEvent.keyboard("{Delete}")
  await waitFor(() => expect(screen.queryByRole("option", { name: /Ann/ })).toBeNull())
  screen.getByText("Select an individual to see details.")
  expect(store.getState().hasUnsavedChanges).toBe(true)
})

test("of two classes chosen quickly only the last one is listed, and a failure is no empty class", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {})
  // Holds the resolver of each pending request by class IRI, so the test decides when and in which
  // order the answers arrive.
  const answers = new Map<unknown, (instances: unknown) => void>()
  answerRequests({
    "GET /api/ontology/classes/instances": ({ params }) =>
      new Promise(resolve => answers.set(params.classIri, resolve)),
  })
  const store = createEditorScreenStore()
  showOntology(store, "p")
  const choose = (id: string) => act(() => store.setState({ instancesClass: { id, label: id } }))
  drawEntityPane(store, <IndividualsTab />)
  choose("Wine")
  choose("Beer")
  // Both requests must be pending before either is answered, or the late answer for Wine would
  // prove nothing.
  await waitFor(() => expect(answers.size).toBe(2))
  answers.get("Beer")?.([{ id: "ale", label: "Ale" }])
  await screen.findByRole("option", { name: "Ale" })
  answers.get("Wine")?.([{ id: "merlot", label: "Merlot" }])
  // Lets pending promises and updates settle; without it the check for Merlot could pass before
  // the late answer had any chance to show.
  await act(async () => {})
  expect(screen.queryByRole("option", { name: "Merlot" })).toBeNull()

  choose("Tea")
  await waitFor(() => expect(answers.size).toBe(3))
  // Resolving with a rejected promise makes the request itself fail.
  answers.get("Tea")?.(Promise.reject(new Error("Out of order")))
  await screen.findByRole("button", { name: "Retry" })
  expect(screen.queryByText("No instances found for Tea.")).toBeNull()
})

test("a removed individual goes at once: reading a long list anew takes seconds", async () => {
  // The canned list still contains Merlot after the removal, so the empty list can only come from
  // the change made locally.
  answerRequests({
    "GET /api/ontology/classes/instances": () => [{ id: "merlot", label: "Merlot" }],
    "POST /api/ontology/mutations": () => ({}),
  })
  const store = createEditorScreenStore()
  showOntology(store, "p")
  store.setState({ instancesClass: { id: "Wine", label: "Wine" } })
  drawEntityPane(store, <IndividualsTab />)
  await userEvent.click(await screen.findByRole("button", { name: "Remove Merlot from Wine" }))
  await screen.findByText("No instances found for Wine.")
})
