import { atOnce, inSlices, type Steps } from "../timeSlices.ts"
import { AxiomOrder, type PackedOrder } from "./AxiomOrder.ts"
import {
  AxiomTable,
  fieldsOf,
  isAxiomKind,
  kindCount,
  kindOf,
  nodeKinds,
  type PackedAxiomTable,
  type Part,
  UNKNOWN,
} from "./AxiomTable.ts"
import type { Axiom, AxiomChanges, AxiomOf, AxiomType, EntityKind, Iri, Role } from "./axioms.ts"
import { ChangesSince } from "./ChangesSince.ts"
import { copying, grownBytes, IntList, sharedBytes, unshared } from "./IntList.ts"
import { owl, rdf, rdfs } from "./vocabulary.ts"

export interface PackedOntology {
  readonly table: PackedAxiomTable
  readonly entityUses: Int32Array
  readonly stated: Uint8Array
  readonly order: PackedOrder
  readonly counts: readonly number[]
  readonly fingerprint: readonly [number, number]
}

/** What another thread has made of a copy of an ontology. */
export interface ChangedElsewhere {
  readonly table: PackedAxiomTable
  /** How many numbers the table had when the copy was made: these mean the same here. */
  readonly known: number
  /** Axioms that the copy states and the original does not, or the other way round. */
  readonly changed: Int32Array
  readonly order: PackedOrder
}

export interface OntologySnapshot {
  readonly table: PackedAxiomTable
  /** By number of a name: a bit for each of `entityKinds` that it is used as. */
  readonly kinds: Uint8Array
  /** By number of an axiom in the table. */
  readonly isStated: Uint8Array
}

