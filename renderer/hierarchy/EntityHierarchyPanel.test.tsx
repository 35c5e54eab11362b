/*
 * Tests the tree panel for classes, properties and individuals by rendering it with a small
 * made-up hierarchy and acting on it with mouse and keys. The panel gets its data and its
 * selection through props and reports wishes through callbacks, so a test plays the parent: it
 * acts, checks the callbacks, and redraws with the props that a parent would now pass. Nothing
 * changes in the tree merely because a callback was called. Session and collaboration are real
 * objects made anew for each drawing, which lets tests set locks and watch the published cursor.
 */
import { act, cleanup, render, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { expect, test, vi } from "vitest"
import { firePageEvent } from "../../protocol/pageEvents.ts"
import { CollaborationContext } from "../collaboration/CollaborationContext.tsx"
import { createCollaboration } from "../collaboration/createCollaboration.ts"
import { AuthContext } from "../core/AuthContext.tsx"
import { notificationService } from "../core/notificationService.ts"
import { createSession } from "../core/session.ts"
import { owlThing } from "../ontology/classItem.ts"
import { type HierarchyNode, loadMoreId } from "../ontology/HierarchyNode.ts"
import { EntityHierarchyPanel } from "./EntityHierarchyPanel.tsx"
import type { EntityHierarchyPanelProps } from "./hierarchyPanelProps.ts"

/**
 * The id follows from the name alone, so two calls with one name describe the same entity even
 * though they are different objects. Tests use this to pass a selection such as node("Soup")
 * without taking it from the tree.
 */
const node = (name: string, ...children: HierarchyNode[]): HierarchyNode => ({
  id: `http://x.org/p#${name}`,
  label: name,
  children,
  hasChildren: children.length > 0,
})
const idOf = (name: string) => node(name).id
const pie = node("Pie")
/**
 * Pie is one object under two parents, which gives it two rows with one id. Many tests below rest
 * on this: an id does not say which row is meant.
 */
const tree = [node("Thing", node("Food", pie, node("Soup")), node("Dessert", pie))]

/**
 * Later spreads win: the defaults come first, then the mocks, then the props of the test, then
 * those of a redraw. A redraw starts again from the first props and not from the previous redraw,
 * so anything that a redraw set must be repeated in the next one to last.
 */
function drawPanel(props: Partial<EntityHierarchyPanelProps<HierarchyNode>> = {}) {
  const session = createSession()
  const collaboration = createCollaboration(session)
  // The spy has to be in place before the panel is rendered, so that no early call escapes it.
  const publishCursor = vi.spyOn(collaboration.operations, "publishCursor")
  const calls = {
    onRenameItem: vi.fn(),
    onAddItem: vi.fn(),
    onViewModeChange: vi.fn(),
    onSearchQueryChange: vi.fn(),
    onViewOnlyAction: vi.fn(),
    onLoadMoreTopLevel: vi.fn(),
  }
  const draw = (more: typeof props = {}) => (
    <AuthContext value={session}>
      <CollaborationContext value={collaboration}>
        <EntityHierarchyPanel
          entitiesTab="Classes"
          filteredData={tree}
          expandedNodes={["Thing", "Food", "Dessert"].map(idOf)}
          {...calls}
          {...props}
          {...more}
        />
      </CollaborationContext>
    </AuthContext>
  )
  const { rerender } = render(draw())
  return { ...calls, collaboration, publishCursor, redraw: (more: typeof props) => rerender(draw(more)) }
}

/**
 * Labels of the visible rows from top to bottom; children of collapsed nodes are missing. It
 * throws if there is no row at all.
 */
const rows = () => screen.getAllByRole("treeitem").map(row => row.getAttribute("aria-label"))

test("a class with two parents is chosen under the one that the user sees", async () => {
  const onSelectItem = vi.fn()
  drawPanel({ onSelectItem, onMakeSiblingsDisjoint: () => {} })
  // The second match is the row under Dessert, as rows come in document order. The parent passed
  // on must be Dessert, because "siblings" means something different under Food.
  const [, inDessert] = screen.getAllByRole("treeitem", { name: "Pie" })
  await userEvent.pointer({ keys: "[MouseRight]", target: inDessert! })
  await userEvent.click(screen.getByRole("menuitem", { name: "Make Siblings Disjoint" }))
  expect(onSelectItem).toHaveBeenLastCalledWith(pie, idOf("Dessert"))
})

test("rows that are named by an annotation stand in the order of these names", () => {
  // Dessert has no annotation and keeps its label, which sorts before "Speisen". Within Food the
  // order turns round: "Torte 9" precedes "Torte 10", since digits are compared as numbers; a
  // comparison letter by letter would put the 10 first.
  const annotationValues = { [idOf("Food")]: "Speisen", [idOf("Pie")]: "Torte 10", [idOf("Soup")]: "Torte 9" }
  drawPanel({ displayMode: "annotation", annotationValues })
  expect(rows()).toEqual(["Thing", "Dessert", "Torte 10", "Speisen", "Torte 9", "Torte 10"])
})

test("a picker says by their labels which properties mean the same", () => {
  const closeTo = { iri: idOf("RO_2"), type: "objectProperty", label: "close to" } as const
  // Three ways of naming an equivalent: an IRI with a known label, the same IRI inside inverse(),
  // where only the inner part is replaced, and one without an entry in names, which falls back to
  // the end of its IRI, "by".
  const near = {
    ...node("near"),
    equivalentProperties: [closeTo.iri, `inverse(${closeTo.iri})`, idOf("by")],
    names: { [closeTo.iri]: closeTo },
  }
  drawPanel({ entitiesTab: "ObjectProperties", filteredData: [near], hideToolbarActions: true })
  expect(rows()).toEqual(["near ≡ close to, inverse(close to), by"])
})

// Enter and Tab both commit, and spaces around the name are trimmed. Escape, an unchanged name and
// a blank one close the field without a call. The typed text replaces the old label, so the result
// is "Flan" and not "SoupFlan".
test.each([
  ["Flan{Enter}", "Flan"],
  ["  Flan {Enter}", "Flan"],
  ["Flan{Tab}", "Flan"],
  ["Flan{Escape}", null],
  ["{Enter}", null],
  ["  {Enter}", null],
])("renaming with %o", async (keys, label) => {
  const { onRenameItem } = drawPanel()
  await userEvent.dblClick(screen.getByText("Soup"))
  await userEvent.keyboard(keys)
  expect(screen.queryByRole("textbox", { name: "New label" })).toBeNull()
  expect(onRenameItem.mock.calls).toEqual(label ? [[idOf("Soup"), label]] : [])
})

test("the field for a new name is there before the next key", () => {
  drawPanel()
  // Nothing is awaited between the event and the check. The field must have the focus as soon as
  // the event returns, or the first letters typed would go elsewhere.
  firePageEvent("triggerRename", { itemId: idOf("Soup") })
  expect(document.activeElement).toBe(screen.getByRole("textbox", { name: "New label" }))
})

test("whoever followed a link, which is gone with its entity, goes on in the tree", () => {
  const { redraw } = drawPanel()
  // Leaves the focus on no element in particular, as happens when a focused link is removed from
  // the page. The new selection must then bring it to the tree, so that arrow keys work.
  screen.getByRole("tree").blur()
  redraw({ selectedItem: node("Soup") })
  expect(document.activeElement).toBe(screen.getByRole("tree"))
})

test("a class that stands in two rows is renamed in the one that was pressed", async () => {
  const { onRenameItem } = drawPanel()
  // Both rows share an id, so the panel has to remember the row as well. One field appears, and
  // the other row still shows "Pie" as text.
  await userEvent.dblClick(screen.getAllByText("Pie")[1]!)
  expect(screen.getAllByRole("textbox", { name: "New label" })).toHaveLength(1)
  expect(screen.getAllByText("Pie")).toHaveLength(1)
  await userEvent.keyboard("Tart{Enter}")
  expect(onRenameItem.mock.calls).toEqual([[idOf("Pie"), "Tart"]])
})

test.each([
  ["is renamed when it comes into the tree", "Cake", 1],
  ["is not, once the user has gone on", "Soup", 0],
])("a class that is still to come %s", async (_, selected, fields) => {
  const { redraw } = drawPanel({ selectedItem: node("Cake") })
  // Cake is selected but has no row yet, so the wish to rename it has to wait. The next redraw
  // either keeps Cake selected or moves to Soup, which drops the wish; only then does the row
  // arrive.
  await userEvent.keyboard("{F2}")
  redraw({ selectedItem: node(selected) })
  redraw({ selectedItem: node("Cake"), filteredData: [node("Thing", node("Cake"))] })
  expect(screen.queryAllByRole("textbox", { name: "New label" })).toHaveLength(fields)
})

test("what somebody else edits is not renamed", async () => {
  const warn = vi.spyOn(notificationService, "warning").mockImplementation(() => {})
  const onChangeEntityIri = vi.fn()
  const { collaboration, onRenameItem } = drawPanel({ onChangeEntityIri })
  // The lock belongs to another user and runs for a minute from now, so it is still valid
  // throughout the test.
  const lock = { nodeId: idOf("Soup"), userId: "u2", username: "Ben", expiresAt: Date.now() + 60_000 }
  act(() => collaboration.store.setState({ locks: new Map([[lock.nodeId, lock]]) }))
  await userEvent.dblClick(screen.getByText("Soup"))
  expect(warn).toHaveBeenCalledWith("Locked", "Ben is currently editing this — try again shortly.")
  expect(onRenameItem).not.toHaveBeenCalled()
  await userEvent.pointer({ keys: "[MouseRight]", target: screen.getByText("Soup") })
  // The menu still offers the change, but choosing it brings a second warning instead of the
  // callback; both ways of changing an entity must ask for the lock.
  await userEvent.click(screen.getByRole("menuitem", { name: /^Change IRI/ }))
  expect(warn).toHaveBeenCalledTimes(2)
  expect(onChangeEntityIri).not.toHaveBeenCalled()
})

test("what comes with the language keeps its name", async () => {
  const warn = vi.spyOn(notificationService, "warning").mockImplementation(() => {})
  // Uses the real id of the built-in class, since the ids made by node() lie in an ordinary
  // namespace.
  drawPanel({ filteredData: [{ id: owlThing, label: "owl:Thing" }] })
  await userEvent.dblClick(screen.getByText("owl:Thing"))
  expect(screen.queryByRole("textbox", { name: "New label" })).toBeNull()
  expect(warn).toHaveBeenCalledWith("Not Renamed", '"owl:Thing" is built into OWL and keeps its name.')
})

test("others no longer see somebody at a class that is gone", async () => {
  const { publishCursor, redraw } = drawPanel()
  // The click publishes the position at once, and the redraw that confirms the selection must not
  // publish it again. Losing the selection sends an empty id, so two calls are expected in total.
  await userEvent.click(screen.getByText("Soup"))
  redraw({ selectedItem: node("Soup") })
  redraw({ selectedItem: null })
  expect(publishCursor.mock.calls.map(([id]) => id)).toEqual([idOf("Soup"), ""])
})

test("a class under two parents says so, as long as both rows are there", () => {
  const { redraw } = drawPanel()
  expect(rows()).toEqual(["Thing", "Food", "Pie", "Soup", "Dessert", "Pie"])
  expect(screen.getAllByTitle(/multiple parent classes/)).toHaveLength(2)
  // With Dessert collapsed, Pie has one visible row left and the hint goes, although the class
  // still has two parents in the data.
  redraw({ expandedNodes: ["Thing", "Food"].map(idOf) })
  expect(screen.queryAllByTitle(/multiple parent classes/)).toHaveLength(0)
})

test("letters switch the view, unless they are typed somewhere", async () => {
  const { onViewModeChange, onSearchQueryChange } = drawPanel()
  // The text contains an "i", which would switch to the inferred view if the shortcut listened
  // while a field has the focus. The search is reported once with "pi" and not for each letter,
  // hence the waiting.
  await userEvent.type(screen.getByPlaceholderText("Search classes..."), "pi")
  await waitFor(() => expect(onSearchQueryChange.mock.calls).toEqual([["pi"]]))
  expect(onViewModeChange).not.toHaveBeenCalled()
  await userEvent.click(screen.getByText("Soup"))
  await userEvent.keyboard("i")
  expect(onViewModeChange.mock.calls).toEqual([["inferred"]])
  // Two more places where letters must not switch the view: a focused list, which may use them
  // itself, and any time a dialog is open, even with the focus in the tree. The count of one at
  // the end covers both.
  render(<div role="listbox" tabIndex={0} aria-label="Datatypes" />)
  screen.getByRole("listbox").focus()
  await userEvent.keyboard("ia")
  render(<div role="dialog" />)
  screen.getByRole("tree").focus()
  await userEvent.keyboard("ia")
  expect(onViewModeChange).toHaveBeenCalledOnce()
})

test("keys do what the buttons do, but never while something is typed", async () => {
  vi.spyOn(document, "hasFocus").mockReturnValue(true)
  const { onAddItem, redraw } = drawPanel()
  await userEvent.type(screen.getByPlaceholderText("Search classes..."), "{Control>}e{/Control}")
  expect(onAddItem).not.toHaveBeenCalled()
  await userEvent.click(screen.getByText("Soup"))
  // With the control key held down, "e" adds a subclass and "/" a sibling.
  await userEvent.keyboard("{Control>}e/{/Control}")
  expect(onAddItem.mock.calls).toEqual([["subclass"], ["sibling"]])
  // On the tab for object properties the same key leaves onAddItem alone, so the count stays at
  // two.
  redraw({ entitiesTab: "ObjectProperties" })
  await userEvent.keyboard("{Control>}e{/Control}")
  expect(onAddItem).toHaveBeenCalledTimes(2)
})

test("readers learn why they cannot edit, also where there is nothing yet", async () => {
  const { onViewOnlyAction, onAddItem, onRenameItem, redraw } = drawPanel({ isViewOnly: true })
  await userEvent.click(screen.getByRole("button", { name: "Add subclass" }))
  await userEvent.dblClick(screen.getByText("Soup"))
  // An empty tab has no rows, but its button for a first entity must explain itself too. That
  // makes three attempts and three explanations, with no edit getting through.
  redraw({ entitiesTab: "Individuals", filteredData: [] })
  await userEvent.click(screen.getByRole("button", { name: "Create a new Individual" }))
  expect(onViewOnlyAction).toHaveBeenCalledTimes(3)
  expect([...onAddItem.mock.calls, ...onRenameItem.mock.calls]).toEqual([])
})

// The number is what remains: 12,000 less the one loaded is 11,999, written with a separator. A
// total of 0 gives no usable remainder, so the text leaves the number out.
test.each([
  [12_000, "Load 11,999 more classes"],
  [0, "Load more classes"],
])("of %i classes one is loaded", async (topLevelTotal, text) => {
  // This row is recognised by its id; its text on screen is made by the panel.
  const more = { id: loadMoreId, label: "" }
  const { onLoadMoreTopLevel } = drawPanel({ filteredData: [node("Thing", pie, more)], topLevelTotal })
  await userEvent.click(screen.getByRole("button", { name: text }))
  expect(onLoadMoreTopLevel).toHaveBeenCalledOnce()
})

test("keys lead from the search field to the hit of that very name and back out of the search", async () => {
  const onSelectItem = vi.fn()
  const { onSearchQueryChange, redraw } = drawPanel({ onSelectItem })
  const field = screen.getByPlaceholderText("Search classes...")
  // Enter is pressed before there are any matches, so the panel has to remember it and select once
  // the answer for that text comes.
  await userEvent.type(field, "pie{Enter}")
  expect(onSearchQueryChange).toHaveBeenLastCalledWith("pie")
  expect(onSelectItem).not.toHaveBeenCalled()
  // The answer comes later.
  redraw({ onSelectItem, searchQuery: "pie", matchedText: "pie", matches: [node("Soup"), pie] })
  await waitFor(() => expect(onSelectItem).toHaveBeenCalledExactlyOnceWith(pie, idOf("Food")))
  expect(document.activeElement).toBe(screen.getByRole("tree"))
  await userEvent.type(field, "{Escape}")
  await waitFor(() => expect(onSearchQueryChange).toHaveBeenLastCalledWith(""))
  // The focus returns to the tree only after the parent has passed the emptied search back.
  redraw({ onSelectItem, searchQuery: "" })
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole("tree")))
})

