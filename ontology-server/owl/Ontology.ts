import {
  type Annotation,
  type Axiom,
  type AxiomChanges,
  type AxiomOf,
  type AxiomType,
  axiomFields,
  type ClassExpression,
  type DataRange,
  type EntityKind,
  expressionFields,
  type Field,
  type Iri,
  type Literal,
  type ObjectPropertyExpression,
  type Role,
  type RuleAtom,
  type Variable,
} from "./axioms.ts"
import { IntList } from "./IntList.ts"
import { NodeTable, type PackedNodes } from "./NodeTable.ts"
import { type PackedTexts, TextTable } from "./TextTable.ts"
import { owl, rdf, rdfs, xsd } from "./vocabulary.ts"

type Expression =
  ClassExpression | ObjectPropertyExpression | DataRange | Literal | Annotation | RuleAtom | Variable

export interface PackedOntology {
  readonly texts: PackedTexts
  readonly nodes: PackedNodes
  readonly names: Int32Array
  readonly nameCount: number
  readonly entityUses: Int32Array
  readonly stated: Int32Array
  readonly counts: readonly number[]
}

const structureKinds = [
  "Name",
  "Set",
  "List",
  "TaggedLiteral",
  "TypedLiteral",
  "Annotation",
  "Annotated",
] as const
const kindNames: readonly string[] = [
  ...structureKinds,
  ...Object.keys(expressionFields),
  ...Object.keys(axiomFields),
]
const kindOf: ReadonlyMap<string, number> = new Map(kindNames.map((name, kind) => [name, kind]))
const [NAME, SET, LIST, TAGGED, TYPED, ANNOTATION, ANNOTATED] = structureKinds.map((_, kind) => kind) as [
  number,
  number,
  number,
  number,
  number,
  number,
  number,
]
const UNKNOWN = Number.MIN_SAFE_INTEGER

const annotationFields: readonly Field[] = [
  ["property", "annotationProperty"],
  ["value", "any"],
]
const fieldsOfKind: readonly (readonly Field[])[] = kindNames.map(name => {
  if (name === "Annotation") return annotationFields
  const fields: Readonly<Record<string, readonly Field[]>> = { ...expressionFields, ...axiomFields }
  return fields[name] ?? []
})

const entityKinds: readonly EntityKind[] = [
  "Class",
  "ObjectProperty",
  "DataProperty",
  "AnnotationProperty",
  "Datatype",
  "NamedIndividual",
]
const entityKindByRole: Partial<Record<Role, EntityKind>> = {
  class: "Class",
  objectProperty: "ObjectProperty",
  dataProperty: "DataProperty",
  annotationProperty: "AnnotationProperty",
  range: "Datatype",
  individual: "NamedIndividual",
  argument: "NamedIndividual",
}

/** They stand for "everything" and "nothing" and are part of every ontology, so they never count as its entities. */
const boundaries: ReadonlySet<Iri> = new Set([
  owl("Thing"),
  owl("Nothing"),
  owl("topObjectProperty"),
  owl("bottomObjectProperty"),
  owl("topDataProperty"),
  owl("bottomDataProperty"),
  rdfs("Literal"),
])

/**
 * A set of axioms with header, prefixes and plain data, indexed by everything that they name.
 *
 * Two axioms are the same when they mean the same: the order in "A and B" or in equivalent classes does not count,
 * annotations do. Axioms come in the order in which they were first added, also after a removal was taken back.
 * The objects that come out are made on each call; keep them only for as long as they are needed.
 */
export class Ontology {
  readonly #texts: TextTable
  readonly #nodes: NodeTable
  /** By text: the node of this name + 1. */
  readonly #names: IntList
  #nameCount: number
  /** How often an axiom names it as each kind of entity: six numbers for each name. */
  readonly #entityUses: IntList
  /** By node: 1 for axioms that the ontology states. */
  readonly #stated: IntList
  readonly #counts: number[]

  constructor(packed?: PackedOntology) {
    this.#texts = new TextTable(packed?.texts)
    this.#nodes = new NodeTable(SET, packed?.nodes)
    this.#names = new IntList(packed?.names, packed?.names.length)
    this.#nameCount = packed?.nameCount ?? 0
    this.#entityUses = new IntList(packed?.entityUses, packed?.entityUses.length)
    this.#stated = new IntList(packed?.stated, packed?.stated.length)
    this.#counts = packed ? [...packed.counts] : kindNames.map(() => 0)
  }

