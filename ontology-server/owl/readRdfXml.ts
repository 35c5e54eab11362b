import type { Graph, Term } from "./Graph.ts"
import { Prefixes } from "./Prefixes.ts"
import { readXml, type XmlHandler } from "./readXml.ts"
import { resolveIri } from "./resolveIri.ts"
import { quoted, type SyntaxFault } from "./SyntaxFault.ts"
import { isStandardIri, rdf } from "./vocabulary.ts"
import { XmlNames } from "./XmlNames.ts"

/** An open element. */
interface Frame {
  /**
   * What it holds: "nodes" = descriptions, "properties" = statements about `subject`, "value" = the value of
   * `predicate`, "list" = the members of that value, "markup" = XML that is a value itself.
   */
  readonly holds: "nodes" | "properties" | "value" | "list" | "markup"
  readonly subject: Term
  readonly predicate: Term
  readonly base: string
  readonly language: string
  readonly datatype?: Term
  /** Names the statement, so that others can speak about it. */
  readonly statement?: Term
  /** The start tag of an element within markup. */
  readonly tag?: string
  readonly members?: Term[]
  text: string
  /** How many values or numbered members it had so far. */
  count: number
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
  const comment = readXml(text, fault => rdfXmlHandler(graph, prefixes, fault))
  return { prefixes, comment }
}

function rdfXmlHandler(graph: Graph, prefixes: Prefixes, fault: (reason: string) => SyntaxFault): XmlHandler {
  const { table, words } = graph
  const names = new XmlNames()
  const frames: Frame[] = []

  return {
    open(name, attributes) {
      names.enter(attributes)
      const parent = frames.at(-1) ?? openDocument(attributes)
      if (parent.holds === "markup") {
        const written = Object.entries(attributes).map(([key, value]) => ` ${key}="${escaped(value)}"`)
        frames.push({ ...parent, predicate: -1, tag: name + written.join(""), text: "" })
        return
      }
      const iri = iriOf(name)
      if (frames.length === 1 && iri === rdf("RDF")) frames.push({ ...parent, text: "" })
      else if (parent.holds === "properties") openProperty(iri, attributes, parent)
      else openNode(iri, attributes, parent)
    },

    close() {
      names.leave()
      const frame = frames.pop()!
      const { subject, predicate, holds, text } = frame
      if (holds === "list") state(frame, graph.list(frame.members!))
      else if (holds === "value" && frame.count === 0)
        state(
          frame,
          table.literal(text, frame.datatype === undefined ? frame.language : undefined, frame.datatype),
        )
      else if (holds === "markup") {
        if (frame.tag === undefined)
          graph.add(subject, predicate, table.literal(text, undefined, table.name(rdf("XMLLiteral"))))
        else frames.at(-1)!.text += `<${frame.tag}>${text}</${frame.tag.split(" ", 1)[0]}>`
      }
    },

    text(text) {
      const frame = frames.at(-1)
      if (frame?.holds === "markup") frame.text += escaped(text)
      else if (frame?.holds === "value" && frame.count === 0) frame.text += text
      else if (/\S/.test(text)) throw fault(`An element is expected instead of ${quoted(text.trim())}`)
    },
  }

  function openDocument(attributes: Readonly<Record<string, string>>): Frame {
    const declared = names.declarations()
    for (const [prefix, namespace] of declared) prefixes.set(prefix, namespace)
    // Without a base, local names belong to the namespace that the text calls its own.
    const own = declared.get("") ?? ""
    const base = attributes["xml:base"] ?? (isStandardIri(own) ? "" : own.replace(/#$/, ""))
    const frame: Frame = {
      holds: "nodes",
      subject: -1,
      predicate: -1,
      base,
      language: "",
      text: "",
      count: 0,
    }
    frames.push(frame)
    return frame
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
      if (attribute === about) subject = table.name(resolveIri(value, base))
      else if (attribute === id) subject = table.name(resolveIri(`#${value}`, base))
      else if (attribute === nodeId) subject = graph.blank(value)
      else hasProperties = true
    }
    const node = subject ?? graph.blank()
    if (parent.holds === "list") parent.members!.push(node)
    else if (parent.holds === "value") {
      if (parent.count > 0 || /\S/.test(parent.text)) throw fault("A property can have one value only")
      state(parent, node)
      parent.count = 1
    }
    if (iri !== description) graph.add(node, words.type, table.name(iri))
    if (hasProperties) stateAttributes(node, attributes, base, language)
    frames.push({ holds: "properties", subject: node, predicate: -1, base, language, text: "", count: 0 })
  }

  function openProperty(iri: string, attributes: Readonly<Record<string, string>>, parent: Frame): void {
    const { subject } = parent
    const base = attributes["xml:base"] ?? parent.base
    const language = attributes["xml:lang"] ?? parent.language
    const predicate = table.name(iri === li ? rdf(`_${++parent.count}`) : iri)
    let value: Term | undefined
    let type: Term | undefined
    let statement: Term | undefined
    let parse = ""
    let hasProperties = false
    for (const name in attributes) {
      if (name.startsWith("xml")) continue
      const attribute = iriOf(name)
      const text = attributes[name]!
      if (attribute === resource) value = table.name(resolveIri(text, base))
      else if (attribute === nodeId) value = graph.blank(text)
      else if (attribute === datatype) type = table.name(resolveIri(text, base))
      else if (attribute === parseType) parse = text
      else if (attribute === id) statement = table.name(resolveIri(`#${text}`, base))
      else hasProperties = true
    }
    if (hasProperties) {
      value ??= graph.blank()
      stateAttributes(value, attributes, base, language)
    }
    const frame = { subject, predicate, base, language, datatype: type, statement, text: "", count: 0 }
    if (parse === "Resource") {
      const node = graph.blank()
      state(frame, node)
      frames.push({ ...frame, holds: "properties", subject: node })
    } else if (parse === "Collection") frames.push({ ...frame, holds: "list", members: [] })
    else if (parse !== "") frames.push({ ...frame, holds: "markup" })
    else {
      if (value !== undefined) state(frame, value)
      frames.push({ ...frame, holds: "value", count: value === undefined ? 0 : 1 })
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
      if (attribute === type) graph.add(subject, words.type, table.name(resolveIri(value, base)))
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
