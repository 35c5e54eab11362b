/*
 * Checks that four ways of stating a superclass on screen end in the same edit. Each case stores a
 * small ontology, draws the tree, the editor and the dialogs over one store with "Soup bowl"
 * selected, drives one entry of `ways` and reads what went out through a spy on `apiClient.post`.
 * Each way runs with and without the target's row loaded, so that the edit can't depend on what
 * the tree has read.
 */
import { fireEvent, screen, waitFor, within } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { expect, test, vi } from "vitest"
import type { MutationBatch } from "../../protocol/mutations.ts"
import { apiClient } from "../core/apiClient.ts"
import { drawEntityPane } from "../entities/testClassEditor.tsx"
import { ScreenDialogs } from "./dialogs/ScreenDialogs.tsx"
import { EntityPane } from "./layout/EntityPane.tsx"
import { HierarchyPane } from "./layout/HierarchyPane.tsx"
import { createProject, showScreen, startOwnServer, storeFile } from "./model/testScreen.ts"

const iri = (name: string) => `http://x.org/p#${name}`
/**
 * Both labels contain "soup", so one search finds the class to move and its new parent. The labels
 * differ from the names in the IRIs, so "Clear soup" has to be resolved to `:Broth` before it can
 * be sent.
 */
const ontology = `Prefix(:=<http://x.org/p#>) Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)
Ontology(<http://x.org/p>
Declaration(Class(:Bowl)) AnnotationAssertion(rdfs:label :Bowl "Soup bowl")
Declaration(Class(:Broth)) AnnotationAssertion(rdfs:label :Broth "Clear soup")
SubClassOf(:Broth :Food)
)`

/** The tree, the editor and the dialogs of a screen whose tree has read what stands below "Food", or has not. */
async function openSoup(isLoaded: boolean) {
  await startOwnServer()
  const parentProjectId = await createProject("Soup")
  const selectedFileId = await storeFile(parentProjectId, "soup.ofn", ontology)
  const { store, ended } = showScreen({ parentProjectId, selectedFileId, selectedFileName: "soup.ofn" })
  await ended()
  if (isLoaded) await store.getState().toggleNode(iri("Food"))
  // Selects Bowl straight in the store, so the editor has its subject without a click in the tree.
  store.setState({ selectedItem: { id: iri("Bowl"), label: "Soup bowl" } })
  drawEntityPane(
    store,
    <>
      <HierarchyPane />
      <EntityPane />
      <ScreenDialogs />
    </>,
  )
}

const rowIn = (place: HTMLElement, name: string) => within(place).findByRole("treeitem", { name })

/**
 * Types into the first text field inside `place`, so the search field must stand before any other
 * there.
 */
async function search(place: HTMLElement): Promise<void> {
  await userEvent.type(within(place).getAllByRole("textbox")[0]!, "soup")
}

/**
 * Looks for the row inside the dialog only, because the tree behind it can hold a row of the same
 * name.
 */
async function pickInDialog(): Promise<void> {
  const dialog = await screen.findByRole("dialog")
  await search(dialog)
  await userEvent.click(await rowIn(dialog, "Clear soup"))
  await userEvent.click(within(dialog).getByRole("button", { name: "OK" }))
}

async function openDescriptionDialog(): Promise<HTMLElement> {
  const section = await screen.findByRole("region", { name: "SubClass Of" })
  await userEvent.click(within(within(section).getByRole("heading")).getByRole("button"))
  return screen.findByRole("dialog")
}

const ways = {
  async "drag and drop"() {
    await search(document.body)
    // The stub keeps nothing, so the drop can't learn from it which class is dragged.
    const dataTransfer = { setData: () => {} }
    // Looked up before the drag starts, so that the drop follows the drag without a wait.
    const target = await rowIn(document.body, "Clear soup")
    fireEvent.dragStart(await rowIn(document.body, "Soup bowl"), { dataTransfer })
    fireEvent.drop(target, { dataTransfer })
  },
  async "Set parent"() {
    await userEvent.pointer({ keys: "[MouseRight]", target: await rowIn(document.body, "Soup bowl") })
    await userEvent.click(await screen.findByRole("menuitem", { name: "Set parent" }))
    await pickInDialog()
  },
  async "the description's picker"() {
    await openDescriptionDialog()
    await pickInDialog()
  },
  async "a typed expression"() {
    const dialog = within(await openDescriptionDialog())
    await userEvent.click(dialog.getByRole("tab", { name: "Class expression editor" }))
    await userEvent.type(dialog.getByRole("textbox", { name: "Class Expression" }), "Clear soup")
    await userEvent.keyboard("{Control>}{Enter}{/Control}")
  },
}

// Four ways times two loading states give eight cases. The title's two `%s` take the first two
// values, so the function stands last.
test.each(
  Object.entries(ways).flatMap(([name, state]) =>
    [true, false].map(isLoaded => [name, isLoaded, state] as const),
  ),
)("%s states a superclass by the same edit (its row is loaded: %s)", async (_name, isLoaded, state) => {
  await openSoup(isLoaded)
  // The spy replaces nothing: the post still goes out, which the last check needs.
  const post = vi.spyOn(apiClient, "post")
  await state()
  // Retries until exactly one mutation batch was sent. Posts to other addresses are left out, and
  // of the batch only the "add" operations are compared, so it may hold others too.
  const stated = await waitFor(() => {
    const sent = post.mock.calls.filter(([url]) => url.includes("/mutations/"))
    expect(sent).toHaveLength(1)
    return sent.flatMap(([, batch]) => (batch as MutationBatch).ops.filter(({ type }) => /^add/.test(type)))
  })
  expect(stated).toEqual([{ type: "addSubClassOf", iri: iri("Bowl"), target: iri("Broth") }])
  // The request alone is not enough: the section must also show the new parent by its label.
  await within(await screen.findByRole("region", { name: "SubClass Of" })).findByText("Clear soup")
})
