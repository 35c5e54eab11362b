import type { ClassExpression, Iri, OwlAxiom } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { owl } from "../owl/vocabulary.ts"
import { affectedBy } from "./affectedBy.ts"
import { type Inquiry, nextQuestions, type Search } from "./Inquiry.ts"
import { inGroups } from "./inGroups.ts"
import type { Conclusions } from "./ReasoningEngine.ts"
import { BOTTOM, type Taxonomy, TOP } from "./Taxonomy.ts"

/** With more individuals it is only found out that two names mean the same where Konclude itself says so. */
const mostPairs = 2000

/**
 * Has Konclude look for what our engine could not derive. The engine takes what is confirmed as if it were stated, and builds the
 * hierarchies anew, until there can be an exception to everything that could still follow.
 */
export async function findMissing(
  conclusions: Conclusions,
  axioms: Iterable<OwlAxiom>,
  inquiry: Inquiry,
  classify: (confirmed: readonly OwlAxiom[]) => Promise<Conclusions>,
): Promise<Conclusions> {
  const affected = affectedBy(conclusions.outside, axioms)
  // It takes longest, and often something is missing.
  const needless = new AbortController()
  const proposed = inquiry.proposed(needless.signal)
  proposed.catch(() => {})
  let current = conclusions
  for (let round = 0; ; round++) {
    const statements = openStatements(current, name => !affected || affected.has(name))
    const names = namesOf(current.individuals)
    const areDifferent: OwlAxiom[] =
      names.length > 1 ? [{ type: "DifferentIndividuals", individuals: names }] : []
    const groups = inGroups(statements, current.classes, conclusions.outside)
    const areSettled = await Promise.all([
      ...groups.map(group => inquiry.noneFollows(group)),
      inquiry.noneFollows([], areDifferent),
    ])
    const open = groups.filter((_, index) => !areSettled[index])
    const areAllDifferent = areSettled.at(-1)
    if (areSettled.every(isSettled => isSettled)) {
      needless.abort(new Error("Nothing was missing."))
      return current
    }
    const known = inquiry.confirmed.length
    if (round === 0) {
      const contradiction = subClass(owl("Thing"), owl("Nothing"))
      // Where there can be exceptions, there is no contradiction.
      if (open.length === groups.length && (await inquiry.whichFollow([contradiction])).size > 0) {
        needless.abort(new Error("Everything follows."))
        return classify(inquiry.confirmed)
      }
      await inquiry.whichFollow(beyond(current, await proposed), "all")
    }
    if (inquiry.confirmed.length === known) {
      const canCompare = names.length * names.length < mostPairs * 2
      if (!areAllDifferent && canCompare) open.push(pairsOf(names))
      await Promise.all(open.map(group => inquiry.whichFollow(group, "some")))
      if (!areAllDifferent && !canCompare) inquiry.isCut = true
    }
    if (inquiry.confirmed.length === known) return current
    current = await classify(inquiry.confirmed)
    if (!current.isConsistent) return current
  }
}

/** What may follow beyond the conclusions, and would have to before anything else could. */
function openStatements(
  { classes, objectProperties, dataProperties, individuals }: Conclusions,
  isOpen: (name: Iri) => boolean,
): OwlAxiom[] {
  const downFrom = (
    taxonomy: Taxonomy,
    groups: Iterable<number>,
    statement: Search["statement"],
  ): Search => ({
    taxonomy,
    direction: "down",
    found: allAbove(taxonomy, groups).add(TOP),
    statement,
    isExcluded: group => !taxonomy.members(group).some(isOpen),
  })
  const below = (name: Iri) => (above: Iri) => subClass(name, above)
  const searches: Search[] = [...namedGroups(classes), [TOP, owl("Thing")] as const].map(([group, name]) =>
    downFrom(classes, [group], below(name)),
  )
  for (let number = 0; number < individuals.size; number++) {
    const individual = individuals.members(number)[0]!
    const types = individuals.directTypes(number)
    searches.push(downFrom(classes, types, type => ({ type: "ClassAssertion", class: type, individual })))
  }
  for (const [properties, type] of [
    [objectProperties, "SubObjectPropertyOf"],
    [dataProperties, "SubDataPropertyOf"],
  ] as const)
    for (const [group, subProperty] of namedGroups(properties))
      searches.push(downFrom(properties, [group], superProperty => ({ type, subProperty, superProperty })))
  return [
    ...(isOpen(owl("Nothing"))
      ? [...namedGroups(classes)].map(([, name]) => subClass(name, owl("Nothing")))
      : []),
    ...searches.flatMap(nextQuestions).map(({ statement }) => statement),
  ]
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

/** Groups other than top and bottom, each with one of its names. */
function* namedGroups(taxonomy: Taxonomy): Generator<readonly [number, Iri]> {
  for (let group = 0; group < taxonomy.size; group++) {
    const [name] = group === TOP || group === BOTTOM ? [] : taxonomy.members(group)
    if (name !== undefined) yield [group, name]
  }
}

/** The groups and everything above them. */
export function allAbove(taxonomy: Taxonomy, groups: Iterable<number>): Set<number> {
  const found = new Set(groups)
  for (const group of found) for (const parent of taxonomy.parents(group)) found.add(parent)
  return found
}

function subClass(subClass: ClassExpression, superClass: ClassExpression): OwlAxiom {
  return { type: "SubClassOf", subClass, superClass }
}
