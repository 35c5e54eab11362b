/*
 * Builds the axioms that bring a new entity into being: its declaration, then a label if one was
 * given, then the axiom that places it. One factory makes the rules, and each kind of entity
 * supplies only its placing axiom; datatypes have none. Nothing is ever removed.
 */
import { refuseLongName } from "../entities/refuseLongName.ts"
import type { Axiom, EntityKind, Iri } from "../owl/axioms.ts"
import { owl, rdfs } from "../owl/vocabulary.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import type { EditOp, EditRule } from "./EditRule.ts"
import { isFullIri, newIri, readClass, readEntity, readObjectProperty } from "./naming.ts"

/**
 * A new class below owl:Thing gets no SubClassOf axiom, since every class stands below it anyway.
 */
const tops: readonly Iri[] = [owl("Thing"), owl("topObjectProperty"), owl("topDataProperty")]

export const creationRules = {
  createClass: create("Create class", "Class", (open, { parent }, subClass) => ({
    type: "SubClassOf",
    subClass,
    superClass: readClass(open, parent),
  })),
  createObjectProperty: create(
    "Create object property",
    "ObjectProperty",
    (open, { parent }, subProperty) => ({
      type: "SubObjectPropertyOf",
      subProperty,
      superProperty: readObjectProperty(open, parent),
    }),
  ),
  createDataProperty: create("Create data property", "DataProperty", (open, { parent }, subProperty) => ({
    type: "SubDataPropertyOf",
    subProperty,
    superProperty: readEntity(open, parent, ["DataProperty"]),
  })),
  createAnnotationProperty: create(
    "Create annotation property",
    "AnnotationProperty",
    (open, { parent }, subProperty) => ({
      type: "SubAnnotationPropertyOf",
      subProperty,
      superProperty: readEntity(open, parent, ["AnnotationProperty"]),
    }),
  ),
  createDatatype: create("Create datatype", "Datatype"),
  createIndividual: create("Create individual", "NamedIndividual", (open, { classIri }, individual) => ({
    type: "ClassAssertion",
    class: readClass(open, classIri),
    individual,
  })),
} as const satisfies Record<string, EditRule>

/** Declares an entity, labels it, and puts it below its parent or into its class, unless that holds for all. */
function create(
  title: string,
  kind: EntityKind,
  place?: (open: NamedOntology, op: EditOp, iri: Iri) => Axiom,
): EditRule {
  return {
    title,
    changes: (open, op) => {
      // The history in applyOps.ts works out the subject's IRI by the same call, so both have to
      // pass the same IRI and kind.
      const entity = newIri(open, op.iri, kind)
      refuseLongName(op.label)
      const added: Axiom[] = [{ type: "Declaration", kind, entity }]
      // A label that is itself a full IRI is not stated as a label.
      if (op.label !== "" && !isFullIri(op.label))
        added.push({
          type: "AnnotationAssertion",
          property: rdfs("label"),
          subject: entity,
          value: { value: op.label },
        })
      const above = op.classIri || op.parent
      // The parent or class is read only inside place, so an empty or topmost one is never looked
      // up.
      if (place && above !== "" && !tops.includes(above)) added.push(place(open, op, entity))
      return { added, removed: [] }
    },
  }
}
