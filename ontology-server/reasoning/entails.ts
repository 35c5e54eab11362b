import type { OwlAxiom } from "../owl/axioms.ts"
import { NOTHING, THING } from "./rules/Concepts.ts"
import { inclusionsOf } from "./rules/inclusionsOf.ts"
import { Knowledge } from "./rules/Knowledge.ts"
import { oppositeOf } from "./rules/oppositeOf.ts"
import { alternatives, conjuncts } from "./rules/plainExpression.ts"
import { propertyInclusions } from "./rules/propertyInclusions.ts"
import { Saturation } from "./rules/Saturation.ts"
import { CaseExpressions } from "./worlds/CaseExpressions.ts"
import { Worlds } from "./worlds/Worlds.ts"

/** Whether whatever is like an example, of which nothing else is known, belongs to the wanted concept. */
interface Question {
  readonly example: number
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
  return decide(axioms, statement) === true
}

/** The same; undefined when the engine does not find it and cannot be sure. */
export function decide(axioms: Iterable<OwlAxiom>, statement: OwlAxiom): boolean | undefined {
  return decideByRules(axioms, statement) ?? decideByCases(axioms, statement)
}

function decideByRules(axioms: Iterable<OwlAxiom>, statement: OwlAxiom): boolean | undefined {
  const knowledge = Knowledge.of(axioms)
  const questions = questionsOf(statement, knowledge)
  if (questions.every(question => isTrue(question, knowledge))) return true
  const isSure =
    knowledge.outside.length === 0 &&
    knowledge.concepts.doubts.size === 0 &&
    !knowledge.concepts.isCut &&
    questions.every(({ wanted, isWhole }) => wanted !== undefined && isWhole)
  return isSure ? false : undefined
}

/** Tries out all cases where something has to be one of several things. */
function decideByCases(axioms: Iterable<OwlAxiom>, statement: OwlAxiom): boolean | undefined {
  const knowledge = Knowledge.of(axioms, CaseExpressions)
  const questions = questionsOf(statement, knowledge)
  const worlds = new Worlds(knowledge.concepts)
  worlds.supposeIndividuals()
  const exceptions = questions.map(({ example, wanted }) =>
    worlds.find([example], wanted === undefined ? [] : [wanted]),
  )
  if (exceptions.every(exception => exception === false)) return true
  const isSure =
    knowledge.outside.length === 0 &&
    questions.every(({ wanted, isWhole }) => wanted !== undefined && isWhole)
  return isSure && exceptions.some(exception => exception) ? false : undefined
}

/** For tests: whether `entails` finds the statement whenever it follows from axioms that the engine takes in. */
export function canDecide(statement: OwlAxiom): boolean {
  return questionsOf(statement, new Knowledge()).every(
    ({ wanted, isWhole }) => wanted !== undefined && isWhole,
  )
}

/** Axioms of which the engine cannot take in everything. What it says is complete when there are none. */
export function outside(axioms: Iterable<OwlAxiom>): readonly OwlAxiom[] {
  const { outside, ignored } = Knowledge.of(axioms)
  return [...outside, ...ignored]
}

function isTrue({ example, wanted }: Question, { concepts }: Knowledge): boolean {
  const saturation = new Saturation(concepts)
  saturation.supposeIndividuals()
  const prototype = saturation.prototypes.of(example)
  saturation.suppose(prototype)
  saturation.run()
  return !saturation.isConsistent || (wanted !== undefined && saturation.prototypes.isIn(prototype, wanted))
}

function questionsOf(statement: OwlAxiom, { concepts, expressions }: Knowledge): Question[] {
  const inclusions = inclusionsOf(statement) ?? propertyInclusions(statement)
  if (!inclusions) return [{ example: THING, wanted: undefined, isWhole: false }]
  return inclusions.flatMap(([lower, upper]) =>
    alternatives(lower).flatMap(alternative => {
      const example = concepts.fresh()
      const isWhole = expressions.imply(example, alternative)
      return conjuncts(upper).map(part => {
        const wanted = expressions.recognize(part)
        if (wanted !== undefined) return { example, wanted, isWhole }
        // What no concept stands for can still be told by what its opposite contradicts.
        const both = concepts.fresh()
        concepts.include(both, example)
        return {
          example: both,
          wanted: NOTHING,
          isWhole: expressions.imply(both, oppositeOf(part)) && isWhole,
        }
      })
    }),
  )
}
