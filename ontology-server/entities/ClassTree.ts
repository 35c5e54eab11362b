import { sortKeyOf } from "../../protocol/sortKeyOf.ts"
import { EntityIndex } from "../indexes/EntityIndex.ts"
import { findRoots } from "../indexes/findRoots.ts"
import type { Iri } from "../owl/axioms.ts"
import { owl } from "../owl/vocabulary.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"

/** "active" is the ontology alone, "closure" the ontology with its loaded imports. */
export type Scope = "active" | "closure"

/**
 * The asserted class hierarchy: classes stand below their stated superclasses and below those that their definitions name. Lists are
 * ordered by label.
 */
export class ClassTree {
  readonly #indexes: readonly EntityIndex[]
  readonly #open: NamedOntology

  constructor(open: NamedOntology, scope: Scope = "active") {
    this.#open = open
    const imports = scope === "closure" ? open.imports : []
    this.#indexes = [open.entities, ...imports.map(({ ontology }) => EntityIndex.of(ontology))]
  }

  get topLevel(): Iri[] {
    return this.topLevelFrom(0).classes
  }

  /** Some of the top level, and how many there are. */
  topLevelFrom(offset: number, limit = Number.POSITIVE_INFINITY): { classes: Iri[]; total: number } {
    const [own, ...imported] = this.#indexes
    const all = imported.length === 0 ? own!.topLevel : this.#joinedTopLevel()
    const shown = all.slice(offset, offset + limit)
    return {
      classes: shown.map(each => (typeof each === "string" ? each : own!.iriOf(each))),
      total: all.length,
    }
  }

  #joinedTopLevel(): Iri[] {
    // Whoever begins the whole tree also begins that of each ontology that has it.
    const candidates = new Set(this.#indexes.flatMap(index => index.topLevel.map(name => index.iriOf(name))))
    const roots = findRoots(candidates, iri => this.superclasses(iri))
    return inOrder(
      this.#open,
      [...roots].filter(([, isRoot]) => isRoot).map(([iri]) => iri),
    )
  }

  isTopLevel(iri: Iri): boolean {
    if (this.#indexes.length > 1) return findRoots([iri], each => this.superclasses(each)).get(iri) === true
    const name = this.#open.entities.find(iri)
    return name !== undefined && this.#open.entities.isTopLevel(name)
  }

  /** For owl:Thing the top level. There may be very many: each is read when it is taken. */
  children(parent: Iri): Iterable<Iri> {
    if (parent === owl("Thing")) return this.topLevel
    const [own, ...imported] = this.#indexes
    if (imported.length === 0) return neighbours(own!, parent, "subclasses")
    return inOrder(
      this.#open,
      this.#indexes.flatMap(index => [...neighbours(index, parent, "subclasses")]),
    )
  }

  hasChildren(iri: Iri): boolean {
    return this.#indexes.some(index => {
      const name = index.find(iri)
      return name !== undefined && index.hasSubclasses(name)
    })
  }

  superclasses(iri: Iri): Iri[] {
    return [...new Set(this.#indexes.flatMap(index => [...neighbours(index, iri, "superclasses")]))]
  }

  /** All classes beneath this one, level by level, at most `limit` of them; only by statements if `stated`. */
  descendants(parent: Iri, limit = Number.POSITIVE_INFINITY, stated = false): Iri[] {
    const found = new Set([parent])
    for (const iri of found) {
      if (found.size > limit + 1) break
      for (const index of this.#indexes) {
        const name = index.find(iri)
        const below =
          iri === owl("Thing")
            ? index.entities("Class")
            : name === undefined
              ? []
              : index.subclasses(name, stated)
        for (const child of below) found.add(index.iriOf(child))
      }
    }
    found.delete(parent)
    return [...found].slice(0, limit)
  }
}

/** Each once, by label. */
export function inOrder({ names }: NamedOntology, iris: readonly Iri[]): Iri[] {
  const keyed = [...new Set(iris)].map(iri => ({ iri, key: sortKeyOf(names.label(iri)) }))
  const compare = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0)
  return keyed
    .sort((one, other) => compare(one.key, other.key) || compare(one.iri, other.iri))
    .map(({ iri }) => iri)
}

function* neighbours(index: EntityIndex, iri: Iri, direction: "subclasses" | "superclasses"): Generator<Iri> {
  const name = index.find(iri)
  if (name !== undefined) for (const other of index[direction](name)) yield index.iriOf(other)
}
