/*
 * Sends ontologies through the writers and parsers of the formats and compares what comes back
 * with what went in. `throughFormats` does the round trips, `content` leaves out what may rightly
 * differ, and `differenceOf` names the axioms gained or lost. The garden example covers OWL in all
 * formats, while plain RDF data goes only through those that can hold it. Further tests look at
 * the text itself: its stability after edits, its form in single formats, and what is refused.
 */
import { readdirSync, readFileSync } from "node:fs"
import { expect, test } from "vitest"
import { parseWithComments } from "../texts/readWithComments.ts"
import { type Axiom, axiomFields, expressionFields, isOwlAxiom } from "./axioms.ts"
import { differenceOf } from "./differenceOf.ts"
import { formats, type OntologyFormat } from "./formats.ts"
import { Ontology } from "./Ontology.ts"
import { ontologyText } from "./ontologyText.ts"
import { parseOntology } from "./parseOntology.ts"

/**
 * Resolved from this module, so the tests do not depend on the directory they are started in.
 */
const examples = new URL("../../examples/", import.meta.url)
const example = (name: string) => readFileSync(new URL(name, examples), "utf8")
const all = Object.keys(formats) as OntologyFormat[]
const rdfFormats: OntologyFormat[] = ["turtle", "rdfxml", "ntriples", "jsonld"]
/**
 * Both orders are included, and each format with itself: the eight formats give 64 pairs, the four
 * of RDF 16.
 */
const pairsOf = (list: readonly OntologyFormat[]) => list.flatMap(from => list.map(to => [from, to] as const))

/** Prefixes are declared as a text needs them, and not every format has comments. */
const content = (axioms: Iterable<Axiom>) =>
  Ontology.of([...axioms].filter(({ type }) => type !== "Prefix" && type !== "Comment"))

function throughFormats(ontology: Ontology, ...way: readonly OntologyFormat[]): Ontology {
  // The parser is not told the format and has to recognise it from the text, so every step tests
  // that as well.
  return way.reduce((last, format) => parseOntology(ontologyText(last, format)).ontology, ontology)
}

test("the examples use every kind of axiom and expression, and are written as they stand", () => {
  const kinds = new Set<string>()
  // Goes through arrays and nested objects alike, so expressions deep inside an axiom are found
  // too.
  const collect = (part: unknown): void => {
    if (typeof part !== "object" || part === null) return
    if ("type" in part) kinds.add(String(part.type))
    Object.values(part).forEach(collect)
  }
  for (const name of readdirSync(examples)) {
    const { ontology, format } = parseWithComments(example(name))
    // The comparison is of whole texts, so the examples must be kept in exactly the form that the
    // writers give them.
    expect(ontologyText(ontology, format), name).toBe(example(name))
    for (const axiom of ontology.axioms()) collect(axiom)
  }
  const expected = [...Object.keys(axiomFields), ...Object.keys(expressionFields)]
  const inNoExample = ["Triple", "DataRangeAtom", "SameIndividualAtom", "DifferentIndividualsAtom"]
  // This fails in both directions: when a new kind has no example, and when an example begins to
  // use one of the four kinds listed. The order counts as well and follows the two tables of
  // fields.
  expect(expected.filter(kind => !kinds.has(kind))).toEqual(inNoExample)
})

/**
 * Shared by several tests, so none may change it; the test that edits parses a copy of its own.
 */
const garden = parseOntology(example("garden.ofn")).ontology

// With two formats in a row the second writer gets what the first parser has made, which can
// differ in names and order from what was parsed from the example.
test.each(pairsOf(all))("everything that OWL can say survives %s and then %s", (first, second) => {
  const result = throughFormats(garden, first, second)
  expect(differenceOf(content(garden.axioms()), content(result.axioms()))).toEqual({ added: [], removed: [] })
})

/**
 * Data beside the axioms, and statements that only look like OWL: a restriction without a filler,
 * and one with a label that the class expression has no place for. In this template a doubled
 * backslash reaches the parser as one.
 */
