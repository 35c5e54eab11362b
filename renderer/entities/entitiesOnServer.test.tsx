/*
 * Runs the entity editors against a server of their own: each test stores a small ontology there,
 * draws the pane on a screen store and checks what appears after edits, undos and clicks.
 * `openPeople` does the set-up and returns `select` and `undo`, which work on the same store and
 * copy that the pane shows. `select` has to be awaited before a test looks for editor content,
 * because the lists fill only after the file is opened. Edits go through `mutationService`, the
 * store or the drawn controls, and the tests then wait for the screen to follow.
 */
import { act, fireEvent, screen, within } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { mutationService } from "../editing/mutationService.ts"
import { undoRunController } from "../editing/undo/UndoRunController.ts"
import { ScreenDialogs } from "../editor/dialogs/ScreenDialogs.tsx"
import { createProject, showScreen, startOwnServer, storeFile } from "../editor/model/testScreen.ts"
import { entitiesOf } from "../editor/model/trees/heldEntities.ts"
import { rdfsLabel } from "../ontology/annotationMap.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import { drawEntityPane } from "./testClassEditor.tsx"

const iri = (name: string) => `http://x.org/p#${name}`
/**
 * The three `:size` values differ only in details that are easily lost: `"5\\""` reaches the
 * server as `"5\""`, so its value is 5 followed by a quote; the second is empty; the third is 5
 * with a language.
 */
const people = `
Prefix(:=<http://x.org/p#>) Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)
Prefix(xsd:=<http://www.w3.org/2001/XMLSchema#>)
Ontology(<http://x.org/p>
Declaration(Class(:Person)) AnnotationAssertion(rdfs:label :Person "person")
Declaration(ObjectProperty(:knows)) ObjectPropertyDomain(:knows :Person)
SubClassOf(:Person ObjectSomeValuesFrom(:knows :Person)) HasKey(:Person (:knows) ())
Declaration(DataProperty(:age)) DataPropertyRange(:age DataOneOf("young" "old"))
DataPropertyRange(:age DatatypeRestriction(xsd:integer xsd:minInclusive "0"^^xsd:integer))
Declaration(NamedIndividual(:ann)) ClassAssertion(:Person :ann) AnnotationAssertion(rdfs:label :ann "Ann"@en)
Declaration(Datatype(:Age))
DataPropertyAssertion(:size :ann "5\\"") DataPropertyAssertion(:size :ann "") DataPropertyAssertion(:size :ann "5"@en)
)`

/** The editor beside the lists of an ontology that a real server holds. */
async function openPeople() {
  await startOwnServer()
  const projectId = await createProject("People")
  const fileId = await storeFile(projectId, "people.ofn", people)
  const { store, ended } = showScreen({
    parentProjectId: projectId,
    selectedFileId: fileId,
    selectedFileName: "people.ofn",
  })
  await ended()
  drawEntityPane(store)
  const { copy } = store.getState()
  return {
    store,
    copy,
    async select(entitiesTab: EntityKind, name: string) {
      // `waitFor` tries again only when its callback throws, so an entity that is not listed yet
      // must fail here; returning undefined would end the wait with nothing to select.
      const selectedItem = await vi.waitFor(() => {
        const found = entitiesOf(store.getState(), entitiesTab).find(({ id }) => id === iri(name))
        return found ?? expect.fail(`${name} is not listed yet`)
      }, 120_000)
      // Tab and item change in one step, so the pane is not drawn with an item of one kind under
      // the tab of another.
      act(() => store.setState({ entitiesTab, selectedItem }))
    },
    undo: () => act(async () => void (await undoRunController.press(copy, "undo"))),
  }
}

const section = (name: string) => within(screen.getByRole("region", { name }))

test.each<[EntityKind, string]>([
  ["ObjectProperties", "knows"],
  ["Individuals", "ann"],
  ["Datatypes", "Age"],
])(
  "%s: what is added shows at once, with its language, and an undo takes it away again",
  async (kind, name) => {
    const { copy, select, undo } = await openPeople()
    await select(kind, name)
    // Not every editor has this tab, hence the query that may give null; without the tab the
    // annotations are expected to be in view already.
    const tab = screen.queryByRole("tab", { name: /^Annotations/ })
    if (tab) fireEvent.click(tab)
    const note = { property: iri("note"), value: "Bonjour", language: "fr" }
    await act(() => mutationService.changeAnnotation(copy, iri(name), { added: note }))
    await screen.findByText("Bonjour")
    screen.getByText("fr")
    await undo()
    // The undo may be finished before the pane has read the entity again, so the check is repeated
    // until the text is gone.
    await expect.poll(() => screen.queryByText("Bonjour")).toBeNull()
  },
)

