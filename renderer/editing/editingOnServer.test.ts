import { beforeAll, expect, onTestFinished, test, vi } from "vitest"
import { startServer } from "../../ontology-server/main.ts"
import { temporaryFolder } from "../../ontology-server/testServer.ts"
import type { MutationOpType } from "../../protocol/mutations.ts"
import { apiClient } from "../core/apiClient.ts"
import { newOperationId } from "../core/hostEnvironment.ts"
import { expressionAxiomService } from "./expressionAxiomService.ts"
import { mutationService as service } from "./mutationService.ts"
import { undoRunController } from "./undo/UndoRunController.ts"
import { undoQueueClient } from "./undo/undoQueueClient.ts"

/** The services of editing against the real server, as the desktop application uses it. */

const iri = (name: string) => `http://x.org/p#${name}`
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

type Edit = (ontologyId: string) => Promise<void>

const some = { property: has, restrictionType: "some", target: vegan }
const atLeast = { property: weight, restrictionType: "min", target: integer, cardinality: 1 }
const negative = { property: weight, value: "-5", datatype: integer }
const german = { property: note, language: "de" }

/** One edit of every type in an order in which each changes something, and the fields that it must send. */
const edits: Record<MutationOpType, readonly [edit: Edit, fields: object]> = {
  createClass: [p => service.createClass(p, soup, "Soup", food), { iri: soup, label: "Soup", parent: food }],
  createObjectProperty: [
    p => service.createObjectProperty(p, likes, "likes", has),
    { iri: likes, label: "likes", parent: has },
  ],
  createDataProperty: [p => service.createDataProperty(p, price, "price"), { iri: price, label: "price" }],
  createAnnotationProperty: [
    p => service.createAnnotationProperty(p, remark, "remark", note),
    { iri: remark, label: "remark", parent: note },
  ],
  createDatatype: [p => service.createDatatype(p, euro, "euro"), { iri: euro, label: "euro" }],
  createIndividual: [
    p => service.createIndividual(p, ben, "Ben", pizza),
    { iri: ben, label: "Ben", classIri: pizza },
  ],
  updateClassLabel: [p => service.updateClassLabel(p, soup, "Hot soup"), { iri: soup, label: "Hot soup" }],

  addAnnotation: [
    p => service.addAnnotation(p, soup, note, "Suppe", "u", "n", "de"),
    { iri: soup, ...german, value: "Suppe" },
  ],
  updateAnnotation: [
    p => service.updateAnnotation(p, soup, note, "Eintopf", "u", "n", "Suppe", "de"),
    { iri: soup, ...german, value: "Eintopf", oldValue: "Suppe" },
  ],
  deleteAnnotation: [
    p => service.deleteAnnotation(p, soup, note, "Eintopf"),
    { iri: soup, property: note, value: "Eintopf" },
  ],

  addSubClassOf: [p => service.addSubClassOf(p, soup, vegan), { iri: soup, target: vegan }],
  updateSubClassOf: [
    p => service.updateSubClassOf(p, soup, vegan, meat),
    { iri: soup, value: vegan, target: meat },
  ],
  deleteSubClassOf: [
    p => service.deleteSubClassOf(p, soup, meat, "u", "n", "Meat"),
    { iri: soup, target: meat, value: "Meat" },
  ],
  addEquivalentClass: [p => service.addEquivalentClass(p, soup, vegan), { iri: soup, target: vegan }],
  updateEquivalentClass: [
    p => service.updateEquivalentClass(p, soup, vegan, meat),
    { iri: soup, value: vegan, target: meat },
  ],
  deleteEquivalentClass: [p => service.deleteEquivalentClass(p, soup, meat), { iri: soup, target: meat }],
  addDisjointWith: [p => service.addDisjointWith(p, soup, vegan), { iri: soup, target: vegan }],
  updateDisjointWith: [
    p => service.updateDisjointWith(p, soup, vegan, meat),
    { iri: soup, value: vegan, target: meat },
  ],
  deleteDisjointWith: [p => service.deleteDisjointWith(p, soup, meat), { iri: soup, target: meat }],
  deleteFromAllDisjointClasses: [
    p => service.deleteFromAllDisjointClasses(p, food, pizza),
    { iri: food, target: pizza },
  ],
  addIntersection: [
    p => service.addIntersection(p, soup, [vegan, food], "EquivalentTo"),
    { iri: soup, value: `${vegan},${food}`, axiomType: "EquivalentTo" },
  ],
  addUnion: [
    p => service.addUnion(p, soup, [vegan, meat], "SubClassOf"),
    { iri: soup, value: `${vegan},${meat}`, axiomType: "SubClassOf" },
  ],
  addObjectRestriction: [
    p => service.addObjectRestriction(p, soup, "SubClassOf", has, "some", vegan),
    { iri: soup, axiomType: "SubClassOf", ...some },
  ],
  deleteObjectRestriction: [
    p => service.deleteObjectRestriction(p, soup, "SubClassOf", has, "some", vegan),
    { iri: soup, axiomType: "SubClassOf", ...some },
  ],
  addDataRestriction: [
    p => service.addDataRestriction(p, soup, "SubClassOf", weight, "min", integer, 1),
    { iri: soup, axiomType: "SubClassOf", ...atLeast },
  ],
  deleteDataRestriction: [
    p => service.deleteDataRestriction(p, soup, "SubClassOf", weight, "min", integer, 1),
    { iri: soup, axiomType: "SubClassOf", ...atLeast },
  ],
  addDisjointUnion: [
    p => service.addDisjointUnion(p, food, [vegan, meat]),
    { iri: food, value: `${vegan},${meat}` },
  ],
  deleteDisjointUnion: [
    async p => service.deleteDisjointUnion(p, food, await rowId(p, food, "disjointUnionAxioms")),
    { iri: food, target: expect.stringMatching(/^_:/) },
  ],
  addHasKey: [p => service.addHasKey(p, food, [has, weight]), { iri: food, value: `${has},${weight}` }],
  deleteHasKey: [
    async p => service.deleteHasKey(p, food, await rowId(p, food, "hasKeyAxioms")),
    { iri: food, target: expect.stringMatching(/^_:/) },
  ],
  addGCAIntersection: [
    p => service.addGCAIntersection(p, food, [vegan, meat]),
    { iri: food, value: `${vegan},${meat}` },
  ],
  addGCAUnion: [p => service.addGCAUnion(p, food, [vegan, meat]), { iri: food, value: `${vegan},${meat}` }],
  addAxiom: [
    p => service.addAxiom(p, pizza, "SubClassOf", food),
    { iri: pizza, classIri: pizza, value: "SubClassOf", target: food },
  ],
  deleteAxiom: [
    async p => service.deleteAxiom(p, await rowId(p, food, "generalClassAxioms"), food),
    { iri: expect.stringMatching(/^_:/), ancestorIri: food },
  ],

  addPropertyDomain: [p => service.addPropertyDomain(p, has, pizza), { iri: has, target: pizza }],
  deletePropertyDomain: [p => service.deletePropertyDomain(p, has, pizza), { iri: has, target: pizza }],
  addPropertyRange: [
    p =>
      service.addPropertyRange(p, has, vegan, "u", "n", {
        propertyIri: has,
        restrictionType: "some",
        fillerIri: vegan,
      }),
    { iri: has, ...some, axiomType: "ObjectRestriction" },
  ],
  deletePropertyRange: [
    p => service.deletePropertyRange(p, has, "has some Vegan"),
    { iri: has, target: "has some Vegan" },
  ],
  addSubPropertyOf: [p => service.addSubPropertyOf(p, likes, owns), { iri: likes, target: owns }],
  deleteSubPropertyOf: [p => service.deleteSubPropertyOf(p, likes, owns), { iri: likes, target: owns }],
  addInverseProperty: [p => service.addInverseProperty(p, likes, owns), { iri: likes, target: owns }],
  deleteInverseProperty: [p => service.deleteInverseProperty(p, likes, owns), { iri: likes, target: owns }],
  addDisjointProperty: [p => service.addDisjointProperty(p, likes, owns), { iri: likes, target: owns }],
  deleteDisjointProperty: [p => service.deleteDisjointProperty(p, likes, owns), { iri: likes, target: owns }],
  addEquivalentProperty: [p => service.addEquivalentProperty(p, likes, owns), { iri: likes, target: owns }],
  deleteEquivalentProperty: [
    p => service.deleteEquivalentProperty(p, likes, owns),
    { iri: likes, target: owns },
  ],
  addCharacteristic: [
    p => service.addCharacteristic(p, likes, functional),
    { iri: likes, target: functional },
  ],
  deleteCharacteristic: [
    p => service.deleteCharacteristic(p, likes, functional),
    { iri: likes, target: functional },
  ],
  addPropertyChain: [
    p => service.addPropertyChain(p, likes, `${has} o ${owns}`),
    { iri: likes, value: `${has} o ${owns}` },
  ],
  deletePropertyChain: [
    p => service.deletePropertyChain(p, likes, `${has} o ${owns}`),
    { iri: likes, value: `${has} o ${owns}` },
  ],

  addClassAssertion: [p => service.addClassAssertion(p, ben, vegan), { iri: ben, classIri: vegan }],
  removeClassAssertion: [p => service.removeClassAssertion(p, ben, vegan), { iri: ben, classIri: vegan }],
  addObjectPropertyAssertion: [
    p => service.addObjectPropertyAssertion(p, ben, likes, anna),
    { iri: ben, property: likes, target: anna },
  ],
  deleteObjectPropertyAssertion: [
    p => service.deleteObjectPropertyAssertion(p, ben, likes, anna),
    { iri: ben, property: likes, target: anna },
  ],
  addNegativeObjectPropertyAssertion: [
    p => service.addNegativeObjectPropertyAssertion(p, ben, likes, anna),
    { iri: ben, property: likes, target: anna },
  ],
  deleteNegativeObjectPropertyAssertion: [
    p => service.deleteNegativeObjectPropertyAssertion(p, ben, likes, anna),
    { iri: ben, property: likes, target: anna },
  ],
  addDataPropertyAssertion: [
    p => service.addDataPropertyAssertion(p, ben, weight, "-5", "u", "n", undefined, integer),
    { iri: ben, ...negative },
  ],
  deleteDataPropertyAssertion: [
    p => service.deleteDataPropertyAssertion(p, ben, weight, "-5", "u", "n", undefined, integer),
    { iri: ben, ...negative },
  ],
  addNegativeDataPropertyAssertion: [
    p => service.addNegativeDataPropertyAssertion(p, ben, weight, "-5", "u", "n", undefined, integer),
    { iri: ben, ...negative },
  ],
  deleteNegativeDataPropertyAssertion: [
    p => service.deleteNegativeDataPropertyAssertion(p, ben, weight, "-5"),
    { iri: ben, property: weight, value: "-5" },
  ],
  addSameIndividual: [p => service.addSameIndividual(p, ben, anna), { iri: ben, target: anna }],
  deleteSameIndividual: [p => service.deleteSameIndividual(p, ben, anna), { iri: ben, target: anna }],
  addDifferentIndividual: [p => service.addDifferentIndividual(p, ben, anna), { iri: ben, target: anna }],
  deleteDifferentIndividual: [
    p => service.deleteDifferentIndividual(p, ben, anna),
    { iri: ben, target: anna },
  ],

  deleteClass: [p => service.deleteClass(p, soup, "u", "n", "Soup"), { iri: soup, label: "Soup" }],
  deleteObjectProperty: [p => service.deleteObjectProperty(p, likes), { iri: likes }],
  deleteDataProperty: [p => service.deleteDataProperty(p, price), { iri: price }],
  deleteAnnotationProperty: [p => service.deleteAnnotationProperty(p, remark), { iri: remark }],
  deleteDatatype: [p => service.deleteDatatype(p, euro), { iri: euro }],
  deleteIndividual: [p => service.deleteIndividual(p, ben), { iri: ben }],
}

