import type { AxiomChanges } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { AxiomDifference } from "./AxiomDifference.ts"
import type { ChangePart, Edit } from "./ChangeSet.ts"
import { isNothing } from "./makeChanges.ts"
import { refuseUnwritable } from "./refuseUnwritable.ts"
import { withDeclarations } from "./withDeclarations.ts"

/**
 * Makes edits one on top of the other: each is asked for when the one before it is made. Gives what came of those that
 * changed anything; none when they cancel each other. `format` is that of the stored file.
 */
export function makeEdits(
  ontology: Ontology,
  edits: Iterable<Edit>,
  format: OntologyFormat,
  apply: (changes: AxiomChanges) => AxiomChanges,
): { readonly parts: readonly ChangePart[]; readonly made: readonly AxiomChanges[] } {
  const parts: ChangePart[] = []
  const made: AxiomChanges[] = []
  for (const { changes, label, operations, forgets } of edits) {
    const change = apply(withDeclarations(ontology, changes, forgets))
    if (isNothing(change)) continue
    parts.push({ label, operations })
    made.push(change)
  }
  const total = inTotal(made)
  refuseUnwritable(total, format)
  return isNothing(total) ? { parts: [], made: [] } : { parts, made }
}

function inTotal(made: readonly AxiomChanges[]): AxiomChanges {
  const [only, ...others] = made
  if (only && others.length === 0) return only
  const total = AxiomDifference.of(made)
  return { added: [...total.added.axioms()], removed: [...total.removed.axioms()] }
}
