/*
 * Asks the class routes over a test server and compares their answers with small ontologies
 * written in functional syntax. Most tests load the same menu, so an axiom added there can change
 * counts, orders and rows expected in several of them. Each test starts a server of its own, which
 * keeps the edits of the last one from reaching the others.
 */
import { expect, test } from "vitest"
import { serverWith } from "../testServer.ts"

const x = (name: string) => `http://x.org/p#${name}`
const thing = "http://www.w3.org/2002/07/owl#Thing"

/**
 * Several classes, such as Food, Topping and Egg, are used without a declaration, and still have
 * to appear in the tree. Chicken and Egg are each below the other, Cheap gets its place below Food
 * by its definition alone, and one individual has no name.
 */
const menu = `
Prefix(:=<http://x.org/p#>) Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)
Ontology(<http://x.org/p>
Declaration(Class(:Pizza)) Declaration(Class(:Margherita)) Declaration(Class(:Alone))
AnnotationAssertion(rdfs:label :Margherita "Margherita")
AnnotationAssertion(rdfs:label :Margherita "Margarita"@pt)
AnnotationAssertion(rdfs:seeAlso :Margherita :Pizza)
AnnotationAssertion(rdfs:label :has "has topping")
SubClassOf(:Pizza :Food) SubClassOf(:Pizza ObjectSomeValuesFrom(:has :Topping))
SubClassOf(:Margherita :Pizza) SubClassOf(:Margherita :Cheap)
SubClassOf(:Margherita ObjectSomeValuesFrom(:has :Tomato))
SubClassOf(:Margherita ObjectMaxCardinality(2 :has))
SubClassOf(:Margherita ObjectAllValuesFrom(:has ObjectUnionOf(:Tomato :Cheese)))
EquivalentClasses(:Cheap ObjectIntersectionOf(:Food DataSomeValuesFrom(:price :Low)))
DisjointClasses(:Margherita :Cheese :Tomato)
SubClassOf(:Chicken :Egg) SubClassOf(:Egg :Chicken) SubClassOf(:Omelette :Egg)
SubClassOf(ObjectSomeValuesFrom(:has :Margherita) :Menu)
ClassAssertion(:Margherita :mine) ClassAssertion(:Pizza :yours) ClassAssertion(:Pizza _:unnamed) Declaration(NamedIndividual(:nobody))
)`

test("the tree hides no class, and a class stands below all its parents, stated or named by its definition", async () => {
  const { read } = await serverWith(menu)
  const top = await read("/api/ontology/classes/top-level/{pid}")
  // Pizza, Cheap, Margherita and Omelette are missing because they have a parent. Chicken and Egg
  // have only each other above them, so both are shown at the top; otherwise no path would lead to
  // them or to Omelette.
  expect(top.classes.map((node: { label: string }) => node.label)).toEqual([
    "Alone",
    "Cheese",
    "Chicken",
    "Egg",
    "Food",
    "Menu",
    "Tomato",
    "Topping",
  ])
  // The 8 classes at the top and the 4 below them make up the 12 that are counted.
  expect(top).toMatchObject({ topLevelTotal: 8, truncated: false, hierarchyReady: true, classCount: 12 })
  // Offset 2 skips Alone and Cheese, and limit 2 ends after Egg. As 2 + 2 is less than 8, the
  // answer is truncated.
  expect(await read("/api/ontology/classes/top-level/{pid}", { limit: "2", offset: "2" })).toMatchObject({
    classes: [{ label: "Chicken", hasChildren: true }, { label: "Egg" }],
    truncated: true,
  })
  const margherita = { id: x("Margherita"), label: "Margherita", hasChildren: false }
  // Margherita has two stated parents and must be found under both, with the same node.
  expect(await read("/api/ontology/classes/children/{pid}", { parentIri: x("Pizza") })).toEqual([margherita])
  expect(await read("/api/ontology/classes/children/{pid}", { parentIri: x("Cheap") })).toEqual([margherita])
  // Asking for the children of owl:Thing is another way to get the top level, including classes
  // with no stated parent.
  expect(await read("/api/ontology/classes/children/{pid}", { parentIri: thing })).toEqual(top.classes)
  expect(await read("/api/ontology/classes/children/{pid}", { parentIri: x("Food") })).toMatchObject([
    { label: "Cheap", isDefined: true },
    { label: "Pizza" },
  ])
  // Whoever deletes Food with all that is part of it means no class that only its definition puts there.
  const below = async (withDefined: string) =>
    (await read("/api/ontology/classes/descendants/{pid}", { parentIri: x("Food"), withDefined })).iris
  // Cheap is left out here as only its definition puts it below Food. Margherita stays, because it
  // is also reached through Pizza.
  expect(await below("false")).toEqual([x("Pizza"), x("Margherita")])
  expect(await below("true")).toEqual([x("Cheap"), x("Pizza"), x("Margherita")])
})