test("a French label does not rename an individual", async () => {
  const { store, select } = await openPeople()
  await select("Individuals", "ann")
  store.getState().openAddAnnotationDialog()
  await act(() => store.getState().addAnnotationFromDialog(rdfsLabel, "Anne", "xsd:string", "fr"))
  await screen.findByText("Anne")
  screen.getByRole("heading", { name: "Ann" })
  // "Ann" is tagged `en` and "Anne" `fr`; the new label is listed as an annotation, while the
  // heading and the list keep the first name.
  expect(store.getState().individuals.map(({ label }) => label)).toEqual(["Ann"])
})

test("when a rename is undone, the editor stays with the entity", async () => {
  const { store, copy, select, undo } = await openPeople()
  await select("ObjectProperties", "knows")
  await act(async () => {
    await mutationService.renameEntity(copy, iri("knows"), iri("isFriendOf"))
    // The rename is made on the server only, so the store is told separately: the new IRI in the
    // item, the old one as the third argument to find the entry by.
    store.getState().updateItemInState({ id: iri("isFriendOf") }, true, iri("knows"), "ObjectProperties")
  })
  await screen.findByRole("heading", { name: "isFriendOf" })
  await undo()
  await screen.findByRole("heading", { name: "knows" })
  // A filled domain shows that the details were read again under the old IRI, not just that the
  // heading changed back.
  within(await screen.findByRole("region", { name: "Domains (Intersection)" })).getByText("person")
  expect(store.getState().selectedItem?.id).toBe(iri("knows"))
})

test("names lead to their entities, data ranges to none that do not exist", async () => {
  const { select } = await openPeople()
  await select("DataProperties", "age")
  const ranges = section("Ranges (Intersection)")
  // Only elements whose title is an IRI count as links here. The range `{"young", "old"}` is an
  // expression without an IRI of its own, so `xsd:integer` is the single match.
  expect(ranges.getAllByTitle(/^http/).map(({ textContent }) => textContent)).toEqual(["xsd:integer"])
  // An Arabic value is read from the right, and the others stay where they are.
  const { dir, parentElement } = ranges.getByText('"young"')
  expect([dir, parentElement?.textContent]).toEqual(["auto", '{"young", "old"}'])
})

test("values are taken back as they are, the empty one too", async () => {
  const { select } = await openPeople()
  await select("Individuals", "ann")
  const values = section("Data property assertions")
  const shown = () => values.queryAllByText(/^=/).length
  await expect.poll(() => shown()).toBe(3)
  // A name given as a string must match in full, so "Remove size" finds the button of the empty
  // value and not "Remove size 5".
  for (const name of ['Remove size 5"', "Remove size"]) {
    fireEvent.click(values.getByRole("button", { name }))
    await expect.poll(() => values.queryByRole("button", { name })).toBeNull()
  }
  values.getByRole("button", { name: "Remove size 5" })
  values.getByText("en")
})

test("whoever is about to delete a property sees all that needs it", async () => {
  const { select } = await openPeople()
  await select("ObjectProperties", "knows")
  fireEvent.click(screen.getByRole("tab", { name: "Usage" }))
  await screen.findByRole("heading", { name: "Restrictions (1)" })
  // The pattern keeps the headings that end in a count, such as "Keys (1)", and leaves out the
  // others, such as the name of the entity.
  const headings = screen.getAllByRole("heading", { name: /\(\d+\)$/ }).map(({ textContent }) => textContent)
  expect(headings).toEqual(["Domain (1)", "Restrictions (1)", "Keys (1)"])
  screen.getByText(/knows some person/)
})

test("names typed for a relation mean what they mean in expressions", async () => {
  const { store, select } = await openPeople()
  drawEntityPane(store, <ScreenDialogs />)
  await select("Individuals", "ann")
  const relations = section("Object property assertions")
  fireEvent.click(relations.getAllByRole("button")[0]!)
  const dialog = within(await screen.findByRole("dialog"))
  const type = (label: string, value: string) =>
    fireEvent.change(dialog.getByLabelText(label), { target: { value } })
  // The ontology declares no `dish:` prefix, so the dialog has to stay open with a message; the
  // corrected name is then typed into the same dialog.
  type("Object Property", "dish:knows")
  type("Individual", `<${iri("ann")}>`)
  fireEvent.click(dialog.getByRole("button", { name: "OK" }))
  await dialog.findByText("The prefix “dish:” is not declared.")
  type("Object Property", ":knows")
  fireEvent.click(dialog.getByRole("button", { name: "OK" }))
  // The individual is given in angle brackets as a full IRI, and it is `:ann` herself: the new row
  // relates her to herself and shows her label.
  await relations.findByText("Ann")
  relations.getByText("knows")
})
