import { isRecord } from "../../protocol/checks.ts"
import type { Steps } from "../timeSlices.ts"
import {
  type Annotation,
  type Axiom,
  axiomFields,
  type ClassExpression,
  type DataRange,
  expressionFields,
  type Facet,
  type Field,
  type Iri,
  type Literal,
  type ObjectPropertyExpression,
  type RuleAtom,
  type Variable,
} from "./axioms.ts"
import { NodeTable, type PackedNodes } from "./NodeTable.ts"
import { type PackedTexts, type TextStart, TextTable } from "./TextTable.ts"
import { owl, rdf, rdfs, xsd } from "./vocabulary.ts"

/** Anything that can stand in a field of an axiom. */
export type Part =
  ClassExpression | ObjectPropertyExpression | DataRange | Facet | Literal | Annotation | RuleAtom | Variable

export interface PackedAxiomTable {
  readonly texts: PackedTexts
  readonly nodes: PackedNodes
  readonly nameCount: number
}

const structures = [
  "Name",
  "Set",
  "List",
  "Literal",
  "TypedLiteral",
  "Annotation",
  "Annotated",
  "Place",
  "Near",
]
const [NAME, SET, LIST, LITERAL, TYPED_LITERAL, ANNOTATION, ANNOTATED, PLACE, NEAR] = [
  0, 1, 2, 3, 4, 5, 6, 7, 8,
] as const
export const nodeKinds = { NAME, SET, LIST, LITERAL, TYPED_LITERAL, ANNOTATION, ANNOTATED }

const typeOfKind: readonly string[] = [
  ...structures,
  ...Object.keys(expressionFields),
  ...Object.keys(axiomFields),
]
const kindByType: ReadonlyMap<string, number> = new Map(typeOfKind.map((type, kind) => [type, kind]))
const annotationFields: readonly Field[] = [
  ["property", "annotationProperty"],
  ["value", "any"],
]
const allFields: Readonly<Record<string, readonly Field[]>> = {
  ...expressionFields,
  ...axiomFields,
  Annotation: annotationFields,
}
const fieldsByKind = typeOfKind.map(type => allFields[type] ?? [])

export const kindCount = typeOfKind.length
const firstAxiomKind = kindCount - Object.keys(axiomFields).length

const ANNOTATION_ASSERTION = kindByType.get("AnnotationAssertion")
const COMMENT = kindByType.get("Comment")

/** The number for an axiom's or expression's `type`. */
export function kindOf(type: string): number {
  const kind = kindByType.get(type)
  if (kind === undefined) throw new TypeError(`There is no axiom or expression "${type}".`)
  return kind
}

export function isAxiomKind(kind: number): boolean {
  return kind >= firstAxiomKind
}

export function fieldsOf(kind: number): readonly Field[] {
  return fieldsByKind[kind]!
}

const noValue: DataRange = { type: "DataComplementOf", operand: rdfs("Literal") }
/** What it means that something is all or one of nothing. */
const emptyMeanings: Readonly<Record<string, ClassExpression | DataRange>> = {
  ObjectIntersectionOf: owl("Thing"),
  ObjectUnionOf: owl("Nothing"),
  ObjectOneOf: owl("Nothing"),
  DataIntersectionOf: rdfs("Literal"),
  DataUnionOf: noValue,
  DataOneOf: noValue,
}
/** By kind: 1 when other programs want several members in its list. */
const wantsSeveral = new Uint8Array(kindCount)
for (const type of [...Object.keys(emptyMeanings), "DatatypeRestriction", "DisjointUnion"])
  wantsSeveral[kindOf(type)] = 1

/** Datatypes that say no more than that a value is text. */
const plainTypes: readonly Iri[] = [xsd("string"), rdf("PlainLiteral"), rdf("langString")]

/** Where the table of texts notes the nodes of a text. */
const AS_NAME = 0
const AS_LITERAL = 1

/** What `find…` answers for a part that no axiom ever had. */
export const UNKNOWN = Number.MIN_SAFE_INTEGER

/**
 * Axioms and their parts as numbers, each once, and back as objects. Readers of large files fill it directly.
 *
 * Several ontologies can share a table: it only grows, and what stands in it says nothing about any of them.
 */
export class AxiomTable {
  readonly texts: TextTable
  readonly nodes: NodeTable
  #nameCount: number
  readonly #nameTexts: (Iri | undefined)[] = []
  readonly #plainTypes: readonly number[]

  /** `expected` is a guess at how many axioms and parts will come. */
  constructor(packed?: PackedAxiomTable, expected = 1024) {
    this.texts = new TextTable(packed?.texts, expected / 2)
    this.nodes = new NodeTable(SET, packed?.nodes, expected)
    this.#nameCount = packed?.nameCount ?? 0
    this.#plainTypes = plainTypes.map(type => this.name(type))
  }

