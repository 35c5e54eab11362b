import type { Iri } from "../owl/axioms.ts"
import { owl } from "../owl/vocabulary.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { ClassTree } from "./ClassTree.ts"
import { equivalentRows } from "./classRows.ts"
import { findStated } from "./findStated.ts"
import { KeptInferences } from "./KeptInferences.ts"

/** Up from so many individuals is a shorter way than down from a class near the top of a large hierarchy. */
const few = 1000

interface Instance {
  readonly iri: Iri
  readonly isInferred: boolean
}

/** Individuals and the classes that they belong to, stated and by the class hierarchy. */
export class Instances {
  readonly #open: OpenOntology
  readonly #tree: ClassTree
  readonly #inferences: KeptInferences
  readonly #classes = new Map<Iri, ReadonlySet<Iri>>()

  constructor(open: OpenOntology) {
    this.#open = open
    this.#tree = new ClassTree(open, "closure")
    this.#inferences = new KeptInferences(open)
  }

  /** The named classes that an individual is said to be of; owl:Thing when there is no other. */
  typesOf(individual: Iri): Iri[] {
    const types = findStated(this.#open, "ClassAssertion", "individual", individual)
      .map(({ axiom }) => axiom.class)
      .filter(type => typeof type === "string" && type !== owl("Thing"))
      .map(String)
    return types.length > 0 ? [...new Set(types)] : [owl("Thing")]
  }

  /** Individuals of a class; `isInferred` for those that belong to it only through another class. */
  of(classIri: Iri): Instance[] {
    const stated = this.#stated(classIri)
    const known = new Set(stated.map(({ iri }) => iri))
    const inferred = this.#inferences.instancesOf(classIri).filter(iri => !known.has(iri))
    return inferred.length === 0
      ? stated
      : this.#inOrder(
          new Map([
            ...stated.map(({ iri, isInferred }) => [iri, isInferred] as const),
            ...inferred.map(iri => [iri, true] as const),
          ]),
        )
  }

  #stated(classIri: Iri): Instance[] {
    if (classIri === owl("Thing"))
      return this.#individuals().map(iri => ({ iri, isInferred: !this.typesOf(iri).includes(classIri) }))
    const individuals = this.#individuals()
    if (individuals.length <= few) return this.#among(individuals, classIri)
    const found = new Map<Iri, boolean>()
    for (const type of this.#classesBelow(classIri))
      for (const { axiom } of findStated(this.#open, "ClassAssertion", "class", type))
        if (found.get(axiom.individual) !== false) found.set(axiom.individual, type !== classIri)
    return this.#inOrder(found)
  }

  #inOrder(found: ReadonlyMap<Iri, boolean>): Instance[] {
    const { entities, ontology } = this.#open
    const names = [...found.keys()].map(iri => entities.find(iri)).filter(name => name !== undefined)
    return entities
      .inOrder(names.filter(name => ontology.isUsedAs(name, "NamedIndividual")))
      .map(name => entities.iriOf(name))
      .map(iri => ({ iri, isInferred: found.get(iri) === true }))
  }

  /** As `of`, from the individuals' side. */
  #among(individuals: readonly Iri[], classIri: Iri): Instance[] {
    return individuals.flatMap(iri => {
      const types = this.typesOf(iri)
      const belongs = types.some(type => this.#allClasses(type).has(classIri))
      return belongs ? [{ iri, isInferred: !types.includes(classIri) }] : []
    })
  }

  /** How many individuals each class has, classes without any left out. */
  counts(): Map<Iri, { direct: number; inferred: number; total: number }> {
    const counts = new Map<Iri, { direct: number; inferred: number; total: number }>()
    for (const individual of this.#individuals()) {
      const types = this.typesOf(individual)
      const stated = types.flatMap(type => [...this.#allClasses(type)])
      for (const type of new Set([...stated, ...this.#inferences.classesOf(individual)])) {
        const count = counts.get(type) ?? { direct: 0, inferred: 0, total: 0 }
        count[types.includes(type) ? "direct" : "inferred"]++
        count.total++
        counts.set(type, count)
      }
    }
    return counts
  }

  /** The class itself, its equivalents and everything beneath them. */
  #classesBelow(classIri: Iri): ReadonlySet<Iri> {
    const classes = new Set([classIri])
    for (const each of classes) {
      for (const child of this.#tree.children(each)) classes.add(child)
      for (const other of this.#equivalents(each)) classes.add(other)
    }
    return classes
  }

  #equivalents(iri: Iri): Iri[] {
    return equivalentRows(this.#open, iri).flatMap(({ other }) => (typeof other === "string" ? [other] : []))
  }

  #individuals(): Iri[] {
    const { entities } = this.#open
    return entities.entities("NamedIndividual").map(name => entities.iriOf(name))
  }

  /** The class itself, its equivalents and everything above them. */
  #allClasses(type: Iri): ReadonlySet<Iri> {
    const known = this.#classes.get(type)
    if (known) return known
    const classes = new Set([type])
    for (const each of classes) {
      for (const parent of this.#tree.superclasses(each)) classes.add(parent)
      for (const other of this.#equivalents(each)) classes.add(other)
    }
    classes.add(owl("Thing"))
    this.#classes.set(type, classes)
    return classes
  }
}
