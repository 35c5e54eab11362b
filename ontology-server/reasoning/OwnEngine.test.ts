/*
 * Checks the engine from outside, through real classifications and queries on small ontologies.
 * All tests share one engine and so one queue and one memory of what was classified last, which is
 * why a test classifies its own ontology before it asks about it. Results are turned into short
 * texts of names, as group numbers say little by themselves. Several tests break work off on
 * purpose and then check that the same engine still answers rightly.
 */
import { afterAll, expect, test } from "vitest"
import type { ClassExpression } from "../owl/axioms.ts"
import { readFunctional } from "../owl/readFunctional.ts"
import { owl } from "../owl/vocabulary.ts"
import { OwnEngine } from "./OwnEngine.ts"
import { BOTTOM, type Taxonomy, TOP } from "./Taxonomy.ts"

/**
 * The empty prefix stands for x:, so :Cat is x:Cat in the queries below.
 */
const read = (axioms: string) => readFunctional(`Prefix(:=<x:>) Ontology(${axioms})`)
const engine = new OwnEngine()
// Ends the worker thread once the last test is done.
afterAll(() => engine.close())

/** Each group with what lies directly above it. */
const shown = (taxonomy: Taxonomy) =>
  Array.from({ length: taxonomy.size }, (_, group) =>
    [group, ...taxonomy.parents(group)].map(each => namesOf(taxonomy, each)).join(" < "),
  ).slice(BOTTOM + 1)
