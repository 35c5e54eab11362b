/*
 * Checks the search through its HTTP address, with each test loading the same small menu into a
 * server of its own. The table covers which classes are found and in what order; the tests after
 * it cover the shape of a hit, the ways down from the root, and expressions that take too long.
 * Many expected values depend on details of the menu, so a change to it can touch several tests.
 */
import { expect, test } from "vitest"
import { serverWith } from "../testServer.ts"

const x = (name: string) => `http://x.org/pizza#${name}`
/**
 * HamPizza has two ways up: straight to Food, or through P2, P1 and Pizza. The label of P2 has two
 * spaces, that of C7 a combining accent and a dotted capital I, and DISH_12 is also the beginning
 * of DISH_123. Forty “a” with a “b” behind them make a nested repetition fail only after a huge
 * number of tries.
 */
const menu = `
Prefix(:=<http://x.org/pizza#>) Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)
Prefix(owl:=<http://www.w3.org/2002/07/owl#>) Prefix(xsd:=<http://www.w3.org/2001/XMLSchema#>)
Ontology(<http://x.org/pizza>
SubClassOf(:Pizza :Food) SubClassOf(:P1 :Pizza) SubClassOf(:P2 :P1) SubClassOf(:HamPizza :P2) SubClassOf(:HamPizza :Food)
AnnotationAssertion(rdfs:label :P1 "Pizza Napoli") AnnotationAssertion(rdfs:label :P2 "Hot  pizza")
AnnotationAssertion(rdfs:label :HamPizza "With ham")
Declaration(Class(:C7)) AnnotationAssertion(rdfs:label :C7 "Cafe\u0301 in İstanbul"@en)
AnnotationAssertion(rdfs:label :C7 "Kaffeehaus"@de) AnnotationAssertion(rdfs:label :C7 "Caffè"@it)
AnnotationAssertion(rdfs:comment :Food "Like stone-baked PIZZA.") AnnotationAssertion(owl:deprecated :P2 "true"^^xsd:boolean)
SubClassOf(:DISH_12 :Pizza) AnnotationAssertion(rdfs:label :DISH_12 "Calzone")
Declaration(Class(:DISH_123)) AnnotationAssertion(rdfs:label :DISH_123 "Bianca")
ClassAssertion(:Pizza :myPizza) Declaration(ObjectProperty(:eats))
AnnotationAssertion(rdfs:comment :eats "${"a".repeat(40)}b")
)`

// A row is a title, the options and the labels in the order expected. For “pizza” the name that
// equals it comes first, then the label that begins with it, then the one that contains it, and
// last “With ham”, which matches by its IRI alone.
test.each([
  ["best matches first", { q: "pizza" }, ["Pizza", "Pizza Napoli", "Hot  pizza", "With ham"]],
  [
    "annotations too",
    { q: "pizza", annotations: "true" },
    ["Pizza", "Pizza Napoli", "Hot  pizza", "With ham", "Food"],
  ],
  ["case", { q: "Pizza", caseSensitive: "true" }, ["Pizza", "Pizza Napoli", "With ham"]],
  ["whole words", { q: "pizz", wholeWords: "true" }, []],
  ["no IRIs", { q: "pizza", searchIris: "false" }, ["Pizza", "Pizza Napoli", "Hot  pizza"]],
  ["white space", { q: "hotpizza", ignoreWhitespace: "true" }, ["Hot  pizza"]],
  ["nothing deprecated", { q: "hot", hideDeprecated: "true" }, []],
  ["a full IRI", { q: x("P2") }, ["Hot  pizza"]],
  ["an id as people write it, ahead of those that begin like it", { q: "DISH:12" }, ["Calzone", "Bianca"]],
  ["the beginning of an id", { q: "dish:1", limit: "9" }, ["Bianca", "Calzone"]],
  ["an id as a whole word", { q: "DISH:12", wholeWords: "true" }, ["Calzone"]],
  ["a prefixed name", { q: ":C7" }, ["Cafe\u0301 in İstanbul"]],
  [
    "names that another annotation gives, as good as labels",
    { q: "stone-baked", nameProperty: "http://www.w3.org/2000/01/rdf-schema#comment" },
    ["Food"],
  ],
  ["one by its IRI", { q: x("P"), limit: "1" }, ["Hot  pizza"]],
  ["signs are no expression", { q: "p.zza" }, []],
  ["a hyphen", { q: "stone-baked", annotations: "true" }, ["Food"]],
  ["an accent as a sign of its own", { q: "CAFÉ" }, ["Cafe\u0301 in İstanbul"]],
  ["a letter with and without a dot", { q: "istanbul", wholeWords: "true" }, ["Cafe\u0301 in İstanbul"]],
  ["a label in another language", { q: "kaffee" }, ["Cafe\u0301 in İstanbul"]],
  ["an expression", { q: "^p.z+a$", regex: "true" }, ["Pizza"]],
])("search: %s", async (_, options, labels) => {
  const { read } = await serverWith(menu)
  // `types` keeps out the individual :myPizza, which matches “pizza” as well.
  const { groups } = await read("/api/ontology/search/{pid}", { types: "CLASS", ...options })
  expect(groups.CLASS.map((hit: { label: string }) => hit.label)).toEqual(labels)
})

