/*
 * Sends requests to a test server and checks what the reasoner routes answer. Most tests build the
 * server through serverWithFamily, which takes the axioms that make their case; the tests about
 * imports create projects of several files instead. Conclusions reached by one request are kept
 * for later ones, so the order of requests inside a test matters wherever details are read before
 * or after a snapshot. Tests whose outcome depends on installed programs replace PATH first and
 * restore it when they finish.
 */
import { readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import type { PropertyAssertion } from "../../protocol/entities.ts"
import type { InferredNode } from "../../protocol/routes/reasoning.ts"
import { owl } from "../owl/vocabulary.ts"
import { serverWith, temporaryFolder, testServer } from "../testServer.ts"

/**
 * Shares the namespace of the `:` prefix in the family text, so iri("ann") is the individual
 * written there as :ann.
 */
const iri = (name: string) => `http://x.org/f#${name}`
/**
 * Living is below Person and, through Statue, below Stone; as those two are disjoint, nothing can
 * be a Living. Mother is below Woman, hence Person, and has a son who is a Person; hasSon lies
 * below hasChild, so Mother falls under Parent without anybody saying so. The same path makes ann
 * a Parent through her son tom. Many expected values below rest on these two deductions, so a
 * changed axiom here shifts them.
 */
const family = `Prefix(:=<http://x.org/f#>)
Ontology(<http://x.org/f>
  Declaration(Class(:Person)) Declaration(Class(:Stone)) Declaration(NamedIndividual(:ann))
  DisjointClasses(:Person :Stone) SubClassOf(:Statue :Stone) SubClassOf(:Living :Person) SubClassOf(:Living :Statue)
  EquivalentClasses(:Parent ObjectIntersectionOf(:Person ObjectSomeValuesFrom(:hasChild :Person)))
  SubClassOf(:Mother ObjectSomeValuesFrom(:hasSon :Person)) SubClassOf(:Mother :Woman) SubClassOf(:Woman :Person)
  EquivalentClasses(:Human ObjectIntersectionOf(:Person))
  SubObjectPropertyOf(:hasSon :hasChild) InverseObjectProperties(:hasChild :hasParent)
  ClassAssertion(:Woman :ann) ClassAssertion(:Person :tom) ObjectPropertyAssertion(:hasSon :ann :tom)
  MORE
)`

async function serverWithFamily(more = "") {
  // Only the first MORE is replaced, and replace gives patterns such as $& a special meaning in
  // the new text, so added axioms should do without dollar signs.
  const server = await serverWith(family.replace("MORE", more))
  // The given query is spread last, so a test can put another reasonerType in place of ELK. The
  // braces around pid are no template expression: {pid} goes to server.read as plain text.
  const reasoner = (path: string, query: Record<string, string> = {}) =>
    server.read(`/api/ontology/{pid}/reasoner/${path}`, { reasonerType: "ELK", ...query })
  // Hands back the body alone; a test that needs the status has to use ask or send.
  const post = async (path: string, body: object) => (await server.ask("POST", path, body)).body
  return { ...server, reasoner, post }
}

function isRunning(pid: number): boolean {
  try {
    // Signal 0 delivers nothing and only tests whether the process can be signalled. kill returns
    // true or throws, so a process that has ended comes out as false through the catch.
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

/** A tree as text: each node with what lies below it in parentheses. */
const outline = (nodes: readonly InferredNode[]): string =>
  nodes.map(({ label, children }) => (children.length ? `${label}(${outline(children)})` : label)).join(" ")

test("one snapshot holds what follows, and its tree opens as far as somebody looks", async () => {
  // Everything is a Thing, so putting owl:Thing below Being makes the two equivalent.
  const { ask, reasoner } = await serverWithFamily("SubClassOf(owl:Thing :Being)")
  // The page would take 404 for a server without snapshots.
  expect((await ask("GET", "/api/ontology/deleted/reasoner/snapshot")).status).toBe(410)
  const snapshot = await reasoner("snapshot")
  // The tree stops at the first level: Woman, Parent and Statue are absent and have to be asked
  // for. Living stands below owl:Nothing because it can have no members, and equivalent classes
  // such as Human and Person stand side by side.
  expect(outline(snapshot.classTree)).toBe("owl:Thing(owl:Nothing(Living) Being Human Person Stone)")
  // The nine classes are Person, Stone, Statue, Living, Parent, Human, Mother, Woman and the added
  // Being; owl:Thing and owl:Nothing are not counted.
  expect(snapshot).toMatchObject({
    success: true,
    consistent: true,
    reasonerType: "ELK",
    unsatisfiableClasses: [{ iri: iri("Living"), label: "Living" }],
    unsatisfiableKnown: true,
    totalClasses: 9,
    equivalentClasses: [
      [
        { iri: owl("Thing"), label: "owl:Thing" },
        { iri: iri("Being"), label: "Being" },
      ],
      [
        { iri: iri("Human"), label: "Human" },
        { iri: iri("Person"), label: "Person" },
      ],
    ],
  })
  expect(snapshot).not.toHaveProperty("downgradedWarning")
  const below = async (name: string) => {
    const { inferredSubClasses } = await reasoner("inferred-subclasses", { classIri: iri(name) })
    return inferredSubClasses.map(({ label }: { label: string }) => label).join(" ")
  }
  // Mother is below both Woman and Parent, so it is listed under each of them and not directly
  // under Person. Living is left out although it was stated to be below Person, since it now
  // belongs under owl:Nothing.
  expect([await below("Person"), await below("Woman"), await below("Parent")]).toEqual([
    "Parent Woman",
    "Mother",
    "Mother",
  ])
  // What everything belongs to has all classes below it.
  expect(await below("Being")).toBe("Human Person Stone")
})

test("properties that can relate nothing stand below the bottom property", async () => {
  // Whatever petrifies something would have to be a Living, which nothing can be. The property
  // therefore has no pairs and moves below the bottom property, away from hasChild where it was
  // stated.
  const { reasoner } = await serverWithFamily(
    "ObjectPropertyDomain(:petrifies :Living) SubObjectPropertyOf(:petrifies :hasChild)",
  )
  const { objectPropertyTree } = await reasoner("snapshot")
  expect(outline(objectPropertyTree)).toBe(
    "owl:topObjectProperty(owl:bottomObjectProperty(petrifies) hasChild(hasSon) hasParent)",
  )
})

test("what follows is told as statements, without those that were made", async () => {
  const { read } = await serverWithFamily()
  const path = "/plugin-service/api/reasoner/{pid}/inferred-axioms"
  const { axioms } = await read(path, { reasonerType: "ELK" })
  const texts = axioms.map(({ text }: { text: string }) => text)
  expect(texts).toContain("Mother SubClassOf Parent")
  // Mother below Woman is an axiom of the family text, while Mother below Parent has to be
  // deduced.
  expect(texts).not.toContain("Mother SubClassOf Woman")
})

test("single views tell the same", async () => {
  const { reasoner, post, read } = await serverWithFamily()
  // With no property that is impossible to use, the bottom property does not appear in the tree.
  expect(outline((await reasoner("inferred-object-property-hierarchy")).hierarchy)).toBe(
    "owl:topObjectProperty(hasChild(hasSon) hasParent)",
  )
  // Human and Person are equivalent, so asking for Human gives the classes below Person. Parent
  // carries isDefined, having an EquivalentClasses axiom of its own; Woman has none, and toEqual
  // would notice the key if it were true there.
  expect(await reasoner("inferred-subclasses", { classIri: iri("Human") })).toEqual({
    inferredSubClasses: [
      { iri: iri("Parent"), label: "Parent", hasChildren: true, isDefined: true },
      { iri: iri("Woman"), label: "Woman", hasChildren: true },
    ],
  })
  const nothing = "http://www.w3.org/2002/07/owl#Nothing"
  expect(await reasoner("inferred-subclasses", { classIri: nothing })).toEqual({
    inferredSubClasses: [{ iri: iri("Living"), label: "Living", hasChildren: false, isUnsatisfiable: true }],
  })
  // Woman is missing because it was stated. Stone comes down from Person: what is disjoint with a
  // class is disjoint with everything below it.
  expect(await reasoner("inferred-class-details", { classIri: iri("Mother") })).toEqual({
    inferredSubClassOfAxioms: [
      { id: iri("Parent"), type: "SubClassOf", definition: "Parent", isInferred: true },
    ],
    inferredEquivalentClassesAxioms: [],
    inferredDisjointClassesAxioms: [
      { id: iri("Stone"), type: "DisjointWith", definition: "Stone", isInferred: true },
    ],
    isUnsatisfiable: false,
  })
  expect(await reasoner("inferred-class-details", { classIri: iri("Living") })).toMatchObject({
    inferredEquivalentClassesAxioms: [{ id: nothing, type: "EquivalentTo" }],
    isUnsatisfiable: true,
  })
  // Woman was stated for ann, and Person and Human already follow from Parent, which leaves Parent
  // as the one type worth telling.
  expect(await reasoner("inferred-individual-types", { individualIri: iri("ann") })).toEqual({
    inferredTypes: [{ iri: iri("Parent"), label: "Parent" }],
  })
  // tom was stated to be a Person, so the equivalent Human is what is new for him.
  expect((await reasoner("inferred-individuals")).individuals).toMatchObject([
    { label: "ann", inferredTypes: [{ label: "Parent" }] },
    { label: "tom", inferredTypes: [{ label: "Human" }] },
  ])
  const classified = await post("/plugin-service/api/reasoner/{pid}/classify", { reasonerType: "ELK" })
  // The list runs depth first: each class is followed by what lies below it, one depth further in.
  // Human counts two children, Parent and Woman.
  expect(classified.classHierarchy.slice(0, 3)).toEqual([
    { iri: iri("Human"), label: "Human", depth: 0, childrenCount: 2 },
    { iri: iri("Parent"), label: "Parent", depth: 1, childrenCount: 1 },
    { iri: iri("Mother"), label: "Mother", depth: 2, childrenCount: 0 },
  ])
  // This read and the next name no reasoner; they come after the reasoner requests above, whose
  // conclusions they show.
  expect(await read("/api/ontology/classes/instances/{pid}", { classIri: iri("Parent") })).toMatchObject([
    { label: "ann", isInferred: true },
  ])
  const { propertyAssertions } = await read("/api/ontology/individual-details/{pid}", {
    individualIri: iri("tom"),
  })
  // ann hasSon tom gives ann hasChild tom, and the inverse property turns that into tom hasParent
  // ann.
  expect(propertyAssertions).toMatchObject([
    { propertyLabel: "hasParent", targetLabel: "ann", isInferred: true },
  ])
})

test("relations of individuals follow from chains, classes, other properties and equal individuals", async () => {
  const { reasoner, read } = await serverWithFamily(`
    SubObjectPropertyOf(ObjectPropertyChain(:hasParent :hasBrother) :hasUncle)
    TransitiveObjectProperty(:hasAncestor) SubObjectPropertyOf(:hasParent :hasAncestor)
    SubClassOf(:Woman ObjectHasValue(:livesOn :earth)) SubDataPropertyOf(:nickname :name)
    ObjectPropertyAssertion(:hasBrother :ann :bob) ObjectPropertyAssertion(:hasParent :ann :eve)
    SameIndividual(:tom :thomas) DataPropertyAssertion(:nickname :thomas "Tommy")
  `)
  // The answer itself is not needed. The request leaves conclusions behind for the reads below,
  // which do not start a reasoner by asking for one.
  await reasoner("snapshot")
  // Lists inferred relations only, each as property and target, where the target is an
  // individual's label or a literal. Sorting keeps the comparison independent of the order in the
  // answer.
  const related = async (name: string) => {
    const details = await read("/api/ontology/individual-details/{pid}", { individualIri: iri(name) })
    return details.propertyAssertions
      .filter(({ isInferred }: PropertyAssertion) => isInferred)
      .map(({ propertyLabel, targetLabel, targetLiteral }: PropertyAssertion) =>
        [propertyLabel, targetLabel ?? targetLiteral].join(" "),
      )
      .sort()
  }
  // tom hasParent ann, and ann hasBrother bob, so the chain gives hasUncle bob. Parents are
  // ancestors and ancestry is transitive, so eve, the parent of ann, is reached as well. The
  // nickname was stated for thomas, who is the same individual, and thus counts as inferred for
  // tom; name follows from nickname.
  expect(await related("tom")).toEqual([
    "hasAncestor ann",
    "hasAncestor eve",
    "hasParent ann",
    "hasUncle bob",
    "name Tommy",
    "nickname Tommy",
  ])
  // hasSon tom and hasParent eve were stated and are filtered out; hasSon thomas is new because
  // thomas equals tom. livesOn earth comes from ann being a Woman.
  expect(await related("ann")).toEqual([
    "hasAncestor eve",
    "hasChild thomas",
    "hasChild tom",
    "hasSon thomas",
    "livesOn earth",
  ])
})

test("an edit drops what was found out", async () => {
  const { reasoner, post, read } = await serverWithFamily()
  // Reads the class details, a route that only reports what has already been concluded.
  const isUnsatisfiable = async () =>
    (await read("/api/ontology/classes/details/{pid}", { classIri: iri("Living") })).isUnsatisfiable
  // No reasoner has been asked yet, so false means here that nothing is known.
  expect(await isUnsatisfiable()).toBe(false)
  await reasoner("snapshot")
  expect(await isUnsatisfiable()).toBe(true)
  // Without this link Living is merely below Person, no longer below Stone, and can have members
  // again.
  const edit = { type: "deleteSubClassOf", iri: iri("Living"), target: iri("Statue") }
  expect(await post("/api/ontology/mutations/{pid}", { ops: [edit] })).toMatchObject({ success: true })
  // Asked before the next snapshot, so that false can only come from the edit having dropped the
  // old conclusions. The snapshot after it shows that reasoning anew agrees.
  expect(await isUnsatisfiable()).toBe(false)
  expect((await reasoner("snapshot")).unsatisfiableClasses).toEqual([])
})

test("an inconsistent ontology has no hierarchy", async () => {
  // golem is given a class that can have no members, which contradicts the ontology as a whole.
  const { reasoner, post } = await serverWithFamily("ClassAssertion(:Living :golem)")
  // The snapshot counts as a success and reports the inconsistency with an empty tree, whereas the
  // hierarchy route reports failure.
  expect(await reasoner("snapshot")).toMatchObject({ success: true, consistent: false, classTree: [] })
  expect(await reasoner("inferred-class-hierarchy")).toMatchObject({ success: false, inconsistent: true })
  // The empty body names no reasoner, so this also pins HERMIT as the default of the consistency
  // check.
  expect(await post("/plugin-service/api/reasoner/{pid}/consistency", {})).toMatchObject({
    consistent: false,
    isConsistent: false,
    reasonerType: "HERMIT",
  })
  const query = { expression: "Person", queryTypes: ["subclasses"] }
  expect(await post("/api/ontology/{pid}/dl-query", query)).toMatchObject({
    success: false,
    error: "The ontology is inconsistent.",
  })
})

test("imports count from the first question on, and those that are missing are named", async () => {
  const { ask, project } = await testServer()
  const ontology = (name: string, text: string) =>
    `Prefix(:=<http://x#>) Ontology(<http://x.org/${name}> ${text})`
  // s is a Man and not a Mortal, which clashes only once the import adds that every Man is a
  // Mortal. The file with that axiom in turn imports an ontology that does not exist.
  const { id, fileIds } = await project("Mortals", {
    "men.ofn": ontology("men", "SubClassOf(:Man :Mortal) Import(<http://x.org/lost>)"),
    "socrates.ofn": ontology(
      "socrates",
      "Import(<http://x.org/men>) ClassAssertion(:Man :s) ClassAssertion(ObjectComplementOf(:Mortal) :s)",
    ),
  })
  // A file of a project is addressed by the project's id and the file's id, joined by two hyphens.
  // The check is the first request for the file, with nothing opened beforehand.
  const check = async (fileId: string | undefined) =>
    (await ask("POST", `/plugin-service/api/reasoner/${id}--${fileId}/consistency`, {})).body
  expect(await check(fileIds[1])).toMatchObject({ isConsistent: false })
  expect(await check(fileIds[0])).toMatchObject({
    isConsistent: true,
    downgradedWarning: "Some conclusions may be missing. The import http://x.org/lost could not be found.",
  })
})

test("what a property is may stand in an import alone", async () => {
  const { ask, project } = await testServer()
  const text = (name: string, rest: string) =>
    `@prefix : <http://x#> . @prefix owl: <http://www.w3.org/2002/07/owl#> . @prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
    <http://x.org/${name}> a owl:Ontology ${rest}`
  // people.ttl uses :likes without saying what kind of property it is. words.ttl declares it an
  // object property whose targets are Persons, so rock would be a Person and a Stone at once, and
  // those are disjoint.
  const { id, fileIds } = await project("Friends", {
    "words.ttl": text(
      "words",
      ". :likes a owl:ObjectProperty ; rdfs:range :Person . :Person owl:disjointWith :Stone . :Stone a owl:Class .",
    ),
    "people.ttl": text(
      "people",
      "; owl:imports <http://x.org/words> . :kim a owl:NamedIndividual ; :likes :rock . :rock a :Stone .",
    ),
  })
  const path = `/plugin-service/api/reasoner/${id}--${fileIds[1]}`
  expect((await ask("POST", `${path}/consistency`, {})).body).toMatchObject({ isConsistent: false })
  const { causes } = (await ask("POST", `${path}/explain-inconsistency`, {})).body
  // The statement from the importing file must be among the causes, which shows that it was read
  // as a relation between individuals.
  expect(causes[0].axioms).toContain("kim likes rock")
})

test("how many values a property has may be limited where only an import says that it has values", async () => {
  const { ask, project } = await testServer()
  const text = (name: string, rest: string) =>
    `@prefix : <http://x#> . @prefix owl: <http://www.w3.org/2002/07/owl#> . @prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
    <http://x.org/${name}> a owl:Ontology ${rest}`
  // The limit of one age stands in people.ttl, the two ages of kim, 5 and 6, in words.ttl. They
  // are different values, so the contradiction appears only when both files are taken together.
  const { id, fileIds } = await project("Ages", {
    "words.ttl": text("words", ". :age a owl:DatatypeProperty . :kim a owl:NamedIndividual ; :age 5 , 6 ."),
    "people.ttl": text(
      "people",
      `; owl:imports <http://x.org/words> .
      :Person a owl:Class ; rdfs:subClassOf [ a owl:Restriction ; owl:onProperty :age ; owl:maxCardinality 1 ] .
      :kim a :Person .`,
    ),
  })
  const path = `/plugin-service/api/reasoner/${id}--${fileIds[1]}`
  expect((await ask("POST", `${path}/consistency`, {})).body).toMatchObject({ isConsistent: false })
})

/**
 * Pet below Animal follows only from looking at both cases, since neither Cat nor Dog alone covers
 * every Pet.
 */
const pets = `SubClassOf(:Pet ObjectUnionOf(:Cat :Dog)) SubClassOf(:Cat :Animal) SubClassOf(:Dog :Animal)`

/** Nothing but Konclude knows what follows when everything is linked with everything. */
const everywhere = "SubClassOf(:Pet ObjectSomeValuesFrom(owl:topObjectProperty :Cat))"

test("what a reasoner leaves out it says", async () => {
  // An empty PATH keeps an installed Konclude from being found, which would otherwise change the
  // warnings.
  vi.stubEnv("PATH", "")
  onTestFinished(() => void vi.unstubAllEnvs())
  const { reasoner } = await serverWithFamily(`${pets} ${everywhere}`)
  const warning = async (reasonerType: string) =>
    (await reasoner("snapshot", { reasonerType })).downgradedWarning
  // The two axioms are the union in pets and the link through the top property. HermiT handles the
  // union, so its warning below names just the second.
  expect(await warning("ELK")).toMatch(
    /^Some conclusions may be missing\. ELK left out 2 axioms, such as .* Choose HermiT for the complete answer\.$/,
  )
  expect(await warning("HERMIT")).toContain(
    "HermiT left out one axiom: Pet SubClassOf owl:topObjectProperty some Cat. For the complete answer, install the program Konclude",
  )
  expect(await warning("STRUCTURAL")).toContain("Structural follows stated hierarchies only.")
})

test("without any other program the conclusions from either … or are complete", async () => {
  vi.stubEnv("PATH", "")
  onTestFinished(() => void vi.unstubAllEnvs())
  const { reasoner, post } = await serverWithFamily(pets)
  const { downgradedWarning } = await reasoner("snapshot", { reasonerType: "HERMIT" })
  expect(downgradedWarning).toBeUndefined()
  // The classes directly below Animal must include Pet, which was never stated there.
  const query = { reasonerType: "HERMIT", classIri: iri("Animal") }
  expect((await reasoner("inferred-subclasses", query)).inferredSubClasses).toMatchObject([
    { label: "Cat" },
    { label: "Dog" },
    { label: "Pet" },
  ])
  const asked = { expression: "Cat or Dog", queryTypes: ["subclasses", "superclasses"] }
  // The query names no reasonerType, and the union in the expression must still be answered
  // without a warning.
  const { results, downgradedWarning: gap } = await post("/api/ontology/{pid}/dl-query", asked)
  expect({ results, gap }).toMatchObject({
    results: {
      subclasses: [{ label: "Cat" }, { label: "Dog" }, { label: "Pet" }],
      superclasses: [{ label: "Animal" }],
    },
    gap: undefined,
  })
})

test("long work becomes a job, which ends with its programs when it is cancelled", async () => {
  const folder = await temporaryFolder()
  // Stands in for a reasoner that never finishes. The shell writes down its own process id, and
  // exec then replaces it with Node under the same id, so the number in the file belongs to the
  // process that keeps running. Node is called by its full path because PATH holds only this
  // folder.
  const program = `#!/bin/sh\necho $$ > "${folder}/pid"\nexec ${process.execPath} -e "setInterval(() => {}, 1000)"\n`
  await writeFile(join(folder, "Konclude"), program, { mode: 0o700 })
  vi.stubEnv("PATH", folder)
  onTestFinished(() => void vi.unstubAllEnvs())
  // The added axiom is one that HermiT leaves out, so the request goes on to the Konclude placed
  // above. The ontology's pid is renamed because pid below is a process id.
  const { send, pid: ontologyId } = await serverWithFamily(everywhere)
  const reasoner = `/api/ontology/${ontologyId}/reasoner`
  const { body: started } = await send("GET", `${reasoner}/snapshot?reasonerType=HERMIT`)
  // jobId is compared with itself, so this line checks the shape of the answer and that taskId
  // repeats the same value.
  expect(started).toEqual({ async: true, jobId: started.jobId, taskId: started.jobId })
  const path = `${reasoner}/jobs/${started.jobId}`
  expect((await send("GET", path)).body).toMatchObject({ status: "PROCESSING", jobType: "SNAPSHOT" })
  const readNumber = async () => {
    const text = await readFile(join(folder, "pid"), "utf8")
    // The file is there before its text.
    expect(text).toMatch(/\d\n/)
    return Number(text)
  }
  // waitFor calls again as long as readNumber throws, whether the file does not exist yet or its
  // text is still incomplete.
  const pid = await vi.waitFor(readNumber, { timeout: 120_000 })
  expect(process.kill(pid, 0)).toBe(true)
  expect((await send("DELETE", path)).body).toEqual({ cancelled: true })
  expect((await send("GET", path)).status).toBe(404)
  // The process may outlive the answer to the DELETE by a moment, hence polling instead of a
  // single look.
  await expect.poll(() => isRunning(pid)).toBe(false)
})

test("answers queries about class expressions", async () => {
  const { post } = await serverWithFamily()
  // Gives the error text alone if there is one, otherwise one "type: labels" entry for each query
  // type.
  const query = async (expression: string, ...queryTypes: string[]) => {
    const { results, error } = await post("/api/ontology/{pid}/dl-query", { expression, queryTypes })
    if (error) return error
    const labels = (found: readonly { label: string }[]) => found.map(({ label }) => label).join(" ")
    return Object.entries(results).map(([type, found]) => `${type}: ${labels(found as { label: string }[])}`)
  }
  expect(
    await query(
      "hasChild some Person",
      "instances",
      "directSuperclasses",
      "directSubclasses",
      "equivalentClasses",
    ),
  ).toEqual(["instances: ann", "directSuperclasses: ", "directSubclasses: Parent", "equivalentClasses: "])
  // Human equals Person, so the expression matches the definition of Parent, which is reported as
  // equivalent and not repeated among the subclasses.
  expect(
    await query("Person and hasChild some Human", "equivalentClasses", "superclasses", "subclasses"),
  ).toEqual(["equivalentClasses: Parent", "superclasses: Human Person", "subclasses: Mother"])
  // Disjoint classes share no members, so the expression equals owl:Nothing and with it Living.
  expect(await query("Person and Stone", "equivalentClasses")).toEqual([
    "equivalentClasses: owl:Nothing Living",
  ])
  expect(await query("hasChild some", "subclasses")).toMatch(/^Expected/)
})

test("a large ontology is described by the same rules", async () => {
  const kinds = Array.from({ length: 5000 }, (_, number) => `SubClassOf(:Kind${number} :Stone)`)
  const { reasoner, post } = await serverWithFamily(kinds.join("\n"))
  const { hierarchy } = await reasoner("inferred-class-hierarchy")
  // The last child of the root is Stone; below it are the 5000 kinds and Statue, hence 5001.
  expect(hierarchy[0].children.at(-1).children).toHaveLength(5001)
  const classified = await post("/plugin-service/api/reasoner/{pid}/classify", { reasonerType: "ELK" })
  // Labels are ordered by the numbers in them: compared letter by letter, Kind999 would come after
  // Kind4999.
  expect(classified.classHierarchy.slice(-2)).toMatchObject([{ label: "Kind4999" }, { label: "Statue" }])
})
