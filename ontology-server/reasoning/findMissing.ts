import type { ClassExpression, Iri, OwlAxiom } from "../owl/axioms.ts"
import { owl } from "../owl/vocabulary.ts"
import { Inquiry, type Search } from "./Inquiry.ts"
import { joined, type Konclude, type KoncludeOptions } from "./Konclude.ts"
import { mentions } from "./mentions.ts"
import type { Conclusions } from "./ReasoningEngine.ts"
import { BOTTOM, type Taxonomy, TOP } from "./Taxonomy.ts"

export interface Missing {
  /** What follows as well. */
  readonly statements: readonly OwlAxiom[]
  /** Nothing else is missing. */
  readonly isComplete: boolean
}

/**
 * Has Konclude find what our engine could not derive: it is asked about every statement that could still follow. In a
 * large ontology these are too many; there it confirms what its own classification proposes, which overlooks some.
 */
export async function findMissing(
  conclusions: Conclusions,
  axioms: Iterable<OwlAxiom>,
  konclude: Konclude,
  options: KoncludeOptions,
): Promise<Missing> {
  const inquiry = new Inquiry(axioms, konclude, options)
  const [isInconsistent] = await inquiry.ask([subClass(owl("Thing"), owl("Nothing"))])
  if (isInconsistent) return { statements: inquiry.confirmed, isComplete: true }
  await askAboutClasses(conclusions, axioms, inquiry)
  await askAboutProperties(conclusions, inquiry)
  await askAboutIndividuals(conclusions, axioms, inquiry)
  if (!inquiry.isCut) return { statements: inquiry.confirmed, isComplete: true }
  const proposed = await proposals(conclusions, axioms, konclude, options)
  const answers = await konclude.confirm(axioms, proposed, options)
  const statements = [...inquiry.confirmed, ...proposed.filter((_, index) => answers[index])]
  return { statements, isComplete: false }
}

async function askAboutClasses({ classes }: Conclusions, axioms: Iterable<OwlAxiom>, inquiry: Inquiry) {
  const named = [...namedGroups(classes)]
  const ends = await inquiry.ask(
    named.flatMap(([, name]) => [subClass(name, owl("Nothing")), subClass(owl("Thing"), name)]),
  )
  const excluded = exclusions(classes, axioms)
  const searches = named
    .filter((_, index) => !ends[index * 2])
    .map(([group, name]): Search => {
      const found = classes.ancestors(group).add(group)
      const isExcluded = (other: number) => excluded(found, other)
      return { found, statement: above => subClass(name, above), isExcluded }
    })
  await inquiry.search(classes, "down", searches)
}

async function askAboutProperties({ objectProperties, dataProperties }: Conclusions, inquiry: Inquiry) {
  const kinds = [
    { properties: objectProperties, type: "SubObjectPropertyOf" },
    { properties: dataProperties, type: "SubDataPropertyOf" },
  ] as const
  for (const { properties, type } of kinds)
    await inquiry.search(
      properties,
      "down",
      [...namedGroups(properties)].map(([group, subProperty]) => ({
        found: properties.ancestors(group).add(group),
        statement: superProperty => ({ type, subProperty, superProperty }),
      })),
    )
}

async function askAboutIndividuals(
  { classes, individuals }: Conclusions,
  axioms: Iterable<OwlAxiom>,
  inquiry: Inquiry,
) {
  const excluded = exclusions(classes, axioms)
  const names = Array.from({ length: individuals.size }, (_, number) => individuals.members(number)[0]!)
  const searches = names.map((individual, number): Search => {
    const found = allAbove(classes, individuals.directTypes(number)).add(TOP)
    return {
      found,
      statement: type => ({ type: "ClassAssertion", class: type, individual }),
      isExcluded: other => excluded(found, other),
    }
  })
  await inquiry.search(classes, "down", searches)
  if (mayBeSame(axioms))
    await inquiry.ask(
      names.flatMap((one, index) =>
        names
          .slice(index + 1)
          .map((other): OwlAxiom => ({ type: "SameIndividual", individuals: [one, other] })),
      ),
    )
}

/** Tells whether what lies below some groups cannot lie below another one, because they are stated to be disjoint. */
function exclusions(classes: Taxonomy, axioms: Iterable<OwlAxiom>) {
  const disjoint = new Map<number, Set<number>>()
  for (const axiom of axioms) {
    if (axiom.type !== "DisjointClasses" && axiom.type !== "DisjointUnion") continue
    const groups = axiom.classes.flatMap(member =>
      typeof member === "string" ? (classes.groupOf(member) ?? []) : [],
    )
    for (const group of groups) {
      const others = disjoint.get(group) ?? new Set()
      for (const other of groups) if (other !== group) others.add(other)
      disjoint.set(group, others)
    }
  }
  return (found: ReadonlySet<number>, other: number): boolean => {
    const above = [other, ...classes.ancestors(other)]
    return above.some(group => [...(disjoint.get(group) ?? [])].some(each => found.has(each)))
  }
}

const equating: ReadonlySet<string> = new Set([
  "FunctionalObjectProperty",
  "InverseFunctionalObjectProperty",
  "SameIndividual",
  "ObjectOneOf",
  "ObjectHasValue",
  "ObjectMaxCardinality",
  "ObjectExactCardinality",
])

/** Whether anything could make two names stand for one individual. */
function mayBeSame(axioms: Iterable<OwlAxiom>): boolean {
  for (const axiom of axioms) if (mentions(axiom, equating)) return true
  return false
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
    const name = `urn:question:individual-${number}`
    standIns.set(name, number)
    const individual: ClassExpression = {
      type: "ObjectOneOf",
      individuals: [individuals.members(number)[0]!],
    }
    definitions.push({ type: "EquivalentClasses", classes: [name, individual] })
  }
  const found = await konclude.classify(joined(axioms, definitions), options)
  const proposed: OwlAxiom[] = []
  const propose = (lower: unknown, upper: unknown) => {
    if (typeof lower !== "string" || typeof upper !== "string") return
    const above = classes.groupOf(upper)
    if (above === undefined || above === TOP) return
    const number = standIns.get(lower)
    if (number !== undefined) {
      if (!allAbove(classes, individuals.directTypes(number)).has(above))
        proposed.push({ type: "ClassAssertion", class: upper, individual: individuals.members(number)[0]! })
      return
    }
    const below = classes.groupOf(lower)
    if (below === undefined || below === BOTTOM || below === above) return
    if (!classes.ancestors(below).has(above)) proposed.push(subClass(lower, upper))
  }
  for (const { subClass, superClass } of found.axioms("SubClassOf")) propose(subClass, superClass)
  for (const { classes: same } of found.axioms("EquivalentClasses")) {
    // In a circle: everything else follows.
    for (const [index, one] of same.entries()) propose(one, same[(index + 1) % same.length])
    if (same.includes(owl("Nothing"))) for (const one of same) propose(one, owl("Nothing"))
  }
  return proposed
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