  static of(axioms: Iterable<Axiom>): Ontology {
    const ontology = new Ontology()
    for (const axiom of axioms) ontology.add(axiom)
    return ontology
  }

  /** False when it was stated already. */
  add(axiom: Axiom): boolean {
    const node = this.#encode(axiom, true)
    if (this.#isStated(node)) return false
    this.#state(node, 1)
    return true
  }

  /** False when it was not stated. */
  remove(axiom: Axiom): boolean {
    const node = this.#encode(axiom, false)
    if (node === UNKNOWN || !this.#isStated(node)) return false
    this.#state(node, -1)
    return true
  }

  /** Makes the changes and returns those that were any: the exact way back. */
  apply({ added, removed }: AxiomChanges): AxiomChanges {
    return {
      removed: removed.filter(axiom => this.remove(axiom)),
      added: added.filter(axiom => this.add(axiom)),
    }
  }

  has(axiom: Axiom): boolean {
    const node = this.#encode(axiom, false)
    return node !== UNKNOWN && this.#isStated(node)
  }

  /** The stated axioms that say the same, whatever annotations they carry. */
  variants<Type extends AxiomType>(axiom: AxiomOf<Type>): AxiomOf<Type>[] {
    const node = this.#encodeRecord(axiom.type, { ...axiom, annotations: undefined }, false)
    return node === UNKNOWN ? [] : this.#decodeAll(this.#variantsOf(node), axiom.type)
  }

  /** All axioms, or those of one type. */
  *axioms<Type extends AxiomType = AxiomType>(type?: Type): Generator<AxiomOf<Type>> {
    const wanted = type && kindOf.get(type)
    for (let node = 0; node < this.#stated.length; node++) {
      if (!this.#isStated(node)) continue
      if (wanted !== undefined && this.#axiomKind(node) !== wanted) continue
      yield this.#decodeAxiom<Type>(node)
    }
  }

  count(type: AxiomType): number {
    return this.#counts[kindOf.get(type)!]!
  }

  /** Every axiom that names this entity or anonymous individual, at whatever depth, also in annotations. */
  naming(name: Iri): Axiom[] {
    const node = this.#findName(name)
    if (node === UNKNOWN) return []
    const axioms: number[] = []
    const seen = new Set([node])
    const waiting = [node]
    for (let next = waiting.pop(); next !== undefined; next = waiting.pop())
      this.#nodes.eachUse(next, owner => {
        if (seen.has(owner)) return
        seen.add(owner)
        waiting.push(owner)
        if (this.#isStated(owner)) axioms.push(owner)
      })
    return axioms.sort((a, b) => a - b).map(axiom => this.#decodeAxiom(axiom))
  }

  /** The axioms of a type that have this value in a field (in a list: as one of its members). */
  find<Type extends AxiomType>(
    type: Type,
    field: Exclude<keyof AxiomOf<Type>, "type" | "annotations"> & string,
    value: Expression | Iri,
  ): AxiomOf<Type>[] {
    const kind = kindOf.get(type)!
    const index = fieldsOfKind[kind]!.findIndex(([name]) => name === field)
    const node = this.#encodeValue(value, false)
    if (node < 0) return []
    const axioms: number[] = []
    const visit = (owner: number, place: number) => {
      const ownerKind = this.#nodes.kind(owner)
      if (ownerKind === kind && place === index) axioms.push(...this.#variantsOf(owner))
    }
    const many = fieldsOfKind[kind]![index]?.[2] !== undefined
    this.#nodes.eachUse(node, (owner, place) => {
      if (!many) visit(owner, place)
      else if (this.#nodes.kind(owner) === SET || this.#nodes.kind(owner) === LIST)
        this.#nodes.eachUse(owner, visit)
    })
    return this.#decodeAll(axioms, type)
  }

  /** What the ontology uses this name as, declared or not. */
  kindsOf(name: Iri): EntityKind[] {
    const node = this.#findName(name)
    if (node === UNKNOWN || boundaries.has(name)) return []
    return entityKinds.filter((_, kind) => this.#entityUses.items[this.#usesPlace(node) + kind]! > 0)
  }

  /** The entities of one kind in the order in which they first came, without owl:Thing and its like. */
  *entities(kind: EntityKind): Generator<Iri> {
    const offset = entityKinds.indexOf(kind)
    for (let text = 0; text < this.#names.length; text++) {
      const node = this.#names.items[text]! - 1
      if (node < 0 || this.#entityUses.items[this.#usesPlace(node) + offset]! <= 0) continue
      const name = this.#texts.at(text)
      if (!boundaries.has(name)) yield name
    }
  }

  pack(): PackedOntology {
    return {
      texts: this.#texts.pack(),
      nodes: this.#nodes.pack(),
      names: this.#names.items.slice(0, this.#names.length),
      nameCount: this.#nameCount,
      entityUses: this.#entityUses.items.slice(0, this.#entityUses.length),
      stated: this.#stated.items.slice(0, this.#stated.length),
      counts: this.#counts,
    }
  }

  #isStated(node: number): boolean {
    return node < this.#stated.length && this.#stated.items[node] === 1
  }

  #state(node: number, change: 1 | -1): void {
    this.#stated.put(node, change === 1 ? 1 : 0)
    this.#counts[this.#axiomKind(node)]! += change
    this.#countEntities(node, undefined, change)
  }

  #axiomKind(node: number): number {
    const kind = this.#nodes.kind(node)
    return kind === ANNOTATED ? this.#nodes.kind(this.#nodes.operand(node, 0)) : kind
  }

  #variantsOf(node: number): number[] {
    const variants = this.#isStated(node) ? [node] : []
    this.#nodes.eachUse(node, (owner, place) => {
      if (place === 0 && this.#nodes.kind(owner) === ANNOTATED && this.#isStated(owner)) variants.push(owner)
    })
    return variants
  }

  /** Adds to the uses of each entity below this node; `role` is that of the place where the node stands. */
  #countEntities(node: number, role: Role | undefined, change: number): void {
    const kind = this.#nodes.kind(node)
    if (kind === NAME) {
      const entityKind = role && entityKindByRole[role]
      if (entityKind) this.#countEntity(node, entityKind, change)
    } else if (kind === TYPED) this.#countEntity(this.#nodes.operand(node, 1), "Datatype", change)
    else if (kind === SET || kind === LIST || kind === ANNOTATED) {
      for (let index = 0; index < this.#nodes.size(node); index++)
        this.#countEntities(this.#nodes.operand(node, index), role, change)
    } else {
      fieldsOfKind[kind]!.forEach(([, fieldRole], index) => {
        const operand = this.#nodes.operand(node, index)
        if (operand < 0) return
        if (fieldRole === "declared") {
          const declared = this.#texts.at(~this.#nodes.operand(node, 0))
          const entityKind = entityKinds.find(known => known === declared)
          if (entityKind) this.#countEntity(operand, entityKind, change)
        } else this.#countEntities(operand, fieldRole, change)
      })
    }
  }

  #countEntity(name: number, kind: EntityKind, change: number): void {
    if (kind === "NamedIndividual" && this.#texts.at(~this.#nodes.operand(name, 0)).startsWith("_:")) return
    const place = this.#usesPlace(name) + entityKinds.indexOf(kind)
    this.#entityUses.put(place, this.#entityUses.items[place]! + change)
  }

  #usesPlace(name: number): number {
    return ~this.#nodes.operand(name, 1) * entityKinds.length
  }

