/*
 * Sends SPARQL queries over HTTP to servers holding a small pizza ontology, and checks the answers
 * as well as the limits on rows, memory and threads. The heavy queries join patterns that share no
 * variable, so a few triples are enough to make them huge. Tests that build on an edit or on a
 * running query depend on the order of their steps. The last test calls `withPrefixes` directly
 * and needs no server.
 */
import { expect, test } from "vitest"
import { withPrefixes } from "../sparql/withPrefixes.ts"
import { tokenFor } from "../testPeople.ts"
import { serverWith, testServer, uploadForm } from "../testServer.ts"
import { webServer } from "../testWebServer.ts"

/**
 * Napoli and Hawaii are the two subclasses that later row counts rely on. The class with brackets
 * in its IRI makes the store take in an odd name in every test that loads this.
 */
const menu = `
Prefix(:=<http://x.org/pizza#>) Prefix(owl:=<http://www.w3.org/2002/07/owl#>)
Ontology(<http://x.org/pizza> Declaration(Class(<http://x.org/[odd]>)) SubClassOf(:Napoli :Pizza) SubClassOf(:Hawaii :Pizza))`

test("a query sees the latest edit, and cannot change anything", async () => {
  const { ask } = await serverWith(menu)
  // Gives the body on success and the bare status otherwise, so one `expect` can check either.
  const query = async (text: string) => {
    const { status, body } = await ask("POST", "/api/ontology/{pid}/sparql", { query: text })
    return status === 200 ? body : status
  }
  const pizza = (name: string) => ({ pizza: { type: "uri", value: `http://x.org/pizza#${name}` } })
  // `?none` is never bound but must still appear as a column. The query declares neither `rdfs:`
  // nor `:`, so the server has to supply both.
  expect(await query("SELECT ?pizza ?none { ?pizza rdfs:subClassOf :Pizza } ORDER BY ?pizza")).toMatchObject({
    kind: "table",
    columns: ["pizza", "none"],
    rows: [pizza("Hawaii"), pizza("Napoli")],
    truncated: false,
  })
  const diavola = {
    type: "createClass",
    iri: "http://x.org/pizza#Diavola",
    parent: "http://x.org/pizza#Pizza",
  }
  // The queries below need this edit, so it must be awaited before they are sent.
  await ask("POST", "/api/ontology/mutations/{pid}", { ops: [diavola] })
  // The word in the trailing comment names another form of query and must not change how this one
  // is answered.
  expect(await query("ASK { :Diavola rdfs:subClassOf :Pizza } # describe")).toMatchObject({ value: true })
  expect(await query("CONSTRUCT { ?x a :Dish } { ?x rdfs:subClassOf :Pizza }")).toMatchObject({
    kind: "graph",
    text: expect.stringContaining("Diavola"),
  })
  // All of these rows would fill the memory.
  const everything = Array.from("abcdef", letter => `?${letter}1 ?${letter}2 ?${letter}3`).join(" . ")
  // Six patterns with nothing in common multiply: 10 triples would already give 10^6 = 1,000,000
  // rows.
  expect(await query(`SELECT * { ${everything} }`)).toMatchObject({ truncated: true })
  expect(await query("DELETE WHERE { ?a ?b ?c }")).toBe(400)
  // SERVICE would have the server call another address, so it has to be refused like an update.
  expect(await query("SELECT * { SERVICE <http://127.0.0.1:9/> { ?a ?b ?c } }")).toBe(400)

  // What is too much for the store spoils nobody's next query.
  expect(await query(`SELECT * ${"{".repeat(9000)} ?a ?b ?c ${"}".repeat(9000)}`)).toBe(400)
  // Asking for Diavola and not for just any triple shows that the edit outlived the refused query.
  expect(await query("ASK { :Diavola ?b ?c }")).toMatchObject({ value: true })
})

