import { expect, test } from "vitest"
import { serverWith, testServer } from "../testServer.ts"

const x = (name: string) => `http://x.org/p#${name}`
const pets = `
Prefix(:=<http://x.org/p#>) Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)
Prefix(xsd:=<http://www.w3.org/2001/XMLSchema#>)
Ontology(<http://x.org/p>
Declaration(Class(:Cat)) Declaration(Class(:Dog)) Declaration(ObjectProperty(:eats)) Declaration(DataProperty(:age))
AnnotationAssertion(rdfs:label :Cat "House cat") AnnotationAssertion(rdfs:seeAlso :Dog :Cat)
AnnotationAssertion(rdfs:comment :Dog "http://x.org/p#Cat")
SubClassOf(Annotation(rdfs:comment :Cat) :Dog ObjectAllValuesFrom(:eats ObjectComplementOf(:Cat)))
ObjectPropertyDomain(Annotation(rdfs:comment "all") :eats :Cat)
DatatypeDefinition(:Small xsd:byte)
)`

test("a renamed entity has its new IRI everywhere, but not in texts", async () => {
  const { ask, read } = await serverWith(pets)
  const rename = (oldIri: string, newIri: string) =>
    ask("POST", "/api/ontology/entity/{pid}/rename", { oldIri, newIri })
  expect((await rename(x("Cat"), x("Feline"))).status).toBe(200)
  const dog = await read("/api/ontology/classes/details/{pid}", { classIri: x("Dog") })
  expect(dog.annotations).toEqual({
    "http://www.w3.org/2000/01/rdf-schema#seeAlso": x("Feline"),
    "http://www.w3.org/2000/01/rdf-schema#comment": x("Cat"),
  })
  expect(dog.subClassOfAxioms[0].definition).toBe("eats only (not 'House cat')")
  expect(await read("/api/ontology/classes/details/{pid}", { classIri: x("Cat") })).toMatchObject({
    status: 404,
  })
  expect((await rename(x("Dog"), x("Feline"))).body.error).toBe("An entity with this IRI already exists.")
  expect((await rename(x("Cat"), x("Any"))).status).toBe(404)
  expect((await rename(x("Dog"), "pets:Hound")).body.error).toMatch("is a name with a prefix")
  expect((await rename(x("Dog"), "no iri")).status).toBe(400)
})

test("a relation is replaced in one step and keeps its annotations", async () => {
  const { ask, read, pid } = await serverWith(pets)
  const edit = (oldTargetIri: string, targetIri: string) =>
    ask("PUT", "/api/ontology/{pid}/relation", {
      operation: "edit",
      entityIri: x("eats"),
      relationshipType: "domain",
      oldTargetIri,
      targetIri,
    })
  expect((await edit(x("Cat"), "Dog or 'House cat'")).status).toBe(200)
  const row = {
    entityIri: x("eats"),
    relatedIri: "Dog or 'House cat'",
    sectionName: "Domains (Intersection)",
  }
  expect((await read("/api/ontology/{pid}/axiom-annotations", row)).annotations).toMatchObject([
    { value: "all" },
  ])
  expect((await edit(x("Cat"), x("Dog"))).status).toBe(409)
  expect((await ask("GET", `/api/ontology/${pid}/undo/queue?count=5`)).body.steps).toHaveLength(1)
})

test.each([
  [
    "eats   some ( 'House cat' )",
    { success: true, manchester: "eats some 'House cat'", type: "ObjectSomeValuesFrom", isAnonymous: true },
  ],
  ["house CAT", { success: true, manchester: "'House cat'", type: "Class", isAnonymous: false }],
  ["Thing", { success: true, manchester: "Thing", type: "Class", isAnonymous: false }],
  ["age some integer[>= 0, <= 100]", { success: true, manchester: "age some xsd:integer[>= 0, <= 100]" }],
  ["eats some Bird", { success: false, error: "“Bird” is not the name of a class (line 1, column 11)" }],
  ["eats", { error: "“eats” is an object property, not a class (line 1, column 1)" }],
  ["Dog some Cat", { error: "A property is expected before “some”: “Dog” is a class (line 1, column 1)" }],
  [
    "eats som Cat",
    {
      error:
        "Expected “some”, “only”, “value”, “Self”, “min”, “max” or “exactly” behind “eats” instead of “som” (line 1, column 6)",
    },
  ],
  [
    "eats\u00a0some (‘House\u00a0cat’\u200b or Dog)",
    { success: true, manchester: "eats some ('House cat' or Dog)" },
  ],
  ["age value “1”^^xsd:integer", { success: true, manchester: "age value 1" }],
  ["eat some Cat", { error: "“eat” is not the name of a property (line 1, column 1)" }],
  ["age value abc", { success: false, error: "Expected a value instead of “abc” (line 1, column 11)" }],
  [
    'age value "abc"^^xsd:integer',
    { success: false, error: "“abc” is no xsd:integer: write it like 42 (line 1, column 11)" },
  ],
  [
    "age some integer[>= 1, <= abc]",
    { success: false, error: "“abc” is no xsd:integer: write it like 42 (line 1, column 27)" },
  ],
  ["age some xsd:string[length -5]", { success: false, error: "“-5” is no length (line 1, column 28)" }],
  [
    "age some xsd:string[> b]",
    { success: false, error: "xsd:string cannot be restricted by “>” (line 1, column 21)" },
  ],
  [
    "age some Small[> 1]",
    {
      success: false,
      error: "A datatype with a definition cannot be restricted further (line 1, column 10)",
    },
  ],
  [
    'age value "1"^^Small',
    {
      success: false,
      error: "A value is written in the datatype that this one stands for (line 1, column 16)",
    },
  ],
  [
    "age some rdf:langString[length 1]",
    { success: false, error: "rdf:langString cannot be restricted by “length” (line 1, column 25)" },
  ],
])("the expression %s", async (expression, answer) => {
  const { ask } = await serverWith(pets)
  expect((await ask("POST", "/api/ontology/{pid}/expression/parse", { expression })).body).toMatchObject(
    answer,
  )
})

