import type { OwlAxiom } from "../owl/axioms.ts"
import { Ontology, type PackedOntology } from "../owl/Ontology.ts"
import { decide } from "./entails.ts"
import { extractModule } from "./extractModule.ts"
import { namesIn } from "./namesIn.ts"
import { aSecond, workSoFar } from "./worlds/work.ts"

/** For all of them. */
const patience = 10 * aSecond

/**
 * Whether each of a few statements follows, each from the part of the ontologies that matters for it. Undefined where one of them
 * cannot be decided, or not in time.
 */
export function decideEach(
  packed: readonly PackedOntology[],
  statements: readonly OwlAxiom[],
): readonly boolean[] | undefined {
  const ontologies = packed.map(each => new Ontology(each))
  const end = workSoFar() + patience
  const answers: boolean[] = []
  for (const statement of statements) {
    const answer =
      workSoFar() < end ? decide(extractModule(ontologies, namesIn(statement)), statement) : undefined
    if (answer === undefined) return undefined
    answers.push(answer)
  }
  return answers
}
