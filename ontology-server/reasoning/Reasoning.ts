import type { OpenOntology } from "../store/OpenOntology.ts"
import { ReasonedOntology, type ReasoningTools } from "./ReasonedOntology.ts"
import { ReasoningJobs } from "./ReasoningJobs.ts"

/** More than one, since people compare two ontologies; each takes the memory of an engine. */
const mostOntologies = 3

/** Everything that thinks about ontologies, and what it has found out. */
export class Reasoning {
  readonly jobs = new ReasoningJobs()
  readonly #tools: ReasoningTools
  /** The one used last comes last. */
  readonly #recent = new Map<OpenOntology, ReasonedOntology>()

  constructor(tools: ReasoningTools) {
    this.#tools = tools
  }

  about(open: OpenOntology): ReasonedOntology {
    const reasoned = this.#recent.get(open) ?? new ReasonedOntology(open, this.#tools)
    this.#recent.delete(open)
    this.#recent.set(open, reasoned)
    if (this.#recent.size > mostOntologies) this.#forget([...this.#recent.keys()][0]!)
    return reasoned
  }

  /** Ends everything that works on an ontology which is about to be deleted. */
  release(ontologyId: string): void {
    this.jobs.cancelAll(ontologyId)
    for (const open of this.#recent.keys()) if (open.id === ontologyId) this.#forget(open)
  }

  close(): void {
    this.jobs.close()
    for (const open of this.#recent.keys()) this.#forget(open)
  }

  #forget(open: OpenOntology): void {
    this.#recent.get(open)?.clear()
    this.#recent.delete(open)
  }
}
