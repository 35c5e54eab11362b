/*
 * Checks how texts in several syntaxes become axioms: which format is recognized, what comes out,
 * and with what message and place a faulty text is refused. Small builders wrap a piece of content
 * in the frame of its syntax, while `axiomsOf` and `statementsOf` cut the result down to what a
 * case is about. Expected places and IRIs depend on these builders, so a line added to one of them
 * shifts the places in many cases. Some tests also deal with size: deep nesting, growing entities
 * and texts of several megabytes.
 */
import { expect, test } from "vitest"
import { growth } from "../testGrowth.ts"
import { type Axiom, isOwlAxiom } from "./axioms.ts"
import { differenceOf } from "./differenceOf.ts"
import { Ontology } from "./Ontology.ts"
import { ontologyText } from "./ontologyText.ts"
import { parseOntology } from "./parseOntology.ts"
import { readOntology } from "./readOntology.ts"
import { rdfs } from "./vocabulary.ts"
import { functionalWriter } from "./writeFunctional.ts"

const prefixes = "@prefix : <http://x.org/#> .\n@prefix owl: <http://www.w3.org/2002/07/owl#> .\n"
const rdfXml = (content: string, doctype = "", attributes = 'xml:base="http://x.org/"') =>
  `<?xml version="1.0"?>\n${doctype}<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#" ${attributes}
 xmlns:owl="http://www.w3.org/2002/07/owl#" xmlns:rdfs="http://www.w3.org/2000/01/rdf-schema#">\n${content}\n</rdf:RDF>`
const owlXml = (content: string) =>
  `<Ontology xmlns="http://www.w3.org/2002/07/owl#">\n${content}\n</Ontology>`

/** Something said about a class; the attributes tell the value. */
const value = (attributes: string) =>
  rdfXml(`<owl:Class rdf:about="a">\n<rdfs:seeAlso ${attributes}/></owl:Class>`)

/**
 * Leaves out prefixes and the IRI of the ontology, which come from the builders and not from the
 * point of a case.
 */
const axiomsOf = (text: string): Axiom[] =>
  [...parseOntology(text).ontology.axioms()].filter(({ type }) => type !== "Prefix" && type !== "OntologyIri")
/**
 * Without declarations too, for cases in which only the use of a name matters.
 */
const statementsOf = (text: string) => axiomsOf(text).filter(({ type }) => type !== "Declaration")

// No format is given to `parseOntology`, so the content alone decides. A comment with “#” may
// begin both Turtle and functional syntax, and a comma after an object is enough to make N-Triples
// into Turtle. An empty text counts as Turtle, and a byte order mark or Windows line ends must not
// disturb the choice.
test.each([
  [`${prefixes}:a a owl:Class`, "turtle"],
  ['<u:a> <u:b> <u:c> .\n<u:a> <u:b> "c"@en .', "ntriples"],
  ["# a comment\n<u:a> <u:b> <u:c> , <u:d> .", "turtle"],
  [rdfXml(""), "rdfxml"],
  [`<!-- hi -->\n${owlXml("")}`, "owlxml"],
  ['{ "@context": {} }', "jsonld"],
  ["# x\nPrefix(:=<u:>)\nOntology()", "functional"],
  ["\ufeff# x\r\n# y\r\n\r\nPrefix(:=<u:>)\r\nOntology()", "functional"],
  ["Prefix: : <u:>\nOntology:", "manchester"],
  ["", "turtle"],
  ["[ <u:a> <u:b> ] .", "turtle"],
])("recognizes %j as %s", (text, format) => {
  // The first case is the one that ends with “owl:Class”; it gets the full stop that its statement
  // still needs.
  expect(parseOntology(text.endsWith("owl:Class") ? `${text} .` : text).format).toBe(format)
})