test("a tree is found as it was left, unless something else was selected meanwhile", () => {
  const onLeavePlace = vi.fn()
  const { redraw } = drawPanel({ selectedItem: node("Soup"), onLeavePlace })
  screen.getByRole("tree").scrollTop = 70
  // The place is reported under the tab being left, "Classes", and not the one being opened. It
  // carries the selected id, so that a later return can tell whether the place still fits.
  redraw({ onLeavePlace, entitiesTab: "ObjectProperties" })
  const place = { top: 70, selectedId: idOf("Soup") }
  expect(onLeavePlace.mock.calls).toEqual([["Classes", place]])
  redraw({ place, selectedItem: node("Soup") })
  expect(screen.getByRole("tree").scrollTop).toBe(70)
  redraw({ entitiesTab: "ObjectProperties" })
  // Pie is not the entity stored with the place, so the old scroll position is dropped and the
  // tree starts at 0.
  redraw({ place, selectedItem: pie })
  expect(screen.getByRole("tree").scrollTop).toBe(0)
})

test("a tree scrolls to what was selected already when that is to be seen again", () => {
  const shown = vi.spyOn(Element.prototype, "scrollIntoView")
  const { redraw } = drawPanel({ selectedItem: pie })
  // Forgets the scrolling of the first drawing, so that what follows counts only the redraws.
  shown.mockClear()
  redraw({ selectedItem: pie, viewMode: "asserted" })
  expect(shown).not.toHaveBeenCalled()
  // Selection and data are the same as before; the changed number alone asks for the row to be
  // shown. One row is scrolled to, although Pie has two.
  redraw({ selectedItem: pie, sightings: 1 })
  expect(shown.mock.contexts.map(row => (row as Element).textContent)).toEqual(["Pie"])
  shown.mockRestore()
})