test("a hit says what matched and where, and which classes lead to it", async () => {
  const { read } = await serverWith(menu)
  const result = await read("/api/ontology/search/{pid}", { q: "ham", annotations: "true" })
  // A range is a start and an end that is not included: “ham” in “With ham” is [5, 8], and in the
  // IRI [19, 22], behind the namespace. No types were named, so groups without a hit are there as
  // empty lists.
  expect(result).toEqual({
    success: true,
    warming: false,
    truncated: false,
    groups: {
      CLASS: [
        {
          id: x("HamPizza"),
          label: "With ham",
          matches: [
            { kind: "label", value: "With ham", ranges: [[5, 8]] },
            { kind: "iri", value: x("HamPizza"), ranges: [[19, 22]] },
          ],
        },
      ],
      OBJECT_PROPERTY: [],
      DATA_PROPERTY: [],
      ANNOTATION_PROPERTY: [],
      DATATYPE: [],
      INDIVIDUAL: [],
    },
    // The shortest way down counts.
    classAncestors: [
      { id: x("Food"), depth: 1 },
      { id: x("Pizza"), depth: 2 },
      { id: x("P1"), depth: 3 },
      { id: x("P2"), depth: 4 },
    ],
  })
  // The limit holds for each group by itself: one class and one individual come back.
  const few = await read("/api/ontology/search/{pid}", { q: "pizza", types: "CLASS,INDIVIDUAL", limit: "1" })
  expect(few).toMatchObject({
    truncated: true,
    groups: { CLASS: [{ label: "Pizza" }], INDIVIDUAL: [{ label: "myPizza" }] },
  })
})

test("the ways from the root come along: all parents of a hit, the shortest way above them", async () => {
  const { read } = await serverWith(menu)
  const { classWays } = await read("/api/ontology/search/{pid}", { q: "ham", types: "CLASS", ways: "true" })
  const places = classWays.map(({ id, parents }: { id: string; parents: string[] }) => [id, parents])
  // Only the hit has both of its parents. Food names owl:Thing as its parent, but owl:Thing gets
  // no entry of its own.
  expect(Object.fromEntries(places)).toEqual({
    [x("HamPizza")]: [x("P2"), x("Food")],
    [x("P2")]: [x("P1")],
    [x("P1")]: [x("Pizza")],
    [x("Pizza")]: [x("Food")],
    [x("Food")]: ["http://www.w3.org/2002/07/owl#Thing"],
  })
  expect(classWays[0]).toMatchObject({ label: "With ham", hasChildren: false })
})

test("a hit that leads to others comes with all its subclasses", async () => {
  const { read } = await serverWith(menu)
  const { classWays } = await read("/api/ontology/search/{pid}", { q: "pizza", types: "CLASS", ways: "true" })
  const wayOf = (name: string) => classWays.find(({ id }: { id: string }) => id === x(name))
  // Calzone does not match “pizza”; it comes along as a subclass of the hit Pizza. Food is merely
  // on the way to the hits and is therefore not whole.
  expect(wayOf("DISH_12")).toMatchObject({ label: "Calzone", parents: [x("Pizza")], isWhole: false })
  expect(wayOf("Pizza")).toMatchObject({ isWhole: true })
  expect(wayOf("Food")).toMatchObject({ isWhole: false })
})

test("an expression that never ends is stopped, and others are served meanwhile", async () => {
  const { read } = await serverWith(menu)
  // Not awaited here, so that the plain search below runs while this one is still busy. It needs
  // `annotations`, since the long row of “a” stands in a comment.
  const endless = read("/api/ontology/search/{pid}", { q: "(a+)+$", regex: "true", annotations: "true" })
  expect((await read("/api/ontology/search/{pid}", { q: "pizza" })).success).toBe(true)
  expect(await endless).toMatchObject({ status: 400, error: "This expression takes too long." })
  expect(await read("/api/ontology/search/{pid}", { q: "(", regex: "true" })).toMatchObject({ status: 400 })
})
