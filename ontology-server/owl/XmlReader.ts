import { withLineFeeds } from "./decodeText.ts"
import { declaredEntities, endOfDocumentType } from "./documentType.ts"
import { quoted, SyntaxFault } from "./SyntaxFault.ts"
import { deepest } from "./TokenReader.ts"

/** An expression takes up to four elements a level. */
const deepestElement = deepest * 4
const longestEntity = 2000
const knownNames = 1024
/** Elements with more attributes than this are rare. */
const usualAttributes = 16

/**
 * 1 = white space, 2 = cannot be in a name, 4 = not allowed in a text, 8 = not allowed in an IRI, 16 = stands for something else
 * in an attribute.
 */
const classes = new Uint8Array(256)
for (let code = 0; code < 32; code++) classes[code] = 14
for (const sign of " \t\n\r") classes[sign.charCodeAt(0)] = 11
for (const sign of "</>=\"'&;#?!()[]{}*+,$%@^`|~\\") classes[sign.charCodeAt(0)] = 2
for (const sign of '<>"{}|^`\\') classes[sign.charCodeAt(0)]! |= 8
for (const sign of "&\t\n") classes[sign.charCodeAt(0)]! |= 16
const xmlSign = /^[\t\n\r\u0020-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]$/u
/** What Unicode keeps for no letter at all. */
const noLetters = ["\ufffe", "\uffff"].map(letter => Buffer.from(letter))
const [QUOTE, AMPERSAND, APOSTROPHE, SLASH, LESS, EQUALS, GREATER] = [34, 38, 39, 47, 60, 61, 62] as const

/** A piece of the text; plain when it stands for itself, without entities. */
export interface XmlPiece {
  start: number
  end: number
  isPlain: boolean
}

export interface XmlAttribute extends XmlPiece {
  name: string
  /** Whether all of its signs may stand in an IRI. */
  isIri: boolean
}

export interface XmlHandler {
  open(name: string, attributes: readonly XmlAttribute[]): void
  close(): void
  /** Between two tags there may be several pieces. */
  text(piece: XmlPiece): void
}

function newAttribute(): XmlAttribute {
  return { name: "", start: 0, end: 0, isPlain: true, isIri: true }
}

/**
 * Reads XML in UTF-8. Written by hand for speed: large ontologies come in this format, and nearly all of their IRIs and
 * texts can be taken from the bytes as they are. Entities are understood, but cannot make a text grow without bounds.
 */
