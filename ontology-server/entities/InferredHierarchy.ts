import type { DepthRow, InferredNode, NamedEntity } from "../../protocol/routes/reasoning.ts"
import type { Iri } from "../owl/axioms.ts"
import { boundaries } from "../owl/Ontology.ts"
import { owl } from "../owl/vocabulary.ts"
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
export interface Labels {
  label(iri: Iri): string
}

type Marks = Pick<InferredNode, "isUnsatisfiable" | "isDefined" | "equivalentClasses">

const noneIsDefined = (_iri: Iri): boolean => false

/**
 * A taxonomy as the page shows it: a row for each entity, ordered by label. Entities that mean the same stand side by
 * side. Classes that can have no members stand nowhere but in `impossible`.
 */
export class InferredHierarchy {
  readonly taxonomy: Taxonomy
  readonly #labels: Labels
  readonly #top: Iri
  readonly #isDefined: (iri: Iri) => boolean
  /** By group; most are asked for several times. */
  readonly #members: (readonly Entry[] | undefined)[] = []
  readonly #below: (readonly Entry[] | undefined)[] = []

  constructor(taxonomy: Taxonomy, labels: Labels, top: Iri = owl("Thing"), isDefined = noneIsDefined) {
    this.taxonomy = taxonomy
    this.#labels = labels
    this.#top = top
    this.#isDefined = isDefined
  }

  /** Parents before children, without the top entity. */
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
    for (const { entry, depth, childrenCount } of this.#rows()) {
      const children: InferredNode[] = []
      branch.length = depth + 1
      branch[depth]!.push({
        ...nodeOf(entry, children),
        ...this.#marks(entry),
        hasChildren: childrenCount > 0,
      })
      branch.push(children)
      if (pause.isDue) await pause.take()
    }
    const children = this.#isOfClasses && this.impossible.length > 0 ? [this.#nothing(), ...top] : top
    return [{ ...nodeOf(this.#entry(this.#top, TOP), children), hasChildren: children.length > 0 }]
  }

  #nothing(): InferredNode {
    const children = this.members(BOTTOM).map(entry => ({ ...nodeOf(entry), ...this.#marks(entry) }))
    return {
      ...nodeOf(this.#entry(owl("Nothing"), BOTTOM), children),
      isUnsatisfiable: true,
      hasChildren: true,
    }
  }

  /** The entities directly below this one; what can have no members lies below nothing but owl:Nothing. */
  children(iri: Iri): readonly NamedEntity[] {
    const group = this.taxonomy.groupOf(iri)
    if (group === BOTTOM) return iri === owl("Nothing") ? this.impossible : []
    return group === undefined ? [] : this.#childrenOf(group).map(named)
  }

  hasChildren(iri: Iri): boolean {
    const group = this.taxonomy.groupOf(iri)
    return (
      group !== undefined && group !== BOTTOM && this.taxonomy.children(group).some(child => child !== BOTTOM)
    )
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

  /** Any entities in the same order. */
  named(iris: Iterable<Iri>): NamedEntity[] {
    return inOrder(this.entries(iris)).map(named)
  }

  entries(iris: Iterable<Iri>): Entry[] {
    return [...iris].filter(iri => !boundaries.has(iri)).map(iri => this.#entry(iri))
  }

  /** Everything with children and what they are, the top entity first. */
  *branches(): Generator<readonly [parent: NamedEntity, children: readonly Entry[]]> {
    yield [this.#entry(this.#top, TOP), this.#childrenOf(TOP)]
    for (let group = 0; group < this.taxonomy.size; group++) {
      const children = group === TOP || group === BOTTOM ? [] : this.#childrenOf(group)
      if (children.length > 0) for (const entry of this.members(group)) yield [entry, children]
    }
  }

  *#rows(): Generator<Row> {
    const writtenOut = new Set<number>([TOP, BOTTOM])
    const ends = this.#isOfClasses ? [TOP] : [TOP, BOTTOM]
    /** What is still to come, the next one last. */
    const waiting = [...this.#childrenOf(TOP), ...ends.flatMap(group => this.members(group))]
      .map(entry => ({ entry, depth: 0 }))
      .reverse()
    for (let row = waiting.pop(); row; row = waiting.pop()) {
      const { entry, depth } = row
      const isEnd = entry.group === TOP || entry.group === BOTTOM
      const children = isEnd ? [] : this.#childrenOf(entry.group)
      yield { entry, depth, childrenCount: children.length }
      if (writtenOut.has(entry.group)) continue
      writtenOut.add(entry.group)
      for (let index = children.length - 1; index >= 0; index--)
        waiting.push({ entry: children[index]!, depth: depth + 1 })
    }
  }

  #childrenOf(group: number): readonly Entry[] {
    this.#below[group] ??= inOrder(
      [...this.taxonomy.children(group)].flatMap(child => (child === BOTTOM ? [] : this.members(child))),
    )
    return this.#below[group]
  }

  #marks({ iri, group }: Pick<Entry, "iri" | "group">): Marks {
    const isDefined = this.#isDefined(iri) && ({ isDefined: true } as const)
    if (group === BOTTOM) return { isUnsatisfiable: true, ...isDefined }
    const members = this.members(group)
    return members.length > 1
      ? { equivalentClasses: members.filter(other => other.iri !== iri).map(named), ...isDefined }
      : { ...isDefined }
  }

  /** Properties that can relate nothing have no branch of their own. */
  get #isOfClasses(): boolean {
    return this.#top === owl("Thing")
  }

  #entry(iri: Iri, group = TOP): Entry {
    const label = this.#labels.label(iri)
    return { iri, label: boundaries.has(iri) ? `owl:${label}` : label, group, key: label.toLowerCase() }
  }
}

function named({ iri, label }: NamedEntity): NamedEntity {
  return { iri, label }
}

function nodeOf({ iri, label }: NamedEntity, children: readonly InferredNode[] = []): InferredNode {
  return { id: iri, iri, label, children, hasChildren: false }
}

/** By label without regard to case, then by IRI. */
export function compareEntries(one: Pick<Entry, "iri" | "key">, other: Pick<Entry, "iri" | "key">): number {
  return compareTexts(one.key, other.key) || compareTexts(one.iri, other.iri)
}

function compareTexts(one: string, other: string): number {
  return one < other ? -1 : one > other ? 1 : 0
}

function inOrder(entries: Entry[]): Entry[] {
  return entries.length < 2 ? entries : entries.sort(compareEntries)
}
