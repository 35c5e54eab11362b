import type { DepthRow, InferredNode, NamedEntity } from "../../protocol/routes/reasoning.ts"
import { sortKeyOf } from "../../protocol/sortKeyOf.ts"
import type { Iri } from "../owl/axioms.ts"
import { boundaries } from "../owl/Ontology.ts"
import { BOTTOM, type Taxonomy, TOP } from "../reasoning/Taxonomy.ts"
import { timeSlices } from "../timeSlices.ts"

export interface Entry extends NamedEntity {
  readonly group: number
  /** By which lists are ordered. */
  readonly key: string
}

interface Row {
  readonly entry: Entry
  readonly depth: number
  readonly childrenCount: number
}

/** How people name entities. */
interface Labels {
  label(iri: Iri): string
}

type Marks = Pick<InferredNode, "isUnsatisfiable" | "isDefined" | "equivalentClasses">

const noneIsDefined = (_iri: Iri): boolean => false

/**
 * A taxonomy as the page shows it: a row for each entity, ordered by label. Entities that mean the same stand side by side. What
 * can have no members, or relate nothing, stands nowhere but below the bottom entity.
 */
export class InferredHierarchy {
  readonly taxonomy: Taxonomy
  readonly #labels: Labels
  readonly #top: Iri
  readonly #bottom: Iri
  readonly #isDefined: (iri: Iri) => boolean
  /** By group; most are asked for several times. */
  readonly #members: (readonly Entry[] | undefined)[] = []
  readonly #below: (readonly Entry[] | undefined)[] = []

