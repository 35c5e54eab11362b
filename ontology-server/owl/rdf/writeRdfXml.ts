/*
 * Writes an ontology as RDF/XML. `writeRdfXml` fills `body` with one element per resource and
 * returns the head, whose root element the body closes. The elements come from `elementWriter`,
 * which takes its prefixes and attribute values from an `XmlWords`, and in which `addElement`,
 * `addProperty` and `addList` call each other as deep as the values are nested. Its calls share a
 * cache of tags and a queue of list cells, which `addResource` empties behind the resource that
 * filled it.
 */
import type { Iri } from "../axioms.ts"
import { hashText } from "../blankName.ts"
import { headComments } from "../comments.ts"
import type { Ontology } from "../Ontology.ts"
import { Prefixes } from "../Prefixes.ts"
import type { TextBuilder } from "../TextBuilder.ts"
import { isStandardIri, namespaces, rdf } from "../vocabulary.ts"
import { attributeText, elementText, isXmlName, UnwritableFault, xmlComment } from "../xmlText.ts"
import { flatTriples } from "./flatTriples.ts"
import { isList } from "./NestedNodes.ts"
import type { RdfProperty, RdfValue } from "./rdfOfAxiom.ts"
import { type RdfResource, rdfResources } from "./rdfResources.ts"
import { elementName, noNodes, writableName } from "./rdfXmlWords.ts"

const [type, description] = [rdf("type"), rdf("Description")]

interface Tag {
  readonly name: string
  readonly declaration: string
}

/** Longer lists of values are written cell by cell instead of one inside the other. */
const longestNestedList = 100

export function writeRdfXml(ontology: Ontology, body: TextBuilder): string {
  const prefixes = Prefixes.of(ontology)
  // The text may give the usual prefix another meaning.
  const words = prefixes.namedPrefixOf(namespaces.rdf, "rdf")
  // One free prefix is enough for all namespaces without their own, because each element that uses
  // it declares it on itself.
  const own = prefixes.freePrefix("ns")
  const { addResource } = elementWriter(body, {
    words,
    ownFor: () => own,
    prefixOf: namespace => prefixes.declaredPrefixOf(namespace),
    valueFor: attributeText,
  })
  for (const resource of rdfResources(ontology, { nested: true })) addResource(resource, "    ")

  body.add(`\n</${words}:RDF>\n`)

  const [iri] = ontology.axioms("OntologyIri")
  // The empty prefix yields `xmlns="…"`, any other one, such as “ex”, yields `xmlns:ex="…"`.
  const declarations = prefixes
    .entries()
    .map(([prefix, namespace]) => `xmlns${prefix && ":"}${prefix}="${attributeText(namespace)}"`)
  if (iri) declarations.push(`xml:base="${attributeText(iri.iri)}"`)
  return [
    '<?xml version="1.0" encoding="UTF-8"?>\n',
    ...headComments(ontology).map(lines => `${xmlComment(lines)}\n`),
    `<${words}:RDF ${declarations.join("\n    ")}>\n`,
  ].join("")
}

/** How a text names things. */
export interface XmlWords {
  /** The prefix of the words of RDF. */
  readonly words: string
  /** A prefix that is free, for a namespace that has none. */
  readonly ownFor: (namespace: string) => string
  /**
   * Gives "" for the default namespace and undefined where a namespace has no prefix; `makeTag`
   * treats the two differently.
   */
  readonly prefixOf: (namespace: string) => string | undefined
  /** An IRI as the value of an attribute. */
  readonly valueFor: (iri: Iri) => string
  /** Texts have a language unless they say otherwise. */
  readonly hasLanguage?: boolean
}

