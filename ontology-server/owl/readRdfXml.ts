import type { Graph, Term } from "./Graph.ts"
import { Prefixes } from "./Prefixes.ts"
import { readXml, type XmlHandler, type XmlPosition } from "./readXml.ts"
import { resolveIri } from "./resolveIri.ts"
import { quoted } from "./SyntaxFault.ts"
import { isStandardIri, rdf } from "./vocabulary.ts"
import { XmlNames } from "./XmlNames.ts"

type Holding = "nodes" | "properties" | "value" | "list" | "markup"

/** An open element. A large text has millions of them, so each depth uses one object again and again. */
class Frame {
  /**
   * What it holds: "nodes" = descriptions, "properties" = statements about `subject`, "value" = the value of
   * `predicate`, "list" = the members of that value, "markup" = XML that is a value itself.
   */
  holds: Holding = "nodes"
  subject: Term = -1
  predicate: Term = -1
  base = ""
  language = ""
  datatype: Term | undefined = undefined
  /** Names the statement, so that others can speak about it. */
  statement: Term | undefined = undefined
  /** The start tag of an element within markup. */
  tag = ""
  members: Term[] = []
  text = ""
  /** How many values or numbered members it had so far. */
  count = 0
}

const [description, about, id, nodeId, resource, datatype, parseType, type, li] = [
  "Description",
  "about",
  "ID",
  "nodeID",
  "resource",
  "datatype",
  "parseType",
  "type",
  "li",
].map(rdf)

export interface RdfXmlText {
  readonly prefixes: Prefixes
  readonly comment: string
}

/** Reads RDF/XML into a graph. */
export function readRdfXml(text: string, graph: Graph): RdfXmlText {
  const prefixes = new Prefixes()
  const comment = readXml(text, position => rdfXmlHandler(graph, prefixes, position))
  return { prefixes, comment }
}