const data = `@prefix : <http://x.org/#> .
@prefix skos: <http://www.w3.org/2004/02/skos/core#> .
@prefix sh: <http://www.w3.org/ns/shacl#> .
@prefix rdf: <http://www.w3.org/1999/02/22-rdf-syntax-ns#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
:cats a skos:Concept ; skos:prefLabel "cats"@en , "Katzen"@de ; skos:broader :pets ; skos:notation "a\\"b\\\\c\\nd\\te &<é日本😀>" .
:CatShape a sh:NodeShape ; sh:property [ sh:path :eats ; sh:in ( :fish "milk" ( 1 2.5 ) ) ] , [ sh:path :eats ] .
:thing rdf:value [ rdfs:label "nested" ; rdfs:seeAlso _:shared ] , _:shared .
_:shared rdfs:label "twice" .
:Broken rdfs:subClassOf [ a owl:Restriction ; owl:onProperty :eats ; rdfs:comment "no filler" ] .
:Odd rdfs:subClassOf [ a owl:Restriction ; owl:onProperty :eats ; owl:someValuesFrom :Fish ; rdfs:label "with a label" ] .
`

test.each(pairsOf(rdfFormats))("plain data survives %s and then %s", (first, second) => {
  const { ontology } = parseOntology(data)
  const result = throughFormats(ontology, first, second)
  expect(differenceOf(content(ontology.axioms()), content(result.axioms()))).toEqual({
    added: [],
    removed: [],
  })
})

test.each(all)(
  "%s: an unchanged ontology gives the same text, an edit changes only its own lines",
  format => {
    // The garden goes through the format once first, so that whatever this format changes on the
    // way is already settled before texts are compared.
    const ontology = parseOntology(ontologyText(garden, format)).ontology
    const before = ontologyText(ontology, format)
    expect(ontologyText(parseOntology(before).ontology, format)).toBe(before)
    const x = (name: string) => `http://example.org/garden#${name}`
    const gone: Axiom = { type: "SubClassOf", subClass: x("Bee"), superClass: x("Animal") }
    ontology.apply({
      removed: [gone],
      added: [{ type: "Declaration", kind: "Class", entity: x("Ladybird") }],
    })
    const after = ontologyText(ontology, format)
    // Only lines that vanish are counted; new ones and ones that have merely moved are not. The
    // limit of two leaves room for one more line to change beside the one that held the axiom.
    const lines = new Set(after.split("\n"))
    const lost = before.split("\n").filter(line => !lines.has(line))
    expect(lost.length).toBeLessThanOrEqual(2)
    ontology.apply({
      removed: [{ type: "Declaration", kind: "Class", entity: x("Ladybird") }],
      added: [gone],
    })
    // After the edit is undone the text must be the same again, so the order of writing cannot
    // depend on the order in which axioms were added.
    expect(ontologyText(ontology, format)).toBe(before)
    // Guards against an empty success: with no OWL axioms left, the comparisons of texts above
    // would prove little.
    expect([...ontology.axioms()].some(isOwlAxiom)).toBe(true)
  },
)

const prefixes = `@prefix : <http://x.org/#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
`
/**
 * The three chains have 3, 2 and 3 members, and all end in “:r :p”. A writer or reader that shares
 * equal ends would mix them up.
 */
const chains = `:q a owl:ObjectProperty . :r a owl:ObjectProperty .
  :p a owl:ObjectProperty ; owl:propertyChainAxiom ( :q :r :p ) , ( :r :p ) , ( :p :r :p ) .`
/**
 * Each text is Turtle that is read after `prefixes`. A prefix declared again in the text replaces
 * the one from there, which is how `owl:` gets another meaning in one of them.
 */
