/*
 * Turns axioms about classes, individuals and the domains, ranges and counts of properties into
 * inclusions between class expressions, so that such facts take one common form. The switch picks
 * the translation; individuals become classes of one member, and lists of equal or disjoint things
 * go through two shared helpers. Those helpers are exported because the questions about properties
 * in propertyInclusions.ts are built with them too.
 */
import type { ClassExpression, Individual, Literal, OwlAxiom } from "../../owl/axioms.ts"
import { owl, rdfs } from "../../owl/vocabulary.ts"

/** Everything in the first expression is in the second one. */
export type Inclusion = readonly [lower: ClassExpression, upper: ClassExpression]

const thing = owl("Thing")
const nothing = owl("Nothing")
/**
 * Eight classes still give only 28 pairs; from nine on, the list is halved.
 */
const mostInPairs = 8

/** What an axiom says, put as "each … is a …"; undefined for axioms about properties or data ranges alone, and for keys. */
export function inclusionsOf(axiom: OwlAxiom): readonly Inclusion[] | undefined {
  switch (axiom.type) {
    case "SubClassOf":
      return [[axiom.subClass, axiom.superClass]]
    case "EquivalentClasses":
      return inCircle(axiom.classes)
    case "DisjointClasses":
      return disjoint(axiom.classes)
    case "DisjointUnion": {
      const union: ClassExpression = { type: "ObjectUnionOf", operands: axiom.classes }
      // Both directions are needed to make the class equal to the union; disjointness is separate,
      // so three classes give two inclusions and three pairs.
      return [[union, axiom.class], [axiom.class, union], ...disjoint(axiom.classes)]
    }
    case "ObjectPropertyDomain":
      // Whatever has at least one link of the property, to anything at all, is in the domain.
      return [[{ type: "ObjectSomeValuesFrom", property: axiom.property, filler: thing }, axiom.domain]]
    case "ObjectPropertyRange":
      return [[thing, { type: "ObjectAllValuesFrom", property: axiom.property, filler: axiom.range }]]
    case "FunctionalObjectProperty":
      return [
        [thing, { type: "ObjectMaxCardinality", cardinality: 1, property: axiom.property, filler: thing }],
      ]
    case "InverseFunctionalObjectProperty": {
      // At most one incoming link is the same as at most one link of the inverse. An inverse is
      // unwrapped, not wrapped again, so inverses never nest.
      const property =
        typeof axiom.property === "string"
          ? { type: "ObjectInverseOf" as const, property: axiom.property }
          : axiom.property.property
      return [[thing, { type: "ObjectMaxCardinality", cardinality: 1, property, filler: thing }]]
    }
    case "ReflexiveObjectProperty":
      return [[thing, { type: "ObjectHasSelf", property: axiom.property }]]
    case "IrreflexiveObjectProperty":
      return [[{ type: "ObjectHasSelf", property: axiom.property }, nothing]]
    case "DataPropertyDomain":
      return [
        [{ type: "DataSomeValuesFrom", property: axiom.property, filler: rdfs("Literal") }, axiom.domain],
      ]
    case "DataPropertyRange":
      return [[thing, { type: "DataAllValuesFrom", property: axiom.property, filler: axiom.range }]]
    case "FunctionalDataProperty":
      return [
        [
          thing,
          {
            type: "DataMaxCardinality",
            cardinality: 1,
            property: axiom.property,
            filler: rdfs("Literal"),
          },
        ],
      ]
    case "ClassAssertion":
      return [[only(axiom.individual), axiom.class]]
    case "SameIndividual":
      return inCircle(axiom.individuals.map(only))
    case "DifferentIndividuals":
      return disjoint(axiom.individuals.map(only))
    case "ObjectPropertyAssertion":
      return [
        [only(axiom.subject), { type: "ObjectHasValue", property: axiom.property, value: axiom.target }],
      ]
    case "NegativeObjectPropertyAssertion":
      // The subject must lie outside everything that is linked to the target, which makes a single
      // inclusion in "Nothing".
      return disjoint([
        only(axiom.subject),
        { type: "ObjectHasValue", property: axiom.property, value: axiom.target },
      ])
    case "DataPropertyAssertion":
      return [[only(axiom.subject), withValue(axiom.property, axiom.value)]]
    case "NegativeDataPropertyAssertion":
      return disjoint([only(axiom.subject), withValue(axiom.property, axiom.value)])
    default:
      return undefined
  }
}

function only(individual: Individual): ClassExpression {
  return { type: "ObjectOneOf", individuals: [individual] }
}

function withValue(property: string, value: Literal): ClassExpression {
  return { type: "DataHasValue", property, value }
}

export function inCircle(classes: readonly ClassExpression[]): Inclusion[] {
  // A ring is enough, as inclusion is transitive: A, B, C give A in B, B in C and C in A, three
  // instead of six. A single class says nothing, hence the empty list.
  return classes.length < 2
    ? []
    : classes.map((each, index) => [each, classes[(index + 1) % classes.length]!])
}

/** No two of them have a member in common. */
export function disjoint(classes: readonly ClassExpression[]): Inclusion[] {
  const apart = (one: ClassExpression, other: ClassExpression): Inclusion => [
    { type: "ObjectIntersectionOf", operands: [one, other] },
    nothing,
  ]
  // Of hundreds there would be too many pairs: each half is apart from the other one, and so on within each.
  if (classes.length > mostInPairs) {
    // Nine classes split into four and five: one inclusion between the unions, then 6 and 10
    // pairs, 17 in all instead of 36.
    const halves = [classes.slice(0, classes.length >> 1), classes.slice(classes.length >> 1)]
    const [one, other] = halves.map((operands): ClassExpression => ({ type: "ObjectUnionOf", operands }))
    return [apart(one!, other!), ...halves.flatMap(disjoint)]
  }
  // Pairs go by position, each with the later ones only, so a class listed twice is itself
  // declared empty.
  return classes.flatMap((one, index) => classes.slice(index + 1).map(other => apart(one, other)))
}
