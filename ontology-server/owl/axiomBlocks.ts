import type { AxiomOf, EntityKind, Iri, OwlAxiom, TripleStatement } from "./axioms.ts"
import { type EntityBlock, entityBlocks } from "./entityBlocks.ts"
import type { Ontology } from "./Ontology.ts"
import { rdf, rdfs } from "./vocabulary.ts"

type Declaration = AxiomOf<"Declaration">

export interface AxiomBlock extends EntityBlock {
  axioms(): OwlAxiom[]
}

/**
 * The blocks of an ontology for formats that hold nothing but OWL: the types of older vocabularies become declarations.
 * `more` are declarations that the text needs, though the ontology lacks them.
 */
export function axiomBlocks(ontology: Ontology, more: Iterable<Declaration> = []): AxiomBlock[] {
  const declarations = new Map<Iri, Declaration[]>()
  for (const declaration of [...typesIn(ontology), ...more]) {
    const known = declarations.get(declaration.entity) ?? []
    if (!known.some(({ kind }) => kind === declaration.kind))
      declarations.set(declaration.entity, [...known, declaration])
  }
  return entityBlocks(ontology, declarations).map(block => ({
    ...block,
    axioms: () => [
      ...(declarations.get(block.name) ?? []),
      ...block.axioms().filter(axiom => axiom.type !== "Triple"),
    ],
  }))
}

function typesIn(ontology: Ontology): Declaration[] {
  return [rdfs("Class"), rdf("Property")]
    .flatMap(type => ontology.find("Triple", "object", type))
    .flatMap(triple => declarationIn(triple, ontology) ?? [])
    .filter(declaration => ontology.variants(declaration).length === 0)
}

/** What OWL calls the type that a triple tells; undefined for any other triple. */
export function declarationIn(
  { subject: entity, predicate, object }: TripleStatement,
  ontology: Ontology,
): Declaration | undefined {
  if (predicate !== rdf("type") || entity.startsWith("_:")) return undefined
  const declaration = (kind: EntityKind): Declaration => ({ type: "Declaration", kind, entity })
  if (object === rdfs("Class")) return declaration("Class")
  if (object !== rdf("Property")) return undefined
  const kinds = ["ObjectProperty", "DataProperty"] as const
  return declaration(kinds.find(kind => ontology.countUses(entity, kind) > 0) ?? "AnnotationProperty")
}