export class XmlReader {
  readonly bytes: Buffer
  /** Where the reading stands. */
  position = 0
  /** Where the last tag began. */
  tagStart = 0
  /** What each stands for in the end. */
  readonly #entities = new Map([
    ["amp", "&"],
    ["lt", "<"],
    ["gt", ">"],
    ["quot", '"'],
    ["apos", "'"],
  ])
  /** As they were declared, until they are used: they may name others that come later. */
  readonly #declared = new Map<string, string>()
  #entityBudget: number
  /** Names met lately, by hash. */
  readonly #names: ({ start: number; end: number; name: string } | undefined)[] = []
  /** By number of attributes: the list of that many, which is used again and again. */
  readonly #attributes: readonly XmlAttribute[][]

  constructor(bytes: Buffer) {
    // XML knows one kind of line end.
    this.bytes = bytes.includes(13) ? withLineFeeds(bytes) : bytes
    this.#entityBudget = bytes.length * 20 + 1_000_000
    const attributes = Array.from({ length: usualAttributes }, newAttribute)
    this.#attributes = [...attributes.map((_, count) => attributes.slice(0, count)), attributes]
  }

  fault(reason: string, position = this.position): SyntaxFault {
    return SyntaxFault.inBytes(this.bytes, position, reason)
  }

  /** The text that a piece stands for. */
  textOf(piece: XmlPiece | XmlAttribute): string {
    const { start, end, isPlain } = piece
    const text = this.bytes.toString("utf8", start, end)
    if (isPlain) return text
    // A line may be broken within an attribute, which then has a blank there.
    return this.#withoutEntities("name" in piece ? text.replace(/[\t\n]/g, " ") : text, start)
  }

  read(handler: XmlHandler): void {
    const { bytes } = this
    const open: string[] = []
    const piece: XmlPiece = { start: 0, end: 0, isPlain: true }
    let hasRoot = false
    if (bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf) this.position = 3
    for (const each of noLetters) {
      const place = bytes.indexOf(each)
      if (place >= 0) throw this.fault("XML does not allow this sign", place)
    }
    for (;;) {
      this.#readText(piece)
      if (piece.end > piece.start) {
        if (open.length > 0) handler.text(piece)
        else if (this.textOf(piece).trim() !== "")
          throw this.fault("Text stands outside of the root element", piece.start)
      }
      const start = this.position
      if (start >= bytes.length) break
      const next = bytes[start + 1]!
      if (next === SLASH) {
        this.position += 2
        const name = this.#readName()
        this.#skipSpace()
        this.#expect(GREATER)
        const last = open.pop()
        if (name !== last)
          throw this.fault(`${quoted(`</${name}>`)} closes ${last ? quoted(`<${last}>`) : "nothing"}`, start)
        handler.close()
      } else if (next === 33 || next === 63) this.#readMarkup(open.length > 0 ? handler : undefined, hasRoot)
      else {
        if (open.length === 0 && hasRoot) throw this.fault("There is a second root element")
        if (open.length >= deepestElement) throw this.fault("This is nested too deeply")
        hasRoot = true
        this.tagStart = start
        this.position++
        const name = this.#readName()
        const attributes = this.#readAttributes()
        handler.open(name, attributes)
        if (bytes[this.position] === SLASH) {
          this.position++
          handler.close()
        } else open.push(name)
        this.#expect(GREATER)
      }
    }
    if (open.length > 0) throw this.fault(`${quoted(`<${open.at(-1)}>`)} is never closed`)
    if (!hasRoot) throw this.fault("There is no root element")
  }

  /** The text up to the next tag. */
  #readText(piece: XmlPiece): void {
    const { bytes } = this
    let position = this.position
    piece.start = position
    piece.isPlain = true
    for (; position < bytes.length; position++) {
      const code = bytes[position]!
      if (code === LESS) break
      if (code === AMPERSAND) piece.isPlain = false
      else if ((classes[code]! & 4) !== 0)
        throw this.fault("A control character is not allowed here", position)
    }
    piece.end = position
    this.position = position
  }

  #readName(): string {
    const { bytes } = this
    const start = this.position
    let hash = 0
    let position = start
    for (; position < bytes.length && (classes[bytes[position]!]! & 2) === 0; position++)
      hash = Math.imul(hash, 31) + bytes[position]!
    if (position === start) throw this.fault("A name is expected here")
    this.position = position
    const known = this.#names[hash & (knownNames - 1)]
    if (known && known.end - known.start === position - start) {
      let index = 0
      while (start + index < position && bytes[known.start + index] === bytes[start + index]) index++
      if (start + index === position) return known.name
    }
    const name = bytes.toString("utf8", start, position)
    if (/^[\d.:-]|:[\d.:-]|:$/.test(name)) throw this.fault(`A name cannot begin like ${quoted(name)}`, start)
    this.#names[hash & (knownNames - 1)] = { start, end: position, name }
    return name
  }

  #readAttributes(): readonly XmlAttribute[] {
    const { bytes } = this
    let attributes = this.#attributes[0]!
    let names: Set<string> | undefined
    for (;;) {
      const hasSpace = this.#skipSpace()
      const next = bytes[this.position]
      if (next === GREATER || next === SLASH || next === undefined) return attributes
      if (!hasSpace) throw this.fault("A blank is missing here")
      const count = attributes.length
      if (count < usualAttributes) attributes = this.#attributes[count + 1]!
      else {
        if (!names) {
          names = new Set(attributes.map(({ name }) => name))
          attributes = [...attributes]
        }
        attributes.push(newAttribute())
      }
      const attribute = attributes[count]!
      this.#readAttribute(attribute)
      let isTwice = names?.has(attribute.name) ?? false
      names?.add(attribute.name)
      if (!names)
        for (let index = 0; index < count; index++) isTwice ||= attributes[index]!.name === attribute.name
      if (isTwice) throw this.fault(`The attribute ${quoted(attribute.name)} stands here twice`)
    }
  }

  #readAttribute(attribute: XmlAttribute): void {
    const { bytes } = this
    attribute.name = this.#readName()
    this.#skipSpace()
    this.#expect(EQUALS)
    this.#skipSpace()
    const quote = bytes[this.position]
    if (quote !== QUOTE && quote !== APOSTROPHE) throw this.fault("A value in quotes is expected here")
    let position = this.position + 1
    let met = 0
    attribute.start = position
    for (let code = bytes[position]; code !== quote; code = bytes[++position]) {
      if (code === undefined || code === LESS) throw this.fault("This value has no closing quote")
      met |= classes[code]!
    }
    if ((met & 4) !== 0) throw this.fault("This value holds a control character")
    attribute.end = position
    attribute.isPlain = (met & 16) === 0
    attribute.isIri = (met & 8) === 0
    this.position = position + 1
  }

  /** Comments, processing instructions, CDATA and the document type. */
  #readMarkup(content: XmlHandler | undefined, hasRoot: boolean): void {
    const { bytes, position: start } = this
    const isHere = (text: string) => bytes.toString("latin1", start, start + text.length) === text
    const upTo = (text: string, from: number) => {
      const end = bytes.indexOf(text, from)
      if (end < 0) throw this.fault("This is never closed")
      this.position = end + text.length
      return end
    }
    if (isHere("<!--")) upTo("-->", start + 4)
    else if (isHere("<?")) upTo("?>", start)
    else if (isHere("<![CDATA[") && content)
      content.text({ start: start + 9, end: upTo("]]>", start), isPlain: true })
    else if (isHere("<!DOCTYPE") && !hasRoot) {
      const end = endOfDocumentType(bytes, start)
      if (end === undefined) throw this.fault("This document type is never closed")
      this.position = end
      this.#declareEntities(bytes.toString("utf8", start, end))
    } else throw this.fault("This markup is not allowed here")
  }

  #declareEntities(documentType: string): void {
    // Signs told by number count as written there; what else is named is looked up where the entity is used.
    for (const [name, value] of declaredEntities(documentType))
      this.#declared.set(
        name,
        value.replace(/&#(\w+);/g, (_, code: string) => this.#signOf(code, this.position)),
      )
  }

  #withoutEntities(text: string, position: number): string {
    return text.replace(/&([^;&]*)(;?)/g, (_, name: string, end) => {
      const value = name.startsWith("#")
        ? this.#signOf(end && name.slice(1), position)
        : this.#valueOf(end && name, position)
      this.#entityBudget -= value.length
      if (this.#entityBudget < 0) throw this.fault("The entities of this text make it too long", position)
      return value
    })
  }

  #signOf(code: string, position: number): string {
    const number = /^(?:\d+|x[\da-fA-F]+)$/.test(code) ? Number(code.replace("x", "0x")) : 0
    const sign = number <= 0x10ffff ? String.fromCodePoint(number) : "\0"
    if (!xmlSign.test(sign)) throw this.fault(`XML has no sign ${quoted(`&#${code};`)}`, position)
    return sign
  }

  #valueOf(name: string, position: number): string {
    const known = this.#entities.get(name)
    if (known !== undefined) return known
    const declared = this.#declared.get(name)
    if (declared === undefined) throw this.fault(`There is no entity ${quoted(`&${name};`)}`, position)
    if (declared.includes("<")) throw this.fault(`The entity ${quoted(name)} holds markup`, position)
    // Until this is known, an entity that leads back here finds none.
    this.#declared.delete(name)
    const value = this.#withoutEntities(declared, position)
    if (value.length > longestEntity) throw this.fault(`The entity ${quoted(name)} is too long`, position)
    this.#entities.set(name, value)
    return value
  }

  #skipSpace(): boolean {
    const start = this.position
    while ((classes[this.bytes[this.position]!]! & 1) !== 0) this.position++
    return this.position > start
  }

  #expect(sign: number): void {
    if (this.bytes[this.position] !== sign)
      throw this.fault(`${quoted(String.fromCharCode(sign))} is missing here`)
    this.position++
  }
}
