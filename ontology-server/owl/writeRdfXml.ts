/*
 * Writes an ontology as RDF/XML, one element per resource, into the given builder, and returns the
 * opening part that belongs in front of it. Nested values are written by element, property and
 * list calling one another, with the indentation passed down. Lists too long to nest leave their
 * cells in a shared array, which the main loop empties after the resource that caused them.
 * Element names are worked out once per IRI and kept in a shared map.
 */
import type { Iri } from "./axioms.ts"
import { hashText } from "./blankName.ts"
import { flatTriples } from "./flatTriples.ts"
import { isList } from "./NestedNodes.ts"
import type { Ontology } from "./Ontology.ts"
import { Prefixes } from "./Prefixes.ts"
import type { RdfProperty, RdfValue } from "./rdfOfAxiom.ts"
import { type RdfResource, rdfResources } from "./rdfResources.ts"
import type { TextBuilder } from "./TextBuilder.ts"
import { isStandardIri, rdf } from "./vocabulary.ts"
import { attributeText, elementText, UnwritableFault, xmlComment } from "./xmlText.ts"

interface Tag {
  readonly name: string
  /**
   * Starts with a space when present, so it can be put right behind the name; empty when no
   * declaration is needed on the element.
   */
  readonly declaration: string
}

/** Longer lists of values are written cell by cell instead of one inside the other. */
const longestNestedList = 100

