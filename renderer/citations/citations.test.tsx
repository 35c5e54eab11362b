/*
 * Checks citations from the fetched library item through the written text to the dialogs, with
 * every outside answer faked. Network replies come from one shared fetch mock or from spies on the
 * API client, and host replies are posted as window messages. Text tests write a citation, parse
 * it as an ontology and compare the axioms, so layout matters only where exact lines are spelled
 * out. Browser storage and globals are reset around each test, but the cached library in the fake
 * IndexedDB is not: a test that fills it must clear it.
 */
import "fake-indexeddb/auto"
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { parseOntology } from "../../ontology-server/owl/parseOntology.ts"
import type { HostToPageMessage } from "../../protocol/hostMessages.ts"
import { ApiError } from "../core/ApiError.ts"
import { apiClient } from "../core/apiClient.ts"
import { CitationLibrary } from "./CitationLibrary.ts"
import { toCitationFields } from "./citationFields.ts"
import { citationJsonLdContext } from "./citationJsonLdContext.ts"
import { citationBlockLines } from "./citationLines.ts"
import {
  citationToJsonLd,
  insertJsonLdNode,
  jsonLdNodeIndexAtLine,
  removeJsonLdCitation,
  toNodeFields,
} from "./citationNodes.ts"
import { DoiPromptDialog } from "./DoiPromptDialog.tsx"
import { clearCachedLibrary, readCachedLibrary, writeCachedLibrary } from "./libraryCache.ts"
import { ManualCitationDialog } from "./ManualCitationDialog.tsx"
import { type DoiCheckState, stateOf, validateDoi } from "./validateDoi.ts"
import { ZoteroService } from "./zoteroService.ts"

const answers = vi.fn<(url: string) => Promise<Response>>()
// The reset drops replies and calls left by the test before, so a test that fetches has to say
// first what comes back.
beforeEach(() => {
  localStorage.clear()
  vi.stubGlobal("fetch", answers)
  answers.mockReset()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  // These two are put on the window with Object.assign, which Vitest does not track, so unstubbing
  // the globals would leave them for the next test.
  Reflect.deleteProperty(window, "desktopBridge")
  Reflect.deleteProperty(window, "vscode")
})

const config = { apiKey: "k", userId: "7", libraryType: "user" } as const
/**
 * Keys and titles count on from the first number: items(7, 1) is one item with key "7" and title
 * "T7". Overlapping ranges therefore share keys, which the cache test relies on.
 */
const items = (from: number, count: number) =>
  Array.from({ length: count }, (_, index) => ({
    key: `${from + index}`,
    data: { title: `T${from + index}` },
  }))

test.each([
  [403, "Invalid Zotero API key"],
  [404, "Zotero user/group not found"],
  [500, "Zotero API error: 500"],
  [429, "Zotero asks for a longer pause. Please try again later."],
])("status %i reads %s", async (status, text) => {
  const service = new ZoteroService("http://z")
  // Relies on the emptied localStorage: without a saved config the service rejects before any
  // reply has been set up.
  await expect(service.fetchLibraryPage()).rejects.toThrow("Zotero not configured")
  service.saveConfig(config)
  // Every row sends the 90 second pause, but only 429 is reported through it. The test would hang
  // if the service sat the pause out instead of giving up.
  answers.mockResolvedValue(new Response("", { status, headers: { "Retry-After": "90" } }))
  await expect(service.fetchLibraryPage()).rejects.toThrow(text)
})

test("a library is read page by page, up to a whole page above the limit", async () => {
  const service = new ZoteroService("http://z")
  service.saveConfig(config)
  // Answers 100 items from whatever start the URL asks for. It is a function, not one fixed
  // response, because a response body can be read only once.
  const pages = (headers: Record<string, string>) => async (url: string) =>
    Response.json(items(Number(new URL(url).searchParams.get("start")), 100), { headers })
  answers.mockImplementation(pages({ "Total-Results": "900" }))
  // The first page leaves 100 of the wanted 150, so a second is read. That makes 200, and the
  // surplus is not cut off.
  expect(await service.fetchLibrary(150)).toHaveLength(200)
  answers.mockImplementation(pages({}))
  // Without a total in the headers reading ends after the first page, although the limit is not
  // reached.
  expect(await service.fetchLibrary(150)).toHaveLength(100)
})

