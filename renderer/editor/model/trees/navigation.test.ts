/*
 * Checks how the editor store moves between entities: by a pasted IRI, a search hit, a change of
 * kind or a page event. Each test gets its own store from `openScreen`, filled with a small tree
 * and with fixed answers to the requests for children and for searches. Tests that depend on
 * effects, such as listening to page events or asking about a typed note, also call `startScreen`;
 * the others call the store's operations alone. Loading goes on after an operation returns, so its
 * results are polled for.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { firePageEvent } from "../../../../protocol/pageEvents.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { sharedCopy } from "../../../core/ontologyCopy.ts"
import { hasTypedNotes, keepNote } from "../../../entities/typedNotes.ts"
import { owlThing } from "../../../ontology/classItem.ts"
import { createEditorScreenStore } from "../createEditorScreenStore.ts"
import { startScreen } from "../startScreen.ts"
import { answerRequests } from "../testRequests.ts"

/**
 * Shared by all tests of the module, hence emptied before each one.
 */
const notices: string[] = []
beforeEach(() => {
  notices.length = 0
  vi.spyOn(console, "error").mockImplementation(() => {})
  vi.spyOn(notificationService, "notify").mockImplementation(({ message }) => void notices.push(message))
})
afterEach(() => vi.restoreAllMocks())

const x = (name: string) => `http://x.org/wine#${name}`
const entity = (name: string) => ({ id: x(name), label: name })

/** Drink and Food are loaded; below Drink stand Wine, then Riesling, which the tree does not know yet. */
function openScreen() {
  // Only the keys count as having children: a request for Drink yields Wine with `hasChildren`
  // true, one for Wine yields Riesling with false. The key is what follows "#" in the parent's
  // IRI.
  const below: Record<string, string[]> = { Drink: ["Wine"], Wine: ["Riesling"] }
  answerRequests({
    "GET /api/ontology/classes/children/p": ({ params }) => ({
      classes: (below[String(params.parentIri).split("#")[1]!] ?? []).map(name => ({
        id: x(name),
        label: name,
        hasChildren: name in below,
      })),
    }),
    "GET /api/ontology/search/p": ({ params }) => ({
      groups: params.q === x("Riesling") ? { CLASS: [{ id: x("Riesling"), label: "Riesling" }] } : {},
      classWays: [
        { ...entity("Riesling"), hasChildren: false, parents: [x("Wine")] },
        { ...entity("Wine"), hasChildren: true, parents: [x("Drink")] },
        { ...entity("Drink"), hasChildren: true, parents: [owlThing] },
      ],
    }),
  })
  const store = createEditorScreenStore()
  // Has children but no `children` list, so the tree knows that something stands below without
  // knowing what.
  const drink = { ...entity("Drink"), hasChildren: true }
  // "Food" ends the IRI of a class and of an individual in another namespace, so a lookup by the
  // last part alone could hit either.
  store.setState({
    currentProjectId: "p",
    copy: sharedCopy("p"),
    classHierarchy: [
      { id: owlThing, label: "owl:Thing", hasChildren: true, children: [drink, entity("Food")] },
    ],
    individuals: [{ id: "http://x.org/cellar#Food", label: "the food" }, entity("Käse")],
  })
  return store
}

// An exact IRI wins over a class with the same ending. Encoded and padded texts are matched after
// trimming and decoding. "ex/Food" is no full IRI, so its ending decides, and Classes are searched
// before Individuals. A full IRI that nothing loaded has opens as a class just as given: "a%20b"
// stays encoded.
test.each<[text: string, kind: string, id: string]>([
  ["http://x.org/cellar#Food", "Individuals", "http://x.org/cellar#Food"],
  [` ${encodeURIComponent(x("Food"))} `, "Classes", x("Food")],
  [encodeURI(x("Käse")), "Individuals", x("Käse")],
  ["ex/Food", "Classes", x("Food")],
  ["http://y.org/Food", "Classes", "http://y.org/Food"],
  ["http://y.org/a%20b", "Classes", "http://y.org/a%20b"],
])("%s opens among %s", (text, entitiesTab, id) => {
  const store = openScreen()
  // The selection is set before the first await inside, so it can be checked at once.
  store.getState().openByIri(text)
  expect(store.getState()).toMatchObject({ entitiesTab, selectedItem: { id }, activeEditorTab: "Entities" })
})

