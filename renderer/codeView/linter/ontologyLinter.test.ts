/*
 * Checks the linter with much the same small ontology written in six formats, so that each reader
 * has to come to the same two findings. Further tests edit the Turtle text and pass the unedited
 * one as the third argument, which leaves only the findings that the edit brought about. The rest
 * covers misleading punctuation, running time, the limit on findings, input that yields nothing
 * and the resolving of relative IRIs.
 */
import { expect, test } from "vitest"
import { growth } from "../../../ontology-server/testGrowth.ts"
import { resolveRelativeIri } from "./checkDeclaredIris.ts"
import { lintOntologyText } from "./ontologyLinter.ts"

/** In each text "Cat" is below a class "Pet" that nothing declares, and "Dog" has lost its "#". */
const documents = {
  turtle: `@prefix : <http://x.org/p#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
PREFIX rdfs: <http://www.w3.org/2000/01/rdf-schema#>
:Cat a owl:Class ; # a comment; with . marks
    rdfs:label "Cat. \\"Tom\\" ; <x>" ;
    rdfs:subClassOf owl:Thing , :Pet , [ a owl:Restriction ; owl:onProperty :unseen ] .
:Bird a owl:Class .
<http://x.org/pDog> a owl:Class .
<urn:citation:AB1> a owl:NamedIndividual .
`,
  rdfxml: `<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#" xml:base="http://x.org/p">
  <owl:Class rdf:about="http://x.org/p#Bird"/>
  <rdf:Description rdf:about="#Cat">
    <rdf:type rdf:resource="http://www.w3.org/2002/07/owl#Class"/>
    <rdfs:subClassOf rdf:resource="http://www.w3.org/2002/07/owl#Thing"/>
    <rdfs:subClassOf rdf:resource="http://x.org/p#Pet"/>
  </rdf:Description>
  <owl:Class rdf:about="http://x.org/pDog"/>
  <owl:NamedIndividual rdf:about="urn:citation:AB1">
    <foaf:homepage rdf:resource="https://x.org/work"/></owl:NamedIndividual>
</rdf:RDF>
`,
  owlxml: `<Ontology xml:base="http://x.org/p" ontologyIRI="http://x.org/p">
    <Prefix name="" IRI="http://x.org/p#"/>
    <Declaration><Class IRI="#Cat"/></Declaration>
    <Declaration>
        <Class abbreviatedIRI=":No" IRI="#Bird"/>
    </Declaration>
    <SubClassOf>
        <Class IRI="#Cat"/>
        <Class abbreviatedIRI=":Pet"/>
    </SubClassOf>
    <Declaration><Class IRI="http://x.org/pDog"/></Declaration>
    <Declaration><NamedIndividual IRI="urn:citation:AB1"/></Declaration>
    <ClassAssertion><Class IRI="#Cat"/><NamedIndividual IRI="urn:citation:AB2"/></ClassAssertion>
</Ontology>
`,
  manchester: `Prefix: : <http://x.org/other#>
Ontology: <http://x.org/p>

Class: Cat
    Annotations: rdfs:label "Never seen"
    SubClassOf: Pet, not (<http://x.org/p#Bird>) and hasTail exactly 1 Thing
Class: Bird
Class: <http://x.org/pDog>
ObjectProperty: hasTail
Individual: <urn:citation:AB1>
    Types: :Own
Class: :Own
Individual: _:somebody
    Types: Annotations: hasTail "Never seen"@en hasTail Self, hasTail value _:nobody
    Facts: hasTail 12.5, hasTail -1e3, hasTail "no name"
    HasKey: hasTail
Rule:
    Cat(?cat) -> Bird(?cat)
`,
  functional: `Prefix(:=<http://x.org/p#>)
Ontology(<http://x.org/p>
Declaration(Class(:Bird))
Declaration( Class( <http://x.org/p#Cat> ) )
SubClassOf(:Cat ObjectIntersectionOf(:Bird <http://x.org/p#Pet>))
Declaration(Class(<http://x.org/pDog>))
Declaration(NamedIndividual(<urn:citation:AB1>))
DataPropertyAssertion(:Cat _:somebody "no:name")
)
`,
  jsonld: `{ "@context": { "p": "http://x.org/p#", "owl": "http://www.w3.org/2002/07/owl#" }, "@graph": [
  { "@id": "http://x.org/p#Bird", "@type": "owl:Class" },
  { "@id": "http://x.org/p#Cat", "@type": ["owl:Class"],
    "rdfs:subClassOf": [{ "@id": "p:Pet" }, "p:Bird", "owl:Thing"] },
  { "@id": "http://x.org/pDog", "@type": "Class" },
  { "@id": "urn:citation:AB1", "@type": "owl:Class" }
] }
`,
}

