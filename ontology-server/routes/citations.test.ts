/*
 * Checks how citations enter and leave an ontology, and how a DOI is judged. The first tests
 * insert and remove a citation, through its own routes or by saving the whole text, and compare
 * the ontology's text before and after. The last table asks about DOIs against a local HTTP
 * server, which chooses its answer by a word in the requested path. Its address goes into an
 * environment variable before any test runs and is taken out at the end.
 */
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { afterAll, beforeAll, expect, test } from "vitest"
import { serverWith, testServer } from "../testServer.ts"

/**
 * Soup mentions the citation's key in an annotation from the start, and this mention has to
 * survive the removal of the citation.
 */
const food = `@prefix owl: <http://www.w3.org/2002/07/owl#> .
<http://x.org/f> a owl:Ontology .
<http://x.org/f#Soup> a owl:Class ; owl:versionInfo "<urn:citation:A1>" .
`
/**
 * The class `#Other` does not belong to the citation, so inserting must leave it out.
 */
const citation = (title: string) => `
@prefix dc: <http://purl.org/dc/elements/1.1/> .
<urn:citation:A1> a <http://www.w3.org/ns/prov#Entity> ; dc:title "${title}" .
<http://x.org/f#Other> a <http://www.w3.org/2002/07/owl#Class> .`

