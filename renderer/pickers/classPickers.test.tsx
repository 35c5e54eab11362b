/*
 * Drives the class selection dialogs with simulated keys and clicks and checks what the user sees
 * and what reaches the callbacks. The trees are built by hand, with some classes that claim
 * subclasses not yet loaded, so opening or searching has to fetch them. Requests are answered
 * inside the test, and a flag read at request time lets one fail and the next succeed. Many steps
 * depend on the keyboard focus left by the step before, so their order matters, and results that
 * arrive later are awaited before the next key or click.
 */
import { act, fireEvent, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { type ComponentProps, useState } from "react"
import { expect, test, vi } from "vitest"
import { announceAppliedMutation, publishCommittedChange } from "../core/committedChanges.ts"
import { sharedCopy } from "../core/ontologyCopy.ts"
import { answerRequests } from "../editor/model/testRequests.ts"
import { EntityNames } from "../hierarchy/EntityNames.ts"
import type { ClassItem } from "../ontology/classItem.ts"
import { ClassSelectorDialog } from "./ClassSelectorDialog.tsx"
import { DomainClassSelectorDialog } from "./DomainClassSelectorDialog.tsx"
import { MultiClassSelectorDialog } from "./MultiClassSelectorDialog.tsx"
import { button, drawDialog, row } from "./testDialog.tsx"

const iri = (name: string) => `http://x.org/p#${name}`
/**
 * Passing `undefined` and `true` gives a class that has subclasses but doesn't hold them yet: the
 * `children` key is left out altogether. An empty array is truthy, so it would also count as
 * having children unless the third argument says otherwise.
 */
const node = (name: string, children?: readonly ClassItem[], hasChildren = Boolean(children)): ClassItem => ({
  id: iri(name),
  label: name,
  hasChildren,
  ...(children && { children }),
})
const tree = [node("Thing", [node("Food", undefined, true), node("Dessert", undefined, true)])]

/**
 * `props` is spread last, so a test can replace the tree or the callbacks given here as well as
 * add to them.
 */
function openPicker(props: Partial<ComponentProps<typeof ClassSelectorDialog>>): void {
  drawDialog(
    <ClassSelectorDialog isOpen classHierarchy={tree} onSelect={vi.fn()} onClose={vi.fn()} {...props} />,
  )
}

const shown = (name: string) => screen.findByRole("treeitem", { name })

// Each `wrap` puts the same array into another reply shape. The rest of the test is identical, so
// a shape that the picker cannot unpack fails at the wait for "Pie".
test.each([
  ["a list", (list: unknown) => list],
  ["a list in data", (data: unknown) => ({ data })],
  ["a list in classes", (classes: unknown) => ({ classes })],
])("subclasses come as %s, and a failed request can be repeated", async (_, wrap) => {
  let isDown = true
  answerRequests({
    "GET /api/ontology/classes/children/p1": ({ params }) => {
      if (isDown) throw new Error("No connection.")
      return wrap(params.parentIri === iri("Food") ? [node("Pie")] : [])
    },
  })
  openPicker({ copy: sharedCopy("p1") })
  await userEvent.click(await shown("Food"))
  await userEvent.keyboard("{ArrowRight}")
  await screen.findByText(/subclasses of “Food” could not be loaded: No connection/)
  // The handler reads the flag when a request comes in, so it must change before the keys that
  // open Food again.
  isDown = false
  await userEvent.keyboard("{ArrowLeft}{ArrowRight}{ArrowRight}")
  await shown("Pie")
  // `queryByText` gives null where `getByText` would throw, which makes it fit for checking that
  // the message is gone.
  expect(screen.queryByText(/could not be loaded/)).toBeNull()
})

test("classes are called in a picker as in the tree, also those that only the picker has loaded", async () => {
  answerRequests({ "GET /api/ontology/classes/children/p1": () => [node("c_1")] })
  const readNames = vi.fn()
  // The second class isn't in `tree`; it comes only with the reply above, labelled "c_1". A row
  // called "Torte" therefore shows that the name was taken from this map and not from the label.
  const annotationValues = { [iri("Food")]: "Speisen", [iri("c_1")]: "Torte" }
  drawDialog(
    <EntityNames value={{ displayMode: "annotation", customTemplate: "", annotationValues, readNames }}>
      <ClassSelectorDialog
        isOpen
        classHierarchy={tree}
        copy={sharedCopy("p1")}
        onSelect={vi.fn()}
        onClose={vi.fn()}
      />
    </EntityNames>,
  )
  await userEvent.click(await shown("Speisen"))
  await userEvent.keyboard("{ArrowRight}{ArrowRight}")
  await userEvent.click(await shown("Torte"))
  expect(screen.getByText(/^Selected:/).textContent).toBe("Selected: Torte")
  // Calls made before the subclasses arrived cannot contain this IRI, so it is the last call that
  // counts.
  expect(readNames.mock.lastCall?.[0]).toContain(iri("c_1"))
})

test("a class that is made in a picker is chosen there", async () => {
  const onSelect = vi.fn()
  const { id, label } = node("Soup")
  // The callback ignores what was typed and gives back the prepared class, so the IRI to wait for
  // is known beforehand.
  openPicker({ onAddClass: async () => ({ id, label }), onSelect })
  await userEvent.click(await shown("Food"))
  await userEvent.click(screen.getByRole("button", { name: /subclass/i }))
  await userEvent.keyboard("Soup{Enter}")
  // Making the class is asynchronous. Clicking OK before its IRI is on the screen could still
  // confirm Food, which was selected first.
  await screen.findByText(id)
  await userEvent.click(button("OK"))
  expect(onSelect).toHaveBeenCalledWith(expect.objectContaining({ id, label }))
})

test("a class that was never loaded is found by its name, and the picker waits for the edit", async () => {
  let isDown = true
  answerRequests({
    "GET /api/ontology/search/p1": () => {
      if (isDown) throw new Error("No connection.")
      // `classWays` holds the found class and the classes above it, each with its parents. Pie
      // names both Food and Dessert, and these name Thing, so there are two ways down to Pie and
      // two rows for it.
      return {
        groups: { CLASS: [{ id: iri("Pie"), label: "Pie" }] },
        classWays: [
          { ...node("Pie"), parents: [iri("Food"), iri("Dessert")] },
          { ...node("Food", undefined, true), parents: [iri("Thing")] },
          { ...node("Dessert", undefined, true), parents: [iri("Thing")] },
        ],
      }
    },
  })
  const onClose = vi.fn()
  const onSelect = vi.fn(async (_: ClassItem) => {})
  // Only the first call is refused. The second falls back to the function above and resolves,
  // which lets the dialog close.
  onSelect.mockRejectedValueOnce(new Error("The server refuses."))
  openPicker({ copy: sharedCopy("p1"), onSelect, onClose })
  await userEvent.keyboard("pi")
  await screen.findByText(/could be searched: No connection/)
  isDown = false
  // One more letter changes the text from "pi" to "pie" and so starts a new search, now that the
  // handler answers.
  await userEvent.keyboard("e")
  await waitFor(() => expect(screen.getAllByRole("treeitem", { name: "Pie" })).toHaveLength(2))

  // The first Enter leads from the search field into the tree, the second confirms the class found
  // there.
  await userEvent.keyboard("{Enter}{Enter}")
  await screen.findByText("The server refuses.")
  expect(onClose).not.toHaveBeenCalled()
  // The IRI is still displayed after the refusal, so the choice is kept and OK can send it again
  // without a new pick.
  screen.getByText(iri("Pie"))
  await userEvent.click(screen.getByRole("button", { name: "OK" }))
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce())
  expect(onSelect.mock.calls.map(([{ id }]) => id)).toEqual([iri("Pie"), iri("Pie")])
})

