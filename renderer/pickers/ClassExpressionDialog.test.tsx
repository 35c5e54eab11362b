/*
 * Drives the class expression dialog as a user would, with mouse and keyboard, and checks what
 * reaches its callbacks and the server. openDialog draws it over a small fixed ontology: one class
 * with one subclass, and a top property with one child for objects and for data. Requests are
 * answered in place by answerRequests, whose list of requests the tests read afterwards. Tests
 * without a copy send typed text unparsed; those that parse or delete pass sharedCopy("p").
 */
import { screen, waitFor, within } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import type { ComponentProps } from "react"
import { expect, test, vi } from "vitest"
import { sharedCopy } from "../core/ontologyCopy.ts"
import { answerRequests } from "../editor/model/testRequests.ts"
import type { RestrictionData } from "../ontology/classItem.ts"
import { type PropertyItem, topDataProperty, topObjectProperty } from "../ontology/propertyItem.ts"
import { ClassExpressionDialog } from "./ClassExpressionDialog.tsx"
import { button, drawDialog } from "./testDialog.tsx"

const xsd = "http://www.w3.org/2001/XMLSchema#"
const x = (name: string) => `http://x#${name}`
/**
 * The id's local name, PieThing, differs from the label, Pie, so a test that expects one cannot
 * pass with the other.
 */
const food = {
  id: x("Food"),
  label: "Food",
  children: [{ id: x("PieThing"), label: "Pie" }],
  hasChildren: true,
}
/**
 * The top property with a single child. The child's id is made from its name, so x("size") is the
 * IRI of "size".
 */
const propertyTree = (type: PropertyItem["type"], id: string, name: string): readonly PropertyItem[] => [
  { id, label: "top", type, hasChildren: true, children: [{ id: x(name), label: name, type }] },
]
const properties = {
  objectProperties: [],
  dataProperties: [],
  objectPropertyHierarchy: propertyTree("ObjectProperty", topObjectProperty, "hasPart"),
  dataPropertyHierarchy: propertyTree("DatatypeProperty", topDataProperty, "size"),
}

/**
 * The caller's props are spread last and so replace the defaults. The returned mocks are the
 * default ones, so a test that passes its own onConfirm or onClose must watch that one instead.
 */
function openDialog(props: Partial<ComponentProps<typeof ClassExpressionDialog>> = {}) {
  // The unused parameters give the mock its type, which lets tests read the expression and the
  // restriction out of mock.calls.
  const onConfirm = vi.fn(async (_expression: string, _restriction?: RestrictionData) => {})
  const onClose = vi.fn()
  drawDialog(
    <ClassExpressionDialog
      isOpen
      classHierarchy={[food]}
      {...{ properties, onConfirm, onClose }}
      {...props}
    />,
  )
  return { onConfirm, onClose }
}

test("what was saved is not sent again after a failure", async () => {
  const user = userEvent.setup()
  const requests = answerRequests({ "POST /api/ontology/p/expression/parse": () => ({ success: true }) })
  const { onConfirm, onClose } = openDialog({ copy: sharedCopy("p"), initialTab: "classExpression" })
  // The first save succeeds and the second fails; later calls fall back to the mock's own
  // implementation, which succeeds.
  onConfirm.mockResolvedValueOnce().mockRejectedValueOnce(new Error("The server refuses."))
  const field = screen.getByRole<HTMLTextAreaElement>("textbox", { name: "Class Expression" })
  // Blank lines part the text into three expressions. The single line break inside the second must
  // not split it.
  await user.type(field, "A\n\nB\nand C\n\nD")
  await user.keyboard("{Control>}{Enter}{/Control}")
  await screen.findByText("The server refuses.")
  // "A" was saved and is gone from the field. The refused expression and the one after it, which
  // was never tried, stay.
  expect(field.value).toBe("B\nand C\n\nD")
  expect(onClose).not.toHaveBeenCalled()
  // Any edit, even a trailing space, takes the old refusal away.
  await user.type(field, " ")
  expect(screen.queryByText("The server refuses.")).toBeNull()
  await user.keyboard("{Control>}{Enter}{/Control}")
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce())
  // The first try sends A and the refused block, the second sends that block again and then D. A
  // second "A" here would mean a duplicate axiom for the user.
  expect(onConfirm.mock.calls.map(([expression]) => expression)).toEqual(["A", "B\nand C", "B\nand C", "D"])
  const checked = requests.filter(({ name }) => name.endsWith("/parse")).map(({ body }) => body)
  // D is parsed in the first round although the save before it fails, because all blocks are read
  // before the first is saved. Later parse requests are cut off, as the second try may repeat
  // them.
  expect(checked.slice(0, 3)).toEqual(["A", "B\nand C", "D"].map(expression => ({ expression })))
})

test("whoever chooses a tab goes on in its field", async () => {
  openDialog()
  await userEvent.click(screen.getByRole("tab", { name: "Class expression editor" }))
  await userEvent.keyboard("Pie")
  // The typed text lands in the field without a click on it, so choosing the tab must have moved
  // the focus. The placeholder tells that it is the expression field.
  await waitFor(() => expect(screen.getByDisplayValue("Pie").getAttribute("placeholder")).toMatch(/Pizza/))
})

