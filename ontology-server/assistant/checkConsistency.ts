import type { ProposalCheck } from "../../protocol/routes/assistant.ts"
import { downgradedWarning } from "../entities/downgradedWarning.ts"
import { type AxiomChanges, isLogicalAxiom } from "../owl/axioms.ts"
import { inconsistencyOf } from "../reasoning/inconsistencyOf.ts"
import type { Reasoning } from "../reasoning/Reasoning.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"

const name = "consistency_preserved"
export const consistent: ProposalCheck = { name, passed: true }

/** Whether changes would make a consistent ontology contradict itself; tried out on a copy that nobody sees. */
export async function checkConsistency(
  reasoning: Reasoning,
  open: OpenOntology,
  changes: AxiomChanges,
  signal: AbortSignal,
): Promise<ProposalCheck> {
  const after = open.ontology.copy()
  after.apply(changes)
  const supposed = await reasoning.suppose(open, after).checkConsistency("HERMIT", signal)
  if (supposed.isConsistent) {
    const { downgradedWarning: detail } = downgradedWarning(open, "HERMIT", supposed)
    return detail === undefined ? consistent : { ...consistent, detail }
  }
  const present = await reasoning.about(open).checkConsistency("HERMIT", signal)
  if (!present.isConsistent)
    return {
      name,
      passed: true,
      detail: "The ontology contradicts itself already, with or without this change.",
    }
  const reason = inconsistencyOf(after)
  return { name, passed: false, ...(reason !== undefined && { detail: reason }) }
}

/** Whether changes can bring a contradiction: what is removed cannot, nor can labels. */
export function changeLogic({ added }: AxiomChanges): boolean {
  return added.some(axiom => isLogicalAxiom(axiom) && axiom.type !== "Declaration")
}

/** For a check that could not be made: the group may be applied all the same. */
export const unchecked: ProposalCheck = {
  name,
  passed: true,
  detail: "The reasoner could not check this change. Look at it before you apply it.",
}
