/*
 * Turns the start tags, end tags and text that an XmlReader reports into statements of a graph. A
 * stack of frames mirrors the open elements, and what the parent frame holds decides how the next
 * element is read. Descriptions and properties alternate: `openNode` pushes a frame for
 * properties, `openProperty` one for a value, which may become a list, markup or the properties of
 * an unnamed node. A linked node is stated at its start tag, while literals, lists and markup wait
 * for the end tag. All handlers share the stack and its depth.
 */
import { writableLabel } from "../blankName.ts"
import { languageTag } from "../languageTag.ts"
import { Prefixes } from "../Prefixes.ts"
import { hasScheme, isFullIri, resolveIri } from "../resolveIri.ts"
import { quoted, type SyntaxFault } from "../SyntaxFault.ts"
import { isStandardIri, namespaces, rdf } from "../vocabulary.ts"
import { XmlNames } from "../XmlNames.ts"
import { type XmlAttribute, type XmlHandler, type XmlPiece, XmlReader } from "../XmlReader.ts"
import { isXmlName } from "../xmlText.ts"
import type { Graph, Term } from "./Graph.ts"
import { noAttributes, noNodes, noProperties } from "./rdfXmlWords.ts"

type Holding = "nodes" | "properties" | "value" | "list" | "markup"

const nothing: ReadonlyMap<string, string> = new Map()

