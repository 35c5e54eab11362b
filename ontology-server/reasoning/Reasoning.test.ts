import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import { Worker } from "node:worker_threads"
import { expect, onTestFinished, test, vi } from "vitest"
import { Ontology } from "../owl/Ontology.ts"
import { parseOntology } from "../owl/parseOntology.ts"
import { owl } from "../owl/vocabulary.ts"
import { SharedOntology } from "../store/SharedOntology.ts"
import { axiomsIn } from "../testAxioms.ts"
import { temporaryFolder } from "../testServer.ts"
import { Konclude } from "./konclude/Konclude.ts"
import { OwnEngine } from "./OwnEngine.ts"
import { ReasonedOntology, type SharedMind } from "./ReasonedOntology.ts"
import { Reasoning } from "./Reasoning.ts"

async function openPets(ontologyId: string): Promise<SharedOntology> {
  const text = "Prefix(:=<http://x#>) Ontology(SubClassOf(:Cat :Pet))"
  const folder = await temporaryFolder()
  const path = join(folder, "content")
  await writeFile(path, text)
  const file = { ontologyId, projectId: ontologyId, fileId: ontologyId, folder, path, name: "pets.ofn" }
  return SharedOntology.restore(file, { ...parseOntology(text, "functional"), storedBytes: text.length })
}

test("work on one ontology ends well while others are opened, and idle ones are forgotten", async () => {
  const reasoning = new Reasoning({ newEngine: () => new OwnEngine(), konclude: undefined })
  onTestFinished(() => reasoning.close())
  const [busy, idle, ...others] = await Promise.all(["a", "b", "c", "d", "e"].map(openPets))
  await reasoning.about(idle!).reason("ELK", new AbortController().signal)
  const work = (signal: AbortSignal) => reasoning.about(busy!).reason("ELK", signal)
  const job = reasoning.jobs.start({ ontologyId: busy!.id, userId: "ann", type: "CLASSIFY", work })
  for (const other of others) reasoning.about(other)
  await job.ended
  expect(job.status).toBe("COMPLETED")
  expect([busy!, idle!].map(open => reasoning.about(open).kept("ELK") !== undefined)).toEqual([true, false])
})

test("a named class stands where a query about it finds it", async () => {
  const ontology = Ontology.of(
    axiomsIn(`SubClassOf(:Cat :Pet) SubClassOf(:Dog :Pet) EquivalentClasses(:Hound :Dog) ClassAssertion(:Dog :rex)
      ClassAssertion(:Pet :tom) ClassAssertion(owl:Thing :ann) DisjointClasses(:Cat :Dog) SubClassOf(:CatDog :Cat)
      SubClassOf(:CatDog :Dog)`),
  )
  const mind: SharedMind = {}
  const tools = { newEngine: () => new OwnEngine(), konclude: undefined }
  const reasoned = new ReasonedOntology({ ontology, imports: [], missingImports: [] }, tools, mind)
  const { signal } = new AbortController()
  for (const name of [...["Cat", "Pet", "Hound", "CatDog"].map(each => `http://x#${each}`), owl("Thing")]) {
    const { answer } = await reasoned.place(name, signal)
    expect([name, answer]).toEqual([name, await mind.engine!.query(name)])
  }
  mind.engine?.close()
})

test("what an edit overtakes while imports are read is worked out again", async () => {
  const ontology = Ontology.of(axiomsIn("ClassAssertion(owl:Thing :kim)"))
  const imported = Ontology.of(axiomsIn("ObjectPropertyDomain(:likes :Fan)"))
  const open = { ontology, imports: [{ iri: "", ontology: imported }], missingImports: [] }
  const mind: SharedMind = {}
  const reasoned = new ReasonedOntology(open, { newEngine: () => new OwnEngine(), konclude: undefined }, mind)
  const { signal } = new AbortController()
  const overtaken = reasoned.reason("ELK", signal)
  const [subject, property, value] = ["kim", "likes", "tom"].map(name => `http://x#${name}`)
  ontology.add({ type: "AnnotationAssertion", property: property!, subject: subject!, value: value! })
  expect(reasoned.kept("ELK")).toBeUndefined()
  await overtaken
  const { classes, individuals } = (await reasoned.reason("ELK", signal)).conclusions
  expect([...individuals.directTypes(individuals.numberOf(subject!)!)]).toEqual([
    classes.groupOf("http://x#Fan"),
  ])
  mind.engine?.close()
})