// Each row holds the lines expected for Pet and for Dog. Readers differ in what they take as the
// place: Turtle gives 4, where the statement begins, though :Pet stands on 6; OWL/XML gives 7,
// where SubClassOf opens, though the class stands on 9; RDF/XML gives 6, the very line of the
// rdf:resource.
test.each([
  ["turtle", 4, 8],
  ["rdfxml", 6, 8],
  ["owlxml", 7, 11],
  ["manchester", 4, 8],
  ["functional", 5, 6],
  ["jsonld", 3, 5],
] as const)(
  "finds what nothing declares and what stands outside the namespace in %s",
  (format, petLine, dogLine) => {
    const found = lintOntologyText(documents[format], format)
    // The whole list is compared, so the texts also prove silence: citations, the standard class
    // Thing, literals and the bracketed :unseen must add nothing.
    expect(found).toEqual([
      {
        line: petLine,
        severity: "warning",
        iri: "http://x.org/p#Pet",
        message:
          '"http://x.org/p#Pet" is used here but never declared as a class, property, or individual anywhere in this document.',
      },
      {
        line: dogLine,
        severity: "warning",
        iri: "http://x.org/pDog",
        message: `This IRI resolves to "http://x.org/pDog", outside the ontology's namespace ("http://x.org/p#"). If this was meant to be a local entity, check for a missing '#' or '/'.`,
      },
    ])
  },
)

test("says nothing of what the text had before", () => {
  const before = documents.turtle
  // Bird loses its declaration too, since owl:Thing is not a declaring type, but nothing uses Bird
  // as an object. :Pet was undeclared before, which leaves :Wings.
  const changed = before.replace(":Bird a owl:Class", ":Bird rdfs:subClassOf :Pet , :Wings ; a owl:Thing")
  expect(lintOntologyText(before, "turtle", before)).toEqual([])
  expect(lintOntologyText(changed, "turtle", before).map(({ iri }) => iri)).toEqual(["http://x.org/p#Wings"])
  // Whoever deletes a declaration hears of what still uses it.
  const deleted = before
    .replace(/:Cat a owl:Class ;/, ":Cat rdfs:subClassOf :Bird ;")
    .replace(":Bird a owl:Class .", "")
  // Cat loses its declaration as well but stands only as a subject, so Bird alone is reported.
  expect(lintOntologyText(deleted, "turtle", before).map(({ iri }) => iri)).toEqual(["http://x.org/p#Bird"])
})

test.each([
  ["a text in short quotes", "rdfs:comment 'smile :-('"],
  ["a long text with quotes", `rdfs:comment """a "big [" one"""`],
  ["a comment within brackets", "rdfs:subClassOf [ # smile :-(\n ]"],
  ["a number", "rdfs:comment 1.5"],
])("%s hides nothing of what follows", (_, said) => {
  // If a bracket within a string or comment were counted, the depth would stay at 1, the full stop
  // would end nothing, and the statement about :Egg would be swallowed together with :Nest.
  const text = documents.turtle.replace(
    ":Bird a owl:Class .",
    `:Bird a owl:Class ; ${said} .\n:Egg rdfs:subClassOf :Nest .`,
  )
  expect(lintOntologyText(text, "turtle", documents.turtle).map(({ iri }) => iri)).toEqual([
    "http://x.org/p#Nest",
  ])
})

test("a bracket that nobody has closed takes no more time than the text is long", () => {
  const line = "\n:Bird rdfs:subClassOf :Pet ;"
  // The opened bracket holds the depth at 1, so the repeated lines form one single statement that
  // ends with the text.
  const lint = (count: number) => lintOntologyText(`:Nest rdfs:comment [ ${line.repeat(count)}`, "turtle")
  expect(growth(lint, 5_000)).toBeLessThan(10)
})

test("stops at 200 findings, in the order in which they were made, and passes over what it cannot read", () => {
  // Gives 301 names without a declaration, A and B0 to B299, which is more than the 200 that are
  // let through.
  const uses = Array.from({ length: 300 }, (_, index) => `SubClassOf(:A :B${index})`)
  const text = [
    "Prefix(:=<http://x.org/p#>)",
    ...uses,
    "Declaration(Class(<http://y.org/A>))",
    "Declaration(Class(:C))",
    "Declaration(Class(:D))",
  ]
  const found = lintOntologyText(text.join("\n"), "functional")
  expect([found.length, found[0]?.iri, found[1]?.iri]).toEqual([200, "http://y.org/A", "http://x.org/p#A"])
  expect([
    lintOntologyText("{", "jsonld"),
    lintOntologyText(" \n", "turtle"),
    lintOntologyText("x", "obo"),
  ]).toEqual([[], [], []])
})

// A relative name replaces the last segment of the path, so b gives way to c; a base without a
// path gets a slash, and urn:x: is simply extended.
test.each([
  ["http://x.org/a/b", "http://y.org/c", "http://y.org/c"],
  ["http://x.org/a/b", "#c", "http://x.org/a/b#c"],
  ["http://x.org/a/b", "c", "http://x.org/a/c"],
  ["http://x.org", "c", "http://x.org/c"],
  ["urn:x:", "c", "urn:x:c"],
])("%s and %s make %s", (base, reference, iri) => expect(resolveRelativeIri(base, reference)).toBe(iri))
