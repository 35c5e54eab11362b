/*
 * Turns the numbers with which a reasoner answers a query into sorted lists of named classes and
 * individuals. Direct relations come straight from the answer, while the wider ones are followed
 * through the taxonomy from the direct ones. The numbers are then looked up as entries, sorted and
 * cut down to IRI, label and type. All lists share one time slicer, so that a large answer does
 * not hold up the server.
 */
import type { DlQueryResult, DlQueryType, NamedEntity } from "../../protocol/routes/reasoning.ts"
import { owl } from "../owl/vocabulary.ts"
import type { Conclusions, QueryAnswer } from "../reasoning/ReasoningEngine.ts"
import { BOTTOM, TOP } from "../reasoning/Taxonomy.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import { sortInSlices, timeSlices } from "../timeSlices.ts"
import { compareEntries, type Entry } from "./InferredHierarchy.ts"
import { hierarchiesOf } from "./reasoningRecords.ts"

/** The entities that a query has found, by relation in the order asked for. */
export async function dlQueryResults(
  open: NamedOntology,
  conclusions: Conclusions,
  answer: QueryAnswer,
  types: readonly DlQueryType[],
): Promise<DlQueryResult["results"]> {
  const { classes: taxonomy, individuals } = conclusions
  const { classes } = hierarchiesOf(open, conclusions)
  const { equivalent, directSuperclasses, directSubclasses, instances, directInstances } = answer
  const pause = timeSlices()
  const list = async (
    numbers: Iterable<number>,
    type: Found["type"],
    entriesOf: (number: number) => readonly Entry[],
  ): Promise<Found[]> => {
    const entries: Entry[] = []
    for (const number of numbers) {
      entries.push(...entriesOf(number))
      if (pause.isDue) await pause.take()
    }
    const sorted = await sortInSlices(entries, compareEntries, pause)
    return sorted.map(({ iri, label }) => ({ iri, label, type }))
  }
  const classesIn = (groups: Iterable<number>) => list(groups, "class", group => classes.members(group))
  // A number can stand for several individuals; those without a name of their own, whose IRI
  // begins with "_:", are left out.
  const individualsIn = (numbers: Iterable<number>) =>
    list(numbers, "individual", number =>
      classes.entries(individuals.members(number).filter(iri => !iri.startsWith("_:"))),
    )
  /** The ends of the hierarchy are an answer only to what means the same as they do. */
  const end = equivalent === TOP ? "Thing" : equivalent === BOTTOM ? "Nothing" : undefined
  // These are functions so that only the relations asked for are worked out.
  const finders: Readonly<Record<DlQueryType, () => Promise<Found[]>>> = {
    directSuperclasses: () => classesIn(directSuperclasses),
    superclasses: () => classesIn(allFrom(directSuperclasses, group => taxonomy.parents(group))),
    equivalentClasses: async () => [
      ...(end ? [{ iri: owl(end), label: `owl:${end}`, type: "class" as const }] : []),
      ...(equivalent === undefined ? [] : await classesIn([equivalent])),
    ],
    directSubclasses: () => classesIn(withoutBottom(directSubclasses)),
    subclasses: () => classesIn(withoutBottom(allFrom(directSubclasses, group => taxonomy.children(group)))),
    instances: () => individualsIn(instances),
    directInstances: () => individualsIn(directInstances),
  }
  const results: Partial<Record<DlQueryType, Found[]>> = {}
  // One after the other, which keeps the results in the order of the types.
  for (const type of types) results[type] = await finders[type]()
  return results
}

type Found = NamedEntity & { readonly type: "class" | "individual" }

/** The groups and all that lie beyond them. */
function allFrom(groups: Iterable<number>, next: (group: number) => Iterable<number>): Set<number> {
  // A Set also goes through what is added during the loop, and adds nothing twice, so this ends
  // even on a cycle. From {3}, with 2 above 3 and 1 above 2, it grows to {3, 2, 1}; the groups at
  // the start stay in.
  const found = new Set(groups)
  for (const group of found) for (const further of next(group)) found.add(further)
  return found
}

/** What can have no members lies below every class; nobody asks for that. */
function withoutBottom(groups: Iterable<number>): number[] {
  return [...groups].filter(group => group !== BOTTOM)
}
