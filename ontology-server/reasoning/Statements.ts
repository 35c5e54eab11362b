import { AxiomTable, kindOf, nodeKinds } from "../owl/AxiomTable.ts"
import {
  type AxiomType,
  axiomFields,
  type EntityKind,
  type Iri,
  isLogicalType,
  type OwlAxiom,
} from "../owl/axioms.ts"
import { boundaries, entityKinds, type OntologySnapshot } from "../owl/Ontology.ts"

const logicalTypes = (Object.keys(axiomFields) as AxiomType[]).filter(isLogicalType)

/**
 * What an ontology states at a time: the axioms that a reasoner draws conclusions from, without their annotations, and the names of
 * its entities.
 */
export class Statements {
  readonly #table: AxiomTable
  /** By number in the table, which others may have added to since. */
  readonly #isStated: Uint8Array
  readonly #entities = new Map<EntityKind, number[]>(entityKinds.map(kind => [kind, []]))

  constructor({ table, kinds, isStated }: OntologySnapshot) {
    this.#table = new AxiomTable(table)
    const { nodes } = this.#table
    const isLogical = new Uint8Array(256)
    for (const type of logicalTypes) isLogical[kindOf(type)] = 1
    this.#isStated = new Uint8Array(nodes.length)
    for (let node = 0; node < isStated.length; node++) {
      if (isStated[node] !== 1) continue
      const bare = this.#table.bare(node)
      this.#isStated[bare] = isLogical[nodes.kind(bare)]!
    }
    for (let node = 0; node < nodes.length; node++) {
      if (nodes.kind(node) !== nodeKinds.NAME) continue
      const used = kinds[this.#table.nameNumber(node)] ?? 0
      for (const [bit, kind] of entityKinds.entries())
        if ((used >> bit) & 1) this.#entities.get(kind)!.push(node)
    }
  }

  /** Without owl:Thing and its like. */
  entities(kind: EntityKind): Iri[] {
    return this.#entities
      .get(kind)!
      .map(node => this.#table.nameAt(node))
      .filter(iri => !boundaries.has(iri))
  }

  /** Whether the same ontology had the same entities at another time. */
  namesAsMuchAs(other: Statements): boolean {
    return entityKinds.every(kind => {
      const names = this.#entities.get(kind)!
      const others = other.#entities.get(kind)!
      return names.length === others.length && names.every((name, index) => name === others[index])
    })
  }

  *read(isWanted: (type: AxiomType) => boolean): Generator<OwlAxiom> {
    const { nodes } = this.#table
    const kinds = new Set(logicalTypes.filter(isWanted).map(kindOf))
    for (let node = 0; node < this.#isStated.length; node++)
      if (this.#isStated[node] === 1 && kinds.has(nodes.kind(node))) yield this.#read(node)
  }

  /** The axioms that the same ontology did not state, or does not any more, at another time. */
  missingIn(other: Statements): OwlAxiom[] {
    const missing: OwlAxiom[] = []
    for (let node = 0; node < this.#isStated.length; node++)
      if (this.#isStated[node] === 1 && other.#isStated[node] !== 1) missing.push(this.#read(node))
    return missing
  }

  #read(node: number): OwlAxiom {
    // Of logical types only.
    return this.#table.read(node) as OwlAxiom
  }
}
