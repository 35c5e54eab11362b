import { setTimeout as wait } from "node:timers/promises"
import type { ProposalCheck } from "../../protocol/routes/assistant.ts"
import type { AxiomChanges } from "../owl/axioms.ts"
import type { Reasoning } from "../reasoning/Reasoning.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { changeLogic, checkConsistency, consistent, unchecked } from "./checkConsistency.ts"
import type { ProposedGroup } from "./Proposals.ts"
import { patiently } from "./patiently.ts"

/** Whoever proposes waits so long for the reasoner; the page comes back for later results. */
const patience = 2_000

/** The checks that take a reasoner, each made once. */
export class ConsistencyChecks {
  readonly #reasoning: Reasoning
  /** By group. */
  readonly #running = new Map<string, Promise<ProposalCheck | undefined>>()

  constructor(reasoning: Reasoning) {
    this.#reasoning = reasoning
  }

  /** Undefined when it takes a while; `settled` is told of every result. */
  async check(
    open: OpenOntology,
    { id, change }: ProposedGroup,
    userId: string,
    settled: (check: ProposalCheck) => Promise<void>,
  ): Promise<ProposalCheck | undefined> {
    // Another name changes nothing that follows.
    if (!change || "rename" in change || !changeLogic(change.changes)) {
      await settled(consistent)
      return consistent
    }
    const running = this.#running.get(id) ?? this.#run(open, id, change.changes, userId, settled)
    this.#running.set(id, running)
    return Promise.race([running, wait(patience, undefined, { ref: false })])
  }

  async #run(
    open: OpenOntology,
    id: string,
    changes: AxiomChanges,
    userId: string,
    settled: (check: ProposalCheck) => Promise<void>,
  ): Promise<ProposalCheck | undefined> {
    try {
      const check = await this.#ask(open, changes, userId)
      if (check) await settled(check)
      return check
    } finally {
      this.#running.delete(id)
    }
  }

  /** Undefined when somebody has stopped the reasoner: whoever asks again gets an answer. */
  async #ask(open: OpenOntology, changes: AxiomChanges, userId: string): Promise<ProposalCheck | undefined> {
    const { jobs } = this.#reasoning
    let check = unchecked
    const job = await patiently(async () =>
      jobs.start({
        ontologyId: open.id,
        userId,
        type: "PROPOSAL",
        work: async signal => {
          check = await checkConsistency(this.#reasoning, open, changes, signal)
          return check
        },
      }),
    )
    await job.ended
    return job.isCancelled ? undefined : check
  }
}