test("a citation is one change, the next one of its key replaces it, and nothing is left of one that is removed", async () => {
  const { ask, read } = await serverWith(food, "food.ttl")
  const text = async () => (await read("/api/ontology/{pid}/content", { format: "turtle" })).content
  const before = await text()
  const insert = (title: string) =>
    ask("POST", "/api/citations/{pid}/insert", { citation: citation(title), format: "turtle" })
  expect(await insert("Old")).toMatchObject({ status: 200, body: { change: {} } })
  await insert("New")
  // The lookahead, with the `s` flag, searches the whole text: neither "Old" nor "#Other" may
  // occur anywhere, and "New" must.
  expect(await text()).toMatch(/^(?!.*(?:Old|#Other)).*"New"/s)
  const remove = () => ask("DELETE", `/api/citations/{pid}/${encodeURIComponent("urn:citation:A1")}`)
  expect((await remove()).status).toBe(200)
  expect(await text()).toBe(before)
  // Removing a citation that is already gone succeeds as well.
  expect((await remove()).body).toMatchObject({ success: true })
  expect((await insert("Again")).status).toBe(200)
  // This text is valid Turtle but describes no citation, which is refused.
  expect(
    (await ask("POST", "/api/citations/{pid}/insert", { citation: food, format: "turtle" })).status,
  ).toBe(400)
})

test("one of several removed citations can be brought back", async () => {
  const { ask } = await serverWith(food, "food.ttl")
  const removals: string[] = []
  for (const key of ["A1", "A2"]) {
    const text = citation("Soup").replace("A1", key)
    await ask("POST", "/api/citations/{pid}/insert", { citation: text, format: "turtle" })
    const uri = encodeURIComponent(`urn:citation:${key}`)
    removals.push((await ask("DELETE", `/api/citations/{pid}/${uri}`)).body.change.changeSetId)
  }
  // Undoes the first removal although the second came after it; the two concern different keys and
  // do not block each other.
  const { body } = await ask("POST", `/api/ontology/{pid}/change-sets/${removals[0]}/undo`, {})
  expect(body).toMatchObject({ success: true })
})

// Each row gives a format, the text to insert in front of, and the citation written in that
// format.
test.each([
  [
    "rdfxml",
    "</rdf:RDF>",
    '<owl:NamedIndividual rdf:about="urn:citation:A1"><rdf:type rdf:resource="http://www.w3.org/ns/prov#Entity"/></owl:NamedIndividual>',
  ],
  [
    "manchester",
    "Class:",
    "Individual: <urn:citation:A1>\n    Types: <http://www.w3.org/ns/prov#Entity>\n\n",
  ],
])(
  "a citation that came and went in the %s text leaves nothing in the file",
  async (format, before, block) => {
    const { ask, read } = await serverWith(food, "food.ttl")
    const text = async (format: string) => (await read("/api/ontology/{pid}/content", { format })).content
    const save = (content: string) => ask("POST", "/api/ontology/{pid}/code-view-save", { content, format })
    const [own, shown] = [await text("turtle"), await text(format)]
    // Only the first match is replaced, so the block goes in once.
    expect((await save(shown.replace(before, block + before))).status).toBe(200)
    expect(await text("turtle")).toMatch(/^<urn:citation:A1>/m)
    // Saving the text as first shown takes the citation out again, and the Turtle must then equal
    // the original to the letter.
    await save(shown)
    expect(await text("turtle")).toBe(own)
  },
)

const resolver = createServer((request, response) => {
  if (request.url?.includes("gone")) return response.writeHead(404).end()
  if (request.url?.includes("down")) return response.writeHead(503).end()
  if (request.url?.includes("bare")) return response.writeHead(406).end()
  if (request.url?.includes("page"))
    return response.writeHead(200, { "Content-Type": "text/html" }).end("<title>Soup</title>")
  if (request.url?.includes("elsewhere")) {
    // Another host, to which only a registered DOI leads.
    const { port } = resolver.address() as AddressInfo
    return response.writeHead(302, { Location: `http://localhost:${port}/gone` }).end()
  }
  const work = {
    title: "Soup: a history",
    "container-title": ["Food"],
    issued: { "date-parts": [[2020, 1]] },
  }
  response.writeHead(200, { "Content-Type": "application/vnd.citationstyles.csl+json" })
  response.end(JSON.stringify(work))
})
beforeAll(async () => {
  // Port 0 lets the system pick a free one, which is known only once the server listens; the
  // variable is therefore set afterwards.
  await new Promise<void>(resolve => resolver.listen(0, "127.0.0.1", resolve))
  process.env.KELVARIN_DOI_RESOLVER_URL = `http://127.0.0.1:${(resolver.address() as AddressInfo).port}`
})
afterAll(() => {
  // Deleted rather than set to undefined, which Node would store as the text "undefined".
  delete process.env.KELVARIN_DOI_RESOLVER_URL
  resolver.close()
})

// Titles match despite case and punctuation. Where no record can be read, nothing speaks against
// the work, so even the title "Bread" passes as relevant.
test.each([
  [
    "the same work",
    { doi: "10.1234/x", title: "SOUP — a History", year: "2020" },
    200,
    { valid: true, relevant: true },
  ],
  [
    "another year",
    { doi: "10.1234/x", year: "2021" },
    200,
    { valid: true, relevant: false, resolvedYear: "2020" },
  ],
  [
    "another work",
    { doi: "10.1234/x", title: "Bread" },
    200,
    { relevant: false, error: expect.stringContaining("title") },
  ],
  ["no such DOI", { doi: "10.1234/gone" }, 200, { valid: false }],
  ["no record of the work", { doi: "10.1234/bare", title: "Bread" }, 200, { valid: true, relevant: true }],
  ["a page for people", { doi: "10.1234/page", title: "Bread" }, 200, { valid: true, relevant: true }],
  ["a publisher's lost page", { doi: "10.1234/elsewhere" }, 200, { valid: true, relevant: true }],
  ["no answer", { doi: "10.1234/down" }, 502, { message: expect.any(String) }],
  ["no DOI", { doi: "../x" }, 400, {}],
])("%s", async (_, question, status, body) => {
  const { ask } = await testServer({})
  const answer = await ask("GET", `/api/citations/validate-doi?${new URLSearchParams(question)}`)
  expect(answer).toMatchObject({ status, body })
  // A resolver that is down says nothing about the DOI, so the answer carries a `message` but no
  // `error`, the field that explains a mismatch.
  if (status === 502) expect(answer.body.error).toBeUndefined()
})