  #findName(name: string): number {
    const text = this.#texts.find(name)
    const node = text < 0 || text >= this.#names.length ? -1 : this.#names.items[text]! - 1
    return node < 0 ? UNKNOWN : node
  }

  #internName(name: string): number {
    const text = this.#texts.intern(name)
    const known = text < this.#names.length ? this.#names.items[text]! - 1 : -1
    if (known >= 0) return known
    const number = this.#nameCount++
    const node = this.#nodes.intern(NAME, [~text, ~number])
    this.#names.put(text, node + 1)
    this.#entityUses.put((number + 1) * entityKinds.length - 1, 0)
    return node
  }

  #encode(axiom: Axiom, create: boolean): number {
    return this.#encodeRecord(axiom.type, axiom, create)
  }

  /** The number of an expression; UNKNOWN when a part was never met and nothing shall be created. */
  #encodeValue(value: unknown, create: boolean): number {
    if (typeof value === "string") return create ? this.#internName(value) : this.#findName(value)
    if (!isRecord(value)) throw new TypeError("An axiom holds something that is no expression.")
    if (typeof value.type === "string") return this.#encodeRecord(value.type, value, create)
    return "property" in value
      ? this.#encodeRecord("Annotation", value, create)
      : this.#encodeLiteral(value, create)
  }

  #encodeLiteral({ value, language, datatype }: Record<string, unknown>, create: boolean): number {
    const text = this.#encodeText(value, create)
    if (language) return this.#node(TAGGED, [text, this.#encodeText(language, create)], create)
    if (datatype && datatype !== xsd("string") && datatype !== rdf("PlainLiteral"))
      return this.#node(TYPED, [text, this.#encodeValue(datatype, create)], create)
    return this.#node(TAGGED, [text], create)
  }

  #encodeText(value: unknown, create: boolean): number {
    const text = String(value)
    const index = create ? this.#texts.intern(text) : this.#texts.find(text)
    return index < 0 ? UNKNOWN : ~index
  }

  #encodeRecord(type: string, record: Record<string, unknown>, create: boolean): number {
    const kind = kindOf.get(type)
    if (kind === undefined) throw new TypeError(`There is no axiom or expression "${type}".`)
    const operands = fieldsOfKind[kind]!.map(([name, role, many]) => {
      const value = record[name]
      if (role === "text" || role === "number") return this.#encodeText(value, create)
      return many
        ? this.#encodeMany(many === "set" ? SET : LIST, value, create)
        : this.#encodeValue(value, create)
    })
    const node = this.#node(kind, operands, create)
    const { annotations } = record
    if (!Array.isArray(annotations) || annotations.length === 0) return node
    return this.#node(ANNOTATED, [node, this.#encodeMany(SET, annotations, create)], create)
  }

  #encodeMany(kind: number, values: unknown, create: boolean): number {
    if (!Array.isArray(values)) throw new TypeError("An axiom lacks one of its lists.")
    return this.#node(
      kind,
      values.map(value => this.#encodeValue(value, create)),
      create,
    )
  }

  #node(kind: number, operands: readonly number[], create: boolean): number {
    if (create) return this.#nodes.intern(kind, operands)
    const node = operands.includes(UNKNOWN) ? -1 : this.#nodes.find(kind, operands)
    return node < 0 ? UNKNOWN : node
  }

  #decodeAll<Type extends AxiomType>(nodes: number[], _type: Type): AxiomOf<Type>[] {
    return nodes.sort((a, b) => a - b).map(node => this.#decodeAxiom<Type>(node))
  }

  #decodeAxiom<Type extends AxiomType>(node: number): AxiomOf<Type> {
    // The table of fields, by which the node was written, is what makes this an axiom again.
    return this.#decode(node) as AxiomOf<Type>
  }

  #decode(node: number): unknown {
    const kind = this.#nodes.kind(node)
    if (kind === NAME) return this.#text(node, 0)
    if (kind === TAGGED)
      return this.#nodes.size(node) === 1
        ? { value: this.#text(node, 0) }
        : { value: this.#text(node, 0), language: this.#text(node, 1) }
    if (kind === TYPED)
      return { value: this.#text(node, 0), datatype: this.#decode(this.#nodes.operand(node, 1)) }
    if (kind === SET || kind === LIST) return this.#decodeMany(node)
    if (kind === ANNOTATED) {
      const record = this.#decode(this.#nodes.operand(node, 0))
      return { ...(isRecord(record) && record), annotations: this.#decodeMany(this.#nodes.operand(node, 1)) }
    }
    const record: Record<string, unknown> = kind === ANNOTATION ? {} : { type: kindNames[kind] }
    fieldsOfKind[kind]!.forEach(([name, role], index) => {
      if (role === "text") record[name] = this.#text(node, index)
      else if (role === "number") record[name] = Number(this.#text(node, index))
      else record[name] = this.#decode(this.#nodes.operand(node, index))
    })
    return record
  }

  #decodeMany(node: number): unknown[] {
    return Array.from({ length: this.#nodes.size(node) }, (_, index) =>
      this.#decode(this.#nodes.operand(node, index)),
    )
  }

  #text(node: number, index: number): string {
    return this.#texts.at(~this.#nodes.operand(node, index))
  }
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null
}