test("blanks of an input method separate words, and stay in names that have them", async () => {
  const { ask } = await serverWith(`Ontology(<http://x.org/p> Declaration(Class(<http://x.org/p#T>))
    AnnotationAssertion(rdfs:label <http://x.org/p#T> "東京\u3000タワー"))`)
  const expression = "not\u3000東京\u3000タワー\u3000and\u3000Thing"
  expect((await ask("POST", "/api/ontology/{pid}/expression/parse", { expression })).body).toMatchObject({
    manchester: "(not '東京\u3000タワー') and Thing",
  })
})

const dishes = `
Prefix(:=<http://x.org/p#>) Prefix(o:=<http://other.org/>) Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)
Ontology(<http://x.org/p>
Declaration(Class(:B_1)) AnnotationAssertion(rdfs:label :B_1 "Red wine")
Declaration(Class(:B_2)) AnnotationAssertion(rdfs:label :B_2 "Red and green salad")
AnnotationAssertion(rdfs:label :B_1 "Rotwein"@de)
AnnotationAssertion(rdfs:label :B_1 "Gericht"@de) AnnotationAssertion(rdfs:label :B_2 "Gericht"@de)
Declaration(Class(:Sauce)) Declaration(Class(o:Sauce)) Declaration(Class(:红酒)) Declaration(Class(:Red))
Declaration(ObjectProperty(:hasPart)) Declaration(DataProperty(:hasPrice)) Declaration(NamedIndividual(:Mia))
Declaration(ObjectProperty(:SauceOf))
)`

test.each([
  ["hasP", ["hasPart", "hasPrice"]],
  ["hasPart ", ["some", "only", "value", "Self", "min", "max", "exactly"]],
  ["hasPrice s", ["some"]],
  ["hasPart value ", ["Mia"]],
  ["hasPart some r", ["Red", "'Red and green salad'", "'Red wine'", "hasPart", "hasPrice"]],
  ["hasPrice some xsd:int", ["xsd:int", "xsd:integer"]],
  ["hasPrice some xsd:integer[", [">=", ">", "<=", "<"]],
  ["hasPrice some xsd:string[m", ["minLength", "maxLength"]],
  ["Red", ["Red", "'Red and green salad'", "'Red wine'"]],
  ["Red ", ["and", "or", "'Red and green salad'", "'Red wine'"]],
  ["Red a", ["and", "'Red and green salad'"]],
  ["hasPart min 2 'red w", ["'Red wine'"]],
  ["not (sal", ["'Red and green salad'"]],
  ["Red and saUc", ["SauceOf", "o:Sauce", ":Sauce"]],
  ["Red and Sauce", ["o:Sauce", ":Sauce", "SauceOf"]],
  ["hasPart max 0 sau", ["o:Sauce", ":Sauce", "SauceOf"]],
  ["Red or 红", ["红酒"]],
  ["Red or b_1", ["'Red wine'"]],
  ["Red or b:1", ["'Red wine'"]],
  ["Red or rotW", ["'Red wine'"]],
  ["Red or o:s", ["o:Sauce"]],
  ["Red or http://other.org/S", ["o:Sauce"]],
  ["{M", ["Mia"]],
  ["Red Red ", []],
])("“%s” can go on with %s", async (expression, texts) => {
  const { ask } = await serverWith(dishes)
  const { body } = await ask("POST", "/api/ontology/{pid}/expression/complete", { expression })
  expect(body.offers.map((offer: { text: string }) => offer.text)).toEqual(texts)
})

