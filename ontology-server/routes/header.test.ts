/*
 * Tests what the metadata routes tell and change about an ontology's header: its IRI, annotations,
 * prefixes, imports and general class axioms. Most tests start from openPizza, which gives a fresh
 * server with one small ontology and helpers bound to its address. Edits are sent as requests, and
 * the lists are then read again to see their effect. Imports are resolved in the background, so
 * their state is polled through resolutionOf, whereas the answer to adding one already holds its
 * outcome.
 */
import { writeFile } from "node:fs/promises"
import { createServer } from "node:http"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { type TestServer, temporaryFolder, testServer } from "../testServer.ts"

/**
 * The counters expected below come from this text: four declarations and three logical axioms make
 * seven. Two of the three are general, since neither the first SubClassOf nor the equivalence has
 * a named class on its left or among its members. The two labels differ in nothing but the
 * language, which the test of annotations needs.
 */
const pizza = `Prefix(:=<http://x.org/pizza#>)
Prefix(ex:=<http://x.org/>)
Ontology(<http://x.org/pizza>
Annotation(rdfs:label "Pizza"@en)
Annotation(rdfs:label "Pizza")
Annotation(rdfs:comment "Round")
Declaration(Class(:Pizza)) Declaration(Class(:Topping)) Declaration(Class(:Food)) Declaration(ObjectProperty(:has))
SubClassOf(ObjectSomeValuesFrom(:has :Topping) :Pizza)
EquivalentClasses(ObjectSomeValuesFrom(:has :Pizza) ObjectMinCardinality(1 :has :Pizza))
SubClassOf(:Pizza :Food))`

/**
 * The pizza file comes first in the project, so its id is the first, and others holds the ids of
 * the additional files in the order given.
 */
async function openPizza(files: Record<string, string> = {}) {
  const server = await testServer()
  const { id, fileIds } = await server.project("Food", { "pizza.ofn": pizza, ...files })
  const [pid = "", ...others] = fileIds.map(fileId => `${id}--${fileId}`)
  const at = (path: string) => `/api/ontology/metadata/${pid}${path}`
  const list = async (path: string) => (await server.ask("GET", at(path))).body.data
  return { ...server, pid, others, at, list }
}

/** The imports as they stand once they are read: the header does not wait for them. */
const resolutionOf = ({ ask }: Pick<TestServer, "ask">, metadata: string) =>
  expect.poll(async () => (await ask("GET", metadata)).body.importResolution)

test("tells the header with all lists and counters, and follows edits", async () => {
  const { ask, at, pid } = await openPizza()
  const metadata = async () => (await ask("GET", at(""))).body
  const first = await metadata()
  // Six prefixes, though the text declares two: owl, rdf, rdfs and xsd are counted as well.
  expect(first).toMatchObject({
    ontologyIRI: "http://x.org/pizza",
    filename: "pizza.ofn",
    imports: [],
    importResolution: { loaded: [], declaredOnly: [], failed: {} },
    classCount: 3,
    objectPropertyCount: 1,
    gciCount: 2,
    axiomCount: 7,
    logicalAxiomCount: 3,
    declarationAxiomCount: 4,
    subClassOfAxiomCount: 2,
    prefixCount: 6,
    annotations: [{ value: "Pizza", language: "en", datatype: "en" }, { value: "Pizza" }, { value: "Round" }],
  })
  // The general axioms stand in the order of the file. The id has a fixed form, and the other
  // tests send it back to name the axiom.
  expect(first.axioms[0]).toEqual({
    id: expect.stringMatching(/^_:ax-[0-9a-f]{16}$/),
    value: "has some Topping SubClassOf Pizza",
    subClass: "has some Topping",
    superClass: "Pizza",
    type: "SubClassOf",
  })
  const added = await ask("POST", at("/annotations"), {
    propertyIri: "rdfs:seeAlso",
    value: "http://x.org",
    datatype: "xsd:anyURI",
  })
  expect(added.body).toMatchObject({ success: true, change: { lists: expect.arrayContaining(["header"]) } })
  const second = await metadata()
  // One annotation with a literal is one triple more, and the version told by the edit is the one
  // the header now shows.
  expect(second).toMatchObject({
    sourceVersion: added.body.change.version,
    tripleCount: first.tripleCount + 1,
  })
  expect(second.updatedAt > first.updatedAt).toBe(true)
  // The short form xsd:anyURI was sent, the full IRI comes back.
  expect(second.annotations.at(-1)).toMatchObject({ datatype: "http://www.w3.org/2001/XMLSchema#anyURI" })
  expect((await ask("GET", `/api/desktop/draft-status/${pid}`)).body).toEqual({ hasDraft: true })
})

