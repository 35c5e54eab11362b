import type { OwlAxiom } from "../owl/axioms.ts"
import { decide, entails, outside } from "../reasoning/entails.ts"
import { isKnownToKonclude } from "../reasoning/konclude/Konclude.ts"
import { beyondAll } from "../reasoning/rules/Knowledge.ts"
import { aSecond, count, workSoFar } from "../reasoning/worlds/work.ts"
import type { Explanation, Question } from "./explain.ts"
import { type Follows, findJustifications, type Justification, minimalPart } from "./findJustifications.ts"
import { laconic } from "./laconic.ts"

export type Decider = (axioms: readonly OwlAxiom[], statement: OwlAxiom) => boolean | Promise<boolean>

/** How much is done to find further justifications. The first one takes what it takes. */
const patience = 20 * aSecond
/** What it takes to think about an axiom once more, and to start Konclude. */
const workForAxiom = aSecond / 25_000
const workForKonclude = aSecond / 10

/** Explains a statement with the axioms that matter for it. `askKonclude` decides what our own engine cannot. */
export async function findExplanation(
  module: readonly OwlAxiom[],
  { statement, isLaconic, mostJustifications }: Question,
  askKonclude?: Decider,
): Promise<Explanation> {
  const derives: Follows = axioms => {
    count(axioms.length * workForAxiom)
    return entails(axioms, statement)
  }
  const asked = remembering(axioms => {
    if (askKonclude) count(workForKonclude)
    return askKonclude?.(axioms, statement) ?? false
  })
  let isUnsure = false
  const follows: Follows = axioms => {
    count(axioms.length * workForAxiom)
    const answer = decide(axioms, statement)
    if (answer === undefined) isUnsure = true
    return answer ?? asked(axioms)
  }
  const end = workSoFar() + patience
  const { found, isLate } = await findJustifications(module, {
    most: mostJustifications,
    isLate: () => workSoFar() > end,
    // What our engine can derive it cuts down quickly; few axioms are left for the slower one to look at.
    shrink: async axioms => minimalPart((await minimalPart(axioms, derives)) ?? axioms, follows),
  })
  const justifications: Justification[] = []
  for (const justification of found)
    justifications.push(isLaconic ? await laconic(justification, follows) : justification)
  const isUnread = (axiom: OwlAxiom) =>
    beyondAll.has(axiom.type) || (isUnsure && !(askKonclude && isKnownToKonclude(axiom)))
  return {
    justifications: isLaconic ? different(justifications) : justifications,
    isLate,
    leftOut: outside(module).filter(isUnread),
  }
}

/** Does not ask again what an earlier answer tells: more axioms never make a statement follow less. */
function remembering(follows: Follows): Follows {
  const enough: ReadonlySet<OwlAxiom>[] = []
  const tooFew: ReadonlySet<OwlAxiom>[] = []
  return async axioms => {
    const asked = new Set(axioms)
    if (enough.some(known => [...known].every(axiom => asked.has(axiom)))) return true
    if (tooFew.some(known => axioms.every(axiom => known.has(axiom)))) return false
    const answer = await follows(axioms)
    ;(answer ? enough : tooFew).push(asked)
    return answer
  }
}

/** Two reasons may be one when only what matters is left of them. */
function different(justifications: readonly Justification[]): Justification[] {
  const seen = new Set<string>()
  return justifications.filter(justification => {
    const key = justification
      .map(axiom => JSON.stringify(axiom))
      .sort()
      .join()
    return !seen.has(key) && seen.add(key)
  })
}
