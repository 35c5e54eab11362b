/*
 * Runs small ontologies through the layers between a request and the engines and checks what comes
 * back. Ontologies in functional syntax go into a Reasoning or a ReasonedOntology, which gets its
 * engines from an EngineRoom and may hand work to Konclude. Group numbers in an answer mean
 * something only together with the conclusions they came with, so several tests turn them into
 * names or compare results of one engine. Engines have to be closed when a test ends, which is
 * registered as soon as a room exists.
 */
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import { Worker } from "node:worker_threads"
import { expect, onTestFinished, test, vi } from "vitest"
import { Ontology } from "../owl/Ontology.ts"
import { owl } from "../owl/vocabulary.ts"
import { readStored } from "../store/readStored.ts"
import { SharedOntology } from "../store/SharedOntology.ts"
import { axiomsIn } from "../testAxioms.ts"
import { temporaryFolder } from "../testServer.ts"
import { EngineRoom } from "./EngineRoom.ts"
import { Konclude } from "./konclude/Konclude.ts"
import { OwnEngine } from "./OwnEngine.ts"
import { ReasonedOntology } from "./ReasonedOntology.ts"
import { Reasoning } from "./Reasoning.ts"

/**
 * The one id serves as ontology, project and file id, so different letters give separate
 * ontologies with the same content, each in a folder of its own.
 */
async function openPets(ontologyId: string): Promise<SharedOntology> {
  const text = "Prefix(:=<http://x#>) Ontology(SubClassOf(:Cat :Pet))"
  const folder = await temporaryFolder()
  const path = join(folder, "content")
  await writeFile(path, text)
  const file = { ontologyId, projectId: ontologyId, fileId: ontologyId, folder, path, name: "pets.ofn" }
  return SharedOntology.restore(file, await readStored(path, folder))
}

/**
 * Nobody keeps the controller, so this signal never aborts.
 */
const { signal } = new AbortController()

/**
 * Has to be called while a test runs, since it registers the closing of the engines with that
 * test.
 */
function reasonedBy(
  newEngine: () => OwnEngine,
  open: ConstructorParameters<typeof ReasonedOntology>[0],
  konclude?: Konclude,
): ReasonedOntology {
  const engines = new EngineRoom(newEngine)
  onTestFinished(() => engines.close())
  return new ReasonedOntology(open, { engines, konclude }, {})
}

test("a few engines think about many ontologies at once; what they found out stays as long as there is memory for it", async () => {
  const newEngine = vi.fn(() => new OwnEngine())
  const engines = new EngineRoom(newEngine, 2)
  onTestFinished(() => engines.close())
  const all = await Promise.all(Array.from("abcdef", openPets))
  const reasoning = new Reasoning({ engines, konclude: undefined })
  const found = await Promise.all(all.map(open => reasoning.about(open).reason("ELK", signal)))
  // Cat, Pet, owl:Thing and owl:Nothing each stand alone, which makes 4 groups.
  expect(found.map(({ conclusions }) => conclusions.classes.size)).toEqual(all.map(() => 4))
  expect(newEngine).toHaveBeenCalledTimes(2)
  const areKept = () => all.map(open => ReasonedOntology.of(open)?.kept("ELK") !== undefined)
  expect(areKept()).toEqual(all.map(() => true))

  const cramped = new Reasoning({ engines, konclude: undefined }, 100_000)
  // One after another, so that the order of use is certain: with room for two results, those of
  // the last two ontologies stay.
  for (const open of all) await cramped.about(open).reason("ELK", signal)
  expect(areKept()).toEqual([false, false, false, false, true, true])
})

test("a named class stands where a query about it finds it", async () => {
  const ontology = Ontology.of(
    axiomsIn(`SubClassOf(:Cat :Pet) SubClassOf(:Dog :Pet) EquivalentClasses(:Hound :Dog) ClassAssertion(:Dog :rex)
      ClassAssertion(:Pet :tom) ClassAssertion(owl:Thing :ann) DisjointClasses(:Cat :Dog) SubClassOf(:CatDog :Cat)
      SubClassOf(:CatDog :Dog)`),
  )
  // One instance for both sides: the direct query names no ontology, so it relies on the placing
  // before it to have this engine classify the right one.
  const engine = new OwnEngine()
  const reasoned = reasonedBy(() => engine, { ontology, imports: [], missingImports: [] })
  for (const name of [...["Cat", "Pet", "Hound", "CatDog"].map(each => `http://x#${each}`), owl("Thing")]) {
    const { answer } = await reasoned.place(name, signal)
    expect([name, answer]).toEqual([name, await engine.query(name)])
  }
})

