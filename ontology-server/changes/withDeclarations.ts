import type { Axiom, AxiomChanges, AxiomOf, EntityKind, Iri } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { entityKinds, Ontology } from "../owl/Ontology.ts"
import { hasRdfType, undeclared, undeclaredNames } from "../owl/undeclaredNames.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import { isBuiltIn } from "../texts/isImplied.ts"

type Declaration = AxiomOf<"Declaration">

/**
 * The changes with a declaration for what they name for the first time, such as entities of an import, and for whom they
 * name for the last time, unless they `forget` those.
 */
export function withDeclarations(
  ontology: Ontology,
  { added, removed }: AxiomChanges,
  format: OntologyFormat,
  forget = false,
): AxiomChanges {
  const after = Ontology.of(added)
  const declarations = [
    ...undeclaredNames(ontology, after),
    // A whole text is taken as it was typed.
    ...(forget ? [] : firstAnnotations(ontology, after)),
    ...(forget || removed.length === 0 ? [] : namedNoMore(ontology, after, removed)),
    // The words of the format itself are always there.
  ].filter(declaration => !isBuiltIn(declaration, format))
  return declarations.length === 0 ? { added, removed } : { added: [...declarations, ...added], removed }
}

/** OWL 2 DL wants each annotation property declared. Texts that use one without go on doing so. */
function firstAnnotations(ontology: Ontology, after: Ontology): Declaration[] {
  return [...undeclared(after)].filter(
    ({ kind, entity }) =>
      kind === "AnnotationProperty" &&
      !isStandardIri(entity) &&
      !ontology.kindsOf(entity).some(known => known.endsWith("Property")) &&
      ![ontology, after].some(each => hasRdfType(each, entity)),
  )
}

/** Only an entity whose declaration is removed may go, whether it had one or not: all others get one. */
function namedNoMore(ontology: Ontology, after: Ontology, removed: readonly Axiom[]): Declaration[] {
  const before = Ontology.of(removed.filter(axiom => ontology.has(axiom)))
  const keyOf = ({ kind, entity }: Declaration) => `${kind} ${entity}`
  const goes = new Set(removed.flatMap(axiom => (axiom.type === "Declaration" ? [keyOf(axiom)] : [])))
  const isNamed = (entity: Iri, kind: EntityKind) =>
    after.countUses(entity, kind) > 0 || ontology.countUses(entity, kind) > before.countUses(entity, kind)
  return entityKinds.flatMap(kind =>
    [...before.entities(kind)]
      .filter(entity => !isStandardIri(entity) && !isNamed(entity, kind))
      .map((entity): Declaration => ({ type: "Declaration", kind, entity }))
      .filter(declaration => !goes.has(keyOf(declaration))),
  )
}
