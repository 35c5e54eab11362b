/*
 * Checks reading and writing of OBO text by sending ontologies through the parser and the writer
 * and comparing what comes out with what went in. Single lines are parsed inside a small frame,
 * and the axiom that they add is compared in shortened functional syntax; whole files are written
 * and parsed again, with differenceOf telling what was added or removed. Axioms that OBO has no
 * words for are kept in "owl-axioms" header lines, so many tests look for that word to see whether
 * a statement got a line of its own or fell back to the header.
 */
import { expect, test } from "vitest"
import { isOwlAxiom } from "../axioms.ts"
import { differenceOf } from "../differenceOf.ts"
import { ontologyText } from "../ontologyText.ts"
import { parseOntology } from "../parseOntology.ts"
import { TextBuilder } from "../TextBuilder.ts"
import { functionalWriter } from "../writeFunctional.ts"
import { writeObo } from "./writeObo.ts"

const short = functionalWriter({ shorten: iri => iri.replace(/^.*?(?:#_?|\/)(?=[^/#]*$)/, "") })

/** What a line adds to a frame, in functional syntax. */
function meaningOf(frame: string, line: string): string[] {
  // The same file is parsed without and with the line, so that the frame's own axioms cancel out.
  // The Typedef at the end gives part_of a cross reference, which is why the expected axioms name
  // BFO_0000050 and not a name of the ontology's own.
  const [without, withLine] = ["", `${line}\n`].map(
    text =>
      parseOntology(`ontology: x\n\n${frame}\n${text}\n[Typedef]\nid: part_of\nxref: BFO:0000050\n`).ontology,
  )
  // Instance frames are asked for by the third argument, which is true just for rows that use the
  // instance frame.
  const body = new TextBuilder()
  const said = body.behind(writeObo(withLine!, body, frame === instance)).toString()
  // The line has to come back letter for letter, so each row must be spelled the way the writer
  // spells it, with qualifiers and sources in its order.
  expect(said.split("\n")).toContain(line)
  // Without this, an axiom could survive in the header and the row would still find nothing
  // missing.
  expect(said).not.toContain("owl-axioms")
  // Declarations are left out, and so are labels of anything but GO_1, since a line may bring them
  // along for the other things that it mentions.
  return differenceOf(without!, withLine!)
    .added.filter(isOwlAxiom)
    .map(axiom => short.axiom(axiom))
    .filter(text => !/^Declaration|^AnnotationAssertion\(label (?!GO_1)/.test(text))
}

/**
 * All three frames share the id GO:1, so expected axioms speak of GO_1 whatever kind of thing it
 * is.
 */
const term = "[Term]\nid: GO:1"
const relation = "[Typedef]\nid: GO:1"
const instance = "[Instance]\nid: GO:1"

// Each row has a frame, a line and the one axiom that the line must add; a second axiom fails the
// row as well. The pairs also fix how equal meanings are spelled: {maxCardinality="0"} is read as
// "only not GO:2", an ObjectAllValuesFrom over a complement, and restrictionOf has to turn just
// that shape back into the same qualifier.
test.each([
  [term, "name: a\\! b \\{c}", 'AnnotationAssertion(label GO_1 "a! b {c}")'],
  [term, 'name: Biene {xml:lang="de"}', 'AnnotationAssertion(label GO_1 "Biene"@de)'],
  [term, "namespace: process", 'AnnotationAssertion(hasOBONamespace GO_1 "process")'],
  [
    term,
    'def: "a \\"b\\"\\nc" [GOC:x, http://x.org/a\\,b, PMID:1 "a paper"]',
    'AnnotationAssertion(Annotation(hasDbXref "GOC:x") Annotation(hasDbXref "http://x.org/a,b") Annotation(Annotation(label "a paper") hasDbXref "PMID:1") IAO_0000115 GO_1 "a \\"b\\"\nc")',
  ],
  [
    term,
    'synonym: "b" NARROW abbr [GOC:x] {source="me"}',
    'AnnotationAssertion(Annotation(source "me") Annotation(hasSynonymType abbr) Annotation(hasDbXref "GOC:x") hasNarrowSynonym GO_1 "b")',
  ],
  [term, 'xref: EC:1 "one"', 'AnnotationAssertion(Annotation(label "one") hasDbXref GO_1 "EC:1")'],
  [term, "subset: slim", "AnnotationAssertion(inSubset GO_1 slim)"],
  [term, 'property_value: rdfs:seeAlso "5" xsd:integer', 'AnnotationAssertion(seeAlso GO_1 "5"^^integer)'],
  [term, "property_value: rdfs:seeAlso GO:2", "AnnotationAssertion(seeAlso GO_1 GO_2)"],
  [term, "is_obsolete: true", 'AnnotationAssertion(deprecated GO_1 "true"^^boolean)'],
  [term, "replaced_by: GO:2", "AnnotationAssertion(IAO_0100001 GO_1 GO_2)"],
  [term, 'is_a: GO:2 {is_inferred="true"}', 'SubClassOf(Annotation(is_inferred "true") GO_1 GO_2)'],
  [term, 'is_a: GO:2 {IAO:0000116="why"}', 'SubClassOf(Annotation(IAO_0000116 "why") GO_1 GO_2)'],
  [
    term,
    'is_a: GO:2 {http://purl.org/dc/terms/source="me"}',
    'SubClassOf(Annotation(source "me") GO_1 GO_2)',
  ],
  [term, "is_a: http://x.org/a#B", "SubClassOf(GO_1 B)"],
  [term, "is_a: X:a#b/c", "SubClassOf(GO_1 X_a%23b%2Fc)"],
  [term, "is_a: a#b", "SubClassOf(GO_1 a%23b)"],
  [term, "is_a: X:a_b", "SubClassOf(GO_1 a_b)"],
  [
    term,
    'is_a: GO:2 {gci_relation="part_of", gci_filler="GO:3"}',
    "SubClassOf(ObjectIntersectionOf(GO_1 ObjectSomeValuesFrom(BFO_0000050 GO_3)) GO_2)",
  ],
  [term, "equivalent_to: GO:2", "EquivalentClasses(GO_1 GO_2)"],
  [term, "disjoint_from: GO:2", "DisjointClasses(GO_1 GO_2)"],
  [term, "relationship: part_of GO:2", "SubClassOf(GO_1 ObjectSomeValuesFrom(BFO_0000050 GO_2))"],
  [
    term,
    'relationship: part_of GO:2 {all_only="true"}',
    "SubClassOf(GO_1 ObjectAllValuesFrom(BFO_0000050 GO_2))",
  ],
  [
    term,
    'relationship: part_of GO:2 {minCardinality="1", maxCardinality="3"}',
    "SubClassOf(GO_1 ObjectIntersectionOf(ObjectMinCardinality(1 BFO_0000050 GO_2) ObjectMaxCardinality(3 BFO_0000050 GO_2)))",
  ],
  [
    term,
    'relationship: part_of GO:2 {maxCardinality="0"}',
    "SubClassOf(GO_1 ObjectAllValuesFrom(BFO_0000050 ObjectComplementOf(GO_2)))",
  ],
  [relation, "is_a: part_of", "SubObjectPropertyOf(GO_1 BFO_0000050)"],
  [relation, "is_asymmetric: true", "AsymmetricObjectProperty(GO_1)"],
  [relation, "domain: GO:2", "ObjectPropertyDomain(GO_1 GO_2)"],
  [relation, "inverse_of: part_of", "InverseObjectProperties(GO_1 BFO_0000050)"],
  [relation, "transitive_over: part_of", "SubObjectPropertyOf(ObjectPropertyChain(GO_1 BFO_0000050) GO_1)"],
  [
    relation,
    "holds_over_chain: part_of GO:1",
    "SubObjectPropertyOf(ObjectPropertyChain(BFO_0000050 GO_1) GO_1)",
  ],
  [
    relation,
    "equivalent_to_chain: part_of GO:1",
    'SubObjectPropertyOf(Annotation(IAO_isReversiblePropertyChain "true") ObjectPropertyChain(BFO_0000050 GO_1) GO_1)',
  ],
  [instance, "instance_of: GO:2", "ClassAssertion(GO_2 GO_1)"],
  [instance, "relationship: part_of GO:2", "ObjectPropertyAssertion(BFO_0000050 GO_1 GO_2)"],
])("%s, %s", (frame, line, axiom) => expect(meaningOf(frame, line)).toEqual([axiom]))

/** Lines that only make sense in a whole file, and an axiom that they make. */
test.each([
  ['import: http://x.org/o {source="me"}', 'Annotation(Annotation(source "me") import o)'],
  [
    'subsetdef: slim "what for" {source="me"}',
    'AnnotationAssertion(Annotation(source "me") comment slim "what for")',
  ],
  [
    'synonymtypedef: abbr "short" EXACT {source="me"}',
    'AnnotationAssertion(Annotation(source "me") label abbr "short")',
  ],
  ["data-version: 5", 'Annotation(data-version "5")'],
  ["date: 1\ndate: 2", 'Annotation(date "2")'],
  ["ontology: a\nontology: b", 'Annotation(ontology "b")'],
  ["namespace-id-rule: * X:$sequence(7,1,9)$", 'Annotation(namespace-id-rule "* X:$sequence(7,1,9)$")'],
  [
    "namespace-id-rule: a\nnamespace-id-rule: b\ndefault-namespace: FlyBase miscellaneous CV ! all\n\n[Term]\nid: GO:1",
    'AnnotationAssertion(hasOBONamespace GO_1 "FlyBase miscellaneous CV")',
  ],
  ["[Term]\nid: GO:1\nalt_id: <free> text", 'AnnotationAssertion(hasAlternativeId GO_1 "<free> text")'],
  [
    'idspace: X http://x.org/ "what for" {source="me"}',
    'Annotation(Annotation(label "what for") Annotation(source "me") idspace "X")',
  ],
  ["idspace: : http://x.org/", undefined],
  [
    'logical-definition-view-relation: part_of\n\n[Term]\nid: GO:1\nintersection_of: GO:2 {source="me"}\nintersection_of: part_of GO:3',
    'EquivalentClasses(Annotation(source "me") GO_1 ObjectSomeValuesFrom(part_of ObjectIntersectionOf(GO_2 ObjectSomeValuesFrom(part_of GO_3))))',
  ],
  [
    '[Term]\nid: GO:1\nunion_of: GO:2 {source="me"}\nunion_of: GO:3',
    'EquivalentClasses(Annotation(source "me") GO_1 ObjectUnionOf(GO_2 GO_3))',
  ],
  [
    '[Term]\nid: GO:1\nintersection_of: GO:2 {source="me"}\nintersection_of: part_of GO:3 {source="me", source="you"}',
    'EquivalentClasses(Annotation(Annotation(seeAlso GO_2) Annotation(seeAlso GO_3) source "me") Annotation(Annotation(seeAlso GO_3) source "you") GO_1 ObjectIntersectionOf(GO_2 ObjectSomeValuesFrom(part_of GO_3)))',
  ],
  [
    '[Term]\nid: GO:1\nintersection_of: part_of GO:3\nintersection_of: GO:2 {source="me"}',
    'EquivalentClasses(Annotation(Annotation(seeAlso GO_2) source "me") GO_1 ObjectIntersectionOf(ObjectSomeValuesFrom(part_of GO_3) GO_2))',
  ],
  [
    '[Term]\nid: GO:1\nunion_of: GO:3\nunion_of: GO:2 {source="me"}',
    'EquivalentClasses(Annotation(Annotation(seeAlso GO_2) source "me") GO_1 ObjectUnionOf(GO_3 GO_2))',
  ],
  [
    '[Term]\nid: GO:1\nrelationship: never_in GO:2 {source="me"}\n\n[Typedef]\nid: never_in\nis_metadata_tag: true',
    'AnnotationAssertion(Annotation(source "me") never_in GO_1 GO_2)',
  ],
])("%s means %s, and comes back", (text, expected) => {
  // The rows start with header lines or with a frame, and both can follow the version line
  // directly.
  const { ontology } = parseOntology(`format-version: 1.4\n${text}\n`)
  const said = ontologyText(ontology, "obo")
  // The rows must be said in ordinary tags: neither as raw axioms nor with namespace-id-rule
  // spelled as a property's IRI.
  expect(said).not.toMatch(/owl-axioms|#namespace-id-rule/)
  // Both directions are compared, so a row fails when writing loses an axiom and also when reading
  // the result makes up a new one.
  const { added, removed } = differenceOf(ontology, parseOntology(said).ontology)
  expect([added, removed]).toEqual([[], []])
  // Prefixes have no functional text to compare here, so they are dropped before the rest is put
  // into words.
  const axioms = [...ontology.axioms()].filter(({ type }) => type !== "Prefix")
  // Annotations of the ontology itself go through another method of the writer than axioms do;
  // whatever is neither becomes an empty text, which matches no expected value.
  const texts = axioms.map(axiom =>
    axiom.type === "OntologyAnnotation"
      ? short.annotation(axiom)
      : isOwlAxiom(axiom)
        ? short.axiom(axiom)
        : "",
  )
  // A row without an expected axiom, such as an idspace with an odd prefix, must at least keep its
  // line as it was written.
  if (expected === undefined) expect(said).toContain(text)
  else expect(texts).toContain(expected)
})

test("what other programs skip or refuse in lines stands in the header, whole", () => {
  // Five statements have to go to the header: the annotation with an xsd:date, the one with an
  // xsd:gYear, and the three about the individual. Neither datatype belongs to OWL 2, which
  // propertyValue demands of a typed literal, while xsd:integer does and gets a line.
  const text = `Prefix(:=<http://x.org/>) Ontology(<http://x.org/o> Annotation(rdfs:seeAlso "2020-01-01"^^xsd:date)
    Declaration(Class(:A)) AnnotationAssertion(rdfs:seeAlso :A "2020"^^xsd:gYear) AnnotationAssertion(rdfs:seeAlso :A "5"^^xsd:integer)
    Declaration(NamedIndividual(:a)) ClassAssertion(:A :a) AnnotationAssertion(rdfs:label :a "a"))`
  const { ontology } = parseOntology(text)
  const said = ontologyText(ontology, "obo")
  // A blank line ends the header and each frame, so the first piece is the header and the others
  // are frames.
  const [header, ...frames] = said.split("\n\n")
  expect(frames).toEqual(['[Term]\nid: http://x.org/A\nproperty_value: rdfs:seeAlso "5" xsd:integer\n'])
  expect(header?.match(/^owl-axioms/gm)).toHaveLength(5)
  // Only losses count here; axioms that reading adds are let through.
  expect(differenceOf(ontology, parseOntology(said).ontology).removed).toEqual([])
})

test("words of every ontology have no frames, though other programs declare them in OWL files", () => {
  // One word each from RDFS, OWL and the OBO vocabulary, the last as a whole IRI since no prefix
  // is declared for it.
  const words = ["rdfs:label", "owl:deprecated", "<http://purl.obolibrary.org/obo/IAO_0000231>"]
  const declarations = words.map(word => `Declaration(AnnotationProperty(${word}))`).join(" ")
  const { ontology } = parseOntology(`Ontology(<http://x.org/o> ${declarations})`)
  // A frame opens with "[", so the absence of that sign anywhere in the text proves that no frame
  // was written.
  expect(ontologyText(ontology, "obo")).not.toContain("[")
})

test("a long line that only begins like qualifiers is read in no time", () => {
  // Fifty pieces of "aaaaaaaaaa=" follow an opening brace that is never closed. A pattern that can
  // split such a text in many ways would try them all before it gives up, which takes far too long
  // at this length.
  const name = `x {${"aaaaaaaaaa=".repeat(50)}a`
  // The whole text, brace included, has to end up in the name, because what looks like qualifiers
  // turned out to be none.
  const { ontology } = parseOntology(`ontology: x\n\n${term}\nname: ${name}\n`)
  expect(ontology.find("AnnotationAssertion", "value", { value: name })).toHaveLength(1)
})

test("no line ends within a text, whatever kind of line end that has", () => {
  // The label holds a CR LF pair and a lone CR. isLine refuses a text with a CR, so it can't stand
  // bare behind a tag and is written in quotes instead.
  const { ontology } = parseOntology(
    '<http://x.org/A> a <http://www.w3.org/2002/07/owl#Class> ; <http://www.w3.org/2000/01/rdf-schema#label> "a\\r\\nb\\rc" .',
  )
  // The pair counts as one line end, so the label has two "\n" and not three.
  expect(ontologyText(ontology, "obo")).toContain('"a\\nb\\nc"')
})

test("reads what people write by hand, and says where it cannot", () => {
  // A byte order mark, CR LF line ends, comments after "!", and signs in a name that mean
  // something elsewhere: a lone quote and an exclamation mark.
  const text =
    '\uFEFFformat-version: 1.2\r\nontology: x\r\n\r\n[Term] ! first\r\nid: GO:1 ! one\r\nname: It\'s 5" long! Yes\r\nis_a: GO:2 ! {not} a qualifier\r\nis_a: GO:3 {source="me"} ! an N=N bond\r\n'
  const { ontology, format } = parseOntology(text)
  expect(format).toBe("obo")
  // Comments behind ids are gone, even the one with braces and the one with "=", while the "!" in
  // the name is part of it and comes back escaped.
  expect(ontologyText(ontology, "obo")).toBe(
    'format-version: 1.2\nontology: x\n\n[Term]\nid: GO:1\nname: It\'s 5" long\\! Yes\nis_a: GO:2\nis_a: GO:3 {source="me"}\n',
  )
  // The format is also recognised by a header that has neither a version nor an ontology line.
  expect(parseOntology("local-id-mapping: a b\n\n[Term]\nid: GO:1\n").format).toBe("obo")
  const fault = (lines: string) => () => parseOntology(`ontology: x\n\n${lines}`)
  expect(fault("[Term]\nname: x")).toThrow(/“id:”.*line 4/)
  expect(fault("[Term]\nid: x\ndef: x")).toThrow(/quotes.*line 5/)
  expect(fault("[Term]\nid: x\nhello")).toThrow(/“name:”.*line 5/)
  expect(fault("[Term]\nid: x\nis_a: GO:1 soup")).toThrow(/“GO:1 soup” is no id.*line 5/)
  // Relationships mean different axioms in these two kinds of frame, but half a relationship must
  // be refused alike in both.
  for (const frame of ["[Term]", "[Instance]"])
    expect(fault(`${frame}\nid: x\nrelationship: part_of`)).toThrow(/a relation and an id.*“part_of”.*line 5/)
  // An unknown kind of frame is reported at its heading, before its contents matter.
  expect(fault("[Recipe]\nid: x")).toThrow(/“\[Recipe\]”.*line 3/)
  expect(fault('[Term]\nid: x\nsynonym: "y" BROADER []')).toThrow(/“BROADER” is none of EXACT.*line 5/)
})

// In the first row GO: is bound to a namespace of its own, so GO:1 and the OBO term GO_1 are two
// classes that must not become one, and <u:a> is an IRI that OboNames would read as an OBO id. The
// second row repeats what a frame may say just once, such as the name and the intersection, and
// uses one IRI for a class and an individual.
test.each([
  [
    "names that mean something else to OBO",
    `Prefix(GO:=<http://go.org/>) Prefix(o:=<http://purl.obolibrary.org/obo/>) Ontology(
      Declaration(Class(GO:1)) Declaration(Class(o:GO_1)) Declaration(Class(<u:a>)) Declaration(Class(o:x))
      SubClassOf(o:GO_1 GO:1) SubClassOf(o:GO_1 owl:Thing) SubClassOf(<u:a> o:GO_1) SubClassOf(GO:1 o:x)
      SubClassOf(ObjectIntersectionOf(owl:Thing ObjectSomeValuesFrom(<http://x.org/p> GO:1)) GO:1))`,
  ],
  [
    "more than a frame has room for",
    `Prefix(a:=<http://x.org/>) Prefix(in:=<http://www.geneontology.org/formats/oboInOwl#>) Ontology(
      Annotation(in:default-namespace "n") Annotation(in:default-namespace "m") Annotation(Annotation(rdfs:label "x") rdfs:seeAlso _:b)
      Declaration(Class(a:A)) Declaration(NamedIndividual(a:A)) ClassAssertion(a:A a:A)
      AnnotationAssertion(rdfs:label a:A "a") AnnotationAssertion(rdfs:label a:A "b"@en) AnnotationAssertion(rdfs:label a:A " c
 ") AnnotationAssertion(in:hasOBONamespace a:A "n") AnnotationAssertion(in:hasOBONamespace a:A "o") AnnotationAssertion(in:hasAlternativeId a:A "<b>")
      EquivalentClasses(a:A ObjectIntersectionOf(a:B a:C)) EquivalentClasses(a:A ObjectIntersectionOf(a:B a:D))
      Declaration(AnnotationProperty(a:s)) SubAnnotationPropertyOf(a:s in:SubsetProperty) AnnotationAssertion(rdfs:comment a:s "s")
      AnnotationAssertion(rdfs:label a:s "more"))`,
  ],
])("%s: nothing is lost", (_, text) => {
  const { ontology } = parseOntology(text)
  // Just the removed axioms are looked at, since the way through OBO may add some, but must not
  // drop any.
  const { removed } = differenceOf(ontology, parseOntology(ontologyText(ontology, "obo")).ontology)
  expect(removed).toEqual([])
})
