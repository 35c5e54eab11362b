/*
 * Lets tests type a class into ontology texts of seven formats and compare what such texts say. A
 * text is parsed, written again in functional syntax and cut into a set of short statements, so
 * texts of different formats can be compared as sets. The helpers at the end search, rename and
 * build such statements as plain strings, and they rely on the short form that `statementsIn`
 * gives.
 */
import type { Names } from "./drafts/testDraftModel.ts"
import type { OntologyFormat } from "./owl/formats.ts"
import { Ontology } from "./owl/Ontology.ts"
import { ontologyBytes } from "./owl/ontologyText.ts"
import { parseWithComments } from "./texts/readWithComments.ts"

/** Names are written in short, such as ":B". */
export const ns = "http://x#"
const rdfsLabel = "http://www.w3.org/2000/01/rdf-schema#label"

/** A format, and how somebody types a class with a label and a comment above it into its texts. */
export interface Dialect {
  readonly format: OntologyFormat
  readonly extension: string
  /** Where the class is put: before the last of these. */
  readonly end: string
  readonly typed: (name: string, label: string, comment: string) => string
}

export const dialects: readonly Dialect[] = [
  {
    format: "turtle",
    extension: "ttl",
    end: "",
    typed: (name, label, comment) =>
      `\n# ${comment}\n<${ns}${name}> a owl:Class ;\n  rdfs:label "${label}" .\n`,
  },
  {
    format: "rdfxml",
    extension: "owl",
    end: "</rdf:RDF>",
    typed: (name, label, comment) =>
      `  <!-- ${comment} -->\n  <owl:Class rdf:about="${ns}${name}">\n    <rdfs:label>${label}</rdfs:label>\n  </owl:Class>\n`,
  },
  {
    format: "functional",
    extension: "ofn",
    end: ")",
    typed: (name, label, comment) =>
      `\n# ${comment}\nDeclaration(Class(<${ns}${name}>))\nAnnotationAssertion(rdfs:label <${ns}${name}> "${label}")\n`,
  },
  {
    format: "obo",
    extension: "obo",
    end: "",
    typed: (name, label, comment) => `\n! ${comment}\n[Term]\nid: ${ns}${name}\nname: ${label}\n`,
  },
  {
    format: "manchester",
    extension: "omn",
    end: "",
    typed: (name, label, comment) =>
      `\n# ${comment}\nClass: <${ns}${name}>\n    Annotations: rdfs:label "${label}"\n`,
  },
  {
    format: "owlxml",
    extension: "owx",
    end: "</Ontology>",
    typed: (name, label, comment) =>
      `    <!-- ${comment} -->\n    <Declaration><Class IRI="${ns}${name}"/></Declaration>\n    <AnnotationAssertion><AnnotationProperty IRI="${rdfsLabel}"/><IRI>${ns}${name}</IRI><Literal>${label}</Literal></AnnotationAssertion>\n`,
  },
  {
    format: "jsonld",
    extension: "jsonld",
    end: "]",
    // JSON has no comments, so that argument is left out. The comma in front needs an object
    // before it in the list.
    typed: (name, label) =>
      `,{ "@id": "${ns}${name}", "@type": ["owl:Class"],\n "${rdfsLabel}": ["${label}"] }\n`,
  },
]
/**
 * For a format that is not in the list this is undefined in spite of its type, and `withClass`
 * throws when it takes the parts out.
 */
export const dialectOf = (format: string) => dialects.find(each => each.format === format)!

/** An ontology in functional syntax, in another format. */
export const textIn = (format: OntologyFormat, functional: string): string =>
  Buffer.from(ontologyBytes(parseWithComments(functional, "functional").ontology, format)).toString()

export function withClass(
  text: string,
  format: OntologyFormat,
  name: string,
  label: string,
  comment: string,
): string {
  const { end, typed } = dialectOf(format)
  // The last one counts, because ")" also ends the statements before it: in "Ontology(A(b)\n)" the
  // class goes to place 14, before the outer bracket. The text must have such an end, for -1 would
  // make both slices count from the back.
  const at = end === "" ? text.length : text.lastIndexOf(end)
  return text.slice(0, at) + typed(name, label, comment) + text.slice(at)
}

