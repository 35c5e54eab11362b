import type { AxiomChanges, AxiomOf } from "../owl/axioms.ts"
import { entityKinds, Ontology } from "../owl/Ontology.ts"
import { undeclared, undeclaredNames } from "../owl/undeclaredNames.ts"
import { isStandardIri } from "../owl/vocabulary.ts"

type Declaration = AxiomOf<"Declaration">

/** The changes with a declaration for what they name for the first time, such as entities of an import, or the last. */
export function withDeclarations(ontology: Ontology, { added, removed }: AxiomChanges): AxiomChanges {
  const news = added.filter(axiom => !ontology.has(axiom))
  const declarations = news.length === 0 ? [] : undeclaredNames(ontology, Ontology.of(news))
  return { added: [...declarations, ...added, ...namedNoMore(ontology, { added, removed })], removed }
}

/** Only an entity whose declaration is removed may go, whether it had one or not: all others get one. */
function namedNoMore(ontology: Ontology, { added, removed }: AxiomChanges): Declaration[] {
  const old = removed.filter(axiom => ontology.has(axiom))
  if (old.length === 0) return []
  const before = Ontology.of(old)
  const after = Ontology.of(added.filter(axiom => before.has(axiom) || !ontology.has(axiom)))
  const keyOf = ({ kind, entity }: Declaration) => `${kind} ${entity}`
  const goes = new Set(removed.flatMap(axiom => (axiom.type === "Declaration" ? [keyOf(axiom)] : [])))
  const declarations: Declaration[] = []
  for (const kind of entityKinds)
    for (const entity of before.entities(kind)) {
      const declaration: Declaration = { type: "Declaration", kind, entity }
      const uses =
        ontology.countUses(entity, kind) - before.countUses(entity, kind) + after.countUses(entity, kind)
      if (uses === 0 && !isStandardIri(entity) && !goes.has(keyOf(declaration)))
        declarations.push(declaration)
    }
  return declarations
}

/** For a change that may take the last word about any entity away, as a new text of the whole ontology does. */
export function lettingGo(ontology: Ontology, changes: AxiomChanges): AxiomChanges {
  const neverDeclared = [...undeclared(Ontology.of(changes.removed))].filter(
    declaration => !ontology.has(declaration),
  )
  return { ...changes, removed: [...changes.removed, ...neverDeclared] }
}