async function rowId(ontologyId: string, classIri: string, list: string): Promise<string> {
  const details = await apiClient.get<Record<string, { id: string }[]>>(
    `/api/ontology/classes/details/${ontologyId}`,
    { classIri },
  )
  return details[list]?.find(row => row.id.startsWith("_:"))?.id ?? "none"
}

/** What the ontology holds: all that its header counts, and the records of what the edits touch most. */
async function content(ontologyId: string): Promise<object> {
  const read = (path: string, query?: object) =>
    apiClient.get<Record<string, unknown>>(`/api/ontology/${path}/${ontologyId}`, { ...query })
  const { updatedAt, sourceVersion, ...header } = await read("metadata")
  const classes = await Promise.all([food, pizza].map(classIri => read("classes/details", { classIri })))
  return { header, classes, property: await read("properties/detail", { iri: has }) }
}

/** A new ontology on a server of its own, which the page takes for the desktop's. */
async function openOntology(): Promise<string> {
  const server = await startServer({ dataFolder: await temporaryFolder() })
  onTestFinished(() => server.close())
  vi.stubGlobal("desktopBridge", {})
  vi.stubGlobal("__DESKTOP_API_URL__", `http://127.0.0.1:${server.port}`)
  onTestFinished(() => void vi.unstubAllGlobals())
  const { project } = await apiClient.post<{ project: { projectId: string } }>("/api/projects", { name: "P" })
  const form = new FormData()
  form.append("file", new Blob([ontology]), "p.ofn")
  form.append("fileName", "p.ofn")
  form.append("fileType", "owl")
  const { fileId } = await apiClient.post<{ fileId: string }>(
    `/api/projects/${project.projectId}/files`,
    form,
  )
  return `${project.projectId}--${fileId}`
}

