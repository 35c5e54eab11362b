import type { Iri, OwlAxiom } from "../../owl/axioms.ts"
import { owl } from "../../owl/vocabulary.ts"
import type { Steps } from "../../timeSlices.ts"
import type { Possibilities, Relation } from "../Possibilities.ts"
import type { Conclusions } from "../ReasoningEngine.ts"
import { BOTTOM, type Taxonomy, TOP } from "../Taxonomy.ts"
import { mostQuestions, nextQuestions, type Search } from "./Inquiry.ts"

/** Something that more may be said of. */
interface Subject {
  readonly relation: Relation
  readonly name: Iri
  readonly taxonomy: Taxonomy
  /** What it belongs to. */
  readonly groups: Iterable<number>
  readonly statement: (above: Iri) => OwlAxiom
}

/**
 * What may follow beyond the conclusions: all that holds in each of the worlds. Without any, what would have to follow before anything
 * else could. `isOpen` tells of classes and properties whether more may follow for them.
 */
export function* openStatements(
  conclusions: Conclusions,
  worlds: readonly Possibilities[],
  isOpen: (name: Iri) => boolean,
): Steps<readonly OwlAxiom[]> {
  const found: OwlAxiom[] = []
  for (const subject of subjectsOf(conclusions)) {
    yield
    // So many are never asked about.
    if (found.length > mostQuestions) break
    const { relation, name, taxonomy, groups, statement } = subject
    const known = allAbove(taxonomy, groups).add(TOP)
    const lists = worlds.map(world => world.above(relation, name)).filter(list => list !== undefined)
    const [first, ...others] = lists
    if (first) {
      for (const above of first) {
        const group = taxonomy.groupOf(above)
        if (group === undefined || known.has(group) || !isOpen(above)) continue
        known.add(group)
        if (others.every(list => list.includes(above))) found.push(statement(above))
      }
      continue
    }
    if (relation === "classes" && isOpen(owl("Nothing")) && name !== owl("Thing"))
      found.push(statement(owl("Nothing")))
    const search: Search = {
      taxonomy,
      direction: "down",
      found: known,
      statement,
      isExcluded: group => !taxonomy.members(group).some(isOpen),
    }
    for (const question of nextQuestions(search)) found.push(question.statement)
  }
  return found
}

function* subjectsOf({
  classes,
  objectProperties,
  dataProperties,
  individuals,
}: Conclusions): Generator<Subject> {
  for (const [group, subClass] of [...namedGroups(classes), [TOP, owl("Thing")] as const])
    yield {
      relation: "classes",
      name: subClass,
      taxonomy: classes,
      groups: [group],
      statement: superClass => ({ type: "SubClassOf", subClass, superClass }),
    }
  for (let number = 0; number < individuals.size; number++) {
    const individual = individuals.members(number)[0]!
    yield {
      relation: "types",
      name: individual,
      taxonomy: classes,
      groups: individuals.directTypes(number),
      statement: type => ({ type: "ClassAssertion", class: type, individual }),
    }
  }
  for (const [relation, taxonomy, type] of [
    ["objectProperties", objectProperties, "SubObjectPropertyOf"],
    ["dataProperties", dataProperties, "SubDataPropertyOf"],
  ] as const)
    for (const [group, subProperty] of namedGroups(taxonomy))
      yield {
        relation,
        name: subProperty,
        taxonomy,
        groups: [group],
        statement: superProperty => ({ type, subProperty, superProperty }),
      }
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

/** Individuals that may be the same as others of their group. */
export function openEqualities(
  { individuals }: Conclusions,
  worlds: readonly Possibilities[],
): readonly (readonly Iri[])[] {
  const names = Array.from({ length: individuals.size }, (_, number) => individuals.members(number)[0]!)
  return worlds
    .reduce<readonly (readonly Iri[])[]>(
      (groups, world) => groups.flatMap(group => world.mayBeSame(group)),
      [names],
    )
    .filter(({ length }) => length > 1)
}
