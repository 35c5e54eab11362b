import { setTimeout as wait } from "node:timers/promises"
import type { ProposalCheck } from "../../protocol/routes/assistant.ts"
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
  readonly #running = new Map<string, Promise<ProposalCheck>>()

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
    const { changes } = change
    const { jobs } = this.#reasoning
    const work = async () => {
      let result = unchecked
      const job = jobs.start({
        ontologyId: open.id,
        userId,
        type: "PROPOSAL",
        work: async signal => {
          result = await checkConsistency(this.#reasoning, open, changes, signal)
          return result
        },
      })
      await job.ended
      return result
    }
    const running = this.#running.get(id) ?? patiently(work).catch(() => unchecked)
    this.#running.set(id, running)
    const result = running.then(async check => {
      await settled(check)
      this.#running.delete(id)
      return check
    })
    return Promise.race([result, wait(patience, undefined, { ref: false })])
  }
}