test("changes and deletes exactly the annotation that was meant", async () => {
  const { ask, at, list } = await openPizza()
  const label = "http://www.w3.org/2000/01/rdf-schema#label"
  // Both labels read "Pizza". The datatype xsd:string picks the one without a language, and "en"
  // in the request after it picks the other.
  const change = { propertyIri: label, oldValue: "Pizza", newValue: "Pizzas", datatype: "xsd:string" }
  expect((await ask("PUT", at("/annotations"), change)).status).toBe(200)
  await ask("DELETE", at(`/annotations?propertyIri=${encodeURIComponent(label)}&value=Pizza&datatype=en`))
  expect(await list("/annotations")).toMatchObject([{ value: "Pizzas" }, { value: "Round" }])
  // Sending the same change again finds no "Pizza" to replace. The conflict tells what stands
  // there now, so the client can show it.
  const again = { status: 409, body: { now: { literal: { value: "Pizzas" } } } }
  expect(await ask("PUT", at("/annotations"), change)).toMatchObject(again)
  expect((await ask("POST", at("/annotations"), { propertyIri: "no property", value: "x" })).status).toBe(400)
  // The IRI is valid but already names an object property, which cannot serve as an annotation
  // property at the same time.
  const relation = { propertyIri: "http://x.org/pizza#has", value: "x" }
  expect((await ask("POST", at("/annotations"), relation)).body.error).toBe("“has” is an object property.")
})

test("every edit of the header is undone exactly", async () => {
  const { ask, at, pid } = await openPizza()
  // Picks the parts that an undo must restore. Things like sourceVersion and updatedAt are left
  // out.
  const stated = async () => {
    const { ontologyIRI, versionIRI, annotations, prefixes, imports, axioms, tripleCount } = (
      await ask("GET", at(""))
    ).body
    return { ontologyIRI, versionIRI, annotations, prefixes, imports, axioms, tripleCount }
  }
  const before = await stated()
  const label = "http://www.w3.org/2000/01/rdf-schema#label"
  // One edit for each part of the header, applied in this order to the same ontology. The ids of
  // the axioms are taken from the state before, so they must survive the edits above them, the
  // renamed prefix included.
  const edits: readonly [method: string, path: string, body?: object][] = [
    [
      "PUT",
      "/annotations",
      { propertyIri: label, oldValue: "Pizza", newValue: "Flat bread", language: "en" },
    ],
    ["DELETE", "/annotations?propertyIri=rdfs:comment&value=Round"],
    ["PUT", "/iri", { ontologyIri: "http://x.org/new", versionIri: "http://x.org/new/1" }],
    ["POST", "/imports", { importIri: "other.ttl" }],
    ["POST", "/prefixes", { prefix: "p", iri: "http://x.org/pizza#", oldPrefix: "" }],
    ["PUT", "/gci/0", { oldValue: before.axioms[0].id, subClass: "has min 2 Pizza", superClass: "Topping" }],
    ["DELETE", `/gci?value=${before.axioms[1].id}`],
  ]
  // One after another, as each edit builds on the result of the last. Each has to be recorded as a
  // change set of its own, or the number of undos below would not match.
  for (const [method, path, body] of edits)
    expect((await ask(method, at(path), body)).body.changeSetId).toEqual(expect.any(String))
  for (const _ of edits) expect((await ask("POST", `/api/ontology/${pid}/undo`, {})).status).toBe(200)
  // The triple count is compared, too, so a leftover that no list shows would still be noticed.
  expect(await stated()).toEqual(before)
  // With everything undone the ontology equals its saved state and no longer counts as a draft.
  expect((await ask("GET", `/api/desktop/draft-status/${pid}`)).body).toEqual({ hasDraft: false })
})

