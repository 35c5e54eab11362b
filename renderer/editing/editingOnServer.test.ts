/*
 * Drives the editing and undo clients against a real server, started anew for each test, and
 * checks what the ontology and its undo queue hold afterwards. `openOntology` points the page at
 * that server and uploads a small ontology; the tests then send edits through `service` and read
 * the result back over HTTP. Lost answers are played on the client's side, after the server has
 * handled the request. The order of `edits` matters, since later ones change or remove what
 * earlier ones made.
 */
import { beforeAll, expect, onTestFinished, test, vi } from "vitest"
import { editRules } from "../../ontology-server/edits/editRules.ts"
import { startServer } from "../../ontology-server/main.ts"
import { temporaryFolder } from "../../ontology-server/testServer.ts"
import type { MutationOp } from "../../protocol/mutations.ts"
import { ApiError, apiClient } from "../core/apiClient.ts"
import { newOperationId } from "../core/hostEnvironment.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { mutationService as service } from "./mutationService.ts"
import { UndoQueueClient } from "./undo/UndoQueueClient.ts"
import { undoRunController } from "./undo/UndoRunController.ts"

/** The services of editing against the real server, as the desktop application uses it. */

const iri = (name: string) => `http://x.org/p#${name}`
/**
 * `iri` puts the same namespace in front that the ontology text binds to its empty prefix, so
 * `food` and `:Food` name one entity. Changing one of the two without the other would make the
 * edits miss their targets.
 */
const food = iri("Food")
const pizza = iri("Pizza")
const vegan = iri("Vegan")
const meat = iri("Meat")
const soup = iri("Soup")
const has = iri("has")
const owns = iri("owns")
const likes = iri("likes")
const weight = iri("weight")
const price = iri("price")
const note = iri("note")
const remark = iri("remark")
const euro = iri("euro")
const anna = iri("anna")
const ben = iri("ben")
const integer = "http://www.w3.org/2001/XMLSchema#integer"
const functional = "http://www.w3.org/2002/07/owl#FunctionalProperty"

/**
 * Holds just what the edits need to find. Soup, likes, price, remark, euro and ben are absent
 * because the first edits create them, and the disjoint classes are there so that
 * `deleteFromAllDisjointClasses` has something to take Pizza out of.
 */
const ontology = `Prefix(:=<http://x.org/p#>)
Ontology(<http://x.org/p>
Declaration(Class(:Food))
Declaration(Class(:Pizza))
Declaration(Class(:Vegan))
Declaration(Class(:Meat))
Declaration(ObjectProperty(:has))
Declaration(ObjectProperty(:owns))
Declaration(DataProperty(:weight))
Declaration(AnnotationProperty(:note))
Declaration(NamedIndividual(:anna))
DisjointClasses(:Food :Pizza :Meat)
)`

/**
 * Shared by the edit that adds a restriction and the one that deletes it, so that both describe
 * exactly the same one.
 */
const some = { property: has, restrictionType: "some", target: vegan, axiomType: "SubClassOf" }
const atLeast = { property: weight, restrictionType: "min", target: integer, cardinality: 1 }
/**
 * Serves the plain assertion as well as the negative one. The value is a string, as literals are
 * sent, and its type goes along separately.
 */
const negative = { iri: ben, property: weight, value: "-5", datatype: integer }

