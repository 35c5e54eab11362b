/*
 * Turns RDF/XML into statements of a graph while the tags go by, without building a tree.
 * `frames[depth]` describes the innermost open element, and what it holds decides whether a new
 * element inside is read as a node, a property or markup. Node elements join the property around
 * them as soon as they open; literals, collections and markup are stated when the property closes,
 * as their content is complete only then. Base and language pass from parent to child through
 * `push`, starting from the document frame at depth 0.
 */
import type { Graph, Term } from "./Graph.ts"
import { Prefixes } from "./Prefixes.ts"
import { isFullIri, resolveIri } from "./resolveIri.ts"
import { quoted } from "./SyntaxFault.ts"
import { isStandardIri, namespaces, rdf } from "./vocabulary.ts"
import { XmlNames } from "./XmlNames.ts"
import { type XmlAttribute, type XmlHandler, type XmlPiece, XmlReader } from "./XmlReader.ts"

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
  /** The text so far, unless it is one plain piece. */
  text = ""
  /**
   * Byte range of that one plain piece in the source; an end of 0 means that there is none and
   * `text` counts.
   */
  pieceStart = 0
  pieceEnd = 0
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

/** Reads RDF/XML in UTF-8 into a graph. */
export function readRdfXml(bytes: Buffer, graph: Graph): RdfXmlText {
  const prefixes = new Prefixes()
  const reader = new XmlReader(bytes)
  reader.read(rdfXmlHandler(graph, prefixes, reader))
  return { prefixes, comment: reader.comments.join("\n\n") }
}

