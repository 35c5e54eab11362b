/*
 * Runs exports against a test server, in the background and directly, and looks at the files and
 * warnings that result. A background export is started with a POST that returns a job id, followed
 * through its status and then downloaded by that id. The tests also look into the exports folder,
 * to see what is kept when the server closes or when many exports pile up. The last two ask in
 * advance what a format would lose.
 */
import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { expect, test } from "vitest"
import { serverWith } from "../testServer.ts"

/**
 * Besides plain classes this holds a typed comment and a rule, so tests can check that layout
 * survives and that losses are counted.
 */
const food = `Prefix(:=<http://x.org/p#>) Ontology(<http://x.org/p>
  # Flat, with something on it
  Declaration(Class(:Pizza)) AnnotationAssertion(rdfs:label :Pizza "Pizza") SubClassOf(:Pizza :Food) SubClassOf(:Pizza owl:Thing)
  SubClassOf(:Pizza ObjectSomeValuesFrom(:hasBase :Dough))
  DLSafeRule(Body(ClassAtom(:Pizza Variable(<urn:x>))) Head(ClassAtom(:Food Variable(<urn:x>)))))`

test("exports in the background and directly, with edits that are not saved yet", async () => {
  const { ask, read } = await serverWith(food, "my food.ofn")
  // The new class is never saved in this test, so finding Pasta in the file proves that pending
  // edits are exported.
  await ask("POST", "/api/ontology/mutations/{pid}", {
    ops: [{ type: "createClass", iri: "http://x.org/p#Pasta" }],
  })
  const { jobId } = (await ask("POST", "/api/ontology/export-async/{pid}?format=turtle")).body
  const status = () => read(`/api/ontology/export-async/status/${jobId}`)
  // The download below needs a finished file, so the status is asked for every 20 milliseconds
  // until then.
  while ((await status()).status !== "COMPLETED") await wait(20)
  const file = await ask("GET", `/api/ontology/export-async/download/${jobId}`)
  // The ending follows the chosen format: “my food.ofn” becomes “my food.ttl”.
  expect(file.headers.get("content-disposition")).toContain('filename="my food.ttl"')
  expect(file.headers.get("content-type")).toContain("text/turtle")
  expect(file.body).toContain(":Pasta a owl:Class")
  expect((await ask("GET", "/api/ontology/export/{pid}?format=turtle")).body).toBe(file.body)
  // Functional syntax is the format of the opened file, so the typed comment must survive. The s
  // flag lets the dot cross line ends, since Pasta is declared further down.
  const inOwnFormat = (await ask("GET", "/api/ontology/export/{pid}?format=functional")).body
  expect(inOwnFormat).toMatch(/# Flat, with something on it\n.*Declaration\(Class\(:Pasta\)\)/s)
})

test("a server that closes ends what it has begun to write", async () => {
  const { ask, close, dataFolder } = await serverWith(food)
  await ask("POST", "/api/ontology/warm/{pid}", {})
  const formats = ["turtle", "rdfxml", "functional", "owlxml", "manchester", "jsonld", "ntriples", "obo"]
  // The jobs are started together and just their ids are awaited, so closing can come while files
  // are still being written.
  const started = formats.map(format => ask("POST", `/api/ontology/export-async/{pid}?format=${format}`))
  const jobs = (await Promise.all(started)).map(({ body }) => body.jobId)
  await close()
  // An entry for each job shows that closing waited for all of them. Both lists are sorted because
  // the jobs may finish in another order than they began.
  expect((await readdir(join(dataFolder, "exports"))).sort()).toEqual(jobs.sort())
})

test("nobody fills the disk with exports: old ones make room", async () => {
  const { ask, read, dataFolder } = await serverWith(food)
  const start = async () => (await ask("POST", "/api/ontology/export-async/{pid}?format=turtle")).body.jobId
  const jobs: string[] = []
  for (let count = 0; count < 12; count++) {
    const jobId = await start()
    // Waiting for each export before starting the next fixes their age: the first job is surely
    // the oldest.
    await expect
      .poll(() => read(`/api/ontology/export-async/status/${jobId}`))
      .toEqual({ status: "COMPLETED" })
    jobs.push(jobId)
  }
  // Polled, because clearing out may end after the last status is COMPLETED. Twelve exports leave
  // ten.
  await expect.poll(() => readdir(join(dataFolder, "exports"))).toHaveLength(10)
  const fetched = async (jobId?: string) =>
    (await ask("GET", `/api/ontology/export-async/download/${jobId}`)).status
  expect([await fetched(jobs[0]), await fetched(jobs[11])]).toEqual([404, 200])
})

test("an export that nobody knows is over, not missing", async () => {
  const { read, ask } = await serverWith(food)
  // The status route answers an unknown id with an ordinary body, so a page that keeps asking
  // learns that it can stop.
  expect(await read("/api/ontology/export-async/status/nobodys")).toEqual({
    status: "ERROR",
    error: "This export is no longer available.",
  })
  expect((await ask("POST", "/api/ontology/export-async/{pid}?format=word")).status).toBe(400)
})

test("an export of a file that cannot be read says why", async () => {
  const { ask, read } = await serverWith(
    "Ontology(<http://x.org/p>\n Declaration(Klass(<urn:x>)))",
    "broken.ofn",
  )
  // Starting succeeds even though the file is broken, as reading happens within the job. The
  // reason, with the line of the unknown word, arrives through the status.
  const { jobId } = (await ask("POST", "/api/ontology/export-async/{pid}?format=turtle")).body
  const status = () => read(`/api/ontology/export-async/status/${jobId}`)
  await expect.poll(status).toEqual({ status: "ERROR", error: expect.stringContaining("line 2") })
})

test("OBO keeps whole names; what it has no words for is announced", async () => {
  const { ask, read } = await serverWith(food)
  // The label becomes the name, while ids stay full IRIs. The existential restriction is written
  // as a relationship.
  expect((await ask("GET", "/api/ontology/export/{pid}?format=obo")).body).toContain(
    "[Term]\nid: http://x.org/p#Pizza\nname: Pizza\nis_a: http://x.org/p#Food\nrelationship: http://x.org/p#hasBase http://x.org/p#Dough\n",
  )
  const warning = async (format: string) =>
    (await read("/api/ontology/{pid}/rules/export-check", { format })).warning
  expect(await warning("obo")).toContain("2 statements have no place")
  expect(await warning("turtle")).toBeUndefined()
})

test("statements that a format cannot hold are announced with their number", async () => {
  // The list with literals and the unnamed inverse property are valid RDF, but do not fit the
  // ontology syntaxes well. RDF/XML can hold them, so it gets no warning.
  const { read } = await serverWith(
    `@prefix : <http://x.org/#> . @prefix owl: <http://www.w3.org/2002/07/owl#> . @prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
     :A a rdfs:Class . :p a owl:ObjectProperty . :list owl:oneOf ( "a" "b" ) . [] owl:inverseOf :p ; rdfs:domain :A .`,
    "data.ttl",
  )
  const warning = async (format: string) =>
    (await read("/api/ontology/{pid}/rules/export-check", { format })).warning
  expect(await warning("functional")).toContain("5 statements have no place")
  expect(await warning("manchester")).toContain("6 statements have no place")
  expect(await warning("rdfxml")).toBeUndefined()
  // Statements can be lost without a rule among them, so the two facts are reported separately.
  expect(await read("/api/ontology/{pid}/rules/export-check", { format: "functional" })).toMatchObject({
    hasRules: false,
  })
})