export function writeRdfXml(ontology: Ontology, body: TextBuilder): string {
  const prefixes = Prefixes.of(ontology)
  const tags = new Map<Iri, Tag>()
  /** Cells of long lists, which follow the resource that they belong to. */
  const cells: RdfResource[] = []
  // Writing a resource may fill the cells as a side effect, so they are taken out after it;
  // splice(0) empties the array for the next resource.
  for (const resource of rdfResources(ontology, { nested: true })) {
    body.add(`\n${element(resource.name, resource.properties, "    ")}`)
    for (const cell of cells.splice(0)) body.add(`\n${element(cell.name, cell.properties, "    ")}`)
  }

  body.add("\n</rdf:RDF>\n")

  const [iri] = ontology.axioms("OntologyIri")
  // Prefixes that are not XML names are dropped here, and makeTag must apply the same test, or
  // elements would use undeclared prefixes. The empty prefix gives a bare xmlns.
  const namespaces = prefixes
    .entries()
    .filter(([prefix]) => prefix === "" || isXmlName(prefix))
    .map(([prefix, namespace]) => `xmlns${prefix && ":"}${prefix}="${attributeText(namespace)}"`)
  if (iri) namespaces.push(`xml:base="${attributeText(iri.iri)}"`)
  return [
    '<?xml version="1.0" encoding="UTF-8"?>\n',
    ...[...ontology.axioms("HeadComment")].map(({ text }) => xmlComment(text)),
    `<rdf:RDF ${namespaces.join("\n    ")}>\n`,
  ].join("")

  // An empty name stands for a nested node without a subject attribute.
  function element(name: Iri, properties: readonly RdfProperty[], indent: string): string {
    const [first] = properties
    // Just the first property can become the element's name; it is then left out of the children.
    // A type further down the list is written as an ordinary property.
    const isTyped = first?.[0] === rdf("type") && typeof first[1] === "string" && isStandardIri(first[1])
    const tag =
      isTyped && typeof first[1] === "string" ? tagOf(first[1]) : { name: "rdf:Description", declaration: "" }
    const rest = isTyped ? properties.slice(1) : properties
    const start = `${indent}<${tag.name}${name && ` ${subjectAttribute(name)}`}`
    if (rest.length === 0) return `${start}/>\n`
    return `${start}>\n${rest.map(each => property(each, `${indent}    `)).join("")}${indent}</${tag.name}>\n`
  }

  function property([predicate, value]: RdfProperty, indent: string): string {
    const { name, declaration } = tagOf(predicate)
    const start = `${indent}<${name}${declaration}`
    if (typeof value === "string") return `${start} ${valueAttribute(value)}/>\n`
    // Lists must be caught before the last lines, which take whatever remains for a literal.
    if (isList(value)) return list(start, name, value, predicate, indent)
    if ("properties" in value)
      return `${start}>\n${element("", value.properties, `${indent}    `)}${indent}</${name}>\n`
    const tag = value.language
      ? ` xml:lang="${value.language}"`
      : value.datatype
        ? ` rdf:datatype="${attributeText(value.datatype)}"`
        : ""
    return `${start}${tag}>${elementText(value.value)}</${name}>\n`
  }

  // Picks the shortest form that can hold the members. The start is an unclosed opening tag, so
  // each form can add its own attributes.
  function list(
    start: string,
    tag: string,
    members: readonly RdfValue[],
    predicate: Iri,
    indent: string,
  ): string {
    if (members.length === 0) return `${start} rdf:resource="${rdf("nil")}"/>\n`
    const inner = `${indent}    `
    // A Collection can hold nodes but no literals, so one literal among the members rules it out.
    if (members.every(member => typeof member === "string" || "properties" in member)) {
      const elements = members.map(member =>
        typeof member === "string"
          ? `${inner}<rdf:Description ${subjectAttribute(member)}/>\n`
          : element("", "properties" in member ? member.properties : [], inner),
      )
      return `${start} rdf:parseType="Collection">\n${elements.join("")}${indent}</${tag}>\n`
    }
    // Writes one cell and leaves the rest to a further call, which chooses its form anew: a
    // literal followed by two IRIs gives one cell whose rest is a Collection of two. The limit
    // bounds the depth of recursion and indentation.
    if (members.length <= longestNestedList) {
      const [first, ...others] = members
      const cell: RdfProperty[] = [
        [rdf("first"), first!],
        [rdf("rest"), others],
      ]
      return `${start}>\n${element("", cell, inner)}${indent}</${tag}>\n`
    }
    // The first triple is split off because its value, the name of the first cell, is what this
    // property must refer to; the others describe the cells.
    const [link, ...triples] = flatTriples({
      name: `_:${hashText(JSON.stringify(members))}`,
      properties: [[predicate, members]],
    })
    for (const { subject, predicate, value } of triples) {
      const last = cells.at(-1)
      const properties: RdfProperty[] = [[predicate, value]]
      // Neighbouring triples with the same subject are merged into one resource: subjects a, a, b
      // give two entries. Just the last entry is compared, so a subject's triples must arrive
      // together.
      if (last?.name === subject)
        cells.splice(-1, 1, { name: subject, properties: [...last.properties, ...properties] })
      else cells.push({ name: subject, properties })
    }
    return `${start} ${valueAttribute(String(link!.value))}/>\n`
  }

  /** The name of an element for this IRI; a namespace without a prefix is declared on the spot. */
  function tagOf(iri: Iri): Tag {
    const known = tags.get(iri)
    if (known) return known
    const tag = makeTag(iri)
    tags.set(iri, tag)
    return tag
  }

  function makeTag(iri: Iri): Tag {
    // The name is what follows the last "#", "/" or ":". If that is no XML name, the longest
    // fitting ending is taken: "urn:x:2nd" splits into "urn:x:2" and "nd", while "urn:x:12" has
    // none and throws.
    const cut = Math.max(iri.lastIndexOf("#"), iri.lastIndexOf("/"), iri.lastIndexOf(":")) + 1
    const local = isXmlName(iri.slice(cut)) ? iri.slice(cut) : /[A-Za-z_][\w.-]*$/.exec(iri)?.[0]
    if (!local)
      throw new UnwritableFault(
        `RDF/XML has no way to write the property <${iri}>: its name must end in a word.`,
      )
    const namespace = iri.slice(0, iri.length - local.length)
    const prefix = prefixes.prefixOf(namespace)
    if (prefix !== undefined && (prefix === "" || isXmlName(prefix)))
      return { name: prefix === "" ? local : `${prefix}:${local}`, declaration: "" }
    // The declaration holds for this element and its content, so "ns" can mean another namespace
    // elsewhere.
    return { name: `ns:${local}`, declaration: ` xmlns:ns="${attributeText(namespace)}"` }
  }
}

function subjectAttribute(name: Iri): string {
  return name.startsWith("_:") ? `rdf:nodeID="${nodeId(name)}"` : `rdf:about="${attributeText(name)}"`
}

function valueAttribute(name: Iri): string {
  return name.startsWith("_:") ? `rdf:nodeID="${nodeId(name)}"` : `rdf:resource="${attributeText(name)}"`
}

/** Other formats allow labels that XML does not. */
function nodeId(name: Iri): string {
  // A label such as "1a" starts with a digit and is replaced by a hash with a letter in front. The
  // result depends on the label alone, so subjects and references still meet.
  const label = name.slice(2)
  return isXmlName(label) ? label : `n${hashText(label)}`
}

/**
 * Narrower than XML's own rule: letters beyond U+02FF are refused, and so is the colon, which
 * would read as a prefix. The empty string fails, which is why callers test the empty prefix
 * separately.
 */
function isXmlName(name: string): boolean {
  return /^[A-Za-z_\u00C0-\u00D6\u00D8-\u00F6\u00F8-\u02FF][\w.\u00C0-\u00D6\u00D8-\u00F6\u00F8-\u02FF-]*$/.test(
    name,
  )
}
