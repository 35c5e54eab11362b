/*
 * Checks the source view of an ontology: reading its text in several formats, saving an edited
 * text, putting another text or file in its place, and what remains on disk afterwards. Most tests
 * start from `serverWithPets`, read a text with `source`, change it as a string, send it back with
 * `save` and read again. The version that comes with a text ties a save to the reading it was
 * based on. Tests about restarts close the server first and open a second one on the same data
 * folder.
 */
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { crc32 } from "node:zlib"
import { expect, onTestFinished, test } from "vitest"
import { textRoom } from "../store/SourceTexts.ts"
import { serverWith, testServer, uploadForm } from "../testServer.ts"

/**
 * Tests below rely on details of this text. Cat and Dog are disjoint, so an individual in both
 * makes the ontology inconsistent. “Cat” in quotation marks occurs once, so replacing it touches
 * the label and nothing else.
 */
const pets = `@prefix : <http://x.org/p#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://x.org/p> a owl:Ontology .
:Cat a owl:Class ; rdfs:label "Cat" ; owl:disjointWith :Dog .
:Dog a owl:Class ; rdfs:seeAlso [ rdfs:label "a note" ] .
:shelf <http://www.w3.org/1999/02/22-rdf-syntax-ns#value> "plain data" .
`

/**
 * `source` gives the body of the answer alone, `save` the status as well, since many tests expect
 * a refusal. `fields` adds to the body of a save, for example the version that the text was read
 * at.
 */
async function serverWithPets(content = pets) {
  const server = await serverWith(content, "pets.ttl")
  const source = (format: string) => server.read("/api/ontology/{pid}/content", { format })
  const save = (content: string, format: string, fields: object = {}) =>
    server.ask("POST", "/api/ontology/{pid}/code-view-save", { content, format, ...fields })
  return { ...server, source, save }
}

test.each(["turtle", "rdfxml", "ntriples", "owlxml", "manchester", "functional", "jsonld"])(
  "an edit of the %s text is one change that leaves everything else alone, and can be undone",
  async format => {
    const { source, save, ask, read } = await serverWithPets()
    const before = await source(format)
    const all = await source("turtle")
    // Saving a text just as it was read succeeds, but makes no change: the version stays where it
    // was.
    expect(await save(before.content, format, { expectedSourceVersion: before.sourceVersion })).toMatchObject(
      {
        status: 200,
        body: { success: true, sourceVersion: before.sourceVersion },
      },
    )
    // The label stands between quotation marks or XML tags in these formats, whereas the name in
    // an IRI follows “#” or “:”. The pattern therefore finds the label and leaves the class its
    // name.
    const saved = await save(before.content.replace(/(["> ])Cat(["<])/, "$1Tom$2"), format)
    const version = saved.body.sourceVersion
    expect(version).toBeGreaterThan(before.sourceVersion)
    expect(saved.body).toMatchObject({
      success: true,
      change: { version, lists: ["classes"] },
    })
    // Whichever format was edited, the Turtle text may differ in this one label only. That
    // includes the blank node and the plain data about :shelf, which are no axioms about classes.
    expect((await source("turtle")).content).toBe(all.content.replace('"Cat"', '"Tom"'))
    expect((await read("/api/ontology/{pid}/undo/queue")).steps[0]).toMatchObject({ label: "Edit source" })
    await ask("POST", "/api/ontology/{pid}/undo", {})
    expect((await source(format)).content).toBe(before.content)
  },
)

test("a text that declares another prefix stays as it was typed", async () => {
  const { source, save } = await serverWithPets()
  // The comment and the three spaces are nothing that the ontology itself could hold, so they come
  // back only if the text is kept as typed.
  const typed = `@prefix dc: <http://purl.org/dc/elements/1.1/> . # for titles\n${pets}:Cat   dc:title "Cat" .\n`
  await save(typed, "turtle")
  expect((await source("turtle")).content).toBe(typed)
})

