/*
 * Tests the routes that list and describe entities, find their usages, define datatypes and
 * annotate axioms, by sending requests to a test server. Most tests load the small ontology in
 * people, and others bring their own text where labels, older vocabularies or imports matter. A
 * test usually reads, edits through the mutation or rename routes, and reads again to see what has
 * changed. Since steps within a test build on the state left by earlier ones, their order matters.
 * Expected lists often fix the sort order too.
 */
import { expect, test } from "vitest"
import { serverWith, testServer } from "../testServer.ts"

/**
 * With an empty name this gives the bare namespace, which later tests put into their Prefix lines.
 */
const x = (name: string) => `http://x.org/p#${name}`
const xsd = (name: string) => `http://www.w3.org/2001/XMLSchema#${name}`

/**
 * Several entities here are used without being declared, such as :loves, :hates, :Person and :Age,
 * and the tests expect them to be found all the same. Adding an axiom changes the exact lists and
 * usages expected below.
 */
const people = `
Prefix(:=<http://x.org/p#>) Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)
Prefix(xsd:=<http://www.w3.org/2001/XMLSchema#>)
Ontology(<http://x.org/p>
Declaration(ObjectProperty(:knows)) Declaration(DataProperty(:age)) Declaration(AnnotationProperty(:note))
SubAnnotationPropertyOf(:note rdfs:comment)
SubObjectPropertyOf(:loves :knows) SubObjectPropertyOf(:knows ObjectInverseOf(:loves))
SubObjectPropertyOf(ObjectPropertyChain(:knows :loves) :knows)
SymmetricObjectProperty(:knows) IrreflexiveObjectProperty(:knows)
InverseObjectProperties(:loves :lovedBy) DisjointObjectProperties(:loves :hates)
ObjectPropertyDomain(:knows ObjectUnionOf(:Person :Dog)) ObjectPropertyRange(:knows :Person)
DataPropertyRange(:age :Age) FunctionalDataProperty(Annotation(:note "as of today") :age)
DatatypeDefinition(:Age DatatypeRestriction(xsd:integer xsd:minInclusive "0"^^xsd:integer))
ClassAssertion(:Person :ann) ClassAssertion(ObjectSomeValuesFrom(:knows :Dog) :ann) ClassAssertion(:Person :bob)
AnnotationAssertion(rdfs:label :ann "Ann")
ObjectPropertyAssertion(:knows :ann :bob) NegativeObjectPropertyAssertion(:loves :ann :bob)
DataPropertyAssertion(:age :ann "41"^^xsd:integer)
DifferentIndividuals(:ann :bob) SameIndividual(:bob :robert)
)`

test("properties tell their axioms, whatever their kind", async () => {
  const { read } = await serverWith(people)
  const properties = await read("/api/ontology/properties/{pid}")
  // Object properties come first by label, then the data property, which is why “age” is last. The
  // next check relies on this order to find “knows” at index 1.
  expect(properties.map((item: { label: string }) => item.label)).toEqual([
    "hates",
    "knows",
    "lovedBy",
    "loves",
    "age",
  ])
  // A named class or property is given as its IRI, while a compound class is written out with
  // names. The inverse and the chain are the mixed case: words of syntax around full IRIs.
  expect(properties[1]).toMatchObject({
    id: x("knows"),
    type: "ObjectProperty",
    characteristics: ["Symmetric", "Irreflexive"],
    domains: ["Person or Dog"],
    ranges: [x("Person")],
    superProperties: [`inverse(${x("loves")})`],
    propertyChains: [`${x("knows")} o ${x("loves")}`],
    equivalentProperties: [],
  })
  expect(await read("/api/ontology/properties/detail/{pid}", { iri: x("loves") })).toMatchObject({
    inverseProperties: [x("lovedBy")],
    disjointProperties: [x("hates")],
  })
  expect(await read(`/api/ontology/{pid}/data-properties/${encodeURIComponent(x("age"))}`)).toMatchObject({
    type: "DatatypeProperty",
    characteristics: ["Functional"],
    ranges: [x("Age")],
  })
  // Matching an array also fixes its length, so exactly these three are listed. The two rdfs
  // properties are not declared in people; they occur only as the parent of :note and on the label
  // of :ann.
  expect(await read("/api/ontology/annotation-properties/{pid}")).toMatchObject([
    { id: "http://www.w3.org/2000/01/rdf-schema#comment" },
    { id: "http://www.w3.org/2000/01/rdf-schema#label" },
    { id: x("note"), superProperties: ["http://www.w3.org/2000/01/rdf-schema#comment"] },
  ])
  // The IRI exists, but as a class, so the property route must not describe it.
  expect(await read("/api/ontology/properties/detail/{pid}", { iri: x("Person") })).toMatchObject({
    status: 404,
  })
})