/** Writes elements, each on lines of its own. */
export function elementWriter(
  body: Pick<TextBuilder, "add">,
  { words, ownFor, prefixOf, valueFor, hasLanguage = false }: XmlWords,
) {
  const tags = new Map<Iri, Tag>()
  /** Cells of long lists, which follow the resource that they belong to. */
  const cells: RdfResource[] = []
  return { addResource, addProperty }

  function addResource({ name, properties }: RdfResource, indent: string): void {
    body.add("\n")
    addElement(name, properties, indent)
    // `splice` takes the cells out of the queue, so they are not written again behind the next
    // resource.
    for (const cell of cells.splice(0)) {
      body.add("\n")
      addElement(cell.name, cell.properties, indent)
    }
  }

  function addElement(name: Iri, properties: readonly RdfProperty[], indent: string): void {
    const [first] = properties
    // Only a type that comes first can become the element itself, as in `<owl:Class …>`. Otherwise
    // the element is a Description and the type is written like any other property.
    const kind = first?.[0] === type && typeof first[1] === "string" ? first[1] : ""
    const isTyped = isStandardIri(kind) && !noNodes.has(kind) && elementName(kind) !== undefined
    const { name: tag, declaration } = tagOf(isTyped ? kind : description)
    body.add(`${indent}<`)
    body.add(tag)
    body.add(declaration)
    if (name !== "") addName("about", name)
    // The tag already states the type of a typed element, so one property there means that nothing
    // is left to write inside.
    if (properties.length === (isTyped ? 1 : 0)) {
      body.add("/>\n")
      return
    }
    body.add(">\n")
    const inner = `${indent}    `
    for (const property of properties) if (!isTyped || property !== first) addProperty(property, inner)
    addEnd(indent, tag)
  }

  function addProperty([predicate, value]: RdfProperty, indent: string): void {
    const { name, declaration } = tagOf(predicate)
    body.add(indent)
    body.add("<")
    body.add(name)
    body.add(declaration)
    if (typeof value === "string") {
      addName("resource", value)
      body.add("/>\n")
    } else if (isList(value)) addList(value, name, predicate, indent)
    else if ("properties" in value) {
      body.add(">\n")
      addElement("", value.properties, `${indent}    `)
      addEnd(indent, name)
    } else {
      // A language wins over a datatype. Where the surrounding text has a language, an empty
      // `xml:lang` keeps a plain text from inheriting it.
      if (value.language) body.add(` xml:lang="${attributeText(value.language)}"`)
      else if (value.datatype) body.add(` ${words}:datatype="${attributeText(value.datatype)}"`)
      else if (hasLanguage) body.add(' xml:lang=""')
      // No line break or indent may come between the tags and the text, since it would become part
      // of the value.
      body.add(">")
      body.add(elementText(value.value))
      addEnd("", name)
    }
  }

  // Expects the start tag of the property to be still open, because each form of list adds its own
  // attribute or closing sign.
  function addList(members: readonly RdfValue[], tag: string, predicate: Iri, indent: string): void {
    const inner = `${indent}    `
    if (members.length === 0) body.add(` ${words}:resource="${rdf("nil")}"/>\n`)
    else if (members.every(member => typeof member === "string" || "properties" in member)) {
      // A collection can hold nodes only, so a literal or an inner list among the members leads to
      // one of the forms below.
      body.add(` ${words}:parseType="Collection">\n`)
      for (const member of members)
        if (typeof member === "string") addElement(member, [], inner)
        else if ("properties" in member) addElement("", member.properties, inner)
      addEnd(indent, tag)
    } else if (members.length <= longestNestedList) {
      // The rest is a shorter list that comes back to `addList` through `addProperty`. With the
      // members “1”, “2” and ex:A, two cells are nested, and the last rest, which holds ex:A
      // alone, is written as a collection.
      const [first, ...others] = members
      const cell: RdfProperty[] = [
        [rdf("first"), first!],
        [rdf("rest"), others],
      ]
      body.add(">\n")
      addElement("", cell, inner)
      addEnd(indent, tag)
    } else {
      // The made-up subject serves only to have the list flattened. The first triple leads from it
      // to the first cell, and only its value is used, so the order of the triples matters.
      const [link, ...triples] = flatTriples({
        name: `_:${hashText(JSON.stringify(members))}`,
        properties: [[predicate, members]],
      })
      for (const { subject, predicate, value } of triples) {
        const last = cells.at(-1)
        const properties: RdfProperty[] = [[predicate, value]]
        // Triples of one cell follow each other, so its first member and its rest are joined in
        // one element.
        if (last?.name === subject)
          cells.splice(-1, 1, { name: subject, properties: [...last.properties, ...properties] })
        else cells.push({ name: subject, properties })
      }
      addName("resource", String(link!.value))
      body.add("/>\n")
    }
  }

  /** `attribute` is for names that are no blank nodes. */
  function addName(attribute: string, name: Iri): void {
    const isBlank = name.startsWith("_:")
    body.add(` ${words}:${isBlank ? "nodeID" : attribute}="`)
    body.add(isBlank ? nodeId(name) : valueFor(name))
    body.add('"')
  }

  function addEnd(indent: string, tag: string): void {
    body.add(indent)
    body.add("</")
    body.add(tag)
    body.add(">\n")
  }

  /** The name of an element for this IRI; a namespace without a prefix is declared on the spot. */
  function tagOf(iri: Iri): Tag {
    // The declaration is kept with the name, since it has to be repeated on every element that
    // uses this tag.
    const known = tags.get(iri)
    if (known) return known
    const tag = makeTag(iri)
    tags.set(iri, tag)
    return tag
  }

  function makeTag(iri: Iri): Tag {
    const local = iri === description ? "Description" : tagOfProperty(iri)
    // The namespace is whatever stands before the local name: “urn:zoo#eats” with “eats” leaves
    // “urn:zoo#”.
    const namespace = iri.slice(0, iri.length - local.length)
    const prefix = prefixOf(namespace)
    if (prefix !== undefined) return { name: prefix === "" ? local : `${prefix}:${local}`, declaration: "" }
    const own = ownFor(namespace)
    return { name: `${own}:${local}`, declaration: ` xmlns:${own}="${attributeText(namespace)}"` }
  }
}

/** The name of its element without a prefix. */
export function tagOfProperty(iri: Iri): string {
  // Properties can be written only as elements in this format, so without a usable name the
  // writing ends with a fault.
  const name = elementName(iri)
  if (name) return name
  const help = isStandardIri(iri)
    ? "The format uses this word itself."
    : `Give it a name that ends in a word, such as “${writableName(iri)}”, by “Edit IRI and Label”.`
  throw new UnwritableFault(`RDF/XML has no way to write the property <${iri}>. ${help}`)
}

/** Other formats allow labels that XML does not. */
function nodeId(name: Iri): string {
  // A label such as “1a” cannot be an XML name, as it begins with a digit. Its hash replaces it
  // wherever it occurs, so references still meet, and the “n” gives the name a letter to begin
  // with.
  const label = name.slice(2)
  return isXmlName(label) ? label : `n${hashText(label)}`
}
