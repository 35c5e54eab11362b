/*
 * Runs `handleAddItem` on a fresh store for various tabs and selections and checks which dialog
 * opens, or which notice appears instead. `add` supplies an open project, lays the model of the
 * case over it and returns the state afterwards, while the spy collects messages in `notices`. The
 * fixtures form a small tree, owl:Thing above Food above AnyThing, in which parents are looked up.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { notificationService } from "../../../core/notificationService.ts"
import { sharedCopy } from "../../../core/ontologyCopy.ts"
import type { AddMode } from "../../../hierarchy/hierarchyCommands.ts"
import { type ClassItem, owlThing } from "../../../ontology/classItem.ts"
import { type PropertyItem, topObjectProperty } from "../../../ontology/propertyItem.ts"
import { createEditorScreenStore } from "../createEditorScreenStore.ts"
import type { EditorScreenModel } from "../types.ts"

const notices: string[] = []
beforeEach(() => {
  // Emptied in place, since the spy and the tests share this one array.
  notices.length = 0
  vi.spyOn(notificationService, "notify").mockImplementation(({ message }) => void notices.push(message))
})
afterEach(() => vi.restoreAllMocks())

const food: ClassItem = { id: "x#Food", label: "Food" }
const anyThing: ClassItem = { id: "x#AnyThing", label: "AnyThing" }
const thing: ClassItem = {
  id: owlThing,
  label: "owl:Thing",
  children: [{ ...food, children: [anyThing], hasChildren: true }],
  hasChildren: true,
}
const has: PropertyItem = { id: "x#has", label: "has", type: "ObjectProperty" }
/**
 * The label is empty on purpose of the sibling test below: the name it expects cannot come from
 * this item.
 */
const top: PropertyItem = { id: topObjectProperty, label: "", type: "ObjectProperty", children: [has] }

const inClasses = { entitiesTab: "Classes", classHierarchy: [thing] } as const
const inProperties = { entitiesTab: "ObjectProperties", objectPropertyHierarchy: [top] } as const

/**
 * `model` is spread last, so a case can override the defaults. Without `currentProjectId` the
 * handler would return before doing anything.
 */
function add(mode: AddMode, model: Partial<EditorScreenModel>): EditorScreenModel {
  const store = createEditorScreenStore()
  store.setState({ currentProjectId: "p", copy: sharedCopy("p"), ...model })
  store.getState().handleAddItem(mode)
  return store.getState()
}

// For a sibling the label names the selected class, but the IRI is that of its parent: beside
// AnyThing the dialog says "AnyThing" and holds `x#Food`. owl:Thing has no parent, so a sibling of
// it, like one of nothing, becomes a subclass of owl:Thing.
test.each<[AddMode, ClassItem | null, string, string, string]>([
  ["subclass", food, "subclass", "Food", food.id],
  ["sibling", food, "sibling", "Food", owlThing],
  ["sibling", anyThing, "sibling", "AnyThing", food.id],
  ["sibling", thing, "subclass", "owl:Thing", owlThing],
  ["sibling", null, "subclass", "owl:Thing", owlThing],
])("a %s of %o", (mode, selectedItem, type, label, parentIri) => {
  expect(add(mode, { ...inClasses, selectedItem }).dialogs.createClass).toEqual({
    type,
    parentLabel: label,
    parentIri,
  })
})

test("of two classes with one label the text says which one is meant", () => {
  // Two of the IRIs fall under the prefix ":" and are shortened, `x#F_2` to `:F_2`; `y#Leg` has no
  // prefix and appears whole.
  const legs = ["x#Leg", "x#F_2", "y#Leg"].map((id): ClassItem => ({ id, label: "Leg" }))
  const tree = [{ ...thing, children: legs }]
  const ontologyPrefixes = [{ prefix: ":", namespace: "x#" }]
  const named = legs.map(selectedItem => {
    const model = add("subclass", {
      ...inClasses,
      classHierarchy: tree,
      ontologyPrefixes,
      selectedItem,
    })
    return model.dialogs.createClass?.parentLabel
  })
  expect(named).toEqual(["Leg (:Leg)", "Leg (:F_2)", "Leg (y#Leg)"])
})

test("properties are named by their parent, the top by its own name", () => {
  expect(add("sibling", { ...inProperties, selectedItem: has }).dialogs.createProperty).toMatchObject({
    type: "sibling",
    parentLabel: "owl:topObjectProperty",
  })
  expect(add("subclass", { ...inProperties, selectedItem: has }).dialogs.createProperty).toMatchObject({
    type: "subproperty",
    parentLabel: "has",
  })
})

test.each<[notice: string, mode: AddMode, model: Partial<EditorScreenModel>]>([
  ["Select a class first to add a subclass.", "subclass", inClasses],
  ["Select an object property first to add a sub-property.", "subclass", inProperties],
  ["This action is available only for classes right now.", "sibling", { entitiesTab: "Individuals" }],
])("%s", (notice, mode, model) => {
  // The empty `dialogs` matters as much as the text: a notice must replace the dialog, not
  // accompany it.
  expect([add(mode, model).dialogs, notices]).toEqual([{}, [notice]])
})

test("viewers add nothing", () => {
  // A class is selected, so a missing selection cannot be what stops the dialog; only the role
  // differs from the cases that succeed.
  expect(add("subclass", { ...inClasses, selectedItem: food, userProjectRole: "VIEWER" }).dialogs).toEqual({})
  expect(notices).toHaveLength(1)
})
