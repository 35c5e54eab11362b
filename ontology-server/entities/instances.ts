import type { Iri } from "../owl/axioms.ts"
import { owl } from "../owl/vocabulary.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { ClassTree } from "./ClassTree.ts"
import { equivalentRows } from "./classRows.ts"
import { findStated } from "./findStated.ts"

/** Individuals and the classes that they belong to, stated and by the class hierarchy. */
export class Instances {
  readonly #open: OpenOntology
  readonly #tree: ClassTree
  readonly #classes = new Map<Iri, ReadonlySet<Iri>>()

  constructor(open: OpenOntology) {
    this.#open = open
    this.#tree = new ClassTree(open, "closure")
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
  of(classIri: Iri): { iri: Iri; isInferred: boolean }[] {
    return this.#individuals()
      .map(iri => ({ iri, types: this.typesOf(iri) }))
      .filter(({ types }) => types.some(type => this.#allClasses(type).has(classIri)))
      .map(({ iri, types }) => ({ iri, isInferred: !types.includes(classIri) }))
  }

  /** How many individuals each class has, classes without any left out. */
  counts(): Map<Iri, { direct: number; inferred: number; total: number }> {
    const counts = new Map<Iri, { direct: number; inferred: number; total: number }>()
    for (const individual of this.#individuals()) {
      const types = this.typesOf(individual)
      for (const type of new Set(types.flatMap(type => [...this.#allClasses(type)]))) {
        const count = counts.get(type) ?? { direct: 0, inferred: 0, total: 0 }
        count[types.includes(type) ? "direct" : "inferred"]++
        count.total++
        counts.set(type, count)
      }
    }
    return counts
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
      for (const { other } of equivalentRows(this.#open, each))
        if (typeof other === "string") classes.add(other)
    }
    classes.add(owl("Thing"))
    this.#classes.set(type, classes)
    return classes
  }
}