test("N-Triples from elsewhere, which have no prefixes, take none away", async () => {
  const { source, save } = await serverWithPets()
  const { content } = await source("ntriples")
  // Without the lines that begin with “#”, bare triples are left. The Turtle text must keep its
  // prefixes even so.
  await save(content.replace(/^#.*\n/gm, "").replace('"Cat"', '"Tom"'), "ntriples")
  expect((await source("turtle")).content).toBe(pets.replace('"Cat"', '"Tom"'))
})

test.each([
  ["turtle", "ttl"],
  ["rdfxml", "rdf"],
  ["ntriples", "nt"],
  ["owlxml", "owl"],
  ["functional", "ofn"],
  ["jsonld", "jsonld"],
  ["manchester", "ofn"],
])(
  "a line touched in the %s source is the only one that changes in the stored file",
  async (format, ending) => {
    const text = await readFile("examples/garden.ofn", "utf8")
    const label = 'AnnotationAssertion(rdfs:label :helga "Helga the Snail")'
    // Helga gets three labels: the plain one, one with another value, and one with the first value
    // and a language tag. The edit below touches just one of the two that read alike, and the
    // other must stay as it is.
    const labels = [label, label.replace("Helga the Snail", "House Mover"), label.replace('")', '"@en)')]
    const garden = await serverWith(text.replace(label, labels.join("\n")), "garden.ofn")
    const { content } = await garden.read("/api/ontology/{pid}/content", { format })
    // The garden is written in the format under test and then given to a second server as its
    // file. What is shown, edited and stored there is thus the same format throughout.
    const { ask, read, dataFolder } = await serverWith(content, `garden.${ending}`)
    const shown = await read("/api/ontology/{pid}/content", { format })
    const touched = shown.content.replace("Helga the Snail", "Helga the Slug")
    // Guards the test itself: had the label not been found, the comparison at the end would prove
    // nothing.
    expect(touched).not.toBe(content)
    await ask("POST", "/api/ontology/{pid}/code-view-save", { content: touched, format })
    await ask("POST", "/api/desktop/save/{pid}")
    const files = await readdir(dataFolder, { recursive: true })
    const stored = files.find(name => name.endsWith("content")) ?? ""
    expect(await readFile(join(dataFolder, stored), "utf8")).toBe(touched)
  },
)

test.each(["functional", "manchester"])(
  "line ends inside a value survive the text field that the %s source went through",
  async format => {
    const note = (text: string) => `:Cat rdfs:comment "${text}" .\n`
    // Cat has two values with CR LF inside. Dog has the first of them with a bare LF, so the two
    // look alike once the CRs are gone.
    const notes = [note("one\\r\\ntwo"), note("three\\r\\nfour"), note("one\\ntwo").replace("Cat", "Dog")]
    const { source, save } = await serverWithPets(pets + notes.join(""))
    const before = (await source("ntriples")).content
    // Does what a browser's text field does to line ends, and so takes the CR out of the values,
    // too.
    const shown = (await source(format)).content.replaceAll("\r\n", "\n")
    await save(shown.replace("three", "drei"), format)
    // Only the value that was edited loses its CR. “one\r\ntwo” gets its own back although the
    // text came without it, and the similar value of Dog gains none.
    expect((await source("ntriples")).content).toBe(before.replace("three\\r", "drei"))
  },
)

test("a new name of the ontology stands where the old one did", async () => {
  // The ontology is described in two places here, by its declaration near the top and by this
  // statement at the end, which has no line end after it. The edited text must come back with both
  // where they were.
  const { source, save } = await serverWithPets(
    `${pets}<http://x.org/p> rdfs:label "Pets" ; rdfs:comment "All of them." .`,
  )
  const { content } = await source("turtle")
  const touched = content.replace('"Pets"', '"Animals"')
  await save(touched, "turtle")
  expect((await source("turtle")).content).toBe(touched)
})

test("a text whose answer got lost can be sent again; one that others have overtaken cannot", async () => {
  const { source, save } = await serverWithPets()
  const { content, sourceVersion: expectedSourceVersion } = await source("turtle")
  const edited = content.replace('"Cat"', '"Tom"')
  const { sourceVersion } = (await save(edited, "turtle", { expectedSourceVersion })).body
  // The version is old by now, but the ontology already holds this very text, so the answer is
  // that of the first time. The former text with the same old version would take the edit back,
  // and is refused.
  expect(await save(edited, "turtle", { expectedSourceVersion })).toMatchObject({
    status: 200,
    body: { success: true, sourceVersion },
  })
  expect(await save(content, "turtle", { expectedSourceVersion })).toMatchObject({ status: 409 })
})

test("refuses what does not parse, is out of date, loses most of the ontology or contradicts itself", async () => {
  // With forty more classes, saving `pets` alone loses most of the ontology.
  const many = Array.from({ length: 40 }, (_, number) => `:C${number} a owl:Class .\n`).join("")
  const { source, save } = await serverWithPets(pets + many)
  const { content, sourceVersion } = await source("turtle")
  // The saves run one after another, as each is awaited in its place. The second has two faults, a
  // syntax error and an old version; its 409 shows that the version is looked at first.
  const refusals = [
    await save(`${content}\n:Fish a Class .\n`, "turtle"),
    await save(`${content}\n:Fish a Class .\n`, "turtle", { expectedSourceVersion: sourceVersion - 1 }),
    await save(pets, "turtle"),
    await save(`${content}\n:tom a :Cat , :Dog .\n`, "turtle"),
  ]
  const line = content.split("\n").length + 1
  expect(
    refusals.map(({ status, body }) => [status, body.errorType ?? body.conflictBlocked, body.error]),
  ).toEqual([
    [422, "SYNTAX_ERROR", `Expected a name instead of “Class” (line ${line}, column 9)`],
    [409, true, expect.any(String)],
    [422, "SUSPICIOUS_SIZE_REDUCTION", expect.any(String)],
    [
      422,
      "INCONSISTENT_ONTOLOGY",
      "Inconsistent: “tom” belongs to “Cat” and “Dog”, which exclude each other.",
    ],
  ])
  // None of the four refusals left a trace in text or version. The third text is then accepted
  // because the loss is confirmed.
  expect(await source("turtle")).toMatchObject({ content, sourceVersion })
  expect((await save(pets, "turtle", { confirmLargeReduction: true })).status).toBe(200)
})

test("a very large text is saved like any other", async () => {
  const { source, save } = await serverWithPets()
  const { content } = await source("turtle")
  // One line has 7,004 characters with its line end, so 2,600 of them make about 18 million. In
  // UTF-8 it is more, since “ß” takes two bytes.
  const comment = `# ${"Straße ".repeat(1000)}\r\n`.repeat(2600)
  expect((await save(content.replace('"Cat"', '"Straße"') + comment, "turtle")).status).toBe(200)
  const lines = comment.replaceAll("\r\n", "\n")
  // Compared by `===`, so that a failure reports a mere false instead of a difference between
  // millions of characters.
  expect((await source("turtle")).content === content.replace('"Cat"', '"Straße"') + lines).toBe(true)
})

test("a text in the file's own format stays as it was typed, after other edits and a restart too", async () => {
  // The file has CR LF, the text is shown with LF, and the save at the end must write CR LF again.
  const { source, save, read, ask, dataFolder, close, pid } = await serverWithPets(
    pets.replaceAll("\n", "\r\n"),
  )
  const { content, sourceVersion } = await source("turtle")
  expect(content).toBe(pets)
  const unsaved = async () => (await read("/api/desktop/draft-status/{pid}")).hasDraft
  // Some editors part pages by a form feed.
  const typed = content.replace(":Cat a", "# \f purrs\n:Cat   a")
  // Only layout and a comment differ, so no list of entities has to be loaded anew; Cat is named
  // because the typing was done at its lines.
  const saved = await save(typed, "turtle", { expectedSourceVersion: sourceVersion })
  // Somebody else's older text would overwrite it.
  expect(saved.body).toMatchObject({ success: true, change: { lists: [], iris: ["http://x.org/p#Cat"] } })
  expect((await save(`${content}# late\n`, "turtle", { expectedSourceVersion: sourceVersion })).status).toBe(
    409,
  )
  // The same old version as in the refused save, but the text is the one already held, so it is
  // not late.
  expect((await save(typed, "turtle", { expectedSourceVersion: sourceVersion })).status).toBe(200)
  expect(await unsaved()).toBe(true)

  // This edit does not come through the source, and the server closes without a request to save.
  // After the restart the new label must stand inside the typed text, with the layout around it
  // kept.
  const op = { type: "updateClassLabel", iri: "http://x.org/p#Cat", label: "Tom" }
  await ask("POST", "/api/ontology/mutations/{pid}", { ops: [op] })
  await close()
  const again = await testServer({ dataFolder })
  const shown = await again.ask("GET", `/api/ontology/${pid}/content?format=turtle`)
  const edited = typed.replace('"Cat"', '"Tom"')
  expect(shown.body.content).toBe(edited)
  await again.ask("POST", `/api/desktop/save/${pid}`, {})
  expect((await again.ask("GET", `/api/desktop/draft-status/${pid}`)).body.hasDraft).toBe(false)
  const files = await readdir(dataFolder, { recursive: true })
  // Matches the stored file and any text kept beside it under a longer name that begins with
  // “content”. After the save a single one may be left.
  const stored = files.filter(name => /content[^/]*$/.test(name))
  expect(stored).toHaveLength(1)
  expect(await readFile(join(dataFolder, stored[0]!), "utf8")).toBe(edited.replaceAll("\n", "\r\n"))
})

test("typed comments outlive edits that come while they are saved", async () => {
  const { source, save, ask } = await serverWithPets()
  const comments: string[] = []
  for (let round = 0; round < 12; round++) {
    const { content, sourceVersion } = await source("turtle")
    const comment = `# Round ${round}.`
    const saving = save(`${content}${comment}\n:Pet${round} a owl:Class .\n`, "turtle", {
      expectedSourceVersion: sourceVersion,
    })
    // The edits start 0, 2, 4 and 6 milliseconds after the save was sent, so that they can meet it
    // at different points of its work.
    const edits = Array.from({ length: 4 }, async (_, number) => {
      await new Promise(resolve => setTimeout(resolve, number * 2))
      const op = { type: "createClass", iri: `http://x.org/p#Other${round}-${number}` }
      await ask("POST", "/api/ontology/mutations/{pid}", { ops: [op] })
    })
    // An edit that was sooner lets nothing be saved, and says so.
    if ((await saving).status === 200) comments.push(comment)
    // Lets no edit of this round run into the next, which begins by reading the version.
    await Promise.all(edits)
  }
  // At least one save must have come through, or the order of comments below would say nothing.
  expect(comments).not.toEqual([])
  expect((await source("turtle")).content.match(/^# .*$/gm)).toEqual(comments)
})

test("whoever reads a text at the moment of somebody's save takes none of their comments away", async () => {
  const { source, save } = await serverWithPets()
  // Builds on a text together with the version it was read at, as a page does that somebody types
  // in.
  const type = ({ content, sourceVersion }: Awaited<ReturnType<typeof source>>, name: string) =>
    save(`${content}# ${name}.\n:${name} a owl:Class .\n`, "turtle", { expectedSourceVersion: sourceVersion })
  const comments: string[] = []
  for (let round = 0; round < 12; round++) {
    const before = await source("turtle")
    const saving = type(before, `A${round}`)
    let seen = before
    // Reads until the version moves, which can be before the save has been answered. The text that
    // comes with the new version must have the comment of A already, since B is typed into it and
    // would otherwise remove it.
    while (seen.sourceVersion === before.sourceVersion) seen = await source("turtle")
    const statuses = [(await type(seen, `B${round}`)).status, (await saving).status]
    expect(statuses).toEqual([200, 200])
    comments.push(`# A${round}.`, `# B${round}.`)
  }
  expect((await source("turtle")).content.match(/^# .*$/gm)).toEqual(comments)
})

test("an edited text for which the disk has no room is an edit all the same, without its layout", async () => {
  const { source, save, pid, dataFolder } = await serverWithPets()
  const [project = "", file = ""] = pid.split("--")
  /** Nothing can be stored under the name that this text would get. */
  const refuse = async (text: string) => {
    // Has to follow the store's way of naming a typed text: its length in bytes and its CRC-32 in
    // base 36. A folder of that name, with another folder inside, stands where the file would go.
    // If the naming changes, this must change with it, or nothing is refused any more.
    const name = `content.typed-${Buffer.byteLength(text)}-${crc32(text).toString(36)}`
    await mkdir(join(dataFolder, "projects", project, "files", file, name, "full"), { recursive: true })
    return text
  }
  const before = await source("turtle")
  const edited = await refuse(`${before.content}:Owl   a owl:Class .\n`)
  // The new class is an edit by itself, so the save succeeds and merely loses its layout. The
  // second text differs by empty lines alone; with no room for the layout nothing of it could be
  // kept, so it fails and leaves text and version as they were.
  expect((await save(edited, "turtle", { expectedSourceVersion: before.sourceVersion })).status).toBe(200)
  const after = await source("turtle")
  expect(after.content).toContain(":Owl")
  const spaced = await refuse(`${after.content}\n\n`)
  expect((await save(spaced, "turtle")).status).toBe(500)
  expect(await source("turtle")).toEqual(after)
})

test("whom the text does not name any more is gone", async () => {
  const { source, save, read } = await serverWithPets(`${pets}:tom a :Cat .\n`)
  const { content } = await source("turtle")
  // Both line ends around the statement go with it, so the text now ends without one and must come
  // back that way.
  const text = content.replace(/\n:tom [^.]*\.\n/, "")
  await save(text, "turtle")
  expect((await source("turtle")).content).toBe(text)
  expect(await read("/api/ontology/individuals/{pid}")).toEqual([])
})

test("an inconsistent ontology may be mended in steps", async () => {
  const { source, save } = await serverWithPets(`${pets}:tom a :Cat , :Dog .\n:rex a :Cat , :Dog .\n`)
  const { content } = await source("turtle")
  expect((await save(content.replace(/(:tom [^.]*)a :Dog/, "$1a :Cat"), "turtle")).status).toBe(200)
})

test("shows pages of the same text, and a text put in its place until the next change", async () => {
  const { source, save, read, ask } = await serverWithPets()
  const { content, sourceVersion } = await source("turtle")
  const lines = content.trimEnd().split("\n")
  // `startLine` counts from 0, so 2 and a count of 3 give the items 2, 3 and 4. `totalBytes` is
  // the size of the whole text with its last line end, not that of the page.
  expect(
    await read("/api/ontology/{pid}/content-page", { format: "turtle", startLine: "2", lineCount: "3" }),
  ).toEqual({
    success: true,
    content: lines.slice(2, 5).join("\n"),
    lineCount: 3,
    totalLines: lines.length,
    totalBytes: Buffer.byteLength(content),
    sourceVersion,
    cached: false,
  })
  const citation = `<urn:citation:A1> a <http://www.w3.org/ns/prov#Entity> ; <http://purl.org/dc/elements/1.1/title> "T" .`
  const stored = { content: "# mine", format: "turtle", citation }
  // The text is stored for Turtle, yet the citation that comes with it shows in the other formats,
  // too.
  await ask("POST", "/api/ontology/{pid}/code-view-cache", stored)
  expect(await source("functional")).toMatchObject({
    content: expect.stringContaining("urn:citation:A1"),
    cached: true,
  })
  expect((await source("rdfxml")).content).toContain("urn:citation:A1")
  // An edit that is refused when it was made in part changes nothing.
  const ops = [{ type: "createClass", iri: "http://x.org/p#Owl" }, { type: "unknown" }]
  expect((await ask("POST", "/api/ontology/mutations/{pid}", { ops })).status).toBe(400)
  expect(await source("turtle")).toMatchObject({ content: "# mine", cached: true })
  // A real save ends the stored text, and the ontology's own is shown again.
  await save(content, "turtle")
  expect(await source("turtle")).toMatchObject({ content, cached: false })
})

test("what one account has put in the place of texts has a limit over all ontologies", async () => {
  // `textRoom` is shared by everything in this process, so the former limit is put back even if
  // the test fails.
  const { bytes } = textRoom
  onTestFinished(() => void Object.assign(textRoom, { bytes }))
  const server = await testServer()
  const ontology = "Ontology(<http://x.org/>)"
  const { id, fileIds } = await server.project("Texts", { "a.ofn": ontology, "b.ofn": ontology })
  const isMine = async (fileId: string) =>
    (await server.ask("GET", `/api/ontology/${id}--${fileId}/content?format=functional`)).body.cached
  // Each text has 1,002 characters, so one fits and two do not. The second pushes out the first,
  // though it belongs to another file.
  textRoom.bytes = 1_500
  for (const fileId of fileIds) {
    const text = { content: `# ${"m".repeat(1_000)}`, format: "functional" }
    await server.ask("POST", `/api/ontology/${id}--${fileId}/code-view-cache`, text)
    expect(await isMine(fileId)).toBe(true)
  }
  // Polled, because the first text need not be gone at the moment when the second has been
  // answered.
  await expect.poll(() => isMine(fileIds[0]!)).toBe(false)
  expect(await isMine(fileIds[1]!)).toBe(true)
})

test.each(["turtle", "rdfxml", "ntriples", "owlxml", "manchester", "functional", "jsonld"])(
  "an empty %s text empties the ontology",
  async format => {
    const { source, save } = await serverWithPets()
    // Passes without `confirmLargeReduction`, although everything goes. The ontology loses its IRI
    // as well, as the pattern below shows.
    expect(await save("\n", format)).toMatchObject({ status: 200, body: { success: true } })
    expect((await source("functional")).content).toMatch(/\nOntology\(\n\)\n$/)
  },
)

test("no name in a Turtle text looks like the end of a statement", async () => {
  const text = "Prefix(x.org:=<http://x.org/>)\nOntology(Declaration(Class(x.org:Fish)))"
  const { read } = await serverWith(text, "fish.ofn")
  const { content } = await read("/api/ontology/{pid}/content", { format: "turtle" })
  // Shortened to “x.org:Fish” the name would have a dot in it, so the full IRI is expected.
  expect(content).toContain("\n<http://x.org/Fish> a owl:Class .\n")
})

test("names the classes that can have no members", async () => {
  const { read } = await serverWithPets(`${pets}:CatDog rdfs:subClassOf :Cat , :Dog .\n`)
  expect(await read("/api/ontology/{pid}/unsatisfiable-classes-quick")).toEqual({
    unsatisfiableClasses: ["http://x.org/p#CatDog"],
    skipped: false,
  })
})

// The rows are a Turtle file without dogs, a file in another format, and one that contradicts
// itself. The last is accepted here, while a save of such a text is refused.
test.each([
  ["pets.ttl", pets.replace(':Dog a owl:Class ; rdfs:seeAlso [ rdfs:label "a note" ] .\n', "# No dogs.\n")],
  ["pets.ofn", "Ontology(<http://x.org/p> Declaration(Class(<http://x.org/p#Cat>)))"],
  ["contradicting.ttl", `${pets}:tom a :Cat , :Dog .\n`],
])("%s takes the ontology's place in one step, with all that it lacks", async (name, content) => {
  const { source, ask, read } = await serverWithPets()
  const before = (await source("functional")).content
  // “own” is the text in the file's format with its layout; the functional text beside it compares
  // the content alone.
  const text = (await source("own")).content
  const replaced = await ask("POST", "/api/ontology/{pid}/replace", uploadForm(name, content))
  expect(replaced).toMatchObject({ status: 200, body: { success: true } })
  const after = (await source("own")).content
  if (name.endsWith(".ttl")) expect(after).toBe(content)
  else expect(after).not.toContain(":Dog")
  expect(await read("/api/ontology/{pid}/undo/queue")).toMatchObject({
    steps: [{ label: `Replace with ${name}` }],
  })
  await ask("POST", "/api/ontology/{pid}/undo", {})
  expect((await source("functional")).content).toBe(before)
  // Whoever goes on before the next save finds the former lines, too.
  await ask("POST", "/api/ontology/mutations/{pid}", {
    ops: [{ type: "createClass", iri: "http://x.org/p#New", label: "New" }],
  })
  // With the line of the new class cut out, the text must be the former one to the letter, so undo
  // has brought back its layout and not only its content.
  expect((await source("own")).content.replace(/^:New .*\n/m, "")).toBe(text)
})

test("a file that could not be read is replaced by one that can", async () => {
  const { ask, read, source } = await serverWithPets("<<<<<<< HEAD")
  expect((await read("/api/ontology/{pid}/content")).status).not.toBe(200)
  const replaced = await ask("POST", "/api/ontology/{pid}/replace", uploadForm("pets.ttl", pets))
  expect(replaced.status).toBe(200)
  expect((await source("turtle")).content).toBe(pets)
})

test("a file that was cut short is replaced by a whole one", async () => {
  const { pid, read, close, dataFolder } = await serverWithPets()
  await read("/api/ontology/{pid}/content")
  await close()
  const [name] = (await readdir(dataFolder, { recursive: true })).filter(name => name.endsWith("content"))
  // Nine characters less leave the last string open. The file was read whole once before, and the
  // server is closed while it is altered.
  await writeFile(join(dataFolder, name!), pets.slice(0, -9))
  const { ask } = await testServer({ dataFolder })
  const content = `/api/ontology/${pid}/content?format=turtle`
  expect((await ask("GET", content)).body.error).toContain("cut short")
  expect((await ask("POST", `/api/ontology/${pid}/replace`, uploadForm("pets.ttl", pets))).status).toBe(200)
  expect((await ask("GET", content)).body.content).toBe(pets)
})

test("a file whose reading ends the server is given up, tried again when asked, and replaced whole", async () => {
  const { pid, ask, close, dataFolder } = await serverWithPets()
  const edit = { type: "createClass", iri: "http://x.org/p#Cow", label: "Cow" }
  expect(await ask("POST", "/api/ontology/mutations/{pid}", { ops: [edit] })).toMatchObject({ status: 200 })
  const endWhileReading = async () => {
    const [name] = (await readdir(dataFolder, { recursive: true })).filter(name =>
      name.endsWith("import.json"),
    )
    const record = JSON.parse(await readFile(join(dataFolder, name!), "utf8"))
    // Makes the record look as if reading the file had ended the server twice. It is written by
    // hand, so no server may be running on the folder at this time.
    await writeFile(join(dataFolder, name!), JSON.stringify({ ...record, brokenOff: 2 }))
  }
  await close()
  await endWhileReading()

  const second = await testServer({ dataFolder })
  const classes = `/api/ontology/classes/all/${pid}`
  expect(await second.ask("GET", `/api/ontology/status/${pid}`)).toMatchObject({
    body: { status: "ERROR", errorMessage: expect.stringContaining("ended twice") },
  })
  expect(await second.ask("GET", `/api/ontology/${pid}/graphdb/check`)).toMatchObject({
    body: { exists: false, givenUp: expect.stringContaining("ended twice") },
  })
  // Asking for the file again tries once more in spite of the record. The class Cow shows that the
  // edit made before is still there.
  await second.ask("POST", `/api/ontology/upload-by-file-ref/${pid}`)
  expect(JSON.stringify(await second.ask("GET", classes))).toContain("#Cow")
  await second.close()
  await endWhileReading()

  const third = await testServer({ dataFolder })
  // The third server replaces the file without a new try at reading it. The fourth shows that the
  // edits of the old file are not applied to the new one after a restart.
  const replaced = await third.ask("POST", `/api/ontology/${pid}/replace`, uploadForm("pets.ttl", pets))
  expect(replaced.status).toBe(200)
  await third.close()
  const fourth = await testServer({ dataFolder })
  expect(JSON.stringify(await fourth.ask("GET", classes))).not.toContain("#Cow")
  const { body } = await fourth.ask("GET", `/api/ontology/${pid}/content?format=turtle`)
  expect(body.content).toBe(pets)
})