  /** An IRI or anonymous individual. */
  name(name: string): number {
    return this.#nameOf(this.texts.intern(name))
  }

  /** The same for a piece of a larger text in UTF-8, which may be the part behind a namespace. */
  nameFrom(source: Buffer, start: number, end: number, namespace?: TextStart): number {
    const { texts } = this
    return this.#nameOf(
      namespace ? texts.internBehind(namespace, source, start, end) : texts.internBytes(source, start, end),
    )
  }

  #nameOf(text: number): number {
    const known = this.#nodeOf(text, AS_NAME)
    if (known >= 0) return known
    const node = this.nodes.add(NAME, [~text, ~this.#nameCount++])
    this.texts.keepNote(text, AS_NAME, node + 1)
    return node
  }

  text(text: string): number {
    return ~this.texts.intern(text)
  }

  /** The datatype is the number of its name. */
  literal(value: string, language?: string, datatype?: number): number {
    if (language) return this.nodes.intern(LITERAL, [this.text(value), this.text(language)])
    return this.#literalOf(this.texts.intern(value), datatype)
  }

  /** The same for a piece of a larger text in UTF-8. */
  literalFrom(source: Buffer, start: number, end: number, language?: string, datatype?: number): number {
    const text = this.texts.internBytes(source, start, end)
    return language
      ? this.nodes.intern(LITERAL, [~text, this.text(language)])
      : this.#literalOf(text, datatype)
  }

  #literalOf(text: number, datatype: number | undefined): number {
    if (datatype !== undefined && !this.#plainTypes.includes(datatype))
      return this.nodes.intern(TYPED_LITERAL, [~text, datatype])
    const known = this.#nodeOf(text, AS_LITERAL)
    if (known >= 0) return known
    const node = this.nodes.add(LITERAL, [~text])
    this.texts.keepNote(text, AS_LITERAL, node + 1)
    return node
  }

  set(members: readonly number[]): number {
    return this.nodes.intern(SET, members)
  }

  list(members: readonly number[]): number {
    return this.nodes.intern(LIST, members)
  }

  node(kind: number, ...operands: readonly number[]): number {
    return this.#node(kind, operands, true)
  }

  annotated(node: number, annotations: readonly number[]): number {
    return annotations.length === 0
      ? node
      : this.nodes.intern(ANNOTATED, [node, this.set(withoutRepeats(annotations))])
  }

  /** A number behind all others, for an ontology that puts something there. */
  lastPlace(): number {
    return this.nodes.add(PLACE, [])
  }

  /** The axiom without its annotations. */
  bare(node: number): number {
    return this.nodes.kind(node) === ANNOTATED ? this.nodes.operand(node, 0) : node
  }

  get nameCount(): number {
    return this.#nameCount
  }

  /** Names are numbered from 0 without gaps. */
  nameNumber(node: number): number {
    return ~this.nodes.operand(node, 1)
  }

  textAt(node: number, index = 0): string {
    return this.texts.at(~this.nodes.operand(node, index))
  }

  *names(): Generator<number> {
    for (let text = 0; text < this.texts.length; text++) {
      const node = this.#nodeOf(text, AS_NAME)
      if (node >= 0) yield node
    }
  }

  /** Calls back with each name in an axiom or part, annotations included; with some of them again and again. */
  eachNameIn(node: number, visit: (name: number) => void): void {
    const { nodes } = this
    if (node < 0) return
    if (nodes.kind(node) === NAME) visit(node)
    else
      for (let index = 0; index < nodes.size(node); index++)
        this.eachNameIn(nodes.operand(node, index), visit)
  }

  findName(name: string): number {
    const node = this.#nodeOf(this.texts.find(name), AS_NAME)
    return node < 0 ? UNKNOWN : node
  }

  /** The number of an axiom or part, made when it is new. */
  intern(part: Part | Axiom): number {
    return this.#encode(part, true)
  }

  find(part: Part | Axiom): number {
    return this.#encode(part, false)
  }

  /** A text that tells a name or literal from all others, the same in every table. */
  keyOf(node: number): string {
    const kind = this.nodes.kind(node)
    if (kind === TYPED_LITERAL) return `"${this.textAt(node)}"^^${this.textAt(this.nodes.operand(node, 1))}`
    if (kind !== LITERAL) return this.textAt(node)
    return `"${this.textAt(node)}"${this.nodes.size(node) === 1 ? "" : `@${this.textAt(node, 1)}`}`
  }

  /** The text of a name: the same string each time, which makes it quick to compare. */
  nameAt(node: number): Iri {
    const number = this.nameNumber(node)
    const known = this.#nameTexts[number]
    if (known !== undefined) return known
    const name = this.textAt(node)
    this.#nameTexts[number] = name
    return name
  }

  /** The object for a number. */
  read(node: number): unknown {
    const kind = this.nodes.kind(node)
    if (kind === NAME) return this.nameAt(node)
    // Most of what is read are these; the general way below gives the same.
    if (kind === ANNOTATION_ASSERTION)
      return {
        type: "AnnotationAssertion",
        property: this.read(this.nodes.operand(node, 0)),
        subject: this.read(this.nodes.operand(node, 1)),
        value: this.read(this.nodes.operand(node, 2)),
      }
    if (kind === LITERAL)
      return this.nodes.size(node) === 1
        ? { value: this.textAt(node) }
        : { value: this.textAt(node), language: this.textAt(node, 1) }
    if (kind === TYPED_LITERAL)
      return { value: this.textAt(node), datatype: this.nameAt(this.nodes.operand(node, 1)) }
    if (kind === SET || kind === LIST)
      return Array.from({ length: this.nodes.size(node) }, (_, index) =>
        this.read(this.nodes.operand(node, index)),
      )
    if (kind === ANNOTATED)
      return {
        ...Object(this.read(this.nodes.operand(node, 0))),
        annotations: this.read(this.nodes.operand(node, 1)),
      }
    const record: Record<string, unknown> = kind === ANNOTATION ? {} : { type: typeOfKind[kind] }
    const fields = fieldsByKind[kind]!
    for (let index = 0; index < fields.length; index++) {
      const [name, role] = fields[index]!
      if (role === "text") record[name] = this.textAt(node, index)
      else if (role === "number") record[name] = Number(this.textAt(node, index))
      else record[name] = this.read(this.nodes.operand(node, index))
    }
    const near = kind === COMMENT ? this.#nearOf(node) : undefined
    return near === undefined ? record : { ...record, near }
  }

  /** Where a line of comment stood when it was last met: a note beside the axiom, so that it stays the same one. */
  #nearOf(comment: number): string | undefined {
    let near: string | undefined
    this.nodes.eachUse(comment, owner => {
      if (this.nodes.kind(owner) === NEAR) near = this.textAt(owner, 1)
      return near !== undefined
    })
    return near
  }

  /** Tells what the number of an axiom or part is with other names in it, which are all given at once. */
  renaming(names: ReadonlyMap<number, number>): (node: number) => number {
    const { nodes } = this
    const known = new Map(names)
    const rename = (node: number): number => {
      if (node < 0) return node
      const kind = nodes.kind(node)
      const latter = known.get(node)
      if (latter !== undefined || kind === NAME) return latter ?? node
      const operands = Array.from({ length: nodes.size(node) }, (_, index) =>
        rename(nodes.operand(node, index)),
      )
      const isSame = operands.every((operand, index) => operand === nodes.operand(node, index))
      const renamed = isSame ? node : nodes.intern(kind, operands)
      known.set(node, renamed)
      const near = kind === COMMENT && !isSame ? this.#nearOf(node) : undefined
      if (near !== undefined && near !== this.#nearOf(renamed)) nodes.add(NEAR, [renamed, this.text(near)])
      return renamed
    }
    return rename
  }

  /** By number in another table: the number that the same thing has here, -1 when it was never met. */
  numbersOf(other: AxiomTable): Int32Array {
    const numbers = new Int32Array(other.nodes.length)
    const findText = (text: string) => {
      const index = this.texts.find(text)
      return index < 0 ? UNKNOWN : ~index
    }
    // A part always has a lower number than what it is a part of.
    for (let node = 0; node < numbers.length; node++) {
      const kind = other.nodes.kind(node)
      const size = other.nodes.size(node)
      if (kind === NAME) numbers[node] = this.#nodeOf(this.texts.find(other.textAt(node)), AS_NAME)
      else if (kind === LITERAL && size === 1)
        numbers[node] = this.#nodeOf(this.texts.find(other.textAt(node)), AS_LITERAL)
      else {
        const operands = Array.from({ length: size }, (_, index) => {
          const operand = other.nodes.operand(node, index)
          if (operand < 0) return findText(other.textAt(node, index))
          return numbers[operand]! < 0 ? UNKNOWN : numbers[operand]!
        })
        numbers[node] = operands.includes(UNKNOWN) ? -1 : this.nodes.find(kind, operands)
      }
    }
    return numbers
  }

  pack(): PackedAxiomTable {
    return { texts: this.texts.pack(), nodes: this.nodes.pack(), nameCount: this.#nameCount }
  }

  /** The same for one who goes on adding to the table. */
  copy(): PackedAxiomTable {
    return { texts: this.texts.copy(), nodes: this.nodes.copy(), nameCount: this.#nameCount }
  }

  /** The same while others have their turn: it only holds when nobody adds anything meanwhile. */
  *copying(): Steps<PackedAxiomTable> {
    const nodes = yield* this.nodes.copying()
    return { texts: this.texts.copy(), nodes, nameCount: this.#nameCount }
  }

  /** The node that a text alone makes: a name, or a literal without language and datatype. -1 when there is none. */
  #nodeOf(text: number, kind: typeof AS_NAME | typeof AS_LITERAL): number {
    const node = text < 0 ? -1 : this.texts.note(text, kind) - 1
    // Another thread may have gone on adding to the memory that the two share.
    return node < this.nodes.length ? node : -1
  }

  #encode(part: unknown, create: boolean): number {
    if (typeof part === "string") return create ? this.name(part) : this.findName(part)
    if (!isRecord(part)) throw new TypeError("An axiom lacks one of its parts.")
    if (typeof part.type === "string") return this.#encodeRecord(kindOf(part.type), part, create)
    if ("property" in part) return this.#encodeRecord(ANNOTATION, part, create)
    const { value, language, datatype } = part
    if (create)
      return this.literal(
        String(value),
        language ? String(language) : undefined,
        datatype ? this.name(String(datatype)) : undefined,
      )
    const text = this.#encodeText(value, create)
    if (language) return this.#node(LITERAL, [text, this.#encodeText(language, create)], create)
    if (datatype && !plainTypes.some(type => type === datatype))
      return this.#node(TYPED_LITERAL, [text, this.#encode(datatype, create)], create)
    const node = this.#nodeOf(~text, AS_LITERAL)
    return node < 0 ? UNKNOWN : node
  }

  #encodeText(value: unknown, create: boolean): number {
    const text = String(value)
    const index = create ? this.texts.intern(text) : this.texts.find(text)
    return index < 0 ? UNKNOWN : ~index
  }

  #encodeRecord(kind: number, record: Record<string, unknown>, create: boolean): number {
    const operands = fieldsByKind[kind]!.map(([name, role, many]) => {
      const value = record[name]
      if (role === "text" || role === "number") return this.#encodeText(value, create)
      return many ? this.#encodeMany(many === "set" ? SET : LIST, value, create) : this.#encode(value, create)
    })
    const node = this.#node(kind, operands, create)
    const { annotations, near } = record
    if (kind === COMMENT && create && typeof near === "string" && near !== this.#nearOf(node))
      this.nodes.add(NEAR, [node, this.text(near)])
    if (!Array.isArray(annotations) || annotations.length === 0) return node
    const own = withoutRepeats(annotations.map(annotation => this.#encode(annotation, create)))
    return this.#node(ANNOTATED, [node, this.#node(SET, own, create)], create)
  }

  #encodeMany(kind: number, values: unknown, create: boolean): number {
    if (!Array.isArray(values)) throw new TypeError("An axiom lacks one of its lists.")
    return this.#node(
      kind,
      values.map(value => this.#encode(value, create)),
      create,
    )
  }

  /** The usual words for what lists one thing or none where others want several, as "one of A" is A; undefined when it has no others. */
  #plain(kind: number, operands: readonly number[], create: boolean): number | undefined {
    const type = typeOfKind[kind]!
    const [first, second] = operands as [number, number]
    const members = type === "DisjointUnion" || type === "DatatypeRestriction" ? second : first
    const size = members === UNKNOWN ? 2 : this.nodes.size(members)
    if (size > 1) return undefined
    const only = size === 1 ? this.nodes.operand(members, 0) : undefined
    switch (type) {
      case "DisjointUnion": {
        const union = this.#node(kindOf("ObjectUnionOf"), [members], create)
        return this.#node(kindOf("EquivalentClasses"), [this.#node(SET, [first, union], create)], create)
      }
      case "DatatypeRestriction":
        return only === undefined ? first : undefined
      case "ObjectOneOf":
      case "DataOneOf":
        return only === undefined ? this.#encode(emptyMeanings[type], create) : undefined
      default:
        return only ?? this.#encode(emptyMeanings[type], create)
    }
  }

  #node(kind: number, operands: readonly number[], create: boolean): number {
    const plain = wantsSeveral[kind] === 1 ? this.#plain(kind, operands, create) : undefined
    if (plain !== undefined) return plain
    if (create) return this.nodes.intern(kind, operands)
    const node = operands.includes(UNKNOWN) ? -1 : this.nodes.find(kind, operands)
    return node < 0 ? UNKNOWN : node
  }
}

/** Somebody may annotate twice with the same, for which most texts have no room. */
function withoutRepeats(annotations: readonly number[]): readonly number[] {
  return annotations.length < 2 ? annotations : [...new Set(annotations)]
}
