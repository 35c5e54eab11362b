import type { Iri, OwlAxiom } from "../owl/axioms.ts"
import type { Konclude, KoncludeOptions } from "./Konclude.ts"
import { BOTTOM, type Taxonomy, TOP } from "./Taxonomy.ts"

/** So many questions are answered within some seconds. */
const mostQuestions = 6000

/** What is asked about one thing: for which groups of a taxonomy a statement follows. */
export interface Search {
  /** Groups for which it follows; the search adds what it finds. */
  readonly found: Set<number>
  readonly statement: (name: Iri) => OwlAxiom
  /** Saves questions whose answer is no. */
  readonly isExcluded?: (group: number) => boolean
}

/** Asks Konclude about one ontology, as long as there are not too many questions. */
export class Inquiry {
  readonly #axioms: Iterable<OwlAxiom>
  readonly #konclude: Konclude
  readonly #options: KoncludeOptions
  /** What was confirmed. */
  readonly confirmed: OwlAxiom[] = []
  #left = mostQuestions

  constructor(axioms: Iterable<OwlAxiom>, konclude: Konclude, options: KoncludeOptions) {
    this.#axioms = axioms
    this.#konclude = konclude
    this.#options = options
  }

  /** Some questions were not asked, because there were too many. */
  get isCut(): boolean {
    return this.#left < 0
  }

  /** For each statement whether it follows; all no when there were too many questions. */
  async ask(statements: readonly OwlAxiom[]): Promise<boolean[]> {
    this.#left -= statements.length
    if (this.isCut || statements.length === 0) return statements.map(() => false)
    const answers = await this.#konclude.confirm(this.#axioms, statements, this.#options)
    this.confirmed.push(...statements.filter((_, index) => answers[index]))
    return answers.map(answer => answer === true)
  }

  /**
   * What lies below a class lies below everything above that, so whoever searches downwards asks about a group only when
   * the answer was yes for all groups above it. Upwards it is the other way round.
   */
  async search(taxonomy: Taxonomy, direction: "down" | "up", searches: readonly Search[]): Promise<void> {
    const [next, before] =
      direction === "down"
        ? [(group: number) => taxonomy.children(group), (group: number) => taxonomy.parents(group)]
        : [(group: number) => taxonomy.parents(group), (group: number) => taxonomy.children(group)]
    let edges = searches.map(search => ({ search, groups: new Set(search.found) }))
    while (edges.length > 0 && !this.isCut) {
      const questions = edges.flatMap(({ search, groups }) =>
        [...new Set([...groups].flatMap(group => [...next(group)]))]
          .filter(
            group =>
              group !== TOP &&
              group !== BOTTOM &&
              !search.found.has(group) &&
              !search.isExcluded?.(group) &&
              before(group).every(each => search.found.has(each)),
          )
          .map(group => ({ search, group, statement: search.statement(taxonomy.members(group)[0]!) })),
      )
      const answers = await this.ask(questions.map(({ statement }) => statement))
      const found = new Map<Search, Set<number>>()
      for (const [index, { search, group }] of questions.entries()) {
        if (!answers[index]) continue
        search.found.add(group)
        found.set(search, (found.get(search) ?? new Set()).add(group))
      }
      edges = [...found].map(([search, groups]) => ({ search, groups }))
    }
  }
}
