import type { ClassExpression, Iri, OwlAxiom } from "../owl/axioms.ts"
import { owl } from "../owl/vocabulary.ts"
import { joined, type Konclude, type KoncludeOptions } from "./Konclude.ts"
import type { Conclusions } from "./ReasoningEngine.ts"
import { BOTTOM, type Taxonomy, TOP } from "./Taxonomy.ts"

export interface Missing {
  /** What follows as well. */
  readonly statements: readonly OwlAxiom[]
  /** Every statement was asked about, so nothing else is missing. */
  readonly isComplete: boolean
}

/** So many questions are answered within seconds. */
export const mostQuestions = 3000

/**
 * Has Konclude find what our engine could not derive. In a small ontology it is asked about every single statement; in a
 * larger one about those that its own classification proposes, some of which it overlooks.
 */
export async function findMissing(
  conclusions: Conclusions,
  axioms: Iterable<OwlAxiom>,
  konclude: Konclude,
  options: KoncludeOptions,
): Promise<Missing> {
  const contradiction = subClass(owl("Thing"), owl("Nothing"))
  if ((await konclude.confirm(axioms, [contradiction], options))[0])
    return { statements: [contradiction], isComplete: true }
  const every = firstOf(undecided(conclusions), mostQuestions + 1)
  const isComplete = every.length <= mostQuestions
  const questions = isComplete ? every : await proposals(conclusions, axioms, konclude, options)
  const answers = await konclude.confirm(axioms, questions, options)
  return { statements: questions.filter((_, index) => answers[index]), isComplete }
}

/** Everything that could still follow. */
function* undecided({
  classes,
  objectProperties,
  dataProperties,
  individuals,
}: Conclusions): Generator<OwlAxiom> {
  yield* missingBetween(classes, subClass)
  yield* missingBetween(objectProperties, (subProperty, superProperty) => ({
    type: "SubObjectPropertyOf",
    subProperty,
    superProperty,
  }))
  yield* missingBetween(dataProperties, (subProperty, superProperty) => ({
    type: "SubDataPropertyOf",
    subProperty,
    superProperty,
  }))
  for (let number = 0; number < individuals.size; number++) {
    const [individual] = individuals.members(number)
    if (individual === undefined) continue
    const types = allAbove(classes, individuals.directTypes(number))
    for (const [group, type] of namedGroups(classes))
      if (!types.has(group)) yield { type: "ClassAssertion", class: type, individual }
    for (let other = number + 1; other < individuals.size; other++) {
      const [second] = individuals.members(other)
      if (second !== undefined) yield { type: "SameIndividual", individuals: [individual, second] }
    }
  }
}

function* missingBetween(taxonomy: Taxonomy, below: (one: Iri, other: Iri) => OwlAxiom): Generator<OwlAxiom> {
  const [top] = taxonomy.members(TOP)
  const [bottom] = taxonomy.members(BOTTOM)
  for (const [group, name] of namedGroups(taxonomy)) {
    if (bottom !== undefined) yield below(name, bottom)
    if (top !== undefined) yield below(top, name)
    const above = taxonomy.ancestors(group)
    for (const [other, otherName] of namedGroups(taxonomy))
      if (other !== group && !above.has(other)) yield below(name, otherName)
  }
}

/** What Konclude's own classification says beyond ours. */
async function proposals(
  { classes, individuals }: Conclusions,
  axioms: Iterable<OwlAxiom>,
  konclude: Konclude,
  options: KoncludeOptions,
): Promise<OwlAxiom[]> {
  const standIns = new Map<Iri, number>()
  const definitions: OwlAxiom[] = []
  for (let number = 0; number < individuals.size; number++) {
    const [individual] = individuals.members(number)
    if (individual === undefined) continue
    const name = `urn:question:individual-${number}`
    standIns.set(name, number)
    definitions.push(subClass(name, { type: "ObjectOneOf", individuals: [individual] }))
    definitions.push(subClass({ type: "ObjectOneOf", individuals: [individual] }, name))
  }
  const found = await konclude.classify(joined(axioms, definitions), options)
  const proposed: OwlAxiom[] = []
  const propose = (lower: unknown, upper: unknown) => {
    if (typeof lower !== "string" || typeof upper !== "string" || standIns.has(upper)) return
    const group = classes.groupOf(upper)
    const number = standIns.get(lower)
    if (number !== undefined) {
      const [individual = ""] = individuals.members(number)
      if (group !== undefined && !allAbove(classes, individuals.directTypes(number)).has(group))
        proposed.push({ type: "ClassAssertion", class: upper, individual })
      return
    }
    const below = classes.groupOf(lower)
    if (below === undefined || group === undefined || below === group || below === BOTTOM || group === TOP)
      return
    if (!classes.ancestors(below).has(group)) proposed.push(subClass(lower, upper))
  }
  for (const { subClass, superClass } of found.axioms("SubClassOf")) propose(subClass, superClass)
  for (const { classes } of found.axioms("EquivalentClasses")) {
    // In a circle: everything else follows.
    for (const [index, one] of classes.entries()) propose(one, classes[(index + 1) % classes.length])
    if (classes.includes(owl("Nothing"))) for (const one of classes) propose(one, owl("Nothing"))
  }
  return proposed
}

/** Groups other than top and bottom, each with one of its names. */
export function* namedGroups(taxonomy: Taxonomy): Generator<readonly [number, Iri]> {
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

function firstOf<Item>(items: Iterable<Item>, most: number): Item[] {
  const found: Item[] = []
  for (const item of items) {
    if (found.length === most) break
    found.push(item)
  }
  return found
}
