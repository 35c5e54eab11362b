import type { AxiomTable } from "../AxiomTable.ts"
import { IntList } from "../IntList.ts"
import { type GraphWords, graphWords } from "./graphWords.ts"

/** A resource or literal of a graph: from 0 up its number in the table of axioms, below 0 `~` the number of a blank node. */
export type Term = number

/** RDF triples on their way to axioms. */
export class Graph {
  readonly table: AxiomTable
  readonly words: GraphWords
  readonly subjects: IntList
  readonly predicates: IntList
  readonly objects: IntList
  /** The labels that the text itself gives to blank nodes. */
  readonly labels: (string | undefined)[] = []
  readonly #labelled = new Map<string, Term>()
  /** Where the text says each triple, in bytes; only kept when somebody asks for it. */
  readonly places: IntList | undefined
  /** Where the reader is. */
  place = 0

  /** `expected` is a guess at how many triples will come. */
  constructor(table: AxiomTable, expected = 1024, keepsPlaces = false) {
    this.table = table
    this.words = graphWords(table)
    this.subjects = new IntList(expected)
    this.predicates = new IntList(expected)
    this.objects = new IntList(expected)
    this.places = keepsPlaces ? new IntList(expected) : undefined
  }

  get size(): number {
    return this.subjects.length
  }

  add(subject: Term, predicate: Term, object: Term): void {
    this.subjects.push(subject)
    this.predicates.push(predicate)
    this.objects.push(object)
    this.places?.push(this.place)
  }

  blank(label?: string): Term {
    const known = label === undefined ? undefined : this.#labelled.get(label)
    if (known !== undefined) return known
    const blank = ~this.labels.length
    this.labels.push(label)
    if (label !== undefined) this.#labelled.set(label, blank)
    return blank
  }

  list(members: readonly Term[]): Term {
    const { first, rest, nil } = this.words
    const cells = members.map(() => this.blank())
    members.forEach((member, index) => {
      this.add(cells[index]!, first, member)
      this.add(cells[index]!, rest, cells[index + 1] ?? nil)
    })
    return cells[0] ?? nil
  }
}
