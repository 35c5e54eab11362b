import type { DlQueryAnswer, DlQueryType, NamedEntity } from "../../protocol/routes/reasoning.ts"
import type { Iri } from "../owl/axioms.ts"
import { owl } from "../owl/vocabulary.ts"
import type { Conclusions, QueryAnswer } from "../reasoning/ReasoningEngine.ts"
import { BOTTOM, TOP } from "../reasoning/Taxonomy.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { InferredHierarchy } from "./InferredHierarchy.ts"

/** The entities that a query has found, by relation in the order asked for. */
export async function dlQueryResults(
  open: OpenOntology,
  { classes, individuals }: Conclusions,
  answer: QueryAnswer,
  types: readonly DlQueryType[],
): Promise<DlQueryAnswer["results"]> {
  const labels = new InferredHierarchy(classes, open.names)
  const { equivalent, directSuperclasses, directSubclasses, instances, directInstances } = answer
  const membersOf = (groups: Iterable<number>): Iri[] => [...groups].flatMap(group => classes.members(group))
  const classesIn = (groups: Iterable<number>) => entries(labels.named(membersOf(groups)), "class")
  const individualsIn = (numbers: Iterable<number>) =>
    entries(
      labels.named(
        [...numbers].flatMap(number => individuals.members(number).filter(iri => !iri.startsWith("_:"))),
      ),
      "individual",
    )
  const withAll = (groups: Int32Array, further: (group: number) => Iterable<number>) =>
    new Set([...groups, ...[...groups].flatMap(group => [...further(group)])])
  /** The ends of the hierarchy are an answer only to what means the same as they do. */
  const end = equivalent === TOP ? [owl("Thing")] : equivalent === BOTTOM ? [owl("Nothing")] : []
  const finders: Readonly<Record<DlQueryType, () => Entry[]>> = {
    directSuperclasses: () => classesIn(directSuperclasses),
    superclasses: () => classesIn(withAll(directSuperclasses, group => classes.ancestors(group))),
    equivalentClasses: () => [
      ...entries(
        end.map(iri => ({ iri, label: `owl:${open.names.label(iri)}` })),
        "class",
      ),
      ...(equivalent === undefined ? [] : classesIn([equivalent])),
    ],
    directSubclasses: () => classesIn(withoutBottom(directSubclasses)),
    subclasses: () =>
      classesIn(withoutBottom(withAll(directSubclasses, group => classes.descendants(group)))),
    instances: () => individualsIn(instances),
    directInstances: () => individualsIn(directInstances),
  }
  return Object.fromEntries(types.map(type => [type, finders[type]()]))
}

type Entry = NamedEntity & { readonly type: "class" | "individual" }

function entries(entities: readonly NamedEntity[], type: Entry["type"]): Entry[] {
  return entities.map(entity => ({ ...entity, type }))
}

/** What can have no members lies below every class; nobody asks for that. */
function withoutBottom(groups: Iterable<number>): number[] {
  return [...groups].filter(group => group !== BOTTOM)
}
