/*
 * Drives the editor screen model against a server of its own and checks what the user would see:
 * the tree as text, the notices, the dialogs and the selection. Most tests open the same small
 * pizza ontology, act through the operations of the model, and then poll, because the tree catches
 * up only after an edit has been answered. Where the screen alone proves too little, they ask the
 * server for the details of a class or count the edits that were posted. The last test opens a
 * file in OBO format instead.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest"
import type { MutationOp } from "../../../../protocol/mutations.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { defaultEntityPreferences } from "../../../core/entityPreferences.tsx"
import { notificationService } from "../../../core/notificationService.ts"
import { sharedCopy } from "../../../core/ontologyCopy.ts"
import { unwrapInnermost } from "../../../core/serverAnswers.ts"
import { appliedChange } from "../../../core/testChange.ts"
import { stateGeneralAxiom } from "../../../editing/generalAxioms.ts"
import { mutationService } from "../../../editing/mutationService.ts"
import { undoRunController } from "../../../editing/undo/UndoRunController.ts"
import { rdfsLabel } from "../../../ontology/annotationMap.ts"
import { type ClassDetails, owlThing } from "../../../ontology/classItem.ts"
import { changeNode, findNode } from "../../../ontology/entityTree.ts"
import { editsAnswered } from "../../../ui/unfinishedWork.ts"
import { createProject, outline, showScreen, startOwnServer, storeFile } from "../testScreen.ts"
import { actedOn } from "../trees/actedOn.ts"

const iri = (name: string) => `http://x.org/p#${name}`

/**
 * Small, but with the cases the tests need: Pie has two parents, Margherita lies one level deeper
 * than the rest, Pizza has labels in two languages and two comments that differ only in language,
 * and lunch is the single individual.
 */
const ontology = `Prefix(:=<http://x.org/p#>)
Ontology(<http://x.org/p>
Declaration(Class(:Food))
Declaration(Class(:Dessert))
SubClassOf(:Pizza :Food)
SubClassOf(:Soup :Food)
SubClassOf(:Pie :Food)
SubClassOf(:Pie :Dessert)
SubClassOf(:Margherita :Pizza)
AnnotationAssertion(rdfs:label :Pizza "Pizza"@en)
AnnotationAssertion(rdfs:label :Pizza "Pitsa"@fi)
AnnotationAssertion(rdfs:comment :Pizza "chat"@fr)
AnnotationAssertion(rdfs:comment :Pizza "chat"@en)
ClassAssertion(:Pizza :lunch)
)`

// Every test changes the ontology, so each one gets a fresh server.
beforeEach(startOwnServer)

/**
 * Opens the ontology with Food and Dessert expanded. Pizza stays closed, so Margherita is known to
 * the server but not to the tree, and several tests depend on that.
 */
async function openPizza() {
  const notices: string[] = []
  vi.spyOn(notificationService, "notify").mockImplementation(({ message }) => void notices.push(message))
  const parentProjectId = await createProject("Pizza")
  const selectedFileId = await storeFile(parentProjectId, "pizza.ofn", ontology)
  const { store, ended } = showScreen({ parentProjectId, selectedFileId, selectedFileName: "pizza.ofn" })
  await ended()
  const model = store.getState
  await model().toggleNode(iri("Food"))
  await model().toggleNode(iri("Dessert"))
  // Spied on only after the setup, so the posts that created and opened the project are not
  // counted as edits. The calls still go through.
  const post = vi.spyOn(apiClient, "post")
  return {
    store,
    model,
    notices,
    // Children stand in brackets after their parent, as in "owl:Thing(Dessert(Pie) Food(Pie Pizza
    // Soup))".
    tree: () => outline(model().classHierarchy),
    edits: () => post.mock.calls.filter(([url]) => url.includes("/mutations/") || url.includes("/rename")),
    // Chooses the node from the loaded tree. A class that is not loaded gives null, which is why
    // some tests set the selection by hand.
    select(name: string) {
      store.setState({ selectedItem: findNode(model().classHierarchy, iri(name)) ?? null })
    },
    // Asks the server directly, so it shows what was stored and not what the screen believes.
    async details(name: string): Promise<ClassDetails> {
      const url = `/api/ontology/classes/details/${model().currentProjectId}`
      return unwrapInnermost(await apiClient.get(url, { classIri: iri(name) })) ?? {}
    },
  }
}

