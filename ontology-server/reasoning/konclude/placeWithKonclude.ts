/*
 * Completes an answer about where an expression lies by putting the open questions to an inquiry.
 * Two sets of groups, those above and those below the expression, start from the answer and are
 * closed over the taxonomy. They are handed to the search as what is found, and read again once it
 * is done. Individuals come after that, and the nearest classes and direct instances are worked
 * out last, since they depend on the full sets.
 */
import type { ClassExpression, OwlAxiom } from "../../owl/axioms.ts"
import { owl } from "../../owl/vocabulary.ts"
import type { Conclusions, QueryAnswer } from "../ReasoningEngine.ts"
import { BOTTOM, type Taxonomy, TOP } from "../Taxonomy.ts"
import type { Inquiry } from "./Inquiry.ts"
import { allAbove } from "./openStatements.ts"

/** Has Konclude look at every class and individual that our engine could not put in relation to an expression. */
export async function placeWithKonclude(
  { classes, individuals }: Conclusions,
  answer: QueryAnswer,
  expression: ClassExpression,
  inquiry: Inquiry,
): Promise<QueryAnswer> {
  const isBelow = (superClass: ClassExpression): OwlAxiom => ({
    type: "SubClassOf",
    subClass: expression,
    superClass,
  })
  const isAbove = (subClass: ClassExpression): OwlAxiom => ({
    type: "SubClassOf",
    subClass,
    superClass: expression,
  })
  // Compared with undefined because a group number may be 0.
  const known = answer.equivalent === undefined ? [] : [answer.equivalent]
  const above = allAbove(classes, [TOP, ...known, ...answer.directSuperclasses])
  const below = allBelow(classes, [BOTTOM, ...known, ...answer.directSubclasses])
  // Asks first whether the expression holds nothing or everything. The two statements are kept, as
  // the result is looked up with the same objects.
  const ends = [isBelow(owl("Nothing")), isAbove(owl("Thing"))] as const
  const isEnd = await inquiry.whichFollow(ends)
  // What holds nothing lies below every class that the bottom has above it. The bottom is then in
  // both sets, which makes it the equivalent.
  if (isEnd.has(ends[0])) for (const group of allAbove(classes, [BOTTOM])) above.add(group)
  if (isEnd.has(ends[1])) for (const group of allBelow(classes, [TOP])) below.add(group)
  // What belongs to a class is nothing that does not.
  const denied = new Set(groupsDeniedBy(expression, classes))
  // For "not a cat", the cats and all classes below them are left out, as only an empty class
  // could lie below both.
  const isExcluded = (group: number) => [...allAbove(classes, [group])].some(each => denied.has(each))
  await inquiry.search([
    { taxonomy: classes, direction: "down", found: above, statement: isBelow },
    { taxonomy: classes, direction: "up", found: below, statement: isAbove, isExcluded },
  ])

  const numbers = Array.from({ length: individuals.size }, (_, number) => number)
  const instances = new Set(answer.instances)
  // Somebody with a type below a denied class cannot belong either, so there is no need to ask.
  const open = numbers.filter(
    number => !instances.has(number) && !individuals.directTypes(number).some(isExcluded),
  )
  const belongs = open.map((number): OwlAxiom => {
    return { type: "ClassAssertion", class: expression, individual: individuals.members(number)[0]! }
  })
  const belong = await inquiry.whichFollow(belongs)
  // Positions in both lists correspond, so the index leads from a statement back to its
  // individual.
  for (const [index, number] of open.entries()) if (belong.has(belongs[index]!)) instances.add(number)

  // A group both above and below the expression means the same as it does.
  const equivalent = [...above].find(group => below.has(group))
  // Keeps a group unless one nearer to the expression is in the set too. The equivalent does not
  // count as nearer, or its own parents and children would all drop out.
  const nearest = (groups: ReadonlySet<number>, nearer: (group: number) => Int32Array) =>
    Int32Array.from(groups).filter(
      group =>
        group !== equivalent && !nearer(group).some(other => other !== equivalent && groups.has(other)),
    )
  const hasSmallerType = (number: number) =>
    [...allAbove(classes, individuals.directTypes(number))].some(
      group => group !== equivalent && below.has(group),
    )
  // Going through the numbers again puts the instances in ascending order, whatever order they
  // were added in.
  const found = Int32Array.from(numbers.filter(number => instances.has(number)))
  return {
    ...(equivalent !== undefined && { equivalent }),
    directSuperclasses: nearest(above, group => classes.children(group)),
    directSubclasses: nearest(below, group => classes.parents(group)),
    instances: found,
    directInstances: found.filter(number => !hasSmallerType(number)),
    isComplete: !inquiry.isCut,
  }
}

/**
 * Only the complement of a named class in the taxonomy denies a group; anything else excludes
 * nothing.
 */
function groupsDeniedBy(expression: ClassExpression, classes: Taxonomy): readonly number[] {
  if (typeof expression === "string" || expression.type !== "ObjectComplementOf") return []
  const { operand } = expression
  const group = typeof operand === "string" ? classes.groupOf(operand) : undefined
  return group === undefined ? [] : [group]
}

function allBelow(taxonomy: Taxonomy, groups: Iterable<number>): Set<number> {
  const found = new Set(groups)
  // A set being iterated also visits what is added meanwhile, so this gets to the bottom, and ends
  // because no group is added twice.
  for (const group of found) for (const child of taxonomy.children(group)) found.add(child)
  return found
}
