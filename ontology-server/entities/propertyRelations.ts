/*
 * Holds a table that says, for each relation and kind of property, how to make the axiom and how
 * to find the stated ones. Reading and writing share an entry, which keeps the axiom type on both
 * sides the same. Two helpers build the reading half: one for axioms with a distinct field for
 * each side, and one for axioms that list their properties as members. Both search the imports as
 * well.
 */
import type {
  Axiom,
  AxiomOf,
  AxiomType,
  ClassExpression,
  DataRange,
  EntityKind,
  Iri,
  ObjectPropertyExpression,
} from "../owl/axioms.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import { findStated } from "./findStated.ts"

export type PropertyKind = "ObjectProperty" | "DataProperty" | "AnnotationProperty"
export type PropertyRelationName = "domain" | "range" | "subProperty" | "inverse" | "equivalent" | "disjoint"
/** What may stand on the other side of a relation. */
export type RelationTarget = ClassExpression | DataRange | ObjectPropertyExpression

/**
 * The order settles what an IRI of several kinds is taken for: object property before data
 * property before annotation property.
 */
const propertyKinds: readonly PropertyKind[] = ["ObjectProperty", "DataProperty", "AnnotationProperty"]

/**
 * Undefined when none of the kinds is a property.
 */
export function propertyKindOf(kinds: readonly EntityKind[]): PropertyKind | undefined {
  return propertyKinds.find(kind => kinds.includes(kind))
}

/**
 * The axiom travels with its target so that a row can be traced to what states it. One axiom can
 * stand behind several of these.
 */
interface StatedRelation {
  readonly axiom: Axiom
  readonly target: RelationTarget
  /**
   * Set only when the axiom comes from an import and the open ontology does not state it itself.
   */
  readonly ontologyIri?: Iri
}

/** One relation of one kind of property; `make` is told by its name what the target has to be. */
export type PropertyRelation = {
  /** The other sides that are stated for a property. */
  readonly stated: (open: NamedOntology, property: Iri) => StatedRelation[]
} & (
  | { readonly targets: "class"; readonly make: (property: Iri, target: ClassExpression) => Axiom }
  | { readonly targets: "range"; readonly make: (property: Iri, target: DataRange) => Axiom }
  | {
      /**
       * An inverse is allowed as a target here, unlike in the next case, where only an IRI will
       * do.
       */
      readonly targets: "objectProperty"
      readonly make: (property: Iri, target: ObjectPropertyExpression) => Axiom
    }
  | {
      readonly targets: "dataProperty" | "annotationProperty" | "iri"
      readonly make: (property: Iri, target: Iri) => Axiom
    }
)

/**
 * The inner records are partial, so a lookup can give undefined and callers have to allow for it.
 * The table calls pairs and equals before they appear in the text, which works because function
 * declarations are hoisted.
 */
export const propertyRelations: Readonly<
  Record<PropertyRelationName, Partial<Record<PropertyKind, PropertyRelation>>>