// The title property does not occur in people, yet its details can be read and an annotation put
// on it without declaring it first.
test("a property that every ontology offers can be described before anything uses it", async () => {
  const { read, ask } = await serverWith(people)
  const iri = "http://purl.org/dc/elements/1.1/title"
  const details = () => read("/api/ontology/properties/detail/{pid}", { iri })
  expect(await details()).toMatchObject({ type: "AnnotationProperty", annotations: {} })
  const op = { type: "addAnnotation", iri, property: x("note"), value: "For books" }
  expect(await ask("POST", "/api/ontology/mutations/{pid}", { ops: [op] })).toMatchObject({ status: 200 })
  expect((await details()).annotations).toEqual({ [x("note")]: "For books" })
})

// The Turtle uses rdfs:Class and rdf:Property, which don't say what kind of property is meant.
test("terms of older vocabularies are listed as what they are, and keep their types", async () => {
  const { ask, read } = await serverWith(
    `@prefix : <http://x.org/p#> . @prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
    @prefix rdf: <http://www.w3.org/1999/02/22-rdf-syntax-ns#> .
    :Person a rdfs:Class . :note a rdf:Property .
    :knows a rdf:Property ; rdfs:range :Person . :age a rdf:Property ; rdfs:range rdfs:Literal .`,
    "people.ttl",
  )
  // Reduces each list to local names in one string: everything up to the last # is cut off, so
  // x("knows") becomes “knows”.
  const lists = async () => {
    const kinds = ["classes/all", "object-properties", "data-properties", "annotation-properties"]
    const found = await Promise.all(kinds.map(kind => read(`/api/ontology/${kind}/{pid}`)))
    return found.map(list => list.map(({ id }: { id: string }) => id.replace(/.*#/, "")).join(" "))
  }
  // The range decides the kind: a class makes :knows an object property, rdfs:Literal makes :age a
  // data property, and :note, with no range, is taken as an annotation property.
  expect(await lists()).toEqual(["Person", "knows", "age", "note"])
  // The first edit removes the very range that marked :knows as an object property. The list read
  // afterwards must still show it as one.
  const ops = [
    { type: "deletePropertyRange", iri: x("knows"), target: x("Person") },
    { type: "createClass", iri: x("Child"), parent: x("Person") },
  ]
  await ask("POST", "/api/ontology/mutations/{pid}", { ops })
  expect(await lists()).toEqual(["Child Person", "knows", "age", "note"])
  const { content } = await read("/api/ontology/{pid}/content", { format: "turtle" })
  // Saving must not turn the older types into OWL ones, even after an edit in the same ontology.
  expect(content).toContain(":Person a rdfs:Class .")
  expect(content).toContain(":note a rdf:Property .")
})

test("individuals tell their types and what is asserted of them", async () => {
  const { read } = await serverWith(people)
  // Only :ann and :bob are asserted to be a Person. The list has exactly two rows, so :robert does
  // not appear merely for being the same individual as :bob.
  expect(await read("/api/ontology/individuals/{pid}", { classIri: x("Person") })).toMatchObject([
    { label: "Ann", types: [x("Person"), "knows some Dog"] },
    { label: "bob" },
  ])
  const ann = await read("/api/ontology/individual-details/{pid}", { individualIri: x("ann") })
  // Negative assertions stand in the same list and are told apart by isNegative alone. A literal
  // is split into its text and its datatype, so "41"^^xsd:integer gives “41” and the IRI of
  // xsd:integer.
  expect(ann.propertyAssertions).toMatchObject([
    {
      propertyIri: x("knows"),
      isObjectProperty: true,
      targetIri: x("bob"),
      targetLabel: "bob",
      isNegative: false,
    },
    { propertyIri: x("loves"), isNegative: true },
    { propertyIri: x("age"), isObjectProperty: false, targetLiteral: "41", datatype: xsd("integer") },
  ])
  expect(ann).toMatchObject({
    differentIndividualFrom: [x("bob")],
    sameIndividualAs: [],
    fuzzyMemberships: [],
  })
  // The same route takes an iri in place of classIri and then answers with that one individual.
  expect(await read("/api/ontology/individuals/{pid}", { iri: x("bob") })).toMatchObject({
    sameIndividualAs: [x("robert")],
  })
})

// Two classes share the label “neuron”, so each must be written by its prefixed name, while “cell”
// is unique and can be used as it is.
test("every row says which entities it names, and two of one name are told apart", async () => {
  const { read, ask } = await serverWith(`
    Prefix(:=<http://x.org/p#>) Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)
    Prefix(xsd:=<http://www.w3.org/2001/XMLSchema#>)
    Ontology(<http://x.org/p>
    AnnotationAssertion(rdfs:label :X_1 "cell") AnnotationAssertion(rdfs:label :X_2 "neuron")
    AnnotationAssertion(rdfs:label :X_3 "neuron") AnnotationAssertion(rdfs:label :has "has part")
    ObjectPropertyDomain(:has :X_1) ObjectPropertyRange(:has ObjectUnionOf(:X_1 :X_2))
    SubObjectPropertyOf(:has ObjectInverseOf(:partOf))
    DataPropertyRange(:age DatatypeRestriction(xsd:integer xsd:minInclusive "0"^^xsd:integer))
    DataPropertyRange(:age DataOneOf("cell"))
    SubClassOf(:X_1 ObjectSomeValuesFrom(:has :X_2)) SubClassOf(:X_2 :X_1)
    ClassAssertion(:X_3 :x) DifferentIndividuals(:x :y))`)
  const cell = { iri: x("X_1"), type: "class", label: "cell" }
  const partOf = { iri: x("partOf"), type: "objectProperty", label: "partOf" }
  const detail = (iri: string) => read("/api/ontology/properties/detail/{pid}", { iri })
  // Keys are the texts as they occur in the row. The domain is a bare IRI, so :X_1 is keyed by it;
  // the range reads “cell or :X_2”, so the same class is keyed by its label as well. The exact
  // match also means that the property itself is not among the names.
  expect((await detail(x("has"))).names).toEqual({
    [x("X_1")]: cell,
    cell,
    ":X_2": { iri: x("X_2"), type: "class", label: ":X_2" },
    [x("partOf")]: partOf,
  })
  const integer = { iri: xsd("integer"), type: "datatype", label: "xsd:integer" }
  expect(await detail(x("age"))).toMatchObject({
    ranges: ["xsd:integer[>= 0]", '{"cell"}'],
    names: { "xsd:integer": integer },
  })
  const individual = await read("/api/ontology/individual-details/{pid}", { individualIri: x("x") })
  expect(individual.names).toEqual({
    [x("X_3")]: { iri: x("X_3"), type: "class", label: ":X_3" },
    [x("y")]: { iri: x("y"), type: "individual", label: "y" },
  })
  // :X_2 has no anonymous superclass of its own. It inherits the one stated on its parent :X_1,
  // and the row names that ancestor.
  const { anonymousAncestorAxioms } = await read("/api/ontology/classes/details/{pid}", {
    classIri: x("X_2"),
  })
  expect(anonymousAncestorAxioms).toMatchObject([{ ancestorIri: x("X_1"), ancestorLabel: "cell" }])

  const rename = { oldIri: x("X_1"), newIri: x("Cell") }
  await ask("POST", "/api/ontology/entity/{pid}/rename", rename)
  const readClass = (classIri: string) => read("/api/ontology/classes/details/{pid}", { classIri })
  // A former IRI still answers 404, but says where the entity went.
  expect(await readClass(x("X_1"))).toMatchObject({ status: 404, renamedTo: x("Cell") })
  await ask("POST", "/api/ontology/{pid}/undo")
  // Undoing the rename turns the hint round: now the new IRI is the one that is gone and points
  // back to the old one.
  expect(await readClass(x("Cell"))).toMatchObject({ status: 404, renamedTo: x("X_1") })
  // An IRI that was never in use gets no hint.
  expect(await readClass(x("nothing"))).not.toHaveProperty("renamedTo")
})

// Usages write a chain with names, unlike the property details above, which give it with full
// IRIs.
test("a chain among the usages has names", async () => {
  const { read } = await serverWith(people)
  const usages = await read("/api/ontology/properties/usage/{pid}", { propertyIri: x("loves") })
  expect(JSON.stringify(usages)).toContain('"value":"knows o loves"')
})

// Each row holds a path, its query and the expected uses as “type subject”, in sorted order. :bob
// has “assertion Ann” twice, once for :knows and once for the negative :loves. For xsd:integer
// only the definition of :Age counts, not the literal "41" on :ann. An annotation on an axiom
// counts as well: :note is used on the axiom that makes :age functional.
test.each([
  [
    "properties/usage/{pid}",
    { propertyIri: x("loves") },
    [
      "disjoint loves",
      "inverse loves",
      "negative_object Ann",
      "propertyChain knows",
      "subProperty knows",
      "superProperty loves",
    ],
  ],
  [
    "properties/usage/{pid}",
    { propertyIri: x("age") },
    ["assertion_data Ann", "characteristic age", "range age"],
  ],
  [
    "individuals/usage/{pid}",
    { individualIri: x("bob") },
    ["assertion Ann", "assertion Ann", "assertion Person", "different Ann", "same robert"],
  ],
  ["datatypes/usage/{pid}", { datatypeIri: x("Age") }, ["range age", "restriction Age"]],
  ["datatypes/usage/{pid}", { datatypeIri: xsd("integer") }, ["restriction Age"]],
  [
    "annotation-properties/{pid}/usage",
    { propertyIri: "http://www.w3.org/2000/01/rdf-schema#label" },
    ["annotation Ann"],
  ],
  ["annotation-properties/{pid}/usage", { propertyIri: x("note") }, ["annotation age", "superProperty note"]],
])("%s", async (path, query, expected) => {
  const { read } = await serverWith(people)
  const uses = await read(`/api/ontology/${path}`, query)
  const lines = uses.map((use: { type: string; subjectLabel: string }) => `${use.type} ${use.subjectLabel}`)
  // Sorting makes the order of the answer irrelevant but keeps duplicates, so a use that is
  // missing or reported twice still fails.
  expect(lines.toSorted()).toEqual(expected)
})

test("a datatype is defined by an expression, and its definition deleted by its id", async () => {
  const { ask, read } = await serverWith(people)
  const path = "/api/ontology/datatypes/definitions/{pid}"
  expect(await read(path, { datatypeIri: x("Age") })).toMatchObject([
    { datatypeIri: x("Age"), expression: "xsd:integer[>= 0]", definitionType: "restriction" },
  ])
  // A bare name is enough to create a datatype; the next request finds it under the ontology's
  // namespace as x("Grade").
  await ask("POST", "/api/ontology/mutations/{pid}", { ops: [{ type: "createDatatype", iri: "Grade" }] })
  const added = await ask("POST", path, { datatypeIri: x("Grade"), expression: '{"low", "high"}' })
  expect(added.body.data).toMatchObject({
    definitionType: "enumeration",
    id: expect.stringMatching(/^[\w-]+$/),
  })
  // An expression that breaks off is refused with 400, and the empty list near the end shows that
  // nothing was left behind.
  expect((await ask("POST", path, { datatypeIri: x("Grade"), expression: "{" })).status).toBe(400)
  // A dialog that was open meanwhile knows it by its former IRI.
  const rename = (oldIri: string, newIri: string) =>
    ask("POST", "/api/ontology/entity/{pid}/rename", { oldIri, newIri })
  await rename(x("Grade"), x("Level"))
  // The request still says :Grade, yet the definition must land on :Level, and the answer tells
  // the caller the current IRI.
  const late = await ask("POST", path, { datatypeIri: x("Grade"), expression: "xsd:byte" })
  expect(late.body.data).toMatchObject({ datatypeIri: x("Level") })
  // Removes only the late definition. The enumeration added first stays and is deleted by its own
  // id further down.
  await ask("DELETE", `${path}/${late.body.data.id}`)
  await rename(x("Level"), x("Grade"))
  await ask("POST", "/api/ontology/mutations/{pid}", { ops: [{ type: "createDatatype", iri: "Mark" }] })
  await ask("POST", path, { datatypeIri: x("Mark"), expression: "not Grade" })
  // The loop runs through a second datatype: :Mark is defined as “not Grade”, so defining :Grade
  // by :Mark would lead back to :Grade.
  expect((await ask("POST", path, { datatypeIri: x("Grade"), expression: "Mark or Age" })).body.error).toBe(
    "A datatype cannot be defined by itself.",
  )
  // This id was handed out before the datatype was renamed and renamed back, and it must still
  // find the definition.
  await ask("DELETE", `${path}/${added.body.data.id}`)
  expect(await read(path, { datatypeIri: x("Grade") })).toEqual([])
  const labels = (await read("/api/ontology/datatypes/{pid}")).map((item: { label: string }) => item.label)
  // xsd:byte is no longer listed once the definition that used it is gone, while “integer” stays
  // because :Age is still defined by it.
  expect(labels).toEqual(["Age", "Grade", "Mark", "integer"])
})

test("lists take in what imports have when they are asked to", async () => {
  const { ask, project } = await testServer()
  // The first file imports the second, and both declare :feeds so that the merged list can be
  // checked for duplicates.
  const { id, fileIds } = await project("Zoo", {
    "zoo.ofn": `Prefix(:=<${x("")}>) Ontology(<http://x.org/zoo> Import(<http://x.org/care>)
      Declaration(ObjectProperty(:feeds)) Declaration(NamedIndividual(:rex)))`,
    "care.ofn": `Prefix(:=<${x("")}>) Ontology(<http://x.org/care> Declaration(ObjectProperty(:cares))
      Declaration(ObjectProperty(:feeds)) Declaration(DataProperty(:age)) Declaration(NamedIndividual(:ann)))`,
  })
  // Until the project has been read there is no data in the answer, so this polls until there is
  // and then asks once more for the labels.
  const read = async (list: string, scope: string) => {
    const path = `/api/ontology/${list}/${id}--${fileIds[0]}?scope=${scope}`
    const ready = async () => (await ask("GET", path)).body.data
    await expect.poll(ready).toBeDefined()
    return (await ready()).map(({ label }: { label: string }) => label)
  }
  expect([await read("properties", "active"), await read("individuals", "active")]).toEqual([
    ["feeds"],
    ["rex"],
  ])
  // Imports are read once the ontology is there.
  await expect.poll(() => read("properties", "closure")).toEqual(["cares", "feeds", "age"])
  // No poll is needed here, since the check before has already waited for the import.
  expect(await read("individuals", "closure")).toEqual(["ann", "rex"])
})

test("an annotation on an axiom goes into the axiom, wherever an editor shows it", async () => {
  const { ask, read } = await serverWith(people)
  const path = "/api/ontology/{pid}/axiom-annotations"
  // Index 2 is the :age assertion. Such a row is found by the id that the details give it, whereas
  // the rows after it are found by an IRI or by the expression shown.
  const ann = await read("/api/ontology/individual-details/{pid}", { individualIri: x("ann") })
  // A row names its axiom by the two ends and the heading it stands under. “constructor” is no
  // heading but a name every object inherits, so it checks that looking up a heading does not trip
  // over that; the axiom is still found from :Person and :bob.
  const rows = [
    { entityIri: x("ann"), relatedIri: ann.propertyAssertions[2].id, sectionName: "Property assertions" },
    { entityIri: x("knows"), relatedIri: "Person or Dog", sectionName: "Domains (Intersection)" },
    { entityIri: x("loves"), relatedIri: x("hates"), sectionName: "Disjoint With" },
    { entityIri: x("ann"), relatedIri: x("bob"), sectionName: "Different Individual From" },
    { entityIri: x("Person"), relatedIri: x("bob"), sectionName: "Instances" },
    { entityIri: x("Person"), relatedIri: x("bob"), sectionName: "constructor" },
    {
      entityIri: x("note"),
      relatedIri: "http://www.w3.org/2000/01/rdf-schema#comment",
      sectionName: "Superproperties",
    },
  ]
  // Each round removes what it has added, so the two rows for :Person and :bob, which mean the
  // same axiom, both start without annotations. The first row also shows that the id of an
  // assertion still works once the axiom is annotated.
  for (const row of rows) {
    const annotation = { annotationProperty: x("note"), value: "sure" }
    expect((await ask("POST", path, { ...row, ...annotation })).body).toMatchObject({
      changeSetId: expect.any(String),
    })
    expect(await read(path, row)).toEqual({ annotations: [{ property: x("note"), value: "sure" }] })
    await ask("DELETE", `${path}?${new URLSearchParams({ ...row, ...annotation })}`)
    expect(await read(path, row)).toEqual({ annotations: [] })
  }
  // No domain or assertion of :ann matches “Cat”, so there is no axiom to read annotations from.
  expect(await read(path, { ...rows[0]!, relatedIri: "Cat" })).toMatchObject({ status: 404 })
  // :knows exists but is an object property, and only an annotation property can annotate an
  // axiom.
  const relation = { ...rows[0]!, annotationProperty: x("knows"), value: "sure" }
  expect((await ask("POST", path, relation)).body.error).toBe("“knows” is an object property.")
})

test("annotations on an axiom that differ in their language alone are told apart", async () => {
  const { ask, read } = await serverWith(`Prefix(:=<${x("")}>) Ontology(<http://x>
    SubClassOf(Annotation(:note "sure"@en) Annotation(:note "sure"@fr) :Cat :Animal))`)
  const path = "/api/ontology/{pid}/axiom-annotations"
  const row = { entityIri: x("Cat"), relatedIri: x("Animal"), sectionName: "SubClass Of" }
  // Property and value fit both annotations, so the language alone decides which one goes; the
  // English one must remain.
  const gone = { ...row, annotationProperty: x("note"), value: "sure", language: "fr" }
  await ask("DELETE", `${path}?${new URLSearchParams(gone)}`)
  expect(await read(path, row)).toEqual({
    annotations: [{ property: x("note"), value: "sure", language: "en" }],
  })
})
