import type { AxiomChanges, AxiomOf, AxiomType } from "../owl/axioms.ts"
import { Refusal } from "../Refusal.ts"
import { outdated } from "../store/formerEntities.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"

export const nothing: AxiomChanges = { added: [], removed: [] }

/** Adds an axiom unless it is stated already, with whatever annotations. */
export function state<Type extends AxiomType>(open: NamedOntology, axiom: AxiomOf<Type>): AxiomChanges {
  return open.ontology.variants(axiom).length > 0 ? nothing : { added: [axiom], removed: [] }
}

/** Removes an axiom, whatever annotations it carries. What only an import says cannot be taken back here. */
export function retract<Type extends AxiomType>(open: NamedOntology, axiom: AxiomOf<Type>): AxiomChanges {
  const removed = open.ontology.variants(axiom)
  if (removed.length === 0) {
    const importing = open.imports.find(({ ontology }) => ontology.variants(axiom).length > 0)
    if (importing) refuseImported(importing.iri)
  }
  return { added: [], removed }
}

export function refuseImported(iri: string): never {
  throw new Refusal("conflict", `This is stated in the imported ontology ${iri}.`)
}

/** For an edit whose old value is gone. */
export function refuseStale(): never {
  throw new Refusal("conflict", "This was changed or removed meanwhile. Reload and try again.", outdated)
}

export function joined(...changes: readonly AxiomChanges[]): AxiomChanges {
  return {
    added: changes.flatMap(({ added }) => added),
    removed: changes.flatMap(({ removed }) => removed),
  }
}

/** The edit that removes what `old` removes and adds something in its place, with the same annotations. */
export function replace<Type extends AxiomType>(old: AxiomChanges, replacement: AxiomOf<Type>): AxiomChanges {
  const annotated = old.removed.map(axiom =>
    "annotations" in axiom && axiom.annotations
      ? { ...replacement, annotations: axiom.annotations }
      : replacement,
  )
  return {
    added: [...old.added, ...(annotated.length > 0 ? annotated : [replacement])],
    removed: old.removed,
  }
}