/** One edit of every type, in an order in which each changes something. Some need the id of a row that is there. */
const edits: readonly (MutationOp | ((ontologyId: string) => Promise<MutationOp>))[] = [
  { type: "createClass", iri: soup, label: "Soup", parent: food },
  { type: "createObjectProperty", iri: likes, label: "likes", parent: has },
  { type: "createDataProperty", iri: price, label: "price" },
  { type: "createAnnotationProperty", iri: remark, label: "remark", parent: note },
  { type: "createDatatype", iri: euro, label: "euro" },
  { type: "createIndividual", iri: ben, label: "Ben", classIri: pizza },
  { type: "updateClassLabel", iri: soup, label: "Hot soup" },

  { type: "addAnnotation", iri: soup, property: note, value: "Suppe", language: "de" },
  {
    type: "updateAnnotation",
    iri: soup,
    property: note,
    value: "Eintopf",
    oldValue: "Suppe",
    language: "de",
  },
  { type: "deleteAnnotation", iri: soup, property: note, value: "Eintopf" },

  { type: "addSubClassOf", iri: soup, target: vegan },
  { type: "updateSubClassOf", iri: soup, value: vegan, target: meat },
  { type: "deleteSubClassOf", iri: soup, target: meat, value: "Meat" },
  { type: "addEquivalentClass", iri: soup, target: vegan },
  { type: "updateEquivalentClass", iri: soup, value: vegan, target: meat },
  { type: "deleteEquivalentClass", iri: soup, target: meat },
  { type: "addDisjointWith", iri: soup, target: vegan },
  { type: "updateDisjointWith", iri: soup, value: vegan, target: meat },
  { type: "deleteDisjointWith", iri: soup, target: meat },
  { type: "deleteFromAllDisjointClasses", iri: food, target: pizza },
  { type: "addIntersection", iri: soup, value: `${vegan},${food}`, axiomType: "EquivalentTo" },
  { type: "addUnion", iri: soup, value: `${vegan},${meat}`, axiomType: "SubClassOf" },
  { type: "addObjectRestriction", iri: soup, ...some },
  { type: "deleteObjectRestriction", iri: soup, ...some },
  { type: "addDataRestriction", iri: soup, axiomType: "SubClassOf", ...atLeast },
  { type: "deleteDataRestriction", iri: soup, axiomType: "SubClassOf", ...atLeast },
  { type: "addDisjointUnion", iri: food, value: `${vegan},${meat}` },
  async p => ({
    type: "deleteDisjointUnion",
    iri: food,
    target: await rowId(p, food, "disjointUnionAxioms"),
  }),
  { type: "addHasKey", iri: food, value: `${has},${weight}` },
  async p => ({ type: "deleteHasKey", iri: food, target: await rowId(p, food, "hasKeyAxioms") }),
  { type: "addGCAIntersection", iri: food, value: `${vegan},${meat}` },
  { type: "addGCAUnion", iri: food, value: `${vegan},${meat}` },
  { type: "addAxiom", iri: pizza, classIri: pizza, value: "SubClassOf", target: food },
  async p => ({ type: "deleteAxiom", iri: await rowId(p, food, "generalClassAxioms"), ancestorIri: food }),

  { type: "addPropertyDomain", iri: has, target: pizza },
  { type: "deletePropertyDomain", iri: has, target: pizza },
  { type: "addPropertyRange", iri: has, ...some, axiomType: "ObjectRestriction" },
  { type: "deletePropertyRange", iri: has, target: "has some Vegan" },
  { type: "addSubPropertyOf", iri: likes, target: owns },
  { type: "deleteSubPropertyOf", iri: likes, target: owns },
  { type: "addInverseProperty", iri: likes, target: owns },
  { type: "deleteInverseProperty", iri: likes, target: owns },
  { type: "addDisjointProperty", iri: likes, target: owns },
  { type: "deleteDisjointProperty", iri: likes, target: owns },
  { type: "addEquivalentProperty", iri: likes, target: owns },
  { type: "deleteEquivalentProperty", iri: likes, target: owns },
  { type: "addCharacteristic", iri: likes, target: functional },
  { type: "deleteCharacteristic", iri: likes, target: functional },
  { type: "addPropertyChain", iri: likes, value: `${has} o ${owns}` },
  { type: "deletePropertyChain", iri: likes, value: `${has} o ${owns}` },

  { type: "addClassAssertion", iri: ben, classIri: vegan },
  { type: "removeClassAssertion", iri: ben, classIri: vegan },
  { type: "addObjectPropertyAssertion", iri: ben, property: likes, target: anna },
  { type: "deleteObjectPropertyAssertion", iri: ben, property: likes, target: anna },
  { type: "addNegativeObjectPropertyAssertion", iri: ben, property: likes, target: anna },
  { type: "deleteNegativeObjectPropertyAssertion", iri: ben, property: likes, target: anna },
  { type: "addDataPropertyAssertion", ...negative },
  { type: "deleteDataPropertyAssertion", ...negative },
  { type: "addNegativeDataPropertyAssertion", ...negative },
  { type: "deleteNegativeDataPropertyAssertion", iri: ben, property: weight, value: "-5" },
  { type: "addSameIndividual", iri: ben, target: anna },
  { type: "deleteSameIndividual", iri: ben, target: anna },
  { type: "addDifferentIndividual", iri: ben, target: anna },
  { type: "deleteDifferentIndividual", iri: ben, target: anna },

  { type: "deleteClass", iri: soup, label: "Soup" },
  { type: "deleteObjectProperty", iri: likes },
  { type: "deleteDataProperty", iri: price },
  { type: "deleteAnnotationProperty", iri: remark },
  { type: "deleteDatatype", iri: euro },
  { type: "deleteIndividual", iri: ben },
]

/**
 * Finds the id that the server gave to a row without a name of its own, recognised by the `_:` of
 * a blank node. It must be called after the edit that adds the row, which is why some entries of
 * `edits` are functions.
 */
