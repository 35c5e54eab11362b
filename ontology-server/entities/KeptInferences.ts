import type { Iri } from "../owl/axioms.ts"
import { ReasonedOntology } from "../reasoning/ReasonedOntology.ts"
import type { Conclusions } from "../reasoning/ReasoningEngine.ts"
import { BOTTOM, TOP } from "../reasoning/Taxonomy.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"

/** What a finished classification of the ontology as it stands adds to the records of its entities; nothing without one. */
export class KeptInferences {
  readonly #conclusions: Conclusions | undefined

  constructor(open: OpenOntology) {
    const conclusions = ReasonedOntology.of(open)?.kept()?.conclusions
    if (conclusions?.isConsistent) this.#conclusions = conclusions
  }

  isUnsatisfiable(classIri: Iri): boolean {
    return this.#conclusions?.classes.groupOf(classIri) === BOTTOM
  }

  /** All named individuals that belong to a class. */
  instancesOf(classIri: Iri): Iri[] {
    const { classes, individuals } = this.#conclusions ?? {}
    const group = classes?.groupOf(classIri)
    if (!classes || !individuals || group === undefined || group === BOTTOM) return []
    const below = classes.descendants(group).add(group)
    const found: Iri[] = []
    for (let number = 0; number < individuals.size; number++)
      if (group === TOP || individuals.directTypes(number).some(type => below.has(type)))
        found.push(...individuals.members(number).filter(isNamed))
    return found
  }

  /** All named classes that an individual belongs to. */
  classesOf(individual: Iri): Iri[] {
    const { classes, individuals } = this.#conclusions ?? {}
    const number = individuals?.numberOf(individual)
    if (!classes || !individuals || number === undefined) return []
    const groups = new Set(individuals.directTypes(number))
    for (const group of groups) for (const parent of classes.parents(group)) groups.add(parent)
    return [...groups].flatMap(group => classes.members(group))
  }
}

function isNamed(individual: Iri): boolean {
  return !individual.startsWith("_:")
}
