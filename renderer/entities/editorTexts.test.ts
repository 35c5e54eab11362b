/*
 * Checks the texts and lists that the entity editors show, along with the requests behind some of
 * them. The functions are called directly, without rendering. Where a server, the clipboard or a
 * notice would be involved, a spy or a stub stands in and its recorded calls are compared. The
 * food and pizza IRIs and the lookup built from them are shared by the tests on ancestors.
 */
import { afterEach, expect, test, vi } from "vitest"
import { onPageEvent } from "../../protocol/pageEvents.ts"
import { ApiError, apiClient } from "../core/apiClient.ts"
import { notificationService } from "../core/notificationService.ts"
import { sharedCopy } from "../core/ontologyCopy.ts"
import { testToken } from "../core/testToken.ts"
import type { AxiomEntry } from "../ontology/classItem.ts"
import { annotationRows, keepPlaces } from "./annotationRows.ts"
import { axiomAnnotationService } from "./axiomAnnotationService.ts"
import { copyIriToClipboard } from "./CopyIriButtons.tsx"
import { buildDefinitionLookup, describeAncestorOrigin } from "./classes/describeAncestorOrigin.ts"
import { datatypeDefinitionsApi } from "./datatypeDefinitionsApi.ts"
import { describeRequestError } from "./describeRequestError.ts"

afterEach(() => {
  // The spies sit on objects that all tests share, so one left in place would answer for the next
  // test.
  vi.restoreAllMocks()
})

const busy = "The server is busy or this request took too long. Wait a moment and try again."

// The cases cover a busy status, a code without a status, a message of the server's own, an empty
// message, an ordinary error and a thrown value that is no error at all.
test.each([
  [new ApiError("x", 503), `Axioms: ${busy}`],
  [new ApiError("x", undefined, undefined, "ERR_NETWORK"), /^Axioms: Network connection lost/],
  [new ApiError("No such class", 404), "Axioms: No such class"],
  [new ApiError("", 500), "Axioms: Something went wrong. Please try again."],
  [new Error("Network Error"), "Axioms: Request timed out or the server is busy. Please retry."],
  ["odd", "Axioms: Something went wrong. Please try again."],
])("a failed request reads well (%#)", (error, text) => {
  // A string has to be contained in the text, a regular expression has to match it.
  expect(describeRequestError(error, "Axioms")).toMatch(text)
})

const food = "http://x.org/menu#Food"
const pizza = "http://x.org/menu#Pizza"
/**
 * One of the three entries gets a name: the blank node is no entity, and pizza is marked as not
 * navigable. The undefined list counts as empty.
 */
const lookup = buildDefinitionLookup(
  [
    { id: food, definition: "Any food" },
    { id: "_:ax-1", definition: "x" },
  ],
  undefined,
  [{ id: pizza, definition: "hidden", navigable: "false" }],
)

test.each<[string, Partial<AxiomEntry>, object | null]>([
  ["nothing", {}, null],
  ["this class", { ancestorIri: pizza }, { kind: "asserted" }],
  [
    "an ancestor",
    { ancestorIri: food, fillerIri: `${pizza}Base` },
    {
      kind: "inherited",
      fromLabel: "Any food",
      note: "Inherited condition. It describes this class but states no parent.",
    },
  ],
  ["an ancestor, without a filler", { ancestorIri: food, fromDefinition: "true" }, { fromDefinition: true }],
])("a condition is stated on %s", (_, axiom, origin) => {
  // The condition has a blank node as its id and, in these cases, no navigable flag, which is why
  // the inherited one carries the note.
  const found = describeAncestorOrigin({ id: "_:ax-1", ...axiom }, pizza, lookup)
  if (origin) expect(found).toMatchObject(origin)
  else expect(found).toBeNull()
  // Neither the blank node nor the entry that is not navigable may lend its definition as a name.
  expect([lookup("_:ax-1"), lookup(pizza)]).toEqual([undefined, undefined])
})

test("a parent that a condition adds needs no explanation", () => {
  const axiom = { id: food, ancestorIri: food, navigable: true }
  // The key itself must be absent, since the note is spread in under a condition.
  expect(describeAncestorOrigin(axiom, pizza, lookup)).not.toHaveProperty("note")
})

test("annotations are listed once, and those that differ in language or datatype apart", () => {
  // Without literals the value alone decides, and the second A is dropped.
  expect(annotationRows({ p: ["A", "A", "B"] }).map(({ value }) => value)).toEqual(["A", "B"])
  // Four annotations with the same property and value, told apart by their tags alone: two
  // languages, a datatype and none. All four have to remain, in this order.
  const literals = [{ language: "fr" }, { language: "en" }, { datatype: "xsd:token" }, {}].map(tags => ({
    property: "p",
    value: "chat",
    ...tags,
  }))
  const rows = annotationRows({ p: ["chat", "chat", "chat", "chat"] }, literals)
  expect(rows.map(({ literal }) => literal)).toEqual(literals)
})

