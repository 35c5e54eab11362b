/*
 * Turns an ontology into OWL functional syntax. The body goes to the given builder: the ontology
 * line, imports, header annotations, then the axioms block by block. The head, with comments and
 * prefixes, is the return value. The text of an axiom comes from small closures that call one
 * another and share one way to shorten names; they go by a table of fields per type, unless a case
 * needs wording of its own.
 */
import { isRecord } from "../../protocol/checks.ts"
import { axiomBlocks } from "./axiomBlocks.ts"
import {
  type Annotation,
  type Axiom,
  axiomFields,
  expressionFields,
  type Field,
  type Iri,
  type Literal,
} from "./axioms.ts"
import { headLines } from "./comments.ts"
import { headerAnnotations } from "./entityBlocks.ts"
import type { Ontology } from "./Ontology.ts"
import { Prefixes } from "./Prefixes.ts"
import type { TextBuilder } from "./TextBuilder.ts"
import { owl, rdfs } from "./vocabulary.ts"

const allFields: Readonly<Record<string, readonly Field[]>> = { ...expressionFields, ...axiomFields }

export function writeFunctional(ontology: Ontology, body: TextBuilder): string {
  const prefixes = Prefixes.of(ontology)
  const text = functionalWriter(prefixes)
  const [iri] = ontology.axioms("OntologyIri")
  const [version] = ontology.axioms("VersionIri")
  body.add(iri ? `\nOntology(<${iri.iri}>${version ? `\n<${version.iri}>` : ""}\n` : "\nOntology(\n")
  for (const { iri } of ontology.axioms("Import")) body.add(`Import(<${iri}>)\n`)
  for (const annotation of headerAnnotations(ontology)) body.add(`${text.annotation(annotation)}\n`)
  let inGeneral = false
  for (const { name, axioms } of axiomBlocks(ontology)) {
    const lines = axioms().map(axiom => `${text.axiom(axiom)}\n`)
    // A block without axioms leaves no blank line behind.
    if (lines.length === 0) continue
    // No blank line follows a block without a name, so several of them in a row form one
    // paragraph.
    if (!inGeneral) body.add("\n")
    inGeneral = name === ""
    body.add(lines.join(""))
  }
  body.add(")\n")
  // Read after the body is written, when its names have been through shorten: citation prefixes
  // are declared only where a text uses them.
  const declarations = prefixes.entries().map(([prefix, namespace]) => `Prefix(${prefix}:=<${namespace}>)\n`)
  return headLines(ontology) + declarations.join("")
}

/** Writes single axioms and expressions in functional syntax. */
export function functionalWriter(prefixes: { shorten(iri: Iri): string | undefined }) {
  const nameOf = (iri: Iri) => (iri.startsWith("_:") ? iri : (prefixes.shorten(iri) ?? `<${iri}>`))

  const literal = ({ value, language, datatype }: Literal) => {
    // One pass puts a backslash before quotes and backslashes, so a"b becomes a\"b. Line breaks
    // stay as they are.
    const text = `"${value.replace(/["\\]/g, "\\$&")}"`
    return language ? `${text}@${language}` : datatype ? `${text}^^${nameOf(datatype)}` : text
  }

  const part = (value: unknown): string => {
    if (typeof value === "string") return nameOf(value)
    if (typeof value === "number") return String(value)
    if (Array.isArray(value)) return value.map(part).join(" ")
    if (isRecord(value) && typeof value.type === "string") return record(value.type, value)
    // A literal is known by having no type, so this has to stand after the test for one.
    return literal(value as Literal)
  }

  // The table gives the order of the fields. A filler that says nothing is left out: "at least 2
  // of anything" is written without owl:Thing. A type that the table lacks throws.
  const fieldsOf = (type: string, value: Readonly<Record<string, unknown>>): string =>
    allFields[type]!.filter(
      ([name]) => !(name === "filler" && type.endsWith("Cardinality") && isTop(value[name])),
    )
      .map(([name]) => part(value[name]))
      .join(" ")

  // Facets stand as bare pairs within the restriction around them.
  const record = (type: string, value: Readonly<Record<string, unknown>>): string =>
    type === "Facet" ? fieldsOf(type, value) : `${type}(${fieldsOf(type, value)})`

  const annotation = ({ property, value, annotations }: Annotation): string =>
    `Annotation(${annotationsOf(annotations)}${nameOf(property)} ${part(value)})`

  const annotationsOf = (annotations: readonly Annotation[] = []): string =>
    annotations.map(each => `${annotation(each)} `).join("")

  const axiom = (axiom: Axiom): string => {
    const start = "annotations" in axiom ? annotationsOf(axiom.annotations) : ""
    switch (axiom.type) {
      case "Declaration":
        return `Declaration(${start}${axiom.kind}(${nameOf(axiom.entity)}))`
      case "SubPropertyChainOf":
        return `SubObjectPropertyOf(${start}ObjectPropertyChain(${part(axiom.chain)}) ${part(axiom.superProperty)})`
      case "HasKey":
        // The brackets stay when a list is empty, since their order tells object properties from
        // data properties.
        return `HasKey(${start}${part(axiom.class)} (${part(axiom.objectProperties)}) (${part(axiom.dataProperties)}))`
      case "Rule":
        return `DLSafeRule(${start}Body(${part(axiom.body)}) Head(${part(axiom.head)}))`
      default:
        return `${axiom.type}(${start}${fieldsOf(axiom.type, { ...axiom })})`
    }
  }

  return { axiom, annotation, part }
}

function isTop(filler: unknown): boolean {
  return filler === owl("Thing") || filler === rdfs("Literal")
}