test("a prefix is added, renamed and refused when it stands for something else", async () => {
  const { ask, at, list } = await openPizza()
  const save = async (prefix: string, iri: string, oldPrefix?: string) =>
    (await ask("POST", at("/prefixes"), { prefix, iri, oldPrefix })).status
  // The colon may be typed along: the next request already calls the prefix "food".
  expect(await save("food:", "http://x.org/food#")).toBe(200)
  // With an old prefix given, this renames instead of adding a second prefix for the same IRI.
  expect(await save("f", "http://x.org/food#", "food")).toBe(200)
  // "ex" is declared in the file for another IRI. "owl", in the next request, is not declared
  // there, but is just as protected.
  expect(await save("ex", "http://other.org/")).toBe(409)
  expect(await save("owl", "http://other.org/")).toBe(409)
  for (const prefix of ["a b", "a:b", "1a", "a/b", "a.b"])
    expect(await save(prefix, "http://x.org/")).toBe(400)
  expect(await save("g", "no iri")).toBe(400)
  // An empty name means the default prefix, which can be deleted like others.
  await ask("DELETE", at("/prefixes?prefix="))
  const prefixes = (await list("/prefixes")).map(({ prefix }: { prefix: string }) => prefix)
  // "f" has replaced "food", and none of the refused names has slipped in.
  expect(prefixes).toEqual(["ex", "f", "owl", "rdf", "rdfs", "xsd"])
})

test("the prefix of an ontology's own names follows its IRI while there are no such names", async () => {
  // This ontology has a default prefix made of its IRI and "#", but no class or other name that
  // uses it.
  const { ask, pid, others } = await openPizza({
    "new.ofn": "Prefix(:=<http://x.org/a#>)Ontology(<http://x.org/a>)",
  })
  // Both ontologies get the same new IRI. The default prefix has the empty name and comes first in
  // the list, hence data[0].
  const namespaces = [others[0], pid].map(async file => {
    await ask("PUT", `/api/ontology/metadata/${file}/iri`, { ontologyIri: "http://x.org/b", versionIri: "" })
    return (await ask("GET", `/api/ontology/metadata/${file}/prefixes`)).body.data[0].namespace
  })
  // The empty ontology's prefix moves along. That of the pizza ontology stays, since a change
  // would leave its existing names without their short form.
  expect(await Promise.all(namespaces)).toEqual(["http://x.org/b#", "http://x.org/pizza#"])
})

test("what a vocabulary says of itself is said of the ontology that it becomes", async () => {
  const text = `<http://x.org/v> <http://www.w3.org/2002/07/owl#versionInfo> "1" .
<http://x.org/v#A> a <http://www.w3.org/2002/07/owl#Class> .
`
  const { ask, others } = await openPizza({ "v.ttl": text })
  const at = `/api/ontology/metadata/${others[0]}`
  // Giving the file that very IRI makes the subject an ontology, so the statement already there
  // becomes its annotation.
  await ask("PUT", `${at}/iri`, { ontologyIri: "http://x.org/v", versionIri: "" })
  expect((await ask("GET", at)).body.annotations).toMatchObject([{ value: "1" }])
  const written = async () =>
    (await ask("GET", `/api/ontology/${others[0]}/content?format=own&forceRefresh=true`)).body.content
  // With a string as pattern, replace changes the first " ." alone. The new type is thus expected
  // within the existing statement, and the rest of the text unchanged.
  expect(await written()).toBe(text.replace(" .", " ;\n    a <http://www.w3.org/2002/07/owl#Ontology> ."))
  await ask("POST", `/api/ontology/${others[0]}/undo`, {})
  // The undo restores the text character for character, not just its meaning.
  expect(await written()).toBe(text)
})

test("general class axioms are found by what they say, whatever their place", async () => {
  const { ask, at, list } = await openPizza()
  const [first, second] = await list("/gci")
  const sides = { subClass: "has only Pizza", superClass: "Topping" }
  // There is no eighth axiom, yet the change succeeds, because the id in oldValue decides.
  expect((await ask("PUT", at("/gci/7"), { oldValue: first.id, ...sides })).status).toBe(200)
  // The axiom with that id was replaced by the request before, so the same id is now stale, even
  // with a valid index.
  expect((await ask("PUT", at("/gci/0"), { oldValue: first.id, ...sides })).status).toBe(409)
  // A class that does not exist is not created on the way: the error names the word that could not
  // be read.
  const wrong = await ask("POST", at("/gci"), { subClass: "has some Cheese", superClass: "Pizza" })
  expect(wrong).toMatchObject({ status: 400, body: { error: expect.stringContaining("Cheese") } })
  // Deletes by the whole text, the other way to name an axiom besides its id.
  await ask("DELETE", at(`/gci?value=${encodeURIComponent(second.value)}`))
  expect(await list("/gci")).toMatchObject([{ value: "has only Pizza SubClassOf Topping" }])
})