test.each([
  [`${prefixes}:a a owl:Class ;\n  :b "open .\n`, "This text has no closing quote (line 4, column 6)"],
  [
    `${prefixes}<<<<<<< HEAD\n:a :b 1 .\n=======\n:a :b 2 .\n>>>>>>> 4f2a`,
    /^Git could not merge.*\(line 3, column 1\)$/,
  ],
  [`${prefixes}:a zoo:b :c .`, "The prefix of “zoo:b” is not declared (line 3, column 4)"],
  [`${prefixes}:a :b :c\n:d :e :f .`, "Expected “.” instead of “:d” (line 4, column 1)"],
  [
    `${prefixes}:a :b <http://x.org/a b> .`,
    "An IRI cannot hold blanks, quotes or braces (line 3, column 22)",
  ],
  [
    `${prefixes}{ :a :b :c } => { :d :e :f } .`,
    "Formulas in braces are no part of an ontology (line 3, column 1)",
  ],
  [rdfXml("<owl:Class>\n</owl:Klass>"), "“</owl:Klass>” closes “<owl:Class>” (line 5, column 1)"],
  [rdfXml('<zoo:Cat rdf:about="a"/>'), /^The prefix of “zoo:Cat” is not declared \(line 4/],
  [owlXml("<SubClassOf>\n<Class IRI='a'/></SubClassOf>"), /^“SubClassOf” lacks a part \(line 2/],
  [rdfXml('<owl:Class rdf:about="a"\n rdf:nodeID="b"/>'), /^“rdf:about” and “rdf:nodeID” exclude.*line 5/],
  [value('rdf:nodeID="a" rdf:resource="b"'), /^“rdf:nodeID” and “rdf:resource” exclude.*line 5/],
  [value('rdf:parseType="Resource" rdf:resource="b"'), /^“rdf:parseType” and “rdf:resource” exclude/],
  [value('rdf:parseType="Literal" rdfs:label="b"'), /^“rdf:parseType” and “rdfs:label” exclude/],
  [value('rdf:nodeID="a b"'), /^“a b” is no name for “rdf:nodeID” \(line 5, column 27\)$/],
  [value('xml:lang="English (US)"'), /^“English \(US\)” is no language tag.*line 5/],
  [value('xml:lang="en&quot;>&lt;x/>"'), /is no language tag.*line 5/],
  [value('note="b"'), /^The attribute “note” has no prefix \(line 5/],
  [value('rdf:li="b"'), /^There is no attribute “rdf:li” here \(line 5/],
  [value('rdf:bagID="b"'), /^There is no attribute “rdf:bagID” here/],
  [rdfXml('<owl:Class rdf:aboutEach="a"/>'), /^There is no attribute “rdf:aboutEach” here/],
  [
    rdfXml("<owl:Class>\n<rdf:about>a</rdf:about></owl:Class>"),
    "There is no element “rdf:about” here (line 5, column 1)",
  ],
  [rdfXml("<rdf:Seq><rdf:1>a</rdf:1></rdf:Seq>"), /^A name cannot begin like “rdf:1” \(line 4/],
  [rdfXml('<Klass rdf:about="a"/>'), "The element “Klass” has no namespace (line 4, column 1)"],
  [rdfXml('<owl:Class rdf:ID="a"/><owl:Class rdf:ID="a"/>'), /^Two things have the ID “a” \(line 4/],
  [`${prefixes}:a :b "5"^owl:real .`, "Only “^^” and a datatype can follow a text (line 3, column 10)"],
  [`${prefixes}"a" :b :c .`, "Nothing can be said about a text or number (line 3, column 1)"],
  [`${prefixes}true :b :c .`, "Nothing can be said about a text or number (line 3, column 1)"],
  [`${prefixes}:a true :c .`, "Expected a name instead of “true” (line 3, column 4)"],
  [`${prefixes}:a :b :caf\\u00E9 .`, "Unknown escape “\\u” (line 3, column 11)"],
  [`${prefixes}:a :b :c/d .`, "In a name “/” needs a backslash before it (line 3, column 9)"],
  [`${prefixes}:a :b "x\\uD83D" .`, "This is half a letter (line 3, column 9)"],
  ["Prefix(:=<u:>)\nOntology(\nSubClassOf(:a :b :c))", "Expected “)” instead of “:c” (line 3, column 18)"],
  ['Ontology(\nSubClassOf(<u:a> "b"))', "Expected a class here (line 2, column 18)"],
  [
    "Ontology(\nDataPropertyAssertion(<u:p> <u:a> <u:b>))",
    "Expected a text or number here (line 2, column 35)",
  ],
  [
    owlXml(
      '<SubClassOf><Class IRI="u:a"/>\n<ObjectInverseOf><ObjectProperty IRI="u:p"/></ObjectInverseOf></SubClassOf>',
    ),
    /^Expected a class instead of “ObjectInverseOf” \(line 3/,
  ],
  [
    owlXml('<SubClassOf>\nClass IRI="u:a"/><Class IRI="u:b"/><Class IRI="u:c"/></SubClassOf>'),
    /^An element is expected instead of “Class IRI="u:a"\/>”/,
  ],
  [owlXml("stray"), "An element is expected instead of “stray”"],
  ["Prefix: : <u:>\nOntology:\nClass: :A\n  SubClassOf: eats some", /\(line 4, column \d+\)$/],
  [owlXml("<Declaration><IRI>u:a</IRI></Declaration>"), "A declaration names an entity (line 2, column 13)"],
  [
    owlXml(`<Declaration>${"<Class IRI='u:a'/>".repeat(2)}</Declaration>`),
    "names one entity (line 2, column",
  ],
  ["\x89PNG\r\n\x1a\n\0\0\0\rIHDR", /^This file is no text/],
  ["\0".repeat(99), /^This file is damaged.* \(line 1, column 1\)/],
  [`${prefixes}:a :b :c .\n\0\0`, /^This file is damaged.* \(line 4/],
  ['{ "name": "package", "version": 1 }', /^This is no ontology/],
  ['<svg xmlns="http://www.w3.org/2000/svg" width="9"><path d="M0 0"/></svg>', /root element is “svg”/],
  ['{\n"@id": "u:a",\n"u:b" "c" }', /\(line 3, column \d+\)$/],
  ['{\n"@graph": [\n{ "@id": "u:a" },\n{ "@id": 5 }\n] }', /\(line 4, column 1\)$/],
  ['{ "@id": "u:a", "u:b": [\n"x",\n{ "@value": { "x": 1 } }] }', /\(line 3, column 1\)$/],
  ['{ "@id": "u:a", "u:b":\n{ "@value": "x", "@language": "a b" } }', /^“a b” is no language tag.*\(line 2/],
  [
    '[{ "@id": "u:g", "@graph": { "@id": "u:a", "u:b": "x" } },\n{ "@id": "u:h", "@graph": { "@id": "u:a", "u:b": "x" } }]',
    /^The graph “u:g” has a name, which an ontology cannot keep.*line 1, column 11/,
  ],
])("a faulty text is refused with the place of the fault: %j", (text, message) => {
  // A string has to be a part of the message, while a pattern may leave out the column or the
  // wording between. The format is not given here either, so a broken text must still be
  // recognized well enough to get the message of its own syntax.
  expect(() => parseOntology(text)).toThrow(message)
})

// Most of these texts open brackets or elements and never close them. The refusal must therefore
// come from the depth itself, before the missing end is noticed.
test.each<[string, (depth: number) => string]>([
  ["Turtle", depth => `${prefixes}:a :b ${"[ :b ".repeat(depth)}`],
  ["lists", depth => `${prefixes}:a :b ${"(".repeat(depth)}`],
  ["XML", depth => rdfXml("<owl:Class><rdfs:subClassOf>".repeat(depth))],
  ["OWL/XML", depth => owlXml(`<SubClassOf>${"<ObjectComplementOf>".repeat(depth)}`)],
  ["functional syntax", depth => `Ontology(SubClassOf(<u:a> ${"ObjectComplementOf(".repeat(depth)}`],
  ["Manchester syntax", depth => `Ontology:\nClass: <u:a>\n SubClassOf: ${"(".repeat(depth)}`],
  ["JSON", depth => `${'{ "u:b": '.repeat(depth)}1${"}".repeat(depth)}`],
])("deeply nested %s is refused quickly", (_, text) => {
  // The wording matters: an overflow of the call stack would throw as well, but with another
  // message.
  const refuse = (depth: number) => expect(() => parseOntology(text(depth))).toThrow("too deeply")
  expect(growth(refuse, 200_000)).toBeLessThan(10)
})

/**
 * Entity a is “ha”, and each of the 15 others repeats the one before it ten times. Thus b has 20
 * characters, c has 200, and p would have 2 × 10^15, all from a doctype of little more than 700
 * characters.
 */
const laughs = `<!DOCTYPE rdf:RDF [ <!ENTITY a "ha"> ${Array.from("bcdefghijklmnop", (name, index) => `<!ENTITY ${name} "${`&${"abcdefghijklmnop"[index]};`.repeat(10)}">`).join(" ")} ]>`

// The second case has no nesting: one entity of 1999 characters, used 100,000 times, would make
// almost 200 million characters out of some 300,000. A limit on entities within entities would not
// catch it; the whole length has to count.
test.each([
  ["that grow", rdfXml("<owl:Class rdf:about='&p;'/>", laughs)],
  [
    "used without end",
    rdfXml(
      `<rdfs:comment>${"&a;".repeat(100_000)}</rdfs:comment>`,
      `<!DOCTYPE rdf:RDF [ <!ENTITY a "${"x".repeat(1999)}"> ]>`,
    ),
  ],
])("entities %s are refused", (_, text) => {
  expect(() => parseOntology(text)).toThrow("too long")
})

test("expressions told by a long chain of nodes stay data", () => {
  // Each node is the complement of the next one, so as a class expression this would be nested
  // 5000 deep. In Turtle the statements stand side by side, and no bracket shows the depth.
  const chain = Array.from({ length: 5000 }, (_, index) => `_:n${index} owl:complementOf _:n${index + 1} .`)
  const axioms = axiomsOf(`${prefixes}:a owl:equivalentClass _:n0 .\n${chain.join("\n")}`)
  // The 5000 links and the statement about `:a`. None may be lost or joined, and all of them have
  // to stay triples, the first one included.
  expect(axioms).toHaveLength(5001)
  expect(new Set(axioms.map(({ type }) => type))).toEqual(new Set(["Triple"]))
})

// Turtle is not among these formats because it takes a control character within a text, as a later
// test shows, and the broken text below would be no fault there.
test.each(["functional", "manchester", "obo", "rdfxml"] as const)(
  "%s: a text that is read in pieces is read as a whole, and its faults are found",
  format => {
    const ontology = Ontology.of()
    for (let index = 0; index < 3000; index++) {
      const iri = x(`C${index}`)
      // “é” with its quotes and the blank has 4 characters but 9 bytes, so a border between pieces
      // can fall inside a letter. The lengths run from 0 to 499 repetitions, six times over, which
      // makes about 6.7 MB of values.
      const value = { value: `${"“é” ".repeat(index % 500)}${index}` }
      ontology.add({ type: "Declaration", kind: "Class", entity: iri })
      ontology.add({ type: "AnnotationAssertion", property: rdfs("label"), subject: iri, value })
    }
    const text = ontologyText(ontology, format)
    const read = parseOntology(Buffer.from(text)).ontology
    // Looks at `removed` alone: no axiom of the first ontology may be missing after reading.
    expect(differenceOf(ontology, read).removed).toEqual([])
    // The highest index, searched from the end, so the fault lies as far back as possible and
    // earlier pieces have been read by then.
    const last = text.lastIndexOf("2999")
    // The part before the fault, split at its line breaks, has as many pieces as the number of the
    // line, counted from 1.
    const line = text.slice(0, last).split("\n").length
    // U+0001 is not allowed in XML 1.0, not even as a reference, and the three other formats have
    // to refuse it too.
    const broken = `${text.slice(0, last)}\u0001${text.slice(last)}`
    expect(() => parseOntology(Buffer.from(broken))).toThrow(`line ${line}`)
  },
)

test("a text of 10 MB in one value is read in a thread and comes back whole", async () => {
  const value = "x".repeat(10_000_000)
  const { ontology } = await readOntology(`${prefixes}:a :b "${value}" .`)
  const [axiom] = ontology.axioms("AnnotationAssertion")
  expect(axiom?.value).toEqual({ value })
  // Without the closing quote the text runs to its end, yet the fault is reported where it opens:
  // behind “:a :b ”, in column 7. Line and column have to survive the way back from the thread.
  await expect(readOntology(`${prefixes}:a :b "${value}`)).rejects.toThrow(
    "no closing quote (line 3, column 7)",
  )
})

/**
 * The test above uses this name inside its callback, which runs after the module has been
 * evaluated. Tables of cases are built at once, so they may use it only below this line.
 */
const x = (name: string) => `http://x.org/#${name}`

test("reads what older and other tools write", () => {
  const doctype = '<!DOCTYPE rdf:RDF [ <!ENTITY x "http://x.org/#"> ]>'
  // Three spellings lead to the same namespace: `rdf:ID` adds “#” and the name to the base,
  // “#Drink” is a reference to the base, and “&x;” is an entity with the namespace in it. The
  // intersection stands directly on the class, without `owl:equivalentClass`, and has to become an
  // equivalence.
  const text = rdfXml(
    `<owl:Ontology rdf:about=""/>
     <owl:Class rdf:ID="Wine"><rdfs:label xml:lang="en">Wine</rdfs:label>
       <owl:intersectionOf rdf:parseType="Collection"><owl:Class rdf:about="#Drink"/><owl:Class rdf:about="&x;Grapes"/></owl:intersectionOf>
     </owl:Class>`,
    doctype,
  )
  const class_ = (name: string): Axiom => ({ type: "Declaration", kind: "Class", entity: x(name) })
  // The order is compared too: axioms with the class itself come first, then the classes named
  // inside, and the equivalence at the end.
  expect(axiomsOf(text)).toEqual([
    class_("Wine"),
    {
      type: "AnnotationAssertion",
      property: "http://www.w3.org/2000/01/rdf-schema#label",
      subject: x("Wine"),
      value: { value: "Wine", language: "en" },
    },
    class_("Drink"),
    class_("Grapes"),
    {
      type: "EquivalentClasses",
      classes: [x("Wine"), { type: "ObjectIntersectionOf", operands: [x("Drink"), x("Grapes")] }],
    },
  ])
  const assertion = (subject: string, target: string): Axiom => ({
    type: "ObjectPropertyAssertion",
    property: x("knows"),
    subject: x(subject),
    target: x(target),
  })
  // “:c is :knows of :d” says the statement backwards, so d is the subject and c the target. “=”
  // is short for `owl:sameAs`.
  expect(
    axiomsOf(`${prefixes}:knows a owl:ObjectProperty . :a :knows :b . :c is :knows of :d . :e = :f .`),
  ).toEqual([
    { type: "Declaration", kind: "ObjectProperty", entity: x("knows") },
    assertion("a", "b"),
    assertion("d", "c"),
    { type: "SameIndividual", individuals: [x("e"), x("f")] },
  ])
})

test("an undeclared property is what the text uses it as", () => {
  // Nothing declares `:p`; the filler is the hint. A class makes it an object property, a datatype
  // a data property.
  const restriction = (filler: string) =>
    `[ a owl:Restriction ; owl:onProperty :p ; owl:someValuesFrom ${filler} ]`
  const kinds = (filler: string, value: string) =>
    statementsOf(`${prefixes}@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
      :A rdfs:subClassOf ${restriction(filler)} . :a :p ${value} .`).map(({ type }) => type)
  expect(kinds(":B", ":b")).toEqual(["SubClassOf", "ObjectPropertyAssertion"])
  expect(kinds("<http://www.w3.org/2001/XMLSchema#integer>", "5")).toEqual([
    "SubClassOf",
    "DataPropertyAssertion",
  ])
  // Without a restriction nothing tells the kind of `:p`, and the statement remains an annotation.
  expect(statementsOf(`${prefixes}:a :p :b .`).map(({ type }) => type)).toEqual(["AnnotationAssertion"])
})

test("citations need no declared prefixes", () => {
  // Declared are at most the prefixes of the builders; `prov`, `dc` and, outside of the RDF/XML,
  // `xsd` are used without a declaration. The three texts say the same in Turtle, RDF/XML and
  // Manchester syntax.
  const texts = [
    `${prefixes}<urn:citation:AB1> a owl:NamedIndividual ,\n prov:Entity ;\n dc:title "T" ;\n dc:date "2021"^^xsd:gYear .`,
    rdfXml(
      '<owl:NamedIndividual rdf:about="urn:citation:AB1"><rdf:type rdf:resource="http://www.w3.org/ns/prov#Entity"/><dc:title>T</dc:title><dc:date rdf:datatype="http://www.w3.org/2001/XMLSchema#gYear">2021</dc:date></owl:NamedIndividual>',
    ),
    'Ontology:\n\n# Citation: T\nIndividual: <urn:citation:AB1>\n    Types: prov:Entity\n    Annotations:\n        dc:title "T",\n        dc:date "2021"^^xsd:gYear\n',
  ]
  const [first, ...others] = texts.map(statementsOf)
  // One type and two annotations; the individual itself is a declaration and is left out. Without
  // this number, three texts that were all read as empty would pass as equal.
  expect(first).toHaveLength(3)
  for (const other of others) expect(other).toEqual(first)
})

/**
 * Strings become UTF-8 and a number becomes one single byte, so a text can hold bytes that are not
 * valid UTF-8.
 */
const bytes = (...parts: readonly (string | number)[]) =>
  Buffer.concat(parts.map(part => Buffer.from(typeof part === "string" ? part : [part])))

// In the second case a single wrong byte must not turn the whole text into an older encoding, or
// “日本” would be spoiled. For the declared encoding, `slice(22, -10)` cuts off the first line of
// `rdfXml`, 21 characters and a line break, and the closing “</rdf:RDF>” of 10, so that another
// declaration and more content can be put around the rest. Lone carriage returns count as line
// ends, also within a long text.
test.each([
  ["an older encoding", Buffer.from(`${prefixes}:a :b "Café" .`, "latin1"), "Café"],
  [
    "a stray byte in UTF-8",
    bytes(`${prefixes}:a :b "Straße für 日本, Caf`, 0xe9, '" .'),
    "Straße für 日本, Café",
  ],
  ["quotes and dashes of Windows", bytes(`${prefixes}:a :b "`, 0x93, "x", 0x94, 0x96, 0x80, '" .'), "“x”–€"],
  [
    "a declared encoding",
    bytes(
      '<?xml version="1.0" encoding="windows-1252"?>',
      rdfXml("").slice(22, -10),
      '<rdf:Description rdf:about="a"><rdfs:label>',
      0x80,
      "</rdfs:label></rdf:Description></rdf:RDF>",
    ),
    "€",
  ],
  [
    "lines as on old Macintosh computers",
    Buffer.from(`# hi\r${prefixes.replaceAll("\n", "\r")}:a :b """x\ry""" .\r\n`),
    "x\ny",
  ],
  ["UTF-16", Buffer.from(`\ufeff${prefixes}:a :b "日本" .`, "utf16le"), "日本"],
])("%s is read letter by letter", (_, text, value) => {
  const [axiom] = parseOntology(text).ontology.axioms("AnnotationAssertion")
  expect(axiom?.value).toEqual({ value })
})

// In an attribute the line break and the tab become a blank each, while “&#10;” stays a line
// break: hence two blanks between a and b. In the entity `and`, “&#38;” is replaced when the
// entity is defined, which leaves “&amp;”; used inside `both`, it ends as a plain “&”. In JSON,
// “note” has no meaning without a context, and what is said about C below it goes as well.
test.each([
  [
    "attributes without the prefix of RDF",
    rdfXml(
      '<owl:Class about="#A"><rdfs:seeAlso resource="#B"/></owl:Class><rdf:Description ID="C" type="#A"/>',
    ),
    ["seeAlso(A B)", "type(C A)"],
  ],
  [
    "an IRI with blanks",
    rdfXml('<owl:Class rdf:about=" http://x.org/#a b\n"><rdfs:seeAlso rdf:resource="#{c}"/></owl:Class>'),
    ["seeAlso(a%20b %7Bc%7D)"],
  ],
  [
    "a language as in file names",
    rdfXml('<owl:Class rdf:about="#A"><rdfs:label xml:lang="en_US">a</rdfs:label></owl:Class>'),
    ['label(A "a"@en-US)'],
  ],
  [
    "entities that hold entities, and broken lines in attributes",
    rdfXml(
      '<owl:Class rdf:about="#A" rdfs:label="a\n\tb&#10;c"><rdfs:comment>&both;</rdfs:comment></owl:Class>',
      '<!DOCTYPE rdf:RDF [ <!ENTITY both "a &and; b"> <!ENTITY and "&#38;amp;"> ]>',
    ),
    ['label(A "a  b\nc")', 'comment(A "a & b")'],
  ],
  [
    "markup that uses the namespaces of its text",
    rdfXml(
      '<owl:Class rdf:about="#A"><rdfs:label rdf:parseType="Literal"><rdfs:b>"a"</rdfs:b></rdfs:label></owl:Class>',
    ),
    [`label(A "<rdfs:b xmlns:rdfs="${rdfs("")}">"a"</rdfs:b>"^^XMLLiteral)`],
  ],
  [
    "a prefix of Manchester syntax that is declared as in functional syntax",
    'Prefix: ex:=<http://x.org/#>\nOntology:\nClass: ex:A\n Annotations: rdfs:label "a"',
    ['label(A "a")'],
  ],
  ["two halves of a letter", `${prefixes}:A :b "\\uD83D\\uDE00" .`, ['b(A "😀")']],
  [
    "a key without a meaning, and all below it",
    '{ "@id": "http://x.org/#A", "http://x.org/#b": "x", "note": { "@id": "http://x.org/#C", "http://x.org/#b": "y" } }',
    ['b(A "x")'],
  ],
  [
    "the language within a plain literal",
    'Ontology(AnnotationAssertion(<http://x.org/#b> <http://x.org/#A> "cat@en"^^rdf:PlainLiteral) AnnotationAssertion(<http://x.org/#b> <http://x.org/#A> "a@b.c"^^rdf:PlainLiteral))',
    ['b(A "cat"@en)', 'b(A "a@b.c")'],
  ],
  ["a control character in a text", `${prefixes}:A :b "x\u0001" .`, ['b(A "x\u0001")']],
])("%s: read as it is meant", (_, text, expected) => {
  // Cuts up to the last “#” or “/”, so “#a%20b” is shown as “a%20b” and the datatypes appear
  // without their namespace.
  const short = (name: unknown) => String(name).replace(/^.*[#/]/, "")
  // Shows types and annotations only; axioms of another type are passed over and would not make a
  // case fail.
  const said = statementsOf(text).flatMap(axiom => {
    if (axiom.type === "ClassAssertion") return [`type(${short(axiom.individual)} ${short(axiom.class)})`]
    if (axiom.type !== "AnnotationAssertion") return []
    const { property, subject, value } = axiom
    const tag = typeof value === "string" || !value.language ? "" : `@${value.language}`
    const type = typeof value === "string" || !value.datatype ? "" : `^^${short(value.datatype)}`
    return [
      `${short(property)}(${short(subject)} ${typeof value === "string" ? short(value) : `"${value.value}"${tag}${type}`})`,
    ]
  })
  expect(said).toEqual(expected)
})

/** A restriction as older programs lay it out. */
const oneOnALine = rdfXml(
  `<owl:Class rdf:about="#A"><rdfs:subClassOf><owl:Restriction><owl:onProperty rdf:resource="#p"/><owl:minCardinality>
     2
   </owl:minCardinality></owl:Restriction></rdfs:subClassOf></owl:Class><owl:ObjectProperty rdf:about="#p"/>`,
)

// In the first case “id:” has nothing behind its colon, so it is the IRI of the prefix itself,
// used as a property and as a class. In the last one the namespace “o#” is resolved against the
// base of the root, which gives “b/o#A”, although the element has a base of its own; that base,
// “b/o” below “b/”, counts for its “#a” and gives “b/b/o#a”.
test.each<[what: string, text: string, expected: string[]]>([
  [
    "a prefix that is a whole name",
    'Prefix: id: <http://x.org/#id>\nPrefix: : <http://x.org/#>\nOntology:\n Annotations: id: "X"\nAnnotationProperty: id:\nClass: A\n Annotations: id: "Y"\n SubClassOf: p max 2 id:',
    [
      'Annotation(:id "X")',
      'AnnotationAssertion(:id :A "Y")',
      "SubClassOf(:A ObjectMaxCardinality(2 :p :id))",
    ],
  ],
  ["a number on a line of its own", oneOnALine, ["SubClassOf(:A ObjectMinCardinality(2 :p))"]],
  [
    "a namespace in relation to the base",
    rdfXml('<o:A rdf:about="#a" xml:base="b/o"/>', "", 'xmlns:o="o#" xml:base="http://x.org/b/"'),
    ["ClassAssertion(<http://x.org/b/o#A> <http://x.org/b/b/o#a>)"],
  ],
])("%s counts", (_, text, expected) => {
  // Names of the test namespace get a colon, others stay full IRIs in angle brackets, so a wrongly
  // resolved base is seen in the result.
  const { axiom, annotation } = functionalWriter({
    shorten: iri => (iri.startsWith(x("")) ? iri.replace(x(""), ":") : undefined),
  })
  const said = statementsOf(text).map(each =>
    each.type === "OntologyAnnotation" ? annotation(each) : isOwlAxiom(each) ? axiom(each) : each.type,
  )
  expect(said).toEqual(expected)
})

/**
 * Has no `xml:base`, so `rdf:ID` can only be resolved with the address that the text came from.
 */
const profile =
  '<rdf:RDF xmlns="http://xmlns.com/foaf/0.1/" xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><Person rdf:ID="me"/></rdf:RDF>'

test.each([
  profile,
  "<#me> a <http://xmlns.com/foaf/0.1/Person> .",
  '{ "@id": "#me", "@type": "http://xmlns.com/foaf/0.1/Person" }',
  "Ontology(ClassAssertion(<http://xmlns.com/foaf/0.1/Person> <#me>))",
  "Ontology:\nIndividual: <#me>\n Types: <http://xmlns.com/foaf/0.1/Person>",
])("references belong to the address that a text comes from: %s", text => {
  const personIn = (address: string) => {
    // The format stays undefined and is recognized from the text; only the address is handed over.
    const [axiom] = parseOntology(text, undefined, address).ontology.axioms("ClassAssertion")
    return axiom?.individual
  }
  expect([personIn("http://x.org/o.ttl"), personIn("")]).toEqual(["http://x.org/o.ttl#me", "file:///#me"])
})

// The label written as an attribute inherits the language just like the element. An empty
// `xml:lang` ends the inheritance, and that text has no language at all.
test("the language of the root element holds for all texts below", () => {
  const text = rdfXml(
    `<owl:Class rdf:about="#A" rdfs:label="a"><rdfs:comment>b</rdfs:comment><rdfs:comment xml:lang="">c</rdfs:comment></owl:Class>`,
    "",
    'xml:base="http://x.org/" xml:lang="de"',
  )
  expect([...parseOntology(text).ontology.axioms("AnnotationAssertion")].map(({ value }) => value)).toEqual([
    { value: "a", language: "de" },
    { value: "b", language: "de" },
    { value: "c" },
  ])
})

// The empty third argument of `rdfXml` takes away its usual base. Each text says the same three
// things about the document itself, so one expectation serves for all formats.
test.each([
  "<> rdfs:seeAlso <>, <#a>, <b.ttl> .",
  rdfXml(
    '<rdf:Description rdf:about=""><rdfs:seeAlso rdf:resource=""/><rdfs:seeAlso rdf:resource="#a"/><rdfs:seeAlso rdf:resource="b.ttl"/></rdf:Description>',
    "",
    "",
  ),
  `{ "@id": "", "${rdfs("seeAlso")}": [{ "@id": "" }, { "@id": "#a" }, { "@id": "b.ttl" }] }`,
  "Ontology(AnnotationAssertion(rdfs:seeAlso <> <>) AnnotationAssertion(rdfs:seeAlso <> <#a>) AnnotationAssertion(rdfs:seeAlso <> <b.ttl>))",
])("references without a base mean the same in every format: %s", text => {
  // The Turtle case alone begins with “<>”; it gets the declaration of `rdfs` here, on the same
  // line as its statement.
  const { ontology } = parseOntology(text.startsWith("<>") ? `@prefix rdfs: <${rdfs("")}> . ${text}` : text)
  const links = [...ontology.axioms("AnnotationAssertion")].map(({ subject, value }) => [subject, value])
  expect(links).toEqual(["", "#a", "b.ttl"].map(end => ["file:///", `file:///${end}`]))
})

// A dot also ends a statement in Turtle, so the reader must not stop after the “a” of “a.b:x”.
test("a prefix may hold a dot", () => {
  expect(statementsOf("@prefix a.b: <http://x.org/#> . a.b:x a.b:y a.b:z .")).toEqual([
    { type: "AnnotationAssertion", property: x("y"), subject: x("x"), value: x("z") },
  ])
})

// The names are joined to the base as they stand, not resolved like references: those rules would
// make “/One” replace the path “/a”, but here it goes on behind it. The one exception is the “#”,
// which is not doubled when the base ends with it and the name begins with it.
test.each([
  ["http://x.org/a#", "One", "http://x.org/a#One"],
  ["http://x.org/a#", "#One", "http://x.org/a#One"],
  ["http://x.org/a", "#One", "http://x.org/a#One"],
  ["http://x.org/a", "/One", "http://x.org/a/One"],
  ["http://x.org/a", ".owl#One", "http://x.org/a.owl#One"],
])("OWL/XML: the name with which the base %s goes on with %s", (base, written, expected) => {
  const text = owlXml(`<Declaration><Class IRI="${written}"/></Declaration>`)
  // “$&” stands for the text that was found, so the attribute is added right behind “<Ontology ”.
  const { ontology } = parseOntology(text.replace("<Ontology ", `$&xml:base="${base}" `))
  expect([...ontology.entities("Class")]).toEqual([expected])
})
