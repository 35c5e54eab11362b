/*
 * Turns the question whether an axiom follows into one about empty classes: each class describes a
 * counterexample, and the axiom follows when there can be none. The axiom's type picks the form,
 * and small builders put the expressions together. Comparisons of object properties use a made-up
 * individual as the far end. Those of data properties use made-up properties, whose axioms must
 * hold while the classes are tested.
 */
import type {
  ClassExpression,
  Individual,
  Iri,
  ObjectPropertyExpression,
  OwlAxiom,
} from "../../owl/axioms.ts"
import { owl, rdfs } from "../../owl/vocabulary.ts"

/** The statement follows exactly when none of the classes can have members, once the axioms hold as well. */
export interface Contradiction {
  /**
   * Each is one way for the statement to fail, so a single class that can have members refutes it.
   */
  readonly classes: readonly ClassExpression[]
  /**
   * Empty except for comparisons of data properties, where they tie the new properties to those
   * asked about.
   */
  readonly axioms: readonly OwlAxiom[]
}

/**
 * Asks about a statement in the form of classes that contradict it; undefined where no class does. `name` tells apart what
 * is asked in one go.
 */
export function contradictionOf(statement: OwlAxiom, name: string): Contradiction | undefined {
  switch (statement.type) {
    case "SubClassOf":
      return classes(without(statement.subClass, statement.superClass))
    case "EquivalentClasses":
      // A circle is enough for equality: A, B and C give A without B, B without C and C without A,
      // three classes instead of six.
      return classes(...inCircle(statement.classes).map(([one, next]) => without(one, next)))
    case "DisjointClasses":
      // Disjointness does not carry over from pair to pair, so A, B and C need A with B, A with C
      // and B with C.
      return classes(...inPairs(statement.classes).map(pair => both(...pair)))
    case "ClassAssertion":
      return classes(without(only(statement.individual), statement.class))
    case "ObjectPropertyAssertion":
      return classes(without(only(statement.subject), some(statement.property, only(statement.target))))
    case "SameIndividual":
      return classes(...inCircle(statement.individuals).map(([one, next]) => without(only(one), only(next))))
    case "DifferentIndividuals":
      return classes(...inPairs(statement.individuals).map(([one, other]) => both(only(one), only(other))))
    case "SubObjectPropertyOf":
      return classes(outside(name, statement.subProperty, statement.superProperty))
    case "EquivalentObjectProperties":
      return classes(...inCircle(statement.properties).map(([one, next]) => outside(name, one, next)))
    case "InverseObjectProperties": {
      const [one, other] = statement.properties
      // Inclusion both ways: the first within the inverse of the second, and that inverse within
      // the first.
      return classes(outside(name, one!, inverse(other!)), outside(name, inverse(other!), one!))
    }
    case "DisjointObjectProperties":
      return classes(
        ...inPairs(statement.properties).map(([one, other]) =>
          both(some(one, anybody(name)), some(other, anybody(name))),
        ),
      )
    case "ObjectPropertyDomain":
      return classes(without(some(statement.property), statement.domain))
    case "ObjectPropertyRange":
      return classes(some(statement.property, not(statement.range)))
    case "DataPropertyDomain":
      return classes(without(someValue(statement.property), statement.domain))
    case "DataPropertyRange":
      return classes({
        type: "DataSomeValuesFrom",
        property: statement.property,
        filler: { type: "DataComplementOf", operand: statement.range },
      })
    case "SubDataPropertyOf":
      return valuesOutside(name, [[statement.subProperty, statement.superProperty]])
    case "EquivalentDataProperties":
      return valuesOutside(name, inCircle(statement.properties))
    case "DisjointDataProperties":
      return sharedValues(name, inPairs(statement.properties))
    // Not an empty list of classes: that would count as a statement that follows.
    default:
      return undefined
  }
}

/** An individual of which nothing is known: whatever holds for it holds for all. */
function anybody(name: string): ClassExpression {
  // The name is part of the IRI, so questions with different names do not share an individual.
  return only(`urn:question:anybody-${name}`)
}

function classes(...classes: readonly ClassExpression[]): Contradiction {
  return { classes, axioms: [] }
}

function both(one: ClassExpression, other: ClassExpression): ClassExpression {
  return { type: "ObjectIntersectionOf", operands: [one, other] }
}

function not(operand: ClassExpression): ClassExpression {
  return { type: "ObjectComplementOf", operand }
}

function without(one: ClassExpression, other: ClassExpression): ClassExpression {
  return both(one, not(other))
}

function only(individual: Individual): ClassExpression {
  return { type: "ObjectOneOf", individuals: [individual] }
}

function some(property: ObjectPropertyExpression, filler: ClassExpression = owl("Thing")): ClassExpression {
  return { type: "ObjectSomeValuesFrom", property, filler }
}

function someValue(property: Iri): ClassExpression {
  return { type: "DataSomeValuesFrom", property, filler: rdfs("Literal") }
}

/** Who has somebody by the first property but not by the second. */
function outside(
  name: string,
  one: ObjectPropertyExpression,
  other: ObjectPropertyExpression,
): ClassExpression {
  // The far end is arbitrary, so if this class is empty, every pair in the first property is also
  // in the second.
  return without(some(one, anybody(name)), some(other, anybody(name)))
}

function inverse(property: ObjectPropertyExpression): ObjectPropertyExpression {
  // Unwraps an inverse instead of nesting another: the inverse of the inverse of p is p.
  return typeof property === "string" ? { type: "ObjectInverseOf", property } : property.property
}

/** There is no value of which nothing is known, so a new property stands for the values that contradict. */
function withWitnesses(
  name: string,
  pairs: readonly (readonly [Iri, Iri])[],
  describe: (witness: Iri, pair: readonly [Iri, Iri]) => readonly OwlAxiom[],
): Contradiction {
  // The index keeps the pairs of one question apart: two pairs under the name q give values-q-0
  // and values-q-1.
  const witnesses = pairs.map((pair, index) => ({ pair, witness: `urn:question:values-${name}-${index}` }))
  return {
    classes: witnesses.map(({ witness }) => someValue(witness)),
    axioms: witnesses.flatMap(({ witness, pair }) => describe(witness, pair)),
  }
}

/**
 * The witness lies within the first property and shares no value with the second, so whoever has a
 * witness value breaks the inclusion.
 */
function valuesOutside(name: string, pairs: readonly (readonly [Iri, Iri])[]): Contradiction {
  return withWitnesses(name, pairs, (witness, [one, other]) => [
    { type: "SubDataPropertyOf", subProperty: witness, superProperty: one },
    { type: "DisjointDataProperties", properties: [witness, other] },
  ])
}

/**
 * The witness lies within both properties, so any value by it is one that they share.
 */
function sharedValues(name: string, pairs: readonly (readonly [Iri, Iri])[]): Contradiction {
  return withWitnesses(name, pairs, (witness, pair) =>
    pair.map(superProperty => ({ type: "SubDataPropertyOf", subProperty: witness, superProperty })),
  )
}

/** Each with the next, the last with the first. */
function inCircle<Member>(members: readonly Member[]): (readonly [Member, Member])[] {
  // The remainder leads the last index back to 0. A single member is paired with itself, and no
  // members give no pairs.
  return members.map((member, index) => [member, members[(index + 1) % members.length]!])
}

/**
 * Slicing after the member's own index keeps it from meeting itself and gives each pair in one
 * order only: three members make three pairs, one makes none.
 */
function inPairs<Member>(members: readonly Member[]): (readonly [Member, Member])[] {
  return members.flatMap((one, index) => members.slice(index + 1).map(other => [one, other] as const))
}
