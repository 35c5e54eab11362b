/*
 * Checks what the mutation service sends and what the page hears of it, with the API client's
 * `post` replaced by a spy. Edits run through the real service, so the tests read the resulting
 * batch from the spy's calls and the announcements from page events. Before each test the spy is
 * reset and given a successful answer, which single tests then override.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { type CommittedChange, onPageEvent } from "../../protocol/pageEvents.ts"
import { ApiError, apiClient } from "../core/apiClient.ts"
import { sharedCopy } from "../core/ontologyCopy.ts"
import { testToken } from "../core/testToken.ts"
import { mutationService } from "./mutationService.ts"

const copy = sharedCopy("p")

/**
 * The top of the class tree, which is never written as a parent: moving a class there only
 * deletes, and moving it away from there only adds.
 */
const thing = "http://www.w3.org/2002/07/owl#Thing"

const post = vi.spyOn(apiClient, "post")

beforeEach(() => {
  vi.spyOn(console, "log").mockImplementation(() => {})
  // Each answer needs a fresh id, because a change set that was already announced is not announced
  // again. The reset also clears earlier calls, on which the cases that send nothing depend.
  post.mockReset().mockResolvedValue({ success: true, changeSetId: crypto.randomUUID() })
})

/** What the page is told while the test runs. */
function announcements(): CommittedChange[] {
  const changes: CommittedChange[] = []
  // `onPageEvent` returns the function that ends the listening, so events of later tests do not
  // reach this list.
  onTestFinished(onPageEvent("kelvarin:committed-change", change => changes.push(change)))
  return changes
}

test("an applied batch is announced with what it changed", async () => {
  const changes = announcements()
  localStorage.setItem("authToken", testToken({ userId: "ana", email: "ana@x.org" }))
  post.mockResolvedValue({ changeSetId: "set-1" })
  // `A` is repeated on purpose: the batch keeps all three operations, while the announcement names
  // each entity once.
  await mutationService.deleteClasses({ projectId: "a/b", isDraft: true }, ["A", "B", "A"], { A: "Apple" })

  const batch = {
    ops: [
      { type: "deleteClass", iri: "A", label: "Apple" },
      { type: "deleteClass", iri: "B" },
      { type: "deleteClass", iri: "A", label: "Apple" },
    ],
    userId: "ana",
    username: "ana@x.org",
    sessionId: expect.stringMatching(/^session_\d+$/),
  }
  const query = { draft: "true", userId: "ana" }
  // The slash in the project id is encoded in the address but stays as it is in the announcement.
  expect(post).toHaveBeenCalledWith("/api/ontology/mutations/a%2Fb", batch, { params: query })
  expect(changes).toMatchObject([
    { projectId: "a/b", direction: "APPLY", opId: "set-1", entityIRIs: ["A", "B"], draft: true },
  ])
  // The same change set announced twice is one change.
  await mutationService.deleteClasses({ projectId: "a/b", isDraft: true }, ["A"])
  // The mock still answers with `set-1`, so the second edit adds nothing.
  expect(changes).toHaveLength(1)
})

// Each row lists the expected operations as type and target, or undefined where no request may go
// out. Three siblings make three pairs, A-B, A-C and B-C, which is why `C` is the target twice.
test.each([
  [
    "moved",
    () => mutationService.moveSubClassOf(copy, "C", "A", "B"),
    ["deleteSubClassOf A", "addSubClassOf B"],
  ],
  ["moved to the top", () => mutationService.moveSubClassOf(copy, "C", "A", thing), ["deleteSubClassOf A"]],
  ["stated below its parent", () => mutationService.moveSubClassOf(copy, "C", "A", "A"), ["addSubClassOf A"]],
  ["left at the top", () => mutationService.moveSubClassOf(copy, "C", thing, thing), undefined],
  [
    "made disjoint",
    () => mutationService.makeSiblingsDisjoint(copy, ["A", "B", "C"]),
    ["addDisjointWith B", "addDisjointWith C", "addDisjointWith C"],
  ],
  ["alone", () => mutationService.makeSiblingsDisjoint(copy, ["A"]), undefined],
  [
    "given another equivalent class",
    () => mutationService.replaceAxiom(copy, "C", "EquivalentTo", "A", "B"),
    ["updateEquivalentClass B"],
  ],
  [
    "given a restriction for a class",
    () =>
      mutationService.replaceAxiom(copy, "C", "DisjointWith", "A", {
        isData: true,
        property: "P",
        restrictionType: "some",
        filler: "F",
      }),
    ["deleteDisjointWith A", "addDataRestriction F"],
  ],
  [
    "defined by a query",
    () => mutationService.addDlQueryClassViaMutations(copy, "C", "C", "A and B"),
    ["createClass undefined", "addEquivalentClass A and B"],
  ],
  [
    "related otherwise",
    () => mutationService.changeRelation(copy, "C", "subProperty", { removed: ["A"], added: ["B"] }),
    ["deleteSubPropertyOf A", "addSubPropertyOf B"],
  ],
])("a class that is %s is one batch", async (_what, edit, expected) => {
  await edit()
  // The round trip through JSON leaves what the server would receive. Without a call there is
  // nothing to serialize, and null stands in because `JSON.parse` would throw on undefined.
  const batch: { ops: { type: string; target?: string }[] } | undefined = JSON.parse(
    JSON.stringify(post.mock.lastCall?.[1] ?? null),
  )
  expect(batch?.ops.map(({ type, target }) => `${type} ${target}`)).toEqual(expected)
})

// A view-only refusal asks for a draft only if drafts are allowed. The last row has no special
// reason and keeps the server's own text.
test.each([
  [403, { viewOnly: true, draftAllowed: true }, "draftRequired", /edit via draft mode/],
  [403, { viewOnly: true }, "viewOnly", /view-only access/],
  [403, { code: "PUBLIC_EDIT_DISABLED" }, "draftRequired", /turned off public editing/],
  [409, { draftCopyNotReady: true }, "draftCopyNotReady", /still copying/],
  [409, { error: "An entity with this IRI already exists." }, undefined, /already exists/],
])("a refusal with %i %o tells why", async (status, data, reason, message) => {
  const changes = announcements()
  post.mockRejectedValue(new ApiError("An entity with this IRI already exists.", status, data))
  // The rejection becomes the value to inspect; had the edit gone through, reading `reason` from
  // undefined would fail the test.
  const refusal = await mutationService.deleteClasses(copy, ["C"]).catch(error => error)
  expect(refusal.reason).toBe(reason)
  expect(refusal.message).toMatch(message)
  expect(changes).toEqual([])
})
