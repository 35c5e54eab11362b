/*
 * Builds a class expression from the fields of a restriction, with one branch for object
 * properties and one for data properties. In both, the property is read first, so a fault in it is
 * reported before one in the quantifier, the number or the target. What cannot be used ends in an
 * error, never in a partial expression.
 */
import type { ClassExpression, Iri } from "../owl/axioms.ts"
import { owl, rdfs } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import type { EditOp } from "./EditRule.ts"
import { readClass, readEntity, readObjectProperty, readRange } from "./naming.ts"
import { readPropertyValue } from "./readPropertyValue.ts"

/** The class expression that the fields of a restriction dialog describe. */
export function readRestriction(
  open: NamedOntology,
  op: EditOp,
  kind: "ObjectProperty" | "DataProperty",
): ClassExpression {
  // "Some" and "SOME" count as "some".
  const quantifier = op.restrictionType.toLowerCase()
  return kind === "ObjectProperty"
    ? objectRestriction(open, op, quantifier)
    : dataRestriction(open, op, quantifier)
}

function objectRestriction(open: NamedOntology, op: EditOp, quantifier: string): ClassExpression {
  const property = readObjectProperty(open, op.property)
  // Read on demand, since for "value" the target names an individual and no class. An empty target
  // stands for owl:Thing, so "min 2" without one asks for two values of whatever class.
  const filler = () => readClass(open, op.target || owl("Thing"))
  switch (quantifier) {
    case "some":
      return { type: "ObjectSomeValuesFrom", property, filler: filler() }
    case "only":
      return { type: "ObjectAllValuesFrom", property, filler: filler() }
    case "value":
      return { type: "ObjectHasValue", property, value: readIndividual(open, op.target) }
    case "min":
      // The number is read before the filler, so a bad number is reported first when both are
      // wrong.
      return { type: "ObjectMinCardinality", cardinality: cardinalityOf(op), property, filler: filler() }
    case "max":
      return { type: "ObjectMaxCardinality", cardinality: cardinalityOf(op), property, filler: filler() }
    case "exactly":
      return { type: "ObjectExactCardinality", cardinality: cardinalityOf(op), property, filler: filler() }
    default:
      return refuseQuantifier(quantifier)
  }
}

function dataRestriction(open: NamedOntology, op: EditOp, quantifier: string): ClassExpression {
  const property = readEntity(open, op.property, ["DataProperty"])
  // An empty target stands for rdfs:Literal, which admits every literal.
  const filler = () => readRange(open, op.target || rdfs("Literal"))
  switch (quantifier) {
    case "some":
      return { type: "DataSomeValuesFrom", property, filler: filler() }
    case "only":
      return { type: "DataAllValuesFrom", property, filler: filler() }
    case "value":
      // The property goes along because a value without quotes takes its datatype from the
      // property.
      return { type: "DataHasValue", property, value: readPropertyValue(open, property, op.target) }
    case "min":
      return { type: "DataMinCardinality", cardinality: cardinalityOf(op), property, filler: filler() }
    case "max":
      return { type: "DataMaxCardinality", cardinality: cardinalityOf(op), property, filler: filler() }
    case "exactly":
      return { type: "DataExactCardinality", cardinality: cardinalityOf(op), property, filler: filler() }
    default:
      return refuseQuantifier(quantifier)
  }
}

function cardinalityOf({ cardinality }: EditOp): number {
  // Fifteen digits stay below 2^53, so Number keeps them exact. Empty text, signs and fractions
  // are refused, while "007" becomes 7.
  if (!/^\d{1,15}$/.test(cardinality))
    throw new Refusal("invalid", "The number of a restriction must be 0 or more.")
  return Number(cardinality)
}

function readIndividual(open: NamedOntology, text: string): Iri {
  const iri = readEntity(open, text, ["NamedIndividual"])
  const kinds = open.names.kindsOf(iri)
  // readEntity lets a class pass as an individual, so a class is refused here unless it is known
  // as an individual too. A full IRI that is unknown has no kinds and passes.
  if (kinds.includes("Class") && !kinds.includes("NamedIndividual"))
    throw new Refusal("invalid", `${open.names.label(iri)} is a class. “value” needs an individual.`)
  return iri
}

function refuseQuantifier(quantifier: string): never {
  throw new Refusal("invalid", `There is no restriction “${quantifier}”.`)
}
