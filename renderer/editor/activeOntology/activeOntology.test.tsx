/*
 * Checks the rules behind the tab for the ontology header, first as plain functions and then
 * through the rendered tab. The table tests cover prefixes, import badges, counts and axiom texts
 * without rendering anything. The last two tests put a real store into the context, render the tab
 * and drive it by clicks, so that they see both what is on the screen and what the store holds
 * afterwards.
 */
import { act, render, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { expect, test, vi } from "vitest"
import { isStandardPrefix } from "../../core/iriNames.ts"
import { sharedCopy } from "../../core/ontologyCopy.ts"
import { findAxiomFault } from "../../editing/generalAxioms.ts"
import { createEditorScreenStore } from "../model/createEditorScreenStore.ts"
import { EditorScreenContext } from "../model/EditorScreenContext.ts"
import { showOntology } from "../model/testOntology.ts"
import { answerRequests } from "../model/testRequests.ts"
import { ActiveOntologyTab } from "./ActiveOntologyTab.tsx"
import { importResolutionBadge } from "./importResolutionBadge.ts"
import { shownCount } from "./OntologyMetrics.tsx"

// Prefix and namespace have to fit together to the last character: the second row has the right
// prefix with a foreign namespace, the third lacks only the closing "#".
test.each([
  ["owl:", "http://www.w3.org/2002/07/owl#", true],
  ["owl:", "http://example.org/owl#", false],
  ["xsd:", "http://www.w3.org/2001/XMLSchema", false],
  [":", "", false],
])("the prefix %s for %s is a standard one: %s", (prefix, namespace, isStandard) =>
  expect(isStandardPrefix(prefix, namespace)).toBe(isStandard),
)

test("an import is loaded before it has failed, and failed before it is only declared", () => {
  // "a" stands in all three places, "b" in two, "c" in one and "d" in none, so the four labels
  // prove the order of the checks. The empty reason of "b" must lead to the general sentence, not
  // to a blank detail.
  const resolution = { loaded: ["a"], declaredOnly: ["a", "b", "c"], failed: { a: "x", b: "" } }
  const labels = ["a", "b", "c", "d"].map(iri => importResolutionBadge(iri, resolution).label)
  expect(labels).toEqual(["Loaded", "Failed", "Declared only", "Declared"])
  expect(importResolutionBadge("b", resolution).detail).toBe("Import could not be loaded.")
})

test("a zero is a count, a missing count is none", () => {
  const store = createEditorScreenStore()
  store.setState({
    metadata: { axiomCount: 0, annotationPropertyCount: 3 },
    annotationProperties: [{ id: "x", label: "x", type: "AnnotationProperty" }],
  })
  // The parameter type is taken from shownCount itself, so a field that it does not accept fails
  // the type check here.
  const counts = (...fields: Parameters<typeof shownCount>[0][]) =>
    fields.map(field => shownCount(field, store.getState()))
  expect(counts("axiomCount", "tripleCount", "annotationPropertyCount")).toEqual([0, undefined, 3])
  // Once the field is named in availableCounts, the one entry of the list counts and the 3 from
  // the metadata no longer does.
  store.setState({ availableCounts: ["annotationPropertyCount"] })
  expect(counts("annotationPropertyCount")).toEqual([1])
  // Without metadata the list still gives 1, while a field with neither source stays undefined
  // instead of turning into 0.
  store.setState({ metadata: null, availableCounts: [] })
  expect(counts("annotationPropertyCount", "datatypeCount")).toEqual([1, undefined])
})

// The quoted name holds a parenthesis that must not be counted. The text ")A(" has as many closing
// as opening ones, so comparing the two totals would let it pass; the order matters too.
test.each([
  ["A and (B or C)", "D", undefined],
  ["'smile :)' or A", "D", undefined],
  ["(A and B", "D", "Axiom definition has unbalanced parentheses."],
  [")A(", "D", "Axiom definition has unbalanced parentheses."],
  [" ", "D", "Axiom definition cannot be empty."],
  ["A", " ", "Super class IRI cannot be blank."],
])("the axiom %s SubClassOf %s", (subClass, superClass, fault) =>
  expect(findAxiomFault(subClass, superClass)).toBe(fault),
)

test("who may only look sees everything and changes nothing; no link runs a script", async () => {
  const store = createEditorScreenStore()
  const wine = { prefix: "wine:", namespace: "http://x.org/wine#" }
  store.setState({
    currentProjectId: "p",
    copy: sharedCopy("p"),
    userProjectRole: "VIEWER",
    metadata: { ontologyIRI: "javascript:alert(1)" },
    ontologyPrefixes: [wine, { prefix: "owl:", namespace: "http://www.w3.org/2002/07/owl#" }],
    ontologyImports: ["http://x.org/food/"],
  })
  render(
    <EditorScreenContext value={store}>
      <ActiveOntologyTab />
    </EditorScreenContext>,
  )
  // The IRI stays readable as the text of the link, but its address is replaced, since a
  // javascript: address would run on a click.
  expect(screen.getByRole("link", { name: "javascript:alert(1)" }).getAttribute("href")).toBe("#")
  // Some controls are absent for a viewer, and owl: has no delete button, whereas the buttons in
  // the loop below are there and answer with a notice.
  expect(screen.queryByRole("button", { name: "Edit Ontology IRIs" })).toBeNull()
  expect(screen.queryByRole("button", { name: "Delete owl:" })).toBeNull()
  for (const name of ["Add Prefix", "Edit wine:", "Delete wine:"]) {
    // The notice is cleared before each press, else the one from the first button would let the
    // other two pass. The empty dialogs show that nothing was opened.
    store.setState({ accessNotice: null })
    await userEvent.click(screen.getByRole("button", { name }))
    expect(store.getState()).toMatchObject({ accessNotice: "viewer", dialogs: {} })
  }
  // The imports have a tab of their own, so nothing of them can be looked up before it is chosen.
  await userEvent.click(screen.getByRole("tab", { name: "Ontology Imports" }))
  screen.getByText("Ontology Imports (1 import)")
  expect(screen.getAllByText("http://x.org/food/")).toHaveLength(2)
})

test("a header that could not be read is not shown as an empty one, and one without IRIs claims none", async () => {
  // The handler reads this flag on each request, so the same route can fail first and answer on
  // the retry.
  let isBroken = true
  answerRequests({
    "GET /api/ontology/metadata": () => {
      if (isBroken) throw new Error("The disk is full")
      return { ontologyIRI: "http://x.org/wine", classCount: 1 }
    },
  })
  vi.spyOn(console, "error").mockImplementation(() => {})
  const store = createEditorScreenStore()
  showOntology(store, "p")
  // Awaited before rendering, so that the failure is already in the store when the tab first
  // appears.
  await store.getState().retryMetadata()
  render(
    <EditorScreenContext value={store}>
      <ActiveOntologyTab />
    </EditorScreenContext>,
  )
  screen.getByText("The disk is full")
  expect(screen.queryByText("Ontology IRI")).toBeNull()
  isBroken = false
  await userEvent.click(screen.getByRole("button", { name: "Retry" }))
  await screen.findByRole("link", { name: "http://x.org/wine" })
  // The store is changed outside of an event here, so act is needed for React to render before the
  // next lines look. An empty object is a header that was read but names no IRI, unlike the
  // failure above, and both missing IRIs must say so.
  act(() => store.setState({ metadata: {} }))
  expect(screen.getAllByText("Not specified")).toHaveLength(2)
  expect(screen.queryByRole("link")).toBeNull()
})