async function rowId(ontologyId: string, classIri: string, list: string): Promise<string> {
  const details = await apiClient.get<Record<string, { id: string }[]>>(
    `/api/ontology/classes/details/${ontologyId}`,
    { classIri },
  )
  // Takes the first such row. With no list or no matching row it gives "none", so the edit is
  // still sent and the test fails there, under the name of its type.
  return details[list]?.find(row => row.id.startsWith("_:"))?.id ?? "none"
}

/** What the ontology holds: all that its header counts, and the records of what the edits touch most. */
async function content(ontologyId: string): Promise<object> {
  // Spreading turns a query that was not given into an empty object.
  const read = (path: string, query?: object) =>
    apiClient.get<Record<string, unknown>>(`/api/ontology/${path}/${ontologyId}`, { ...query })
  // The two fields taken out here do not count in the comparison: content that was undone has to
  // equal the content before in everything else the header says.
  const { updatedAt, sourceVersion, ...header } = await read("metadata")
  const classes = await Promise.all([food, pizza].map(classIri => read("classes/details", { classIri })))
  return { header, classes, property: await read("properties/detail", { iri: has }) }
}

/** A new ontology on a server of its own, which the page takes for the desktop's. */
async function openOntology(): Promise<OntologyCopy> {
  // A folder and a server for this test alone, so no test sees the projects or the undo history of
  // another.
  const server = await startServer({ dataFolder: await temporaryFolder() })
  // Registered right after the start, so the server is closed even when a later step of the setup
  // fails. `onTestFinished` needs a running test, so this function cannot be called from a
  // `beforeAll`.
  onTestFinished(() => server.close())
  vi.stubGlobal("desktopBridge", {})
  // The port is known only once the server runs, so the address is stubbed after the start and
  // before the first request.
  vi.stubGlobal("__DESKTOP_API_URL__", `http://127.0.0.1:${server.port}`)
  onTestFinished(() => void vi.unstubAllGlobals())
  const { project } = await apiClient.post<{ project: { projectId: string } }>("/api/projects", { name: "P" })
  const form = new FormData()
  // The text goes up the way a user's file would, as a multipart form, so the server's own import
  // reads it.
  form.append("file", new Blob([ontology]), "p.ofn")
  form.append("fileName", "p.ofn")
  form.append("fileType", "owl")
  const { fileId } = await apiClient.post<{ fileId: string }>(
    `/api/projects/${project.projectId}/files`,
    form,
  )
  // The id of an ontology joins project and file with two hyphens. It is used as the `projectId`
  // of the copy and in the paths that `content` and `rowId` read.
  return { projectId: `${project.projectId}--${fileId}`, isDraft: false }
}

// `void` keeps the spy from being returned: vitest takes a function returned by `beforeAll` for a
// cleanup and would call it at the end.
beforeAll(() => void vi.spyOn(console, "log").mockImplementation(() => {}))

/** Presses as somebody in a hurry does, until nothing is left. */
async function pressUntilDone(copy: OntologyCopy, kind: "undo" | "redo"): Promise<number> {
  // Adds up the steps of all rounds, since one round of presses need not empty the queue.
  let done = 0
  for (;;) {
    // Asked anew in each round, because the hint names what is next and the round before has used
    // it up. The loop ends when nothing of this kind is available.
    const hint = (await UndoQueueClient.fetchState(copy))?.[kind]
    if (!hint?.available) return done
    // All 25 presses carry the same hint and start together, without waiting for one another. More
    // presses than steps left must do no harm, which the callers check by comparing the total with
    // the number of edits.
    await Promise.all(Array.from({ length: 25 }, () => undoRunController.press(copy, kind, hint)))
    // The presses may be settled before the run is, so the total is read only after the controller
    // reports the end.
    await expect.poll(() => undoRunController.getSnapshot().phase).toBe("finished")
    done += undoRunController.getSnapshot().completed
  }
}