test.each([
  ["Red and 红酒", "ObjectIntersectionOf"],
  ["'Red and 红酒'", "Class"],
  ["Red and green salad", "Class"],
  ["hasPart only Red", "ObjectAllValuesFrom"],
  ["Red or Rotwein", "ObjectUnionOf"],
  ["Red or b:1", "ObjectUnionOf"],
])("%s is read as %s although other names begin like it", async (expression, type) => {
  const { ask } = await serverWith(
    dishes.replace(
      "Declaration(Class(:Red))",
      `Declaration(Class(:Red)) Declaration(Class(:B_3)) AnnotationAssertion(rdfs:label :B_3 "Red and 红酒")
       Declaration(ObjectProperty(:hasPartOnly)) AnnotationAssertion(rdfs:label :hasPartOnly "hasPart only")`,
    ),
  )
  const { body } = await ask("POST", "/api/ontology/{pid}/expression/parse", { expression })
  expect(body).toMatchObject({ success: true, type })
})

test.each([
  ["sau", ["o:Sauce", ":Sauce"], {}],
  ["Sauce", ["o:Sauce", ":Sauce"], { isShared: true }],
  ["red wine", ["'Red wine'"], { iri: x("B_1") }],
  ["rotwein", ["'Red wine'"], { iri: x("B_1") }],
  ["Gericht", ["'Red wine'", "'Red and green salad'"], { isShared: true }],
  ["B 2", [], { iri: x("B_2") }],
  ["B:2", ["'Red and green salad'"], { iri: x("B_2") }],
  ["Mia", [], { otherType: "individual" }],
  ["Nobody", [], {}],
])("a class called “%s”", async (name, texts, expected) => {
  const { ask } = await serverWith(dishes)
  const { body } = await ask("POST", "/api/ontology/{pid}/expression/name", { name, type: "class" })
  const { offers, ...rest } = body
  expect(offers.map((offer: { text: string }) => offer.text)).toEqual(texts)
  expect(rest).toEqual(expected)
})

test("a name that fits two entities is refused, unless it is a prefixed one", async () => {
  const { ask } = await serverWith(pets)
  const parse = async (expression: string) =>
    (await ask("POST", "/api/ontology/{pid}/expression/parse", { expression })).body
  await ask("POST", "/api/ontology/mutations/{pid}", {
    ops: [{ type: "updateClassLabel", iri: x("Dog"), label: "House cat" }],
  })
  expect((await parse("not 'House cat'")).error).toBe("“House cat” names 2 entities. Use the prefixed name.")
  expect((await parse("not :Cat")).manchester).toBe("not :Cat")
})

test("a class goes by its label though a property shares it", async () => {
  const { ask } = await serverWith(pets)
  await ask("POST", "/api/ontology/mutations/{pid}", {
    ops: [
      { type: "createClass", iri: x("Size"), label: "size" },
      { type: "createDataProperty", iri: x("size"), label: "size" },
    ],
  })
  const text = "(not size) and (:size some xsd:integer)"
  const { body } = await ask("POST", "/api/ontology/{pid}/expression/parse", { expression: text })
  expect(body.manchester).toBe(text)
})

test("a label that two classes have in another language is said to name both", async () => {
  const { ask } = await serverWith(dishes)
  const { body } = await ask("POST", "/api/ontology/{pid}/expression/parse", { expression: "not 'Gericht'" })
  expect(body.error).toBe("“Gericht” names 2 entities; use the prefixed name (line 1, column 5)")
})

test("axioms written as expressions, and a class defined by a query", async () => {
  const { ask, read } = await serverWith(pets)
  const write = (path: string, body: object) => ask("POST", `/api/ontology/{pid}/${path}`, body)
  const axiom = { classIri: x("Dog"), axiomType: "EquivalentTo", expression: "eats some Cat" }
  expect((await write("expression/add-class-axiom", axiom)).body).toMatchObject({
    changeSetId: expect.any(String),
  })
  expect((await write("expression/add-class-axiom", { ...axiom, expression: "eats some" })).status).toBe(400)
  const range = {
    propertyIri: x("eats"),
    relationType: "Range",
    expression: "Cat or Dog",
    isDataProperty: false,
  }
  await write("expression/add-property-axiom", range)
  expect((await read("/api/ontology/properties/detail/{pid}", { iri: x("eats") })).ranges).toEqual([
    "'House cat' or Dog",
  ])
  await write("expression/delete-property-axiom", { ...range, expression: "Dog or Cat" })
  expect((await read("/api/ontology/properties/detail/{pid}", { iri: x("eats") })).ranges).toEqual([])
  await write("expression/add-gca", { subClassExpression: "eats some Dog", superClassExpression: "Dog" })
  await write("dl/add", { expression: "eats some Dog", className: "Dog eater" })
  const details = (classIri: string) => read("/api/ontology/classes/details/{pid}", { classIri })
  expect(await details(x("Dog"))).toMatchObject({
    equivalentClassesAxioms: [{ definition: "eats some 'House cat'" }],
    generalClassAxioms: [{ definition: "eats some Dog SubClassOf Dog" }],
  })
  expect(await details(x("Dog_eater"))).toMatchObject({
    label: "Dog eater",
    equivalentClassesAxioms: [{ definition: "eats some Dog" }],
  })
})

