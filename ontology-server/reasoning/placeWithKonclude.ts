/*
 * Completes an answer by asking Konclude, in a single batch, about all relations it does not have
 * yet. Each question carries a callback that enters its result into the shared sets of groups
 * above, groups below and instances. Only after all answers are in are the nearest classes and
 * direct instances derived from these sets. Without Konclude, with too many questions or after its
 * failure, the old answer is kept and a shortfall may be added.
 */
import type { ClassExpression, OwlAxiom } from "../owl/axioms.ts"
import { owl } from "../owl/vocabulary.ts"
import { allAbove, mostQuestions, namedGroups } from "./findMissing.ts"
import { type Konclude, KoncludeError } from "./Konclude.ts"
import type { Shortfall } from "./ReasonedOntology.ts"
import type { Conclusions, QueryAnswer } from "./ReasoningEngine.ts"
import { BOTTOM, type Taxonomy, TOP } from "./Taxonomy.ts"

export interface Placement {
  /** What the numbers of the answer mean. */
  readonly conclusions: Conclusions
  /** Missing when the ontology is inconsistent. */
  readonly answer?: QueryAnswer
  readonly shortfalls: readonly Shortfall[]
}

/** Has Konclude look at every class and individual that our engine could not put in relation to the expression. */
export async function placeWithKonclude(
  placement: Placement & { readonly answer: QueryAnswer },
  expression: ClassExpression,
  axioms: Iterable<OwlAxiom>,
  konclude: Konclude | undefined,
  signal: AbortSignal,
): Promise<Placement> {
  const { conclusions, answer, shortfalls } = placement
  const { classes, individuals } = conclusions
  // The answer stays as it was; only the list of reasons grows, in a copy.
  const unsure = (shortfall: Shortfall) => ({ ...placement, shortfalls: [...shortfalls, shortfall] })
  if (!konclude) return answer.isComplete ? placement : unsure({ reason: "queryNotUnderstood" })
  // Includes the equivalent group itself, which is therefore in both sets and is found again
  // later.
  const above = allAbove(classes, known(answer.equivalent, answer.directSuperclasses))
  const below = allBelow(classes, known(answer.equivalent, answer.directSubclasses))
  const instances = new Set(answer.instances)
  // Nothing is accepted before Konclude has answered, so a failure leaves no half-filled sets
  // behind.
  const questions: { readonly statement: OwlAxiom; readonly accept: () => void }[] = []
  // A group can bring two questions, one for each direction. Top and bottom are among them, since
  // the expression may hold everything or nothing.
  for (const [group, name] of [
    ...namedGroups(classes),
    [TOP, owl("Thing")],
    [BOTTOM, owl("Nothing")],
  ] as const) {
    if (!above.has(group))
      questions.push({
        statement: { type: "SubClassOf", subClass: expression, superClass: name },
        accept: () => above.add(group),
      })
    if (!below.has(group))
      questions.push({
        statement: { type: "SubClassOf", subClass: name, superClass: expression },
        accept: () => below.add(group),
      })
  }
  for (let number = 0; number < individuals.size; number++) {
    const [individual] = individuals.members(number)
    if (individual !== undefined && !instances.has(number))
      questions.push({
        statement: { type: "ClassAssertion", class: expression, individual },
        accept: () => instances.add(number),
      })
  }
  // Counted before anything is sent: 12 groups and 5 individuals make at most 29 questions. Beyond
  // the limit none is asked, rather than a part of them.
  if (questions.length > mostQuestions) return unsure({ reason: "notAllAsked" })
  try {
    const answers = await konclude.confirm(
      axioms,
      questions.map(({ statement }) => statement),
      { signal },
    )
    // Answers are matched to questions by position, so both lists must keep their order.
    for (const [index, { accept }] of questions.entries()) if (answers[index]) accept()
  } catch (error) {
    // Only failures of Konclude become a shortfall; other errors go on to the caller.
    if (error instanceof KoncludeError) return unsure({ reason: "failed", text: error.message })
    throw error
  }
  const relations = relationsOf(classes, above, below)
  // Belonging to the equivalent class does not make an instance indirect, so that group is taken
  // out.
  const smaller = new Set([...below].filter(group => group !== relations.equivalent))
  return { ...placement, answer: { ...relations, ...instancesOf(conclusions, smaller, instances) } }
}

/**
 * An equivalent group is enough to start from, as its neighbours are reached through the taxonomy.
 */
function known(equivalent: number | undefined, others: Iterable<number>): number[] {
  return equivalent === undefined ? [...others] : [equivalent]
}

function allBelow(taxonomy: Taxonomy, groups: Iterable<number>): Set<number> {
  const found = new Set(groups)
  // Children added during the loop are visited as well, so all depths are covered.
  for (const group of found) for (const child of taxonomy.children(group)) found.add(child)
  return found
}

/** The nearest of all classes above and below. */
function relationsOf(taxonomy: Taxonomy, above: ReadonlySet<number>, below: ReadonlySet<number>) {
  const equivalent = [...above].find(group => below.has(group))
  // If dogs and animals are both above, animals have a child in the set and drop out, while dogs
  // stay. The equivalent is passed over, or it would push out its own neighbours.
  const nearest = (groups: ReadonlySet<number>, nearer: (group: number) => Int32Array) =>
    Int32Array.from(groups).filter(
      group =>
        group !== equivalent && !nearer(group).some(other => other !== equivalent && groups.has(other)),
    )
  return {
    ...(equivalent !== undefined && { equivalent }),
    directSuperclasses: nearest(above, group => taxonomy.children(group)),
    directSubclasses: nearest(below, group => taxonomy.parents(group)),
    isComplete: true,
  }
}

/** Direct ones belong to no smaller class. */
function instancesOf(
  { classes, individuals }: Conclusions,
  smaller: ReadonlySet<number>,
  instances: ReadonlySet<number>,
): Pick<QueryAnswer, "instances" | "directInstances"> {
  // A typed array sorts by number, so 2 comes before 10.
  const all = Int32Array.from(instances).sort()
  return {
    instances: all,
    directInstances: all.filter(number => {
      // Direct types alone would not do: a smaller class may lie anywhere above them.
      const types = allAbove(classes, individuals.directTypes(number))
      return ![...types].some(group => smaller.has(group))
    }),
  }
}
