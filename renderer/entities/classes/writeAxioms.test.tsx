/*
 * Checks which batches of operations the dialogs of the class editor send. Nothing is rendered:
 * openDialog calls the write function of a section, then the draw function it returns, and hands
 * back the props of the element, whose callbacks the tests call as a user's choice would. The
 * requests are answered and recorded by answerRequests, and sent shortens the recorded batches to
 * strings that can be compared.
 */
import type { ReactElement } from "react"
import { beforeEach, expect, test } from "vitest"
import type { MutationBatch, MutationOp } from "../../../protocol/mutations.ts"
import { sharedCopy } from "../../core/ontologyCopy.ts"
import { type AnsweredRequest, answerRequests } from "../../editor/model/testRequests.ts"
import type { AxiomEntry, RestrictionData } from "../../ontology/classItem.ts"
import type { PickerSources } from "../../pickers/pickerSources.ts"
import { classSections } from "./classSections.ts"
import type { EditedRow, WrittenClass } from "./WriteAxiom.ts"

const x = (name: string) => `http://x#${name}`
const named = (name: string, label = name) => ({ id: x(name), label })
/**
 * Red and Green share the label Sauce, so that label cannot name either of them; Pizza is the
 * label of one class.
 */
const classHierarchy = [
  named("Pizza"),
  named("Soup"),
  named("Red", "Sauce"),
  named("Green", "Sauce"),
  named("Both", "Pizza and Soup"),
]
/**
 * The cast lets properties and datatypes be missing, which does no harm as long as the dialogs are
 * not rendered.
 */
const sources = {
  classes: { classHierarchy },
  individuals: [],
  nameEntity: (name: string) => ({ iri: x(name), label: name }),
} as unknown as PickerSources

const subject: WrittenClass = {
  copy: sharedCopy("p"),
  classIri: x("Dish"),
  label: "Dish",
  instances: [x("lunch")],
  // Waits for the action and passes its failure on, so that a test can see a save being refused.
  edit: async action => void (await action()),
  onNavigate: () => {},
}

/**
 * A test that assigns the list of a new answerRequests call starts counting afresh, since sent
 * reads the list assigned last.
 */
let requests: AnsweredRequest[] = []
beforeEach(() => {
  requests = answerRequests({ "POST ": () => ({ success: true }) })
})

/** What the dialog of a section hands over, as often as the user confirms. */
function openDialog(
  title: string,
  axiom?: Partial<AxiomEntry>,
  restriction: RestrictionData | null = null,
  about = subject,
) {
  // A title without a section ends as undefined and throws at props, so a misspelt one fails the
  // test.
  const section = classSections.find(section => section.title === title)
  const kind = restriction ? restriction.type : "classExpression"
  // The axiom is spread last, so its own id takes the place of _:old. Without an axiom the dialog
  // is one for adding.
  const edited: EditedRow | undefined = axiom && { axiom: { id: "_:old", ...axiom }, kind, restriction }
  const dialog = section?.write?.(about, edited)?.(sources, () => {})
  return (
    dialog as ReactElement<{
      onConfirm: (...choice: unknown[]) => Promise<void>
      onDeleteIndividual?: (iri: string) => Promise<void>
      initialSuperClass?: string
    }>
  ).props
}

/** Each edit as the operations of its batch. */
function sent(): readonly (readonly string[])[] {
  // Requests to parse change nothing and are left out.
  const edits = requests.filter(({ name }) => !name.endsWith("/parse"))
  return edits.map(({ body }) => {
    const { ops } = body as MutationBatch
    // The type comes first, then the values that are not empty, in the order of their fields; the
    // iri is dropped. An addDisjointWith with the target Soup reads "addDisjointWith :Soup".
    // Reordering the fields of an operation therefore changes the expected strings.
    const text = ({ type, iri, ...rest }: MutationOp) =>
      [type, ...Object.values(rest).filter(Boolean)].join(" ")
    const short = (op: MutationOp) => text(op).replaceAll(x(""), ":")
    return ops.map(short)
  })
}

test.each([
  ["Pizza", "Pizza"],
  ["Green", `<${x("Green")}>`],
])("a general axiom about %s starts with %s, which means no other class", (name, superClass) => {
  const { label } = classHierarchy.find(({ id }) => id === x(name))!
  const about = { ...subject, classIri: x(name), label }
  expect(openDialog("General class axioms", undefined, null, about).initialSuperClass).toBe(superClass)
})