test("a query ends before it takes the computer's memory", async () => {
  const { ask } = await serverWith(menu)
  // Each step doubles the text before it, from `?text0` with 16 characters to `?text26` with 16 ·
  // 2^26 = 1,073,741,824. The result is a single row, so a limit on rows would not help.
  const doubled = Array.from(
    { length: 26 },
    (_, index) => `BIND(CONCAT(?text${index}, ?text${index}) AS ?text${index + 1})`,
  )
  const query = `SELECT (STRLEN(?text26) AS ?length) { BIND("0123456789abcdef" AS ?text0) ${doubled.join(" ")} }`
  const { status, body } = await ask("POST", "/api/ontology/{pid}/sparql", { query })
  // It must end as an ordinary refusal. The memory checked next is the highest the process ever
  // reached, so freeing it in time for the check would not hide a peak.
  expect([status, body.error]).toEqual([400, expect.stringContaining("too much for the server")])
  // In kilobytes, of all threads.
  expect(process.resourceUsage().maxRSS).toBeLessThan(1_500_000)
})

test("nobody waits for the long query of somebody else, nor for one that was given up", async () => {
  const { ask, port, pid } = await serverWith(menu)
  // Eight unrelated patterns, so even 10 triples make 10^8 combinations. COUNT returns one row,
  // which keeps the row limit from ending the query early.
  const everything = Array.from("abcdefgh", letter => `?${letter}1 ?${letter}2 ?${letter}3`).join(" . ")
  // Sends a long query without waiting for it and hands back the means to stop it. The empty
  // `catch` takes the error that aborting causes.
  const begin = () => {
    const stopped = new AbortController()
    const request = {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ query: `SELECT (COUNT(*) AS ?all) { ${everything} }` }),
      signal: stopped.signal,
    }
    fetch(`http://127.0.0.1:${port}/api/ontology/${pid}/sparql`, request).catch(() => undefined)
    return stopped
  }
  const answer = async () =>
    (await ask("POST", "/api/ontology/{pid}/sparql", { query: "ASK { ?a ?b ?c }" })).body
  const first = begin()
  // The first long query has not been stopped yet, so this answer has to come beside it.
  expect(await answer()).toMatchObject({ value: true })
  const second = begin()
  // Not awaited on purpose: the short query is under way while both long ones are aborted, and
  // must not be lost with them.
  const waiting = answer()
  for (const query of [first, second]) query.abort()
  expect(await waiting).toMatchObject({ value: true })
})

test("endless queries of one person leave others their threads", async () => {
  const server = await webServer({ ann: "OWNER", bob: "MEMBER" })
  // Shared with all, so that Bob may query Ann's ontology.
  const { project } = (
    await server.as("ann", "POST", "/api/projects", { workspaceId: "lab", name: "Menu", shareWith: "all" })
  ).body
  const file = await server.as(
    "ann",
    "POST",
    `/api/projects/${project.projectId}/files`,
    uploadForm("a.ofn", menu),
  )
  const path = `/api/ontology/${project.projectId}--${file.body.fileId}/sparql`
  const everything = Array.from("abcdefgh", letter => `?${letter}1 ?${letter}2 ?${letter}3`).join(" . ")
  const endless = { query: `SELECT (COUNT(*) AS ?all) { ${everything} }` }
  const stopped = new AbortController()
  // All twenty carry Ann's token and one signal, so they count as hers and can be stopped
  // together. None is awaited, since none would finish soon.
  for (let number = 0; number < 20; number++)
    void fetch(`http://127.0.0.1:${server.port}${path}`, {
      method: "POST",
      headers: { "Content-Type": "application/json", Authorization: `Bearer ${tokenFor("ann")}` },
      body: JSON.stringify(endless),
      signal: stopped.signal,
    }).catch(() => {})
  const short = { query: "ASK { ?a ?b ?c }" }
  // Bob asks before the abort, while Ann's queries are still open.
  expect((await server.as("bob", "POST", path, short)).body).toMatchObject({ value: true })
  stopped.abort()
  // Stopped queries must give up their threads, or Ann would now be kept waiting by her own.
  expect((await server.as("ann", "POST", path, short)).body).toMatchObject({ value: true })
})