test("imports are found among the ontologies held here, by IRI or file name, in circles too", async () => {
  // Imports the pizza ontology, which will import this one in turn, so that the two form a circle.
  const food =
    "Ontology(<http://x.org/food> Import(<http://x.org/pizza>) Declaration(Class(<http://x.org/Food>)))"
  const { ask, at, pid, others, list } = await openPizza({ "food.ofn": food })
  const add = async (importIri: string) => (await ask("POST", at("/imports"), { importIri })).body.resolution
  expect(await add("unknown.owl")).toMatchObject({ status: "declaredOnly", reason: expect.any(String) })
  // Found by file name here, and by its IRI in the next request. The three triples are the
  // ontology's type, its import and the class declaration.
  expect(await add("food.ofn")).toEqual({ status: "loaded", tripleCount: 3 })
  expect(await add("http://x.org/food")).toEqual({ status: "loaded", tripleCount: 3 })
  const { closure } = (await ask("GET", at("/imports/closure"))).body
  // The circle ends where the pizza ontology appears again: it is listed, but its children are
  // left empty.
  expect(closure["http://x.org/food"]).toEqual([{ iri: "http://x.org/pizza", children: [] }])
  await resolutionOf({ ask }, at("")).toEqual({
    loaded: ["http://x.org/food.ofn", "http://x.org/food"],
    declaredOnly: ["http://x.org/unknown.owl"],
    failed: {},
  })
  // Ontologies that import this one by its IRI would lose it by the renaming, so their imports are
  // rewritten, and the answer tells which.
  const renamed = await ask("PUT", at("/iri"), { ontologyIri: "http://x.org/pizza/2", versionIri: "" })
  expect(renamed.body).toMatchObject({
    updatedImports: [{ name: "food.ofn", projectId: others[0] }],
    skippedImports: [],
  })
  const inFood = async () => (await ask("GET", `/api/ontology/metadata/${others[0]}/imports`)).body.data
  expect(await inFood()).toEqual(["http://x.org/pizza/2"])
  // One undo here also takes back the change that was made in the other file.
  await ask("POST", `/api/ontology/${pid}/undo`, {})
  expect(await inFood()).toEqual(["http://x.org/pizza"])
  await ask("DELETE", at("/imports?importIri=http://x.org/food.ofn"))
  expect(await list("/imports")).toEqual(["http://x.org/unknown.owl", "http://x.org/food"])
  expect((await ask("PUT", at("/iri"), { ontologyIri: "urn:pizza", versionIri: "" })).status).toBe(400)
})

test("an ontology opens with the names that its imports give, in their order", async () => {
  const animals = (text: string) => `Prefix(:=<http://x.org/animals#>) Ontology(${text})`
  // Gives the labels X_0 Zebra, X_1 Ape and X_2 Bear, so the order by label differs from the order
  // by IRI.
  const names = ["Zebra", "Ape", "Bear"].map(
    (name, number) => `AnnotationAssertion(rdfs:label :X_${number} "${name}")`,
  )
  // The zoo declares two classes but labels neither of them. Their labels stand in the imported
  // file alone.
  const { ask, others } = await openPizza({
    "zoo.ofn": animals(`<http://x.org/zoo> Import(<http://x.org/animals>) Declaration(Class(:X_0))
      Declaration(Class(:X_1)) SubClassOf(:Young :X_0) AnnotationAssertion(rdfs:label :Young "Calf")`),
    "animals.ofn": animals(`<http://x.org/animals> ${names.join(" ")}`),
  })
  const labels = async () =>
    (await ask("GET", `/api/ontology/classes/top-level/${others[0]}`)).body.classes.map(
      ({ label }: { label: string }) => label,
    )
  // Sorted by the imported labels, right at the first opening. Sorted by IRI, Zebra would come
  // first. Calf is absent because it lies below Zebra.
  expect(await labels()).toEqual(["Ape", "Zebra"])
  const edit = (op: object) => ask("POST", `/api/ontology/mutations/${others[0]}`, { ops: [op] })
  const iri = "http://x.org/animals#X_2"
  // Using X_2 as a superclass makes it a class of the zoo as well, and its label is already known
  // from the import.
  await edit({ type: "addSubClassOf", iri: "http://x.org/animals#Young", target: iri })
  expect(await labels()).toEqual(["Ape", "Bear", "Zebra"])
  await ask("POST", `/api/ontology/${others[0]}/undo`, {})
  await ask("DELETE", `/api/ontology/metadata/${others[0]}/imports?importIri=http://x.org/animals`)
  // Without the import the last part of the IRI serves as label. The names go some time after the
  // request, hence the polling.
  await expect.poll(labels).toEqual(["X_0", "X_1"])
})