// Riesling has no path in the loaded tree, so `revealEntity` searches for it, merges the returned
// ways and then expands everything on the path except Riesling itself.
test("the way to a class that is found deep below is loaded and expanded", async () => {
  const store = openScreen()
  store.setState({ searchQuery: "cheese" })
  store.getState().openSearchResult({ type: "CLASS", id: x("Riesling"), label: "Riesling" })
  await expect.poll(() => store.getState().expandedNodes).toContain(x("Wine"))
  expect(store.getState()).toMatchObject({ searchQuery: "", selectedItem: { id: x("Riesling") } })
})

test("each kind is found as it was left, also by a link; what is gone by then is not selected", () => {
  const store = openScreen()
  const { showKind, openByIri } = store.getState()
  const selected = () => store.getState().selectedItem?.label ?? null
  // A new store shows Classes, so Food is remembered under that kind when the next line leaves it.
  store.setState({ selectedItem: entity("Food") })
  showKind("Datatypes")
  expect(selected()).toBeNull()
  // Käse is loaded as an individual, so this turns from Datatypes to Individuals without
  // `showKind`; leaving by the next call still remembers it.
  openByIri(x("Käse"))
  showKind("Classes")
  expect(selected()).toBe("Food")
  // Käse is still remembered for Individuals, but no list holds it any more, so turning there
  // selects nothing.
  store.setState({ individuals: [] })
  showKind("Individuals")
  expect(selected()).toBeNull()
  showKind("Classes")
  // The call before brought Food back; choosing the kind that is already shown clears the
  // selection.
  showKind("Classes")
  expect(selected()).toBeNull()
})

test("of two hits the one opened last stays", async () => {
  const store = openScreen()
  const { openSearchResult } = store.getState()
  openSearchResult({ type: "CLASS", id: x("Riesling"), label: "Riesling" })
  openSearchResult({ type: "INDIVIDUAL", id: x("Käse"), label: "Käse" })
  // Makes sure that the lookup for Riesling has really begun before its result is ruled out.
  await expect.poll(() => apiClient.get).toHaveBeenCalled()
  // An absence cannot be polled for, as it would hold at once; the pause gives the overtaken
  // answer time to arrive.
  await new Promise(resolve => setTimeout(resolve, 20))
  expect(store.getState()).toMatchObject({ entitiesTab: "Individuals", selectedItem: { id: x("Käse") } })
  expect(store.getState().expandedNodes).not.toContain(x("Wine"))
})

test("a graph adds beside a class, shows what it created and deletes after a question", () => {
  const store = openScreen()
  const end = startScreen(store)
  // The open project is "p", so an event that names another one must not open a dialog. The next
  // event names none and is accepted.
  firePageEvent("graph-view:add-class", { projectId: "other", targetNodeId: x("Food") })
  expect(store.getState().dialogs).toEqual({})
  firePageEvent("graph-view:add-class", { targetNodeId: x("Food"), action: "sibling" })
  // A sibling of Food is a child of Food's own parent, which is owl:Thing.
  expect(store.getState().dialogs.createClass).toEqual({
    type: "sibling",
    parentLabel: "owl:Thing",
    parentIri: owlThing,
  })
  firePageEvent("graph-view:class-created", { id: x("Tea"), label: "Tea", parentId: x("Food") })
  // Index 1 is Food, as Drink stands before it.
  expect(store.getState().classHierarchy[0]?.children?.[1]?.children).toMatchObject([{ label: "Tea" }])
  // Opens the dialog only; Tea is not deleted here.
  firePageEvent("graph-view:delete-class", { nodeId: x("Tea") })
  expect(store.getState().dialogs.deleteClass).toMatchObject({ iri: x("Tea") })
  firePageEvent("graph-view:delete-class", { nodeId: "gone" })
  // The whole list is compared, so the events before must have given no notice.
  expect(notices).toEqual(['Class "gone" not found in hierarchy.'])
  end()
})

