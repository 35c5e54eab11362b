/*
 * Turns an ontology in OWL/XML into nodes of the ontology's table. The reader calls the handler
 * for start tags, text and end tags; `open` holds the elements not yet closed, and when a child of
 * the root closes, its finished tree goes to `readStatement`. From there `readAxiom`, `readFields`
 * and `readPart` work down the tree and return table numbers, which become operands of the node
 * above. Base and prefixes are shared state filled in document order, so the root and the prefix
 * declarations have to come before the names that rely on them.
 */
import { fieldsOf, kindOf, nodeKinds } from "./AxiomTable.ts"
import { axiomFields, expressionFields, type Field } from "./axioms.ts"
import { isLabel } from "./blankName.ts"
import { languageTag } from "./languageTag.ts"
import { Ontology } from "./Ontology.ts"
import { Prefixes } from "./Prefixes.ts"
import { wantedInstead } from "./partsByRole.ts"
import { resolveInOwlXml, resolveIri } from "./resolveIri.ts"
import { quoted } from "./SyntaxFault.ts"
import { namespaces, owl, rdfs } from "./vocabulary.ts"
import { XmlNames } from "./XmlNames.ts"
import { type XmlHandler, XmlReader } from "./XmlReader.ts"

/**
 * `children` and `text` grow while the element is open and are complete once its end tag comes.
 * `place` is kept for faults that show up after the reader has moved on.
 */
interface Element {
  readonly name: string
  readonly attributes: Readonly<Record<string, string>>
  readonly children: Element[]
  readonly place: number
  text: string
}

const entities = new Set([
  "Class",
  "Datatype",
  "ObjectProperty",
  "DataProperty",
  "AnnotationProperty",
  "NamedIndividual",
])

const withText = new Set(["IRI", "AbbreviatedIRI", "Literal", "Import"])

/** Adds what the text says to `ontology`. */
export function readOwlXml(
  bytes: Buffer,
  address = "",
  ontology = new Ontology(undefined, bytes.length / 100),
): Ontology {
  const reader = new XmlReader(bytes)
  reader.read(owlXmlHandler(ontology, reader, address))
  return ontology
}