const unusual: readonly [what: string, text: string][] = [
  [
    "lists that begin alike",
    `:p a owl:ObjectProperty ; owl:propertyChainAxiom ( :p :q ) , ( :p :r ) . :q a owl:ObjectProperty . :r a owl:ObjectProperty .
     :A a owl:Class ; owl:disjointUnionOf ( :B :C ) , ( :B :D ) . :B a owl:Class .`,
  ],
  ["a property that is its own inverse", ":p a owl:ObjectProperty ; owl:inverseOf :p ."],
  ["lists that end alike", chains],
  [
    "texts with line breaks, quotes and backslashes",
    String.raw`:A a owl:Class ; rdfs:label "a\nb\n\tc\r\n\"" , "\"\"\"\"\n\"\"" , "\\\n\\" , "\r\"\\n" , " \n "@en .`,
  ],
  [
    "names in other scripts",
    ":食べる a owl:ObjectProperty . :есть a owl:ObjectProperty . :a a owl:NamedIndividual ; :食べる :a ; :есть :a .",
  ],
  [
    "IRIs with brackets and blanks",
    "<http://x.org/a[b]> a owl:Class . <http://x.org/a\\u0020b> a owl:Class .",
  ],
  ["language tags", ':A a owl:Class ; rdfs:label "x"@pt-BR , "y"@en_US .'],
  [
    "prefixes with another meaning than usual",
    `@prefix owl: <https://www.w3.org/2002/07/owl#> . @prefix rdf: <http://x.org/rdf#> . @prefix ns: <http://x.org/ns#> .
     :A a owl:Class ; ns:p [ rdf:q :B ; <http://y.org/r> [ ns:p ( :A "x" ) ] ] .`,
  ],
  [
    "prefixes that are also schemes",
    "@prefix doi: <https://doi.org/> . @prefix dc: <http://x.org/dc#> . <doi:10.1/2> a owl:Class . doi:a <dc:title> 'x' ; dc:title 'y' .",
  ],
  [
    "prefixes that not all allow",
    "@prefix _1: <http://x.org/1#> . @prefix a.b: <http://x.org/2#> . _1:A a.b:c _1:B .",
  ],
  [
    "types that are words of RDF/XML",
    "@prefix r: <http://www.w3.org/1999/02/22-rdf-syntax-ns#> . :a a r:li , r:about .",
  ],
  ["a header without a name", '[] a owl:Ontology ; rdfs:comment "hi" ; owl:imports <http://y.org/> .'],
]

test.each(unusual.flatMap(([what, text]) => rdfFormats.map(format => [what, format, text] as const)))(
  "%s stay the same in %s",
  (_, format, text) => {
    const { ontology } = parseOntology(prefixes + text)
    const result = throughFormats(ontology, format)
    expect(differenceOf(content(ontology.axioms()), content(result.axioms()))).toEqual({
      added: [],
      removed: [],
    })
  },
)

test("what a format has no words for is refused", () => {
  const rdf = "@prefix rdf: <http://www.w3.org/1999/02/22-rdf-syntax-ns#> .\n"
  for (const property of ["rdf:resource", "rdf:li", "<http://x.org/0001>"])
    expect(() =>
      ontologyText(parseOntology(`${prefixes}${rdf}:a ${property} :b .`).ontology, "rdfxml"),
    ).toThrow(/^RDF\/XML has no way to write the property <http.*>/)
})

test("a list has nodes of its own in N-Triples", () => {
  const { ontology } = parseOntology(prefixes + chains)
  const lines = ontologyText(ontology, "ntriples").trim().split("\n")
  // A line that appears twice would be one statement given twice, as happens when two lists use
  // the same node.
  expect(new Set(lines).size).toBe(lines.length)
  // One “first” for each member: 3 + 2 + 3 = 8. If the lists shared their common end “:r :p”,
  // there would be only 4.
  expect(lines.filter(line => line.includes("#first>"))).toHaveLength(8)
})

test.each(["turtle", "jsonld"] as const)(
  "%s: thousands of values in a list of data can be written",
  format => {
    // In RDF a list is a chain in which each cell leads to the next, here 2000 deep, so work that
    // calls itself once per cell could exhaust the stack.
    const values = Array.from({ length: 2000 }, (_, code) => `"${code}"`).join(" ")
    const { ontology } = parseOntology(`${prefixes}:a :in ( ${values} ) .`)
    const result = throughFormats(ontology, format)
    const difference = differenceOf(content(ontology.axioms()), content(result.axioms()))
    expect(difference).toEqual({ added: [], removed: [] })
  },
)