test("the desktop seals the key, and an older one moves out of the browser's storage", async () => {
  const setZoteroKey = vi.fn(async () => ({ secure: true }))
  // The empty value means that nothing is sealed yet, which is the case in which the old key from
  // localStorage is taken over.
  const bridge = { getZoteroKey: async () => ({ value: "", secure: true }), setZoteroKey }
  Object.assign(window, { desktopBridge: bridge })
  localStorage.setItem("zoteroApiKey", "old")
  localStorage.setItem("zoteroUserId", "7")
  const service = new ZoteroService("http://z")
  await service.ready
  expect([service.getConfig()?.apiKey, localStorage.getItem("zoteroApiKey")]).toEqual(["old", null])
  service.saveConfig({ ...config, apiKey: "new" })
  expect(setZoteroKey).toHaveBeenLastCalledWith("new")
  // Searches the whole storage, so the new key would be noticed under any name.
  expect(JSON.stringify(localStorage)).not.toContain("new")
})

/**
 * Each value is awkward for some format: the underscore is dropped from the key (A_1 becomes A1),
 * quotes need escaping, a double hyphen may not stand in an XML comment, a single name gets a
 * leading space, only the year is kept of the date, and the URL holds a space.
 */
const item = {
  key: "A_1",
  data: {
    title: 'A "B" -- C',
    creators: [{ name: "Office" }],
    date: "Spring 2020",
    url: "http://x.org/a b",
    DOI: "10.1/x",
  },
}
/**
 * Reduces a document to its meaning: prefix declarations differ between formats and are left out,
 * and sorting makes the order of statements irrelevant.
 */
const said = (text: string, format: "turtle" | "rdfxml" | "jsonld") =>
  [...parseOntology(Buffer.from(text), format).ontology.axioms()]
    .filter(({ type }) => type !== "Prefix")
    .map(axiom => JSON.stringify(axiom))
    .sort()

test("a citation says the same in Turtle and in RDF/XML", () => {
  const service = new ZoteroService("http://z")
  const citation = service.zoteroItemToCitationItem(item)
  expect(service.formatCitationForOntology(citation).split("\n").slice(7)).toEqual([
    "",
    '###  Citation: A \\"B\\" -- C',
    "<urn:citation:A1> rdf:type owl:NamedIndividual ,",
    "         prov:Entity ;",
    '    dc:title "A \\"B\\" -- C" ;',
    '    dc:creator " Office" ;',
    '    dc:date "2020"^^xsd:gYear ;',
    '    dc:identifier "doi:10.1/x" ;',
    "    foaf:homepage <http://x.org/a%20b> ;",
    '    rdfs:comment "Zotero citation" .',
    "",
  ])
  // The URL is passed already encoded, as the Turtle text above writes it, so that both documents
  // name the same homepage.
  const xml = service.formatCitationForOntology({ ...citation, url: "http://x.org/a%20b" }, "rdfxml")
  expect(xml).toContain("<!-- Citation: A &quot;B&quot; - - C -->")
  expect(said(xml, "rdfxml")).toEqual(said(service.formatCitationForOntology(citation), "turtle"))
  expect(service.convertToBibTeX(citation)).toContain("@article{A12020,\n")
})

// The rows take different ways through the insertion: a new document, a node that can use the
// document's context, nodes that must bring their own, and a single object that gets wrapped in a
// list. The numbers in the list would change if the text were parsed and written again: 1.50 would
// become 1.5.
test.each([
  ["nothing", ""],
  ["its own context", JSON.stringify({ "@context": citationJsonLdContext, "@graph": [{ "@id": "x:a" }] })],
  ["another meaning of dc", '{"@context": {"dc": "http://other.org/"}, "@graph": []}'],
  ["a list", '[{"@id": "x:a", "x:n": [12345678901234567890, 1.50]}]'],
  ["a single node", '{"@id": "x:a", "@type": "x:B"}'],
])("a node keeps its meaning in a document with %s, and goes again", (_, text) => {
  const node = citationToJsonLd(toNodeFields(item.key, toCitationFields(item)))
  const cited = insertJsonLdNode(text, node)
  const about = (document: string) =>
    said(document, "jsonld").filter(axiom => axiom.includes("urn:citation:A1"))
  expect(about(cited)).toEqual(about(insertJsonLdNode("", node)))
  expect(about(cited).length).toBeGreaterThan(5)
  // Two rows cannot return to their old text: the empty one keeps its new context and empty graph,
  // the single node its surrounding list. Both lack a "[", by which the last check leaves them
  // out.
  const { content, removed } = removeJsonLdCitation(cited, "A1")
  expect(removed).toBe(true)
  // Nothing else was written anew.
  if (text.includes("[")) expect(content).toBe(text)
})