test("a long circle of classes is opened as quickly as any other ontology", async () => {
  const size = 10_000
  // Each class is below the next one and the last is below C0, so the modulo closes the circle.
  const links = Array.from({ length: size }, (_, at) => `SubClassOf(:C${at} :C${(at + 1) % size})`)
  const { read } = await serverWith(`Prefix(:=<http://x.org/p#>) Ontology(${links.join("\n")})`)
  const top = await read("/api/ontology/classes/top-level/{pid}", { limit: "1" })
  // No class has a parent outside the circle, so all 10,000 count as top level although the limit
  // lets one through. Nothing here measures time: a walk that is too slow shows by the test
  // running out of its time limit.
  expect(top).toMatchObject({ topLevelTotal: size, classes: [{ label: "C0", hasChildren: true }] })
})

test("details of a class say what is stated, what it inherits and where", async () => {
  const { read } = await serverWith(menu)
  const details = await read("/api/ontology/classes/details/{pid}", { classIri: x("Margherita") })
  // Parents with a name are identified by their IRI, nameless expressions by a generated id of 16
  // hexadecimal digits. A cardinality without a filler reports owl:Thing as its filler, and the
  // one disjointness axiom of three classes gives a row for each of the two others.
  expect(details).toMatchObject({
    id: x("Margherita"),
    label: "Margherita",
    annotations: { "http://www.w3.org/2000/01/rdf-schema#label": ["Margherita", "Margarita"] },
    subClassOfAxioms: [
      { id: x("Pizza"), type: "SubClassOf", definition: "Pizza" },
      { id: x("Cheap") },
      {
        id: expect.stringMatching(/^_:ax-[0-9a-f]{16}$/),
        definition: "'has topping' some Tomato",
        isRestriction: true,
        propertyIri: x("has"),
        restrictionType: "some",
        fillerIri: x("Tomato"),
      },
      { restrictionType: "max", cardinality: 2, fillerIri: thing },
      {
        isComplex: true,
        expressionType: "ObjectAllValuesFrom",
        propertyIri: x("has"),
        definition: "'has topping' only (Tomato or Cheese)",
        names: {
          "'has topping'": { iri: x("has"), type: "objectProperty" },
          Tomato: { iri: x("Tomato"), type: "class" },
          Cheese: { iri: x("Cheese"), type: "class" },
        },
      },
    ],
    disjointClassesAxioms: [{ id: x("Cheese"), isAllDisjointClasses: true }, { id: x("Tomato") }],
    equivalentClassesAxioms: [],
    generalClassAxioms: [{ definition: "'has topping' some Margherita SubClassOf Menu" }],
    isUnsatisfiable: false,
  })
  // The plain annotation values above carry no language; it is found in the literals, which stand
  // in the same order.
  expect(details.annotationLiterals[1]).toMatchObject({ value: "Margarita", language: "pt" })
  // The class's own conditions come first, then those of its ancestors. Food is listed for Cheap
  // although it has a name, because it is a part of the definition, which the last column tells.
  expect(
    details.anonymousAncestorAxioms.map((row: Record<string, unknown>) => [
      row.ancestorIri,
      row.definition,
      row.fromDefinition,
    ]),
  ).toEqual([
    [x("Margherita"), "'has topping' some Tomato", false],
    [x("Margherita"), "'has topping' max 2", false],
    [x("Margherita"), "'has topping' only (Tomato or Cheese)", false],
    [x("Pizza"), "'has topping' some Topping", false],
    [x("Cheap"), "Food", true],
    [x("Cheap"), "price some Low", true],
  ])
  // The menu never mentions owl:Thing, yet it has details, while an unknown IRI in the ontology's
  // own namespace is missing.
  expect(await read("/api/ontology/classes/details/{pid}", { classIri: thing })).toMatchObject({
    label: "Thing",
  })
  expect(await read("/api/ontology/classes/details/{pid}", { classIri: x("Nothing") })).toMatchObject({
    status: 404,
  })
})

test("individuals count for their class, and for those above it", async () => {
  const { read } = await serverWith(menu)
  const instances = async (classIri: string) =>
    (await read("/api/ontology/classes/instances/{pid}", { classIri })).map(
      (row: { label: string; isInferred: boolean }) => `${row.label}${row.isInferred ? " (inferred)" : ""}`,
    )
  // Margherita is below Pizza, so its individual `mine` is inferred for Pizza. The individual
  // without a name is not listed.
  expect(await instances(x("Pizza"))).toEqual(["mine (inferred)", "yours"])
  // An individual without any stated class belongs directly to owl:Thing, so `nobody` is not
  // marked as inferred.
  expect(await instances(thing)).toEqual(["mine (inferred)", "nobody", "yours (inferred)"])
  const counts = await read("/api/ontology/classes/instance-counts/{pid}")
  expect(counts[x("Pizza")]).toEqual({ direct: 1, inferred: 1, total: 2 })
  // A class without individuals has no entry at all, rather than one with zeros.
  expect(counts[x("Alone")]).toBeUndefined()
})