beforeAll(() => void vi.spyOn(console, "log").mockImplementation(() => {}))

/** Presses as somebody in a hurry does, until nothing is left. */
async function pressUntilDone(ontologyId: string, kind: "undo" | "redo"): Promise<number> {
  let done = 0
  for (;;) {
    const hint = (await undoQueueClient.fetchState(ontologyId))?.[kind]
    if (!hint?.available) return done
    await Promise.all(Array.from({ length: 25 }, () => undoRunController.press(ontologyId, kind, hint)))
    await vi.waitFor(() => expect(undoRunController.getSnapshot().phase).toBe("finished"), 40_000)
    done += undoRunController.getSnapshot().completed
  }
}

test("every type of edit goes through, and all are undone and done again in a hurry", {
  timeout: 60_000,
}, async () => {
  const ontologyId = await openOntology()
  const post = vi.spyOn(apiClient, "post")
  const before = await content(ontologyId)

  for (const [type, [edit, fields]] of Object.entries(edits)) {
    post.mockClear()
    await edit(ontologyId)
    const { ops } = JSON.parse(JSON.stringify(post.mock.lastCall?.[1]))
    expect(ops).toEqual([{ type, ...fields }])
    expect(await post.mock.results[0]?.value, type).toMatchObject({ changeSetId: expect.any(String) })
  }
  const after = await content(ontologyId)
  expect(after).not.toEqual(before)

  const count = Object.keys(edits).length
  expect(await pressUntilDone(ontologyId, "undo")).toBe(count)
  expect(await content(ontologyId)).toEqual(before)
  expect(await pressUntilDone(ontologyId, "redo")).toBe(count)
  expect(await content(ontologyId)).toEqual(after)
})