> = {
  domain: {
    ObjectProperty: {
      targets: "class",
      make: (property, domain) => ({ type: "ObjectPropertyDomain", property, domain }),
      stated: pairs("ObjectPropertyDomain", "property", axiom => axiom.domain),
    },
    DataProperty: {
      targets: "class",
      make: (property, domain) => ({ type: "DataPropertyDomain", property, domain }),
      stated: pairs("DataPropertyDomain", "property", axiom => axiom.domain),
    },
    AnnotationProperty: {
      targets: "iri",
      // The domain of an annotation property is a bare IRI, not a class expression.
      make: (property, domain) => ({ type: "AnnotationPropertyDomain", property, domain }),
      stated: pairs("AnnotationPropertyDomain", "property", axiom => axiom.domain),
    },
  },
  range: {
    ObjectProperty: {
      targets: "class",
      make: (property, range) => ({ type: "ObjectPropertyRange", property, range }),
      stated: pairs("ObjectPropertyRange", "property", axiom => axiom.range),
    },
    DataProperty: {
      targets: "range",
      // Values of data properties are literals, so the range is a data range instead of a class.
      make: (property, range) => ({ type: "DataPropertyRange", property, range }),
      stated: pairs("DataPropertyRange", "property", axiom => axiom.range),
    },
    AnnotationProperty: {
      targets: "iri",
      make: (property, range) => ({ type: "AnnotationPropertyRange", property, range }),
      stated: pairs("AnnotationPropertyRange", "property", axiom => axiom.range),
    },
  },
  subProperty: {
    ObjectProperty: {
      targets: "objectProperty",
      // The property that the relation is asked about is the lower one, and the target stands
      // above it. Swapping the two would reverse the hierarchy.
      make: (subProperty, superProperty) => ({ type: "SubObjectPropertyOf", subProperty, superProperty }),
      stated: pairs("SubObjectPropertyOf", "subProperty", axiom => axiom.superProperty),
    },
    DataProperty: {
      targets: "dataProperty",
      make: (subProperty, superProperty) => ({ type: "SubDataPropertyOf", subProperty, superProperty }),
      stated: pairs("SubDataPropertyOf", "subProperty", axiom => axiom.superProperty),
    },
    AnnotationProperty: {
      targets: "annotationProperty",
      make: (subProperty, superProperty) => ({ type: "SubAnnotationPropertyOf", subProperty, superProperty }),
      stated: pairs("SubAnnotationPropertyOf", "subProperty", axiom => axiom.superProperty),
    },
  },
  inverse: {
    ObjectProperty: {
      targets: "objectProperty",
      // The edited property is put first. Reading does not depend on that, as equals looks for the
      // other members wherever they stand.
      make: (property, other) => ({ type: "InverseObjectProperties", properties: [property, other] }),
      stated: equals("InverseObjectProperties"),
    },
  },
  equivalent: {
    ObjectProperty: {
      targets: "objectProperty",
      make: (property, other) => ({ type: "EquivalentObjectProperties", properties: [property, other] }),
      stated: equals("EquivalentObjectProperties"),
    },
    DataProperty: {
      targets: "dataProperty",
      make: (property, other) => ({ type: "EquivalentDataProperties", properties: [property, other] }),
      stated: equals("EquivalentDataProperties"),
    },
  },
  disjoint: {
    ObjectProperty: {
      targets: "objectProperty",
      // Makes an axiom of two members, though a stated one may have more and is then read as
      // several rows.
      make: (property, other) => ({ type: "DisjointObjectProperties", properties: [property, other] }),
      stated: equals("DisjointObjectProperties"),
    },
    DataProperty: {
      targets: "dataProperty",
      make: (property, other) => ({ type: "DisjointDataProperties", properties: [property, other] }),
      stated: equals("DisjointDataProperties"),
    },
  },
}

/**
 * For axioms with two separate sides: field names the side where the property is looked for, and
 * targetOf picks the other. Each axiom gives exactly one row.
 */
function pairs<Type extends AxiomType>(
  type: Type,
  field: Exclude<keyof AxiomOf<Type>, "type" | "annotations"> & string,
  targetOf: (axiom: AxiomOf<Type>) => RelationTarget,
) {
  // Type links the axiom type to its fields, so a field that the axiom lacks is a compile error.
  return (open: NamedOntology, property: Iri): StatedRelation[] =>
    findStated(open, type, field, property).map(stated => ({ ...stated, target: targetOf(stated.axiom) }))
}

/**
 * For axioms whose members are on an equal footing. For p, an axiom of p, q and r gives two rows,
 * q and r, which share that axiom.
 */
function equals(
  type:
    | "InverseObjectProperties"
    | "EquivalentObjectProperties"
    | "EquivalentDataProperties"
    | "DisjointObjectProperties"
    | "DisjointDataProperties",
) {
  return (open: NamedOntology, property: Iri): StatedRelation[] =>
    findStated(open, type, "properties", property).flatMap(stated => {
      // Widened to expressions, because the types above differ in whether their members may be
      // inverses.
      const members: readonly ObjectPropertyExpression[] = stated.axiom.properties
      // Removes every mention of the property itself. For p, the members p and p leave nothing,
      // and p is then given as its own target. An inverse of p is an object, not the same string,
      // so it stays as a target.
      const others = members.filter(member => member !== property)
      // A property may be its own inverse.
      return (others.length === 0 ? [property] : others).map(target => ({ ...stated, target }))
    })
}
