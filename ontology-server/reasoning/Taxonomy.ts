import type { Iri } from "../owl/axioms.ts"
import { type PackedTexts, TextTable } from "../owl/TextTable.ts"
import { listAt, type NumberLists } from "./rules/NumberLists.ts"

/** All arrays lie in shared memory: a taxonomy of any size goes to another thread at once. */
export interface PackedTaxonomy {
  readonly names: PackedTexts
  /** By number of a name: its group, -1 for other names. */
  readonly groupOf: Int32Array
  /** By group: numbers of names. */
  readonly members: NumberLists
  /** By group: the groups directly above and below. */
  readonly parents: NumberLists
  readonly children: NumberLists
}

/** The group of owl:Thing, or of the top property, with everything that is the same. */
export const TOP = 0
/** The group of owl:Nothing, or of the bottom property, with everything that can have no members. */
export const BOTTOM = 1

/**
 * How classes, object properties or data properties lie below each other. Those that mean the same form a group and share
 * its number. Every group but TOP has a parent; BOTTOM is the only child of groups with nothing else below them.
 */
export class Taxonomy {
  readonly #names: TextTable
  /** All that another thread needs to have it, too. */
  readonly packed: PackedTaxonomy

  constructor(packed: PackedTaxonomy) {
    this.#names = new TextTable(packed.names)
    this.packed = packed
  }

  /** How many groups there are. */
  get size(): number {
    return this.packed.members.starts.length - 1
  }

  /** How many entities there are, without the top one and the bottom one. */
  get nameCount(): number {
    return this.packed.members.numbers.length - 2
  }

  /** Those with more than one entity. */
  largeGroups(): number[] {
    const { starts } = this.packed.members
    return Array.from({ length: this.size }, (_, group) => group).filter(
      group => starts[group + 1]! - starts[group]! > 1,
    )
  }

  /** Undefined for an entity that the ontology did not name when it was classified. */
  groupOf(iri: Iri): number | undefined {
    const group = this.packed.groupOf[this.#names.find(iri)] ?? -1
    return group < 0 ? undefined : group
  }

  /** The entities of a group, owl:Thing and its like included. */
  members(group: number): Iri[] {
    return Array.from(listAt(this.packed.members, group), name => this.#names.at(name))
  }

  /** The groups directly above. */
  parents(group: number): Int32Array {
    return listAt(this.packed.parents, group)
  }

  /** The groups directly below; BOTTOM where there is no other. */
  children(group: number): Int32Array {
    return listAt(this.packed.children, group)
  }

  /** All groups above, TOP included, without the group itself. */
  ancestors(group: number): Set<number> {
    return reached(group, each => this.parents(each))
  }

  /** All groups below, BOTTOM included, without the group itself. */
  descendants(group: number): Set<number> {
    return reached(group, each => this.children(each))
  }
}

function reached(start: number, next: (group: number) => Int32Array): Set<number> {
  const found = new Set(next(start))
  for (const group of found) for (const further of next(group)) found.add(further)
  return found
}