/** Reads one child of the root element after the other, so that a large text is never in memory as elements. */
function owlXmlHandler(ontology: Ontology, reader: XmlReader, address: string): XmlHandler {
  const { table } = ontology
  const prefixes = new Prefixes()
  const names = new XmlNames(reader)
  const open: Element[] = []
  let base = ""
  let isBaseTold = false
  const fault = (reason: string, place?: number) => reader.fault(reason, place)

  return {
    open(name, attributes) {
      names.enter(attributes, base || address)
      const iri = names.iriOf(name)
      const element: Element = {
        name: iri.startsWith(namespaces.owl) ? iri.slice(namespaces.owl.length) : name,
        attributes: Object.fromEntries(attributes.map(each => [each.name, reader.textOf(each)])),
        children: [],
        place: reader.position,
        text: "",
      }
      // A child of the root is not attached to it, so its tree can be freed once it is stated.
      // With root, axiom and class open, a new element joins the class.
      if (open.length === 0) readRoot(element)
      else if (open.length > 1) open.at(-1)!.children.push(element)
      open.push(element)
    },
    close() {
      names.leave()
      const element = open.pop()!
      if (!withText.has(element.name) && element.text.trim() !== "")
        throw fault(`An element is expected instead of ${quoted(element.text.trim())}`, element.place)
      if (open.length === 1) readStatement(element)
    },
    text(piece) {
      const text = reader.textOf(piece)
      if (open.length > 1) open.at(-1)!.text += text
      else if (text.trim() !== "") throw fault(`An element is expected instead of ${quoted(text.trim())}`)
    },
  }

  function readRoot({ name, attributes }: Element): void {
    if (name !== "Ontology") throw fault(`An ontology is expected instead of ${quoted(name)}`)
    const { ontologyIRI, versionIRI } = attributes
    // An explicit `xml:base` wins, then the ontology's own IRI, then the address alone.
    // `isBaseTold` keeps the first case apart from the others for `resolveInOwlXml`.
    base = resolveIri(attributes["xml:base"] ?? ontologyIRI ?? "", address)
    isBaseTold = Boolean(attributes["xml:base"])
    if (ontologyIRI) ontology.add({ type: "OntologyIri", iri: resolveIri(ontologyIRI, base) })
    if (versionIRI) ontology.add({ type: "VersionIri", iri: resolveIri(versionIRI, base) })
  }

  function readStatement(element: Element): void {
    const { name, attributes, children } = element
    if (name === "Prefix") {
      const { name: prefix, IRI: reference } = attributes
      if (prefix === undefined || reference === undefined)
        throw fault("A prefix needs a name and an IRI", element.place)
      const namespace = resolveIri(reference, base)
      // A fresh object carries just this declaration to the ontology, so earlier ones are not
      // handed over again; `prefixes` gathers them for `expand`.
      const declared = new Prefixes()
      declared.set(prefix, namespace)
      declared.addTo(ontology)
      prefixes.set(prefix, namespace)
    } else if (name === "Import") ontology.add({ type: "Import", iri: resolveIri(element.text.trim(), base) })
    else if (name === "Annotation") {
      const annotation = readAnnotation(element)
      // An annotation with annotations of its own arrives wrapped. The wrapper is taken off to
      // build the header from property and value, then put round the header again with the same
      // inner annotations as operand 1.
      const bare = table.bare(annotation)
      const operands = [table.nodes.operand(bare, 0), table.nodes.operand(bare, 1)]
      const header = table.node(kindOf("OntologyAnnotation"), ...operands)
      ontology.state(
        annotation === bare
          ? header
          : table.node(nodeKinds.ANNOTATED, header, table.nodes.operand(annotation, 1)),
      )
    } else {
      const type = name === "DLSafeRule" ? "Rule" : name
      // `Object.hasOwn` keeps inherited names such as `toString` from passing as axioms.
      if (!Object.hasOwn(axiomFields, type)) throw fault(`There is no axiom ${quoted(name)}`, element.place)
      const annotations = children.filter(child => child.name === "Annotation").map(readAnnotation)
      const parts = children.filter(child => child.name !== "Annotation")
      ontology.state(table.annotated(readAxiom(type, element, parts), annotations))
    }
  }

  // Handles the axioms whose XML does not match their fields one to one; what is left goes through
  // `readFields`.
  function readAxiom(type: string, element: Element, parts: readonly Element[]): number {
    const [first, second] = parts
    if (type === "Declaration" && second) throw fault("A declaration names one entity", second.place)
    if (type === "Declaration" && first && entities.has(first.name))
      return table.node(kindOf(type), table.text(first.name), readPart(first))
    if (type === "Declaration") throw fault("A declaration names an entity", element.place)
    // The element name is the same with and without a chain, so the first part decides. The chain
    // is a list because the order of its properties matters.
    if (type === "SubObjectPropertyOf" && first?.name === "ObjectPropertyChain" && parts[1])
      return table.node(
        kindOf("SubPropertyChainOf"),
        table.list(first.children.map(readPart)),
        readPart(parts[1]),
      )
    if (type === "HasKey" && first) {
      // The XML lists object and data properties in one row, while the node has a set for each.
      // Whatever is not a `DataProperty` element, such as an inverse, counts as an object
      // property.
      const isData = ({ name }: Element) => name === "DataProperty"
      const properties = parts.slice(1)
      return table.node(
        kindOf(type),
        readPart(first),
        table.set(properties.filter(property => !isData(property)).map(readPart)),
        table.set(properties.filter(isData).map(readPart)),
      )
    }
    // Body and head are found by name, so their order is free, and a missing one gives an empty
    // set.
    if (type === "Rule")
      return table.node(
        kindOf(type),
        ...["Body", "Head"].map(side =>
          table.set((parts.find(({ name }) => name === side)?.children ?? []).map(readPart)),
        ),
      )
    return table.node(kindOf(type), ...readFields(fieldsOf(kindOf(type)), element, parts))
  }

  function readFields(fields: readonly Field[], element: Element, parts: readonly Element[]): number[] {
    // Counts the parts used so far. Fields with the role number or iri come from attributes and
    // leave it alone, so for a cardinality with one property and one class, the property is part 0
    // and the class part 1.
    let next = 0
    const operands = fields.map(field => {
      const [name, role, many] = field
      if (role === "number") {
        const number = element.attributes.cardinality ?? ""
        // Fifteen digits stay below 2^53, so `Number` is exact, and the way through it drops
        // leading zeros: 007 and 7 give the same text.
        if (!/^\d{1,15}$/.test(number))
          throw fault(`${quoted(element.name)} needs a cardinality`, element.place)
        return table.text(String(Number(number)))
      }
      if (role === "iri")
        return table.name(iriIn(element, "IRI") ?? iriIn(element, "facet") ?? unnamed(element))
      if (many) {
        const members = parts.slice(next).map(part => readFitting(part, field))
        next = parts.length
        return many === "set" ? table.set(members) : table.list(members)
      }
      const part = parts[next++]
      if (part) return readFitting(part, field)
      // A restriction with three fields may omit its filler: one on classes then gets `owl:Thing`,
      // one on data `rdfs:Literal`. `next` is then one past the end, which the check for surplus
      // parts tolerates.
      if (name === "filler" && fields.length === 3)
        return table.name(role === "class" ? owl("Thing") : rdfs("Literal"))
      throw fault(`${quoted(element.name)} lacks a part`, element.place)
    })
    if (next < parts.length) throw fault(`${quoted(element.name)} has too many parts`, parts[next]!.place)
    return operands
  }

  function readFitting(element: Element, field: Field): number {
    const part = readPart(element)
    const wanted = wantedInstead(table.nodes.kind(part), field)
    if (wanted !== undefined)
      throw fault(`Expected ${wanted} instead of ${quoted(element.name)}`, element.place)
    return part
  }

  function readPart(element: Element): number {
    const { name, attributes, text } = element
    if (entities.has(name)) return table.name(iriIn(element, "IRI") ?? unnamed(element))
    if (name === "IRI") return table.name(nameOf(text))
    if (name === "AbbreviatedIRI") return table.name(expand(text.trim(), element))
    if (name === "AnonymousIndividual") return table.name(`_:${labelIn(element)}`)
    if (name === "Literal") {
      const { datatypeIRI, "xml:lang": written = "" } = attributes
      // The empty tag means no language and skips the check, while `languageTag` gives undefined
      // for a malformed one.
      const language = written === "" ? "" : languageTag(written)
      if (language === undefined)
        throw fault(`${quoted(written)} is no language tag, such as “en-US”`, element.place)
      return table.literal(text, language, datatypeIRI ? table.name(nameOf(datatypeIRI)) : undefined)
    }
    const type = name === "FacetRestriction" ? "Facet" : name
    if (!Object.hasOwn(expressionFields, type)) throw fault(`${quoted(name)} is no expression`, element.place)
    return table.node(kindOf(type), ...readFields(fieldsOf(kindOf(type)), element, element.children))
  }

  function readAnnotation(element: Element): number {
    const [property, value] = element.children.filter(({ name }) => name !== "Annotation")
    if (!property || !value) throw fault("An annotation needs a property and a value", element.place)
    const own = element.children.filter(({ name }) => name === "Annotation").map(readAnnotation)
    return table.annotated(table.node(nodeKinds.ANNOTATION, readPart(property), readPart(value)), own)
  }

  function iriIn(element: Element, attribute: string): string | undefined {
    // The full IRI wins over the abbreviated one. Undefined leaves the choice to the caller, which
    // tries another attribute or reports the fault.
    const { [attribute]: iri, abbreviatedIRI } = element.attributes
    if (iri !== undefined) return nameOf(iri)
    return abbreviatedIRI === undefined ? undefined : expand(abbreviatedIRI, element)
  }

  function nameOf(reference: string): string {
    return resolveInOwlXml(reference, base, isBaseTold)
  }

  function expand(name: string, element: Element): string {
    const iri = prefixes.expand(name)
    if (iri === undefined) throw fault(`The prefix of ${quoted(name)} is not declared`, element.place)
    return iri
  }

  function labelIn({ attributes: { nodeID = "" }, place }: Element): string {
    // A leading `_:` is optional here and `readPart` puts it back, so the IDs `_:a` and `a` name
    // the same individual.
    const label = nodeID.replace(/^_:/, "")
    if (!isLabel(label)) throw fault(`${quoted(nodeID)} is no name for an individual`, place)
    return label
  }

  function unnamed({ name, place }: Element): never {
    throw fault(`${quoted(name)} needs an IRI`, place)
  }
}