function rdfXmlHandler(graph: Graph, prefixes: Prefixes, { fault }: XmlPosition): XmlHandler {
  const { table, words } = graph
  const names = new XmlNames()
  const known = new Map<string, Term>()
  const frames = [new Frame()]
  let depth = 0

  return {
    open(name, attributes) {
      names.enter(attributes)
      if (depth === 0) openDocument(attributes)
      const parent = frames[depth]!
      if (parent.holds === "markup") {
        const written = Object.entries(attributes).map(([key, value]) => ` ${key}="${escaped(value)}"`)
        push("markup", parent).tag = name + written.join("")
        return
      }
      const iri = iriOf(name)
      if (depth === 0 && iri === rdf("RDF")) push("nodes", parent)
      else if (parent.holds === "properties") openProperty(iri, attributes, parent)
      else openNode(iri, attributes, parent)
    },

    close() {
      names.leave()
      const frame = frames[depth--]!
      if (frame.holds === "list") state(frame, graph.list(frame.members))
      else if (frame.holds === "value" && frame.count === 0) {
        const { text, language, datatype } = frame
        state(frame, table.literal(text, datatype === undefined ? language : undefined, datatype))
      } else if (frame.holds === "markup") {
        if (frame.tag === "")
          state(frame, table.literal(frame.text, undefined, table.name(rdf("XMLLiteral"))))
        else frames[depth]!.text += `<${frame.tag}>${frame.text}</${frame.tag.split(" ", 1)[0]}>`
      }
    },

    text(text) {
      const frame = frames[depth]!
      if (frame.holds === "markup") frame.text += escaped(text)
      else if (frame.holds === "value" && frame.count === 0) frame.text += text
      else if (!isBlank(text)) throw fault(`An element is expected instead of ${quoted(text.trim())}`)
    },
  }

  /** Opens an element that inherits from its parent. */
  function push(holds: Holding, parent: Frame): Frame {
    depth++
    const frame = frames[depth] ?? new Frame()
    frames[depth] = frame
    frame.holds = holds
    frame.base = parent.base
    frame.language = parent.language
    frame.datatype = undefined
    frame.statement = undefined
    frame.tag = ""
    frame.text = ""
    frame.count = 0
    return frame
  }

  function openDocument(attributes: Readonly<Record<string, string>>): void {
    const declared = names.declarations()
    for (const [prefix, namespace] of declared) prefixes.set(prefix, namespace)
    // Without a base, local names belong to the namespace that the text calls its own.
    const own = declared.get("") ?? ""
    frames[0]!.base = attributes["xml:base"] ?? (isStandardIri(own) ? "" : own.replace(/#$/, ""))
  }

  function nameOf(reference: string, base: string): Term {
    const term = known.get(reference)
    if (term !== undefined) return term
    const iri = resolveIri(reference, base)
    const made = table.name(iri)
    // A relative reference means something else under another base.
    if (iri === reference) known.set(reference, made)
    return made
  }

  function iriOf(name: string): string {
    const iri = names.iriOf(name)
    if (iri === undefined) throw fault(`The prefix of ${quoted(name)} is not declared`)
    return iri
  }

  function openNode(iri: string, attributes: Readonly<Record<string, string>>, parent: Frame): void {
    const base = attributes["xml:base"] ?? parent.base
    const language = attributes["xml:lang"] ?? parent.language
    let subject: Term | undefined
    let hasProperties = false
    for (const name in attributes) {
      if (name.startsWith("xml")) continue
      const attribute = iriOf(name)
      const value = attributes[name]!
      if (attribute === about) subject = nameOf(value, base)
      else if (attribute === id) subject = nameOf(`#${value}`, base)
      else if (attribute === nodeId) subject = graph.blank(value)
      else hasProperties = true
    }
    const node = subject ?? graph.blank()
    if (parent.holds === "list") parent.members.push(node)
    else if (parent.holds === "value") {
      if (parent.count > 0 || !isBlank(parent.text)) throw fault("A property can have one value only")
      state(parent, node)
      parent.count = 1
    }
    if (iri !== description) graph.add(node, words.type, nameOf(iri, ""))
    if (hasProperties) stateAttributes(node, attributes, base, language)
    const frame = push("properties", parent)
    frame.subject = node
    frame.base = base
    frame.language = language
  }

  function openProperty(iri: string, attributes: Readonly<Record<string, string>>, parent: Frame): void {
    const predicate = nameOf(iri === li ? rdf(`_${++parent.count}`) : iri, "")
    const frame = push("value", parent)
    frame.subject = parent.subject
    frame.predicate = predicate
    let value: Term | undefined
    let hasProperties = false
    for (const name in attributes) {
      const text = attributes[name]!
      if (name.startsWith("xml")) {
        if (name === "xml:lang") frame.language = text
        else if (name === "xml:base") frame.base = text
        continue
      }
      const attribute = iriOf(name)
      if (attribute === resource) value = nameOf(text, frame.base)
      else if (attribute === nodeId) value = graph.blank(text)
      else if (attribute === datatype) frame.datatype = nameOf(text, frame.base)
      else if (attribute === id) frame.statement = nameOf(`#${text}`, frame.base)
      else if (attribute === parseType)
        frame.holds = text === "Collection" ? "list" : text === "Resource" ? "properties" : "markup"
      else hasProperties = true
    }
    if (hasProperties) {
      value ??= graph.blank()
      stateAttributes(value, attributes, frame.base, frame.language)
    }
    if (frame.holds === "properties") {
      const node = graph.blank()
      state(frame, node)
      frame.subject = node
    } else if (frame.holds === "list") frame.members = []
    else if (value !== undefined) {
      state(frame, value)
      frame.count = 1
    }
  }

  /** Attributes that are statements in short form. */
  function stateAttributes(
    subject: Term,
    attributes: Readonly<Record<string, string>>,
    base: string,
    language: string,
  ): void {
    for (const name in attributes) {
      if (name.startsWith("xml")) continue
      const attribute = iriOf(name)
      const value = attributes[name]!
      if (attribute === type) graph.add(subject, words.type, nameOf(value, base))
      else if (![about, id, nodeId, resource, datatype, parseType].includes(attribute))
        graph.add(subject, table.name(attribute), table.literal(value, language))
    }
  }

  function state(
    { subject, predicate, statement }: Pick<Frame, "subject" | "predicate" | "statement">,
    value: Term,
  ) {
    graph.add(subject, predicate, value)
    if (statement === undefined) return
    graph.add(statement, words.type, table.name(rdf("Statement")))
    graph.add(statement, table.name(rdf("subject")), subject)
    graph.add(statement, table.name(rdf("predicate")), predicate)
    graph.add(statement, table.name(rdf("object")), value)
  }
}

function escaped(text: string): string {
  return text
    .replaceAll("&", "&amp;")
    .replaceAll("<", "&lt;")
    .replaceAll(">", "&gt;")
    .replaceAll('"', "&quot;")
}

function isBlank(text: string): boolean {
  for (let index = 0; index < text.length; index++) if (text.charCodeAt(index) > 32) return false
  return true
}
