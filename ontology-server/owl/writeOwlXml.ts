/*
 * Turns an ontology into OWL/XML text, in two parts. Axiom blocks and the closing tag go into the
 * given builder, while the XML declaration, opening tag, prefixes, imports and header annotations
 * come back as the returned string, which therefore belongs in front of the body. Elements are
 * built as arrays of lines, so nesting is a matter of indenting the children's lines once more per
 * level. Types without special handling are written from field tables that tell which fields to
 * write and in what role.
 */
import { isRecord } from "../../protocol/checks.ts"
import { axiomBlocks } from "./axiomBlocks.ts"
import {
  type Annotation,
  type Axiom,
  axiomFields,
  expressionFields,
  type Field,
  type Literal,
  type Role,
} from "./axioms.ts"
import { headComments } from "./comments.ts"
import { headerAnnotations } from "./entityBlocks.ts"
import type { Ontology } from "./Ontology.ts"
import { Prefixes } from "./Prefixes.ts"
import type { TextBuilder } from "./TextBuilder.ts"
import { namespaces, owl, rdfs } from "./vocabulary.ts"
import { attributeText, elementText, xmlComment } from "./xmlText.ts"

/**
 * One lookup for expressions and axioms, because record meets both and knows just the type name.
 */
const allFields: Readonly<Record<string, readonly Field[]>> = { ...expressionFields, ...axiomFields }

/** What an IRI is called where it stands. */
const elementNames: Partial<Record<Role, string>> = {
  class: "Class",
  range: "Datatype",
  objectProperty: "ObjectProperty",
  dataProperty: "DataProperty",
  annotationProperty: "AnnotationProperty",
  individual: "NamedIndividual",
  argument: "NamedIndividual",
}

/** An element with its children on lines of their own. */
type Lines = readonly string[]

export function writeOwlXml(ontology: Ontology, body: TextBuilder): string {
  const [iri] = ontology.axioms("OntologyIri")
  const [version] = ontology.axioms("VersionIri")
  const attributes = [
    `xmlns="${namespaces.owl}"`,
    ...(iri ? [`xml:base="${attributeText(iri.iri)}"`, `ontologyIRI="${attributeText(iri.iri)}"`] : []),
    ...(version ? [`versionIRI="${attributeText(version.iri)}"`] : []),
  ]
  const head = [
    '<?xml version="1.0" encoding="UTF-8"?>',
    ...headComments(ontology).map(lines => xmlComment(lines)),
    `<Ontology ${attributes.join("\n    ")}>`,
    ...Prefixes.of(ontology)
      .entries()
      .flatMap(([prefix, namespace]) => indented(axiomElement({ type: "Prefix", prefix, namespace }))),
    ...[...ontology.axioms("Import"), ...headerAnnotations(ontology)].flatMap(each =>
      indented(axiomElement(each)),
    ),
  ]
  // True after a nameless block, so that nameless blocks in a row are not parted by blank lines.
  // With blocks A, "" and "", an empty line precedes A and the first nameless one, but not the
  // second. Blocks without elements are skipped before this is updated.
  let inGeneral = false
  for (const { name, axioms } of axiomBlocks(ontology)) {
    const elements = axioms().flatMap(axiom => indented(axiomElement(axiom)))
    if (elements.length === 0) continue
    body.add(`${inGeneral ? "" : "\n"}${elements.join("\n")}\n`)
    inGeneral = name === ""
  }
  body.add("</Ontology>\n")
  return `${head.join("\n")}\n`
}

