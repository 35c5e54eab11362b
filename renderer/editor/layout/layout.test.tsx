/*
 * Checks the overlay, the status texts, the loading banner and the entity badges. Fake timers
 * replace the clock for each test, so delays and fades are stepped through exactly with `pass`.
 * The banner and badge tests build a real editor store and set just the fields they need, while
 * the overlay is driven by its props.
 */
import { act, render, screen } from "@testing-library/react"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { isDialogOpen } from "../../editing/textFields.ts"
import type { IndividualItem } from "../../ontology/individualItem.ts"
import { createEditorScreenStore } from "../model/createEditorScreenStore.ts"
import { EditorScreenContext } from "../model/EditorScreenContext.ts"
import type { EditorScreenModel } from "../model/types.ts"
import { entityKinds } from "./entityKinds.ts"
import { LoadingSections } from "./LoadingSectionsBanner.tsx"
import { loadingStageText } from "./loadingStageText.ts"
import { OntologyLoadingOverlay } from "./OntologyLoadingOverlay.tsx"

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

/**
 * The async form also lets pending promises run between timers, and `act` applies the resulting
 * React updates before the next check.
 */
const pass = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds))

// Reopens the overlay 200 ms into its 220 ms fade. The counter's interval is never torn down, so
// after 60,200 ms in all it has ticked 60 times and reads "1m 0s".
test("an overlay that closes and soon opens again goes on counting", async () => {
  const { rerender } = render(<OntologyLoadingOverlay isOpen />)
  await pass(59_000)
  screen.getByText("Running: 59s")
  rerender(<OntologyLoadingOverlay isOpen={false} />)
  await pass(200)
  // It still fades out, and the editor has the keyboard already.
  expect(isDialogOpen()).toBe(false)
  rerender(<OntologyLoadingOverlay isOpen />)
  await pass(1000)
  screen.getByText("Running: 1m 0s")
  rerender(<OntologyLoadingOverlay isOpen={false} />)
  // The exact length of the fade: the unmount timer fires at the end of this step.
  await pass(220)
  expect(screen.queryByRole("dialog")).toBeNull()
})

// Place 2 leaves one file ahead, and a progress of 0 must be drawn as "0%" and not taken for
// unknown. The empty failure message then checks the fallback sentence.
test("the overlay tells the place in the queue, and after a failure the way on", () => {
  const { rerender } = render(
    <OntologyLoadingOverlay isOpen queuePosition={2} totalInQueue={5} progress={0} />,
  )
  screen.getByText("Queue #2")
  screen.getByText("1 file ahead")
  screen.getByText("0%")
  rerender(<OntologyLoadingOverlay isOpen failed failureMessage="" onRetry={() => {}} />)
  screen.getByText("Could not open this ontology.")
  screen.getByRole("button", { name: "Try again" })
})

// Covers the order of the rules as well as their words: "Uploading" contains "loading", so the
// upload check has to come before the stage list. "Almost there" fits no rule and passes through,
// and undefined gets the general text.
test.each([
  ["Loading class tree…", "Loading ontology data…"],
  ["Uploading: 5%", "Uploading: 5%"],
  ["Detecting format", "Detecting format…"],
  ["Building hierarchy", "Building class index…"],
  ["Almost there", "Almost there"],
  [undefined, "Processing ontology…"],
])("the status %o reads %o", (status, text) => expect(loadingStageText(status)).toBe(text))

/**
 * Returns the store, so that a test can change the model after the first render.
 */
function drawSections(model: Partial<EditorScreenModel>) {
  const store = createEditorScreenStore()
  store.setState(model)
  render(
    <EditorScreenContext value={store}>
      <LoadingSections />
    </EditorScreenContext>,
  )
  return store
}
/**
 * Looks among hidden elements too, so a banner that is in the page but out of the accessibility
 * tree is still found. Undefined means there is none.
 */
const banner = () => screen.queryByRole("status", { hidden: true })?.textContent

test("a short load shows no banner, a shown one stays long enough to be read", async () => {
  const store = drawSections({ isLoadingClasses: true, isLoadingProperties: true, isLoadingDatatypes: true })
  // The load ends after 170 ms, before the banner is due; the long wait afterwards shows that it
  // does not turn up late.
  await pass(170)
  act(() =>
    store.setState({ isLoadingClasses: false, isLoadingProperties: false, isLoadingDatatypes: false }),
  )
  await pass(1000)
  expect(banner()).toBeUndefined()

  act(() => store.setState({ isLoadingClasses: true, isLoadingProperties: true, isLoadingDatatypes: true }))
  await pass(200)
  expect(banner()).toContain("Loading classes, properties and datatypes…")
  act(() =>
    store.setState({ isLoadingClasses: false, isLoadingProperties: false, isLoadingDatatypes: false }),
  )
  // 300 ms after the load has ended the banner must still be up and still name the sections,
  // although the model no longer lists any. After another 420 ms it must be gone.
  await pass(300)
  expect(banner()).toContain("datatypes")
  await pass(100)
  await pass(320)
  expect(banner()).toBeUndefined()
})

// On the tab the store starts with, loading metadata is not announced, however long it takes.
// Switching to `ActiveOntology` during the same load brings the banner.
test("the header counts for those who see it", async () => {
  const store = drawSections({ isLoadingMetadata: true })
  await pass(500)
  expect(banner()).toBeUndefined()
  act(() => store.setState({ activeEditorTab: "ActiveOntology" }))
  await pass(500)
  expect(banner()).toContain("Loading ontology metadata…")
})

// Pie stands under both Thing and Food, so the tree holds two entities besides its root. Three
// listed individuals outweigh a metadata count of 2, since a list below its limit is complete.
test("the badges count each entity once, and all of them", () => {
  const leaf = { id: "http://x.org/p#Pie", label: "Pie" }
  const list = (length: number): IndividualItem[] =>
    Array.from({ length }, (_, id) => ({ id: `${id}`, label: "" }))
  const counts = (model: Partial<EditorScreenModel>) => {
    const store = createEditorScreenStore()
    store.setState(model)
    return Object.fromEntries(entityKinds(store.getState()).map(({ id, count }) => [id, count]))
  }
  const thing = { id: "http://www.w3.org/2002/07/owl#Thing", label: "owl:Thing" }
  const tree = [
    { ...thing, children: [leaf, { id: "http://x.org/p#Food", label: "Food", children: [leaf] }] },
  ]
  expect(
    counts({ classHierarchy: tree, individuals: list(3), metadata: { individualCount: 2 } }),
  ).toMatchObject({
    Classes: 2,
    Individuals: 3,
  })
  // A list at its limit is no longer proof of the total, so the 12,000 of the metadata wins over
  // 10,000 entries. For classes the known 5 wins over the 2 in the tree.
  const cut = { individuals: list(10_000), metadata: { classCount: 5, individualCount: 12_000 } }
  expect(counts({ classHierarchy: tree, ...cut })).toMatchObject({ Classes: 5, Individuals: 12_000 })
})