test("a deleted class leaves what a search has found, an edited one stays", async () => {
  answerRequests({
    "GET /api/ontology/search/p1": () => ({
      groups: { CLASS: [{ id: iri("Pie"), label: "Pie" }] },
      classWays: [{ ...node("Pie"), parents: [iri("Thing")] }],
    }),
  })
  openPicker({ copy: sharedCopy("p1") })
  await userEvent.keyboard("pie")
  await screen.findByRole("treeitem", { name: "Pie" })
  const edited = { projectId: "p1", draft: false, entityIRIs: [iri("Pie")] }
  // These calls come from outside any user event, so `act` makes React finish the updates before
  // the next line looks at the rows. The edits have to precede the deletion, as afterwards there
  // would be no Pie left to keep.
  act(() => {
    publishCommittedChange({ ...edited, direction: "APPLY", isRemote: true })
    publishCommittedChange({ ...edited, direction: "UNDO" })
  })
  screen.getByRole("treeitem", { name: "Pie" })
  act(() => announceAppliedMutation("p1", [{ type: "deleteClass", iri: iri("Pie") }], undefined, false))
  await waitFor(() => expect(screen.queryByRole("treeitem", { name: "Pie" })).toBeNull())
})

test("a key that follows at once confirms what the search has found", async () => {
  const onSelect = vi.fn()
  openPicker({ onSelect })
  // Enter is fired in the very moment the tree gets the focus, which leaves no time for a later
  // render to prepare the choice. The `focus` event does not bubble, so the listener sits on the
  // tree itself.
  screen.getByRole("tree").addEventListener("focus", ({ currentTarget }) => {
    fireEvent.keyDown(currentTarget as Element, { key: "Enter" })
  })
  await userEvent.keyboard("food{Enter}")
  await waitFor(() => expect(onSelect).toHaveBeenCalledOnce())
  expect(onSelect.mock.calls[0]?.[0]).toMatchObject({ label: "Food" })
})

