import type { AxiomOf, ClassExpression, Iri, OwlAxiom } from "../../owl/axioms.ts"
import { owl } from "../../owl/vocabulary.ts"
import type { Classified } from "../placeQuery.ts"
import type { Relations } from "../ReasoningEngine.ts"
import { NOTHING, THING } from "../rules/Concepts.ts"
import { Entities } from "../rules/Entities.ts"
import { isAboutClasses, Knowledge } from "../rules/Knowledge.ts"
import { mayLeadTo } from "../rules/mayContradict.ts"
import { listAt } from "../rules/NumberLists.ts"
import { inverseOf } from "../rules/Properties.ts"
import { PropertyTable } from "../rules/PropertyTable.ts"
import { BOTTOM, type PackedTaxonomy, Taxonomy, TOP } from "../Taxonomy.ts"
import { CaseExpressions } from "./CaseExpressions.ts"
import { CaseQuestions } from "./CaseQuestions.ts"
import { aSecond } from "./work.ts"

/** Conclusions name no more of them. */
export const mostOutside = 1000

/** For what somebody looks at in passing. */
const shortPatience = aSecond

/** Where an expression belongs, beyond what is known. */
interface CasePlace {
  /** Classes above it; undefined when it can have no members. */
  readonly above: readonly number[] | undefined
  readonly below: readonly number[]
  readonly instances: readonly number[]
  /** Whether the whole expression was considered, and there was time enough. */
  readonly isComplete: boolean
}

/** Finds out what follows from an ontology beyond what its rules tell, by trying out all cases. */
export class Cases {
  readonly #known: Classified
  readonly #knowledge: Knowledge
  readonly #classes: Entities
  readonly #individuals: Entities
  /** The first rule that our engine does not know. */
  #since = 0

  /** `known` is what our engine says of the same axioms. */
  constructor(axioms: Iterable<OwlAxiom>, known: Classified) {
    this.#known = known
    const open = new Set(known.conclusions.outside.map(axiom => JSON.stringify(axiom)))
    const [rest, last]: [OwlAxiom[], OwlAxiom[]] = [[], []]
    for (const axiom of axioms) (open.has(JSON.stringify(axiom)) ? last : rest).push(axiom)
    const canAdd = last.length > 0 && last.length < mostOutside && last.every(isAboutClasses)
    this.#knowledge = Knowledge.of(canAdd ? rest : [...rest, ...last], CaseExpressions)
    const { concepts } = this.#knowledge
    if (canAdd) {
      const since = concepts.rules.next
      this.#knowledge.change(last, [])
      // To these something belongs because of its links or its value, which no rule tells.
      const found = [
        ...concepts.sets.keys(),
        ...[...concepts.atLeast, ...concepts.ofSelf].map(each => each.concept),
      ]
      const { latest } = concepts.rules
      this.#since = found.some(concept => (latest[concept] ?? 0) >= since) ? 0 : since
    }
    this.#classes = new Entities(known.classes.names, iri => concepts.class(iri))
    this.#individuals = new Entities(known.individuals.names, name => concepts.individual(name))
  }

  /** Whether there is no contradiction in some case at least; undefined when that is hard to tell. */
  isPossible(): boolean | undefined {
    const { concepts, outside } = this.#knowledge
    const isPossible = new CaseQuestions(concepts).isPossible()
    return isPossible && outside.length > 0 ? undefined : isPossible
  }

  /** What follows beyond what is known, and the axioms because of which even more may. */
  findMissing(): { readonly found: readonly OwlAxiom[]; readonly outside: readonly OwlAxiom[] } {
    const { concepts, outside } = this.#knowledge
    const questions = new CaseQuestions(concepts)
    const isPossible = questions.isPossible()
    if (isPossible === false)
      return { found: [{ type: "SubClassOf", subClass: owl("Thing"), superClass: owl("Nothing") }], outside }
    const { objectProperties, dataProperties, outside: all } = this.#known.conclusions
    if (!isPossible) return { found: [], outside: all }
    const subclasses = this.#aboutClasses(questions)
    const found = [
      ...subclasses,
      ...this.#aboutIndividuals(questions, subclasses),
      ...this.#aboutProperties(objectProperties, false),
      ...this.#aboutProperties(dataProperties, true),
    ]
    return { found, outside: questions.isCut ? all : outside }
  }