const namesOf = (taxonomy: Taxonomy, group: number) =>
  taxonomy
    .members(group)
    .map(iri => iri.replace(/^.*[#:]/, ""))
    .join("=")

/**
 * CatDog lies below two disjoint classes and so can have no members. Hunter gets below DogOwner
 * only because Hound equals Dog. Ann is a DogOwner by two steps: feeds lies below owns, and rex is
 * a Dog.
 */
const pets = read(`
  SubClassOf(:Cat :Animal) SubClassOf(:Dog :Animal) DisjointClasses(:Cat :Dog)
  SubClassOf(:CatDog :Cat) SubClassOf(:CatDog :Dog)
  EquivalentClasses(:Hound :Dog)
  EquivalentClasses(:DogOwner ObjectSomeValuesFrom(:owns :Dog)) SubClassOf(:Hunter ObjectSomeValuesFrom(:owns :Hound))
  ObjectPropertyDomain(:owns :Person) SubObjectPropertyOf(:feeds :owns)
  ClassAssertion(:Dog :rex) SameIndividual(:rex :king) ObjectPropertyAssertion(:feeds :ann :rex)
`)

test("classes, properties and individuals find their places", async () => {
  const { isConsistent, classes, objectProperties, individuals, outside } = await engine.classify([pets])
  expect({ isConsistent, outside }).toEqual({ isConsistent: true, outside: [] })
  expect(shown(classes)).toEqual([
    "Cat < Animal",
    "Animal < Thing",
    "Dog=Hound < Animal",
    "DogOwner < Person",
    "Hunter < DogOwner",
    "Person < Thing",
  ])
  // An impossible class shares the group of Nothing, so it is missing from the list above.
  expect(namesOf(classes, BOTTOM)).toBe("Nothing=CatDog")
  // CatDog is no child of its own here, so only the bottom group lies below Cat.
  expect([...classes.children(classes.groupOf("x:Cat")!)]).toEqual([BOTTOM])
  expect(shown(objectProperties)).toEqual(["owns < topObjectProperty", "feeds < owns"])
  const typesOf = (name: string) =>
    Array.from(individuals.directTypes(individuals.numberOf(name)!), type => namesOf(classes, type))
  // Only the nearest types are given: Person and Animal hold too, but lie higher.
  expect([typesOf("x:ann"), typesOf("x:king")]).toEqual([["DogOwner"], ["Dog=Hound"]])
  // Individuals stated to be the same share one number, so king leads to both names.
  expect(individuals.members(individuals.numberOf("x:king")!)).toEqual(["x:rex", "x:king"])
})

// The rows differ in where the expression falls. It may lie between classes, so that ann is an
// instance but not a direct one, DogOwner being nearer; it may equal a class, which is then named
// as the same; or it may be impossible, where the classes above are those with nothing but the
// bottom below them.
test.each<[string, ClassExpression, object]>([
  [
    "what owns an animal",
    { type: "ObjectSomeValuesFrom", property: "x:owns", filler: "x:Animal" },
    { above: ["Person"], below: ["DogOwner"], instances: ["ann"], direct: [] },
  ],
  [
    "the same as a class",
    { type: "ObjectSomeValuesFrom", property: "x:owns", filler: "x:Hound" },
    { same: "DogOwner", above: ["Person"], below: ["Hunter"], instances: ["ann"], direct: ["ann"] },
  ],
  [
    "either of two classes",
    { type: "ObjectUnionOf", operands: ["x:Cat", "x:Hound"] },
    { above: ["Animal"], below: ["Cat", "Dog=Hound"], instances: ["rex=king"], direct: [] },
  ],
  [
    "nothing at all",
    { type: "ObjectIntersectionOf", operands: ["x:Cat", "x:Hound"] },
    { same: "Nothing=CatDog", above: ["Cat", "Dog=Hound", "Hunter"], below: [], instances: [], direct: [] },
  ],
  [
    "whatever has an owner",
    {
      type: "ObjectSomeValuesFrom",
      property: { type: "ObjectInverseOf", property: "x:owns" },
      filler: owl("Thing"),
    },
    { above: ["Thing"], below: ["Nothing=CatDog"], instances: ["rex=king"], direct: ["rex=king"] },
  ],
])("a query for %s", async (_, expression, expected) => {
  // A query is about whatever was classified last, so this has to come first; it also gives the
  // tables for the names.
  const { classes, individuals } = await engine.classify([pets])
  const answer = await engine.query(expression)
  const groups = (numbers: Int32Array) => Array.from(numbers, group => namesOf(classes, group))
  const people = (numbers: Int32Array) =>
    Array.from(numbers, number => individuals.members(number).join("=").replaceAll("x:", ""))
  // The same class is left out where there is none, so that the rows without one can omit it as
  // well.
  expect({
    ...(answer.equivalent !== undefined && { same: namesOf(classes, answer.equivalent) }),
    above: groups(answer.directSuperclasses),
    below: groups(answer.directSubclasses),
    instances: people(answer.instances),
    direct: people(answer.directInstances),
  }).toEqual(expected)
  expect(answer.isComplete).toBe(true)
})

test("work that is broken off rejects, and the next question is answered all the same", async () => {
  const { classes } = await engine.classify([pets])
  // Its thread has to start first, which gives time enough.
  engine.close()
  const ended = new AbortController()
  const broken = engine.query("x:Cat", { signal: ended.signal })
  // The timer fires only after the query has been handed over, so this breaks off work under way
  // and not a question that never began.
  setTimeout(() => ended.abort(new Error("not needed any more")))
  await expect(broken).rejects.toThrow("not needed any more")
  // The thread is gone by now, so the engine first has to classify the pets again by itself.
  expect((await engine.query("x:Cat")).equivalent).toBe(classes.groupOf("x:Cat"))
})

test("an ontology whose turn was broken off before it began is not taken for the one before it", async () => {
  // Leaves an answer for another ontology in the thread, which the next one must not be given.
  await engine.classify([read("SubClassOf(:Cat :Pet)")])
  const other = read("SubClassOf(:Rose :Plant)")
  await expect(engine.classify([other], { signal: AbortSignal.abort() })).rejects.toThrow()
  // The rejected call had already noted its ontology as the last one. Comparing with that alone
  // would take this for a repetition and bring back Cat and Pet.
  expect(shown((await engine.classify([other])).classes)).toContain("Rose < Plant")
})

test("whoever knows enough ends the search through all cases, and the rest is said to be left out", async () => {
  const choice = read(
    `SubClassOf(:Pet ObjectUnionOf(:Cat :Dog)) SubClassOf(:Cat :Animal) SubClassOf(:Dog :Animal)`,
  )
  // A signal that is aborted from the start leaves no time for the cases, so Pet stays directly
  // below Thing and one axiom is reported as outside.
  const ended = await engine.classify([choice], { withCases: true, enough: AbortSignal.abort() })
  expect([ended.outside.length, shown(ended.classes)]).toEqual([1, expect.arrayContaining(["Pet < Thing"])])
  // Now both cases are tried: a Pet is a Cat or a Dog, each of these is an Animal, so Pet moves
  // below Animal.
  const { outside, classes } = await engine.classify([choice.copy()], { withCases: true })
  expect([outside.length, shown(classes)]).toEqual([0, expect.arrayContaining(["Pet < Animal"])])
})

test("a few statements are decided each by itself", async () => {
  const [pet, cat] = ["Pet", "Cat"].map(name => `x:${name}`)
  const below = (subClass = "", superClass = "") => ({ type: "SubClassOf" as const, subClass, superClass })
  const choice = read("SubClassOf(:Pet ObjectUnionOf(:Cat :Dog)) SubClassOf(:Dog :Cat)")
  // Either case makes a Pet a Cat, the second by way of Dog. Nothing makes a Cat a Pet.
  expect(await engine.decide([choice], [below(pet, cat), below(cat, pet)])).toEqual([true, false])
  const unclear = read(
    'SubClassOf(:Pet DataSomeValuesFrom(:p DatatypeRestriction(xsd:string xsd:pattern "a"^^xsd:string)))',
  )
  // Undefined is not the same as false: the engine could not decide about this ontology.
  expect(await engine.decide([unclear], [below(pet, cat)])).toBeUndefined()
})

test("a contradiction leaves no conclusions", async () => {
  // Rex is a Dog among the pets and a Cat here, and the two are disjoint. Only two groups are
  // left, with a single name at the top.
  const { isConsistent, classes } = await engine.classify([pets, read("ClassAssertion(:Cat :rex)")])
  expect({ isConsistent, size: classes.size, top: classes.members(TOP).length }).toEqual({
    isConsistent: false,
    size: 2,
    top: 1,
  })
})
