import { totalmem } from "node:os"
import type { AxiomTable } from "../owl/AxiomTable.ts"
import type { Ontology } from "../owl/Ontology.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import type { SharedMind } from "./EngineRoom.ts"
import { ReasonedOntology, type ReasoningTools } from "./ReasonedOntology.ts"
import { ReasoningJobs } from "./ReasoningJobs.ts"

/** Bytes for all results: a sixteenth of what the computer or the container has. */
const usualMemory = Math.min(totalmem(), process.constrainedMemory() || Number.POSITIVE_INFINITY) / 16

/** Everything that thinks about ontologies, and what it has found out. */
export class Reasoning {
  readonly jobs = new ReasoningJobs()
  readonly #tools: ReasoningTools
  readonly #mostMemory: number
  /** What an ontology and its drafts share, by their table of axioms. */
  readonly #minds = new WeakMap<AxiomTable, SharedMind>()
  /** The one used last comes last. An ontology that leaves the memory takes along what was found out about it. */
  #recent: { readonly id: string; readonly reasoned: WeakRef<ReasonedOntology> }[] = []

  constructor(tools: ReasoningTools, mostMemory = usualMemory) {
    this.#tools = tools
    this.#mostMemory = mostMemory
  }

  about(open: OpenOntology): ReasonedOntology {
    const reasoned = ReasonedOntology.of(open) ?? new ReasonedOntology(open, this.#tools, this.#mindOf(open))
    const others = this.#recent.filter(other => ![undefined, reasoned].includes(other.reasoned.deref()))
    this.#recent = [...others, { id: open.id, reasoned: new WeakRef(reasoned) }]
    this.#forgetOldest()
    return reasoned
  }

  /** What would follow if an ontology said what a copy of it says. Nothing of that is kept. */
  suppose(open: OpenOntology, copy: Ontology): ReasonedOntology {
    const { imports, missingImports } = open
    return new ReasonedOntology({ ontology: copy, imports, missingImports }, this.#tools, this.#mindOf(open))
  }

  #mindOf({ ontology: { table } }: OpenOntology): SharedMind {
    const mind = this.#minds.get(table) ?? {}
    this.#minds.set(table, mind)
    return mind
  }

  /** What is forgotten is worked out again when somebody asks. */
  #forgetOldest(): void {
    let left = this.#mostMemory
    for (const { reasoned } of this.#recent.toReversed()) {
      if (left < 0) reasoned.deref()?.forget()
      else left -= reasoned.deref()?.size ?? 0
    }
  }

  /** Ends everything that works on an ontology which is about to be deleted. */
  release(ontologyId: string): void {
    this.jobs.cancelAll(ontologyId)
    for (const { id, reasoned } of this.#recent) if (id === ontologyId) reasoned.deref()?.clear()
  }

  close(): void {
    this.jobs.close()
    this.#tools.engines.close()
  }
}
