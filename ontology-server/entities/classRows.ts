import type { AxiomOf, ClassExpression, Iri } from "../owl/axioms.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import { axiomId, definitionPartId } from "./axiomId.ts"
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

export function superclassRows(open: NamedOntology, iri: Iri): ClassRow[] {
  return once(
    findStated(open, "SubClassOf", "subClass", iri).map(({ axiom, ontologyIri }) =>
      rowOf("SubClassOf", iri, axiom.superClass, { axiom, ontologyIri }),
    ),
  )
}

export function equivalentRows(open: NamedOntology, iri: Iri): ClassRow[] {
  return once(
    findStated(open, "EquivalentClasses", "classes", iri).flatMap(stated =>
      others("EquivalentTo", iri, stated),
    ),
  )
}

/** Whether a class is stated to be equivalent to an expression. */
export function isDefinedClass(open: NamedOntology, iri: Iri): boolean {
  return findStated(open, "EquivalentClasses", "classes", iri).some(({ axiom }) =>
    axiom.classes.some(member => typeof member !== "string"),
  )
}

export function disjointRows(open: NamedOntology, iri: Iri): ClassRow[] {
  return once(
    findStated(open, "DisjointClasses", "classes", iri).flatMap(stated =>
      others("DisjointWith", iri, stated),
    ),
  )
}

export function classRows(open: NamedOntology, iri: Iri, type: ClassAxiomType): ClassRow[] {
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

/** Each of thousands of equal classes has all others above it. */
const mostInherited = 100_000

/** The conditions of a class and of whatever is above it, by a statement or as part of a definition. */
export function ancestorRows(open: NamedOntology, iri: Iri): readonly AncestorRow[] {
  // It grows while it is gone through.
  const ancestors = new Set([iri])
  const rows: AncestorRow[] = []
  let looked = 0
  for (const ancestor of ancestors) {
    if (looked > mostInherited) break
    const inherit = ({ other, ontologyIri }: ClassRow, isFromDefinition: boolean) => {
      looked++
      const parts = isFromDefinition ? partsOf(other) : [other]
      for (const part of parts) if (typeof part === "string" && !isStandardIri(part)) ancestors.add(part)
      // Named classes have rows of their own.
      if (typeof other === "string") return
      for (const condition of parts) {
        const axiom = classAxiom("SubClassOf", ancestor, condition)
        const partId = typeof condition === "string" ? condition : definitionPartId(axiom)
        rows.push({
          id: isFromDefinition ? partId : axiomId(axiom),
          ancestor,
          condition,
          isFromDefinition,
          ontologyIri,
        })
      }
    }
    for (const row of superclassRows(open, ancestor)) inherit(row, false)
    for (const row of equivalentRows(open, ancestor)) inherit(row, true)
  }
  return rows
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
  return { type, id, other, axiom, ontologyIri }
}

/** The same statement may stand there twice, with different annotations or in an import. */
function once(rows: ClassRow[]): ClassRow[] {
  const seen = new Set<string>()
  return rows.filter(({ id }) => !seen.has(id) && seen.add(id))
}
