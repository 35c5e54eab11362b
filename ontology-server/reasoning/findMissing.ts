import type { ClassExpression, Iri, OwlAxiom } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { owl } from "../owl/vocabulary.ts"
import { affectedBy } from "./affectedBy.ts"
import { type Inquiry, nextQuestions, type Search } from "./Inquiry.ts"
import { inGroups } from "./inGroups.ts"
import type { Possibilities } from "./Possibilities.ts"
import type { Conclusions } from "./ReasoningEngine.ts"
import { BOTTOM, type Taxonomy, TOP } from "./Taxonomy.ts"

/** With more pairs of individuals it is only found out that two names mean the same where Konclude itself says so. */
const mostPairs = 2000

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
    const statements = openStatements(current, worlds, name => !affected || affected.has(name))
    const equalities = openEqualities(current, worlds)
    const known = inquiry.confirmed.length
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
    if (areSettled.every(isSettled => isSettled)) {
      needless.abort(new Error("Nothing was missing."))
      return current
    }
    if (round === 0) {
      const contradiction = subClass(owl("Thing"), owl("Nothing"))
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
      if (!areAllDifferent && !canCompare) inquiry.isCut = true
    }
    if (inquiry.confirmed.length === known) return current
    current = await classify(inquiry.confirmed)
    if (!current.isConsistent) return current
  }
}

/** Whether nothing can follow beyond the conclusions. */
export function isAll(conclusions: Conclusions, worlds: readonly Possibilities[]): boolean {
  return (
    worlds.length > 0 &&
    openStatements(conclusions, worlds, () => true).length + openEqualities(conclusions, worlds).length === 0
  )
}

/** What may follow beyond the conclusions, and would have to before anything else could. */
function openStatements(
  { classes, objectProperties, dataProperties, individuals }: Conclusions,
  worlds: readonly Possibilities[],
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
  const all = [
    ...(isOpen(owl("Nothing"))
      ? [...namedGroups(classes)].map(([, name]) => subClass(name, owl("Nothing")))
      : []),
    ...searches.flatMap(nextQuestions).map(({ statement }) => statement),
  ]
  return all.filter(statement => worlds.every(world => world.mayFollow(statement)))
}

/** Individuals that may be the same as others of their group. */
function openEqualities(
  { individuals }: Conclusions,
  worlds: readonly Possibilities[],
): readonly (readonly Iri[])[] {
  return worlds
    .reduce<readonly (readonly Iri[])[]>(
      (groups, world) => groups.flatMap(group => world.mayBeSame(group)),
      [namesOf(individuals)],
    )
    .filter(({ length }) => length > 1)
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
