import type { AxiomOf, ClassExpression, Iri } from "../owl/axioms.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { axiomId, definitionPartId } from "./axiomId.ts"
import { ClassTree } from "./ClassTree.ts"
import { findStated, type Stated } from "./findStated.ts"

export type ClassAxiomType = "SubClassOf" | "EquivalentTo" | "DisjointWith"

/** One line of the class editor that puts the class in relation to another class or an expression. */
export interface ClassRow {
  readonly type: ClassAxiomType
  /** The IRI of a named class on the other side, else an axiom id. */
  readonly id: string
  readonly other: ClassExpression
  readonly axiom: AxiomOf<"SubClassOf" | "EquivalentClasses" | "DisjointClasses">
  /** Of the import that states it. */
  readonly ontologyIri?: Iri
}

export function superclassRows(open: OpenOntology, iri: Iri): ClassRow[] {
  return once(
    findStated(open, "SubClassOf", "subClass", iri).map(({ axiom, ontologyIri }) =>
      rowOf("SubClassOf", iri, axiom.superClass, { axiom, ontologyIri }),
    ),
  )
}

export function equivalentRows(open: OpenOntology, iri: Iri): ClassRow[] {
  return once(
    findStated(open, "EquivalentClasses", "classes", iri).flatMap(stated =>
      others("EquivalentTo", iri, stated),
    ),
  )
}

export function disjointRows(open: OpenOntology, iri: Iri): ClassRow[] {
  return once(
    findStated(open, "DisjointClasses", "classes", iri).flatMap(stated =>
      others("DisjointWith", iri, stated),
    ),
  )
}

export function classRows(open: OpenOntology, iri: Iri, type: ClassAxiomType): ClassRow[] {
  return { SubClassOf: superclassRows, EquivalentTo: equivalentRows, DisjointWith: disjointRows }[type](
    open,
    iri,
  )
}

/** The class axiom between a class and an expression. */
export function classAxiom(
  type: ClassAxiomType,
  iri: Iri,
  other: ClassExpression,
): AxiomOf<"SubClassOf" | "EquivalentClasses" | "DisjointClasses"> {
  if (type === "SubClassOf") return { type, subClass: iri, superClass: other }
  return { type: type === "EquivalentTo" ? "EquivalentClasses" : "DisjointClasses", classes: [iri, other] }
}

/** A condition that is handed down to a class: stated as a superclass of an ancestor, or part of its definition. */
export interface AncestorRow {
  readonly id: string
  readonly ancestor: Iri
  readonly condition: ClassExpression
  readonly isFromDefinition: boolean
  readonly ontologyIri?: Iri
}

export function ancestorRows(open: OpenOntology, iri: Iri): AncestorRow[] {
  return [iri, ...new ClassTree(open, "closure").ancestors(iri)].flatMap(ancestor => {
    const stated = superclassRows(open, ancestor)
      .filter(({ other }) => typeof other !== "string")
      .map(({ id, other, ontologyIri }) => ({
        id,
        ancestor,
        condition: other,
        isFromDefinition: false,
        ...(ontologyIri !== undefined && { ontologyIri }),
      }))
    const defined = equivalentRows(open, ancestor)
      .filter(({ other }) => typeof other !== "string")
      .flatMap(({ other, ontologyIri }) =>
        partsOf(other).map(condition => ({
          id:
            typeof condition === "string"
              ? condition
              : definitionPartId(classAxiom("SubClassOf", ancestor, condition)),
          ancestor,
          condition,
          isFromDefinition: true,
          ...(ontologyIri !== undefined && { ontologyIri }),
        })),
      )
    return [...stated, ...defined]
  })
}

function partsOf(definition: ClassExpression): readonly ClassExpression[] {
  return typeof definition !== "string" && definition.type === "ObjectIntersectionOf"
    ? definition.operands
    : [definition]
}

function others(
  type: ClassAxiomType,
  iri: Iri,
  { axiom, ontologyIri }: Stated<"EquivalentClasses" | "DisjointClasses">,
): ClassRow[] {
  return axiom.classes
    .filter(other => other !== iri)
    .map(other => rowOf(type, iri, other, { axiom, ontologyIri }))
}

function rowOf(
  type: ClassAxiomType,
  iri: Iri,
  other: ClassExpression,
  { axiom, ontologyIri }: { axiom: ClassRow["axiom"]; ontologyIri: Iri | undefined },
): ClassRow {
  const id = typeof other === "string" ? other : axiomId(classAxiom(type, iri, other))
  return { type, id, other, axiom, ...(ontologyIri !== undefined && { ontologyIri }) }
}

/** The same statement may stand there twice, with different annotations or in an import. */
function once(rows: ClassRow[]): ClassRow[] {
  const seen = new Set<string>()
  return rows.filter(({ id }) => !seen.has(id) && seen.add(id))
}