  /** What follows beyond what the subclasses that were found tell. */
  #aboutIndividuals(questions: CaseQuestions, subclasses: readonly AxiomOf<"SubClassOf">[]): OwlAxiom[] {
    const { classes, individuals, order } = this.#known
    const numbers = new Map(classes.names.map((name, index) => [name, index]))
    const numberOf = (name: ClassExpression) => numbers.get(String(name))!
    /** By concept: classes that were found to lie above it. */
    const above = new Map<number, number[]>()
    for (const { subClass, superClass } of subclasses) {
      const concept = classes.concepts[numberOf(subClass)]!
      above.set(concept, [...(above.get(concept) ?? []), numberOf(superClass)])
    }
    const known = individuals.concepts.map(individual => {
      const held = new Set(this.#known.heldBy(individual))
      // It grows meanwhile.
      for (const concept of held)
        for (const upper of above.get(concept) ?? [])
          for (const each of listAt(order, upper)) held.add(classes.concepts[each]!)
      return held
    })
    const isWanted = (individual: number, concept: number) => {
      const [type, other] = [this.#classes.entityOf(concept), this.#individuals.entityOf(concept)]
      const same = type >= 0 ? classes.concepts[type] : individuals.concepts[other]
      return same !== undefined && !known[this.#individuals.entityOf(individual)]?.has(same)
    }
    return questions.ofIndividuals(isWanted).map(([one, concept]): OwlAxiom => {
      const individual = this.#individuals.names[this.#individuals.entityOf(one)]!
      const other = this.#individuals.names[this.#individuals.entityOf(concept)]
      return other === undefined
        ? { type: "ClassAssertion", class: this.#className(concept), individual }
        : { type: "SameIndividual", individuals: [individual, other] }
    })
  }

  #aboutClasses(questions: CaseQuestions): AxiomOf<"SubClassOf">[] {
    const { classes, order } = this.#known
    const isOpen = this.#openClasses()
    return classes.names.flatMap((subClass, index) => {
      if (!isOpen(index) || index === BOTTOM) return []
      const above = new Set(listAt(order, index))
      const isWanted = (concept: number) => {
        const other = this.#classes.entityOf(concept)
        return !above.has(other) && this.#isFirst(other)
      }
      return questions
        .heldBy(this.#classes.concepts[index]!, isWanted)
        .map(concept => ({ type: "SubClassOf", subClass, superClass: this.#className(concept) }))
    })
  }

  /** Tells of which classes more may follow than our engine knows: those whose members may meet a rule that it does not have. */
  #openClasses(): (index: number) => boolean {
    const isOpen = this.#meetingNewRules(this.#newConcepts(), this.#classes.concepts)
    return index => this.#isFirst(index) && isOpen(this.#classes.concepts[index]!)
  }

  /** By concept: 1 for those with a rule that our engine does not know. */
  #newConcepts(): Uint8Array {
    const { size, rules } = this.#knowledge.concepts
    const isNew = new Uint8Array(size)
    for (const [concept, rule] of rules.latest.entries()) if (rule >= this.#since) isNew[concept] = 1
    return isNew
  }

  #meetingNewRules(isNew: Uint8Array, some: Iterable<number>): (concept: number) => boolean {
    const { concepts } = this.#knowledge
    const goals = new Uint8Array(concepts.size)
    goals.set(isNew)
    const isOpen = mayLeadTo(goals, concepts, new PropertyTable(concepts), some)
    return concept => isOpen[THING] === 1 || isOpen[concept] === 1
  }

  /** Of classes that mean the same one is enough. */
  #isFirst(index: number): boolean {
    if (index < 0) return false
    const { groupOf, members } = this.#known.conclusions.classes
    const group = groupOf[index]!
    return group !== BOTTOM && listAt(members, group)[0] === index
  }

  #className(concept: number): Iri {
    return concept === NOTHING ? owl("Nothing") : this.#classes.names[this.#classes.entityOf(concept)]!
  }

  /** One lies below another when whatever has a link of it to something has a link of the other one to that. */
  #aboutProperties(packed: PackedTaxonomy, isData: boolean): OwlAxiom[] {
    const { concepts } = this.#knowledge
    const taxonomy = new Taxonomy(packed)
    // The questions bring rules of their own.
    const isNew = this.#newConcepts()
    const something = concepts.fresh()
    const properties = Array.from({ length: taxonomy.size }, (_, group) => {
      const [first, second] = taxonomy.members(group)
      // Rules say nothing of the top property itself.
      return group === TOP && second !== undefined ? second : first!
    })
    const numbers = properties.map(iri =>
      isData ? concepts.properties.dataNumberOf(iri) : concepts.properties.numberOf(iri),
    )
    const isPlain = numbers.map((number, group) => group !== BOTTOM && !concepts.properties.isTop(number))
    const linked = new Entities(properties, (_, group) =>
      !isPlain[group] ? concepts.fresh() : concepts.along(something, inverseOf(numbers[group]!)),
    )
    const examples = numbers.map(number => concepts.some(number, something))
    const questions = new CaseQuestions(concepts)
    const isOpen = this.#meetingNewRules(isNew, examples)
    return examples.flatMap((example, group) => {
      if (!isPlain[group] || !isOpen(example)) return []
      const above = taxonomy.ancestors(group).add(group)
      const isWanted = (concept: number) =>
        linked.entityOf(concept) >= 0 && !above.has(linked.entityOf(concept))
      return questions.heldBy(example, isWanted).map((concept): OwlAxiom => {
        const subProperty = properties[group]!
        const superProperty = properties[concept === NOTHING ? BOTTOM : linked.entityOf(concept)]!
        return { type: isData ? "SubDataPropertyOf" : "SubObjectPropertyOf", subProperty, superProperty }
      })
    })
  }

  /** `isIn` tells of a class or individual whether it is known to belong to the expression. */
  place(expression: ClassExpression, isIn: (concept: number) => boolean): CasePlace {
    const { concepts, expressions } = this.#knowledge
    const example = concepts.fresh()
    const isWhole = expressions.imply(example, expression)
    const wanted = expressions.recognize(expression)
    const questions = new CaseQuestions(concepts)
    const above = questions.heldBy(example, concept => this.#isFirst(this.#classes.entityOf(concept)))
    const below = wanted === undefined ? [] : this.#classesIn(questions, wanted, isIn)
    const { classes, individuals } = this.#known
    const lower = new Set(below.map(index => classes.concepts[index]!))
    // Whoever belongs to a class below it belongs to it.
    const known = individuals.concepts.map(individual =>
      this.#known.heldBy(individual).some(concept => lower.has(concept)),
    )
    const isOpen = (individual: number) =>
      known[individual] === false && !isIn(individuals.concepts[individual]!)
    const instances = questions
      .ofIndividuals(
        (individual, concept) => concept === wanted && isOpen(this.#individuals.entityOf(individual)),
      )
      .map(([individual]) => this.#individuals.entityOf(individual))
    return {
      above: above.includes(NOTHING) ? undefined : above.map(concept => this.#classes.entityOf(concept)),
      below,
      instances: [...known.keys()].filter(individual => known[individual]).concat(instances),
      isComplete: isWhole && wanted !== undefined && !questions.isCut,
    }
  }

  #classesIn(questions: CaseQuestions, wanted: number, isIn: (concept: number) => boolean): number[] {
    const { classes, order } = this.#known
    const isOutside = new Set<number>()
    const isOpen = this.#openClasses()
    const size = (index: number) => listAt(order, index).length
    // An exception for a class is one for all classes above it.
    return [...classes.concepts.keys()]
      .filter(index => isOpen(index) && !isIn(classes.concepts[index]!))
      .sort((one, other) => size(other) - size(one))
      .filter(index => {
        if (isOutside.has(index)) return false
        const exception = questions.exception(this.#classes.concepts[index]!, [wanted])
        if (exception) for (const concept of exception.keys()) isOutside.add(this.#classes.entityOf(concept))
        return exception === false
      })
  }

  /** To whom an individual is related, beyond what is known. */
  relationsOf(
    name: Iri,
    known: Relations["toIndividuals"],
    properties: readonly Iri[],
  ): Relations["toIndividuals"] {
    const { concepts } = this.#knowledge
    const self = concepts.individual(name)
    const ends = new Entities(properties, property =>
      concepts.along(self, concepts.properties.numberOf(property)),
    )
    const keys = new Set(known.map(({ property, target }) => `${property} ${target}`))
    const relation = (individual: number, concept: number) => ({
      property: properties[ends.entityOf(concept)]!,
      target: this.#individuals.names[this.#individuals.entityOf(individual)]!,
    })
    return new CaseQuestions(concepts, shortPatience)
      .ofIndividuals((individual, concept) => {
        if (ends.entityOf(concept) < 0 || this.#individuals.entityOf(individual) < 0) return false
        const { property, target } = relation(individual, concept)
        return !keys.has(`${property} ${target}`)
      })
      .map(([individual, concept]) => relation(individual, concept))
  }
}
