import type { DlQueryAnswer, DlQueryType, NamedEntity } from "../../protocol/routes/reasoning.ts"
import { owl } from "../owl/vocabulary.ts"
import type { Conclusions, QueryAnswer } from "../reasoning/ReasoningEngine.ts"
import { BOTTOM, TOP } from "../reasoning/Taxonomy.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { inOrder } from "./InferredHierarchy.ts"
import { hierarchiesOf } from "./reasoningRecords.ts"

/** The entities that a query has found, by relation in the order asked for. */
export function dlQueryResults(
  open: OpenOntology,
  conclusions: Conclusions,
  answer: QueryAnswer,
  types: readonly DlQueryType[],
): DlQueryAnswer["results"] {
  const { classes: taxonomy, individuals } = conclusions
  const { classes } = hierarchiesOf(open, conclusions)
  const { equivalent, directSuperclasses, directSubclasses, instances, directInstances } = answer
  const classesIn = (groups: Iterable<number>) =>
    entries(inOrder([...groups].flatMap(group => classes.members(group))), "class")
  const individualsIn = (numbers: Iterable<number>) => {
    const iris = [...numbers].flatMap(number => individuals.members(number))
    return entries(classes.named(iris.filter(iri => !iri.startsWith("_:"))), "individual")
  }
  /** The ends of the hierarchy are an answer only to what means the same as they do. */
  const end = equivalent === TOP ? "Thing" : equivalent === BOTTOM ? "Nothing" : undefined
  const finders: Readonly<Record<DlQueryType, () => Entry[]>> = {
    directSuperclasses: () => classesIn(directSuperclasses),
    superclasses: () => classesIn(allFrom(directSuperclasses, group => taxonomy.parents(group))),
    equivalentClasses: () => [
      ...(end ? entries([{ iri: owl(end), label: `owl:${end}` }], "class") : []),
      ...(equivalent === undefined ? [] : classesIn([equivalent])),
    ],
    directSubclasses: () => classesIn(withoutBottom(directSubclasses)),
    subclasses: () => classesIn(withoutBottom(allFrom(directSubclasses, group => taxonomy.children(group)))),
    instances: () => individualsIn(instances),
    directInstances: () => individualsIn(directInstances),
  }
  return Object.fromEntries(types.map(type => [type, finders[type]()]))
}

type Entry = NamedEntity & { readonly type: "class" | "individual" }

function entries(entities: readonly NamedEntity[], type: Entry["type"]): Entry[] {
  return entities.map(({ iri, label }) => ({ iri, label, type }))
}

/** The groups and all that lie beyond them. */
function allFrom(groups: Iterable<number>, next: (group: number) => Iterable<number>): Set<number> {
  const found = new Set(groups)
  for (const group of found) for (const further of next(group)) found.add(further)
  return found
}

/** What can have no members lies below every class; nobody asks for that. */
function withoutBottom(groups: Iterable<number>): number[] {
  return [...groups].filter(group => group !== BOTTOM)
}