test("the panel keeps the width that somebody gave it", async () => {
  drawPanel()
  screen.getByRole("separator").focus()
  await userEvent.keyboard("{ArrowRight}")
  // Takes the first panel off the page. The second is built from nothing, so the width can only
  // come from a place outside the component.
  cleanup()
  drawPanel()
  expect(screen.getByRole("separator").getAttribute("aria-valuenow")).toBe("336")
})

test("what was renamed stays in sight when it moves to its place among the others", () => {
  const { redraw } = drawPanel({ madeRowId: pie.id })
  // Set after the first drawing, so only the move is recorded. Pie goes from before Soup to after
  // it, and its row must be scrolled to because madeRowId names it.
  const shown = vi.spyOn(Element.prototype, "scrollIntoView")
  redraw({ filteredData: [node("Thing", node("Food", node("Soup"), pie))] })
  expect(shown.mock.contexts.map(row => (row as Element).textContent)).toEqual(["Pie"])
})

test("the menu key opens the menu of the selected row", async () => {
  drawPanel({ selectedItem: node("Soup"), onMakeSiblingsDisjoint: () => {} })
  screen.getByRole("tree").focus()
  // Shift and F10 together are the usual substitute for the menu key. The menu is named after its
  // row, which shows that it belongs to the selection and not to the first row.
  await userEvent.keyboard("{Shift>}{F10}{/Shift}")
  expect(screen.getByRole("menu", { name: "Actions for Soup" })).toBeTruthy()
})

test("rows tell their place, and entities of one name by which prefix they differ", () => {
  const other = { id: "http://y.org/Soup", label: "Soup" }
  const prefixes = [{ prefix: "y:", namespace: "http://y.org/" }]
  drawPanel({ filteredData: [node("Thing", pie, node("Soup"), other)], prefixes })
  const last = screen.getAllByRole("treeitem").at(-1)
  // Place and size count the siblings under Thing, which are three, and not the four visible rows.
  expect([last?.getAttribute("aria-posinset"), last?.getAttribute("aria-setsize")]).toEqual(["3", "3"])
  // The label and the prefixed name stand side by side without a space in the text content: "Soup"
  // followed by "y:Soup".
  expect(last?.textContent).toBe("Soupy:Soup")
})
