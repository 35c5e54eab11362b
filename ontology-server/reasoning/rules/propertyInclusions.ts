/*
 * Puts axioms that relate properties to each other, or to their own inverses, as inclusions
 * between classes built around a placeholder name. As nothing is known about that name, an
 * inclusion that holds for it holds for whatever might stand in its place. Inclusions between
 * properties use the placeholder as a class or datatype at the far end of the links; disjointness
 * uses it as one particular individual or value.
 */
import type { ClassExpression, ObjectPropertyExpression, OwlAxiom } from "../../owl/axioms.ts"
import { disjoint, type Inclusion, inCircle } from "./inclusionsOf.ts"

/** A class, a datatype and an individual that no axiom names. */
const anything = "_:anything"

/**
 * Whether an axiom about properties follows, put as a question about classes: "knows" lies below "has met" when whatever knows
 * something of a kind has met something of that kind, whatever the kind. Undefined for other axioms.
 */
export function propertyInclusions(axiom: OwlAxiom): readonly Inclusion[] | undefined {
  switch (axiom.type) {
    case "SubObjectPropertyOf":
      return [[linked([axiom.subProperty]), linked([axiom.superProperty])]]
    case "SubPropertyChainOf":
      return [[linked(axiom.chain), linked([axiom.superProperty])]]
    case "EquivalentObjectProperties":
      return inCircle(axiom.properties.map(property => linked([property])))
    case "InverseObjectProperties": {
      // With a single property listed, it is compared with its own inverse.
      const [one, other = one] = axiom.properties
      return inCircle([linked([one!]), linked([inverse(other!)])])
    }
    case "SymmetricObjectProperty":
      return [[linked([axiom.property]), linked([inverse(axiom.property)])]]
    case "TransitiveObjectProperty":
      // Two links in a row must amount to one: "some p (some p anything)" lies in "some p
      // anything".
      return [[linked([axiom.property, axiom.property]), linked([axiom.property])]]
    case "DisjointObjectProperties":
      // Both links must reach the same individual; links to two different members of a class would
      // not conflict.
      return disjoint(axiom.properties.map(linkedToOne))
    case "AsymmetricObjectProperty":
      return disjoint([linkedToOne(axiom.property), linkedToOne(inverse(axiom.property))])
    case "SubDataPropertyOf":
      return [[withValue(axiom.subProperty), withValue(axiom.superProperty)]]
    case "EquivalentDataProperties":
      return inCircle(axiom.properties.map(withValue))
    case "DisjointDataProperties":
      // Every property gets the same literal, so an overlap means one subject sharing a value
      // between two of them.
      return disjoint(
        axiom.properties.map(property => ({
          type: "DataHasValue",
          property,
          value: { value: "", datatype: anything },
        })),
      )
    default:
      return undefined
  }
}

function inverse(property: ObjectPropertyExpression): ObjectPropertyExpression {
  return typeof property === "string" ? { type: "ObjectInverseOf", property } : property.property
}

function linked(chain: readonly ObjectPropertyExpression[]): ClassExpression {
  // Folding from the right puts the last link innermost: the chain p, q becomes "some p (some q
  // anything)".
  return chain.reduceRight<ClassExpression>(
    (filler, property) => ({ type: "ObjectSomeValuesFrom", property, filler }),
    anything,
  )
}

function linkedToOne(property: ObjectPropertyExpression): ClassExpression {
  return { type: "ObjectHasValue", property, value: anything }
}

function withValue(property: string): ClassExpression {
  return { type: "DataSomeValuesFrom", property, filler: anything }
}