  /** `ends` are the top entity and the bottom one. */
  constructor(
    taxonomy: Taxonomy,
    labels: Labels,
    ends: readonly [top: Iri, bottom: Iri],
    isDefined = noneIsDefined,
  ) {
    this.taxonomy = taxonomy
    this.#labels = labels
    ;[this.#top, this.#bottom] = ends
    this.#isDefined = isDefined
  }

  /** Parents before children, without the top entity and what lies below the bottom one. */
  async depthList(): Promise<DepthRow[]> {
    const pause = timeSlices()
    const rows: DepthRow[] = []
    for (const { entry, depth, childrenCount } of this.#rows()) {
      rows.push({ iri: entry.iri, label: entry.label, depth, childrenCount })
      if (pause.isDue) await pause.take()
    }
    return rows
  }

  /** One root, the top entity. */
  async tree(): Promise<InferredNode[]> {
    const pause = timeSlices()
    const top: InferredNode[] = []
    const branch: InferredNode[][] = [top]
    for (const { entry, depth } of this.#rows()) {
      const children: InferredNode[] = []
      branch.length = depth + 1
      branch[depth]!.push(this.#node(entry, children))
      branch.push(children)
      if (pause.isDue) await pause.take()
    }
    return [this.#root(top)]
  }

  /** The same without what lies deeper than the first level. */
  get firstLevel(): InferredNode[] {
    return [this.#root(this.#rowsBelow(this.#top).map(entry => this.#node(entry)))]
  }

  #root(children: readonly InferredNode[]): InferredNode {
    const impossible = this.members(BOTTOM)
    const bottom: InferredNode = {
      ...this.#node(this.#entry(this.#bottom, BOTTOM)),
      hasChildren: true,
      children: impossible.map(entry => this.#node(entry)),
    }
    const all = impossible.length > 0 ? [bottom, ...children] : children
    return { ...this.#node(this.#entry(this.#top, TOP), all), hasChildren: all.length > 0 }
  }

  #node(entry: Entry, children: readonly InferredNode[] = []): InferredNode {
    const { iri, label } = entry
    return { id: iri, iri, label, children, hasChildren: this.hasChildren(iri), ...this.#marks(entry) }
  }

  node(iri: Iri): InferredNode {
    return this.#node(this.#entry(iri, this.taxonomy.groupOf(iri)))
  }

  /** The entities directly below this one. */
  children(iri: Iri): readonly NamedEntity[] {
    return this.#rowsBelow(iri).map(named)
  }

  hasChildren(iri: Iri): boolean {
    return this.#rowsBelow(iri).length > 0
  }

  /** Those directly above, the top and the bottom entity included. */
  parents(iri: Iri): Iri[] {
    const group = this.taxonomy.groupOf(iri)
    if (group === undefined || iri === this.#top) return []
    if (group === BOTTOM) return [iri === this.#bottom ? this.#top : this.#bottom]
    if (group === TOP) return [this.#top]
    return [...this.taxonomy.parents(group)].flatMap(parent => [
      ...(parent === TOP ? [this.#top] : []),
      ...this.members(parent).map(entry => entry.iri),
    ])
  }

  get impossible(): NamedEntity[] {
    return this.members(BOTTOM).map(named)
  }

  /** What a node tells of an entity beside its name. */
  describe(iri: Iri): Marks {
    const group = this.taxonomy.groupOf(iri)
    return group === undefined ? {} : this.#marks({ iri, group })
  }

  /** The entities of a group in the order of their labels, without owl:Thing and its like. */
  members(group: number): readonly Entry[] {
    this.#members[group] ??= inOrder(
      this.taxonomy
        .members(group)
        .filter(iri => !boundaries.has(iri))
        .map(iri => this.#entry(iri, group)),
    )
    return this.#members[group]
  }

  /** The same with the top entity. */
  equivalents(group: number): readonly Entry[] {
    return group === TOP ? [this.#entry(this.#top, TOP), ...this.members(TOP)] : this.members(group)
  }

  /** Any entities in the same order. */
  named(iris: Iterable<Iri>): NamedEntity[] {
    return inOrder(this.entries(iris)).map(named)
  }

  entries(iris: Iterable<Iri>): Entry[] {
    return [...iris].filter(iri => !boundaries.has(iri)).map(iri => this.#entry(iri))
  }

  /** What lies below an entity with several parents comes only under the first one. */
  *#rows(): Generator<Row> {
    const writtenOut = new Set<number>()
    /** What is still to come, the next one last. */
    const waiting = this.#rowsBelow(this.#top)
      .map(entry => ({ entry, depth: 0 }))
      .reverse()
    for (let row = waiting.pop(); row; row = waiting.pop()) {
      const { entry, depth } = row
      const children = this.#rowsBelow(entry.iri)
      yield { entry, depth, childrenCount: children.length }
      if (writtenOut.has(entry.group)) continue
      writtenOut.add(entry.group)
      for (let index = children.length - 1; index >= 0; index--)
        waiting.push({ entry: children[index]!, depth: depth + 1 })
    }
  }

  /** Below the top entity also what means the same. */
  #rowsBelow(iri: Iri): readonly Entry[] {
    const group = this.taxonomy.groupOf(iri)
    if (group === undefined) return []
    if (group === BOTTOM) return iri === this.#bottom ? this.members(BOTTOM) : []
    this.#below[group] ??= inOrder(
      [...this.taxonomy.children(group)].flatMap(child => (child === BOTTOM ? [] : this.members(child))),
    )
    const same = iri === this.#top ? this.members(TOP) : []
    return same.length > 0 ? inOrder([...same, ...this.#below[group]]) : this.#below[group]
  }

  #marks({ iri, group }: Pick<Entry, "iri" | "group">): Marks {
    const isDefined = this.#isDefined(iri) && ({ isDefined: true } as const)
    if (group === BOTTOM) return { isUnsatisfiable: true, ...isDefined }
    const others = this.equivalents(group).filter(other => other.iri !== iri)
    return others.length > 0 ? { equivalentClasses: others.map(named), ...isDefined } : { ...isDefined }
  }

  #entry(iri: Iri, group = TOP): Entry {
    const label = this.#labels.label(iri)
    return { iri, label: boundaries.has(iri) ? `owl:${label}` : label, group, key: sortKeyOf(label) }
  }
}

function named({ iri, label }: NamedEntity): NamedEntity {
  return { iri, label }
}

/** By label as people read them, then by IRI. */
export function compareEntries(one: Pick<Entry, "iri" | "key">, other: Pick<Entry, "iri" | "key">): number {
  return compareTexts(one.key, other.key) || compareTexts(one.iri, other.iri)
}

function compareTexts(one: string, other: string): number {
  return one < other ? -1 : one > other ? 1 : 0
}

function inOrder(entries: Entry[]): Entry[] {
  return entries.length < 2 ? entries : entries.sort(compareEntries)
}