test("what an edit overtakes while imports are read is worked out again", async () => {
  const ontology = Ontology.of(axiomsIn("ClassAssertion(owl:Thing :kim)"))
  const imported = Ontology.of(axiomsIn("ObjectPropertyDomain(:likes :Fan)"))
  const open = { ontology, imports: [{ iri: "", ontology: imported }], missingImports: [] }
  const reasoned = reasonedBy(() => new OwnEngine(), open)
  // Not awaited, so that the edit below comes while this run is still under way.
  const overtaken = reasoned.reason("ELK", signal)
  const [subject, property, value] = ["kim", "likes", "tom"].map(name => `http://x#${name}`)
  // Only the import shows that :likes is an object property. Read together with it, the statement
  // relates :kim to :tom, and the domain makes :kim a :Fan.
  ontology.add({ type: "AnnotationAssertion", property: property!, subject: subject!, value: value! })
  expect(reasoned.kept("ELK")).toBeUndefined()
  await overtaken
  const { classes, individuals } = (await reasoned.reason("ELK", signal)).conclusions
  expect([...individuals.directTypes(individuals.numberOf(subject!)!)]).toEqual([
    classes.groupOf("http://x#Fan"),
  ])
})

// That :A is below :D follows only from trying both :B and :C. Once found, :A and :D share a
// group, so there is one group fewer and numbers from the hasty first run may name other classes.
test("a query after one that was broken off names the right classes, even if the engine finds out more the second time", async () => {
  let isFirst = true
  class HastyEngine extends OwnEngine {
    override imagine = async () => undefined
    override classify(...[ontologies, options]: Parameters<OwnEngine["classify"]>) {
      const isHasty = options?.withCases && isFirst
      if (isHasty) isFirst = false
      // A signal that has already aborted ends the search through cases at once, but only the
      // first time.
      return super.classify(ontologies, isHasty ? { ...options, enough: AbortSignal.abort() } : options)
    }
  }
  const ontology = Ontology.of(
    axiomsIn(`SubClassOf(:A ObjectUnionOf(:B :C)) SubClassOf(:B :D) SubClassOf(:C :D) SubClassOf(:D :A)
      SubClassOf(:Cat :Pet) SubClassOf(:Cat :Wild)`),
  )
  const reasoned = reasonedBy(() => new HastyEngine(), { ontology, imports: [], missingImports: [] })
  const both = { type: "ObjectIntersectionOf" as const, operands: ["http://x#Pet", "http://x#Wild"] }
  await reasoned.place(both, new AbortController().signal)
  const ended = new AbortController()
  // At the moment when the engine is asked: it may be quicker than any later one.
  vi.spyOn(Worker.prototype, "postMessage").mockImplementationOnce(() =>
    ended.abort(new Error("not needed any more")),
  )
  await expect(reasoned.place(both, ended.signal)).rejects.toThrow("not needed any more")
  const { conclusions, answer } = await reasoned.place(both, new AbortController().signal)
  // The sorted names can be compared directly because the operands are already in alphabetical
  // order.
  const above = [...answer!.directSuperclasses].flatMap(group => conclusions.classes.members(group))
  expect(above.sort()).toEqual(both.operands)
})

test("what no reasoner takes in is named, and nobody thinks about it", async () => {
  const rule = "DLSafeRule(Body(ClassAtom(:Cat Variable(<urn:x>))) Head(ClassAtom(:Pet Variable(<urn:x>))))"
  // The chain has :r at both ends and in its conclusion, which breaks the regularity that OWL 2 DL
  // demands of property chains.
  const circle = "SubObjectPropertyOf(ObjectPropertyChain(:r :s :r) :r)"
  const ontology = Ontology.of(axiomsIn(`SubClassOf(:Cat :Pet) ${rule} ${circle}`))
  const newEngine = vi.fn(() => new OwnEngine())
  const open = { ontology, imports: [], missingImports: [] }
  const reasoned = reasonedBy(newEngine, open, new Konclude("no such program"))
  const { shortfalls } = await reasoned.reason("HERMIT", new AbortController().signal)
  expect(shortfalls).toMatchObject([
    { reason: "ignored", axioms: [{ type: "Rule" }, { type: "SubPropertyChainOf" }] },
  ])
  expect(newEngine).toHaveBeenCalledOnce()
})

const konclude = Konclude.find()

test.skipIf(!konclude)("a contradiction is found where nothing else could follow", async () => {
  // The range allows only strings of length 3, and "long" has 4 characters.
  const ontology = Ontology.of(
    axiomsIn(`DataPropertyRange(:code DatatypeRestriction(xsd:string xsd:length "3"^^xsd:integer))
      DataPropertyAssertion(:code :tom "long")`),
  )
  const reasoned = reasonedBy(() => new OwnEngine(), { ontology, imports: [], missingImports: [] }, konclude)
  const { conclusions } = await reasoned.reason("HERMIT", new AbortController().signal)
  expect(conclusions.isConsistent).toBe(false)
})