test("a class goes where its dialog says, whatever is selected by then", async () => {
  const { model, tree, select, details } = await openPizza()
  const { classCount = 0 } = model().metadata ?? {}
  select("Pizza")
  model().handleAddItem("subclass")
  // The selection moves on while the dialog is open; the new class must still go below Pizza.
  select("Soup")
  await model().createEntityFromDialog("Red Pizza")
  // Checked without polling: the count has to be right as soon as the creation resolves.
  expect(model().metadata?.classCount).toBe(classCount + 1)
  await expect.poll(() => tree()).toContain("Pizza(Margherita Red Pizza)")
  // The IRI has an underscore for the blank, while the label keeps the name as it was typed.
  expect(await details("Red_Pizza")).toMatchObject({ annotations: { [rdfsLabel]: "Red Pizza" } })

  select("Food")
  model().handleAddItem("sibling")
  // For a sibling the dialog names the selected class itself, yet the new one goes below the
  // parent of Food, that is owl:Thing.
  expect(model().dialogs.createClass).toMatchObject({ type: "sibling", parentLabel: "Food" })
  await model().createEntityFromDialog("Drink")
  await expect.poll(() => tree()).toMatch(/^owl:Thing\(Dessert\(Pie\) Drink Food/)

  // It stands deeper in the tree, where the page has never looked.
  await expect(model().createEntityFromDialog("Margherita")).rejects.toThrow("already exists")
})

test("what is made or renamed while the tree is searched is shown there, whatever its name", async () => {
  const { store, model, select } = await openPizza()
  const found = () => outline(model().filterRecursively())
  // The query matches the Finnish label of Pizza, though the tree shows the English one. With a
  // depth of 0 nothing below a match is shown.
  store.setState({ searchQuery: "pitsa", searchMatchSubtreeDepth: 0 })
  await expect.poll(found).toBe("owl:Thing(Food(Pizza))")
  // Nothing below Pizza has been loaded.
  for (const [name, mode] of [
    ["Calzone", "subclass"],
    ["Bread", "sibling"],
  ] as const) {
    select("Pizza")
    model().handleAddItem(mode)
    await model().createEntityFromDialog(name)
  }
  // The new name no longer contains the query, and neither do Calzone and Bread. All three must
  // stay visible all the same.
  await model().handleRenameItem(iri("Pizza"), "Flat cake")
  const shown = "owl:Thing(Food(Bread Flat cake(Calzone)))"
  expect(found()).toBe(shown)
  expect(model().openNodes()).toContain(iri("Pizza"))
  // The whole tree has Margherita as well. The searched one leaves it out, since it was neither
  // found nor made just now.
  await expect.poll(() => outline(model().classHierarchy)).toContain("Flat cake(Calzone Margherita)")
  await expect.poll(() => model().isSearchPending).toBe(false)
  // Compared once more after the search has come to rest, because its late result could have
  // replaced what was added by hand.
  expect(found()).toBe(shown)

  select("Soup")
  model().handleAddItem("subclass")
  await model().createEntityFromDialog("Minestrone")
  // Only the first "))" is replaced, the one right after Calzone, which gives "Flat cake(Calzone)
  // Soup(Minestrone)))" at the end.
  const withSoup = shown.replace("))", ") Soup(Minestrone))")
  await expect.poll(found).toBe(withSoup)
  await model().handleDeleteClasses([iri("Minestrone")])
  await expect.poll(found).toBe(shown)
  // Undoing the deletion has to bring Minestrone back into the searched tree too, not just into
  // the whole one.
  await undoRunController.press(model().copy, "undo")
  await expect.poll(found).toBe(withSoup)

  // A new query starts afresh: what was made during the last one is not carried over.
  store.setState({ searchQuery: "soup" })
  await expect.poll(found).toBe("owl:Thing(Food(Soup))")
})

test("what is edited in the inferred view shows in the asserted one", async () => {
  const { store, model, select, tree } = await openPizza()
  const asInferred = () => model().setHierarchyViewMode("inferred")
  const mode = () => model().hierarchyViewModes.Classes
  asInferred()
  // Set by hand, because Margherita has not been loaded and cannot be found in the tree.
  store.setState({ selectedItem: { id: iri("Margherita"), label: "Margherita" } })
  model().handleAddItem("subclass")
  await model().createEntityFromDialog("Vegan")
  // The view has switched, while the selection stays on the parent, since by default a new class
  // is not selected.
  expect([mode(), model().selectedItem?.label]).toEqual(["asserted", "Margherita"])
  await expect.poll(() => tree()).toContain("Pizza(Margherita(Vegan))")
  await expect.poll(() => model().expandedNodes).toContain(iri("Margherita"))

  asInferred()
  await model().handleRenameItem(iri("Soup"), "Broth")
  expect([mode(), model().selectedItem?.label]).toEqual(["asserted", "Broth"])

  asInferred()
  select("Pie")
  await model().handleDeleteClasses([iri("Pie")])
  expect([mode(), model().selectedItem]).toEqual(["asserted", null])

  // A null parent, as for a property at the root. The tab is changed as well, because each kind of
  // entity has a view mode of its own.
  model().openDialog("createProperty", { type: "root", parentLabel: "", parentIri: null })
  store.setState({ entitiesTab: "ObjectProperties" })
  asInferred()
  await model().createObjectPropertyFromDialog("eats")
  expect([model().hierarchyViewModes.ObjectProperties, model().selectedItem]).toEqual(["asserted", null])
})

test("a class dragged from one of its parents keeps the other, and never goes below itself", async () => {
  const { model, tree, edits, notices } = await openPizza()
  // The arguments are the class, its new parent and the parent it is dragged from. Only the link
  // to Dessert is given up, so Pie shows below both Food and Soup.
  await model().handleMoveClass(iri("Pie"), iri("Soup"), iri("Dessert"))
  await expect.poll(() => tree()).toBe("owl:Thing(Dessert Food(Pie Pizza Soup(Pie)))")

  // It stands at the top because nothing is said of it.
  await model().handleMoveClass(iri("Dessert"), iri("Food"), owlThing)
  await expect.poll(() => tree()).toBe("owl:Thing(Food(Dessert Pie Pizza Soup(Pie)))")

  const before = edits().length
  // Margherita stands below Pizza and thus below Food, but the loaded tree does not show it. The
  // refusal cannot rest on that tree alone.
  await model().handleMoveClass(iri("Food"), iri("Margherita"), owlThing)
  await model().handleMoveClass(owlThing, iri("Food"))
  // No tree has loaded what stands below Pizza.
  await expect(model().addParent("Classes", iri("Food"), iri("Margherita"))).rejects.toThrow(
    "cannot be its parent",
  )
  // A refused move must not send anything, so the number of posts is the same as before all three
  // attempts.
  expect(edits()).toHaveLength(before)
  expect(notices).toContain("A class cannot be moved below itself.")
})

test("undo waits for a move that is still being checked", async () => {
  const { model, edits } = await openPizza()
  // Deliberately not awaited, so that the move is still under way when the next line asks for the
  // edits to be answered.
  const moved = model().handleMoveClass(iri("Pizza"), iri("Soup"), iri("Food"))
  await editsAnswered()
  // Once editsAnswered has resolved, the move must already have been posted; otherwise an undo
  // pressed now would hit an earlier edit.
  expect(edits()).toHaveLength(1)
  await moved

  // In the place of one that is refused it must not take back the edit before.
  const refused = model().handleMoveClass(iri("Food"), iri("Pizza"), owlThing)
  // False tells that the awaited edit did not take place, here because Pizza stands below Food.
  expect(await editsAnswered()).toBe(false)
  await refused
})

test("a class stands below those that its definition names, and is not dragged away from them", async () => {
  const { model, tree, notices } = await openPizza()
  // From this definition it follows that every Dessert is a Food, so Dessert moves below Food
  // although no subclass axiom says so.
  await mutationService.addClassAxiom(model().copy, iri("Dessert"), "EquivalentTo", "Food and {lunch}")
  const shown = "owl:Thing(Food(Dessert(Pie) Pie Pizza Soup))"
  await expect.poll(() => tree()).toBe(shown)
  // The link to Food comes from the definition and not from a statement of its own, so there is
  // nothing that dragging could take away.
  await model().handleMoveClass(iri("Dessert"), iri("Soup"), iri("Food"))
  expect(notices.at(-1)).toBe("This condition is part of the definition of Dessert. Edit the definition.")
  await model().handleMoveClass(iri("Food"), iri("Dessert"), owlThing)
  expect(notices.at(-1)).toBe("A class cannot be moved below itself.")
  expect(tree()).toBe(shown)
})

test("a class that somebody else has deleted stays away, and leaves the tree when it is named", async () => {
  const { model, tree, select } = await openPizza()
  const address = `/api/ontology/mutations/${model().currentProjectId}`
  // This page does not hear of it.
  await apiClient.post(address, { ops: [{ type: "deleteClass", iri: iri("Soup") }] })
  // The tree still holds Soup, so it can be selected and a dialog opened for it. Only the attempt
  // to create something below it reveals the deletion.
  select("Soup")
  model().handleAddItem("subclass")
  await expect(model().createEntityFromDialog("Broth")).rejects.toThrow("Soup does not exist any more.")
  // The failed creation also cleans up: Soup leaves the tree without any reload by the test.
  await expect.poll(() => tree()).toBe("owl:Thing(Dessert(Pie) Food(Pie Pizza))")
})

test("what people should know about the file is told once", async () => {
  const { model, notices } = await openPizza()
  // Three changes arrive: one with the warning, one that repeats it, and one without any.
  for (const warnings of [["The disk is full."], ["The disk is full."], undefined])
    await model().followChange(appliedChange({ ...(warnings && { warnings }) }))
  expect(notices.filter(notice => notice === "The disk is full.")).toHaveLength(1)
})

test("what belongs to OWL stays; a deleted class leaves its individuals", async () => {
  const { model, select, tree, notices } = await openPizza()
  // The first root is owl:Thing, so there must be a notice and no question.
  model().handleDeleteItem(model().classHierarchy[0])
  expect(model().dialogs.deleteClass).toBeUndefined()
  expect(notices.at(-1)).toContain("owl:Thing")

  select("Pizza")
  // Parent and child go in one call, although only Pizza is loaded.
  await model().handleDeleteClasses([iri("Pizza"), iri("Margherita")])
  await expect.poll(() => tree()).toBe("owl:Thing(Dessert(Pie) Food(Pie Soup))")
  expect(model().selectedItem).toBeNull()
  // The only type of lunch was Pizza. It must survive the class.
  await expect.poll(() => model().individuals.map(({ label }) => label)).toEqual(["lunch"])
})

test("a class with two parents is acted on where the user chose it", async () => {
  const { store, model } = await openPizza()
  const choose = async (parent: string) => {
    store.setState({ selectedItem: { id: iri("Pie"), label: "Pie", parentIri: iri(parent) } })
    // Changing the label must not lose the parent under which Pie was chosen.
    model().updateItemInState({ id: iri("Pie"), label: `${parent} pie` })
    model().handleAddItem("sibling")
    expect(model().dialogs.createClass?.parentIri).toBe(iri(parent))
    await model().handleMakeSiblingsDisjoint()
  }
  // Pie is the only class below Dessert, so there are no siblings to make disjoint and no question
  // appears.
  await choose("Dessert")
  expect(model().dialogs.confirm).toBeUndefined()
  await choose("Food")
  expect(model().dialogs.confirm?.message).toContain('3 sibling classes below "Food"')

  // Nothing holds it there any more.
  await model().handleMoveClass(iri("Pie"), iri("Soup"))
  // Pie was chosen below Food and has now been moved away from there. Its remaining parents are
  // Soup and Dessert, and the choice falls back to Dessert.
  await expect.poll(() => actedOn(model())?.parentIri).toBe(iri("Dessert"))
})

test("siblings become disjoint in one edit, after a question", async () => {
  const { store, model, select, edits, notices } = await openPizza()
  // As after a search that has found one of them.
  const found = changeNode(model().classHierarchy, iri("Food"), node => ({
    ...node,
    isStale: true,
    children: node.children?.filter(({ id }) => id === iri("Pizza")) ?? [],
  }))
  // The tree now shows Pizza alone below Food and marks Food as stale.
  store.setState({ classHierarchy: found })
  select("Pizza")
  await model().handleMakeSiblingsDisjoint()
  // Still three, so the siblings are counted beyond what the stale tree shows.
  expect(model().dialogs.confirm?.message).toContain("3 sibling classes")
  expect(edits()).toHaveLength(0)
  model().dialogs.confirm?.onConfirm()
  await expect.poll(() => edits()).toHaveLength(1)
  // Three classes give 3 × 2 / 2 = 3 pairs, all sent in one post.
  expect(edits()[0]?.[1]).toMatchObject({ ops: { length: 3 } })
  await expect.poll(() => notices.at(-1)).toContain("made 3 classes pairwise disjoint")

  // Every pair is sent: thousands of siblings would make millions.
  const many = Array.from({ length: 500 }, (_, index) => ({ id: iri(`C${index}`), label: `C${index}` }))
  store.setState({ classHierarchy: [{ id: owlThing, label: "owl:Thing", children: many }] })
  // The old question is removed, so the empty dialogs below prove that no new one was asked.
  store.setState({ selectedItem: many[0], dialogs: {} })
  await model().handleMakeSiblingsDisjoint()
  expect(model().dialogs).toEqual({})
  // 500 classes give 500 × 499 / 2 = 124,750 pairs. The notice names the number instead of asking.
  expect(notices.at(-1)).toContain("124,750 pairs")
})

test("a parent moves the tree, however it is stated", async () => {
  const { model, tree, notices } = await openPizza()
  const pid = model().currentProjectId ?? ""
  // These edits go straight to the mutation service and not through an operation of the screen, so
  // the tree has to follow the change itself.
  const edit = (...ops: readonly MutationOp[]) => mutationService.applyMutations(sharedCopy(pid), ops)
  await edit({ type: "updateClassLabel", iri: iri("Dessert"), label: "Sweet dish" })
  // A label with a blank needs single quotes to be read as one name.
  const typed = "'Sweet dish'"
  await edit({ type: "addSubClassOf", iri: iri("Soup"), target: typed })
  await expect.poll(() => tree()).toBe("owl:Thing(Food(Pie Pizza Soup) Sweet dish(Pie Soup))")
  // States that Food is a subclass of the sweet dishes, as a general axiom and not as an edit of
  // the class Food. The tree must still move Food.
  await stateGeneralAxiom(sharedCopy(pid), "Food", typed)
  expect(notices).toContain("General class axiom added successfully.")
  await expect.poll(() => tree()).toBe("owl:Thing(Sweet dish(Food(Pie Pizza Soup) Pie Soup))")

  for (const label of ["note", "remark"])
    await edit({ type: "createAnnotationProperty", iri: iri(label), label })
  // Annotation properties have a hierarchy of their own, which must follow in the same way.
  await edit({ type: "addSubPropertyOf", iri: iri("note"), target: iri("remark") })
  await expect.poll(() => outline(model().annotationPropertyHierarchy)).toMatch(/remark\(note\)/)
})

test("a refused IRI leaves both entities as they are, a new one leaves the class where it was", async () => {
  const { model, tree } = await openPizza()
  const change = async (newIri: string, name = "Soup") => {
    model().handleChangeEntityIri({ id: iri(name), label: name })
    await model().changeEntityIri(newIri)
  }
  // This IRI already belongs to another class, and accepting it would merge the two.
  await expect(change(iri("Pizza"))).rejects.toThrow()
  // Blanks are not allowed in an IRI.
  await expect(change("Soup of the day")).rejects.toThrow()
  expect(tree()).toBe("owl:Thing(Dessert(Pie) Food(Pie Pizza Soup))")
  await change(iri("Broth"))
  await expect.poll(() => tree()).toBe("owl:Thing(Dessert(Pie) Food(Broth Pie Pizza))")
  // Pizza is opened first, so the next change also shows whether an open node stays open.
  await model().toggleNode(iri("Pizza"))
  await change(iri("Pitsa"), "Pizza")
  expect(tree()).toBe("owl:Thing(Dessert(Pie) Food(Broth Pie Pitsa(Margherita)))")
  // The list of open nodes holds IRIs, so the old one has to be exchanged for the new, or the node
  // would close.
  expect(model().expandedNodes).toContain(iri("Pitsa"))
})

test("annotations keep their language, and edits go to the entity that the dialog was opened for", async () => {
  const { model, select, details } = await openPizza()
  select("Pizza")
  const literals = async () =>
    ((await details("Pizza")).annotationLiterals ?? []).map(({ value, language }) => `${value}@${language}`)
  const comment = { property: "http://www.w3.org/2000/01/rdf-schema#comment", value: "chat", language: "en" }

  model().openEditAnnotationDialog(comment.property, comment.value, comment)
  // Soup is selected while the dialog for Pizza is open. The edit must still reach Pizza.
  select("Soup")
  await model().handleAnnotationDialogEdit(comment.property, "talk", "xsd:string", "en")
  // Only the English comment has changed. The French one has the same text and would be hit if the
  // language were ignored.
  expect(await literals()).toEqual(expect.arrayContaining(["Pizza@en", "Pitsa@fi", "chat@fr", "talk@en"]))

  select("Pizza")
  model().openEditAnnotationDialog(rdfsLabel, "Pizza", {
    property: rdfsLabel,
    value: "Pizza",
    language: "en",
  })
  // The dialog was opened for a label and saves it as a comment, so the property itself changes.
  await model().handleAnnotationDialogEdit(comment.property, "Pizza", "xsd:string", "en")
  // With the English label gone, the Finnish one is what remains as the label.
  expect((await details("Pizza")).annotations).toMatchObject({ [rdfsLabel]: "Pitsa" })
  // The literal was moved, not copied: two labels and two comments have become one label and three
  // comments.
  expect(await literals()).toHaveLength(4)

  for (const language of ["de", "gsw"]) {
    await model().openQuickNoteDialog({ id: iri("Soup"), label: "Soup" })
    await model().addQuickNote(comment.property, "Suppe", "xsd:string", language)
    // An array has to match in length too, so after the second round the note in "gsw" must be the
    // only literal of Soup.
    expect((await details("Soup")).annotationLiterals).toMatchObject([{ value: "Suppe", language }])
  }
})

test("what others have made of an annotation meanwhile is replaced by the second try", async () => {
  const { model, select, details } = await openPizza()
  select("Pizza")
  const comment = { property: "http://www.w3.org/2000/01/rdf-schema#comment", value: "chat", language: "en" }
  model().openEditAnnotationDialog(comment.property, comment.value, comment)
  const { value: oldValue, ...tags } = comment
  // Changes the comment behind the open dialog, which still holds "chat" as the old value.
  await mutationService.applyMutations(model().copy, [
    { type: "updateAnnotation", iri: iri("Pizza"), ...tags, oldValue, value: "gossip" },
  ])
  const save = () => model().handleAnnotationDialogEdit(comment.property, "talk", "xsd:string", "en")
  // The first try must not overwrite the other edit unseen. It fails and quotes the text that is
  // there now.
  await expect(save()).rejects.toThrow("It now says “gossip”.")
  // The same call succeeds the second time, since the user has been told by then what will be
  // replaced.
  await save()
  const { annotationLiterals = [] } = await details("Pizza")
  // The "chat" that is left is the French comment; "gossip" has given way to "talk".
  expect(annotationLiterals.map(({ value }) => value).toSorted()).toEqual(["Pitsa", "Pizza", "chat", "talk"])
})

test("Save is offered after every kind of change, also in a file opened again", async () => {
  const { store, model, select } = await openPizza()
  expect(model().hasUnsavedChanges).toBe(false)
  select("Soup")
  await model().handleRenameItem(iri("Soup"), "Broth")
  expect(model().hasUnsavedChanges).toBe(true)
  const { currentProjectId } = model()
  model().setCurrentProjectId(null)
  // Both values are cleared by hand, so they can only come back from what is fetched for the
  // project.
  store.setState({ hasUnsavedChanges: false, draftCount: 0 })
  model().setCurrentProjectId(currentProjectId)
  await model().fetchData(currentProjectId ?? "")
  // One draft, because the rename was the only edit.
  await expect.poll(() => model()).toMatchObject({ hasUnsavedChanges: true, draftCount: 1 })

  // The first save is not awaited, so the second one meets it while it is running. Neither may
  // fail or leave isSaving set.
  const saving = model().handleSave()
  await model().handleSave()
  await saving
  expect(model()).toMatchObject({ hasUnsavedChanges: false, draftCount: 0, isSaving: false })
})

test("once preferences are saved, a new class is selected and gets its annotations, and nothing is asked", async () => {
  const { store, model, select, tree, details } = await openPizza()
  // The comment is typed below, whereas the label and the ontology IRI have to be added without
  // being typed.
  const defaultAnnotations = { label: true, comment: true, seeAlso: false, isDefinedBy: true }
  store.setState({
    savedEntityPreferences: {
      ...defaultEntityPreferences,
      defaultAnnotations,
      selectAfterCreation: true,
      confirmBeforeDelete: false,
    },
  })
  select("Soup")
  model().handleAddItem("subclass")
  await model().createEntityFromDialog("Borscht", { comment: "with beetroot" })
  expect(model().selectedItem?.id).toBe(iri("Borscht"))
  const { annotations } = await details("Borscht")
  // The label, the typed comment, and the IRI of the ontology from isDefinedBy.
  expect(Object.values(annotations ?? {})).toEqual(
    expect.arrayContaining(["Borscht", "with beetroot", "http://x.org/p"]),
  )
  // Without an argument it deletes the selected entity, which is Borscht only because new classes
  // are now selected.
  model().handleDeleteItem()
  // With the question turned off no dialog may open, and the class goes at once.
  expect(model().dialogs).not.toHaveProperty("deleteClass")
  await expect.poll(() => tree()).not.toContain("Borscht")
})

test("what was made, renamed or brought back stays in sight", async () => {
  const { model, select } = await openPizza()
  const shown = () => model().madeRowId
  // On a busy machine the tree would else hear of the next edit before its answer has come.
  const atRest = () =>
    expect
      .poll(() => model().outdatedLists.length === 0 && JSON.stringify(model().classHierarchy))
      .not.toMatch(/^false$|"isStale":true/)
  // The moment for which a row is followed lasts as long as this test wants.
  const { setTimeout } = globalThis
  const ends: (() => void)[] = []
  // Timers of exactly 2000 ms are caught and kept for later; all others run as usual.
  vi.stubGlobal("setTimeout", (run: () => void, time?: number) => {
    if (time !== 2000) return setTimeout(run, time)
    ends.push(run)
    // The server has such timers, too.
    return setTimeout(() => {}, time)
  })
  // Registered before the first edit, so the real timer function returns even if the test fails
  // halfway.
  onTestFinished(() => void vi.unstubAllGlobals())
  select("Food")
  model().handleAddItem("subclass")
  await model().createEntityFromDialog("Zucchini")
  await expect.poll(shown).toBe(iri("Zucchini"))
  // Rest means that no list is outdated and no node is stale. While lists are outdated the polled
  // value is false, which the pattern matches as text, and so the poll goes on.
  await atRest()
  await model().handleRenameItem(iri("Soup"), "Broth")
  // The row is followed by its IRI, which a rename leaves as it was.
  await expect.poll(shown).toBe(iri("Soup"))
  await model().handleDeleteClasses([iri("Zucchini")])
  await atRest()
  await undoRunController.press(model().copy, "undo")
  await expect.poll(shown).toBe(iri("Zucchini"))
  // Runs the caught callbacks, as if the time had passed, and no row may be followed after that.
  for (const end of ends) end()
  expect(shown()).toBeNull()
})

test("a term that is deleted and lives on as an alternative id leaves the tree where it is", async () => {
  const parentProjectId = await createProject("Terms")
  // X:2 is a term of its own and also an alternative id of X:1, so its IRI is still mentioned once
  // the term is deleted.
  const text = "ontology: x\n\n[Term]\nid: X:1\nname: one\nalt_id: X:2\n\n[Term]\nid: X:2\nname: two\n"
  const selectedFileId = await storeFile(parentProjectId, "x.obo", text)
  const { store, ended } = showScreen({ parentProjectId, selectedFileId, selectedFileName: "x.obo" })
  await ended()
  const made = new Set<string | null>()
  // Collects each value the field takes on the way, since a row that was marked only briefly would
  // not show at the end.
  store.subscribe(({ madeRowId }) => made.add(madeRowId))
  await store.getState().handleDeleteClasses(["http://purl.obolibrary.org/obo/X_2"])
  // The node is now named by its id, because the name "two" went with the term.
  await expect.poll(() => outline(store.getState().classHierarchy)).toContain("X_2")
  // Staying in the tree is not the same as being brought back, so no row may ever have been marked
  // as made.
  expect([...made]).toEqual([null])
})