test("Turtle shows a list as one in whichever order its cells say what they hold", () => {
  const rdf = "@prefix rdf: <http://www.w3.org/1999/02/22-rdf-syntax-ns#> .\n"
  // The outer cell is spelled out with its rest before its first member, while the inner one is an
  // ordinary list; both must end up in one pair of parentheses.
  const { ontology } = parseOntology(`${prefixes}${rdf}:a :in [ rdf:rest ( "b" ) ; rdf:first "a" ] .`)
  expect(ontologyText(ontology, "turtle")).toContain(':in ( "a" "b" )')
})

test("Turtle shows a text of several lines as it is", () => {
  const { ontology } = parseOntology(`${prefixes}:A a owl:Class ; rdfs:comment "one\\n\\t\\"two\\"" .`)
  // Line break, tab and inner quotes stand as they are. Only the last quote is escaped, since it
  // would otherwise run into the three that close the text.
  expect(ontologyText(ontology, "turtle")).toContain('rdfs:comment """one\n\t"two\\"""" .')
})

// OWL asks for a minimum of members that these axioms fall short of, so they are written as
// something equal in meaning. A union of one is its member, a union of none is `owl:Nothing`, and
// a restriction without facets is the datatype itself. An axiom that says nothing, such as a
// disjointness of one class, leaves no line.
test.each([
  ["SubClassOf(:A ObjectUnionOf(ObjectIntersectionOf(:B)))", "SubClassOf(:A :B)"],
  [
    "SubClassOf(:A ObjectSomeValuesFrom(:p ObjectUnionOf()))",
    "SubClassOf(:A ObjectSomeValuesFrom(:p owl:Nothing))",
  ],
  ["DataPropertyRange(:d DataOneOf())", "DataPropertyRange(:d DataComplementOf(rdfs:Literal))"],
  ["DataPropertyRange(:d DatatypeRestriction(xsd:integer))", "DataPropertyRange(:d xsd:integer)"],
  ["DisjointUnion(:A :B)", "EquivalentClasses(:A :B)"],
  ['DisjointClasses(Annotation(rdfs:comment "why") :A)', ""],
  ["SameIndividual()", ""],
  ["HasKey(:A () ())", ""],
])("%s is written as %s, which other programs can read", (stated, written) => {
  const { ontology } = parseOntology(`Prefix(:=<http://x.org/#>) Ontology(${stated})`)
  const lines = ontologyText(ontology, "functional").split("\n")
  // Keeps only lines that begin with a word, so closing parentheses and comments drop out along
  // with the header. With no line left the result is the empty text that the last cases expect.
  expect(lines.filter(line => /^(?!Prefix|Ontology|Declaration)\w/.test(line)).join()).toBe(written)
})

test.each(all)(
  "%s: an axiom with and without annotations is there in both forms where there is room for that",
  format => {
    // Three members matter here: in RDF such a disjointness has a node of its own that can bear
    // annotations, so both forms fit side by side.
    const members = "<u:A> <u:B> <u:C>"
    const { ontology } = parseOntology(`Ontology(
    SubClassOf(<u:A> <u:B>) SubClassOf(Annotation(rdfs:comment "why") <u:A> <u:B>)
    DisjointClasses(${members}) DisjointClasses(Annotation(rdfs:comment "why") ${members}))`)
    const { removed } = differenceOf(ontology, throughFormats(ontology, format))
    // In RDF both forms of the subclass axiom rest on the same triple, and the annotation only
    // points at it. The bare form therefore cannot be told apart and is lost, while the other
    // formats keep both.
    expect(removed.map(({ type }) => type)).toEqual(rdfFormats.includes(format) ? ["SubClassOf"] : [])
  },
)