/** An open element. A large text has millions of them, so each depth uses one object again and again. */
class Frame {
  /**
   * What it holds: "nodes" = descriptions, "properties" = statements about `subject`, "value" = the value of
   * `predicate`, "list" = the members of that value, "markup" = XML that is a value itself.
   */
  holds: Holding = "nodes"
  /**
   * `push` resets neither subject nor predicate, so a reused frame still has those of an earlier
   * element. `openProperty` sets both before anything is stated; `openNode` sets the subject,
   * which is all that its properties take from it.
   */
  subject: Term = -1
  predicate: Term = -1
  base = ""
  language = ""
  datatype: Term | undefined = undefined
  /** Names the statement, so that others can speak about it. */
  statement: Term | undefined = undefined
  /** The start tag of an element within markup. */
  tag = ""
  /** The prefixes that the markup itself declares, with their namespaces. */
  declared: ReadonlyMap<string, string> = nothing
  members: Term[] = []
  /** The text so far, unless it is one plain piece. */
  text = ""
  /**
   * Start and end of a text that is one plain piece, in bytes of the file. An end of 0 means that
   * there is no such piece and `text` counts instead.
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

/** Old files leave out the prefix of these, and mean the same. */
const withoutPrefix = new Map(
  ["about", "ID", "nodeID", "resource", "datatype", "parseType", "type"].map(name => [name, rdf(name)]),
)

/** Reads RDF/XML in UTF-8 into a graph, and gives its prefixes. `address` is where the text comes from: without a base it is the base. */
export function readRdfXml(bytes: Buffer, graph: Graph, address = ""): Prefixes {
  const prefixes = new Prefixes()
  const reader = new XmlReader(bytes)
  reader.read(rdfXmlHandler(graph, prefixes, reader, address))
  return prefixes
}

function rdfXmlHandler(graph: Graph, prefixes: Prefixes, reader: XmlReader, address: string): XmlHandler {
  const { table, words } = graph
  const { bytes } = reader
  const names = new XmlNames(reader)
  /** Elements that have their place. */
  const knownNodes = new Set<string>()
  const knownProperties = new Set<string>()
  /** What has an `rdf:ID`. */
  const identified = new Set<Term>()
  // Frame 0 stands for the document. It holds nodes, so a root other than rdf:RDF is read as a
  // single description.
  const frames = [new Frame()]
  let depth = 0

  return {
    open(name, attributes) {
      graph.place = reader.tagStart
      // Comes before any name is resolved, because the namespaces that an element declares hold
      // for its own name too. At the root, frame 0 has no base yet, so the address stands in for
      // it.
      names.enter(attributes, depth === 0 ? address : frames[depth]!.base)
      if (depth === 0) openDocument(attributes)
      const parent = frames[depth]!
      if (parent.holds === "markup") {
        openMarkup(name, attributes, parent)
        return
      }
      const iri = names.iriOf(name)
      if (depth === 0 && iri === rdf("RDF")) push("nodes", parent)
      else if (depth === 0 && !isStandardIri(iri) && !attributes.some(isRdf))
        throw reader.fault(`This is no ontology: its root element is ${quoted(name)}`)
      else if (parent.holds === "properties") {
        // The tests in `learn` run once for each IRI; later elements of that name find it in the
        // set. Nodes and properties have separate sets, because a name forbidden in one place may
        // be fine in the other.
        if (!knownProperties.has(iri)) learn(knownProperties, iri, noProperties, name)
        openProperty(iri, attributes, parent)
      } else {
        if (!knownNodes.has(iri)) learn(knownNodes, iri, noNodes, name)
        openNode(iri, attributes, parent)
      }
    },

    close() {
      names.leave()
      // The depth drops right after the frame is fetched, so below `frames[depth]` is already the
      // parent. A value with a count above 0 was stated when it opened; one without any text or
      // element becomes an empty literal.
      const frame = frames[depth--]!
      if (frame.holds === "list") state(frame, graph.list(frame.members))
      else if (frame.holds === "value" && frame.count === 0) state(frame, literalIn(frame))
      else if (frame.holds === "markup") {
        // An empty tag marks the property element itself, whose markup is now complete. Elements
        // inside it have a tag and are appended to the text of their parent. The end tag needs the
        // name alone, so the tag is cut at its first space.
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
        // Only the place of the first plain piece is kept, so that the literal can be taken from
        // the bytes without making a string.
        frame.pieceStart = piece.start
        frame.pieceEnd = piece.end
      } else {
        // A further piece forces a real string: with “ab” kept as bytes 100 to 102 and “&” coming
        // next, the text becomes “ab&”. `textIn` has to run before the end is set to 0, or the
        // first piece would be lost.
        frame.text = textIn(frame) + reader.textOf(piece)
        frame.pieceEnd = 0
      }
    },
  }

  function learn(known: Set<string>, iri: string, forbidden: ReadonlySet<string>, name: string): void {
    if (!hasScheme(iri)) throw reader.fault(`The element ${quoted(name)} has no namespace`, reader.tagStart)
    if (forbidden.has(iri)) throw reader.fault(`There is no element ${quoted(name)} here`, reader.tagStart)
    known.add(iri)
  }

  function isRdf({ name }: XmlAttribute): boolean {
    // Declaring the namespace is not enough, as xmlns:rdf begins with “xml”. Names without a
    // prefix do not count either, although `meaningOf` understands some of them.
    return !name.startsWith("xml") && name.includes(":") && names.iriOf(name).startsWith(namespaces.rdf)
  }

  function meaningOf(attribute: XmlAttribute): string {
    const { name } = attribute
    // An attribute without a prefix has no namespace, not even the default one of its element, so
    // only the few old short forms are known. Callers pass over names that begin with “xml” first,
    // since a bare xmlns would fail here.
    const meaning = name.includes(":") ? names.iriOf(name) : withoutPrefix.get(name)
    if (meaning === undefined)
      throw reader.fault(`The attribute ${quoted(name)} has no prefix`, attribute.start)
    return meaning
  }

  function misplaced({ name, start }: XmlAttribute): SyntaxFault {
    return reader.fault(`There is no attribute ${quoted(name)} here`, start)
  }

  function contradiction(one: XmlAttribute, other: XmlAttribute): SyntaxFault {
    return reader.fault(`${quoted(one.name)} and ${quoted(other.name)} exclude each other`, other.start)
  }

  function languageIn(attribute: XmlAttribute): string {
    const written = reader.textOf(attribute)
    // An empty value is allowed and ends the language inherited from outer elements.
    const language = written === "" ? "" : languageTag(written)
    if (language === undefined)
      throw reader.fault(`${quoted(written)} is no language tag, such as “en-US”`, attribute.start)
    return language
  }

  function textIn({ text, pieceStart, pieceEnd }: Frame): string {
    return pieceEnd === 0 ? text : bytes.toString("utf8", pieceStart, pieceEnd)
  }

  function literalIn(frame: Frame): Term {
    const { pieceStart, pieceEnd, language, datatype } = frame
    // A datatype rules out a language, so an xml:lang inherited from further out is dropped for
    // typed values.
    const tag = datatype === undefined ? language : undefined
    return pieceEnd === 0
      ? table.literal(frame.text, tag, datatype)
      : table.literalFrom(bytes, pieceStart, pieceEnd, tag, datatype)
  }

  function refuseText(piece: XmlPiece): void {
    for (let place = piece.start; place < piece.end; place++)
      if (bytes[place]! > 32)
        throw reader.fault(`An element is expected instead of ${quoted(reader.textOf(piece).trim())}`, place)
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
    frame.declared = nothing
    frame.text = ""
    frame.pieceEnd = 0
    frame.count = 0
    return frame
  }

  /** Markup is taken out of its text, so it has to declare what it uses. */
  function openMarkup(name: string, attributes: readonly XmlAttribute[], parent: Frame): void {
    const frame = push("markup", parent)
    const prefixOf = (each: string) => each.slice(0, Math.max(each.indexOf(":"), 0))
    // A copy, so that what this element declares reaches its children but neither its siblings nor
    // the shared empty map.
    const declared = new Map(parent.declared)
    const written: string[] = []
    for (const attribute of attributes) {
      const value = reader.textOf(attribute)
      written.push(` ${attribute.name}="${escapedValue(value)}"`)
      if (/^xmlns(?=:|$)/.test(attribute.name)) declared.set(attribute.name.slice(6), value)
    }
    const used = attributes.map(each => prefixOf(each.name)).filter(each => !/^(?:xml(?:ns)?)?$/.test(each))
    // The element's own prefix counts even when it is empty, since a default namespace applies to
    // elements; empty attribute prefixes were filtered out above. If ex is declared on the root,
    // the outermost ex:b within the markup gets xmlns:ex written in, while an ex:c inside it finds
    // the declaration in `declared` and does not repeat it.
    for (const prefix of [prefixOf(name), ...used]) {
      const namespace = names.namespaceOf(prefix) ?? ""
      if ((declared.get(prefix) ?? "") === namespace) continue
      declared.set(prefix, namespace)
      written.unshift(` xmlns${prefix && ":"}${prefix}="${escapedValue(namespace)}"`)
    }
    frame.declared = declared
    frame.tag = name + written.join("")
  }

  function openDocument(attributes: readonly XmlAttribute[]): void {
    const declared = names.declarations()
    for (const [prefix, namespace] of declared) prefixes.set(prefix, namespace)
    const base = attributes.find(({ name }) => name === "xml:base")
    const language = attributes.find(({ name }) => name === "xml:lang")
    frames[0]!.language = language ? languageIn(language) : ""
    frames[0]!.base = base ? resolveIri(reader.textOf(base), address) : address
  }

  function nameIn(attribute: XmlAttribute, base: string): Term {
    // A full IRI without anything to decode goes from the bytes straight into the table. Anything
    // else, such as “#Dog”, is decoded and resolved against the base.
    return attribute.isPlain && attribute.isIri && isFullIri(bytes, attribute.start, attribute.end)
      ? table.nameFrom(bytes, attribute.start, attribute.end)
      : table.name(resolveIri(reader.textOf(attribute), base))
  }

  function wordIn(attribute: XmlAttribute): string {
    const word = reader.textOf(attribute)
    if (!isXmlName(word))
      throw reader.fault(`${quoted(word)} is no name for ${quoted(attribute.name)}`, attribute.start)
    return word
  }

  function localName(attribute: XmlAttribute, base: string): Term {
    const name = table.name(resolveIri(`#${wordIn(attribute)}`, base))
    // The resolved name is compared, so one ID may occur twice under different bases. Nodes and
    // statements share this set, while names given by rdf:about are not entered.
    if (identified.has(name))
      throw reader.fault(`Two things have the ID ${quoted(reader.textOf(attribute))}`, attribute.start)
    identified.add(name)
    return name
  }

  function openNode(iri: string, attributes: readonly XmlAttribute[], parent: Frame): void {
    let { base, language } = parent
    let subject: Term | undefined
    let hasProperties = false
    // Base and language are read in a pass of their own, because attributes come in any order: an
    // rdf:about written before xml:base still has to be resolved against that base.
    for (const attribute of attributes) {
      if (attribute.name === "xml:base") base = resolveIri(reader.textOf(attribute), base)
      else if (attribute.name === "xml:lang") language = languageIn(attribute)
    }
    let told: XmlAttribute | undefined
    for (const attribute of attributes) {
      if (attribute.name.startsWith("xml")) continue
      const meaning = meaningOf(attribute)
      if (meaning === about || meaning === id || meaning === nodeId) {
        if (told) throw contradiction(told, attribute)
        told = attribute
        subject =
          meaning === about
            ? nameIn(attribute, base)
            : meaning === id
              ? localName(attribute, base)
              : graph.blank(writableLabel(wordIn(attribute)))
      } else if (meaning === resource || meaning === datatype || meaning === parseType)
        throw misplaced(attribute)
      else hasProperties = true
    }
    const node = subject ?? graph.blank()
    if (parent.holds === "list") parent.members.push(node)
    else if (parent.holds === "value") {
      // Blanks before the nested element are fine, but other text or an earlier value is not. The
      // count of 1 set below keeps `close` from adding a literal and makes `text` refuse all but
      // blanks from then on.
      if (parent.count > 0 || textIn(parent).trim() !== "")
        throw reader.fault("A property can have one value only")
      state(parent, node)
      parent.count = 1
    }
    if (iri !== description) graph.add(node, words.type, names.termOf(iri, table))
    if (hasProperties) stateAttributes(node, attributes, base, language)
    const frame = push("properties", parent)
    frame.subject = node
    frame.base = base
    frame.language = language
  }

  function openProperty(iri: string, attributes: readonly XmlAttribute[], parent: Frame): void {
    // The count belongs to the frame of the surrounding properties: the first rdf:li becomes
    // rdf:_1, the second rdf:_2. An explicit rdf:_5 does not move it.
    const predicate = iri === li ? table.name(rdf(`_${++parent.count}`)) : names.termOf(iri, table)
    const frame = push("value", parent)
    frame.subject = parent.subject
    frame.predicate = predicate
    for (const attribute of attributes) {
      if (attribute.name === "xml:lang") frame.language = languageIn(attribute)
      else if (attribute.name === "xml:base") frame.base = resolveIri(reader.textOf(attribute), frame.base)
    }
    let value: Term | undefined
    /** What tells the value, or how it is told. */
    let told: XmlAttribute | undefined
    let property: XmlAttribute | undefined
    for (const attribute of attributes) {
      if (attribute.name.startsWith("xml")) continue
      const meaning = meaningOf(attribute)
      if (meaning === id) frame.statement = localName(attribute, frame.base)
      else if (meaning === about) throw misplaced(attribute)
      else if (meaning === resource || meaning === nodeId || meaning === datatype || meaning === parseType) {
        if (told) throw contradiction(told, attribute)
        told = attribute
        if (meaning === resource) value = nameIn(attribute, frame.base)
        else if (meaning === nodeId) value = graph.blank(writableLabel(wordIn(attribute)))
        else if (meaning === datatype) frame.datatype = nameIn(attribute, frame.base)
        else {
          const kind = reader.textOf(attribute)
          // Any kind other than these two is taken as markup, whatever it is called.
          frame.holds = kind === "Collection" ? "list" : kind === "Resource" ? "properties" : "markup"
        }
      } else property = attribute
    }
    if (property) {
      // Further attributes describe the value, so it has to be a node. With rdf:resource or
      // rdf:nodeID it is the one named there, with nothing told a new blank node, while a datatype
      // or parseType leaves no node to describe. An empty ex:pet with ex:name="Rex" thus yields a
      // blank node with that name.
      if (told && value === undefined) throw contradiction(told, property)
      value ??= graph.blank()
      stateAttributes(value, attributes, frame.base, frame.language)
    }
    if (frame.holds === "properties") {
      const node = graph.blank()
      // The link has to be stated while the frame still has the outer subject. After that the new
      // node takes its place, and the properties inside are about it.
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
      const meaning = meaningOf(attribute)
      if (meaning === type) graph.add(subject, words.type, nameIn(attribute, base))
      else if (![about, id, nodeId, resource, datatype, parseType].includes(meaning)) {
        if (noAttributes.has(meaning) || !hasScheme(meaning)) throw misplaced(attribute)
        graph.add(subject, table.name(meaning), table.literal(reader.textOf(attribute), language))
      }
    }
  }

  function state({ subject, predicate, statement }: Frame, value: Term): void {
    graph.add(subject, predicate, value)
    // With an rdf:ID on the property, four more statements describe the one just made. The name
    // stays in the frame, so this also works for literals and lists stated at the end tag.
    if (statement === undefined) return
    graph.add(statement, words.type, table.name(rdf("Statement")))
    graph.add(statement, table.name(rdf("subject")), subject)
    graph.add(statement, table.name(rdf("predicate")), predicate)
    graph.add(statement, table.name(rdf("object")), value)
  }
}

function escaped(text: string): string {
  // The ampersand goes first; otherwise the ones brought in by the other two replacements would be
  // escaped again.
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;")
}

function escapedValue(text: string): string {
  return escaped(text).replaceAll('"', "&quot;")
}