test("what is said of properties that only an import declares is the same after a save and a restart", async () => {
  const zoo = `@prefix : <http://x.org/p#> . @prefix owl: <http://www.w3.org/2002/07/owl#> .
    <http://x.org/p> a owl:Ontology ; owl:imports <http://x.org/zoo> . :tom a owl:NamedIndividual .`
  const { ask, close, dataFolder, pid } = await serverWith(zoo, "zoo.ttl")
  const z = (name: string) => `http://x.org/zoo#${name}`
  const ops = [
    { type: "addObjectPropertyAssertion", iri: x("tom"), property: z("livesIn"), target: x("tom") },
    { type: "addDataPropertyAssertion", iri: x("tom"), property: z("age"), value: "7" },
  ]
  expect((await ask("POST", "/api/ontology/mutations/{pid}", { ops })).status).toBe(200)
  await ask("POST", "/api/desktop/save/{pid}")
  await close()
  const restarted = await testServer({ dataFolder })
  const { body } = await restarted.ask(
    "GET",
    `/api/ontology/${pid}/individuals/${encodeURIComponent(x("tom"))}`,
  )
  expect(body.propertyAssertions).toMatchObject([
    { propertyIri: z("livesIn"), targetIri: x("tom") },
    { propertyIri: z("age"), targetLiteral: "7" },
  ])
  expect((await restarted.ask("POST", `/api/ontology/${pid}/undo`)).status).toBe(200)
})

test("an edit that the file's format has no way to write is refused, so that every save works", async () => {
  const empty = `<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"/>`
  const { ask } = await serverWith(empty, "numbers.owl")
  const one = "http://x.org/1"
  const edit = (...ops: object[]) => ask("POST", "/api/ontology/mutations/{pid}", { ops })
  await edit({ type: "createObjectProperty", iri: one }, { type: "createIndividual", iri: x("a") })
  const assertion = { type: "addObjectPropertyAssertion", iri: x("a"), property: one, target: x("a") }
  expect(await edit(assertion)).toMatchObject({ status: 422, body: { error: expect.stringContaining(one) } })
  const note = { type: "addAnnotation", iri: x("a"), property: "http://x.org/2", value: "x" }
  expect((await edit(note)).status).toBe(422)
  expect((await ask("POST", "/api/desktop/save/{pid}")).body).toEqual({ saved: true })
})

test("a large edit whose answer takes too long is sent again, and made once", async () => {
  const { ask, read } = await serverWith("Ontology(<http://x.org/>)")
  const ops = Array.from({ length: 600 }, (_, number) => ({
    type: "createClass",
    iri: `http://x.org/#C${number}`,
  }))
  const send = () => ask("POST", "/api/ontology/mutations/{pid}", { sessionId: "page", ops })
  const answers = await Promise.all([send(), send()])
  expect(answers.map(({ status }) => status)).toEqual([200, 200])
  expect((await read("/api/ontology/{pid}/changes/stats")).statistics.total).toBe(1)
})

// Else they take longer than any test may.
test("long runs of blanks, and lines without an end, keep nobody waiting", async () => {
  const { ask, read } = await serverWith(
    "Ontology(<http://x.org/>\r\nDeclaration(ObjectProperty(<http://x.org/p>))\r\n)",
  )
  const long = `a${" ".repeat(900_000)}b`
  const chain = { type: "addPropertyChain", iri: "http://x.org/p", value: long }
  expect((await ask("POST", "/api/ontology/mutations/{pid}", { ops: [chain] })).status).toBe(400)
  const many = {
    iri: "http://x.org/p",
    type: "addPropertyDomain",
    target: `${"Thing and ".repeat(1e6)}Thing`,
  }
  expect((await ask("POST", "/api/ontology/mutations/{pid}", { ops: [many] })).status).toBe(400)
  const { content } = await read("/api/ontology/{pid}/content", { format: "functional" })
  const typed = { content: `${content.trimEnd()} # ${long}`, format: "functional" }
  expect((await ask("POST", "/api/ontology/{pid}/content", typed)).status).toBe(200)
})