test("of several expressions the first takes the place of the edited axiom, once it is saved", async () => {
  const { onConfirm } = openDialog("SubClass Of", { definition: "eats some Soup" })
  // The first save is meant to fail. It must not use up the edited axiom, or the next expression
  // would be added instead of updating it.
  answerRequests({})
  await expect(onConfirm("not Pizza")).rejects.toThrow()
  requests = answerRequests({ "POST ": () => ({ success: true }) })
  for (const expression of ["not Pizza", "not Soup"]) await onConfirm(expression)
  expect(sent()).toEqual([["updateSubClassOf _:old not Pizza"], ["addSubClassOf not Soup"]])
})

test("the selector of instances deletes individuals", async () => {
  await openDialog("Instances").onDeleteIndividual?.(x("lunch"))
  // The string holds the type alone because sent leaves out the iri.
  expect(sent()).toEqual([["deleteIndividual"]])
})

test("an expression that says the same in other words is not sent", async () => {
  // The parse reply equals the old definition, which makes the text with other brackets and spaces
  // count as unchanged.
  requests = answerRequests({ "POST ": () => ({ success: true, manchester: "eats some Soup" }) })
  await openDialog("SubClass Of", { definition: "eats some Soup" }).onConfirm("(eats  some (Soup))")
  expect(sent()).toEqual([])
})

test("a changed restriction is one batch, an unchanged one is not sent", async () => {
  const restriction: RestrictionData = {
    type: "objectRestriction",
    axiomType: "SubClassOf",
    propertyIri: x("has"),
    restrictionType: "min",
    cardinality: 2,
    fillerIri: x("Soup"),
    isDataProperty: false,
  }
  const { onConfirm } = openDialog("SubClass Of", {}, restriction)
  // Confirmed in a dialog of its own: an unchanged choice ends the replacing there, and a later
  // one in the same dialog would be added without a deletion.
  await openDialog("SubClass Of", {}, restriction).onConfirm("has min 2 Soup", { ...restriction })
  expect(sent()).toEqual([])
  await onConfirm("has min 3 Soup", { ...restriction, cardinality: 3 })
  expect(sent()).toEqual([
    [
      "deleteObjectRestriction SubClassOf :has min :Soup 2",
      "addObjectRestriction SubClassOf :has min :Soup 3",
    ],
  ])
})

// Where no batch is given, nothing may be sent. Keeping Soup next to Pizza leaves the shared axiom
// alone and adds one pair; dropping Soup takes it out first. Far and Soup in another order are the
// same union, while a third member replaces the whole axiom.
test.each([
  ["Disjoint With", { id: x("Soup") }, ["Soup"], undefined],
  ["Disjoint With", { id: x("Soup") }, ["Pizza"], ["deleteDisjointWith :Soup", "addDisjointWith :Pizza"]],
  [
    "Disjoint With",
    { id: x("Soup"), isAllDisjointClasses: true },
    ["Pizza", "Soup"],
    ["addDisjointWith :Pizza"],
  ],
  [
    "Disjoint With",
    { id: x("Soup"), isAllDisjointClasses: true },
    ["Pizza"],
    ["deleteFromAllDisjointClasses :Soup", "addDisjointWith :Pizza"],
  ],
  ["Disjoint Union Of", { members: [x("Soup"), x("Far")] }, ["Far", "Soup"], undefined],
  [
    "Disjoint Union Of",
    { members: [x("Soup"), x("Far")] },
    ["Soup", "Far", "Pizza"],
    ["deleteDisjointUnion _:old", "addDisjointUnion :Soup,:Far,:Pizza"],
  ],
  ["Instances", { id: x("lunch") }, ["lunch"], undefined],
  ["Instances", { id: x("lunch") }, ["dinner"], ["removeClassAssertion :Dish", "addClassAssertion :Dish"]],
])("%s %o replaced by %s sends %s", async (section, axiom, chosen, batch) => {
  await openDialog(section, axiom).onConfirm(chosen.map(name => named(name)))
  expect(sent()).toEqual(batch ? [batch] : [])
})