/** With the prefixes that some formats bring along: else a draft would have changes of which no statement tells. */
export const beginning = `Prefix(dc:=<http://purl.org/dc/elements/1.1/>) Prefix(bibo:=<http://purl.org/ontology/bibo/>)
Prefix(foaf:=<http://xmlns.com/foaf/0.1/>) Prefix(prov:=<http://www.w3.org/ns/prov#>)
Ontology(<http://x>
${[..."ABC"].map(name => `Declaration(Class(<${ns}${name}>))`).join("\n")}
Declaration(ObjectProperty(<${ns}p>)) Declaration(NamedIndividual(<${ns}i>))
AnnotationAssertion(rdfs:label <${ns}A> "word0") SubClassOf(<${ns}B> <${ns}A>) ClassAssertion(<${ns}B> <${ns}i>)
)`

/** What a text says: a statement each, such as "SubClassOf(:B :A)" and "Comment(:A w1)". */
export function statementsIn(text: string | Uint8Array, format: OntologyFormat): Names {
  const { ontology } = parseWithComments(text, format)
  // Written as functional syntax whatever the format was, so that one line filter does for all.
  // Comments are added below with their subjects.
  const written = ontologyBytes(
    Ontology.of([...ontology.axioms()].filter(({ type }) => type !== "Prefix" && type !== "Comment")),
    "functional",
  )
  // A statement counts when it fills one line; the opening "Ontology(" and the lone ")" fall away.
  const lines = Buffer.from(written)
    .toString()
    .split("\n")
    .filter(line => /^(?!Prefix|Ontology)\w+\(.*\)$/.test(line))
  const comments = [...ontology.axioms("Comment")].map(
    ({ subject, text }) => `Comment(<${subject}> ${text.trim()})`,
  )
  return new Set(
    [...lines, ...comments]
      .map(line => line.replace(/<(?:http:\/\/x#|urn:citation:)(\w+)>/g, ":$1"))
      .map(inOrder)
      // What the formats and other vocabularies bring along is their own.
      .filter(line => !/oboInOwl|Individual\(:K/.test(line) && !/^Declaration\(\w+\([^:]/.test(line)),
  )
}

/** Which of two disjoint classes comes first does not count. */
const inOrder = (statement: string) =>
  statement.replace(/^(DisjointClasses\()(:\w+) (:\w+)/, (whole, begin, one, other) =>
    one < other ? whole : `${begin}${other} ${one}`,
  )

export const disjoint = (one: string, other: string) => inOrder(`DisjointClasses(:${one} :${other})`)

/**
 * The word boundary keeps ":B" from matching in ":B2". A new name may sort differently: with A
 * renamed to Z, "DisjointClasses(:A :B)" becomes "DisjointClasses(:B :Z)".
 */
export const renamed = (stated: Names, old: string, name: string): Names =>
  new Set([...stated].map(each => inOrder(each.replace(new RegExp(`:${old}\\b`, "g"), `:${name}`))))

export const iriOf = (name: string) => (/^K\d/.test(name) ? "urn:citation:" : ns) + name

export const about = (name: string, stated: Names): string[] =>
  [...stated].filter(statement => namesIn(statement).includes(name))

export const entitiesIn = (stated: Names, kind: string): string[] =>
  [...stated].flatMap(statement => new RegExp(`^Declaration\\(${kind}\\(:(\\w+)`).exec(statement)?.[1] ?? [])

/**
 * A colon behind a letter belongs to a prefix: "AnnotationAssertion(rdfs:label :A "word0")" gives
 * "A" and not "label".
 */
export const namesIn = (statement: string) =>
  [...statement.matchAll(/(?<!\w):(\w+)/g)].map(([, name]) => name!)