test("replies about datatype definitions say themselves whether they succeeded; new ones are announced", async () => {
  const definition = { id: "1" }
  const get = vi.spyOn(apiClient, "get")
  // The same reply, once bare and once inside a further data field; both must lead to the list.
  for (const reply of [
    { success: true, data: [definition] },
    { data: { success: true, data: [definition] } },
  ]) {
    get.mockResolvedValueOnce(reply)
    expect(await datatypeDefinitionsApi.listDefinitions(sharedCopy("p"), food)).toEqual([definition])
  }
  // It gives no error text, so the general message is expected.
  get.mockResolvedValueOnce({ success: false })
  await expect(datatypeDefinitionsApi.listDefinitions(sharedCopy("p"), food)).rejects.toThrow(
    "Request failed",
  )

  const announced: string[] = []
  // The listener is on the page and would go on collecting; stop takes it off before the result is
  // checked.
  const stop = onPageEvent("kelvarin:committed-change", ({ opTypes }) => announced.push(...opTypes))
  vi.spyOn(apiClient, "post").mockResolvedValue({ success: true, data: definition })
  await datatypeDefinitionsApi.createDefinition(sharedCopy("p"), food, "xsd:integer", "builtin")
  stop()
  expect(announced).toEqual(["createDatatypeDefinition"])
})

test("annotations on axioms are asked for in the copy that is shown", async () => {
  const get = vi
    .spyOn(apiClient, "get")
    .mockResolvedValue({ data: { annotations: [{ property: "p", value: "x" }] } })
  // The user's id in the query for a draft comes from this token.
  localStorage.setItem("authToken", testToken({ userId: "ana" }))
  const read = (isDraft: boolean) =>
    axiomAnnotationService.getAnnotations({ projectId: "a/b", isDraft }, "E", "R", "SubClass Of")
  expect(await read(true)).toEqual([{ property: "p", value: "x" }])
  await read(false)
  // The slash in the project id has to be encoded, or it would split the path.
  const url = "/api/ontology/a%2Fb/axiom-annotations"
  const place = { entityIri: "E", relatedIri: "R", sectionName: "SubClass Of" }
  // The draft is asked for with the flag and the user, the shared copy with neither. Further
  // arguments of the calls are cut off and not checked.
  expect(get.mock.calls.map(call => call.slice(0, 2))).toEqual([
    [url, { ...place, draft: "true", userId: "ana" }],
    [url, place],
  ])
})

test("a clipboard that refuses is no success", async () => {
  // The first spy stands for info and the second for error; the empty implementations keep notices
  // from appearing.
  const notices = ["info", "error"].map(level =>
    vi.spyOn(notificationService, level as "info").mockImplementation(() => {}),
  )
  const writeText = vi.fn(async () => {})
  vi.stubGlobal("navigator", { clipboard: { writeText } })
  await copyIriToClipboard("http://x.org/menu#", "Fragment")
  // Applies to the next call alone: the first copy succeeds, the second is refused.
  writeText.mockRejectedValueOnce(new Error("denied"))
  await copyIriToClipboard("http://x.org/menu#Pizza", "IRI")
  // Restoring the mocks does not bring back a stubbed global, so this is done here.
  vi.unstubAllGlobals()
  expect(writeText.mock.calls).toEqual([["http://x.org/menu#"], ["http://x.org/menu#Pizza"]])
  // One notice of each kind: the refused copy must not be reported as copied as well.
  expect(notices.map(notice => notice.mock.calls)).toEqual([
    [["Copied", "Fragment copied to clipboard"]],
    [["Copy failed", "Could not copy iri to clipboard"]],
  ])
})

test("an edited annotation stays where it was", () => {
  const before = annotationRows({ p: ["A", "B", "C"], q: "D" })
  const values = (rows: ReturnType<typeof annotationRows>) => rows.map(({ value }) => value)
  // B has become B! and is read back in last place; it is expected where B was, between A and C.
  const edited = keepPlaces(before, annotationRows({ p: ["A", "C", "B!"], q: "D" }))
  expect(values(edited)).toEqual(["A", "B!", "C", "D"])
  // A further reading in the same order must not move the rows again.
  expect(values(keepPlaces(edited, annotationRows({ p: ["A", "C", "B!"], q: "D" })))).toEqual(values(edited))
  // With two of the four rows left, the order of the new reading is expected.
  expect(values(keepPlaces(before, annotationRows({ p: ["B", "A"] })))).toEqual(["B", "A"])
})
