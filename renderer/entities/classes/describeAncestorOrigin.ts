import { isEntityId, lastSegment } from "../../core/iriNames.ts"
import { type AncestorOrigin, type AxiomEntry, isTrueFlag } from "../../ontology/classItem.ts"

type DefinitionLookup = (iri: string) => string | undefined

/** The names that axioms give to the entities they relate to; the last one counts. */
export function buildDefinitionLookup(
  ...lists: readonly (readonly AxiomEntry[] | undefined)[]
): DefinitionLookup {
  const named = lists
    .flatMap(list => list ?? [])
    .filter(({ id, navigable }) => isEntityId(id) && (navigable === undefined || isTrueFlag(navigable)))
  const definitions = new Map(named.flatMap(({ id, definition }) => (definition ? [[id, definition]] : [])))
  return iri => definitions.get(iri)
}

/** Where a condition of a class is stated, and what it does not mean; null when the axiom does not tell. */
export function describeAncestorOrigin(
  { ancestorIri, ancestorLabel, fromDefinition, navigable, names }: AxiomEntry,
  classIri: string | undefined,
  lookup: DefinitionLookup,
): AncestorOrigin | null {
  if (!ancestorIri || !classIri) return null
  if (ancestorIri === classIri) return { kind: "asserted", fromDefinition: false }
  const named = Object.values(names ?? {}).find(({ iri }) => iri === ancestorIri)
  return {
    kind: "inherited",
    fromIri: ancestorIri,
    fromLabel: ancestorLabel ?? named?.label ?? lookup(ancestorIri) ?? lastSegment(ancestorIri),
    fromDefinition: isTrueFlag(fromDefinition),
    ...(!isTrueFlag(navigable) && {
      note: "Inherited condition. It describes this class but states no parent.",
    }),
  }
}
