import type { AppliedChange } from "../../protocol/changes.ts"
import type { AxiomOf } from "../owl/axioms.ts"
import type { User } from "../projects/User.ts"
import type { SharedOntology } from "../store/SharedOntology.ts"
import { textFor } from "../texts/changeText.ts"

/**
 * Writes declarations into the text of an ontology that has them already: its readers know what a name is from its use, while other programs
 * take relations for annotations without them. They go with the `change` when that is undone.
 */
export async function declareInText(
  open: SharedOntology,
  declarations: readonly AxiomOf<"Declaration">[],
  user: User,
  change: AppliedChange | undefined,
): Promise<AppliedChange> {
  const { ontology, format } = open
  const { text, since } = await open.storedText()
  const declared = declarations.map(declaration => ontology.table.intern(declaration))
  let now = ontology.changesFromNow()
  const made = await textFor(text, format, () => {
    now = ontology.changesFromNow()
    return {
      ontology,
      changed: new Set([...since.changed, ...declared.filter(each => ontology.isStated(each))]),
    }
  })
  return open.keepText({ text: await made.joined(), since: now }, user, change)
}
