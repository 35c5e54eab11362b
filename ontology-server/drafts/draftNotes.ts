/*
 * Turns the steps that a draft has of its own into a flat, numbered list of operations, adding
 * labels to the IRIs they mention. Labels are looked up in the draft and the shared ontology, and
 * edits of the source text also list the statements they changed, up to a limit.
 */
import type { DraftOperation } from "../../protocol/routes/drafts.ts"
import type { RecordedOperation } from "../changes/ChangeSet.ts"
import { axiomsOf, type NumberedChanges } from "../changes/numberedChanges.ts"
import { labelOf, textOf } from "../comparing/describeDifference.ts"
import type { Draft } from "./Draft.ts"
import { ownSteps } from "./exchange.ts"

/** Nobody reads more of what one edit of the source text has changed. */
const mostStatements = 100

/** What a user did in a draft, the oldest first, for people who review it: with the names of what it is about. */
export function draftNotes(draft: Draft): readonly DraftOperation[] {
  const { shared } = draft
  const sides = { mine: draft, theirs: shared }
  const labelIn = (name: unknown) =>
    typeof name === "string" && [draft, shared].some(({ names }) => names.kindsOf(name).length > 0)
      ? labelOf(sides, name)
      : undefined

  // A label recorded with the operation wins over a looked-up one; an empty one does not. Names
  // that neither side knows get no label.
  const named = ({ operationType, operationData }: RecordedOperation, made: NumberedChanges) => ({
    operationType,
    operationData: {
      ...operationData,
      label: operationData.label || labelIn(operationData.iri),
      parentLabel: labelIn(operationData.parent),
      targetLabel: labelIn(operationData.target),
      ...(operationType === "editSource" && statementsIn(made)),
    },
  })

  const statementsIn = ({ added, removed }: NumberedChanges) => {
    // Removed statements use up the limit first: 70 removed and 50 added give 70 and 30, with 20
    // as `further`. Without `Math.max`, 120 removed would make the end -20, which cuts from the
    // back instead of giving none.
    const read = axiomsOf(draft.ontology.table, {
      removed: removed.slice(0, mostStatements),
      added: added.slice(0, Math.max(0, mostStatements - removed.length)),
    })
    const further = added.length + removed.length - mostStatements
    return {
      added: read.added.map(axiom => textOf(sides, "mine", axiom)),
      removed: read.removed.map(axiom => textOf(sides, "mine", axiom)),
      ...(further > 0 && { further }),
    }
  }

  return ownSteps(draft)
    .flatMap(({ part, made }) => part.operations.map(operation => named(operation, made)))
    .map((operation, index) => ({ id: String(index + 1), ...operation }))
}