const rdf = (attributes: string, ontology: string) =>
  `<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#" xmlns:owl="http://www.w3.org/2002/07/owl#"
    ${attributes}>${ontology}</rdf:RDF>`
const turtle = (text: string) => `@prefix owl: <http://www.w3.org/2002/07/owl#> .\n${text}`

test.each([
  ["whole", turtle("<http://x.org/food> a owl:Ontology .")],
  ["at the base", turtle("@base <http://x.org/food> .\n<> a owl:Ontology .")],
  ["with a prefix", turtle("@prefix x: <http://x.org/> .\nx:food a owl:Ontology .")],
  ["whole", rdf("", '<owl:Ontology rdf:about="http://x.org/food"/>')],
  ["at the base", rdf('xml:base="http://x.org/food"', '<owl:Ontology rdf:about=""/>')],
  [
    "as an entity",
    `<!DOCTYPE r [<!ENTITY x "http://x.org/">]>${rdf("", '<owl:Ontology rdf:about="&x;food"/>')}`,
  ],
  [
    "as a description",
    rdf(
      "",
      `<rdf:Description rdf:about="http://x.org/food">
        <rdf:type rdf:resource="http://www.w3.org/2002/07/owl#Ontology"/></rdf:Description>`,
    ),
  ],
  ["whole", '<Ontology xmlns="http://www.w3.org/2002/07/owl#" ontologyIRI="http://x.org/food"/>'],
  ["whole", "Ontology(<http://x.org/food>)"],
  ["as that of a version", "Ontology(<http://x.org/meals> <http://x.org/food>)"],
  ["whole", "Ontology: <http://x.org/food>"],
  ["whole", '[{ "@id": "http://x.org/food", "@type": ["http://www.w3.org/2002/07/owl#Ontology"] }]'],
  ["whole", "format-version: 1.4\nontology: http://x.org/food"],
])("an import is found in a file that nobody has opened and that has the IRI %s: %s", async (_, text) => {
  // The importing ontology and the imported one lie in different projects, and no request ever
  // opens the second.
  const server = await testServer()
  const menu = "Ontology(<http://x.org/menu> Import(<http://x.org/food>))"
  const { id, fileIds } = await server.project("Menu", { "menu.ofn": menu })
  // The ending is .owl for every format, so the ending cannot tell how the text is to be read.
  await server.project("Vocabularies", { "unread.owl": text })
  const metadata = `/api/ontology/metadata/${id}--${fileIds[0]}`
  await resolutionOf(server, metadata).toMatchObject({ loaded: ["http://x.org/food"] })
})