test("a query sees what the ontology imports, and a file or an own limit has all rows", async () => {
  const server = await testServer()
  const { id, fileIds } = await server.project("Menu", {
    "menu.ofn": "Ontology(<http://x.org/menu> Import(<http://x.org/pizza>))",
    "pizza.ofn": menu,
  })
  const query = async (text: string, isComplete = false) =>
    (await server.ask("POST", `/api/ontology/${id}--${fileIds[0]}/sparql`, { query: text, isComplete })).body
  // The asked file holds nothing but the import, so both rows must come from the other one. The
  // empty objects check only how many rows there are.
  expect(await query("SELECT ?a { ?a rdfs:subClassOf <http://x.org/pizza#Pizza> }")).toMatchObject({
    rows: [{}, {}],
  })
  // Five unrelated patterns give the fifth power of the number of triples. With 7 triples that is
  // 16,807 rows, with 6 only 7,776, so a much smaller menu would no longer reach the limit.
  const all = "SELECT ?a { ?a ?b ?c . ?d ?e ?f . ?g ?h ?i . ?j ?k ?l . ?m ?n ?o }"
  const { rows, truncated } = await query(all)
  expect([rows.length, truncated]).toEqual([10_000, true])
  // Just above the usual 10,000, so a limit that still applied would show.
  expect((await query(`${all} LIMIT 10003`)).rows).toHaveLength(10_003)
  const whole = await query(all, true)
  expect(whole.truncated).toBe(false)
  expect(whole.rows.length).toBeGreaterThan(10_003)
})

test.each([
  ["SELECT * {\n  ?a a dish:Soup }", "The prefix “dish:” is not declared (line 2, column 8)"],
  ["DELETE WHERE { ?a ?b ?c }", "This tab only reads"],
  ["SELECT * {\n  ?a ?b ?c ?d }", "“?d” cannot stand here (line 2, column 12)"],
  ["SELEC * { ?a ?b ?c }", "“SELEC” cannot stand here (line 1, column 1)"],
  ["SELECT * { ?a a :Pizza # all\n", "The query ends too early (line 2, column 1)"],
  ["SELECT * { ?a a :Pizza } LIMIT many", "Expected a number instead of “many” (line 1, column 32)"],
])("%s: %s", async (query, text) => {
  const { ask } = await serverWith(menu)
  const { status, body } = await ask("POST", "/api/ontology/{pid}/sparql", { query })
  expect({ status, error: body.error }).toEqual({ status: 400, error: expect.stringContaining(text) })
})

// The second column lists the prefixes to be added, with "" for the bare colon. One that the query
// declares is left alone, and `dish:` inside an IRI, a string or a comment does not count as used.
test.each([
  ["SELECT * { ?a a dish:Soup }", ["dish"]],
  ["SELECT * { ?a a :Soup }", [""]],
  ["PREFIX dish: <http://other/> SELECT * { ?a a dish:Soup }", []],
  ["SELECT * { ?a ?b <http://dish:80/> ; ?c 'dish:Soup' } # dish:Soup", []],
])("%s gets the prefixes that it lacks", (query, added) => {
  const whole = withPrefixes(query, { "": "http://x.org/#", dish: "http://x.org/dish#" })
  // The query itself must stay unchanged at the end; whatever precedes it is the added head.
  expect(whole.endsWith(query)).toBe(true)
  const head = whole.slice(0, whole.length - query.length)
  // `\w*` also matches an empty name, which is how the bare colon is found.
  expect(Array.from(head.matchAll(/PREFIX (\w*):/g), ([, prefix]) => prefix)).toEqual(added)
})
