/*
 * Checks that a change of an ontology alters just the expected places of its text, in each of
 * several formats. The helper patched does the main work: it reads a text with its comments,
 * applies a change to the ontology, has the text patched for what has changed, and proves that the
 * edits can be undone. patchedLike does the same with the comments of an expected text. The large
 * tables below run on shared sample texts and give only the piece that is replaced and what stands
 * there afterwards; the later tests build texts of their own or vary a sample.
 */
import { expect, test } from "vitest"
import {
  type Axiom,
  type AxiomChanges,
  type AxiomOf,
  type Iri,
  type Literal,
  wholeFile,
} from "../owl/axioms.ts"
import { differenceOf } from "../owl/differenceOf.ts"
import { formats, type OntologyFormat } from "../owl/formats.ts"
import { Ontology } from "../owl/Ontology.ts"
import { ontologyText } from "../owl/ontologyText.ts"
import { parseOntology } from "../owl/parseOntology.ts"
import { growth } from "../testGrowth.ts"
import { atOnce } from "../timeSlices.ts"
import { layOut, textFor } from "./changeText.ts"
import { openFunctional } from "./functionalText.ts"
import { openObo } from "./OboText.ts"
import { patchBlocks, patchText } from "./patchText.ts"
import { commentsBetween, saysTheSame } from "./readBack.ts"
import { parseWithComments } from "./readWithComments.ts"
import { applyEdits, opposite } from "./TextEdit.ts"

/**
 * The samples spell this name in many ways: x("Pizza") is :Pizza in Turtle, #Pizza in OWL/XML and
 * &x;Pizza in RDF/XML. The tests compare texts, so they show which spelling an edit keeps.
 */
const x = (name: string): Iri => `http://x.org/#${name}`
const label = (name: string, value: string): Axiom => ({
  type: "AnnotationAssertion",
  property: "http://www.w3.org/2000/01/rdf-schema#label",
  subject: x(name),
  value: { value },
})
const below = (name: string, superClass: Iri): Axiom => ({
  type: "SubClassOf",
  subClass: x(name),
  superClass,
})
const isClass = (name: string): Axiom => ({ type: "Declaration", kind: "Class", entity: x(name) })
/**
 * What names an entity, together with its comments. A test that deletes or renames has to take
 * both, or the comments would stay behind under the old name.
 */
const naming = (ontology: Ontology, name: string) => [
  ...ontology.naming(x(name)),
  ...ontology.commentsOf(x(name)),
]

/**
 * Gets the ontology as it was read from the text, so that a change can look up the axioms it
 * removes. A list that is left out counts as empty.
 */
type Change = (ontology: Ontology) => Partial<AxiomChanges>
/**
 * Goes by way of JSON, so that the name is replaced wherever it stands in an axiom, also deep
 * within an expression or as the subject of a comment. The table for several formats compares with
 * this very function to know that it has to expect a renaming.
 */
const renamed: Change = ontology => {
  const removed = naming(ontology, "Pizza")
  return { removed, added: JSON.parse(JSON.stringify(removed).replaceAll(x("Pizza"), x("Pie"))) }
}

/** The text after a change; undefined when it has to be written anew. */
function patched(text: string, format: OntologyFormat, change: Change): string | undefined {
  const { ontology } = parseWithComments(text, format)
  // Has to come before apply: from here on the ontology notes what changes, and patchText is told
  // only of that.
  const since = ontology.changesFromNow()
  ontology.apply({ added: [], removed: [], ...change(ontology) })
  const before = Buffer.from(text)
  const edits = patchText(before, format, ontology, since.changed)
  // The edits come in rounds. The places of a round refer to the text that the round before has
  // made, so they are applied one after the other and never all to the first text.
  const after = edits?.reduce(applyEdits, before)
  if (edits && after) {
    // Undoes the rounds from the last to the first. Since this stands in the helper, each test
    // that gets a patched text also proves that its edits lead back to the old text byte for byte.
    const back = edits.toReversed().map(round => opposite(round))
    expect(back.reduce(applyEdits, after).toString()).toBe(text)
  }
  return after?.toString()
}

/** The same when whoever makes the change takes away the comments that another text lacks. */
const patchedLike = (expected: string, text: string, format: OntologyFormat, change: Change) =>
  patched(text, format, ontology => {
    // Comments are axioms as well. Those that the change itself adds or removes are dropped here,
    // and the difference between the comments of the ontology and those of the expected text takes
    // their place. So a row of a table need not list the comments that go along with a value.
    const { added = [], removed = [] } = change(ontology)
    const comments = commentsBetween(ontology, parseWithComments(expected, format).ontology)
    const isSaid = ({ type }: Axiom) => type !== "Comment"
    return {
      added: [...added.filter(isSaid), ...comments.added],
      removed: [...removed.filter(isSaid), ...comments.removed],
    }
  })

/**
 * Holds what is easily misread: a class that is commented out, a hash within a quoted text, a
 * letter of two bytes, values on one line and on several, a last semicolon before a dot on its own
 * line, and a node that annotates a label. Many tests cut pieces out of it or replace them, so a
 * changed blank here can break tests far below.
 */
const turtle = `# Everything about bread
@prefix : <http://x.org/#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .

<> a owl:Ontology .

:Food a owl:Class .
:eats a owl:ObjectProperty .

# :Cake a owl:Class ;
#   rdfs:label "not yet" .

# the flat one
:Pizza a owl:Class ; # a class
  # what it is called
  rdfs:label "Pizza" , 'Pizza é'@it ; # checked
  rdfs:subClassOf :Food , [ a owl:Restriction ;
    owl:onProperty :eats ; owl:someValuesFrom :Food ] ;
.

### http://x.org/#Bread

:Bread a owl:Class ; rdfs:label "Bread. # no comment" .
[] a owl:Axiom ; owl:annotatedSource :Bread ; owl:annotatedProperty rdfs:label ;
  owl:annotatedTarget "Bread. # no comment" ; rdfs:comment "sic" .
`

// In each row the first occurrence of the third entry is replaced by the fourth, and nothing else
// in the sample may differ. An empty last entry means that the piece goes.
test.each<[what: string, change: Change, before: string, after: string]>([
  [
    "an edited value",
    () => ({ removed: [label("Pizza", "Pizza")], added: [label("Pizza", "Pie ü")] }),
    '"Pizza" ,',
    '"Pie ü" ,',
  ],
  [
    "a value that goes with its comments",
    ontology => ({ removed: ontology.find("AnnotationAssertion", "subject", x("Pizza")) }),
    `  # what it is called\n  rdfs:label "Pizza" , 'Pizza é'@it ; # checked\n`,
    "",
  ],
  [
    "a condition of a class that stands on one line",
    () => ({
      added: [
        {
          type: "SubClassOf",
          subClass: x("Bread"),
          superClass: { type: "ObjectSomeValuesFrom", property: x("eats"), filler: x("Food") },
        },
      ],
    }),
    '"Bread. # no comment" .\n[]',
    `"Bread. # no comment" ; rdfs:subClassOf [
    a owl:Restriction ;
    owl:onProperty :eats ;
    owl:someValuesFrom :Food
] .
[]`,
  ],
  [
    "a value behind its like",
    () => ({ added: [below("Pizza", x("Bread"))] }),
    "Food ] ;\n.",
    "Food ] , :Bread ;\n.",
  ],
  [
    "a word of an expression",
    ontology => {
      // Only the restriction is no plain name among the superclasses, so this picks it and leaves
      // the one that is just :Food.
      const removed = [...ontology.axioms("SubClassOf")].filter(
        ({ superClass }) => typeof superClass !== "string",
      )
      // Takes replace, not replaceAll: one name in the JSON changes, which is the filler of the
      // restriction.
      return { removed, added: JSON.parse(JSON.stringify(removed).replace(x("Food"), x("Bread"))) }
    },
    "someValuesFrom :Food",
    "someValuesFrom :Bread",
  ],
  [
    "the first of a statement",
    () => ({ added: [label("Food", "Food")] }),
    ":Food a owl:Class .",
    ':Food a owl:Class ;\n  rdfs:label "Food" .',
  ],
  [
    "a new class behind its siblings",
    () => ({ added: [isClass("Pie"), below("Pie", x("Food")), label("Pie", "Pie")] }),
    ";\n.\n",
    ';\n.\n\n:Pie a owl:Class ;\n  rdfs:label "Pie" ;\n  rdfs:subClassOf :Food ;\n.\n',
  ],
  [
    "a deleted class with the comment that names it and what annotates it",
    ontology => ({ removed: naming(ontology, "Bread") }),
    turtle.slice(turtle.indexOf("\n### ")),
    "",
  ],
  [
    "a new annotation of an axiom",
    () => ({
      removed: [below("Pizza", x("Food"))],
      added: [{ ...below("Pizza", x("Food")), annotations: [{ property: x("by"), value: x("me") }] }],
    }),
    ";\n.\n",
    `;\n.\n
[] a owl:Axiom ;
  owl:annotatedSource :Pizza ;
  owl:annotatedProperty rdfs:subClassOf ;
  owl:annotatedTarget :Food ;
  :by :me ;
.
`,
  ],
])("Turtle: %s", (_, change, before, after) => {
  // Replacing a piece that does not occur would change nothing, and the row would then expect the
  // untouched sample. This line makes a mistyped piece fail at once.
  expect(turtle).toContain(before)
  // A function as replacement puts the text in as it is, while a string would give a dollar sign a
  // meaning of its own.
  const expected = turtle.replace(before, () => after)
  expect(patchedLike(expected, turtle, "turtle", change)).toBe(expected)
  // Only the edited statements of a long text are read.
  const long = `${turtle}\n${"# more\n".repeat(50_000)}`
  // The added comments make 50,000 lines of seven bytes, 350,000 bytes in all. The same edit has
  // to come out the same there as in the short text.
  const longExpected = long.replace(before, () => after)
  expect(patchedLike(longExpected, long, "turtle", change)).toBe(longExpected)
})

/**
 * Here the declarations have a list of their own and the other axioms stand below titles. The
 * label contains a hash, one axiom is commented out, and one runs over two lines and writes a name
 * in full that others shorten.
 */
const functional = `Prefix(:=<http://x.org/#>)
Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)
Ontology(<http://x.org/>
Annotation(rdfs:comment "bread") # header
Declaration(Class(:Food))
Declaration(Class(:Pizza))
Declaration(Class(:Bread))

# Class: :Pizza (Pizza)

# what it is called
AnnotationAssertion(rdfs:label :Pizza "Pizza # 1") # checked
SubClassOf(:Pizza
  <http://x.org/#Food>)

# Class: :Bread (Bread)

# SubClassOf(:Bread :Cake)

SubClassOf(:Bread :Food)
)`
/**
 * The entity x is declared twice, but the first time within a comment, which does not count. Names
 * stand as rdf:ID, as rdf:about with an entity and as a reference with a hash, and Pizza and eats
 * are also names of elements. One comment runs over two lines, and another holds a whole class.
 */
const rdfXml = `<?xml version="1.0"?>
<!DOCTYPE rdf:RDF [ <!-- it's not: <!ENTITY x "http://x.org/old#" > --> <!ENTITY x "http://x.org/#" > ]>
<rdf:RDF xmlns="http://x.org/#" xml:base="http://x.org/"
  xmlns:owl="http://www.w3.org/2002/07/owl#"
  xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"
  xmlns:rdfs="http://www.w3.org/2000/01/rdf-schema#">
  <owl:Ontology rdf:about=""/>

  <owl:ObjectProperty rdf:ID="eats"/>
  <owl:Class rdf:ID="Food"/>

  <!-- <owl:Class rdf:ID="Cake">
  </owl:Class> -->

  <!-- the
       flat one -->
  <owl:Class rdf:about="&x;Pizza">
    <!-- what it is called -->
    <rdfs:label>Pizza</rdfs:label> <!-- checked -->
    <rdfs:subClassOf rdf:resource="#Food"/>
  </owl:Class>
  <Pizza rdf:ID="mine">
    <eats rdf:resource="#mine"/>
  </Pizza>
</rdf:RDF>
`
/**
 * The individual of the RDF/XML sample, whose type is told by the name of its element. Giving it
 * another type therefore has to change the opening and the closing tag.
 */
const mine = (type: string): Axiom => ({ type: "ClassAssertion", class: x(type), individual: x("mine") })
/**
 * What the OBO sample calls CLOUD:1 is clouds(1) here: the colon of the short form is an
 * underscore in the IRI.
 */
const clouds = (number: number): Iri => `http://purl.obolibrary.org/obo/CLOUD_${number}`
const oboClass = (number: number): Axiom => ({ type: "Declaration", kind: "Class", entity: clouds(number) })
const oboLabel = (value: string): Axiom => ({
  type: "AnnotationAssertion",
  property: "http://www.w3.org/2000/01/rdf-schema#label",
  subject: clouds(2),
  value: { value },
})
/**
 * One exclamation mark stands within a quoted text and is no comment, and a whole stanza is
 * commented out. The comment "a heap" stands above the bracket of its stanza, so it belongs to the
 * term that follows and goes when that is deleted.
 */