test("a restriction on a datatype of any namespace is confirmed as it was", async () => {
  // The filler is in no list that the dialog is given, and the cardinality is 0, which a check for
  // truthiness would lose.
  const restriction: RestrictionData = {
    type: "dataRestriction",
    axiomType: "EquivalentTo",
    propertyIri: x("size"),
    restrictionType: "max",
    cardinality: 0,
    fillerIri: "https://types.org/Length",
    isDataProperty: true,
  }
  const { onConfirm } = openDialog({
    initialTab: "dataRestriction",
    initialRestrictionData: restriction,
    axiomType: "EquivalentTo",
  })
  await userEvent.click(button("OK"))
  // The text has the short name, while the data still carries the full IRI of the filler.
  expect(onConfirm).toHaveBeenCalledWith("size max 0 Length", restriction)
})

test("a data restriction begins with the datatype that its property asks for, and offers the ontology's own", async () => {
  const [top] = properties.dataPropertyHierarchy
  const [size] = top!.children!
  const year = {
    id: x("year"),
    label: "year",
    type: "DatatypeProperty",
    valueDatatype: `${xsd}gYear`,
  } as const
  // The tree gets a second property beside "size", one that names its datatype. "size" and "top"
  // name none.
  openDialog({
    initialTab: "dataRestriction",
    datatypes: [{ id: x("Length"), label: "Length" }],
    properties: { ...properties, dataPropertyHierarchy: [{ ...top!, children: [size!, year] }] },
  })
  const datatypes = within(screen.getByRole("listbox", { name: "Datatypes" }))
  const chosen = () => datatypes.getByRole("option", { selected: true }).textContent
  await userEvent.click(screen.getByRole("treeitem", { name: "year" }))
  // xsd:gYear is not among the dialog's own datatypes; it is listed because it is chosen.
  expect(chosen()).toBe("xsd:gYear")
  await userEvent.click(screen.getByRole("treeitem", { name: "size" }))
  // Nobody picked gYear by hand, so it gives way to the default when the property changes.
  expect(chosen()).toBe("xsd:string")
  await userEvent.click(screen.getByRole("option", { name: "Length" }))
  await userEvent.click(screen.getByRole("treeitem", { name: "top" }))
  // Length was picked by hand, and "top" asks for no datatype, so the pick survives the change of
  // property.
  expect(chosen()).toBe("Length")
})

test("a restriction needs a filler and a property that restricts something", async () => {
  const { onConfirm } = openDialog()
  await userEvent.click(screen.getByRole("tab", { name: "Object restriction creator" }))
  const [property, filler] = [/property/, /filler/].map(name =>
    within(screen.getByRole("region", { name: new RegExp(`^Restrict.*${name.source}`) })),
  )
  await userEvent.click(await filler!.findByRole("treeitem", { name: "Food" }))
  await userEvent.click(property!.getByRole("treeitem", { name: "top" }))
  // With a filler and the top property chosen, the restriction is still refused, so OK must depend
  // on more than both being filled.
  expect(button("OK").disabled).toBe(true)
  await userEvent.click(property!.getByRole("treeitem", { name: "hasPart" }))
  await userEvent.click(button("OK"))
  expect(onConfirm).toHaveBeenCalledWith(
    "hasPart some Food",
    expect.objectContaining({ propertyIri: x("hasPart"), fillerIri: x("Food"), restrictionType: "some" }),
  )
  // The form holds a cardinality of 1 from the start, but "some" takes none, so it must not leak
  // into the data.
  expect(onConfirm.mock.calls[0]?.[1]).not.toHaveProperty("cardinality")
})

test("the filler's tree deletes its own class, after a question, and says why it could not; then no tab has it", async () => {
  // The handler reads this variable at each request, so setting it to null lets the next try
  // succeed.
  let failure: string | null = "Pie is used."
  const requests = answerRequests({
    "POST /api/ontology/mutations/p": () => {
      if (failure) throw Object.assign(new Error(failure), { status: 409 })
      return { success: true }
    },
  })
  openDialog({ copy: sharedCopy("p"), initialClassIri: x("PieThing"), initialTab: "objectRestriction" })
  const filler = within(screen.getByRole("region", { name: "Restriction filler" }))
  await userEvent.click(await filler.findByRole("treeitem", { name: "Pie" }))
  await userEvent.click(filler.getByRole("button", { name: /Delete/ }))
  await userEvent.click(await filler.findByRole("button", { name: "Delete" }))
  await filler.findByText("Pie is used.")
  failure = null
  // The question is still open after the refusal, so the same button tries again.
  await userEvent.click(filler.getByRole("button", { name: "Delete" }))
  await waitFor(() => expect(filler.queryByText('Delete "Pie"?')).toBeNull())
  await userEvent.click(screen.getByRole("tab", { name: "Class hierarchy" }))
  // Pie was also the class chosen on the hierarchy tab, through initialClassIri. Its deletion on
  // another tab must clear that choice too.
  expect(button("OK").disabled).toBe(true)
  const sent = requests.map(({ body }) => (body as { ops: { type: string; iri: string }[] }).ops[0])
  // Two matchers for two requests: the refused deletion and the repeated one, both for the class's
  // IRI and not its label.
  expect(sent).toEqual([1, 2].map(() => expect.objectContaining({ type: "deleteClass", iri: x("PieThing") })))
})
