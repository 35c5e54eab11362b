/*
 * Finds which of the given declarations the stored text lacks, has the text made with them and
 * hands it over to be kept with the change. The whole sequence runs inside one withText call.
 */
import type { AppliedChange } from "../../protocol/changes.ts"
import type { AxiomOf } from "../owl/axioms.ts"
import type { User } from "../projects/User.ts"
import { findUndeclared, textFor } from "../texts/changeText.ts"
import type { SharedOntology } from "./SharedOntology.ts"

/** Writes declarations into the text of an ontology that has them already. They go with the `change` when that is undone. */
export async function declareInText<Change extends AppliedChange | undefined>(
  open: SharedOntology,
  declarations: readonly AxiomOf<"Declaration">[],
  user: Pick<User, "id" | "name">,
  change: Change,
): Promise<AppliedChange | Change> {
  if (declarations.length === 0) return change
  return open.withText(async () => {
    const { ontology, format } = open
    const { text, since } = await open.storedText()
    const undeclared = await findUndeclared(text, format, declarations)
    if (undeclared.length === 0) return change
    const declared = undeclared.map(declaration => ontology.table.intern(declaration))
    // Taken again in the callback, because the ontology may change during the awaits and the mark
    // kept with the text has to match the state it was made from.
    let now = ontology.changesFromNow()
    const made = await textFor(text, format, () => {
      now = ontology.changesFromNow()
      // What had changed since the stored text goes in too, while a declaration that is no longer
      // stated is left out.
      return {
        ontology,
        changed: new Set([...since.changed, ...declared.filter(each => ontology.isStated(each))]),
      }
    })
    return open.keepText({ text: await made.joined(), since: now }, user, change)
  })
}