test("the lines of a citation's node are those that go with it", () => {
  const text =
    '[\n {"@id": "x:a",\n  "x:by": {"@id": "urn:citation:A1"}},\n {"@id": "urn:citation:A1"},\n {"@id":\n "urn:citation:A12"}\n]'
  expect([...citationBlockLines(text, "jsonld", "A1")]).toEqual([3])
  expect([...citationBlockLines(text, "jsonld")]).toEqual([3, 4, 5])
})

test("the node of a line is found", () => {
  const text = '{"@graph": [\n {"a": "]"},\n {"b": 1,\n  "c": 2}\n]}'
  expect([0, 1, 3, 4].map(line => jsonLdNodeIndexAtLine(text, line))).toEqual([undefined, 0, 1, 1])
})

test("equal questions about a DOI are asked once, and failures again", async () => {
  const request = vi.spyOn(apiClient, "request").mockResolvedValue({ valid: true, relevant: true } as never)
  const results = await Promise.all([
    validateDoi({ doi: "doi:10.1234/ABC", title: "T" }),
    validateDoi({ doi: "10.1234/abc", title: "T" }),
  ])
  expect([results[0], request.mock.calls.length]).toMatchObject([{ valid: true }, 1])
  // A DOI without a slash and suffix is turned down without a request, so the count stays at one.
  expect(await validateDoi({ doi: "10.1234" })).toMatchObject({ valid: false })
  expect(request).toHaveBeenCalledTimes(1)
  request.mockRejectedValue(new ApiError("Bad Gateway", 502))
  const question = { doi: "10.1234/other" }
  expect(await validateDoi(question)).toMatchObject({
    error: "DOI resolver is temporarily unavailable. Try again in a moment.",
    isUnanswered: true,
  })
  await validateDoi(question)
  // One request for the two equal questions, then one for each of the two failures, since a
  // failure is not remembered.
  expect(request).toHaveBeenCalledTimes(3)
})

test("a DOI about which nobody could be asked is not called unregistered, and can be tried again", async () => {
  const onConfirmWithDoi = vi.fn()
  vi.spyOn(apiClient, "request").mockRejectedValue(new ApiError("Bad Gateway", 502))
  const checkState = stateOf(await validateDoi({ doi: "10.1234/unreachable" }))
  const draw = (state: DoiCheckState) => (
    <DoiPromptDialog
      citation={{ key: "1", data: { title: "T" } }}
      manualDoi="10.1234/unreachable"
      manualDoiError={null}
      checkState={state}
      onClose={() => {}}
      onChange={() => {}}
      onConfirmWithoutDoi={() => {}}
      onConfirmWithDoi={onConfirmWithDoi}
    />
  )
  const { rerender } = render(draw(checkState))
  // The getBy queries throw when nothing matches, so they are checks without an expect.
  screen.getByRole("heading", { name: "DOI Missing or Unverified" })
  screen.getByText("DOI resolver is temporarily unavailable. Try again in a moment.")
  await userEvent.click(screen.getByRole("button", { name: "Add DOI & Insert" }))
  expect(onConfirmWithDoi).toHaveBeenCalledOnce()
  rerender(draw(stateOf({ valid: false, relevant: false })))
  screen.getByRole("heading", { name: "DOI does not resolve" })
})

/**
 * An event made by hand has no source and an empty origin, so both are set to those of the page
 * itself.
 */