test("every type of edit goes through, and all are undone and done again in a hurry", async () => {
  const copy = await openOntology()
  const ontologyId = copy.projectId
  // This spy has no implementation of its own: requests still reach the server, and it only
  // records them.
  const post = vi.spyOn(apiClient, "post")
  const before = await content(ontologyId)

  const types: string[] = []
  for (const edit of edits) {
    // A function is called only now, when the edits before it are in place and the row whose id it
    // looks up exists.
    const op = typeof edit === "function" ? await edit(ontologyId) : edit
    types.push(op.type)
    // Leaves the post of this edit as the first result. The lookup above uses `get` and does not
    // disturb it.
    post.mockClear()
    // Sent one by one, so that each edit becomes a step of its own; the counts of undone and
    // redone steps below rely on that.
    await service.applyMutations(copy, [op])
    expect(await post.mock.results[0]?.value, op.type).toMatchObject({ changeSetId: expect.any(String) })
  }
  // Compares sorted lists, so each type with a rule must occur exactly once. A new rule without an
  // edit here fails the test, and so does a type listed twice.
  expect(types.toSorted()).toEqual(Object.keys(editRules).toSorted())
  const after = await content(ontologyId)
  // Without this the comparisons after undo and redo could pass although the edits had changed
  // nothing that `content` reads.
  expect(after).not.toEqual(before)

  expect(await pressUntilDone(copy, "undo")).toBe(edits.length)
  expect(await content(ontologyId)).toEqual(before)
  expect(await pressUntilDone(copy, "redo")).toBe(edits.length)
  expect(await content(ontologyId)).toEqual(after)
})

test("an undo whose answer was lost is applied once", async () => {
  const copy = await openOntology()
  for (const label of ["A", "B"])
    await service.applyMutations(copy, [{ type: "createClass", iri: iri(label), label }])
  // The newest step comes first, so `step` below is the creation of B.
  const { steps } = await UndoQueueClient.fetchQueue(copy, 5)
  expect(steps).toMatchObject([
    { label: "Create class B", earlierSession: false },
    { label: "Create class A", earlierSession: false },
  ])
  const [step] = steps
  if (!step) throw new Error("Nothing to undo")
  // Made once and used for both sends: by this id the server can tell a repeated request from a
  // second undo.
  const opId = newOperationId()
  const send = () => UndoQueueClient.sendStep(copy, "undo", step, opId)
  // The second send starts only after the first was answered, like a client that repeats a request
  // whose answer it never got.
  const [first, again] = [await send(), await send()]
  expect(first).toMatchObject({ kind: "done", auditId: expect.any(String) })
  // The same audit id shows that the repeat got the first result again. The `in` check only
  // narrows the type, as the line above has already required the id.
  expect(again).toMatchObject({ kind: "done", auditId: "auditId" in first ? first.auditId : "" })
  // Two steps less one leaves the creation of A. Had the repeat been applied as well, none would
  // be left.
  expect((await UndoQueueClient.fetchQueue(copy, 5)).steps).toHaveLength(1)
  // The same step under a new id is a new request. B is no longer on top of the history, so it is
  // refused, and A is not undone in its place.
  expect(await UndoQueueClient.sendStep(copy, "undo", step, newOperationId())).toMatchObject({
    kind: "refused",
    message: "Your history changed. Try again.",
  })
})

test("a new class whose answer was lost is there when it is asked for again", async () => {
  const copy = await openOntology()
  const create = () =>
    service.applyMutations(copy, [{ type: "createClass", iri: iri("Lost"), label: "Lost" }])
  // Taken before the spy replaces it, so that the replacement can pass the request on.
  const { post } = apiClient
  vi.spyOn(apiClient, "post").mockImplementationOnce(async (...request) => {
    // The server creates the class before the error is thrown, so the caller hears of a failure
    // that did not happen there. `apply` gives back the `this` that taking the method out of its
    // object lost.
    await post.apply(apiClient, request)
    throw new ApiError("The server could not be reached.")
  })
  await expect(create()).rejects.toThrow("could not be reached")
  // Asks for the same class again and must succeed, without adding a second step to the history.
  await create()
  expect((await UndoQueueClient.fetchQueue(copy, 5)).steps).toHaveLength(1)
  // The call before was answered, so this one counts as a new wish for a class that exists and is
  // refused.
  await expect(create()).rejects.toThrow("already exists")
})

test("a refusal tells in words why, and changes nothing", async () => {
  const copy = await openOntology()
  await expect(
    service.applyMutations(copy, [{ type: "createClass", iri: pizza, label: "Pizza" }]),
  ).rejects.toThrow("An entity with this IRI already exists.")
  // Food is already in use, so the new name conflicts with an existing entity.
  await expect(service.renameEntity(copy, pizza, food)).rejects.toMatchObject({ status: 409 })
  // The text cannot be read as a class expression, which is a bad request and not a conflict.
  await expect(
    service.addClassAxiom(copy, pizza, "SubClassOf", "has some Nothing at all"),
  ).rejects.toMatchObject({ status: 400 })
  // An empty queue shows that none of the three refusals left a step behind.
  expect((await UndoQueueClient.fetchQueue(copy, 5)).steps).toEqual([])
})
