import type { DepthRow, InferredNode, NamedEntity } from "../../protocol/routes/reasoning.ts"
import type { Iri } from "../owl/axioms.ts"
import { boundaries } from "../owl/Ontology.ts"
import { owl } from "../owl/vocabulary.ts"
import { BOTTOM, type Taxonomy, TOP } from "../reasoning/Taxonomy.ts"
import { timeSlices } from "../timeSlices.ts"

interface Row extends DepthRow {
  readonly group: number
}

/** How lists name entities and put them in order. */
export interface Labels {
  label(iri: Iri): string
}

/**
 * A taxonomy as the page shows it: a row for each entity, ordered by label. Entities that mean the same stand side by
 * side. Those that can have no members stand nowhere but in `impossible`.
 */
export class InferredHierarchy {
  readonly taxonomy: Taxonomy
  readonly #labels: Labels
  readonly #top: Iri

  constructor(taxonomy: Taxonomy, labels: Labels, top: Iri = owl("Thing")) {
    this.taxonomy = taxonomy
    this.#labels = labels
    this.#top = top
  }

  /** Parents before children, without the top entity. */
  async depthList(): Promise<DepthRow[]> {
    const pause = timeSlices()
    const rows: DepthRow[] = []
    for (const { group: _, ...row } of this.#rows()) {
      rows.push(row)
      if (pause.isDue) await pause.take()
    }
    return rows
  }

  /** One root, the top entity. */
  async tree(): Promise<InferredNode[]> {
    const pause = timeSlices()
    const top: InferredNode[] = []
    const branch: InferredNode[][] = [top]
    for (const row of this.#rows()) {
      const children: InferredNode[] = []
      const { iri, label, depth, childrenCount, group } = row
      branch.length = depth + 1
      branch[depth]!.push({
        id: iri,
        ...this.describe(iri, group),
        label,
        iri,
        children,
        hasChildren: childrenCount > 0,
      })
      branch.push(children)
      if (pause.isDue) await pause.take()
    }
    const impossible = this.impossible
    const nothing = {
      ...this.#node(owl("Nothing")),
      isUnsatisfiable: true as const,
      hasChildren: true,
      children: impossible.map(({ iri }) => ({ ...this.#node(iri), isUnsatisfiable: true as const })),
    }
    const children = this.#isOfClasses && impossible.length > 0 ? [nothing, ...top] : top
    return [{ ...this.#node(this.#top), children, hasChildren: children.length > 0 }]
  }

  /** The entities directly below this one; what can have no members lies below nothing but owl:Nothing. */
  children(iri: Iri): NamedEntity[] {
    const group = this.taxonomy.groupOf(iri)
    if (group === BOTTOM) return iri === owl("Nothing") ? this.impossible : []
    return group === undefined ? [] : this.#below(group).map(({ iri, label }) => ({ iri, label }))
  }

  hasChildren(iri: Iri): boolean {
    const group = this.taxonomy.groupOf(iri)
    return (
      group !== undefined && group !== BOTTOM && this.taxonomy.children(group).some(child => child !== BOTTOM)
    )
  }

  get impossible(): NamedEntity[] {
    return this.named(this.taxonomy.members(BOTTOM))
  }

  /** What a node tells of an entity beside its name. */
  describe(
    iri: Iri,
    group = this.taxonomy.groupOf(iri),
  ): Pick<InferredNode, "isUnsatisfiable" | "equivalentClasses"> {
    if (group === BOTTOM) return { isUnsatisfiable: true }
    const others = group === undefined ? [] : this.taxonomy.members(group).filter(other => other !== iri)
    return others.length > 0 ? { equivalentClasses: others.map(other => this.#named(other)) } : {}
  }

  /** In the order of their labels, without owl:Thing and its like. */
  named(iris: Iterable<Iri>): NamedEntity[] {
    return [...iris]
      .filter(iri => !boundaries.has(iri))
      .map(iri => ({ ...this.#named(iri), key: this.#labels.label(iri).toLowerCase() }))
      .sort((one, other) => compare(one.key, other.key) || compare(one.iri, other.iri))
      .map(({ iri, label }) => ({ iri, label }))
  }

  *#rows(): Generator<Row> {
    const writtenOut = new Set<number>([BOTTOM])
    /** What is still to come, the next one last. */
    const ends = this.#isOfClasses ? [TOP] : [TOP, BOTTOM]
    const waiting = [
      ...this.#below(TOP),
      ...ends.flatMap(group =>
        this.named(this.taxonomy.members(group)).map(entity => ({ ...entity, group })),
      ),
    ]
      .map(entity => ({ ...entity, depth: 0 }))
      .reverse()
    for (let row = waiting.pop(); row; row = waiting.pop()) {
      const { group, depth } = row
      const children = group === TOP || group === BOTTOM ? [] : this.#below(group)
      yield { ...row, childrenCount: children.length }
      if (writtenOut.has(group)) continue
      writtenOut.add(group)
      for (const child of children.reverse()) waiting.push({ ...child, depth: depth + 1 })
    }
  }

  #below(group: number): (NamedEntity & { readonly group: number })[] {
    const groups = new Map<Iri, number>()
    for (const child of this.taxonomy.children(group))
      if (child !== BOTTOM) for (const iri of this.taxonomy.members(child)) groups.set(iri, child)
    return this.named(groups.keys()).map(entity => ({ ...entity, group: groups.get(entity.iri)! }))
  }

  /** Properties that can relate nothing have no branch of their own. */
  get #isOfClasses(): boolean {
    return this.#top === owl("Thing")
  }

  #named(iri: Iri): NamedEntity {
    const label = this.#labels.label(iri)
    return { iri, label: boundaries.has(iri) ? `owl:${label}` : label }
  }

  #node(iri: Iri): InferredNode {
    return { id: iri, ...this.#named(iri), children: [], hasChildren: false }
  }
}

function compare(one: string, other: string): number {
  return one < other ? -1 : one > other ? 1 : 0
}