const post = (data: HostToPageMessage) =>
  window.dispatchEvent(new MessageEvent("message", { data, source: window, origin: location.origin }))

test("a full load replaces what is cached, and drops what the library no longer has", async () => {
  const sent: { readonly searchQuery?: string }[] = []
  Object.assign(window, { vscode: { postMessage: (message: object) => sent.push(message) } })
  await writeCachedLibrary({ items: items(0, 3), totalResults: 3, updatedAt: 1 })
  const library = new CitationLibrary()
  const close = library.open("")
  const titles = () => library.state.items.map(({ data }) => data.title)
  await waitFor(() => expect(titles()).toEqual(["T0", "T1", "T2"]))
  const page = { hasMore: true, totalResults: 2 }
  post({
    type: "zoteroLibraryData",
    librarySessionId: 4,
    ...page,
    items: [{ key: "1", data: { title: "New" } }],
  })
  // Of a request that was given up.
  post({ type: "zoteroLibraryData", librarySessionId: 3, ...page, items: items(7, 1) })
  // Until the load is complete, cached items stay beside the new ones: key 1 is replaced and comes
  // first, 0 and 2 remain. Completion then drops 2, which no page contained.
  await waitFor(() => expect(titles()).toEqual(["New", "T0", "T2"]))
  post({ type: "zoteroLibraryDataAppend", librarySessionId: 4, hasMore: false, items: items(0, 1) })
  post({ type: "zoteroLibraryDataComplete", librarySessionId: 4 })
  await waitFor(() => expect(titles()).toEqual(["New", "T0"]))
  await waitFor(async () => expect((await readCachedLibrary())?.items).toHaveLength(2))
  library.search("new")
  await waitFor(() => expect(sent.at(-1)?.searchQuery).toBe("new"))
  post({ type: "zoteroLibraryData", librarySessionId: 5, hasMore: false, items: items(9, 1) })
  post({ type: "zoteroLibraryDataComplete", librarySessionId: 5 })
  await waitFor(() => expect(titles()).toEqual(["T9"]))
  // Search results are shown but not stored, so the cache still holds the two items of the full
  // load.
  expect((await readCachedLibrary())?.items).toHaveLength(2)
  close()
  await clearCachedLibrary()
})

test("a host that does not answer ends the wait, after a retry too", async () => {
  // Only these two are faked; other scheduling, such as setImmediate, goes on for real while the
  // clock is moved by hand.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] })
  const library = new CitationLibrary()
  const close = library.open("")
  for (let round = 0; round < 2; round++) {
    await act(() => vi.advanceTimersByTimeAsync(15_000))
    expect(library.state).toMatchObject({ isLoading: false, error: "Request timed out. Please try again." })
    library.reloadLibrary()
  }
  close()
})

test("a citation by hand needs its DOI confirmed, and a dialog that was closed inserts nothing", async () => {
  const onSubmit = vi.fn()
  const onClose = vi.fn()
  let answer = (_: object) => {}
  // The promise runs its function at once, so answer is already the resolver here, and the test
  // decides when the check ends.
  vi.spyOn(apiClient, "request").mockReturnValue(new Promise(resolve => (answer = resolve)) as never)
  render(<ManualCitationDialog isOpen onClose={onClose} onSubmit={onSubmit} />)
  const submit = () => userEvent.click(screen.getByRole("button", { name: "Insert Citation" }))
  await submit()
  screen.getByText("Please fill in Title, Authors, and Year (required fields)")
  for (const [label, value] of [
    [/^Title/, "T"],
    [/^Authors/, "A B"],
    [/^Year/, "soon"],
    [/^DOI/, "https://doi.org/10.5555/m"],
  ] as const)
    fireEvent.change(screen.getByLabelText(label), { target: { value } })
  await submit()
  screen.getByRole("button", { name: "Validating DOI..." })
  await userEvent.click(screen.getByLabelText("Close"))
  // The reply comes after closing and is favourable, so only the closing can have kept the
  // citation from being inserted.
  await act(async () => answer({ valid: true, relevant: true }))
  expect([onClose.mock.calls.length, onSubmit.mock.calls.length]).toEqual([1, 0])
})
