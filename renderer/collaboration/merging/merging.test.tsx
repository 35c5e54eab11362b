/*
 * Tests the merge wizard from the outside and its small helpers through tables of input and
 * expected output. The component is driven by its buttons and radios, while `apiClient.request` is
 * replaced by one mock. The tests queue that mock's answers in the order in which the wizard asks,
 * so a change that sends an extra request would take an answer meant for a later step. What counts
 * is the text on screen, the form that was sent and the call to `onMergeComplete`.
 */
import { render, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { MergeAnalysis, MergeConflict, MergeResult } from "../../../protocol/routes/merging.ts"
import { ApiError, apiClient } from "../../core/apiClient.ts"
import { notificationService } from "../../core/notificationService.ts"
import { sharedCopy } from "../../core/ontologyCopy.ts"
import { MergeWizard } from "./MergeWizard.tsx"
import { buildConflictResolutions, mergeEntityShortName, withResolution } from "./mergeConflicts.ts"
import { storedFileName } from "./mergeRequests.ts"

const copy = sharedCopy("p")

/**
 * Two conflicts made with the same name and different types share their IRI, which is what makes
 * the type matter when a choice is recorded.
 */
const conflict = (name: string, entityType = "Class"): MergeConflict => ({
  entityIRI: `http://x#${name}`,
  entityType,
  conflictType: "DIFFERENT_DEFINITION",
  severity: "HIGH",
  sourceDefinition: `${name} new`,
  targetDefinition: `${name} old`,
})
/**
 * The hierarchy holds a circle: A leads to B, and B leads to C and back to A. B has no conflict of
 * its own, so a choice for A must pass through it to reach C. A stands in the list twice, as a
 * class and as an individual.
 */
const analysis: MergeAnalysis = {
  targetVersion: 5,
  sourceClassCount: 3,
  sourcePropertyCount: 0,
  sourceIndividualCount: 0,
  targetClassCount: 4,
  targetPropertyCount: 0,
  targetIndividualCount: 0,
  conflicts: [conflict("A"), conflict("A", "Individual"), conflict("C")],
  classHierarchy: { "http://x#A": ["http://x#B"], "http://x#B": ["http://x#C", "http://x#A"] },
  propertyHierarchy: {},
}
/**
 * The numbers return as text on the last step: 50 ms is shown as “0.05s”, and five renamed
 * entities with one listed copy give “and 4 more”.
 */
const result: MergeResult = {
  axiomsAdded: 7,
  axiomsReplaced: 0,
  entitiesRenamed: 5,
  conflictsResolved: 0,
  durationMs: 50,
  copies: [{ kind: "Class", newIri: "http://x#A_imported", label: "Ale" }],
  reimportSkipped: false,
  targetProjectId: "p",
}

test("a choice spreads to all beneath, past a circle, and leaves other kinds of the same name alone", () => {
  const chosen = withResolution({}, analysis, analysis.conflicts[0]!, "RENAME_SOURCE")
  expect(Object.keys(chosen)).toEqual(["http://x#A::Class", "http://x#C::Class"])
  // Only the renaming action carries a suffix; keeping the target has nothing to rename.
  expect(buildConflictResolutions({ a: "RENAME_SOURCE", b: "KEEP_TARGET" }, "")).toEqual({
    a: { action: "RENAME_SOURCE", renameSuffix: "_imported" },
    b: { action: "KEEP_TARGET" },
  })
})

// The name is what follows the last `#` or `/`. An IRI that ends in a slash has nothing there and
// is shown whole.
test.each([
  ["http://x#A", "A"],
  ["http://x/a/b", "b"],
  ["http://x/a/", "http://x/a/"],
  [undefined, ""],
])("%s is called %s", (iri, name) => expect(mergeEntityShortName(iri)).toBe(name))

// An ending that is not accepted is kept and `.owl` is added behind it, while “.TTL” passes in
// capitals too. A blank name gets the default one.
test.each([
  ["merged.jsonld", "merged.jsonld.owl"],
  ["A.TTL", "A.TTL"],
  [" ", "merged-output.owl"],
])("“%s” is stored as %s", (typed, stored) => expect(storedFileName(typed)).toBe(stored))

const request = vi.fn()
// The mock is shared by the whole module, so its queued answers are dropped before each test; one
// left over would answer the next test's first request. The spies are set anew because `afterEach`
// restores them.
beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {})
  request.mockReset()
  vi.spyOn(apiClient, "request").mockImplementation(request)
})
afterEach(() => vi.restoreAllMocks())

/**
 * Waits for the button to appear, so a click may directly follow a step that is still awaiting its
 * answer. A plain string must match the whole name: “Analyze” does not find “Analyze Again”.
 */
const click = async (name: string | RegExp) => userEvent.click(await screen.findByRole("button", { name }))
/**
 * Rendering again with `isOpen` false stands for closing the wizard while its component stays
 * mounted.
 */
const wizard = (onMergeComplete = vi.fn(), isOpen = true) => (
  <MergeWizard
    isOpen={isOpen}
    copy={copy}
    projectTitle="food.owl"
    availableFiles={["drinks.owl"]}
    onMergeComplete={onMergeComplete}
    onClose={() => {}}
  />
)
const chooseFile = () => userEvent.upload(screen.getByLabelText(/Choose file/), new File(["x"], "other.ttl"))