/** What Manchester syntax has a frame for in another form, or none that other programs know. */
const manchesterText = `Ontology(<http://x.org/>
Annotation(rdfs:seeAlso _:somebody)
SubClassOf(ObjectComplementOf(<u:A>) ObjectIntersectionOf(<u:B> <u:C>))
EquivalentClasses(ObjectComplementOf(<u:A>) ObjectUnionOf(<u:B> <u:C>))
SubObjectPropertyOf(<u:p> owl:topObjectProperty)
FunctionalObjectProperty(ObjectInverseOf(<u:p>))
HasKey(ObjectComplementOf(<u:A>) (<u:p>) ())
AnnotationAssertion(<u:undeclared> <u:A> <u:B>)
AnnotationAssertion(<u:undeclared> <u:nothing> "x")
Declaration(Annotation(rdfs:comment "over
two\u2028lines") Class(<u:E>))
Declaration(Annotation(rdfs:comment "x") Class(<u:F>))
Declaration(Class(<u:F>))
AnnotationPropertyRange(<u:n> <u:B>)
SubClassOf(<u:A> ObjectHasValue(<u:p> _:somebody))
DisjointClasses(Annotation(rdfs:seeAlso _:somebody) <u:A> <u:B> <u:C>)
DatatypeDefinition(<u:D> DatatypeRestriction(rdf:PlainLiteral rdf:langRange "en"))
DatatypeDefinition(Annotation(rdfs:comment "why") <u:D> xsd:integer)
DLSafeRule(Body() Head(ClassAtom(<u:A> <u:i>)))
DLSafeRule(Body() Head(DataRangeAtom(DataComplementOf(DataOneOf("a")) Variable(<urn:x>))))
DLSafeRule(Annotation(rdfs:comment "over
#| two lines") Body(ClassAtom(<u:A> Variable(<urn:x>)) DataRangeAtom(xsd:integer Variable(<urn:y>))) Head())
DLSafeRule(Annotation(rdfs:label "named") Body(BuiltInAtom(<http://www.w3.org/2003/11/swrlb#add> Variable(<urn:x>) "1"^^xsd:integer)) Head(SameIndividualAtom(<u:i> Variable(<urn:x>)))))`

test.each(["functional", "manchester", "obo", "owlxml"] as const)(
  "%s: control characters are refused, whether read or written",
  format => {
    const { ontology } = parseOntology(`${prefixes}:A a owl:Class ; rdfs:label "x\\u0001" .`)
    expect(() => ontologyText(ontology, format)).toThrow(/cannot hold the control characters/)
    const plain = parseOntology(`${prefixes}:A a owl:Class ; rdfs:label "x?" .`).ontology
    // The writer refuses the character, so it is put into a finished text in order to reach the
    // parser.
    const text = ontologyText(plain, format).replace("x?", "x\u0001")
    expect(() => parseOntology(text)).toThrow(/control character.*line \d+/)
  },
)

test("Manchester syntax: others can read the text, and what they cannot know is kept", () => {
  const { ontology } = parseOntology(manchesterText)
  const text = ontologyText(ontology, "manchester")
  const { added, removed } = differenceOf(
    content(ontology.axioms()),
    content(parseOntology(text).ontology.axioms()),
  )
  expect([removed, added]).toEqual([[], []])
  // Lines with “#” are what other programs skip. The comparison above reads the whole text and
  // finds nothing lost, while the snapshot shows only what those programs see.
  const shown = text.split("\n").filter(line => line !== "" && !line.startsWith("#"))
  // A class expression has no frame to stand in, so a statement about “not :A” becomes an
  // equivalence: A is a subclass of B exactly when A equals “A and B”.
  expect(shown.slice(shown.indexOf("Ontology: <http://x.org/>") + 1)).toMatchInlineSnapshot(`
    [
      "AnnotationProperty: :n",
      "    Range: <u:B>",
      "AnnotationProperty: :undeclared",
      "Datatype: :D",
      "    EquivalentTo: rdf:PlainLiteral[langRange "en"]",
      "ObjectProperty: :p",
      "    SubPropertyOf: owl:topObjectProperty",
      "Class: :A",
      "    Annotations: :undeclared <u:B>",
      "Class: :B",
      "Class: :C",
      "Class: :E",
      "Class: :F",
      "Individual: :i",
      "ObjectProperty: owl:topObjectProperty",
      "Individual: :nothing",
      "    Annotations: :undeclared "x"",
      "EquivalentClasses: not :A, :B or :C",
      "EquivalentClasses: not :A, (not :A) and (:B and :C)",
      "Rule:",
      "    <http://www.w3.org/2003/11/swrlb#add>(?<urn:x>, 1) -> SameAs(:i, ?<urn:x>)",
    ]
  `)
})