test("a query after one that was broken off names the right classes, even if the engine finds out more the second time", async () => {
  let isFirst = true
  class HastyEngine extends OwnEngine {
    override imagine = async () => undefined
    override classify(...[ontologies, options]: Parameters<OwnEngine["classify"]>) {
      const isHasty = options?.withCases && isFirst
      if (isHasty) isFirst = false
      return super.classify(ontologies, isHasty ? { ...options, enough: AbortSignal.abort() } : options)
    }
  }
  const ontology = Ontology.of(
    axiomsIn(`SubClassOf(:A ObjectUnionOf(:B :C)) SubClassOf(:B :D) SubClassOf(:C :D) SubClassOf(:D :A)
      SubClassOf(:Cat :Pet) SubClassOf(:Cat :Wild)`),
  )
  const mind: SharedMind = {}
  const tools = { newEngine: () => new HastyEngine(), konclude: undefined }
  const reasoned = new ReasonedOntology({ ontology, imports: [], missingImports: [] }, tools, mind)
  const both = { type: "ObjectIntersectionOf" as const, operands: ["http://x#Pet", "http://x#Wild"] }
  await reasoned.place(both, new AbortController().signal)
  const ended = new AbortController()
  // At the moment when the engine is asked: it may be quicker than any later one.
  vi.spyOn(Worker.prototype, "postMessage").mockImplementationOnce(() =>
    ended.abort(new Error("not needed any more")),
  )
  await expect(reasoned.place(both, ended.signal)).rejects.toThrow("not needed any more")
  const { conclusions, answer } = await reasoned.place(both, new AbortController().signal)
  const above = [...answer!.directSuperclasses].flatMap(group => conclusions.classes.members(group))
  expect(above.sort()).toEqual(both.operands)
  mind.engine?.close()
})

test("what no reasoner takes in is named, and nobody thinks about it", async () => {
  const rule = "DLSafeRule(Body(ClassAtom(:Cat Variable(<urn:x>))) Head(ClassAtom(:Pet Variable(<urn:x>))))"
  const circle = "SubObjectPropertyOf(ObjectPropertyChain(:r :s :r) :r)"
  const ontology = Ontology.of(axiomsIn(`SubClassOf(:Cat :Pet) ${rule} ${circle}`))
  const mind: SharedMind = {}
  const newEngine = vi.fn(() => new OwnEngine())
  const tools = { newEngine, konclude: new Konclude("no such program") }
  const reasoned = new ReasonedOntology({ ontology, imports: [], missingImports: [] }, tools, mind)
  const { shortfalls } = await reasoned.reason("HERMIT", new AbortController().signal)
  expect(shortfalls).toMatchObject([
    { reason: "ignored", axioms: [{ type: "Rule" }, { type: "SubPropertyChainOf" }] },
  ])
  expect(newEngine).toHaveBeenCalledOnce()
  mind.engine?.close()
})

const konclude = Konclude.find()

test.skipIf(!konclude)("a contradiction is found where nothing else could follow", async () => {
  const ontology = Ontology.of(
    axiomsIn(`DataPropertyRange(:code DatatypeRestriction(xsd:string xsd:length "3"^^xsd:integer))
      DataPropertyAssertion(:code :tom "long")`),
  )
  const mind: SharedMind = {}
  const tools = { newEngine: () => new OwnEngine(), konclude }
  const reasoned = new ReasonedOntology({ ontology, imports: [], missingImports: [] }, tools, mind)
  const { conclusions } = await reasoned.reason("HERMIT", new AbortController().signal)
  expect(conclusions.isConsistent).toBe(false)
  mind.engine?.close()
})