test("a local file is imported by its own IRI, and by its path only when it has none", async () => {
  const folder = await temporaryFolder()
  // The second name has a percent sign, a space and angle brackets, which cannot stand as they are
  // in an IRI.
  const paths = ["wine.ofn", "100% beer <new>.ofn"].map(name => join(folder, name))
  await writeFile(paths[0]!, "Ontology(<http://w.org/wine>)")
  // This ontology has no IRI of its own, so the path is all that can name it.
  await writeFile(paths[1]!, "Ontology(Declaration(Class(<http://w.org/Beer>)))")
  const { ask, at, list, pid, close, dataFolder } = await openPizza()
  const add = async (importIri: string) => ask("POST", at("/imports"), { importIri })
  for (const path of paths)
    expect((await add(`file://${path}`)).body.resolution).toMatchObject({ status: "loaded" })
  const imports = await list("/imports")
  // The first import is recorded by the IRI found in the file, not by the path that was sent. The
  // second keeps its path, with the special characters encoded: "%" becomes "%25" and a space
  // "%20".
  expect(imports).toEqual([
    "http://w.org/wine",
    expect.stringMatching(/^file:\/\/.*100%25%20beer%20%3Cnew%3E.ofn$/),
  ])
  expect((await add("http://x.org/pizza")).body.error).toBe("An ontology cannot import itself.")
  // Saved before closing, and then read by a second server from the same data folder. The declared
  // imports and the way to their files must both survive.
  expect((await ask("POST", `/api/desktop/save/${pid}`)).body).toEqual({ saved: true })
  await close()
  const restarted = await testServer({ dataFolder })
  expect((await restarted.ask("GET", at(""))).body).toMatchObject({ imports })
  await resolutionOf(restarted, at("")).toMatchObject({ loaded: imports })
})

test("an import is fetched from the web once, and failures are told", async () => {
  // Counts what reaches the web server, so that the end of the test can tell a stored copy from a
  // new download.
  let requests = 0
  // Serves a redirect, a sound ontology, a truncated one, one that announces 60 million bytes
  // without sending any, and 404 for the rest. The sound one makes Pizza a subclass of Food and
  // also disjoint with it, so Pizza can have no members.
  const web = createServer(({ url }, response) => {
    requests++
    if (url === "/moved") response.writeHead(302, { Location: "/wine" }).end()
    else if (url === "/wine")
      response.end(
        "Ontology(<http://w.org/wine> SubClassOf(<http://x.org/pizza#Pizza> <#Food>) DisjointClasses(<http://x.org/pizza#Pizza> <#Food>))",
      )
    else if (url === "/broken") response.end("Ontology(<http://w.org/wine")
    else if (url === "/large") response.writeHead(200, { "Content-Length": 60_000_000 }).flushHeaders()
    else response.writeHead(404).end()
  })
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>(resolve => web.listen(0, "127.0.0.1", resolve))
  // The answer to /large is never finished, so its connection has to be closed by force for the
  // server to stop.
  onTestFinished(() => void web.close().closeAllConnections())
  const bound = web.address()
  const address = `http://127.0.0.1:${typeof bound === "object" && bound?.port}`
  const { ask, at, close, dataFolder, pid, project } = await openPizza()
  const add = async (path: string) =>
    (await ask("POST", at("/imports"), { importIri: address + path })).body.resolution.status
  expect(await add("/moved")).toBe("loaded")
  const details = `/api/ontology/classes/details/${pid}?classIri=${encodeURIComponent("http://x.org/pizza#Pizza")}`
  // The relative name <#Food> is resolved against the address that was imported, /moved, and not
  // against /wine, where the redirect led.
  expect(JSON.stringify((await ask("GET", details)).body)).toContain(`${address}/moved#Food`)
  // What a reasoner has found out stays when a file comes that has nothing to do with it.
  await ask("POST", `/plugin-service/api/reasoner/${pid}/classify`, { reasonerType: "ELK" })
  // A new file could change how imports resolve. This one is imported by nobody, so the result of
  // the reasoner must still be there after the header is read again.
  await project("Other", { "other.ofn": "Ontology(<http://x.org/other>)" })
  await ask("GET", at(""))
  expect(JSON.stringify((await ask("GET", details)).body)).toContain('"isUnsatisfiable":true')
  expect(await add("/broken")).toBe("failed")
  // The refusal can rest on the announced length, as no byte of the body is ever sent.
  expect(await add("/large")).toBe("tooLarge")
  expect(await add("/none")).toBe("failed")
  await resolutionOf({ ask }, at("")).toMatchObject({
    failed: { [`${address}/none`]: expect.any(String) },
  })
  // Taken before the restart, when everything has been fetched or has failed.
  const asked = requests
  await close()
  const restarted = await testServer({ dataFolder })
  // The import is loaded again under the address it was declared with, and the unchanged count
  // shows that it came from the data folder and not from the web.
  await resolutionOf(restarted, at("")).toMatchObject({ loaded: [`${address}/moved`] })
  expect(requests).toBe(asked)
})
