import type { AxiomChanges } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { undeclaredNames } from "../owl/undeclaredNames.ts"

/** Declares what is named here for the first time, such as entities of an import. */
export function withDeclarations(ontology: Ontology, changes: AxiomChanges): AxiomChanges {
  if (changes.added.length === 0) return changes
  const declarations = undeclaredNames(ontology, Ontology.of(changes.added))
  return declarations.length === 0 ? changes : { ...changes, added: [...declarations, ...changes.added] }
}
