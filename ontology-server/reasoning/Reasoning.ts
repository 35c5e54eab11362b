import type { AxiomTable } from "../owl/AxiomTable.ts"
import type { Ontology } from "../owl/Ontology.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { ReasonedOntology, type ReasoningTools, type SharedMind } from "./ReasonedOntology.ts"
import { ReasoningJobs } from "./ReasoningJobs.ts"

/** More than one, since people compare two ontologies; each takes the memory of an engine. */
const mostOntologies = 3
/** Of one ontology and its drafts. The others are worked out again when somebody asks: that is quick after the first. */
const mostKept = 5

/** An ontology with its drafts, whose table of axioms they share. */
interface Family {
  readonly mind: SharedMind
  /** The one used last comes last. */
  readonly recent: Map<OpenOntology, ReasonedOntology>
}

/** Everything that thinks about ontologies, and what it has found out. */
export class Reasoning {
  readonly jobs = new ReasoningJobs()
  readonly #tools: ReasoningTools
  /** The one used last comes last. */
  readonly #families = new Map<AxiomTable, Family>()

  constructor(tools: ReasoningTools) {
    this.#tools = tools
  }

  about(open: OpenOntology): ReasonedOntology {
    const family = this.#familyOf(open)
    const reasoned = family.recent.get(open) ?? new ReasonedOntology(open, this.#tools, family.mind)
    putLast(family.recent, open, reasoned)
    const [oldest] = family.recent
    if (oldest && family.recent.size > mostKept) {
      oldest[1].forget()
      family.recent.delete(oldest[0])
    }
    return reasoned
  }

  /** What would follow if an ontology said what a copy of it says. Nothing of that is kept. */
  suppose(open: OpenOntology, copy: Ontology): ReasonedOntology {
    const { imports, missingImports } = open
    return new ReasonedOntology(
      { ontology: copy, imports, missingImports },
      this.#tools,
      this.#familyOf(open).mind,
    )
  }

  #familyOf({ ontology: { table } }: OpenOntology): Family {
    const family = this.#families.get(table) ?? { mind: {}, recent: new Map() }
    putLast(this.#families, table, family)
    this.#forgetOldest()
    return family
  }

  /** The last one is about to be asked; what others still work on stays until they have their answers. */
  #forgetOldest(): void {
    const idle = [...this.#families]
      .slice(0, -1)
      .filter(([, { recent }]) => ![...recent.keys()].some(({ id }) => this.jobs.areAbout(id)))
    const tooMany = Math.max(this.#families.size - mostOntologies, 0)
    for (const [table] of idle.slice(0, tooMany)) this.#forget(table)
  }

  /** Ends everything that works on an ontology which is about to be deleted. */
  release(ontologyId: string): void {
    this.jobs.cancelAll(ontologyId)
    for (const [table, { recent }] of this.#families)
      if ([...recent.keys()].some(({ id }) => id === ontologyId)) this.#forget(table)
  }

  close(): void {
    this.jobs.close()
    for (const table of this.#families.keys()) this.#forget(table)
  }

  #forget(table: AxiomTable): void {
    for (const reasoned of this.#families.get(table)?.recent.values() ?? []) reasoned.clear()
    this.#families.delete(table)
  }
}

function putLast<Key, Value>(map: Map<Key, Value>, key: Key, value: Value): void {
  map.delete(key)
  map.set(key, value)
}