/** An axiom or header statement, with its children on lines of their own. */
export function axiomElement(axiom: Axiom): Lines {
  // Annotations go in front of the operands, as the OWL/XML schema demands; every case below that
  // takes them keeps that order.
  const annotations = "annotations" in axiom ? (axiom.annotations ?? []).flatMap(annotationElement) : []
  switch (axiom.type) {
    case "Prefix":
      return [`<Prefix name="${axiom.prefix}" IRI="${attributeText(axiom.namespace)}"/>`]
    case "Import":
      return [`<Import>${elementText(axiom.iri)}</Import>`]
    case "OntologyAnnotation":
      return annotationElement(axiom)
    case "Declaration":
      return element("Declaration", "", [
        ...annotations,
        `<${axiom.kind} IRI="${attributeText(axiom.entity)}"/>`,
      ])
    // A chain has no element of its own in OWL/XML: it takes the place of the subproperty, so it
    // must stand before the superproperty.
    case "SubPropertyChainOf":
      return element("SubObjectPropertyOf", "", [
        ...annotations,
        ...element(
          "ObjectPropertyChain",
          "",
          axiom.chain.flatMap(each => part(each, "objectProperty")),
        ),
        ...part(axiom.superProperty, "objectProperty"),
      ])
    case "Rule":
      return element("DLSafeRule", "", [
        ...annotations,
        ...element(
          "Body",
          "",
          axiom.body.flatMap(each => part(each, "atom")),
        ),
        ...element(
          "Head",
          "",
          axiom.head.flatMap(each => part(each, "atom")),
        ),
      ])
    default:
      return record(axiom.type, { ...axiom }, annotations)
  }
}

/**
 * The order of the field table is the order of the children, so reordering a table changes the
 * meaning of the output. A type absent from both tables makes the loop throw.
 */
function record(type: string, value: Readonly<Record<string, unknown>>, annotations: Lines = []): Lines {
  let attributes = ""
  const children = [...annotations]
  for (const [name, role] of allFields[type]!) {
    const field = value[name]
    // Numbers and plain IRIs become an attribute, which replaces any earlier one, so a type can
    // carry one such field. A cardinality filler that is the top class or top datatype is left
    // out, since the unqualified form means the same: a minimum of 2 over owl:Thing keeps its
    // number and its property.
    if (role === "number") attributes = ` cardinality="${field}"`
    else if (role === "iri")
      attributes = ` ${type === "Facet" ? "facet" : "IRI"}="${attributeText(String(field))}"`
    else if (
      name === "filler" &&
      type.endsWith("Cardinality") &&
      (field === owl("Thing") || field === rdfs("Literal"))
    )
      continue
    else for (const each of Array.isArray(field) ? field : [field]) children.push(...part(each, role))
  }
  return element(type === "Facet" ? "FacetRestriction" : type, attributes, children)
}

function part(value: unknown, role: Role): Lines {
  if (typeof value === "string") {
    // Tested before the role, since a blank node may stand where a named entity could. The label
    // keeps its "_:" here.
    if (value.startsWith("_:")) return [`<AnonymousIndividual nodeID="${attributeText(value)}"/>`]
    const name = elementNames[role]
    // Roles without an element name, such as "any", give a plain IRI element.
    return [name ? `<${name} IRI="${attributeText(value)}"/>` : `<IRI>${elementText(value)}</IRI>`]
  }
  // Expressions are told from literals by their string type field; record and part call each other
  // down to the leaves.
  return isRecord(value) && typeof value.type === "string"
    ? record(value.type, value)
    : literal(value as Literal)
}

function literal({ value, language, datatype }: Literal): Lines {
  // A language tag wins over a datatype, as a literal element needs no datatype beside it.
  const tag = language
    ? ` xml:lang="${language}"`
    : datatype
      ? ` datatypeIRI="${attributeText(datatype)}"`
      : ""
  return [`<Literal${tag}>${elementText(value)}</Literal>`]
}

function annotationElement({ property, value, annotations = [] }: Annotation): Lines {
  return element("Annotation", "", [
    ...annotations.flatMap(annotationElement),
    ...part(property, "annotationProperty"),
    ...part(value, "any"),
  ])
}

function element(name: string, attributes: string, children: Lines): Lines {
  if (children.length === 0) return [`<${name}${attributes}/>`]
  return [`<${name}${attributes}>`, ...indented(children), `</${name}>`]
}

/**
 * Indents entries, not physical lines: a literal is one entry, so a line break inside its text
 * gets no added spaces that would alter the value.
 */
function indented(lines: Lines): Lines {
  return lines.map(line => `    ${line}`)
}