const oboText = `format-version: 1.2
ontology: cloud

[Term]
id: CLOUD:1
name: cloud

! a heap
[Term]
id: CLOUD:2
! in English
name: heap ! checked
def: "Looks like ! a heap." [WMO:Cu]
is_a: CLOUD:1 ! cloud

! [Term]
! id: CLOUD:9

[Typedef]
id: part_of
xref: BFO:0000050
`
/**
 * The label contains a comma and the words of a frame, so that a split at commas or keywords would
 * cut it in two. The last annotation has annotations itself, and commas stand both in front of
 * comments and at the ends of lines.
 */
const manchester = `Prefix: : <http://x.org/#>
Prefix: rdfs: <http://www.w3.org/2000/01/rdf-schema#>
Ontology: <http://x.org/>
  Annotations: rdfs:comment "bread" # header

ObjectProperty: eats
Class: Food

# Class: Cake
#   SubClassOf: Food

# the flat one
Class: Pizza # a class
  Annotations:
    # what it is called
    rdfs:label "Pizza, Class: Bread" , # checked
    Annotations: rdfs:label "a", rdfs:comment 5 rdfs:comment "flat"@en
  SubClassOf:
    eats some (Food
      and Pizza), # sic
    Food
  DisjointWith:
    Bread

Class: Bread
`
/**
 * Declares the entity x twice; in XML the first declaration holds. One comment contains an element
 * with a name in it, and Pizza is written both with and without the entity.
 */
const owlXml = `<?xml version="1.0"?>
<!DOCTYPE Ontology [ <!ENTITY x "http://x.org/" > <!ENTITY x "http://x.org/late/" > ]>
<Ontology xmlns="http://www.w3.org/2002/07/owl#" xml:base="&x;" ontologyIRI="&x;">
  <Prefix name="rdfs" IRI="http://www.w3.org/2000/01/rdf-schema#"/>
  <Declaration><Class IRI="#Food"/></Declaration>
  <Declaration><Class IRI="#Pizza"/></Declaration>
  <!-- what it
       is called: <Class IRI="#Pizza"/> -->
  <AnnotationAssertion>
    <AnnotationProperty abbreviatedIRI="rdfs:label"/><IRI>#Pizza</IRI><Literal>Pizza</Literal>
  </AnnotationAssertion> <!-- checked -->
  <!-- below -->

  <SubClassOf><Class IRI="&x;#Pizza"/><Class IRI="#Food"/></SubClassOf>
</Ontology>
`

/** As other programs write it, for who reads the file as plain JSON. */
const jsonLd = `{
  "@context": {
    "@base": "http://x.org/",
    "owl": "http://www.w3.org/2002/07/owl#",
    "rdfs": "http://www.w3.org/2000/01/rdf-schema#",
    "id": "@id",
    "type": "@type",
    "name": "rdfs:label",
    "isA": { "@id": "rdfs:subClassOf", "@type": "@id" }
  },
  "@graph": [
    {
      "id": "#Food",
      "type": "owl:Class"
    },
    {
      "id": "#eats",
      "type": "owl:ObjectProperty"
    },
    {
      "id": "_:b0",
      "type": "owl:Restriction",
      "owl:onProperty": {
        "id": "#eats"
      },
      "owl:someValuesFrom": {
        "id": "#Food"
      }
    },
    {
      "id": "#Pizza",
      "type": "owl:Class",
      "name": "Pizza é",
      "isA": [
        "#Food",
        "_:b0"
      ]
    }
  ]
}
`

// Works as the table for Turtle, with the format and its sample in each row. A row with two empty
// pieces replaces nothing by itself: its expected text comes from the renaming below.
test.each<
  [what: string, format: OntologyFormat, text: string, change: Change, before: string, after: string]
