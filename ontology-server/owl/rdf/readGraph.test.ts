/*
 * Feeds short Turtle texts to `parseOntology` and checks which OWL axioms and leftover triples
 * come out. A shared helper puts the prefixes in front, writes the ontology in functional syntax
 * and reduces it to the lines worth comparing. The first table is mainly about expressions in
 * blank nodes and about annotations. The later tests deal with undeclared names, older
 * vocabularies and properties whose kind has to be worked out from their use. The second table
 * also writes its result as Turtle and reads that back.
 */
import { expect, test } from "vitest"
import { ontologyText } from "../ontologyText.ts"
import { parseOntology } from "../parseOntology.ts"

const prefixes = `@prefix : <http://x.org/#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdf: <http://www.w3.org/1999/02/22-rdf-syntax-ns#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
`

/** The axioms in functional syntax, without declarations; triples that are none as they are. */
function axiomsIn(text: string): string[] {
  const { ontology } = parseOntology(prefixes + text)
  const lines = ontologyText(ontology, "functional").split("\n")
  // A line counts when it is one whole term, from a capital letter to a closing bracket at its
  // end. A line that leaves its bracket open for the lines below it drops out, as do prefixes and
  // declarations.
  const axioms = lines.filter(
    line => /^[A-Z]\w+\(.*\)$/.test(line) && !/^(?:Prefix|Declaration)\(/.test(line),
  )
  // Leftover triples follow the axioms, with full IRIs and without their object. That is why their
  // expected lines have just two parts.
  return [
    ...axioms,
    ...[...ontology.axioms("Triple")].map(({ subject, predicate }) => `${subject} ${predicate}`),
  ]
}

/**
 * The inside of a blank node without its brackets, so that a case can put it between `[` and `]`
 * or let it continue a labelled node such as `_:x`. It declares neither :p nor :B: where a case
 * does not do so either, their kinds have to follow from this use.
 */
const some = "a owl:Restriction ; owl:onProperty :p ; owl:someValuesFrom :B"

test.each([
  [
    "a restriction by something that is a class and a datatype",
    `:p a owl:ObjectProperty . :q a owl:DatatypeProperty . :B a owl:Class , rdfs:Datatype .
      :A rdfs:subClassOf [ ${some} ] , [ a owl:Restriction ; owl:onProperty :q ; owl:someValuesFrom :B ] .`,
    ["SubClassOf(:A ObjectSomeValuesFrom(:p :B))", "SubClassOf(:A DataSomeValuesFrom(:q :B))"],
  ],
  [
    "a restriction beside a description of the language itself",
    `owl:onProperty a rdf:Property . :p a owl:ObjectProperty . :B a owl:Class . :A rdfs:subClassOf [ ${some} ] .`,
    [
      "SubClassOf(:A ObjectSomeValuesFrom(:p :B))",
      "http://www.w3.org/2002/07/owl#onProperty http://www.w3.org/1999/02/22-rdf-syntax-ns#type",
    ],
  ],
  [
    "an expression with a superclass of its own",
    `:A rdfs:subClassOf _:x . _:x a owl:Class ; owl:complementOf :C ; rdfs:subClassOf [ ${some} ] .`,
    [
      "SubClassOf(:A ObjectComplementOf(:C))",
      "SubClassOf(ObjectComplementOf(:C) ObjectSomeValuesFrom(:p :B))",
    ],
  ],
  [
    "definitions that follow one another",
    `:A owl:equivalentClass _:x . _:x a owl:Class ; owl:complementOf :C ; owl:equivalentClass [ ${some} ] ;
      owl:disjointWith :D ; owl:hasKey ( :p ) .`,
    [
      "EquivalentClasses(:A ObjectComplementOf(:C))",
      "DisjointClasses(ObjectComplementOf(:C) :D)",
      "EquivalentClasses(ObjectComplementOf(:C) ObjectSomeValuesFrom(:p :B))",
      "HasKey(ObjectComplementOf(:C) (:p) ())",
    ],
  ],
  [
    "an inverse with a domain and characteristics",
    `:p a owl:ObjectProperty ; rdfs:subPropertyOf _:x .
      _:x owl:inverseOf :q ; rdfs:domain :A ; a owl:FunctionalProperty .`,
    [
      "SubObjectPropertyOf(:p ObjectInverseOf(:q))",
      "FunctionalObjectProperty(ObjectInverseOf(:q))",
      "ObjectPropertyDomain(ObjectInverseOf(:q) :A)",
    ],
  ],
  [
    "notes on expressions, which are notes on their axiom",
    `:A rdfs:subClassOf [ ${some} ; rdfs:comment "why" ] , [ a owl:Class ; owl:unionOf ( :C [ ${some} ; :noted :D ] ) ] .
      :A owl:equivalentClass _:x . _:x ${some} ; rdfs:label "b" .
      [] a owl:Axiom ; owl:annotatedSource :A ; owl:annotatedProperty owl:equivalentClass ; owl:annotatedTarget _:x ; rdfs:label "a" .`,
    [
      'EquivalentClasses(Annotation(rdfs:label "a") Annotation(rdfs:label "b") :A ObjectSomeValuesFrom(:p :B))',
      'SubClassOf(Annotation(rdfs:comment "why") :A ObjectSomeValuesFrom(:p :B))',
      "SubClassOf(Annotation(:noted :D) :A ObjectUnionOf(:C ObjectSomeValuesFrom(:p :B)))",
    ],
  ],
  [
    "each triple once, also of a list that is data while the words for lists serve as properties",
    `_:r owl:onProperty rdf:first . :p a owl:DatatypeProperty ; rdfs:range _:u . _:u owl:unionOf _:l .
      _:l rdf:first rdf:langString ; rdf:rest _:m . _:m rdf:first :x ; rdf:rest rdf:nil .`,
    [
      "ObjectPropertyAssertion(rdf:first _:l rdf:langString)",
      "_:r http://www.w3.org/2002/07/owl#onProperty",
      "http://x.org/#p http://www.w3.org/2000/01/rdf-schema#range",
      "_:u http://www.w3.org/2002/07/owl#unionOf",
      "_:l http://www.w3.org/1999/02/22-rdf-syntax-ns#rest",
      "_:m http://www.w3.org/1999/02/22-rdf-syntax-ns#first",
      "_:m http://www.w3.org/1999/02/22-rdf-syntax-ns#rest",
    ],
  ],
  [
    "what is said with the ends of every hierarchy",
    ":c a owl:Nothing . :p a owl:ObjectProperty ; rdfs:subPropertyOf owl:topObjectProperty . :a owl:bottomObjectProperty :b .",
    [
      "SubObjectPropertyOf(:p owl:topObjectProperty)",
      "ObjectPropertyAssertion(owl:bottomObjectProperty :a :b)",
      "ClassAssertion(owl:Nothing :c)",
    ],
  ],
  [
    "annotations of the header's annotations in both forms, and one annotated twice",
    `<u:o> a owl:Ontology ; rdfs:label "a" , "b" .
      [] a owl:Annotation ; owl:annotatedSource <u:o> ; owl:annotatedProperty rdfs:label ; owl:annotatedTarget "a" ; rdfs:comment "1" .
      [] a owl:Annotation ; owl:annotatedSource <u:o> ; owl:annotatedProperty rdfs:label ; owl:annotatedTarget "a" ; rdfs:comment "2" .
      [] a owl:Axiom ; owl:annotatedSource <u:o> ; owl:annotatedProperty rdfs:label ; owl:annotatedTarget "b" ; rdfs:comment "3" .`,
    [
      'Annotation(Annotation(rdfs:comment "1") rdfs:label "a")',
      'Annotation(Annotation(rdfs:comment "2") rdfs:label "a")',
      'Annotation(Annotation(rdfs:comment "3") rdfs:label "b")',
    ],
  ],
  [
    "an axiom's annotation that is annotated twice",
    `:A rdfs:subClassOf :B . _:x a owl:Axiom ; owl:annotatedSource :A ; owl:annotatedProperty rdfs:subClassOf ; owl:annotatedTarget :B ; rdfs:label "c" .
      [] a owl:Annotation ; owl:annotatedSource _:x ; owl:annotatedProperty rdfs:label ; owl:annotatedTarget "c" ; rdfs:comment "1" .
      [] a owl:Annotation ; owl:annotatedSource _:x ; owl:annotatedProperty rdfs:label ; owl:annotatedTarget "c" ; rdfs:comment "2" .`,
    [
      'SubClassOf(Annotation(Annotation(rdfs:comment "1") rdfs:label "c") Annotation(Annotation(rdfs:comment "2") rdfs:label "c") :A :B)',
    ],
  ],
])("%s", (_, text, axioms) => {
  // The order counts too: the axioms come in the order in which the functional syntax is written,
  // then the triples.
  expect(axiomsIn(text)).toEqual(axioms)
})

// Each row pairs a text with the declarations expected from it, in order. In the second row :noted
// has both a name and a literal as values and gets none. In the last row :A, :p and :q already
// have a type from RDF or RDFS, so that just :B is declared.
test.each([
  [`:A rdfs:subClassOf [ ${some} ] . :a :p :b .`, "Class(:A) ObjectProperty(:p) Class(:B)"],
  [":a a :A ; :noted :b , 'x' .", "Class(:A)"],
  [
    ":p a owl:DatatypeProperty ; rdfs:range <http://www.w3.org/2001/XMLSchema#gMonthDay> .",
    "DataProperty(:p) Datatype(:gMonthDay)",
  ],
  [
    ":A a rdfs:Class ; rdfs:subClassOf :B . :p a rdf:Property ; rdfs:range :A . :q a rdf:Property ; rdfs:domain :A .",
    "Class(:B)",
  ],
])("names without a declaration get one where it matters: %s", (text, declared) => {
  const { ontology } = parseOntology(prefixes + text)
  const declarations = [...ontology.axioms("Declaration")]
  expect(declarations.map(({ kind, entity }) => `${kind}(${entity.replace(/.*#/, ":")})`).join(" ")).toBe(
    declared,
  )
  // The added declarations have to be stable: if reading the saved text added or lost one, the
  // second text would differ from the first.
  const saved = ontologyText(ontology, "turtle")
  expect(ontologyText(parseOntology(saved).ontology, "turtle")).toBe(saved)
})

test("what only older files and general vocabularies say", () => {
  // :s has no type here and stands above a data property as well as an object property. Both
  // axioms are expected, each of the kind of its lower property.
  const text = `:A a owl:DeprecatedClass . :p a owl:DatatypeProperty , owl:DeprecatedProperty ; rdfs:subPropertyOf :s .
    :q a owl:ObjectProperty ; rdfs:subPropertyOf :s .`
  const expected = [
    'AnnotationAssertion(owl:deprecated :A "true"^^xsd:boolean)',
    'AnnotationAssertion(owl:deprecated :p "true"^^xsd:boolean)',
    "SubObjectPropertyOf(:q :s)",
    "SubDataPropertyOf(:p :s)",
  ]
  expect(axiomsIn(text).sort()).toEqual(expected.sort())
  // A general type for :s must not cost any of the four axioms. The triple that gives the type may
  // show up as a further line, which `arrayContaining` lets pass.
  expect(axiomsIn(`${text} :s a rdf:Property .`)).toEqual(expect.arrayContaining(expected))
})

test("a vocabulary may repeat that the words of the language are properties", () => {
  // The first line makes `rdf:type` and `rdfs:subClassOf` subjects of triples. In the second line
  // they still have to work as words of the language, not as ordinary properties.
  const text = `rdf:type a rdf:Property . rdfs:subClassOf a rdf:Property .
    :A a rdfs:Class ; rdfs:subClassOf :B . :a a :A .`
  expect(axiomsIn(text)).toEqual(expect.arrayContaining(["SubClassOf(:A :B)", "ClassAssertion(:A :a)"]))
})

test("a property of older vocabularies relates what its range tells", () => {
  // The range :A makes :p an object property, and `rdfs:Literal` makes :q a data property. :r has
  // a domain alone, which does not tell what its values are, so its statement becomes an
  // annotation.
  const text = `:p a rdf:Property ; rdfs:range :A . :q a rdf:Property ; rdfs:range rdfs:Literal . :r a rdf:Property ; rdfs:domain :A .
    :a :p :b ; :q "x" ; :r :b .`
  // Lines for domains, ranges and leftover types do not contain this word, so three assertions
  // remain to compare.
  expect(axiomsIn(text).filter(line => line.includes("Assertion"))).toEqual([
    "AnnotationAssertion(:r :a :b)",
    "ObjectPropertyAssertion(:p :a :b)",
    'DataPropertyAssertion(:q :a "x")',
  ])
})
