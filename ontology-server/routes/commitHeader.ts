import type { AxiomChanges } from "../owl/axioms.ts"
import type { User } from "../projects/User.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { done } from "./edits.ts"

/** Applies a change of the header, which is one step back for the user like every other edit. */
export function commitHeader(
  open: OpenOntology,
  user: User,
  changes: AxiomChanges,
  label: string,
  operationType: string,
  operationData: Readonly<Record<string, unknown>>,
) {
  return open.commit(changes, { user, label, operations: [{ operationType, operationData }] }).then(done)
}
