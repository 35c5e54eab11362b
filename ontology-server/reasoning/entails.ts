import type { ClassExpression, OwlAxiom } from "../owl/axioms.ts"
import { NOTHING, THING, VALUE } from "./Concepts.ts"
import { inclusionsOf } from "./inclusionsOf.ts"
import { Knowledge } from "./Knowledge.ts"
import { inverseOf } from "./Properties.ts"
import { alternatives, plainExpression } from "./plainExpression.ts"
import { propertyInclusions } from "./propertyInclusions.ts"
import { Saturation } from "./Saturation.ts"

/** Whether whatever is like an example, of which nothing else is known, belongs to the wanted concept. */
interface Question {
  readonly example: number
  readonly top: typeof THING | typeof VALUE
  /** Undefined when the engine cannot tell. */
  readonly wanted: number | undefined
  /** Whether the rules say everything that the statement says about the example. */
  readonly isWhole: boolean
}

/**
 * Whether a statement follows from a few axioms. "They contradict each other" is SubClassOf(owl:Thing owl:Nothing), "A can have
 * no members" is SubClassOf(A owl:Nothing). Contradictory axioms entail everything.
 */
export function entails(axioms: Iterable<OwlAxiom>, statement: OwlAxiom): boolean {
  const knowledge = Knowledge.of(axioms)
  return questionsOf(statement, knowledge).every(question => isTrue(question, knowledge))
}

/** Whether `entails` finds the statement whenever it follows from axioms that the engine takes in. */
export function canDecide(statement: OwlAxiom): boolean {
  return questionsOf(statement, new Knowledge()).every(
    ({ wanted, isWhole }) => wanted !== undefined && isWhole,
  )
}

/** Axioms of which the engine cannot take in everything. What it says is complete when there are none. */
export function outside(axioms: Iterable<OwlAxiom>): readonly OwlAxiom[] {
  return Knowledge.of(axioms).outside
}

function isTrue({ example, top, wanted }: Question, { concepts }: Knowledge): boolean {
  const saturation = new Saturation(concepts)
  saturation.supposeIndividuals()
  const prototype = saturation.prototypes.of(example, top)
  saturation.suppose(prototype)
  saturation.run()
  return !saturation.isConsistent || (wanted !== undefined && saturation.prototypes.isIn(prototype, wanted))
}

function questionsOf(statement: OwlAxiom, knowledge: Knowledge): Question[] {
  const { concepts, expressions } = knowledge
  const unknown: Question = { example: THING, top: THING, wanted: undefined, isWhole: false }
  const inclusions = inclusionsOf(statement) ?? propertyInclusions(statement)
  if (!inclusions) return [unknown]
  return inclusions.flatMap(([lower, upper]) =>
    alternatives(lower).flatMap(alternative => {
      const example = concepts.fresh()
      return ask(example, expressions.imply(example, alternative), upper)
    }),
  )

  function ask(example: number, isWhole: boolean, upper: ClassExpression): Question[] {
    const plain = plainExpression(upper)
    if (typeof plain === "object" && plain.type === "ObjectIntersectionOf")
      return plain.operands.flatMap(operand => ask(example, isWhole, operand))
    if (typeof plain === "object" && plain.type === "ObjectComplementOf") {
      const both = concepts.fresh()
      concepts.include(both, example)
      return [
        {
          example: both,
          top: THING,
          wanted: NOTHING,
          isWhole: expressions.imply(both, plain.operand) && isWhole,
        },
      ]
    }
    if (typeof plain === "object" && plain.type === "ObjectAllValuesFrom")
      return ask(linkedFrom(example, concepts.properties.numberOf(plain.property)), isWhole, plain.filler)
    if (typeof plain === "object" && plain.type === "DataAllValuesFrom")
      return [
        {
          example: linkedFrom(example, concepts.properties.dataNumberOf(plain.property)),
          top: VALUE,
          wanted: expressions.dataRanges.recognize(plain.filler),
          isWhole,
        },
      ]
    return [{ example, top: THING, wanted: expressions.recognize(plain), isWhole }]
  }

  /** Something that a link of the example leads to. */
  function linkedFrom(example: number, property: number): number {
    const linked = concepts.fresh()
    concepts.include(linked, concepts.some(inverseOf(property), example))
    return linked
  }
}