test("from a file over its conflicts to the merged ontology", async () => {
  const onMergeComplete = vi.fn()
  render(wizard(onMergeComplete))
  // No `initialProjectId` is passed, and without one a new file could not be stored, so this
  // choice has to be closed.
  expect(screen.getByRole("radio", { name: /Save as new file/ })).toHaveProperty("disabled", true)
  await chooseFile()
  // The text in the answer's body must win over the error's own message, “Failed”.
  request.mockRejectedValueOnce(new ApiError("Failed", 400, { error: "Line 3 is broken" }))
  await click("Analyze")
  await screen.findByText("Analysis failed: Line 3 is broken")
  request.mockResolvedValueOnce(analysis)
  await click("Analyze")
  await screen.findByText("3 conflicts detected")
  await click("Configure Merge")
  await userEvent.click(screen.getByRole("radio", { name: /Manual Resolution/ }))
  // The first conflict is class A. Its choice spreads to C, so one click resolves two of the
  // three.
  await userEvent.click(screen.getAllByRole("button", { name: "Accept Both" })[0]!)
  expect(screen.getByText("2 of 3 resolved")).toBeTruthy()
  request.mockResolvedValueOnce(result)
  await click("Execute Merge")
  await screen.findByText("Merge Completed Successfully!")
  expect(screen.getByText("0.05s")).toBeTruthy()
  expect(screen.getByText("and 4 more")).toBeTruthy()
  expect(screen.queryByText("Axioms Replaced:")).toBeNull()
  // The second argument of the request holds the form. The comparison fixes the order of the
  // fields as well as their names.
  const sent: FormData = request.mock.lastCall![1].body
  expect([...sent.keys()]).toEqual(["file", "strategy", "conflictResolutions", "targetVersion"])
  expect(onMergeComplete).toHaveBeenCalledWith(copy, false, undefined)
})

test("an analysis that ends after the choice has changed is dropped; a merge counts also when the wizard was closed", async () => {
  const onMergeComplete = vi.fn()
  const { rerender } = render(wizard(onMergeComplete))
  await chooseFile()
  // `answer` belongs to the request queued last, since a promise runs its function at once. After
  // the second `later()` it therefore settles the merge and no longer the analysis.
  let answer: (value: unknown) => void = () => {}
  const later = () =>
    request.mockReturnValueOnce(
      new Promise(resolve => {
        answer = resolve
      }),
    )
  later()
  await click("Analyze")
  // Another destination is chosen while the analysis is under way, so the answer that follows is
  // about a question nobody asks any more.
  await userEvent.click(screen.getByRole("radio", { name: /existing file/ }))
  answer(analysis)
  await waitFor(() => expect(screen.getByRole("button", { name: "Analyze" })).toBeTruthy())
  expect(screen.queryByText("Analysis Results")).toBeNull()

  await userEvent.click(screen.getByRole("radio", { name: /current file/ }))
  request.mockResolvedValueOnce({ ...analysis, conflicts: [] })
  await click("Analyze")
  await click("Configure Merge")
  later()
  await click("Execute Merge")
  // The wizard closes before the server answers. The editor must still be told, and the next
  // opening begins at the first step.
  rerender(wizard(onMergeComplete, false))
  answer(result)
  await waitFor(() => expect(onMergeComplete).toHaveBeenCalled())
  rerender(wizard(onMergeComplete))
  expect(screen.getByText("Select Source Ontology")).toBeTruthy()
})

test("a file that would add nothing is told, and leaves nothing to choose", async () => {
  render(wizard())
  await chooseFile()
  // A conflict of this kind is a message about the whole file: the wizard counts it as no conflict
  // and offers no manual resolution for it.
  const repeated = { ...conflict("x", "Ontology"), conflictType: "IDENTICAL_FILE_UPLOAD" }
  request.mockResolvedValueOnce({ ...analysis, conflicts: [repeated] })
  await click("Analyze")
  await screen.findByText("Duplicate File Detected")
  expect(screen.getByText("No conflicts detected")).toBeTruthy()
  await click("Configure Merge")
  expect(screen.queryByRole("radio", { name: /Manual Resolution/ })).toBeNull()
})

test("when others have changed the same since the analysis, the user looks again", async () => {
  render(wizard())
  await chooseFile()
  request.mockResolvedValueOnce(analysis)
  await click("Analyze")
  await click("Configure Merge")
  const refusal = { error: "There were changes to “Ale”.", code: "CHANGED_SINCE_ANALYSIS" }
  request.mockRejectedValueOnce(new ApiError("Failed", 409, refusal))
  await click("Execute Merge")
  await screen.findByText("Merge failed: There were changes to “Ale”.")
  // The second analysis brings version 6. The repeated merge must send that one and not the 5 it
  // was refused with; a form holds it as text.
  request.mockResolvedValueOnce({ ...analysis, targetVersion: 6 })
  await click("Analyze Again")
  await click("Configure Merge")
  request.mockResolvedValueOnce(result)
  await click("Execute Merge")
  await screen.findByText("Merge Completed Successfully!")
  expect(request.mock.lastCall![1].body.get("targetVersion")).toBe("6")
})

test("whoever has closed the wizard still hears that the merge failed", async () => {
  const notify = vi.spyOn(notificationService, "error").mockImplementation(() => {})
  const { rerender } = render(wizard())
  await chooseFile()
  request.mockResolvedValueOnce(analysis)
  await click("Analyze")
  await click("Configure Merge")
  let fail: (reason: Error) => void = () => {}
  // The failure is held back until the wizard is closed, when no step is on screen to show it and
  // the notification service has to.
  request.mockReturnValueOnce(
    new Promise((_, reject) => {
      fail = reject
    }),
  )
  await click("Execute Merge")
  rerender(wizard(vi.fn(), false))
  fail(new ApiError("Failed", 507, { error: "The disk is full." }))
  await waitFor(() => expect(notify).toHaveBeenCalledWith("Merge failed", "The disk is full."))
})