test("what is selected can be seen in the other view, too", async () => {
  const store = openScreen()
  // Riesling is already loaded below Wine on the inferred side, so its path is found without a
  // request.
  const wine = { ...entity("Wine"), hasChildren: true, children: [entity("Riesling")] }
  store.setState({
    selectedItem: entity("Riesling"),
    inferredClassHierarchy: [{ id: owlThing, label: "owl:Thing", hasChildren: true, children: [wine] }],
  })
  onTestFinished(startScreen(store))
  // Counts one sighting, and the changed view mode makes an effect reveal the selection in the
  // other tree.
  store.getState().setHierarchyViewMode("inferred")
  await expect.poll(() => store.getState().expandedNodes).toContain(x("Wine"))
  expect(store.getState().sightings.Classes).toBe(1)
  // The same entity is opened again, yet the count rises from 1 to 2, which is what makes the tree
  // scroll once more.
  store.getState().openSearchResult({ ...entity("Riesling"), type: "CLASS" })
  expect(store.getState().sightings.Classes).toBe(2)
})

test("whoever turns to another class is asked about the note that they were typing, and can go back to it", async () => {
  const store = openScreen()
  onTestFinished(startScreen(store))
  const select = (name: string) => store.setState({ selectedItem: entity(name) })
  select("Drink")
  // Gives the effects a turn to see Drink as selected. The question comes from the cleanup of that
  // run, which remembers the entity being left.
  await Promise.resolve()
  keepNote(["p", x("Drink"), "axiom"], "Why drink")
  select("Food")
  await expect.poll(() => store.getState().dialogs.confirm?.message).toContain("Drink")
  // Cancelling goes back to Drink by its IRI; the test closes the dialog itself.
  store.getState().dialogs.confirm?.onCancel?.()
  store.getState().closeDialog("confirm")
  expect(store.getState().selectedItem?.id).toBe(x("Drink"))
  await Promise.resolve()
  select("Food")
  await expect.poll(() => store.getState().dialogs.confirm).toBeTruthy()
  // Confirming gives up the note, so none is left for the project.
  store.getState().dialogs.confirm?.onConfirm()
  expect(hasTypedNotes(["p"])).toBe(false)
})

// The first row changes only the individual, the second only the class; either one leaves Käse.
test.each([
  ["another individual", { selectedInstance: { id: "http://x.org/cellar#Food", label: "the food" } }],
  ["another class", { selectedItem: entity("Food") }],
])("turning from an individual of a class to %s asks the same", async (_, turn) => {
  const store = openScreen()
  onTestFinished(startScreen(store))
  store.setState({ activeEditorTab: "IndividualsByClass", selectedItem: entity("Drink") })
  // `instancesClass` follows the selected class a little later, so the individual is chosen only
  // once it has arrived.
  await expect.poll(() => store.getState().instancesClass?.id).toBe(x("Drink"))
  store.setState({ selectedInstance: entity("Käse") })
  await Promise.resolve()
  keepNote(["p", x("Käse"), "axiom"], "Why cheese")
  // Cancelling does not drop the note, and notes are held outside the store, so a new store alone
  // would not part the two rows.
  onTestFinished(() => keepNote(["p", x("Käse"), "axiom"], ""))
  store.setState(turn)
  await expect.poll(() => store.getState().dialogs.confirm?.message).toContain("Käse")
  store.getState().dialogs.confirm?.onCancel?.()
  await Promise.resolve()
  // Tab, class and individual must all be back, whichever of them was changed.
  expect(store.getState()).toMatchObject({
    activeEditorTab: "IndividualsByClass",
    instancesClass: entity("Drink"),
    selectedInstance: entity("Käse"),
  })
})