>([
  [
    "an edited value",
    "jsonld",
    jsonLd,
    () => ({ removed: [label("Pizza", "Pizza é")], added: [label("Pizza", "Pie")] }),
    '"Pizza é"',
    '"Pie"',
  ],
  [
    "one more",
    "jsonld",
    jsonLd,
    () => ({ added: [label("Pizza", "Pie")] }),
    '"Pizza é"',
    '[\n        "Pizza é",\n        "Pie"\n      ]',
  ],
  [
    "the first value",
    "jsonld",
    jsonLd,
    () => ({ added: [below("Food", x("Pizza"))] }),
    '"type": "owl:Class"',
    '"type": "owl:Class",\n      "isA": "#Pizza"',
  ],
  [
    "a new class",
    "jsonld",
    jsonLd,
    () => ({ added: [isClass("Pie"), below("Pie", x("Food"))] }),
    "\n  ]",
    ',\n    {\n      "id": "http://x.org/#Pie",\n      "type": "owl:Class",\n      "isA": "#Food"\n    }\n  ]',
  ],
  ["a renamed class", "jsonld", jsonLd, renamed, '"id": "#Pizza"', '"id": "#Pie"'],
  [
    "a deleted class",
    "jsonld",
    jsonLd,
    ontology => ({ removed: naming(ontology, "Pizza") }),
    jsonLd.slice(jsonLd.indexOf(',\n    {\n      "id": "_:b0'), jsonLd.indexOf("\n  ]\n")),
    "",
  ],
  [
    "an edited value",
    "functional",
    functional,
    () => ({ removed: [label("Pizza", "Pizza # 1")], added: [label("Pizza", "Pie")] }),
    '"Pizza # 1")',
    '"Pie")',
  ],
  [
    "a value with its comments",
    "functional",
    functional,
    () => ({ removed: [label("Pizza", "Pizza # 1")] }),
    '\n\n# what it is called\nAnnotationAssertion(rdfs:label :Pizza "Pizza # 1") # checked',
    "",
  ],
  [
    "a new class, where declarations come first",
    "functional",
    functional,
    () => ({ added: [isClass("Pie")] }),
    "Bread))\n\n",
    "Bread))\nDeclaration(Class(:Pie))\n\n",
  ],
  [
    "a new prefix",
    "functional",
    functional,
    () => ({ added: [{ type: "Prefix", prefix: "ex", namespace: "http://e.x/" }] }),
    "schema#>)\n",
    "schema#>)\nPrefix(ex:=<http://e.x/>)\n",
  ],
  [
    "a version",
    "functional",
    functional,
    () => ({ added: [{ type: "VersionIri", iri: "http://x.org/2" }] }),
    "(<http://x.org/>\n",
    "(<http://x.org/>\n<http://x.org/2>\n",
  ],
  [
    "an edited value",
    "owlxml",
    owlXml,
    () => ({ removed: [label("Pizza", "Pizza")], added: [label("Pizza", "Pie")] }),
    "<IRI>#Pizza</IRI><Literal>Pizza</Literal>",
    "<IRI>#Pizza</IRI><Literal>Pie</Literal>",
  ],
  [
    "an edited value beside names with entities",
    "owlxml",
    owlXml.replace('abbreviatedIRI="rdfs:label"', 'IRI="&x;label"'),
    () => {
      // The property is written as &x;label in the changed sample. It stays the same while the
      // value next to it changes, so the entity must not be written out.
      const labelled = (value: string): Axiom => ({
        type: "AnnotationAssertion",
        property: "http://x.org/label",
        subject: x("Pizza"),
        value: { value },
      })
      return { removed: [labelled("Pizza")], added: [labelled("Pie")] }
    },
    "<Literal>Pizza</Literal>",
    "<Literal>Pie</Literal>",
  ],
  [
    "a value with its comments",
    "owlxml",
    owlXml,
    () => ({ removed: [label("Pizza", "Pizza")] }),
    owlXml.slice(owlXml.indexOf("\n  <!-- what"), owlXml.indexOf("\n  <!-- below")),
    "",
  ],
  [
    "a version",
    "owlxml",
    owlXml,
    () => ({ added: [{ type: "VersionIri", iri: "http://x.org/2" }] }),
    'ontologyIRI="&x;"',
    'ontologyIRI="&x;" versionIRI="http://x.org/2"',
  ],
  ["a renamed class", "owlxml", owlXml, renamed, "", ""],
  [
    "an edited value",
    "manchester",
    manchester,
    () => ({
      removed: [label("Pizza", "Pizza, Class: Bread")],
      added: [label("Pizza", "Pie")],
    }),
    '"Pizza, Class: Bread"',
    '"Pie"',
  ],
  [
    "a value with its comments",
    "manchester",
    manchester,
    () => ({ removed: [label("Pizza", "Pizza, Class: Bread")] }),
    '    # what it is called\n    rdfs:label "Pizza, Class: Bread" , # checked\n',
    "",
  ],
  [
    "the last of several",
    "manchester",
    manchester,
    () => ({ removed: [below("Pizza", x("Food"))] }),
    ", # sic\n    Food",
    " # sic",
  ],
  [
    "one more",
    "manchester",
    manchester,
    () => ({ added: [below("Pizza", x("Bread"))] }),
    "    Food\n",
    "    Bread,\n    Food\n",
  ],
  [
    "a new class behind its siblings",
    "manchester",
    manchester,
    () => ({ added: [isClass("Pie"), below("Pie", x("Food")), label("Pie", "Pie")] }),
    "    Bread\n",
    '    Bread\n\nClass: Pie\n  Annotations:\n    rdfs:label "Pie"\n  SubClassOf:\n    Food\n',
  ],
  [
    "a deleted class",
    "manchester",
    manchester,
    ontology => ({ removed: naming(ontology, "Pizza") }),
    manchester.slice(manchester.indexOf("\n# the flat"), manchester.indexOf("\nClass: Bread\n")),
    "",
  ],
  [
    "a version",
    "manchester",
    manchester,
    () => ({ added: [{ type: "VersionIri", iri: "http://x.org/2" }] }),
    "<http://x.org/>\n",
    "<http://x.org/>\n<http://x.org/2>\n",
  ],
  [
    "an edited value",
    "rdfxml",
    rdfXml,
    () => ({ removed: [label("Pizza", "Pizza")], added: [label("Pizza", "a\n b & c")] }),
    ">Pizza<",
    ">a\n b &amp; c<",
  ],
  [
    "a value with its comments",
    "rdfxml",
    rdfXml,
    () => ({ removed: [label("Pizza", "Pizza")] }),
    "\n    <!-- what it is called -->\n    <rdfs:label>Pizza</rdfs:label> <!-- checked -->",
    "",
  ],
  [
    "the first value",
    "rdfxml",
    rdfXml,
    () => ({ added: [label("Food", "Food")] }),
    '<owl:Class rdf:ID="Food"/>',
    '<owl:Class rdf:ID="Food">\n    <rdfs:label>Food</rdfs:label>\n  </owl:Class>',
  ],
  [
    "another type",
    "rdfxml",
    rdfXml,
    () => ({ removed: [mine("Pizza")], added: [mine("Food")] }),
    '<Pizza rdf:ID="mine">\n    <eats rdf:resource="#mine"/>\n  </Pizza>',
    '<Food rdf:ID="mine">\n    <eats rdf:resource="#mine"/>\n  </Food>',
  ],
  [
    "a deleted class",
    "rdfxml",
    rdfXml,
    ontology => ({
      removed: naming(ontology, "Pizza").filter(({ type }) => type !== "ClassAssertion"),
      added: [],
    }),
    rdfXml.slice(rdfXml.indexOf("\n\n  <!-- the"), rdfXml.indexOf("\n  <Pizza")),
    "",
  ],
  [
    "a new prefix",
    "rdfxml",
    rdfXml,
    () => ({ added: [{ type: "Prefix", prefix: "ex", namespace: "http://e.x/" }] }),
    'schema#">',
    'schema#"\n  xmlns:ex="http://e.x/">',
  ],
  [
    "an edited value",
    "obo",
    oboText,
    () => ({ removed: [oboLabel("heap")], added: [oboLabel("pile")] }),
    "name: heap",
    "name: pile",
  ],
  [
    "a value with its comments",
    "obo",
    oboText,
    () => ({ removed: [oboLabel("heap")] }),
    "! in English\nname: heap ! checked\n",
    "",
  ],
  [
    "a new class behind its siblings",
    "obo",
    oboText,
    () => ({ added: [oboClass(3), { type: "SubClassOf", subClass: clouds(3), superClass: clouds(1) }] }),
    "cloud\n\n! [Term]",
    "cloud\n\n[Term]\nid: CLOUD:3\nis_a: CLOUD:1 ! cloud\n\n! [Term]",
  ],
  [
    "the term that has replaced one",
    "obo",
    oboText,
    () => ({
      added: [
        {
          type: "AnnotationAssertion",
          property: "http://purl.obolibrary.org/obo/IAO_0100001",
          subject: clouds(2),
          value: clouds(1),
        },
      ],
    }),
    "is_a: CLOUD:1 ! cloud\n",
    "is_a: CLOUD:1 ! cloud\nreplaced_by: CLOUD:1\n",
  ],
  [
    "a deleted class",
    "obo",
    oboText,
    ontology => ({ removed: ontology.naming(clouds(2)) }),
    oboText.slice(oboText.indexOf("\n! a heap"), oboText.indexOf("\n! [Term]")),
    "",
  ],
])("%s in %s", (_, format, text, change, before, after) => {
  // Holds for the row with empty pieces as well, since any text contains the empty one.
  expect(text).toContain(before)
  // The pattern below finds names with their quotes in attributes and without them in elements,
  // and the new name has to come back in the same way.
  const named = (found: string) => (found.startsWith('"') ? '"#Pie"' : "#Pie")
  const edited = text.replace(before, () => after)
  // A renamed class gets its new name wherever the text tells something of it, but not in the
  // comment of the OWL/XML sample, where an element with the old name ends just before the end of
  // the comment. The look-ahead leaves that one out. A name written with the entity x comes back
  // without it.
  const expected =
    change === renamed ? edited.replaceAll(/"(?:&x;)?#Pizza"(?!\/> -->)|(?<=>)#Pizza/g, named) : edited
  expect(patchedLike(expected, text, format, change)).toBe(expected)
})

/**
 * The samples below have a prefix GO whose namespace ends in the middle of a word, so that GO:02
 * stands for a name that ends in GO_02. The part behind the prefix begins with a digit, and
 * neither a hash nor a slash parts it from the namespace.
 */
const term = (id: string): Iri => `http://x.org/obo/GO_${id}`
test.each<[OntologyFormat, text: string]>([
  [
    "turtle",
    `@prefix GO: <http://x.org/obo/GO_> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
GO:02 a owl:Class ; rdfs:label "cell" .
GO:01 a owl:Class ; rdfs:subClassOf GO:02 .
`,
  ],
  [
    "manchester",
    `Prefix: GO: <http://x.org/obo/GO_>
Prefix: rdfs: <http://www.w3.org/2000/01/rdf-schema#>
Ontology:
Class: GO:02
  Annotations: rdfs:label "cell"
Class: GO:01
  SubClassOf: GO:02
`,
  ],
  [
    "functional",
    `Prefix(GO:=<http://x.org/obo/GO_>)
Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)
Ontology(
Declaration(Class(GO:02))
AnnotationAssertion(rdfs:label GO:02 "cell")
Declaration(Class(GO:01))
SubClassOf(GO:01 GO:02)
)
`,
  ],
  [
    "owlxml",
    `<Ontology xmlns="http://www.w3.org/2002/07/owl#">
  <Prefix name="GO" IRI="http://x.org/obo/GO_"/>
  <Prefix name="rdfs" IRI="http://www.w3.org/2000/01/rdf-schema#"/>
  <Declaration><Class abbreviatedIRI="GO:02"/></Declaration>
  <AnnotationAssertion><AnnotationProperty abbreviatedIRI="rdfs:label"/><AbbreviatedIRI>GO:02</AbbreviatedIRI><Literal>cell</Literal></AnnotationAssertion>
  <Declaration><Class abbreviatedIRI="GO:01"/></Declaration>
  <SubClassOf><Class abbreviatedIRI="GO:01"/><Class abbreviatedIRI="GO:02"/></SubClassOf>
</Ontology>
`,
  ],
  [
    "rdfxml",
    `<!DOCTYPE rdf:RDF [ <!ENTITY GO "http://x.org/obo/GO_"> ]>
<rdf:RDF xmlns:owl="http://www.w3.org/2002/07/owl#" xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"
  xmlns:rdfs="http://www.w3.org/2000/01/rdf-schema#">
  <owl:Class rdf:about="&GO;02"><rdfs:label>cell</rdfs:label></owl:Class>
  <owl:Class rdf:about="&GO;01"><rdfs:subClassOf rdf:resource="&GO;02"/></owl:Class>
</rdf:RDF>
`,
  ],
])("%s: names that begin with the end of a prefix are edited and renamed in place", (format, text) => {
  const labelled = (value: string): Axiom => ({
    type: "AnnotationAssertion",
    property: "http://www.w3.org/2000/01/rdf-schema#label",
    subject: term("02"),
    value: { value },
  })
  // The first edit leaves the names alone: only the word cell may change, which occurs once in
  // each of the texts.
  const relabel: Change = () => ({ removed: [labelled("cell")], added: [labelled("nucleus")] })
  expect(patched(text, format, relabel)).toBe(text.replace("cell", "nucleus"))
  const rename: Change = ontology => {
    // Without comments in these texts, what names the entity is enough for a renaming, and the
    // list of its comments is not needed.
    const removed = ontology.naming(term("02"))
    return { removed, added: JSON.parse(JSON.stringify(removed).replaceAll(term("02"), term("03"))) }
  }
  // Both ways to shorten are covered: a colon follows GO in a prefixed name, and a semicolon
  // follows it in the entity of RDF/XML. The look-behind is needed because 02 also occurs in the
  // year within the namespace of OWL, which has to stay.
  expect(patched(text, format, rename)).toBe(text.replace(/(?<=GO[:;])02/g, "03"))
})

test("functional: where declarations have a list of their own, all else stands below a title with the label", () => {
  // Zest is declared but has no block of its own below a title. That makes it possible to tell the
  // two places apart: the list of declarations, which ends with Zest, and the titled blocks, which
  // end with that of Pizza.
  const text = `Prefix(:=<http://x.org/#>)
Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)
Ontology(<http://x.org/>

Declaration(Class(:Food))
Declaration(Class(:Pizza))
Declaration(Class(:Zest))

# Class: :Pizza (pizza)

AnnotationAssertion(rdfs:label :Pizza "pizza")
SubClassOf(:Pizza :Food)

)
`
  // Puts one text behind the last declaration and the other behind the last axiom of Pizza. Either
  // may be empty when nothing is expected there.
  const expected = (declared: string, told: string) =>
    text.replace(":Zest))\n", `:Zest))\n${declared}`).replace(":Food)\n", `:Food)\n${told}`)
  const below = { type: "SubClassOf", subClass: x("Pie"), superClass: x("Zest") } as const
  // One change is split over both places: the declaration goes to the list, while label and
  // superclass go below a new title that shows the label in brackets.
  expect(patched(text, "functional", () => ({ added: [isClass("Pie"), label("Pie", "pie"), below] }))).toBe(
    expected(
      "Declaration(Class(:Pie))\n",
      '\n# Class: :Pie (pie)\n\nAnnotationAssertion(rdfs:label :Pie "pie")\nSubClassOf(:Pie :Zest)\n',
    ),
  )
  // The declaration of Zest stands already, so the list gets nothing new. Its first label opens a
  // block with a title.
  expect(patched(text, "functional", () => ({ added: [label("Zest", "zest")] }))).toBe(
    expected("", '\n# Class: :Zest (zest)\n\nAnnotationAssertion(rdfs:label :Zest "zest")\n'),
  )
  // The label stands in the title of the block, too. Replacing the word in small letters changes
  // both the title and the value, but not the name :Pizza, which has a capital.
  const relabel: Change = () => ({ removed: [label("Pizza", "pizza")], added: [label("Pizza", "flat pie")] })
  expect(patched(text, "functional", relabel)).toBe(text.replaceAll("pizza", "flat pie"))
})

test("JSON-LD: texts below their languages and lists stay in the words of their context", () => {
  // The context puts labels below their languages and makes the parts a list, so a value is
  // neither a plain text nor an object with a language. The line ends are those with a carriage
  // return, to see that an edit leaves them alone.
  const text = `{
  "@context": {
    "label": { "@id": "http://www.w3.org/2000/01/rdf-schema#label", "@container": "@language" },
    "parts": { "@id": "http://x.org/#parts", "@container": "@list" }
  },
  "@graph": [
    { "@id": "http://x.org/#Pizza", "label": { "en": "Pizza", "de": "Pizza" }, "parts": ["dough", "cheese"] }
  ]
}`.replaceAll("\n", "\r\n")
  // Takes the axiom that label makes and puts another value in its place, since label has no
  // language to offer.
  const inLanguage = (value: string, language: string): Axiom => ({
    ...(label("Pizza", "") as AxiomOf<"AnnotationAssertion">),
    value: { value, language },
  })
  // Two values go and one comes. The one that comes has the language of one that goes, so it takes
  // over that key, and only the key de is dropped.
  const change: Change = () => ({
    removed: [inLanguage("Pizza", "en"), inLanguage("Pizza", "de")],
    added: [inLanguage("Pie", "en")],
  })
  expect(patched(text, "jsonld", change)).toBe(text.replace('"en": "Pizza", "de": "Pizza"', '"en": "Pie"'))
  // A language that is not there yet gets a key of its own behind the last, in the same object and
  // on the same line.
  expect(patched(text, "jsonld", () => ({ added: [inLanguage("Pizze", "it")] }))).toBe(
    text.replace('"de": "Pizza"', '"de": "Pizza", "it": "Pizze"'),
  )
})

test("JSON-LD: a type without a name stands beside those that have one", () => {
  const text = `{"@id":"${x("toast")}","@type":["http://www.w3.org/2002/07/owl#NamedIndividual"]}`
  // The type is an expression, so it has no IRI that could stand as a word in the list of types.
  const type = { type: "ObjectOneOf", individuals: [x("toast")] } as const
  const toast: Axiom = { type: "ClassAssertion", class: type, individual: x("toast") }
  const after = patched(text, "jsonld", () => ({ added: [toast] }))
  // Without its last brace, the old text has to occur unchanged in the new one. That shows that
  // the list of types was left alone and that what is new was put behind it.
  expect(after).toContain(text.slice(0, -1))
  // The text is read again, because the test does not fix how the type without a name is written,
  // only that it is understood.
  expect(parseOntology(after!, "jsonld").ontology.has(toast)).toBe(true)
})

test("JSON-LD: an axiom told by a chain of objects without names goes as a whole", () => {
  const [owl, rdf] = ["http://www.w3.org/2002/07/owl#", "http://www.w3.org/1999/02/22-rdf-syntax-ns#"]
  // Each object gets a label of 32 equal letters, and next refers to such an object by the same
  // label. The two have to be built alike, or the chain would break.
  const node = (label: string, members: object) =>
    JSON.stringify({ "@id": `_:${label.repeat(32)}`, ...members })
  const next = (label: string) => ({ "@id": `_:${label.repeat(32)}` })
  const classes = ["A", "B", "C"].map(name => JSON.stringify({ "@id": x(name), "@type": `${owl}Class` }))
  // Builds the list by hand: a holds A and points to b, b holds B and points to c, and c holds C
  // and ends the list with nil.
  const links = ["A", "B", "C"].map((name, index) =>
    node("abc"[index]!, {
      [`${rdf}first`]: { "@id": x(name) },
      [`${rdf}rest`]: index < 2 ? next("bc"[index]!) : { "@id": `${rdf}nil` },
    }),
  )
  const whole = node("d", { "@type": `${owl}AllDisjointClasses`, [`${owl}members`]: next("a") })
  const text = (objects: readonly string[]) => `[\n${objects.join(",\n")}\n]\n`
  const change: Change = ontology => ({ removed: [...ontology.axioms("DisjointClasses")] })
  // The classes stand between the list and the object that begins it, so the axiom cannot be cut
  // out in one piece. Five objects are told of it or by it in pieces, and only the three classes
  // may remain, with their commas right.
  expect(patched(text([...links, ...classes, whole]), "jsonld", change)).toBe(text(classes))
})

const w3 = (name: string) => `http://www.w3.org/${name}#`
/**
 * The third entry tells a single axiom in four nodes, and the classes it speaks of are declared in
 * the head. So once the axiom is gone, head and foot have to stand next to each other without a
 * rest of any node.
 */
const inNodes: readonly (readonly [OntologyFormat, head: string, axiom: string, foot: string])[] = [
  [
    "turtle",
    `@prefix rdf: <${w3("1999/02/22-rdf-syntax-ns")}> .
@prefix owl: <${w3("2002/07/owl")}> .
<x:A> a owl:Class . <x:B> a owl:Class . <x:C> a owl:Class .`,
    `
_:1 rdf:first <x:A> ; rdf:rest _:2 .
_:2 rdf:first <x:B> ; rdf:rest _:3 .
_:3 rdf:first <x:C> ; rdf:rest rdf:nil .
_:0 a owl:AllDisjointClasses ; owl:members _:1 .`,
    "\n",
  ],
  [
    "rdfxml",
    `<rdf:RDF xmlns:rdf="${w3("1999/02/22-rdf-syntax-ns")}" xmlns:owl="${w3("2002/07/owl")}">
  <owl:Class rdf:about="x:A"/>
  <owl:Class rdf:about="x:B"/>
  <owl:Class rdf:about="x:C"/>`,
    `
  <rdf:Description rdf:nodeID="b"><rdf:first rdf:resource="x:A"/><rdf:rest rdf:nodeID="c"/></rdf:Description>
  <rdf:Description rdf:nodeID="c"><rdf:first rdf:resource="x:B"/><rdf:rest rdf:nodeID="d"/></rdf:Description>
  <rdf:Description rdf:nodeID="d"><rdf:first rdf:resource="x:C"/><rdf:rest rdf:resource="${w3("1999/02/22-rdf-syntax-ns")}nil"/></rdf:Description>
  <owl:AllDisjointClasses rdf:nodeID="a"><owl:members rdf:nodeID="b"/></owl:AllDisjointClasses>`,
    "\n</rdf:RDF>\n",
  ],
]
test.each(inNodes)(
  "%s: an axiom goes with all of its nodes, each told by itself",
  (format, head, axiom, foot) => {
    // Only the axiom is named here; that its list cells are no longer used has to be found out
    // from the text.
    const change: Change = ontology => ({ removed: [...ontology.axioms("DisjointClasses")] })
    expect(patched(head + axiom + foot, format, change)).toBe(head + foot)
  },
)

test("RDF/XML: a renamed class and property keep all that is said about them, however they are written", () => {
  // Takes all axioms apart from the prefixes, not only those that name the two, as a program would
  // that renames by writing everything anew. Patching has to find out by itself that only names
  // differ.
  const change: Change = ontology => {
    const removed = [...ontology.axioms()].filter(({ type }) => type !== "Prefix")
    const text = JSON.stringify(removed).replaceAll(x("Pizza"), x("Pie")).replaceAll(x("eats"), x("likes"))
    return { removed, added: JSON.parse(text) }
  }
  // Three spellings change: the entity, the names of elements, and the property, which occurs both
  // as an ID and as an element. The label stays Pizza, because it follows the end of a tag and not
  // its beginning.
  const expected = rdfXml
    .replaceAll("&x;Pizza", "&x;Pie")
    .replaceAll(/(<\/?)Pizza/g, "$1Pie")
    .replaceAll("eats", "likes")
  expect(patched(rdfXml, "rdfxml", change)).toBe(expected)
})

// The long text has 25,000 comments of 14 bytes, which makes 350,000 bytes. Both lengths have to
// give the same edit.
test.each([
  ["short", ""],
  ["long", "<!-- more -->\n".repeat(25_000)],
])("RDF/XML: what is said within another element is edited there in a %s text", (_, more) => {
  // The class is described within the superclass of another one, so it is no element of the top
  // and cannot be found by looking at these alone.
  const dish = `<owl:Class rdf:about="#Dish">
        <rdfs:label>Dish</rdfs:label>
      </owl:Class>`
  const text = rdfXml
    .replace(
      '<rdfs:subClassOf rdf:resource="#Food"/>',
      `<rdfs:subClassOf>
      ${dish}
    </rdfs:subClassOf>`,
    )
    .replace("</rdf:RDF>", `${more}</rdf:RDF>`)
  const old = label("Dish", "Dish")
  const change: Change = () => ({ removed: [old], added: [label("Dish", "Meal")] })
  expect(patched(text, "rdfxml", change)).toBe(text.replace(">Dish<", ">Meal<"))
  const remove: Change = () => ({ removed: [old] })
  expect(patched(text, "rdfxml", remove)).toBe(text.replace("\n        <rdfs:label>Dish</rdfs:label>", ""))
  // Now the same class is described at the top as well, and both places give the label. The axiom
  // is gone only when it has left both of them; one that stays would still say it.
  const saidTwice = text.replace("</rdf:RDF>", `${dish}\n</rdf:RDF>`)
  expect(patched(saidTwice, "rdfxml", remove)).toBe(
    saidTwice.replaceAll("\n        <rdfs:label>Dish</rdfs:label>", ""),
  )
})

test("two things are renamed at once, in all that is said of nodes without names too", () => {
  // Sixty statements without a subject name, each with a number of its own, so that no two are the
  // same. Each contains both names, one of them also in a nested node.
  const notes = Array.from(
    { length: 60 },
    (_, index) => `# ${index}\n[] :by :Ann ; :on :T${index} ; :as [ a :Cook ] .\n`,
  )
  const text = `@prefix : <http://x.org/#> .\n:Ann a :Cook .\n${notes.join("")}`
  const expected = text.replaceAll(":Ann", ":Bob").replaceAll(":Cook", ":Chef")
  // The change is worked out from the two texts, since nodes without names give nothing by which a
  // test could look them up.
  const change: Change = ontology => differenceOf(ontology, parseWithComments(expected, "turtle").ontology)
  expect(patched(text, "turtle", change)).toBe(expected)
})

test("RDF/XML: a name that is no word of XML stands where any may", () => {
  const change: Change = ontology => {
    const removed = naming(ontology, "mine")
    return { removed, added: JSON.parse(JSON.stringify(removed).replaceAll(x("mine"), x("a/1"))) }
  }
  // The value of rdf:ID must be a name of XML, which may not contain a slash. So the attribute
  // becomes rdf:about with a hash in front, and the reference to the individual follows it.
  const expected = rdfXml.replace('ID="mine"', 'about="#a/1"').replace("#mine", "#a/1")
  expect(patched(rdfXml, "rdfxml", change)).toBe(expected)
})

// The first namespace has a usual prefix, which is taken when it is free. In the second row the
// file uses dc for something else, so the new one gets an underscore; in the third there is no
// usual prefix, and ns is taken.
test.each([
  ["http://purl.org/dc/elements/1.1/", "", "dc"],
  ["http://purl.org/dc/elements/1.1/", ' xmlns:dc="http://x.org/dc#"', "dc_"],
  ["http://x.org/notes#", "", "ns"],
])("RDF/XML: a new property of %s beside%s has the prefix %s", (namespace, declared, prefix) => {
  // The sign $& puts in what was found, so the declaration is added behind xml:base and does not
  // replace it.
  const text = rdfXml.replace(' xml:base="http://x.org/"', `$&${declared}`)
  const note: Axiom = {
    type: "AnnotationAssertion",
    property: `${namespace}note`,
    subject: x("Food"),
    value: { value: "x" },
  }
  // The new element declares its prefix itself, so the head of the file stays as it is.
  expect(patched(text, "rdfxml", () => ({ added: [note] }))).toContain(
    `<${prefix}:note xmlns:${prefix}="${namespace}">x</${prefix}:note>`,
  )
})

// A header with a full name is no reason to shorten others, so the new class is written in full.
// Where the header is empty, names are relative to the file, and the new one is, too.
test.each([
  ["<file:///home/ann/lab>", "file:///home/ann/lab#A", "<file:///home/ann/lab#A>"],
  ["<>", "file:///#A", "<#A>"],
])("Turtle: beside %s %s is named as the file names others", (header, iri, written) => {
  const text = turtle.replace("<> a owl:Ontology", `${header} a owl:Ontology`)
  const declaration: Axiom = { type: "Declaration", kind: "Class", entity: iri }
  expect(patched(text, "turtle", () => ({ added: [declaration] }))).toContain(`${written} a owl:Class`)
})

test("CRLF files keep their line ends", () => {
  const prefix: Axiom = { type: "Prefix", prefix: "more", namespace: "http://x.org/more#" }
  // Four kinds of additions in one change: a class, a superclass that the texts know, one that
  // they do not, and a prefix, which goes to the head.
  const added: Axiom[] = [isClass("Cake"), below("Cake", x("Food")), below("Cake", x("Unknown")), prefix]
  // The same change is made in a text with plain line ends and in one with carriage returns, and
  // the results must differ in nothing else. A single line end that was written without looking at
  // the file would make this fail.
  for (const [format, text] of [
    ["turtle", turtle],
    ["owlxml", owlXml],
    ["rdfxml", rdfXml],
    ["manchester", manchester],
  ] as const)
    expect(patched(text.replaceAll("\n", "\r\n"), format, () => ({ added }))).toBe(
      patched(text, format, () => ({ added }))?.replaceAll("\n", "\r\n"),
    )
})

test("OBO: individuals stand in frames where others do, else in the header", () => {
  const isThing: Axiom = { type: "Declaration", kind: "NamedIndividual", entity: clouds(7) }
  const isCloud: Axiom = { type: "ClassAssertion", class: clouds(1), individual: clouds(7) }
  // The only difference from the sample is one stanza for another individual. It is the example
  // that decides where new individuals are written.
  const withFrame = `${oboText}\n[Instance]\nid: CLOUD:8\n`
  const change: Change = () => ({ added: [isThing, isCloud] })
  expect(patched(withFrame, "obo", change)).toBe(
    `${withFrame}\n[Instance]\nid: CLOUD:7\ninstance_of: CLOUD:1 ! cloud\n`,
  )
  // Without such a stanza the same two axioms go to the header as lines of OWL axioms. Taking
  // these lines out again has to give the sample, so nothing else was touched.
  const after = patched(oboText, "obo", change)
  expect(after?.replace(/^owl-axioms: .*\n/gm, "")).toBe(oboText)
  // One line for the declaration and one for the type.
  expect(after?.match(/^owl-axioms: .*CLOUD_7/gm)).toHaveLength(2)
})

test("OBO: a value goes from below many commented-out lines that end as on Windows", () => {
  // Between the id and the label stand thirty lines that are commented out, each with a carriage
  // return before its end. They belong to the stanza and have to stay.
  const commentedOut = Array(30).fill("! synonym: old")
  const lines = ["[Term]", "id: CLOUD:2", ...commentedOut, "is_a: CLOUD:1", "name: heap", "name: pile", ""]
  const text = lines.join("\r\n")
  const change: Change = () => ({ removed: [oboLabel("heap")] })
  // Of the two names only the first goes, with the line end before it; the other one keeps its
  // place at the end.
  expect(patched(text, "obo", change)).toBe(text.replace("\r\nname: heap", ""))
})

// In UTF-8 the letter à ends with the byte A0, which is a no-break blank when bytes are read as
// single letters. Trimming such a string would cut the letter in half, so each text has it at the
// end of a comment and at the end of a name.
test.each<[OntologyFormat, head: string, comment: string, declaration: string, foot: string]>([
  ["turtle", turtle, "# voilà", `### ${x("Là")}\n\n<${x("Là")}> a owl:Class .`, ""],
  [
    "functional",
    "Ontology(\n",
    "# voilà",
    `# Class: <${x("Là")}>\n\nDeclaration(Class(<${x("Là")}>))`,
    ")\n",
  ],
  ["manchester", "Ontology:\n", "# voilà", `Class: <${x("Là")}>`, ""],
  ["obo", "ontology: x\n", "! voilà", `[Term]\nid: ${x("Là")}`, ""],
  [
    "owlxml",
    '<Ontology xmlns="http://www.w3.org/2002/07/owl#">\n',
    "<!-- voilà -->",
    `<!-- ${x("Là")} -->\n\n<AnnotationAssertion><AnnotationProperty IRI="${x("has")}"/><IRI>${x("Là")}</IRI><Literal>à</Literal></AnnotationAssertion>`,
    "</Ontology>\n",
  ],
  [
    "rdfxml",
    rdfXml.replace("</rdf:RDF>\n", ""),
    "<!-- voilà -->",
    `<!-- ${x("Là")} -->\n\n<owl:Class rdf:about="${x("Là")}"/>`,
    "</rdf:RDF>\n",
  ],
])("letters that end like a blank stay whole in %s", (format, head, comment, declaration, foot) => {
  const text = `${head}\n${comment}\n\n${declaration}\n${foot}`
  // Adding something next to these lines must neither move nor trim them.
  const more = patched(text, format, () => ({ added: [isClass("Lb")] }))
  expect(more).toContain(`${comment}\n\n${declaration}\n`)
  // A no-break blank or the sign for a broken letter would show that one of the two bytes was
  // lost.
  expect(more).not.toMatch(/[\u00A0\uFFFD]/)
  // The class goes with the title that names it, while the comment above has an empty line behind
  // it and stays.
  const change: Change = ontology => ({ removed: naming(ontology, "Là") })
  expect(patched(text, format, change)).toBe(`${head}\n${comment}\n${foot}`)
})

// In these texts a comment above a class repeats its name, as a title does. The Turtle and
// functional ones are indented as well, so the comment does not begin at the start of its line.
test.each<[OntologyFormat, text: string]>([
  ["turtle", `${turtle}\n  ### ${x("Là")}\n\n  <${x("Là")}> a owl:Class .\n`],
  [
    "functional",
    `Prefix(:=<http://x.org/#>)\nOntology(\n  # Class: :Là (:Là)\n\n  Declaration(Class(:Là))\n\n  # Class: <${x("B")}> (Là)\n\n  SubClassOf(:B :Là)\n)`,
  ],
  [
    "owlxml",
    `<Ontology xmlns="http://www.w3.org/2002/07/owl#">\n  <!-- ${x("Là")} -->\n\n  <Declaration><Class IRI="${x("Là")}"/></Declaration>\n</Ontology>`,
  ],
  [
    "rdfxml",
    rdfXml.replace(
      "</rdf:RDF>",
      `  <!-- ${x("Là")} -->\n\n  <owl:Class rdf:about="${x("Là")}"/>\n</rdf:RDF>`,
    ),
  ],
])("a comment that names a class is renamed with it, and copied for its neighbours: %s", (format, text) => {
  const change: Change = ontology => {
    const removed = naming(ontology, "Là")
    return { removed, added: JSON.parse(JSON.stringify(removed).replaceAll(x("Là"), x("Où"))) }
  }
  // Where the name stands in brackets without a colon, it is the title of the other class that
  // shows it as a label. That one is left as it is; all other spellings change.
  const expected = text.replaceAll(/(?<!\()Là|(?<=\(:)Là/g, "Où")
  // Turtle may write the new name in full or with its prefix. Both sides are brought to the short
  // form before they are compared, so the test accepts either.
  expect(patched(text, format, change)?.replace(`<${x("Où")}> a`, `:Où a`)).toBe(
    expected.replace(`<${x("Où")}> a`, `:Où a`),
  )
  // A new class gets a title of its own in the manner of its neighbours: some line has to begin
  // with a comment sign and name it.
  const more = patched(text, format, () => ({ added: [isClass("Lb")] }))
  expect(more).toMatch(/^ *(?:#|<!--).*#?Lb/m)
})

test("RDF/XML: a property is renamed in a long text where elements declare their prefixes", () => {
  // The prefix n is declared in this very element and nowhere in the head. Whoever reads only the
  // head of a long text would not know what the element is called.
  const note = `<n:note xmlns:n="http://x.org/#">one</n:note>`
  const declaration = '<owl:AnnotationProperty rdf:about="http://x.org/#note"/>'
  const text = rdfXml
    .replace("<rdfs:label>Pizza</rdfs:label>", note)
    .replace("</rdf:RDF>", `${declaration}\n${"<!-- more -->\n".repeat(25_000)}</rdf:RDF>`)
  // What comes out is read again and not compared with a text, so the test leaves open how the new
  // element declares its prefix.
  const after = patched(text, "rdfxml", ontology => {
    const removed = naming(ontology, "note")
    return { removed, added: JSON.parse(JSON.stringify(removed).replaceAll(x("note"), x("remark"))) }
  })
  const { ontology } = parseOntology(after!, "rdfxml")
  expect([naming(ontology, "note").length, naming(ontology, "remark").length]).toEqual([0, 2])
})

test("N-Triples: a general axiom with annotations does not stay in a long text without them", () => {
  // The axiom has an expression on both sides and an annotation, so in triples it has no named
  // subject by which it could be found.
  const general = `Prefix(:=<http://x.org/#>) Ontology(Declaration(Class(:A)) Declaration(Class(:B)) Declaration(AnnotationProperty(:by))
    SubClassOf(Annotation(:by "me") ObjectUnionOf(:A :B) ObjectComplementOf(:B)))`
  const text = ontologyText(parseOntology(general).ontology, "ntriples") + "# more\n".repeat(50_000)
  const after = patched(text, "ntriples", ontology => ({ removed: [...ontology.axioms("SubClassOf")] }))
  // Either no patch is made, and the text has to be written anew, or the axiom must be gone. What
  // may not happen is a patch that leaves the axiom there and only drops its annotations.
  expect(after && parseOntology(after).ontology.count("SubClassOf")).toBeFalsy()
})

test("RDF/XML: elements may have any letters in their names", () => {
  // The property is both declared and used as the name of an element. A pattern that knows only
  // plain letters in tags would pass over the element with the label.
  const text = rdfXml
    .replace('"eats"/>', '"eats"/>\n  <owl:AnnotationProperty rdf:ID="Là"/>')
    .replace("<rdfs:label>Pizza</rdfs:label>", "<Là>one</Là>")
  const note = (value: string): Axiom => ({
    type: "AnnotationAssertion",
    property: x("Là"),
    subject: x("Pizza"),
    value: { value },
  })
  expect(patched(text, "rdfxml", () => ({ removed: [note("one")], added: [note("two")] }))).toBe(
    text.replace(">one<", ">two<"),
  )
})

test("Turtle: a renamed class keeps all that is said about it, however it is written", () => {
  // The subject is written in full here, while other places use the prefix. The new name comes in
  // its short form, and the rest of the statement has to stay attached to it.
  const text = turtle.replace(":Pizza a", "<http://x.org/#Pizza> a")
  expect(patched(text, "turtle", renamed)).toBe(text.replace("<http://x.org/#Pizza> a", ":Pie a"))
})

test("Turtle: prefixes are declared in the way of the text, and rewritten only where they are used", () => {
  const prefix = (name: string, namespace: string): Axiom => ({ type: "Prefix", prefix: name, namespace })
  // The new line has the other way to declare a prefix, without the at sign and the dot. So the
  // sample can show that an edit keeps the form that it finds.
  const declared = `${turtle.replace("@prefix owl:", "PREFIX ex: <http://e.x/>\n@prefix owl:")}`
  // In a text that uses the form with the at sign, the new prefix is declared like that, behind
  // the last one.
  expect(patched(turtle, "turtle", () => ({ added: [prefix("ex", "http://e.x/")] }))).toBe(
    turtle.replace("schema#> .", "schema#> .\n@prefix ex: <http://e.x/> ."),
  )
  // A prefix with another namespace is changed within its line: the form and the place of the
  // declaration stay.
  expect(
    patched(declared, "turtle", () => ({
      removed: [prefix("ex", "http://e.x/")],
      added: [prefix("ex", "http://e.x/2/")],
    })),
  ).toBe(declared.replace("http://e.x/", "http://e.x/2/"))
  // Names in the text do not use this prefix, so its line can go, and the sample comes out again.
  expect(patched(declared, "turtle", () => ({ removed: [prefix("ex", "http://e.x/")] }))).toBe(turtle)
  // The empty prefix is used throughout the sample. Without it these names would have no meaning,
  // so there is no patch for this and the text has to be written anew.
  expect(patched(turtle, "turtle", () => ({ removed: [prefix("", x(""))] }))).toBeUndefined()
})

test.each<[OntologyFormat, text: string]>([
  ["turtle", turtle],
  ["functional", functional],
  ["manchester", manchester],
])("%s: what is new is called by the prefix that came with it", (format, text) => {
  // The prefix and the first name that can use it come in the same change. A patch that looks only
  // at the prefixes of the old text would write the name in full.
  const added: Axiom[] = [
    { type: "Prefix", prefix: "ex", namespace: "http://e.x/" },
    below("Bread", "http://e.x/Food"),
  ]
  expect(patched(text, format, () => ({ added }))).toContain(" ex:Food")
})

test("Turtle: a line that was typed into a comment of another format has signs of its own", () => {
  // Tells where a line stands by its neighbours: here within the comment that begins with the
  // first line of the sample, so the new line comes directly below that.
  const near = "in 1 Everything about bread\nhead"
  // The axiom holds the text alone. The hash is added when it is written, because another format
  // has other signs for a comment.
  const line: Axiom = { type: "Comment", subject: wholeFile, text: "and cake", copy: 1, near }
  expect(patched(turtle, "turtle", () => ({ added: [line] }))).toBe(
    turtle.replace("about bread\n", "about bread\n# and cake\n"),
  )
})

test("a comment comes below the mark of an encoding and below the first one", () => {
  // The mark of the encoding is the very first letter of the file. A comment that is to stand on
  // top must come behind it, or the mark would end up in the middle of the text.
  const marked = `\ufeff${turtle}`
  const line = (near: string): Axiom => ({ type: "Comment", subject: wholeFile, text: "new", copy: 1, near })
  // With "over", the new line goes above the first comment, but still below the mark.
  expect(patched(marked, "turtle", () => ({ added: [line("over 1 Everything about bread")] }))).toBe(
    marked.replace("# E", "# new\n# E"),
  )
  // With "after", it goes below that comment, as it would in a text without the mark.
  expect(patched(marked, "turtle", () => ({ added: [line("after 1 Everything about bread")] }))).toBe(
    marked.replace("bread\n", "bread\n# new\n"),
  )
  // A comment in the first line has to be recognized although the mark stands before its sign.
  expect(parseWithComments("\ufeff! x\nontology: x\n", "obo").ontology.count("Comment")).toBe(1)
})

test("Turtle: a comment of the file leaves those below it with their class when it goes back to its place", () => {
  // The empty line below "flat things" makes this a comment of the file; in the moved text it
  // stands directly above the class and belongs to that. The change leads from the moved text back
  // to this one, and the other comment must stay with its class.
  const text = turtle.replace("# the flat one\n", "# flat things\n\n# the flat one\n")
  const moved = turtle.replace("# the flat one\n", "# the flat one\n# flat things\n")
  const change: Change = ontology => differenceOf(ontology, parseWithComments(text).ontology)
  expect(patched(moved, "turtle", change)).toBe(text)
})

test("N-Triples: an edited value has no short form", () => {
  const [a, property] = [x("A"), x("says")]
  // Each triple stands on its own line with full names, so the format has no prefixes and no
  // abbreviations that a new value could use.
  const text = `<${a}> <${property}> "a" .\n<${property}> <http://www.w3.org/1999/02/22-rdf-syntax-ns#type> <http://www.w3.org/2002/07/owl#AnnotationProperty> .\n`
  // Keeps the axioms as they are but for the value, so only the text between the property and the
  // dot can differ.
  const edited = (value: Literal) =>
    patched(text, "ntriples", ontology => {
      const removed = [...ontology.axioms("AnnotationAssertion")]
      return { removed, added: removed.map(axiom => ({ ...axiom, value })) }
    })
  // A line break in a value has to be written with a backslash, because a statement may not run
  // over two lines.
  expect(edited({ value: "a\nb" })).toBe(text.replace('"a"', '"a\\nb"'))
  const datatype = "http://www.w3.org/2001/XMLSchema#integer"
  // Turtle could write the number as a bare 5. Here it needs its quotes and the full name of its
  // datatype.
  expect(edited({ value: "5", datatype })).toBe(text.replace('"a"', `"5"^^<${datatype}>`))
})

test("OWL/XML: what is new about the ontology stands behind the prefixes, and prefixes may stand behind that", () => {
  // The file in four pieces, so that the annotation can stand in front of the prefix, behind it,
  // or not at all.
  const [start, annotation, prefix, end] = [
    '<Ontology xmlns="http://www.w3.org/2002/07/owl#" ontologyIRI="http://x.org/">\n',
    '  <Annotation><AnnotationProperty IRI="http://x.org/#by"/><Literal>me</Literal></Annotation>\n',
    '  <Prefix name="" IRI="http://x.org/#"/> <!-- own -->\n',
    '  <Declaration><Class IRI="#Food"/></Declaration>\n  <Declaration><Class IRI="#Pizza"/></Declaration>\n</Ontology>\n',
  ]
  const added: Axiom[] = [{ type: "OntologyAnnotation", property: x("by"), value: { value: "me" } }]
  // The comment behind the prefix belongs to that line, so the new annotation comes below both and
  // not between them.
  expect(patched(start + prefix + end, "owlxml", () => ({ added }))).toMatch(/own -->\n +<Annotation>/)
  // Here the prefix stands behind an annotation. It still has to be taken for a prefix and not for
  // the first axiom, and an edit of the declarations leaves both lines alone.
  const text = start + annotation + prefix + end
  expect(patched(text, "owlxml", () => ({ removed: [isClass("Food")] }))).toBe(
    text.replace('  <Declaration><Class IRI="#Food"/></Declaration>\n', ""),
  )
})

test("RDF/XML: an empty line among comments of another format is left out, again and again", () => {
  // Three lines from a format with a sign on each line, where the second is empty. In XML it would
  // become a comment without words.
  const lines = ["one", "", "  two"].map(
    (text): Axiom => ({ type: "Comment", subject: wholeFile, text, copy: 1, near: "head" }),
  )
  const { ontology } = parseWithComments(rdfXml)
  let text: Buffer = Buffer.from(rdfXml)
  // The ontology keeps the empty comment although the text lacks it. So two more changes follow
  // that have nothing to do with comments, and neither may try to write it again.
  for (const added of [lines, [label("Food", "Food")], [label("eats", "eats")]]) {
    // Each round counts its changes from here, so that the patch is told only of what this round
    // has done.
    const since = ontology.changesFromNow()
    ontology.apply({ added, removed: [] })
    text = patchText(text, "rdfxml", ontology, since.changed)!.reduce(applyEdits, text)
  }
  // The first two comments are the two lines with words, in their order, and the blanks before the
  // second are gone.
  expect(
    text
      .toString()
      .match(/<!--.*/g)
      ?.slice(0, 2),
  ).toEqual(["<!-- one -->", "<!-- two -->"])
  // No round may leave a comment that holds nothing but blanks.
  expect(text.toString()).not.toMatch(/<!--\s*-->/)
})

test("RDF/XML: a comment goes from a value and leaves its blanks", () => {
  // The comment stands in the middle of the label. The blanks and line breaks around it are part
  // of the value, so taking them along would change what the class is called.
  const text = rdfXml.replace(
    'rdf:ID="Food"/>',
    'rdf:ID="Food"><rdfs:label>a\n <!-- x -->\n b</rdfs:label></owl:Class>',
  )
  const change: Change = ontology => ({ removed: ontology.commentsOf(x("Food")) })
  expect(patched(text, "rdfxml", change)).toBe(text.replace("<!-- x -->", ""))
})

test("RDF/XML: a new text has no language where the file gives it one", () => {
  // The language in the root tag holds for everything below it. A new label without a language
  // therefore has to take it back with an empty one, or it would be read as English.
  const text = rdfXml.replace("<rdf:RDF ", '<rdf:RDF xml:lang="en" ')
  const change: Change = () => ({ added: [label("Food", "Food")] })
  expect(patched(text, "rdfxml", change)).toContain('<rdfs:label xml:lang="">Food<')
})

test("a text that cannot say all that the ontology says keeps its comments when it is laid out anew", () => {
  const { ontology } = parseWithComments(turtle)
  // In RDF, three equivalent classes are written as pairs, so the text cannot be read back as just
  // this axiom. That must not be a reason to drop the comments of the old text.
  ontology.add({ type: "EquivalentClasses", classes: [x("Pizza"), x("Bread"), x("Food")] })
  const { text } = layOut(Buffer.from(turtle), "turtle", ontology)
  expect(Buffer.from(text).toString()).toContain("# what it is called")
})

test("Turtle: a new value does not touch the line with the dot", () => {
  // The last value stands on one line with the dot. A new value behind it would turn the dot into
  // a semicolon and change that line; in front of it, only a line is added.
  const text = turtle.replace('Class ; rdfs:label "Bread. # no comment" .', "Class ;\n  rdfs:comment 1 .")
  expect(patched(text, "turtle", () => ({ added: [below("Bread", x("Food"))] }))).toBe(
    text.replace("  rdfs:comment 1", "  rdfs:subClassOf :Food ;\n  rdfs:comment 1"),
  )
})

// The line ends with a comment in each row. A value that was simply put at the end of the line
// would fall into the comment and be lost.
test.each<[line: string, change: Change, after: string]>([
  [
    ':A a owl:Class ; rdfs:label "a" . # why',
    () => ({ added: [below("A", x("B"))] }),
    ':A a owl:Class ; rdfs:label "a" ; rdfs:subClassOf :B . # why',
  ],
  [
    ":A a owl:Class ; rdfs:subClassOf :B ; # why\n .",
    () => ({ added: [below("A", x("C"))] }),
    ":A a owl:Class ; rdfs:subClassOf :B ; rdfs:subClassOf :C ; # why\n .",
  ],
  [
    ":A a owl:Class ; rdfs:subClassOf :B . # why",
    () => ({ removed: [below("A", x("B"))] }),
    ":A a owl:Class . # why",
  ],
])("Turtle: a comment stays at the end of its line: %s", (line, change, after) => {
  // Keeps only the beginning of the sample, up to the class that is commented out, and declares
  // the classes B and C that the rows speak of. The line under test comes last.
  const rest = `${turtle.slice(0, turtle.indexOf("# :Cake"))}:B a owl:Class .\n:C a owl:Class .\n`
  expect(patched(`${rest}${line}\n`, "turtle", change)).toBe(`${rest}${after}\n`)
})

test.each<[OntologyFormat, text: string, before: string, after: string]>([
  ["turtle", turtle.replace("<> a", "<http://x.org/o> a"), "<http://x.org/o> a", "<http://x.org/new> a"],
  [
    "turtle",
    turtle.replace("<> a owl:Ontology", '[] a owl:Ontology ; rdfs:label "o"'),
    "[] a owl:Ont",
    "<http://x.org/new> a owl:Ont",
  ],
  [
    "rdfxml",
    rdfXml.replace('about=""', 'about="http://x.org/o"'),
    'about="http://x.org/o"',
    'about="http://x.org/new"',
  ],
])(
  "a new name of the ontology leaves its header in %s, also when others still use the old one",
  (format, text, before, after) => {
    // A statement about Pizza points to the old name of the ontology. It puts that name into the
    // text a second time, where the new name must not go.
    const isDefinedBy: Axiom = {
      type: "AnnotationAssertion",
      property: "http://www.w3.org/2000/01/rdf-schema#isDefinedBy",
      subject: x("Pizza"),
      value: "http://x.org/o",
    }
    const used = patched(text, format, () => ({ added: [isDefinedBy] }))!
    // The ontology without a name in the second row has nothing to remove here, so the change is
    // only an addition there.
    const named: Change = ontology => ({
      removed: [...ontology.axioms("OntologyIri")],
      added: [{ type: "OntologyIri", iri: "http://x.org/new" }],
    })
    // The piece that is replaced contains part of the header in each format, so only the header is
    // expected to change while the reference to the old name stays.
    expect(patched(used, format, named)).toBe(used.replace(before, after))
  },
)

test("what is new in a header without a name stands in that header", () => {
  const comment: Axiom = {
    type: "OntologyAnnotation",
    property: "http://www.w3.org/2000/01/rdf-schema#comment",
    value: { value: "new" },
  }
  // The header has no name but brackets, so it cannot be found by the IRI of the ontology. Its
  // comment stands behind the dot.
  const text = turtle.replace("<> a owl:Ontology .", '[] a owl:Ontology ;\n  rdfs:label "o" . # mine')
  // The dot moves to the new last line and a semicolon takes its place, while the comment stays on
  // the line of the value it was written for.
  expect(patched(text, "turtle", () => ({ added: [comment] }))).toBe(
    text.replace('"o" . # mine', '"o" ; # mine\n  rdfs:comment "new" .'),
  )
  // Now the header is an empty element without any attribute. It has to be opened for the new
  // comment, and the closing tag gets the indentation of the opening one.
  const empty = rdfXml.replace('<owl:Ontology rdf:about=""/>', "<owl:Ontology/>")
  expect(patched(empty, "rdfxml", () => ({ added: [comment] }))).toBe(
    empty.replace(
      "<owl:Ontology/>",
      "<owl:Ontology>\n    <rdfs:comment>new</rdfs:comment>\n  </owl:Ontology>",
    ),
  )
  const name: Axiom = { type: "OntologyIri", iri: "http://x.org/new" }
  // The name goes into the same element as an attribute. A second header beside the nameless one
  // would be wrong.
  expect(patched(empty, "rdfxml", () => ({ added: [name] }))).toBe(
    empty.replace("<owl:Ontology/>", '<owl:Ontology rdf:about="http://x.org/new"/>'),
  )
})

test("RDF/XML: a value that stood in an attribute is edited", () => {
  // Takes the whole description of Pizza from the sample, with the blanks before it, so that it
  // can be replaced by a tag that says the label in an attribute.
  const [element] = / {2}<owl:Class rdf:about[\s\S]*?<\/owl:Class>/.exec(rdfXml)!
  const change: Change = () => ({ removed: [label("Pizza", "Pizza")], added: [label("Pizza", "Pie")] })
  const text = rdfXml.replace(element, '  <owl:Class rdf:about="&x;Pizza" rdfs:label="Pizza"/>')
  // The new value does not go back into the attribute. The tag is opened, and the label stands in
  // it as an element, as it does elsewhere in the file.
  expect(patched(text, "rdfxml", change)).toBe(
    rdfXml.replace(
      element,
      '  <owl:Class rdf:about="&x;Pizza">\n    <rdfs:label>Pie</rdfs:label>\n  </owl:Class>',
    ),
  )
})

test("RDF/XML: what a tag says in attributes stays when that gets another type", () => {
  // The name of this element is its type, and the label is an attribute of the same tag. Changing
  // the type rewrites the tag, and what else it says must come along.
  const text = rdfXml.replace('rdf:ID="Food"/>', 'rdf:ID="Food"/>\n  <Food rdf:about="#i" rdfs:label="i"/>')
  const isOf = (type: string): Axiom => ({ type: "ClassAssertion", class: x(type), individual: x("i") })
  const change: Change = () => ({ removed: [isOf("Food")], added: [isOf("Pizza")] })
  // Leaves the blanks open and asks for the new name on both tags with the label between them.
  expect(patched(text, "rdfxml", change)).toMatch(
    /<Pizza rdf:about="#i">\s+<rdfs:label>i<\/rdfs:label>\s+<\/Pizza>/,
  )
})

test("OBO: a term that only an alternative id tells of keeps what that says when there is more to say", () => {
  // Nothing but the last line speaks of X:9. An alternative id tells that the term was merged into
  // X:2, and that is lost if the line goes without something in its place.
  const text = "ontology: x\n\n[Term]\nid: X:2\nname: two\nalt_id: X:9\n"
  const { ontology } = parseWithComments(text, "obo")
  const since = ontology.changesFromNow()
  const [nine, two] = ["X_9", "X_2"].map(name => `http://purl.obolibrary.org/obo/${name}`) as [Iri, Iri]
  ontology.add({ type: "SubClassOf", subClass: nine, superClass: two })
  const edits = patchBlocks(atOnce(openObo(Buffer.from(text))), "obo", ontology, since.changed)
  // The patch of the blocks alone may give up, and then there is nothing to check. When it does
  // give edits, the new text has to say exactly what the ontology says.
  if (edits) expect(saysTheSame(applyEdits(Buffer.from(text), edits), "obo", ontology)).toBe(true)
  // The whole way through patchText must end in a text that tells by what the old term was
  // replaced.
  expect(
    patched(text, "obo", () => ({ added: [{ type: "SubClassOf", subClass: nine, superClass: two }] })),
  ).toContain("replaced_by: X:2")
})

test("OBO: neither a merged term nor a former namespace stays in the text when another term gets a new id", () => {
  // Each stanza gets the same namespace y. The texts are thus equal but for ids, names and what is
  // replaced below.
  const textOf = (...stanzas: readonly string[]) =>
    ["ontology: x\n", ...stanzas.map(lines => `[Term]\nid: X:${lines}\nnamespace: y\n`)].join("\n")
  const text = textOf("1\nname: one", "2\nname: two", "3\nname: three")
  // Three things change at once: X:2 becomes an alternative id of X:1, X:3 is now X:4, and the
  // last term has another namespace. The first replacement meets the first stanza, and the second
  // is bound to the end of the text.
  const wanted = textOf("1\nname: one", "4\nname: three")
    .replace("y\n", "y\nalt_id: X:2\n")
    .replace(/y\n$/, "other\n")
  const change: Change = ontology => differenceOf(ontology, parseOntology(wanted).ontology)
  expect(patched(text, "obo", change)).toBe(wanted)
})

test.each(["turtle", "ntriples", "rdfxml"] as const)(
  "%s: an axiom that has a note beside it may come and go without",
  format => {
    const { ontology } = parseOntology(`${turtle}:Pizza rdfs:subClassOf :Bread .`)
    // The same statement twice, once bare and once with a note. They are two axioms for the
    // ontology, but in RDF they share the triple that says it.
    const [plain, noted] = [{}, { annotations: [{ property: x("why"), value: { value: "why" } }] }].map(
      more => ({
        ...below("Pizza", x("Bread")),
        ...more,
      }),
    ) as [Axiom, Axiom]
    const text = ontologyText(ontology, format)
    // The bare axiom is in the text already, so only the note has to be added.
    const both = patched(text, format, () => ({ added: [noted] }))!
    expect(both).toContain("why")
    // Adding the bare axiom beside the one with the note changes nothing in the text, because its
    // triple stands there.
    expect(patched(both, format, () => ({ added: [plain] }))).toBe(both)
    // When the note goes, the shared triple must stay for the bare axiom. What comes out is the
    // text from before the note.
    expect(patched(both, format, () => ({ removed: [noted], added: [plain] }))).toBe(text)
  },
)

test("RDF/XML: what is said of a name of one letter is found", () => {
  // With a name as short as this, a search for the label meets the same letter in the ID and in
  // the value. Only the element of the label may go; its tags around it stay as they are.
  const text = rdfXml.replace('rdf:ID="Food"/>', 'rdf:ID="F"><rdfs:label>F</rdfs:label></owl:Class>')
  expect(patched(text, "rdfxml", () => ({ removed: [label("F", "F")] }))).toBe(
    text.replace("<rdfs:label>F</rdfs:label>", ""),
  )
})

test("Turtle: what is deleted goes from nodes in brackets, and nothing else in them or beside them", () => {
  // Brackets within brackets, with values in three kinds of quotes and with names whose prefix
  // ends in a digit. The name that is deleted stands in the outermost of them.
  const port = `[ a x2:In , x2:Out ; x2:scale [ x2:of 1 ; rdfs:label """one""" ] ,
    [ rdfs:label 'two' ; x2:of "2" ; x2:in [ a x2:Bread ] ] ]`
  // Stands beside the other node as a value of the same property and has nothing to do with the
  // change. It has to come through without a changed blank.
  const other = '[ x2:name "B" ; a x2:Bread ; x2:scale [ x2:of 1.5 ; x2:is true ] ]'
  const text = `@prefix x2: <http://x.org/#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
x2:amp a x2:Bread ; x2:port ${other} , ${port} .
x2:In a rdfs:Class .
x2:Out a rdfs:Class .
`
  // The type goes from its node together with the comma behind it, and the line that declares it
  // goes, too.
  const after = text.replace("x2:In , ", "").replace("x2:In a rdfs:Class .\n", "")
  const change: Change = ontology => differenceOf(ontology, parseOntology(after).ontology)
  expect(patched(text, "turtle", change)).toBe(after)
})

test("Turtle: new statements get the blanks that a text without needless ones lacks", () => {
  // Needs no blank between a dot and the next statement, nor around quotes and semicolons. The new
  // class is put between two statements that touch each other.
  const text = `@prefix :<http://x.org/#>.@prefix owl:<${w3("2002/07/owl")}>.<http://x.org/#A>a owl:Class;owl:versionInfo'1'.:i a :A.`
  // The new statement starts on a line of its own and keeps a blank to the one behind it, which
  // else would follow the dot directly.
  expect(patched(text, "turtle", () => ({ added: [isClass("B")] }))).toBe(
    text.replace(".:i", ".\n:B a owl:Class. :i"),
  )
})

// In the first row, four blanks might be a fixed step or the width of the name and a blank, and
// the four are kept. In the second, seven blanks are just the width of :Apple and one more, so
// below :Beet with its five letters there are six.
test.each([
  [":A1", "    ", "    "],
  [":Apple", "       ", "      "],
])("Turtle: behind %s and “%s” the next statement is indented by “%s”", (name, indent, next) => {
  const text = `@prefix : <http://x.org/#> .
@prefix owl: <${w3("2002/07/owl")}> .
@prefix rdfs: <${w3("2000/01/rdf-schema")}> .
${name} a owl:Class ;\n${indent}rdfs:label "A" .\n`
  const change: Change = () => ({ added: [isClass("Beet"), label("Beet", "B")] })
  expect(patched(text, "turtle", change)).toContain(`\n:Beet a owl:Class ;\n${next}rdfs:label "B" .`)
})

// The gap is what stands between the last value and the dot. When that value goes, the semicolon
// before it goes as well, but the dot keeps its gap to the value that is now the last.
test.each(["", " ", "\n"])("Turtle: without its last value, a statement still ends with “%s.”", gap => {
  const head = `@prefix : <http://x.org/#> . @prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
:Pie a owl:Class;\n  rdfs:label "Pie"`
  const change: Change = () => ({ removed: [label("Pie", "Tart")] })
  expect(patched(`${head};\n  rdfs:label "Tart"${gap}.\n`, "turtle", change)).toBe(`${head}${gap}.\n`)
})

test("Turtle: the declaration that no longer follows from the rest", () => {
  // The property is declared only as one of RDF, and its range, a class, tells that it relates
  // things. The restriction that uses it is cut out, since it would tell the same.
  const text = turtle
    .replace("@prefix owl:", "@prefix rdf: <http://www.w3.org/1999/02/22-rdf-syntax-ns#> .\n@prefix owl:")
    .replace(
      ":eats a owl:ObjectProperty .",
      `:eats a rdf:Property ; rdfs:range :Food .\n:likes a rdf:Property ; rdfs:subPropertyOf :eats .`,
    )
    .replace(/ , \[[^\]]*\]/, "")
  const change: Change = ontology => ({ removed: [...ontology.axioms("ObjectPropertyRange")] })
  // With the range gone, nothing tells the kind of property any longer. The declaration of it
  // takes the place of what has been removed.
  expect(patched(text, "turtle", change)).toBe(
    text.replace("rdf:Property ; rdfs:range :Food .", "rdf:Property , owl:ObjectProperty ."),
  )
})

test("Turtle: what was said with a property of an import stays as it stands when the property is declared", () => {
  // The file does not declare what kind of property :knows is, so the statement with it is read as
  // an annotation. Its three blanks show whether the line is written anew.
  const text = `@prefix : <http://x.org/#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
:Kim   :knows :Tom .
:knows <http://www.w3.org/2000/01/rdf-schema#domain> :Person .
`
  const isRelation: Axiom = { type: "Declaration", kind: "ObjectProperty", entity: x("knows") }
  const declared = text.replace(":Person .", ":Person ;\n    a owl:ObjectProperty .")
  // The declaration is added to the statement about the property, and the line that uses it is not
  // touched although it would now be read in another way.
  expect(patched(text, "turtle", () => ({ added: [isRelation] }))).toBe(declared)
  // Here the annotation is removed in the same change, so its line has to go. The two cases differ
  // in that one point.
  const change: Change = ontology => ({
    added: [isRelation],
    removed: ontology.find("AnnotationAssertion", "property", x("knows")),
  })
  expect(patched(text, "turtle", change)).toBe(declared.replace(":Kim   :knows :Tom .\n", ""))
})

/**
 * Joins as many pieces as asked for, each made from its index, which starts at 0.
 */
const numbered = (size: number, write: (index: number) => string) =>
  Array.from({ length: size }, (_, index) => write(index)).join("")
test.each<[what: string, OntologyFormat, text: (size: number) => string]>([
  [
    "many values",
    "turtle",
    size =>
      turtle.replace(
        '"Pizza" ,',
        numbered(size, index => `"${index}" , [ :of "the same" ] , `),
      ),
  ],
  [
    "a long list",
    "rdfxml",
    size => {
      // Each cell points to the next by its number: n-0 to n-1 and so on. The last one points to a
      // node that the text does not describe.
      const cells = numbered(
        size,
        index =>
          `<rdf:Description rdf:nodeID="n-${index}"><rdf:first>x</rdf:first><rdf:rest rdf:nodeID="n-${index + 1}"/></rdf:Description>`,
      )
      return rdfXml.replace("<rdfs:label>", `<in rdf:nodeID="n-0"/>$&`).replace("</rdf:RDF>", `${cells}$&`)
    },
  ],
])("an edit beside %s takes no longer than it must", (_, format, text) => {
  // The edit itself is small and has nothing to do with the many values or the long list beside
  // it. It still has to succeed, which the comparison makes sure of at each size.
  const edit = (size: number) =>
    expect(patched(text(size), format, () => ({ added: [label("Pizza", "Pie")] }))).toContain("Pie")
  expect(growth(edit, 4_000)).toBeLessThan(5)
})

test("N-Triples: the nodes of an expression go with it", () => {
  // The lines of the node _:r stand before and behind the line that uses it, with declarations in
  // between. So they have to be found by the name of the node and not by their place.
  const triples = `_:r <rdf#type> <owl#Restriction> .
<x#Pizza> <rdf#type> <owl#Class> .
# what it has to have
<x#Pizza> <rdfs#subClassOf> _:r .
_:r <owl#onProperty> <x#has> .
<x#has> <rdf#type> <owl#ObjectProperty> .
_:r <owl#someValuesFrom> <x#Cheese> .
<x#Cheese> <rdf#type> <owl#Class> .
`
  const iris = {
    x: "x.org/",
    rdf: "www.w3.org/1999/02/22-rdf-syntax-ns",
    rdfs: "www.w3.org/2000/01/rdf-schema",
    owl: "www.w3.org/2002/07/owl",
  }
  // The triples are written with short names to be readable. This puts the full namespace in place
  // of each before a text is read or compared.
  const full = (text: string) =>
    Object.entries(iris).reduce(
      (done, [short, iri]) => done.replaceAll(`<${short}#`, `<http://${iri}#`),
      text,
    )
  const change: Change = ontology => ({
    removed: [...ontology.axioms("SubClassOf")],
    added: [below("Pizza", x("Cheese"))],
  })
  // What has to remain: all lines but those whose subject is the node.
  const lines = triples
    .split("\n")
    .filter(line => !line.startsWith("_:"))
    .join("\n")
  // The line that pointed to the node now names the class, and its comment stays above it.
  expect(patched(full(triples), "ntriples", change)).toBe(full(lines.replace("_:r", "<x#Cheese>")))
})

test("OBO: a class with a name of the ontology's own is renamed and edited where it stands", () => {
  // The ontology is named by an IRI, and the ids have no prefix. Such an id stands for a name that
  // begins with that of the ontology, so Pizza here is the same as in the other samples.
  const text =
    "format-version: 1.2\nontology: http://x.org/\n\n! the flat one\n[Term]\nid: Pizza\nname: Pizza\n\n[Term]\nid: Calzone\nis_a: Pizza ! Pizza\n"
  // The id changes where it is declared and where another term points to it. The label is still
  // Pizza, both in its own line and in the comment behind the link.
  expect(patched(text, "obo", renamed)).toBe(
    text.replace("id: Pizza", "id: Pie").replace("is_a: Pizza", "is_a: Pie"),
  )
  const change: Change = () => ({ added: [below("Pizza", x("Calzone"))] })
  expect(patched(text, "obo", change)).toBe(text.replace("name: Pizza\n", "name: Pizza\nis_a: Calzone\n"))
})

test("OBO: a class keeps its one link to another whose label has changed, too", () => {
  // The comment behind the last link repeats the label of the other term, as these files often do.
  const text = "ontology: x\n\n[Term]\nid: X:1\nname: beer\n\n[Term]\nid: X:2\nname: ale\nis_a: X:1 ! beer\n"
  const change: Change = ontology => {
    const removed = [...ontology.axioms("AnnotationAssertion")].filter(({ property }) =>
      property.endsWith("#label"),
    )
    return { removed, added: removed.map(label => ({ ...label, value: { value: "new" } })) }
  }
  // Both labels change, yet the link keeps its line with the old word in the comment. Had it been
  // written again as something new, the term would have it twice or with another comment.
  expect(patched(text, "obo", change)).toBe(text.replace(/name: .*/g, "name: new"))
})

test("OBO: a property without a statement comes and goes while another name changes", () => {
  const term = (id: string) => `ontology: x\n\n[Term]\nid: X:${id}\n`
  // The first text has a property that nothing uses beside its term, and the second has another
  // term and no property.
  const texts = [`${term("1")}\n[Typedef]\nid: X:8\nis_metadata_tag: true\n`, term("2")] as const
  // Runs both ways, so the stanza of the property once goes and once comes, each time while the
  // name of the term changes.
  for (const [before, after] of [texts, texts.toReversed()])
    expect(
      patched(before!, "obo", ontology => differenceOf(ontology, parseWithComments(after!, "obo").ontology)),
    ).toBe(after)
})

test("OBO: several names change in one line of axioms", () => {
  // The first axiom is there twice within the same line. A renaming that stops at the first hit
  // would leave the other one with the old name.
  const axioms = ["Pizza", "eats", "Pizza"].map(name => `SubDataPropertyOf(<${x(name)}> <${x("has")}>)`)
  const text = `ontology: http://x.org/\nowl-axioms: Ontology(${axioms.join(" ")})\n\n[Term]\nid: X:1\n`
  const change: Change = ontology => {
    // The declarations that follow from the line are taken along, so that none of them keeps an
    // old name.
    const removed = [...ontology.axioms("SubDataPropertyOf"), ...ontology.axioms("Declaration")]
    const now = JSON.stringify(removed).replaceAll(x("Pizza"), x("Pie")).replaceAll(x("eats"), x("likes"))
    return { removed, added: JSON.parse(now) }
  }
  expect(patched(text, "obo", change)).toBe(text.replaceAll("Pizza", "Pie").replaceAll("eats", "likes"))
})

/**
 * The first two lines of the header bear on the stanzas: one describes the type of a synonym, the
 * other gives a namespace to terms without one of their own. An edit up there can thus change what
 * is read from a stanza below.
 */
const oddObo = `synonymtypedef: kid "by children"
default-namespace: usual
ontology: x

[Term]
id: X:1
name: one
synonym: "uno" EXACT kid []

[Term]
id: X:2
name: two
namespace: other

[Typedef]
id: near
name: is near
`
const near = "<http://purl.obolibrary.org/obo/x#near>"
/**
 * An axiom that consists of names alone, without a label or any other quoted text. OBO has no line
 * of its own for it, so it stands in the header.
 */
const wordless = `owl-axioms: Ontology(SubDataPropertyOf(${near} ${near}))`

// Each row turns the sample into the wanted text by one replacement, and the change is what
// differs in meaning between the two. When the first lines go, an empty line stays in their place.
test.each([
  ["a term with a namespace of its own goes", "\n\n[Term]\nid: X:2\nname: two\nnamespace: other", ""],
  ["a synonym type is described otherwise", "by children", "by kids"],
  ["the first lines go", oddObo.slice(0, oddObo.indexOf("ontology")), "\n"],
  ["an axiom without words", "ontology: x", `ontology: x\n${wordless}`],
])("OBO: %s", (_, before, after) => {
  const text = oddObo.replace(before, () => after)
  const change: Change = ontology => differenceOf(ontology, parseWithComments(text, "obo").ontology)
  expect(patched(oddObo, "obo", change)).toBe(text)
})

/**
 * Each line in here has a comment behind it, named after what it belongs to: p for the prefix, a
 * and b for the classes. In RDF/XML the head has none. The long namespaces are filled in by the
 * test.
 */
const withNotes: Partial<
  Record<OntologyFormat, readonly [head: string, a: string, b: string, foot: string]>
> = {
  turtle: [
    "@prefix : <http://x.org/#> . # p\n",
    "<x:A> a <OWL#Class> . # a\n",
    "<x:B> a <OWL#Class> . # b\n",
    "",
  ],
  manchester: ["Prefix: : <http://x.org/#> # p\nOntology:\n", "Class: <x:A> # a\n", "Class: <x:B> # b\n", ""],
  functional: [
    "Prefix(:=<http://x.org/#>) # p\nOntology(\n",
    "Declaration(Class(<x:A>)) # a\n",
    "Declaration(Class(<x:B>)) # b\n",
    ")\n",
  ],
  rdfxml: [
    '<rdf:RDF xmlns:rdf="RDF#" xmlns:owl="OWL#">\n',
    '  <owl:Class rdf:about="x:A"/> <!-- a -->\n',
    '  <owl:Class rdf:about="x:B"/> <!-- b -->\n',
    "</rdf:RDF>\n",
  ],
}
test.each(Object.entries(withNotes))("a comment behind a statement in %s stays there", (format, parts) => {
  const w3 = "http://www.w3.org/"
  const [head, a, b, foot] = parts.map(part =>
    part.replace("OWL#", `${w3}2002/07/owl#`).replace("RDF#", `${w3}1999/02/22-rdf-syntax-ns#`),
  ) as [string, string, string, string]
  const text = head + a + b + foot
  const expectEdited = (expected: string, change: Change) =>
    expect(patchedLike(expected, text, format as OntologyFormat, change)).toBe(expected)
  const isClass = (entity: Iri): Axiom => ({ type: "Declaration", kind: "Class", entity })
  // The class goes together with the comment on its line, and the lines around it close up.
  expectEdited(head + b + foot, () => ({ removed: [isClass("x:A")] }))
  // The new class is written like its neighbour, but the comment of that one is not copied and
  // does not move.
  const more = b.replace("x:B", "x:C").replace(/ (?:#|<!--) b.*/, "")
  expectEdited(head + a + b + more + foot, () => ({ added: [isClass("x:C")] }))
  // A prefix of RDF/XML is an attribute of the root tag and has no line with a comment here, so
  // the last step does not apply.
  if (format === "rdfxml") return
  const prefix: Axiom = { type: "Prefix", prefix: "", namespace: "http://x.org/#" }
  // The prefix is not used by the classes, whose names are written in full, so its line can go
  // with its comment.
  expectEdited(text.replace(/.* # p\n/, ""), () => ({ removed: [prefix] }))
})

/**
 * The same union in four formats, with a comment behind two of its members and more than one blank
 * before each. The name Bà ends with a byte that looks like a blank when the bytes are read as
 * single letters.
 */
const drinks: Partial<Record<OntologyFormat, string>> = {
  turtle: `@prefix : <x:> . @prefix owl: <http://www.w3.org/2002/07/owl#> .
:D owl:equivalentClass [ a owl:Class ; owl:unionOf (
  :A   # hot
  :Bà   # strong
  :C ) ] .
`,
  functional: `Prefix(:=<x:>) Ontology(
EquivalentClasses(:D ObjectUnionOf(
  :A   # hot
  :Bà   # strong
  :C )))
`,
  manchester: `Prefix: : <x:>
Ontology:
Class: :D
  EquivalentTo:
  :A   # hot
  or :Bà   # strong
  or :C
Class: :A
Class: :Bà
Class: :C
Class: :E
`,
  owlxml: `<Ontology xmlns="http://www.w3.org/2002/07/owl#">
  <EquivalentClasses><Class IRI="x:D"/><ObjectUnionOf>
  <Class IRI="x:A"/>   <!-- hot -->
  <Class IRI="x:Bà"/>   <!-- strong -->
  <Class IRI="x:C"/> </ObjectUnionOf></EquivalentClasses>
</Ontology>
`,
}
test.each(Object.entries(drinks))(
  "comments within an expression stay when it is edited in %s",
  (name, text) => {
    const format = name as OntologyFormat
    // The wanted text gives both the change and the result, so the comments of that text are part
    // of the change as well.
    const changedTo = (expected: string) =>
      patched(text, format, ontology => differenceOf(ontology, parseWithComments(expected, format).ontology))
    for (const other of ["A", "B", "C"]) {
      // The optional à lets the pattern take the whole of the longer name.
      const expected = text.replace(new RegExp(`(:)${other}à?`), "$1E")
      expect(changedTo(expected)).toBe(expected)
    }
    // Takes out the line of one member with its comment. The members before and behind it and the
    // other comment have to stay as they are.
    const [strong] = /.*strong.*\n/.exec(text)!
    expect(changedTo(text.replace(strong, ""))).toBe(text.replace(strong, ""))
  },
)

test("what a long text no longer says of a name by other words is missed without reading it all", () => {
  // The name eats is used in two roles, for annotations and for data. The first axiom is the one
  // that goes, and the other still uses the name.
  const text = `Prefix(:=<http://x.org/#>)
Ontology(<http://x.org/>
SubAnnotationPropertyOf(:eats :does)
DataPropertyDomain(:eats :Food)
)`
  const { ontology } = parseOntology(text, "functional")
  const since = ontology.changesFromNow()
  ontology.apply({ added: [], removed: [...ontology.axioms("SubAnnotationPropertyOf")] })
  const blocks = atOnce(openFunctional(Buffer.from(text)))
  // Calls the patch of the blocks directly, without the way around it that patchText may take.
  // Undefined tells that this patch alone cannot give the right text.
  expect(patchBlocks(blocks, "functional", ontology, since.changed)).toBeUndefined()
})

/**
 * The numbers 0 to 899, which give the classes C0 to C899. There are enough of them to make a long
 * text, and one of them is renamed.
 */
const hundreds = Array.from({ length: 900 }, (_, index) => index)
// Each text has a title above each class and a link in the header that is relative to the file.
// Writing such a text anew would be likely to touch one of them.
test.each<[OntologyFormat, text: string]>([
  [
    "turtle",
    `@prefix : <http://x.org/#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://x.org/> a owl:Ontology ; rdfs:seeAlso <manual.html> .
${hundreds.map(index => `\n###  http://x.org/#C${index}\n:C${index} a owl:Class ;\n  rdfs:label "${index}" .\n`).join("")}`,
  ],
  [
    "functional",
    `Prefix(:=<http://x.org/#>)
Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)
Ontology(<http://x.org/>
Annotation(rdfs:seeAlso <manual.html>)
${hundreds.map(index => `\n# Class: :C${index} (:C${index})\n\nDeclaration(Class(:C${index}))\nAnnotationAssertion(rdfs:label :C${index} "${index}")\n`).join("")})`,
  ],
  [
    "rdfxml",
    `<rdf:RDF xml:base="http://x.org/" xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"
    xmlns:owl="http://www.w3.org/2002/07/owl#" xmlns:rdfs="http://www.w3.org/2000/01/rdf-schema#">
<owl:Ontology rdf:about="http://x.org/"><by xmlns="http://y.org/#" rdf:resource="manual.html"/></owl:Ontology>
${hundreds.map(index => `\n    <!-- http://x.org/#C${index} -->\n\n    <owl:Class rdf:about="#C${index}">\n        <rdfs:label>${index}</rdfs:label>\n    </owl:Class>\n`).join("")}</rdf:RDF>`,
  ],
])(
  "%s: a renaming and another edit change only their lines in a long text with titles",
  async (format, text) => {
    const { ontology } = parseOntology(text, format)
    const since = ontology.changesFromNow()
    const removed = naming(ontology, "C7")
    // Only what names C7 itself is rewritten here, so C70 and its like keep their names although
    // they begin in the same way.
    const added = JSON.parse(JSON.stringify(removed).replaceAll(x("C7"), x("Seven")))
    ontology.apply({ removed, added: [...added, label("C20", "twenty")] })
    // The function gives the ontology and its changes at the moment when they are asked for.
    const edited = await textFor(Buffer.from(text), format, () => ({ ontology, changed: since.changed }))
    const now = await edited.joined()
    const lines = now.toString().split("\n")
    // The lines of the old text that the new one no longer has. What was only added does not show
    // up here.
    const gone = text.split("\n").filter(line => !lines.includes(line))
    // A line may be gone only if it speaks of C7 or holds the label "20", behind which the second
    // label was added. The test is a little wide, since C70 to C79 contain the same letters.
    expect(gone.every(line => line.includes("C7") || line.includes('"20"'))).toBe(true)
    expect(saysTheSame(now, format, ontology)).toBe(true)
  },
)

test.each(["turtle", "rdfxml", "owlxml", "functional", "manchester", "jsonld"] as const)(
  "%s: a text that is laid out anew keeps its links in relation to the file",
  format => {
    // Has a link that is relative to the file, and a label that looks like the name of a file in
    // brackets. The first has to stay short, while the second is only text and must not be taken
    // for a name.
    const { ontology } = parseOntology(
      `@prefix : <#> . <> a <http://www.w3.org/2002/07/owl#Ontology> ; <http://www.w3.org/2000/01/rdf-schema#seeAlso> <manual.html> .
:A a <http://www.w3.org/2002/07/owl#Class> ; <http://www.w3.org/2000/01/rdf-schema#label> "<file:///x>" .`,
      "turtle",
    )
    // There is no old text to learn from, so everything is laid out from the ontology alone.
    const { text } = layOut(Buffer.from(""), format, ontology)
    // Directly before and behind the name stands a quote or a bracket, so no folder and no base
    // was put in front of it.
    expect(Buffer.from(text).toString()).toMatch(/["<>]manual\.html["<>]/)
    expect(saysTheSame(Buffer.from(text), format, ontology)).toBe(true)
    const full = parseOntology(ontologyText(ontology, format), format)
    // Read back, the short form and the one that ontologyText writes have to give the same
    // ontology.
    expect(parseOntology(Buffer.from(text), format).ontology.fingerprint).toBe(full.ontology.fingerprint)
  },
)

test.each(Object.keys(formats) as OntologyFormat[])(
  "%s: the first class of a new ontology stands there as in any other",
  format => {
    // What a new file holds before anything is said in it: one prefix and the name of the
    // ontology.
    const head: readonly Axiom[] = [
      { type: "Prefix", prefix: "", namespace: x("") },
      { type: "OntologyIri", iri: "http://x.org/" },
    ]
    const first = [isClass("Pie"), label("Pie", "Pie")]
    // The first text contains the head alone, so the patch finds no neighbour that would show how
    // a class is written here.
    const now = patched(ontologyText(Ontology.of(head), format), format, () => ({ added: first }))!
    const linesOf = (text: string) => text.split("\n").filter(Boolean)
    // Patching in the class has to give the same lines as writing the whole ontology at once.
    // Empty lines are left out of the comparison.
    expect(linesOf(now)).toEqual(linesOf(ontologyText(Ontology.of([...head, ...first]), format)))
  },
)

/**
 * Gives the same texts with any prefix. The letter f with a colon also occurs in quoted texts, in
 * comments and within a full IRI, where it is no prefix; these places are fixed, while the real
 * ones take the argument.
 */
const inWords = (prefix: string): readonly (readonly [OntologyFormat, string])[] => [
  [
    "turtle",
    `@prefix ${prefix}: <http://x.org/#> .\n@prefix owl: <http://www.w3.org/2002/07/owl#> .
<http://x.org/> a owl:Ontology .
# f:Pizza is flat
${prefix}:Pizza   a owl:Class ;
  <http://www.w3.org/2000/01/rdf-schema#label> "f:lat \\"f:cake\\"" , 'f:é'@it , """f:
"f:" """ .
${prefix}:eats a owl:ObjectProperty . ${prefix}:Cat a owl:Class . <http://f:80/a> a owl:Class .\n`,
  ],
  [
    "functional",
    `Prefix(${prefix}:=<http://x.org/#>)\nPrefix(owl:=<http://www.w3.org/2002/07/owl#>)
Ontology(<http://x.org/>
Declaration(Class(${prefix}:Pizza))   # f:lat
SubClassOf(${prefix}:Pizza  ObjectIntersectionOf(${prefix}:Food owl:Thing))
)\n`,
  ],
  [
    "manchester",
    `Prefix: ${prefix}: <http://x.org/#>\n\nOntology: <http://x.org/>\n
Class: ${prefix}:Pizza\n    SubClassOf:   ${prefix}:Food and ${prefix}:Cake\n\nClass: ${prefix}:Food\nClass: ${prefix}:Cake\n`,
  ],
  [
    "rdfxml",
    `<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#" xmlns:${prefix}="http://x.org/#"
  xmlns:owl="http://www.w3.org/2002/07/owl#">
  <owl:Ontology rdf:about="http://x.org/"/> <!-- <f:Pizza/> -->
  <owl:AnnotationProperty rdf:about="http://x.org/#note"/>
  <owl:Class   rdf:about="http://x.org/#Pizza" ${prefix}:note="f:lat"><${prefix}:note>said f:Pizza</${prefix}:note></owl:Class>
</rdf:RDF>\n`,
  ],
]

test.each(inWords("f"))("%s: a prefix with another name changes the names alone", (format, text) => {
  const change: Change = ontology => {
    const removed = [...ontology.axioms("Prefix")].filter(({ prefix }) => prefix === "f")
    // The namespace stays, so no axiom changes its meaning. Only the word before the colon is
    // another.
    return { removed, added: removed.map(axiom => ({ ...axiom, prefix: "food" })) }
  }
  // The wanted text is the same sample made with the new word, so blanks, comments and quoted
  // texts have to agree to the letter.
  expect(patched(text, format, change)).toBe(new Map(inWords("food")).get(format))
})

test.each<OntologyFormat>(["turtle", "functional", "manchester", "rdfxml"])(
  "%s: a text declares the prefixes that it needs, whether the ontology has them or not",
  format => {
    const title = "http://purl.org/dc/elements/1.1/title"
    const { ontology } = parseOntology(turtle)
    // Uses a property whose namespace the sample does not declare. No axiom for the prefix is
    // added, so the text has to bring the declaration by itself.
    ontology.add({ type: "AnnotationAssertion", property: title, subject: x("Food"), value: { value: "x" } })
    const text = Buffer.from(layOut(Buffer.from(turtle), format, ontology).text)
    const declared = /dc\W+http:\/\/purl\.org\/dc\//
    expect(text.toString()).toMatch(declared)
    expect(text.toString()).toContain("dc:title")
    // The added declaration must not count as something that the ontology does not say.
    expect(saysTheSame(text, format, ontology)).toBe(true)

    const isDc = (axiom: Axiom) => axiom.type === "Prefix" && axiom.prefix === "dc"
    // Takes away the prefix if the text, once read, has given it to the ontology. Where it has
    // not, the change is empty.
    const removed: Change = said => ({ removed: [...said.axioms()].filter(isDc) })
    // The title still uses the prefix, so its declaration has to stay in the text although the
    // ontology no longer has it.
    expect(patched(text.toString(), format, removed)).toMatch(declared)
  },
)