test("usages of a class name who uses it and how", async () => {
  const { read } = await serverWith(menu)
  const usages = async (classIri: string) =>
    (await read("/api/ontology/classes/usage/{pid}", { classIri })).map(
      (use: { type: string; subjectLabel: string }) => `${use.type} ${use.subjectLabel}`,
    )
  // Tomato is used twice by Margherita's conditions: once as the filler of `some`, once inside the
  // union. The disjointness is reported for each of the other two classes. Sorting keeps the order
  // of the answer out of the test.
  expect((await usages(x("Tomato"))).toSorted()).toEqual([
    "disjoint Cheese",
    "disjoint Margherita",
    "restriction Margherita",
    "union Margherita",
  ])
  // Unlike the list of instances, usages do include the individual without a name. Pizza's own
  // restriction counts as a usage of itself, and the annotation comes from `rdfs:seeAlso`.
  expect((await usages(x("Pizza"))).toSorted()).toEqual([
    "annotation Margherita",
    "instance _:unnamed",
    "instance yours",
    "restriction Pizza",
    "subclass Margherita",
    "superclass Food",
  ])
})

test("conditions are inherited along the named parts of definitions too", async () => {
  const { read } = await serverWith(`Prefix(:=<http://x.org/p#>) Ontology(<http://x.org/p>
    EquivalentClasses(:Lunch ObjectIntersectionOf(:Snack ObjectSomeValuesFrom(:at :Noon)))
    EquivalentClasses(:Snack :Bite) SubClassOf(:Bite ObjectSomeValuesFrom(:has :Taste)))`)
  const { anonymousAncestorAxioms } = await read("/api/ontology/classes/details/{pid}", {
    classIri: x("Lunch"),
  })
  const rows: { ancestorIri: string; definition: string }[] = anonymousAncestorAxioms
  // Lunch leads to Snack by its definition, and Snack to Bite by an equivalence with a plain name.
  // Snack has no row of its own, but the walk must go through it to find the condition of Bite.
  expect(rows.map(({ ancestorIri, definition }) => [ancestorIri, definition])).toEqual([
    [x("Lunch"), "Snack"],
    [x("Lunch"), "at some Noon"],
    [x("Bite"), "has some Taste"],
  ])
})

test("every read follows an edit at once", async () => {
  const { ask, read } = await serverWith(menu)
  const labels = async (parentIri: string) =>
    (await read("/api/ontology/classes/children/{pid}", { parentIri })).map(
      (node: { label: string }) => node.label,
    )
  // All operations of one call travel in one request, so that a single undo takes them back
  // together.
  const edit = (...ops: object[]) => ask("POST", "/api/ontology/mutations/{pid}?draft=true", { ops })
  await edit(
    { type: "createClass", iri: "Calzone", label: "Calzone", parent: x("Pizza") },
    { type: "addSubClassOf", iri: x("Egg"), target: x("Food") },
    { type: "updateClassLabel", iri: x("Alone"), label: "Zebra" },
  )
  expect(await labels(x("Pizza"))).toEqual(["Calzone", "Margherita"])
  // The circle of chicken and egg now has a class above it.
  expect(await labels(thing)).toEqual(["Cheese", "Food", "Menu", "Tomato", "Topping", "Zebra"])
  // The search has to know the new label too, not just the tree.
  expect((await read("/api/ontology/search/{pid}", { q: "zeb" })).groups.CLASS).toMatchObject([
    { label: "Zebra" },
  ])
  await ask("POST", "/api/ontology/{pid}/undo", {})
  // One undo has reverted all three operations: Calzone is gone, Egg has lost its parent and the
  // label Zebra is no longer found.
  expect(await labels(x("Pizza"))).toEqual(["Margherita"])
  expect(await labels(thing)).toContain("Chicken")
  expect((await read("/api/ontology/search/{pid}", { q: "zeb" })).groups.CLASS).toEqual([])
  await edit({ type: "updateClassLabel", iri: x("Alone"), label: "Zebra" })
  // Deleting right after renaming shows that the new label does not linger in the tree once its
  // class is gone.
  await edit({ type: "deleteClass", iri: x("Alone") })
  expect(await labels(thing)).not.toContain("Zebra")
})
