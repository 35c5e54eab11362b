/*
 * Drives the dialogs that pick properties, individuals and data ranges, and checks the exact
 * arguments of their confirm callbacks. The same few properties serve as a tree and as a flat
 * list, and a shared set of props keeps each dialog open. Callbacks that reject keep a dialog on
 * the screen, so one test can confirm several times. Where a name must be looked up, the reply is
 * made up in the test. Most tests are one continuous session in which the focus, text and
 * selection of one step are the start of the next.
 */
import { cleanup, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { expect, test, vi } from "vitest"
import { expandPrefixedName } from "../core/iriNames.ts"
import { notificationService } from "../core/notificationService.ts"
import { sharedCopy } from "../core/ontologyCopy.ts"
import { answerRequests } from "../editor/model/testRequests.ts"
import { EntityNames } from "../hierarchy/EntityNames.ts"
import type { PropertyItem } from "../ontology/propertyItem.ts"
import { DatatypeRestrictionDialog } from "./DatatypeRestrictionDialog.tsx"
import { IndividualSelectorDialog } from "./IndividualSelectorDialog.tsx"
import { MultiPropertySelectorDialog } from "./MultiPropertySelectorDialog.tsx"
import { PropertyAssertionDialog } from "./PropertyAssertionDialog.tsx"
import { PropertyChainDialog } from "./PropertyChainDialog.tsx"
import { PropertySelectorDialog } from "./PropertySelectorDialog.tsx"
import { SuperPropertySelectorDialog } from "./SuperPropertySelectorDialog.tsx"
import { button, drawDialog, row } from "./testDialog.tsx"

const iri = (name: string) => `http://x.org/p#${name}`
/**
 * The label defaults to the short id and `hasChildren` follows from the array. The type is
 * "ObjectProperty" throughout, even where a test passes the result as a data property.
 */
const property = (id: string, label = id, children: readonly PropertyItem[] = []): PropertyItem => ({
  id: iri(id),
  label,
  type: "ObjectProperty",
  children,
  hasChildren: children.length > 0,
})
const tree = [
  property("top", "top", [property("has", "has", [property("hasPart", "has part")]), property("likes")]),
]
const list = [property("has"), property("hasPart", "has part"), property("likes")]
const frame = { isOpen: true, onClose: () => {} }

test("the properties of a key come from both tabs in the order of picking", async () => {
  const onConfirm = vi.fn()
  drawDialog(
    <MultiPropertySelectorDialog
      {...frame}
      title="Disjoint properties"
      currentPropertyIri={iri("has")}
      objectProperties={list}
      dataProperties={[property("size")]}
      initialSelectedIds={[iri("size")]}
      onConfirm={onConfirm}
    />,
  )
  // The dialog opens on the tab that holds the initial selection, here "size".
  expect(screen.getByRole("tab", { name: "Data Properties (1)", selected: true })).toBeTruthy()
  await userEvent.click(screen.getByRole("tab", { name: "Object Properties (3)" }))
  await userEvent.click(row("likes"))
  await userEvent.click(row("has"))
  // "has" is the property being edited. It can be clicked and raises the count to 3, but blocks
  // confirming until a second click takes it out again.
  expect(button("Confirm (3)").disabled).toBe(true)
  await userEvent.click(row("has"))
  await userEvent.click(button("Confirm (2)"))
  // "size" was there first and "likes" was added later. The result follows that order, although
  // the object properties are in another tab.
  expect(onConfirm).toHaveBeenCalledExactlyOnceWith([iri("size"), iri("likes")])
})

test("one property: the former one is in sight, a double click takes another", async () => {
  const onConfirm = vi.fn()
  drawDialog(
    <PropertySelectorDialog
      {...frame}
      title="has"
      objectPropertyHierarchy={tree}
      initialSelectedId={iri("hasPart")}
      initialIsInverse
      unavailable={new Map([[iri("has"), "current property"]])}
      onConfirm={onConfirm}
    />,
  )
  // "has part" lies two levels below the root and nothing was expanded by hand, so the dialog must
  // have opened the way to it.
  expect(row("has part").getAttribute("aria-selected")).toBe("true")
  screen.getByText("inverse ('has part')")
  await userEvent.click(screen.getByLabelText("Inverse Property"))
  // The inverse was just switched off, so this is the plain current property, which is
  // unavailable. With the inverse switched on again further down, the same row can be confirmed.
  await userEvent.dblClick(row("has"))
  expect(onConfirm).not.toHaveBeenCalled()
  await userEvent.dblClick(row("likes"))
  expect(onConfirm).toHaveBeenLastCalledWith(iri("likes"), false)
  await userEvent.click(screen.getByLabelText("Inverse Property"))
  await userEvent.dblClick(row("has"))
  expect(onConfirm).toHaveBeenLastCalledWith(iri("has"), true)
})

test("a chain can hold a property twice, and loses only the position that is removed", async () => {
  const onConfirm = vi.fn()
  drawDialog(
    <PropertyChainDialog {...frame} properties={list} initialChain={[iri("has")]} onConfirm={onConfirm} />,
  )
  expect(button("OK").disabled).toBe(true)
  await userEvent.click(button("likes"))
  // "has" is also the beginning of "has part"; Enter has to add the exact match.
  await userEvent.type(screen.getByLabelText("Search properties"), "has{Enter}")
  screen.getByText("has o likes o has")
  // Positions count from 1. Taking the second out of has, likes, has leaves has twice, so removal
  // must go by position and not by IRI.
  await userEvent.click(button("Remove likes, position 2"))
  await userEvent.click(button("OK"))
  expect(onConfirm).toHaveBeenCalledExactlyOnceWith([iri("has"), iri("has")])
})

test("a chain is put together under the names that the tree shows, in their order", () => {
  const annotationValues = { [iri("has")]: "hat", [iri("hasPart")]: "enthält" }
  const naming = {
    displayMode: "annotation",
    customTemplate: "",
    annotationValues,
    readNames: vi.fn(),
  } as const
  drawDialog(
    <EntityNames value={naming}>
      <PropertyChainDialog {...frame} properties={list} initialChain={[iri("has")]} onConfirm={vi.fn()} />
    </EntityNames>,
  )
  // The first three titles belong to the properties on offer, sorted by the names shown: "enthält"
  // comes before "hat" although `list` has them the other way round. "likes" has no annotation
  // value and keeps its label. The last "hat" is the chain itself.
  const names = screen.getAllByTitle(/^http/).map(({ textContent }) => textContent?.trim())
  expect(names).toEqual(["enthält", "hat", "likes", "hat"])
})

test("a super-property is found by its name and not by its IRI", async () => {
  drawDialog(
    <SuperPropertySelectorDialog
      {...frame}
      title="Superproperties"
      annotationPropertyHierarchy={[property("source")]}
      currentPropertyId={iri("source")}
      onConfirm={vi.fn()}
    />,
  )
  const search = screen.getByPlaceholderText("Search annotation properties...")
  // "w3" occurs in the IRI of rdfs:comment but not in its name, so a search through IRIs would
  // find something here.
  await userEvent.type(search, "w3")
  await screen.findByText("No properties match your search")
  // Typing appends to the field, so without this the next search would be for "w3comment".
  await userEvent.clear(search)
  await userEvent.type(search, "comment")
  expect(await screen.findByRole("treeitem", { name: "rdfs:comment" })).toBeTruthy()
})

test("of two entities with one name the picked one counts, until its text changes", async () => {
  // Both offers carry the same label and differ only in text and IRI, so the label alone cannot
  // decide between them.
  const anna = (name: string) => ({ start: 0, text: `:${name}`, label: "Anna", iri: iri(name) })
  answerRequests({
    "POST /api/ontology/p/expression/name": ({ body }) =>
      (body as { name: string }).name === "Anna"
        ? { offers: [anna("a"), anna("b")], isShared: true }
        : { offers: [] },
  })
  // Each confirmation is refused, which leaves the dialog open for the second one below.
  const onConfirm = vi.fn(async () => {
    throw new Error("Not yet.")
  })
  drawDialog(
    <PropertyAssertionDialog
      isOpen
      title="Add object property assertion"
      isObjectProperty
      objectPropertiesTree={[property("a", "has part"), property("b", "has part")]}
      copy={sharedCopy("p")}
      onConfirm={onConfirm}
      onCancel={vi.fn()}
    />,
  )
  // Both rows are called "has part"; the second is the one with the IRI of "b".
  await userEvent.click(screen.getAllByRole("treeitem")[1]!)
  const individual = screen.getByLabelText("Individual")
  await userEvent.type(individual, "Anna")
  await screen.findByText("Several entities are called “Anna”. Choose one of them from the list.")
  await userEvent.type(individual, "{Escape}{Escape}")
  await userEvent.click(button("Keep editing"))
  // Two arrows reach the second offer, the first Enter takes it and the second confirms the
  // dialog. Enter straight after typing would leave the name ambiguous.
  await userEvent.type(individual, "{ArrowDown}{ArrowDown}{Enter}{Enter}")
  expect(onConfirm).toHaveBeenLastCalledWith(
    expect.objectContaining({ propertyLabel: "has part", propertyIri: iri("b"), targetIri: iri("b") }),
  )
  // The added letter turns "has part" into "has parts". The IRI picked earlier no longer fits the
  // text and must be dropped, or the old property would be confirmed under a new name.
  await userEvent.type(screen.getByLabelText("Object Property"), "s")
  await screen.findByText("New: there is no object property “has parts” yet.")
  await userEvent.keyboard("{Enter}")
  expect(onConfirm).toHaveBeenLastCalledWith(
    expect.objectContaining({ propertyLabel: "has parts", propertyIri: undefined }),
  )
})

test("a value keeps the datatype that was chosen before it was typed", async () => {
  const onConfirm = vi.fn()
  drawDialog(
    <PropertyAssertionDialog
      isOpen
      title="Add data property assertion"
      isObjectProperty={false}
      initial={{ propertyLabel: "size", propertyIri: iri("size") }}
      onConfirm={onConfirm}
      onCancel={vi.fn()}
    />,
  )
  // The datatype is set while the value is still empty, so typing "7" afterwards must not replace
  // it with a guess.
  await userEvent.selectOptions(screen.getByLabelText("Datatype"), "xsd:integer")
  const value = screen.getByLabelText("Value")
  expect(value.dir).toBe("auto")
  await userEvent.type(value, "7")
  await userEvent.click(button("OK"))
  expect(onConfirm).toHaveBeenCalledWith(
    expect.objectContaining({ targetLabel: "7", datatype: "xsd:integer", language: "" }),
  )
})

test("a value gets the datatype that its property asks for, and a text its language", async () => {
  const onConfirm = vi.fn()
  // These two differ in what they ask for: "weight" wants an integer, "motto" a text with a
  // language.
  const weight = { ...property("weight"), valueDatatype: expandPrefixedName("xsd:integer") }
  const motto = { ...property("motto"), valueDatatype: expandPrefixedName("rdf:langString") }
  drawDialog(
    <PropertyAssertionDialog
      isOpen
      title="Add data property assertion"
      isObjectProperty={false}
      dataPropertiesTree={[property("size", "size", [weight, motto])]}
      onConfirm={onConfirm}
      onCancel={vi.fn()}
    />,
  )
  await userEvent.click(row("motto"))
  await userEvent.type(screen.getByLabelText("Value"), "4")
  await userEvent.click(button("OK"))
  await screen.findByText("Say which language the value is in, such as “en”.")
  // The refusal moves the focus to the missing field, which is why the next keys can be typed
  // without a click.
  expect(document.activeElement).toBe(screen.getByLabelText(/Language Tag/))
  await userEvent.keyboard("la")
  // Without clearing, the "4" would stay and the value at the end would be "442".
  await userEvent.clear(screen.getByLabelText("Value"))
  // A datatype chosen by hand gives way when a property with its own `valueDatatype` is picked:
  // xsd:boolean becomes xsd:integer with the click on "weight".
  await userEvent.selectOptions(screen.getByLabelText("Datatype"), "xsd:boolean")
  await userEvent.click(row("weight"))
  // Enter leads from the property to its value, and confirms that.
  await userEvent.keyboard("{Enter}42{Enter}")
  // The "la" typed for "motto" must not come along, since an integer carries no language.
  expect(onConfirm).toHaveBeenCalledWith(
    expect.objectContaining({
      propertyIri: iri("weight"),
      targetLabel: "42",
      datatype: "xsd:integer",
      language: "",
    }),
  )
})

test("individuals: none is enough where none is asked for, and deleting one asks first", async () => {
  const onConfirm = vi.fn()
  const onDeleteIndividual = vi.fn(async () => {})
  drawDialog(
    <IndividualSelectorDialog
      {...frame}
      individuals={["Anna", "Ben"].map(name => ({ id: iri(name), label: name }))}
      excludeIndividualIds={[iri("Ben")]}
      minSelection={0}
      onDeleteIndividual={onDeleteIndividual}
      onConfirm={onConfirm}
    />,
  )
  screen.getByText("1 individual available (1 already added)")
  const search = screen.getByPlaceholderText("Search individuals...")
  // Ben is excluded, so even his full IRI finds nobody. The number already added stays 1, because
  // the search doesn't touch it.
  await userEvent.type(search, iri("Ben"))
  await screen.findByText("0 individuals available (1 already added)")
  await userEvent.clear(search)
  await screen.findByRole("treeitem", { name: "Anna" })
  await userEvent.click(row("Anna"))
  await userEvent.click(button("Delete selected individual"))
  screen.getByText('Are you sure you want to delete "Anna"?')
  expect(onDeleteIndividual).not.toHaveBeenCalled()
  await userEvent.click(button("Delete"))
  // Deleting is asynchronous, so the button is awaited. Anna leaves the selection along with the
  // list, the count falls to 0, and a minimum of 0 still allows confirming.
  await userEvent.click(await screen.findByRole("button", { name: "Add (0)" }))
  expect(onDeleteIndividual).toHaveBeenCalledExactlyOnceWith(iri("Anna"))
  expect(onConfirm).toHaveBeenCalledExactlyOnceWith([])
})

test("a refusal that comes after the dialog was closed is told all the same", async () => {
  const tell = vi.spyOn(notificationService, "error").mockImplementation(() => {})
  // Holds the reject function of the pending confirmation. A promise runs its executor at once, so
  // this is set as soon as the double click has called `onConfirm`.
  let refuse = (_reason: Error) => {}
  const onConfirm = () => new Promise((_, reject) => (refuse = reject))
  drawDialog(<DatatypeRestrictionDialog {...frame} title="size" onConfirm={onConfirm} />)
  await userEvent.dblClick(row("xsd:string"))
  // Unmounting has to come before the rejection: with the dialog gone, the message can only reach
  // the user as a notification.
  cleanup()
  refuse(new Error("The server refuses."))
  await waitFor(() => expect(tell).toHaveBeenCalledWith("Edit Failed", "The server refuses."))
})

test("only the tab that is shown gives the range; arrow keys pass the tabs, a click goes on in one", async () => {
  const onConfirm = vi.fn()
  drawDialog(<DatatypeRestrictionDialog {...frame} title="size" onConfirm={onConfirm} />)
  // The search has the focus.
  await userEvent.keyboard("string")
  // The list is filtered with a delay, so the test waits until a datatype that doesn't match has
  // gone before it clicks.
  await waitFor(() => expect(screen.queryByRole("treeitem", { name: "xsd:integer" })).toBeNull())
  await userEvent.click(row("xsd:string"))
  const tabNamed = (name: string) => screen.getByRole("tab", { name })
  await userEvent.click(tabNamed("Data range expression"))
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole("textbox")))
  // The click on the tab moved the focus into its text field. The arrows change tabs only from a
  // tab, so the focus is put back by hand.
  tabNamed("Data range expression").focus()
  await userEvent.keyboard("{ArrowLeft}{ArrowRight}{ArrowLeft}")
  expect(document.activeElement).toBe(tabNamed("Faceted restriction"))
  await userEvent.click(button("OK"))
  // This is what the faceted tab holds without any input. The xsd:string chosen in the first tab
  // is ignored, because that tab is no longer shown.
  expect(onConfirm).toHaveBeenCalledExactlyOnceWith("xsd:integer[>= 0]")
})