function rdfXmlHandler(graph: Graph, prefixes: Prefixes, reader: XmlReader): XmlHandler {
  const { table, words } = graph
  const { bytes } = reader
  const names = new XmlNames(reader)
  // The frame at 0 stands for the document and holds nodes, so a root other than `rdf:RDF` is read
  // as a node itself.
  const frames = [new Frame()]
  let depth = 0

  return {
    open(name, attributes) {
      names.enter(attributes)
      // Fills the document's base and language before the root's frame copies them.
      if (depth === 0) openDocument(attributes)
      const parent = frames[depth]!
      if (parent.holds === "markup") {
        const written = attributes.map(each => ` ${each.name}="${escaped(reader.textOf(each))}"`)
        push("markup", parent).tag = name + written.join("")
        return
      }
      const iri = names.iriOf(name)
      // A root outside the standard vocabularies still passes if it has an RDF attribute, such as
      // `rdf:about`.
      if (depth === 0 && iri === rdf("RDF")) push("nodes", parent)
      else if (depth === 0 && !isStandardIri(iri) && !attributes.some(isRdf))
        throw reader.fault(`This is no ontology: its root element is ${quoted(name)}`)
      else if (parent.holds === "properties") openProperty(iri, attributes, parent)
      else openNode(iri, attributes, parent)
    },

    close() {
      names.leave()
      // After this step `frames[depth]` is the parent, while `frame` stays intact until the next
      // `push` takes it again.
      const frame = frames[depth--]!
      if (frame.holds === "list") state(frame, graph.list(frame.members))
      else if (frame.holds === "value" && frame.count === 0) state(frame, literalIn(frame))
      else if (frame.holds === "markup") {
        // An empty tag marks the property whose value the markup is. Inner elements are written
        // back into their parent's text, with the name for the end tag cut at the first space: `b
        // id="x"` closes as `b`.
        if (frame.tag === "")
          state(frame, table.literal(frame.text, undefined, table.name(rdf("XMLLiteral"))))
        else frames[depth]!.text += `<${frame.tag}>${frame.text}</${frame.tag.split(" ", 1)[0]}>`
      }
    },

    text(piece) {
      const frame = frames[depth]!
      if (frame.holds === "markup") frame.text += escaped(reader.textOf(piece))
      else if (frame.holds !== "value" || frame.count > 0) refuseText(piece)
      else if (piece.isPlain && frame.pieceEnd === 0 && frame.text === "") {
        // A lone plain piece stays a byte range, so no string is made for it here.
        frame.pieceStart = piece.start
        frame.pieceEnd = piece.end
      } else {
        // A further piece turns the range into text. `textIn` has to read the old range before its
        // end is reset.
        frame.text = textIn(frame) + reader.textOf(piece)
        frame.pieceEnd = 0
      }
    },
  }

  function isRdf({ name }: XmlAttribute): boolean {
    return !name.startsWith("xml") && names.iriOf(name).startsWith(namespaces.rdf)
  }

  function textIn({ text, pieceStart, pieceEnd }: Frame): string {
    return pieceEnd === 0 ? text : bytes.toString("utf8", pieceStart, pieceEnd)
  }

  function literalIn(frame: Frame): Term {
    const { pieceStart, pieceEnd, language, datatype } = frame
    // A literal with a datatype gets no language, even if the element inherits one.
    const tag = datatype === undefined ? language : undefined
    return pieceEnd === 0
      ? table.literal(frame.text, tag, datatype)
      : table.literalFrom(bytes, pieceStart, pieceEnd, tag, datatype)
  }

  function refuseText(piece: XmlPiece): void {
    // Bytes up to 32 are white space between tags and pass; the fault points at the first other
    // byte.
    for (let place = piece.start; place < piece.end; place++)
      if (bytes[place]! > 32)
        throw reader.fault(`An element is expected instead of ${quoted(reader.textOf(piece).trim())}`, place)
  }

  /** Opens an element that inherits from its parent. */
  function push(holds: Holding, parent: Frame): Frame {
    depth++
    // `subject`, `predicate`, `members` and `pieceStart` keep what an earlier element left in the
    // frame, so callers set them where they matter.
    const frame = frames[depth] ?? new Frame()
    frames[depth] = frame
    frame.holds = holds
    frame.base = parent.base
    frame.language = parent.language
    frame.datatype = undefined
    frame.statement = undefined
    frame.tag = ""
    frame.text = ""
    frame.pieceEnd = 0
    frame.count = 0
    return frame
  }

  function openDocument(attributes: readonly XmlAttribute[]): void {
    const declared = names.declarations()
    for (const [prefix, namespace] of declared) prefixes.set(prefix, namespace)
    // Without a base, local names belong to the namespace that the text calls its own.
    const own = declared.get("") ?? ""
    const base = attributes.find(({ name }) => name === "xml:base")
    const language = attributes.find(({ name }) => name === "xml:lang")
    frames[0]!.language = language ? reader.textOf(language) : ""
    // With no `xml:base`, a default namespace ending in `#` loses that sign: `localName` resolves
    // `#x` against the base, which puts x back into the namespace.
    frames[0]!.base = base
      ? resolveIri(reader.textOf(base), "")
      : isStandardIri(own)
        ? ""
        : own.replace(/#$/, "")
  }

  function nameIn(piece: XmlPiece, base: string): Term {
    return piece.isPlain && isFullIri(bytes, piece.start, piece.end)
      ? table.nameFrom(bytes, piece.start, piece.end)
      : table.name(resolveIri(reader.textOf(piece), base))
  }

  function localName(piece: XmlPiece, base: string): Term {
    return table.name(resolveIri(`#${reader.textOf(piece)}`, base))
  }

  function openNode(iri: string, attributes: readonly XmlAttribute[], parent: Frame): void {
    let { base, language } = parent
    let subject: Term | undefined
    let hasProperties = false
    // Base and language get a pass of their own, since `xml:base` may stand after an `rdf:about`
    // that depends on it.
    for (const attribute of attributes) {
      if (attribute.name === "xml:base") base = resolveIri(reader.textOf(attribute), base)
      else if (attribute.name === "xml:lang") language = reader.textOf(attribute)
    }
    for (const attribute of attributes) {
      if (attribute.name.startsWith("xml")) continue
      const meaning = names.iriOf(attribute.name)
      if (meaning === about) subject = nameIn(attribute, base)
      else if (meaning === id) subject = localName(attribute, base)
      else if (meaning === nodeId) subject = graph.blank(reader.textOf(attribute))
      else hasProperties = true
    }
    const node = subject ?? graph.blank()
    if (parent.holds === "list") parent.members.push(node)
    else if (parent.holds === "value") {
      if (parent.count > 0 || textIn(parent).trim() !== "")
        throw reader.fault("A property can have one value only")
      state(parent, node)
      // Keeps `close` from adding a literal and makes further text or a second node a fault.
      parent.count = 1
    }
    // An element name other than `rdf:Description` is the type of the node.
    if (iri !== description) graph.add(node, words.type, names.termOf(iri, table))
    if (hasProperties) stateAttributes(node, attributes, base, language)
    const frame = push("properties", parent)
    frame.subject = node
    frame.base = base
    frame.language = language
  }

  function openProperty(iri: string, attributes: readonly XmlAttribute[], parent: Frame): void {
    // Members are numbered per node: its first two `rdf:li` become `rdf:_1` and `rdf:_2`.
    const predicate = iri === li ? table.name(rdf(`_${++parent.count}`)) : names.termOf(iri, table)
    const frame = push("value", parent)
    frame.subject = parent.subject
    frame.predicate = predicate
    for (const attribute of attributes) {
      if (attribute.name === "xml:lang") frame.language = reader.textOf(attribute)
      else if (attribute.name === "xml:base") frame.base = resolveIri(reader.textOf(attribute), frame.base)
    }
    let value: Term | undefined
    let hasProperties = false
    for (const attribute of attributes) {
      if (attribute.name.startsWith("xml")) continue
      const meaning = names.iriOf(attribute.name)
      if (meaning === resource) value = nameIn(attribute, frame.base)
      else if (meaning === nodeId) value = graph.blank(reader.textOf(attribute))
      else if (meaning === datatype) frame.datatype = nameIn(attribute, frame.base)
      else if (meaning === id) frame.statement = localName(attribute, frame.base)
      else if (meaning === parseType) {
        const kind = reader.textOf(attribute)
        // Any parse type besides these two, not just `Literal`, makes the content markup.
        frame.holds = kind === "Collection" ? "list" : kind === "Resource" ? "properties" : "markup"
      } else hasProperties = true
    }
    if (hasProperties) {
      // Property attributes describe the value, so a blank node takes its place when no attribute
      // names one.
      value ??= graph.blank()
      stateAttributes(value, attributes, frame.base, frame.language)
    }
    if (frame.holds === "properties") {
      const node = graph.blank()
      // The link to the implied node has to be stated first, because `state` reads
      // `frame.subject`, which then turns into that node for the properties inside.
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
    attributes: readonly XmlAttribute[],
    base: string,
    language: string,
  ): void {
    for (const attribute of attributes) {
      if (attribute.name.startsWith("xml")) continue
      const meaning = names.iriOf(attribute.name)
      // The value of `rdf:type` is an IRI, while other property attributes give literals in the
      // language of the element.
      if (meaning === type) graph.add(subject, words.type, nameIn(attribute, base))
      else if (![about, id, nodeId, resource, datatype, parseType].includes(meaning))
        graph.add(subject, table.name(meaning), table.literal(reader.textOf(attribute), language))
    }
  }

  function state({ subject, predicate, statement }: Frame, value: Term): void {
    graph.add(subject, predicate, value)
    if (statement === undefined) return
    // An `rdf:ID` on the property adds four statements that describe this one: its type, subject,
    // predicate and object.
    graph.add(statement, words.type, table.name(rdf("Statement")))
    graph.add(statement, table.name(rdf("subject")), subject)
    graph.add(statement, table.name(rdf("predicate")), predicate)
    graph.add(statement, table.name(rdf("object")), value)
  }
}

function escaped(text: string): string {
  // The ampersand goes first; otherwise the one in a freshly written entity would be escaped
  // again.
  return text
    .replaceAll("&", "&amp;")
    .replaceAll("<", "&lt;")
    .replaceAll(">", "&gt;")
    .replaceAll('"', "&quot;")
}