test("several classes: one under two parents counts once, and one that is not loaded stays", async () => {
  // The same object goes under both parents, so its two rows share one id.
  const pie = node("Pie")
  const onConfirm = vi.fn()
  drawDialog(
    <MultiClassSelectorDialog
      isOpen
      classHierarchy={[node("Food", [pie]), node("Dessert", [pie])]}
      excludeClassIds={[iri("Dessert")]}
      minSelection={2}
      initialSelectedIds={[iri("Far"), "http://y.org#Far"]}
      onConfirm={onConfirm}
      onClose={vi.fn()}
    />,
  )
  // Of two classes with one name the right one goes.
  await userEvent.click(button("Remove Far http://y.org#Far"))
  // Two classes were selected at the start and one was removed, which is below the minimum of 2.
  expect(button("Add (1)").disabled).toBe(true)
  await userEvent.click(screen.getAllByRole("treeitem", { name: "Pie" })[1]!)
  await userEvent.click(row("Dessert"))
  // Choosing the row under Dessert also checks the one under Food. The click on Dessert itself
  // adds nothing, because it is excluded.
  expect(screen.getAllByRole("checkbox", { name: "Pie", checked: true })).toHaveLength(2)
  // The arrows only move; the space bar chooses.
  await userEvent.keyboard("{Home} {ArrowDown}")
  // Home goes to Food and the space bar checks it. Had the following arrow toggled Pie, only Far
  // and Food would be selected, and removing Food would leave one instead of two.
  expect(button("Remove Food")).toBeTruthy()
  await userEvent.click(button("Remove Food"))
  await userEvent.click(button("Add (2)"))
  expect(onConfirm.mock.lastCall?.[0].map(({ id }: ClassItem) => id)).toEqual([iri("Far"), iri("Pie")])
})

/** The opener loads the children of a class into its own tree. */
function GrowingTree({ onConfirm }: { readonly onConfirm: () => Promise<void> }) {
  // Food starts as a class with unloaded children. Toggling it replaces the whole array, and the
  // expanded ids are worked out from whether the children are there, so growing and opening happen
  // in one render.
  const [hierarchy, setHierarchy] = useState([node("Food", undefined, true)])
  return (
    <DomainClassSelectorDialog
      isOpen
      classHierarchy={hierarchy}
      externalExpandedNodes={hierarchy[0]?.children ? [iri("Food")] : []}
      onToggleNode={async () => setHierarchy([node("Food", [node("Pie"), node("Soup")])])}
      selectedDomains={[iri("Pie")]}
      onConfirm={onConfirm}
      onClose={vi.fn()}
    />
  )
}

test("a domain: what is there cannot be taken, and a tree that grows takes nothing away", async () => {
  // Confirming always fails, so the dialog stays open and the typed IRI can still be checked
  // afterwards.
  const onConfirm = vi.fn(async () => {
    throw new Error("This is no class.")
  })
  drawDialog(<GrowingTree onConfirm={onConfirm} />)
  await userEvent.click(screen.getByRole("tab", { name: "Edit raw IRI" }))
  await userEvent.keyboard("urn:pie")
  await userEvent.click(screen.getByRole("tab", { name: "Select Class" }))
  await userEvent.click(button("Expand"))
  await userEvent.dblClick(await shown("Pie"))
  // Pie is already among the selected domains, so neither the double click nor OK may hand it
  // over, although "urn:pie" is waiting in the other tab.
  expect(onConfirm).not.toHaveBeenCalled()
  expect(button("OK").disabled).toBe(true)
  await userEvent.click(screen.getByRole("tab", { name: "Edit raw IRI" }))
  await userEvent.click(button("OK"))
  await screen.findByText("This is no class.")
  expect(onConfirm).toHaveBeenCalledExactlyOnceWith("urn:pie")
  expect(screen.getByDisplayValue("urn:pie")).toBeTruthy()
  // Escape with unsaved input asks first, and "Keep editing" returns to the unchanged text.
  await userEvent.keyboard("{Escape}")
  await userEvent.click(button("Keep editing"))
  expect(screen.getByDisplayValue("urn:pie")).toBeTruthy()
})
