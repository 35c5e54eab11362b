import type { ClassExpression, Iri, OwlAxiom } from "../../owl/axioms.ts"
import type { Ontology } from "../../owl/Ontology.ts"
import { owl } from "../../owl/vocabulary.ts"
import { inSlices } from "../../timeSlices.ts"
import type { Possibilities } from "../Possibilities.ts"
import type { Conclusions } from "../ReasoningEngine.ts"
import { BOTTOM, TOP } from "../Taxonomy.ts"
import { affectedBy } from "./affectedBy.ts"
import { type Inquiry, mostQuestions } from "./Inquiry.ts"
import { inGroups } from "./inGroups.ts"
import { allAbove, openEqualities, openStatements } from "./openStatements.ts"

/** With more pairs of individuals it is only found out that two names mean the same where Konclude itself says so. */
const mostPairs = 2000

const contradiction = subClass(owl("Thing"), owl("Nothing"))

/** So many questions are asked one by one. */
const few = 3

/**
 * Has Konclude look for what our engine could not derive. The engine takes what is confirmed as if it were stated, and builds the
 * hierarchies anew, until there can be an exception to everything that could still follow. What does not hold in one of the worlds
 * is not asked about.
 */
export async function findMissing(
  conclusions: Conclusions,
  axioms: Iterable<OwlAxiom>,
  inquiry: Inquiry,
  classify: (confirmed: readonly OwlAxiom[]) => Promise<Conclusions>,
  worlds: readonly Possibilities[] = [],
): Promise<Conclusions> {
  const affected = affectedBy(conclusions.outside, axioms)
  const needless = new AbortController()
  let proposed: ReturnType<Inquiry["proposed"]> | undefined
  let current = conclusions
  for (let round = 0; ; round++) {
    const isAffected = (name: Iri) => !affected || affected.has(name)
    const statements = await inSlices(openStatements(current, worlds, isAffected))
    const equalities = openEqualities(current, worlds)
    const known = inquiry.confirmed.length
    if (worlds.length === 0 && statements.length + equalities.length === 0) {
      // No question would show it.
      return (await inquiry.whichFollow([contradiction])).size > 0 ? classify(inquiry.confirmed) : current
    }
    if (worlds.length > 0 && statements.length <= few && equalities.length === 0) {
      await Promise.all(statements.map(statement => inquiry.whichFollow([statement])))
      if (inquiry.confirmed.length === known) {
        needless.abort(new Error("The rest was asked about."))
        return current
      }
      current = await classify(inquiry.confirmed)
      continue
    }
    // It takes longest, and often something is missing.
    proposed ??= inquiry.proposed(needless.signal)
    proposed.catch(() => {})
    const groups = inGroups(statements, current.classes, conclusions.outside)
    const areSettled = await Promise.all([
      ...groups.map(group => inquiry.noneFollows(group)),
      inquiry.noneFollows([], equalities.length > 0 ? [different(equalities)] : []),
    ])
    const open = groups.filter((_, index) => !areSettled[index])
    const areAllDifferent = areSettled.at(-1)
    const isWhole = statements.length <= mostQuestions
    if (isWhole && areSettled.every(isSettled => isSettled)) {
      needless.abort(new Error("Nothing was missing."))
      return current
    }
    if (round === 0) {
      // Where there is a world or can be exceptions, there is no contradiction.
      const mayContradict = worlds.length === 0 && open.length === groups.length
      if (mayContradict && (await inquiry.whichFollow([contradiction])).size > 0) {
        needless.abort(new Error("Everything follows."))
        return classify(inquiry.confirmed)
      }
      const isOpen = (statement: OwlAxiom) => worlds.every(world => world.mayFollow(statement))
      await inquiry.whichFollow(beyond(current, await proposed).filter(isOpen), "all")
    }
    if (inquiry.confirmed.length === known) {
      const pairs = equalities.flatMap(pairsOf)
      const canCompare = pairs.length < mostPairs
      if (!areAllDifferent && canCompare) open.push(pairs)
      await Promise.all(open.map(group => inquiry.whichFollow(group, "some")))
      if (!isWhole || (!areAllDifferent && !canCompare)) inquiry.isCut = true
    }
    if (inquiry.confirmed.length === known) return current
    current = await classify(inquiry.confirmed)
    if (!current.isConsistent) return current
  }
}

function different(groups: readonly (readonly Iri[])[]): OwlAxiom {
  return { type: "DifferentIndividuals", individuals: groups.flat() }
}

function namesOf(individuals: Conclusions["individuals"]): Iri[] {
  return Array.from({ length: individuals.size }, (_, number) => individuals.members(number)[0]!)
}

function pairsOf(names: readonly Iri[]): OwlAxiom[] {
  return names.flatMap((one, index) =>
    names.slice(index + 1).map((other): OwlAxiom => ({ type: "SameIndividual", individuals: [one, other] })),
  )
}

/** What Konclude itself says beyond our conclusions. */
function beyond({ classes, individuals }: Conclusions, proposed: Ontology): OwlAxiom[] {
  const found: OwlAxiom[] = []
  const propose = (lower: unknown, upper: unknown) => {
    if (typeof lower !== "string" || typeof upper !== "string") return
    const [below, above] = [classes.groupOf(lower), classes.groupOf(upper)]
    if (below === undefined || above === undefined || above === TOP || below === BOTTOM || below === above)
      return
    if (!classes.ancestors(below).has(above)) found.push(subClass(lower, upper))
  }
  for (const { subClass, superClass } of proposed.axioms("SubClassOf")) propose(subClass, superClass)
  for (const { classes: same } of proposed.axioms("EquivalentClasses")) {
    // In a circle: everything else follows.
    for (const [index, one] of same.entries()) propose(one, same[(index + 1) % same.length])
    if (same.includes(owl("Nothing"))) for (const one of same) propose(one, owl("Nothing"))
  }
  const types = namesOf(individuals).map((_, number) =>
    allAbove(classes, individuals.directTypes(number)).add(TOP),
  )
  for (const { class: type, individual } of proposed.axioms("ClassAssertion")) {
    const [group, number] = [classes.groupOf(String(type)), individuals.numberOf(individual)]
    if (group === undefined || number === undefined || types[number]!.has(group)) continue
    found.push({ type: "ClassAssertion", class: type, individual })
  }
  return found
}

function subClass(subClass: ClassExpression, superClass: ClassExpression): OwlAxiom {
  return { type: "SubClassOf", subClass, superClass }
}
