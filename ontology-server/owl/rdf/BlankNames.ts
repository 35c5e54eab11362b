import { blankName, contentKey, deepestCompared } from "../blankName.ts"
import type { Term } from "./Graph.ts"
import type { GraphIndex } from "./GraphIndex.ts"

/** Names the blank nodes of a graph: a label of the text stays, the others are named after their content. */
export class BlankNames {
  readonly #index: GraphIndex
  readonly #names = new Map<Term, string>()
  readonly #taken = new Set<string>()
  /** By name: the first number that may be free for another node with the same content. */
  readonly #counts = new Map<string, number>()
  /** By blank node: the first triple that leads to it + 1. */
  #parents?: Int32Array

  constructor(index: GraphIndex) {
    this.#index = index
  }

  of(blank: Term): string {
    // From the outermost node inwards, since a name takes in the parent's.
    const line = new Set<Term>()
    for (let next = blank; next < 0 && !this.#nameOf(next) && !line.has(next); next = this.#parentOf(next)[0])
      line.add(next)
    for (const each of [...line].reverse()) this.#names.set(each, this.#makeName(each))
    return this.#nameOf(blank)!
  }

  #nameOf(blank: Term): string | undefined {
    return this.#index.graph.labels[~blank] ?? this.#names.get(blank)
  }

  #makeName(blank: Term): string {
    const { table } = this.#index.graph
    const [parent, predicate] = this.#parentOf(blank)
    const place =
      predicate < 0
        ? ""
        : `${parent < 0 ? `_:${this.#nameOf(parent)}` : table.textAt(parent)} ${table.textAt(predicate)}`
    const name = blankName(this.#statements(blank, 0), place)
    let free = name
    for (let count = this.#counts.get(name) ?? 2; this.#taken.has(free); count++) {
      free = `${name}-${count}`
      this.#counts.set(name, count + 1)
    }
    this.#taken.add(free)
    return free
  }

  #statements(blank: Term, depth: number): string[] {
    const { graph } = this.#index
    const statements: string[] = []
    this.#index.eachTriple(blank, (predicate, object) => {
      const value = object < 0 ? this.#blankKey(object, depth + 1) : graph.table.keyOf(object)
      statements.push(`${graph.table.textAt(predicate)} ${value}`)
    })
    return statements
  }

  #blankKey(blank: Term, depth: number): string {
    const label = this.#index.graph.labels[~blank]
    if (label !== undefined) return `_:${label}`
    return depth > deepestCompared ? "" : contentKey(this.#statements(blank, depth))
  }

  /** Subject and predicate of the triple that leads to a node; [0, -1] when there is none. */
  #parentOf(blank: Term): readonly [subject: Term, predicate: Term] {
    const { subjects, predicates, objects, size, labels } = this.#index.graph
    if (!this.#parents) {
      this.#parents = new Int32Array(labels.length)
      for (let triple = size - 1; triple >= 0; triple--)
        if (objects.items[triple]! < 0) this.#parents[~objects.items[triple]!] = triple + 1
    }
    const triple = this.#parents[~blank]! - 1
    return triple < 0 ? [0, -1] : [subjects.items[triple]!, predicates.items[triple]!]
  }
}