test("an undo whose answer was lost is applied once", async () => {
  const ontologyId = await openOntology()
  await service.createClass(ontologyId, iri("A"), "A")
  await service.createClass(ontologyId, iri("B"), "B")
  const { steps } = await undoQueueClient.fetchQueue(ontologyId, 5)
  expect(steps).toMatchObject([
    { label: "Create class B", earlierSession: false },
    { label: "Create class A", earlierSession: false },
  ])
  const [step] = steps
  if (!step) throw new Error("Nothing to undo")
  const opId = newOperationId()
  const send = () => undoQueueClient.sendStep(ontologyId, "undo", step, opId)
  const [first, again] = [await send(), await send()]
  expect(first).toMatchObject({ kind: "done", auditId: expect.any(String) })
  expect(again).toMatchObject({ kind: "done", auditId: "auditId" in first ? first.auditId : "" })
  expect((await undoQueueClient.fetchQueue(ontologyId, 5)).steps).toHaveLength(1)
  expect(await undoQueueClient.sendStep(ontologyId, "undo", step, newOperationId())).toMatchObject({
    kind: "refused",
    message: "Your history changed. Try again.",
  })
})

test("a refusal tells in words why, and changes nothing", async () => {
  const ontologyId = await openOntology()
  await expect(service.createClass(ontologyId, pizza, "Pizza")).rejects.toThrow(
    "An entity with this IRI already exists.",
  )
  await expect(service.renameEntity(ontologyId, pizza, food)).rejects.toMatchObject({ status: 409 })
  await expect(
    expressionAxiomService.addClassExpressionAxiom(
      ontologyId,
      pizza,
      "SubClassOf",
      "has some Nothing at all",
    ),
  ).rejects.toMatchObject({ status: 400 })
  expect((await undoQueueClient.fetchQueue(ontologyId, 5)).steps).toEqual([])
})