export const entityKinds: readonly EntityKind[] = [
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
export const boundaries: ReadonlySet<Iri> = new Set([
  owl("Thing"),
  owl("Nothing"),
  owl("topObjectProperty"),
  owl("bottomObjectProperty"),
  owl("topDataProperty"),
  owl("bottomDataProperty"),
  rdfs("Literal"),
])

const { NAME, SET, LIST, TYPED_LITERAL, ANNOTATED } = nodeKinds

/** What an ontology notes of an axiom in the table; 0 when it never had it. */
const STATED = 1
const FORMER = 2

const ANNOTATION_ASSERTION = kindOf("AnnotationAssertion")
const TRIPLE = kindOf("Triple")
const COMMENT = kindOf("Comment")

/** What is counted for each name: the kinds, and that an older vocabulary calls it a property without saying which. */
const usesPerName = entityKinds.length + 1
const SOME_PROPERTY = entityKinds.length
/** What is looked at in one step. */
const namesAtOnce = 10_000
const axiomsAtOnce = 100_000
/** Somebody who edits without a break must not keep others from reading. */
const mostTries = 5
const [OBJECT_PROPERTY, DATA_PROPERTY, ANNOTATION_PROPERTY] = [
  entityKinds.indexOf("ObjectProperty"),
  entityKinds.indexOf("DataProperty"),
  entityKinds.indexOf("AnnotationProperty"),
]

type FieldOf<Type extends AxiomType> = Exclude<keyof AxiomOf<Type>, "type" | "annotations"> & string

/**
 * A set of axioms with header, prefixes and plain data, indexed by everything that they name.
 *
 * Two axioms are the same when they mean the same: the order in "A and B" or in equivalent classes does not count,
 * annotations do. Axioms come in the order in which they were first added, also after a removal was taken back; one can
 * take the place of another.
 * The objects that come out are made on each call; keep them only for as long as they are needed.
 *
 * A `copy` shares the table. So the table may know names and axioms that this ontology never had: whoever finds one there
 * also asks here.
 */
export class Ontology {
  readonly table: AxiomTable
  /** How often an axiom names it as each kind of entity: `usesPerName` numbers for each name. */
  #entityUses: IntList
  /** By node. */
  #stated: Uint8Array
  #order: AxiomOrder
  #counts: number[]
  #fingerprint: [number, number]
  #revision = 0
  /** The number of each axiom that came or went, since somebody first asked. */
  #journal: IntList | undefined

  /** `expected` is a guess at how many axioms and parts will come. */
  constructor(packed?: PackedOntology, expected = 1024, table = new AxiomTable(packed?.table, expected)) {
    this.table = table
    this.#entityUses = new IntList(packed?.entityUses ?? expected, packed?.entityUses.length)
    this.#stated = packed?.stated ?? sharedBytes(expected * 2)
    this.#order = new AxiomOrder(table, packed?.order)
    this.#counts = packed ? [...packed.counts] : Array.from({ length: kindCount }, () => 0)
    this.#fingerprint = packed ? [...packed.fingerprint] : [0, 0]
  }

  /** Another ontology that states the same. From now on neither sees what the other one changes. */
  copy(): Ontology {
    const packed = this.pack(true)
    const { entityUses, stated } = packed
    return new Ontology(
      { ...packed, entityUses: unshared(entityUses), stated: unshared(stated) },
      0,
      this.table,
    )
  }

  /**
   * Swaps all that the two state, when one is a copy of the other: whoever has this ontology sees the other one's axioms
   * from now on. `changes` lead from one to the other.
   */
  exchange(other: Ontology, changes: Int32Array): void {
    ;[this.#entityUses, other.#entityUses] = [other.#entityUses, this.#entityUses]
    ;[this.#stated, other.#stated] = [other.#stated, this.#stated]
    ;[this.#order, other.#order] = [other.#order, this.#order]
    ;[this.#counts, other.#counts] = [other.#counts, this.#counts]
    ;[this.#fingerprint, other.#fingerprint] = [other.#fingerprint, this.#fingerprint]
    this.#revision++
    other.#revision++
    if (this.#journal) for (const node of changes) this.#journal.push(node)
  }

  changesFromNow(): ChangesSince {
    this.#journal ??= new IntList(64)
    return new ChangesSince(this.#journal)
  }

  /** A set for a handful of axioms: made quickly, and growing like any other. */
  static of(axioms: Iterable<Axiom> = []): Ontology {
    const ontology = new Ontology(undefined, 64)
    for (const axiom of axioms) ontology.add(axiom)
    return ontology
  }

  /** False when it was stated already. */
  add(axiom: Axiom): boolean {
    const { length } = this.table.nodes
    return this.#add(this.table.intern(axiom), length)
  }

  /** `known` is how many numbers there were before somebody looked for this one. */
  #add(node: number, known: number): boolean {
    // What other ontologies had before comes last here all the same.
    const bare = this.table.bare(node)
    if (bare < known && !this.#stated[bare]) this.#order.putLast(bare)
    if (node < known && node !== bare && !this.#stated[node]) this.#order.putLast(node)
    return this.state(node)
  }

  /** Adds an axiom by its number in `table`, for readers that have just put it there. */
  state(node: number): boolean {
    if (this.isStated(node)) return false
    this.#change(node, 1)
    return true
  }

  /** False when it was not stated. */
  remove(axiom: Axiom): boolean {
    const node = this.table.find(axiom)
    if (node === UNKNOWN || !this.isStated(node)) return false
    this.#change(node, -1)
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
    const node = this.table.find(axiom)
    return node !== UNKNOWN && this.isStated(node)
  }

  /** The stated axioms that say the same, whatever annotations they carry. */
  variants<Type extends AxiomType>(axiom: AxiomOf<Type>): AxiomOf<Type>[] {
    const { annotations: _, ...bare } = { annotations: undefined, ...axiom }
    const node = this.table.find(bare as Axiom)
    return node === UNKNOWN ? [] : this.#variantsOf(node).map(variant => this.read<Type>(variant))
  }

  /** All axioms, or those of one type. */
  *axioms<Type extends AxiomType = AxiomType>(type?: Type): Generator<AxiomOf<Type>> {
    for (const node of this.nodes(type)) yield this.read<Type>(node)
  }

  /** The axiom with this number in `table`. */
  read<Type extends AxiomType = AxiomType>(node: number): AxiomOf<Type> {
    // It was written field by field from an axiom of this type.
    return this.table.read(node) as AxiomOf<Type>
  }

  /** Lets an axiom stand where another one stood, as an edited value does. */
  takePlace(axiom: Axiom, former: Axiom): void {
    this.#order.takePlace(this.table.find(axiom), this.table.find(former))
  }

  /** By the numbers of the axioms. */
  get order(): Pick<AxiomOrder, "compare" | "moved"> {
    return this.#order
  }

  /** The numbers of the axioms in `table`, in their order. */
  *nodes(type?: AxiomType): Generator<number> {
    const { nodes } = this.table
    const wanted = type && kindOf(type)
    const isWanted = (node: number) => {
      const kind = nodes.kind(node)
      return wanted === undefined ? isAxiomKind(kind) : kind === wanted
    }
    const order = this.#order
    const moved = order.moved.filter(isWanted)
    const isMoved = new Set(moved)
    let next = 0
    for (let node = 0; node < nodes.length; node++) {
      while (next < moved.length && order.placeOf(moved[next]!) < node)
        yield* this.#variantsOf(moved[next++]!)
      if (!isWanted(node) || isMoved.has(node)) continue
      // Only annotated axioms use others.
      if (nodes.isUsed(node)) yield* this.#variantsOf(node)
      else if (this.isStated(node)) yield node
    }
    while (next < moved.length) yield* this.#variantsOf(moved[next++]!)
  }

  /** Whether an axiom is stated, whatever annotations it carries; by the number that it has without any. */
  states(node: number): boolean {
    return this.isStated(node) || (this.table.nodes.isUsed(node) && this.#variantsOf(node).length > 0)
  }

  /** Another number after every change. */
  get revision(): number {
    return this.#revision
  }

  /** The same whenever it states the same, and practically never otherwise. */
  get fingerprint(): string {
    return this.#fingerprint.join()
  }

  /** How many axioms and other statements it holds. */
  get size(): number {
    return this.#counts.reduce((total, count) => total + count, 0)
  }

  count(type: AxiomType): number {
    return this.#counts[kindOf(type)]!
  }

  /**
   * Every axiom that names this entity or anonymous individual, at whatever depth, also in annotations. Lines of comment name nobody:
   * `commentsOf` gives them.
   */
  naming(name: Iri): Axiom[] {
    const node = this.table.findName(name)
    return node === UNKNOWN ? [] : this.#readInOrder(this.nodesNaming(node))
  }

  commentsOf(name: Iri): AxiomOf<"Comment">[] {
    return this.find("Comment", "subject", name)
  }

  /** Whether a name stands in any axiom but these. */
  isNamedBeside(name: number, axioms: ReadonlySet<number>): boolean {
    let isFound = false
    const look = (owner: number): boolean => {
      isFound = this.isStated(owner) && !axioms.has(owner) && this.table.nodes.kind(owner) !== COMMENT
      if (!isFound) this.table.nodes.eachUse(owner, look)
      return isFound
    }
    this.table.nodes.eachUse(name, look)
    return isFound
  }

  /** The same by numbers, in no order; lines of comment only when they are asked for. */
  nodesNaming(name: number, withComments = false): number[] {
    const axioms: number[] = []
    const seen = new Set([name])
    const waiting = [name]
    for (let next = waiting.pop(); next !== undefined; next = waiting.pop())
      this.table.nodes.eachUse(next, owner => {
        if (seen.has(owner)) return
        seen.add(owner)
        waiting.push(owner)
        const isMeant = withComments || this.table.nodes.kind(owner) !== COMMENT
        if (isMeant && this.isStated(owner)) axioms.push(owner)
      })
    return axioms
  }

  /** The axioms of a type that have this value in a field (in a list: as one of its members). */
  find<Type extends AxiomType>(type: Type, field: FieldOf<Type>, value: Part): AxiomOf<Type>[] {
    return this.#readInOrder<Type>(this.#find(type, field, value))
  }

  /** Whether `find` would find any. */
  hasAny<Type extends AxiomType>(type: Type, field: FieldOf<Type>, value: Part): boolean {
    return this.#find(type, field, value).length > 0
  }

  /** Whether one axiom of a type has all of these values in a list. */
  relates<Type extends AxiomType>(type: Type, field: FieldOf<Type>, values: readonly Part[]): boolean {
    const [first = [], ...others] = values.map(value => this.#find(type, field, value))
    return (
      others.reduce((shared, axioms) => {
        const known = new Set(shared.length > 0 ? axioms : [])
        return shared.filter(axiom => known.has(axiom))
      }, first).length > 0
    )
  }

  /**
   * The axioms of one kind that have a part in a field, stated with whatever annotations. All by their numbers in `table`, in
   * the order of the axioms.
   */
  having(part: number, kind: number, field: number): number[] {
    const { nodes } = this.table
    const found: number[] = []
    nodes.eachUse(part, (owner, place) => {
      if (place === field && nodes.kind(owner) === kind && this.states(owner)) found.push(owner)
    })
    // They come latest first.
    return found.reverse().sort(this.#order.compare)
  }

  #find(type: AxiomType, field: string, value: Part): number[] {
    const { nodes } = this.table
    const kind = kindOf(type)
    const index = fieldsOf(kind).findIndex(([name]) => name === field)
    const many = fieldsOf(kind)[index]?.[2] !== undefined
    const node = this.table.find(value)
    if (node === UNKNOWN) return []
    const axioms = new Set<number>()
    const collect = (owner: number, place: number) => {
      if (place === index && nodes.kind(owner) === kind)
        for (const variant of this.#variantsOf(owner)) axioms.add(variant)
    }
    if (!many) nodes.eachUse(node, collect)
    else
      nodes.eachUse(node, owner => {
        if (nodes.kind(owner) === SET || nodes.kind(owner) === LIST) nodes.eachUse(owner, collect)
      })
    return [...axioms]
  }

  /** What the ontology uses this name as, declared or not. */
  kindsOf(name: Iri): EntityKind[] {
    const node = this.table.findName(name)
    if (node === UNKNOWN || boundaries.has(name)) return []
    return entityKinds.filter((_, kind) => this.#usesAs(node, kind) > 0)
  }

  /** How often axioms name an entity as one of this kind. */
  countUses(name: Iri, kind: EntityKind): number {
    const node = this.table.findName(name)
    return node === UNKNOWN ? 0 : this.#usesAs(node, entityKinds.indexOf(kind))
  }

  #usesAs(name: number, kind: number): number {
    const { items } = this.#entityUses
    const place = this.table.nameNumber(name) * usesPerName
    const uses = items[place + kind] ?? 0
    if (kind !== ANNOTATION_PROPERTY) return uses
    const isOther = (items[place + OBJECT_PROPERTY] ?? 0) > 0 || (items[place + DATA_PROPERTY] ?? 0) > 0
    return isOther ? uses : uses + (items[place + SOME_PROPERTY] ?? 0)
  }

  /** The same for one kind and by the number of the name; also says so of owl:Thing and its like. */
  isUsedAs(name: number, kind: EntityKind): boolean {
    return this.#usesAs(name, entityKinds.indexOf(kind)) > 0
  }

  /** Calls back with each kind for which `isUsedAs` says so. */
  eachKind(name: number, visit: (kind: EntityKind) => void): void {
    for (let index = 0; index < entityKinds.length; index++)
      if (this.#usesAs(name, index) > 0) visit(entityKinds[index]!)
  }

  /** The entities of one kind in the order in which they first came, without owl:Thing and its like. */
  *entities(kind: EntityKind): Generator<Iri> {
    const index = entityKinds.indexOf(kind)
    for (const node of this.table.names()) {
      if (this.#usesAs(node, index) <= 0) continue
      const name = this.table.textAt(node)
      if (!boundaries.has(name)) yield name
    }
  }

  /**
   * All that another thread needs to have this ontology as it is now: `new Ontology(packed)`. Most of the memory is shared. When the
   * giver `isFinished` with it, only the receiver may go on changing the ontology; else both may, and neither sees the other's changes.
   */
  pack(isFinished: boolean): PackedOntology {
    const { items, length } = this.#entityUses
    const entityUses = items.subarray(0, length)
    const stated = this.#stated.subarray(0, this.table.nodes.length)
    return {
      // In one go, because others who share the table may add to it between two steps.
      table: isFinished ? this.table.pack() : this.table.copy(),
      entityUses: isFinished ? entityUses : unshared(entityUses),
      stated: isFinished ? stated : unshared(stated),
      order: this.#order.pack(),
      counts: [...this.#counts],
      fingerprint: [...this.#fingerprint],
    }
  }

  /** What `pack(false)` gives, for `packInSlices`. */
  *packing(): Steps<PackedOntology> {
    const { items, length } = this.#entityUses
    const entityUses = yield* copying(items.subarray(0, length))
    const stated = yield* copying(this.#stated.subarray(0, this.table.nodes.length))
    const table = yield* this.table.copying()
    const counts = [...this.#counts]
    return {
      table,
      entityUses,
      stated,
      order: this.#order.pack(),
      counts,
      fingerprint: [...this.#fingerprint],
    }
  }

  /** States axioms of the table that it did not state, and the other way round. */
  *toggle(nodes: Iterable<number>): Steps<void> {
    for (const node of nodes) {
      if (this.isStated(node)) this.#change(node, -1)
      else this.#add(node, this.table.nodes.length)
      yield
    }
  }

  /** Makes the changes here that a thread has made on a copy. */
  *follow({ table: packed, known, changed, order }: ChangedElsewhere): Steps<void> {
    const table = new AxiomTable(packed)
    for (const node of changed) {
      const { length } = this.table.nodes
      const own = node < known ? node : this.table.intern(table.read(node) as Axiom)
      if (this.isStated(own)) this.#change(own, -1)
      else this.#add(own, length)
      yield
    }
    this.#order.takePlaces(order, node => (node < known ? node : this.table.find(table.read(node) as Axiom)))
  }

  /**
   * What it states now, for a thread that only reads it while this one goes on changing the ontology. Next to nothing is copied, so
   * that a large ontology takes no time either.
   */
  snapshot(): OntologySnapshot {
    return atOnce(this.takingSnapshot())
  }

  /** The same, as long as nothing changes before the last step. */
  *takingSnapshot(): Steps<OntologySnapshot> {
    const { nameCount } = this.table
    const { items, length } = this.#entityUses
    const kinds = sharedBytes(nameCount)
    for (let name = 0; name < nameCount; name++) {
      for (let use = 0; use < SOME_PROPERTY; use++)
        if (name * usesPerName + use < length && items[name * usesPerName + use]! > 0)
          kinds[name]! |= 1 << use
      if (name % namesAtOnce === 0) yield
    }
    const isStated = sharedBytes(Math.min(this.#stated.length, this.table.nodes.length))
    for (let start = 0; start < isStated.length; start += axiomsAtOnce) {
      isStated.set(this.#stated.subarray(start, Math.min(start + axiomsAtOnce, isStated.length)), start)
      yield
    }
    return { table: this.table.pack(), kinds, isStated }
  }

  /** Whether exactly this axiom is stated. */
  isStated(node: number): boolean {
    return node < this.#stated.length && this.#stated[node] === STATED
  }

  #change(node: number, change: 1 | -1): void {
    this.#revision++
    if (node >= this.#stated.length) this.#stated = grownBytes(this.#stated, (node + 1) * 2)
    this.#stated[node] = change === 1 ? STATED : FORMER
    this.#journal?.push(node)
    const bare = this.table.bare(node)
    if (!this.#stated[bare]) this.#stated[bare] = FORMER
    // Each axiom has a pattern of bits, which is laid over the others and, the second time, taken away again.
    this.#fingerprint[0] ^= scattered(node)
    this.#fingerprint[1] ^= scattered(~node)
    const { nodes } = this.table
    const kind = nodes.kind(node)
    this.#counts[nodes.kind(bare)]! += change
    if (kind === TRIPLE) this.#countOldType(node, change)
    else if (kind !== ANNOTATION_ASSERTION) this.#countEntities(node, undefined, change)
    else {
      // The same in short for most of a large ontology.
      this.#countEntity(nodes.operand(node, 0), "AnnotationProperty", change)
      const value = nodes.operand(node, 2)
      if (nodes.kind(value) === TYPED_LITERAL) this.#countEntity(nodes.operand(value, 1), "Datatype", change)
    }
  }

  #variantsOf(node: number): number[] {
    const variants = this.isStated(node) ? [node] : []
    if (!this.table.nodes.isUsed(node)) return variants
    this.table.nodes.eachUse(node, (owner, place) => {
      if (place === 0 && this.table.nodes.kind(owner) === ANNOTATED && this.isStated(owner))
        variants.push(owner)
    })
    return variants.sort(this.#order.compare)
  }

  /** Vocabularies older than OWL know classes and properties too, in the words of RDF. */
  #countOldType(triple: number, change: number): void {
    const { nodes } = this.table
    const subject = nodes.operand(triple, 0)
    const object = nodes.operand(triple, 2)
    if (this.table.nameAt(nodes.operand(triple, 1)) !== rdf("type") || nodes.kind(object) !== NAME) return
    const type = this.table.nameAt(object)
    if ((type !== rdfs("Class") && type !== rdf("Property")) || this.table.nameAt(subject).startsWith("_:"))
      return
    this.#countUse(subject, type === rdfs("Class") ? entityKinds.indexOf("Class") : SOME_PROPERTY, change)
  }

  /** Adds to the uses of each entity below this node; `role` is that of the place where the node stands. */
  #countEntities(node: number, role: Role | undefined, change: number): void {
    const { nodes } = this.table
    const kind = nodes.kind(node)
    if (kind === NAME) {
      const entityKind = role && entityKindByRole[role]
      if (entityKind) this.#countEntity(node, entityKind, change)
    } else if (kind === TYPED_LITERAL) this.#countEntity(nodes.operand(node, 1), "Datatype", change)
    else if (kind === SET || kind === LIST || kind === ANNOTATED) {
      for (let index = 0; index < nodes.size(node); index++)
        this.#countEntities(nodes.operand(node, index), role, change)
    } else {
      const fields = fieldsOf(kind)
      for (let index = 0; index < fields.length; index++) {
        const operand = nodes.operand(node, index)
        if (operand < 0) continue
        const fieldRole = fields[index]![1]
        if (fieldRole === "declared") {
          const declared = this.table.textAt(node)
          const entityKind = entityKinds.find(known => known === declared)
          if (entityKind) this.#countEntity(operand, entityKind, change)
        } else this.#countEntities(operand, fieldRole, change)
      }
    }
  }

  #countEntity(name: number, kind: EntityKind, change: number): void {
    if (kind === "NamedIndividual" && this.table.textAt(name).startsWith("_:")) return
    this.#countUse(name, entityKinds.indexOf(kind), change)
  }

  #countUse(name: number, use: number, change: number): void {
    const place = this.table.nameNumber(name) * usesPerName + use
    if (place < this.#entityUses.length) this.#entityUses.items[place]! += change
    else this.#entityUses.put(place, change)
  }

  #readInOrder<Type extends AxiomType = AxiomType>(axioms: number[]): AxiomOf<Type>[] {
    return axioms.sort(this.#order.compare).map(axiom => this.read<Type>(axiom))
  }
}

/** A number in which every bit depends on all bits of this one. */
function scattered(number: number): number {
  const first = Math.imul(number ^ (number >>> 16), 0x85ebca6b)
  const second = Math.imul(first ^ (first >>> 13), 0xc2b2ae35)
  return second ^ (second >>> 16)
}

/**
 * What another thread needs to have a large ontology, copied while others have their turn. `begin` is called at the moment whose state
 * that is.
 */
export async function packInSlices(ontology: Ontology, begin: () => void): Promise<PackedOntology> {
  const { nodes } = ontology.table
  for (let tries = 0; tries < mostTries; tries++) {
    const { revision } = ontology
    const { length } = nodes
    const packed = await inSlices(ontology.packing())
    // Other ontologies may have added to the table.
    if (revision !== ontology.revision || length !== nodes.length) continue
    begin()
    return packed
  }
  begin()
  return ontology.pack(false)
}

/** Reads ontologies in steps that let others have their turn, and anew when somebody has changed one. */
export async function whileUnchanged<Result>(
  ontologies: readonly Ontology[],
  read: () => Steps<Result>,
): Promise<Result> {
  for (let tries = 0; tries < mostTries; tries++) {
    const revisions = ontologies.map(({ revision }) => revision)
    const result = await inSlices(read())
    if (ontologies.every(({ revision }, index) => revision === revisions[index])) return result
  }
  return atOnce(read())
}
