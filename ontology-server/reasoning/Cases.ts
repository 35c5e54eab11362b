import type { ClassExpression, Iri, OwlAxiom } from "../owl/axioms.ts"
import { owl } from "../owl/vocabulary.ts"
import { CaseExpressions } from "./CaseExpressions.ts"
import { NOTHING, THING } from "./Concepts.ts"
import { Entities } from "./Entities.ts"
import { isAboutClasses, Knowledge } from "./Knowledge.ts"
import { mayLeadTo } from "./mayContradict.ts"
import { listAt } from "./NumberLists.ts"
import { inverseOf } from "./Properties.ts"
import { PropertyTable } from "./PropertyTable.ts"
import type { Classified } from "./placeQuery.ts"
import { BOTTOM, type PackedTaxonomy, Taxonomy, TOP } from "./Taxonomy.ts"
import { Worlds } from "./Worlds.ts"

/** Conclusions name no more of them. */
export const mostOutside = 1000

/** Milliseconds for all that is asked at a time, and when some of it has got no answer. */
const patience = 30_000
const patienceAfterFailure = 5000

/** Where an expression belongs, beyond what is known. */
export interface CasePlace {
  /** Classes above it; undefined when it can have no members. */
  readonly above: readonly number[] | undefined
  readonly below: readonly number[]
  readonly instances: readonly number[]
  /** Whether the whole expression was considered, and there was time enough. */
  readonly isComplete: boolean
}

/** Finds out what follows from an ontology by looking for worlds in which it does not hold. */
export class Cases {
  /** Some questions got no answer. */
  #isCut = false
  readonly #known: Classified
  readonly #knowledge: Knowledge
  readonly #classes: Entities
  readonly #individuals: Entities
  #start = 0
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

  /** Axioms because of which more may follow than was found. */
  get outside(): readonly OwlAxiom[] {
    return this.#isCut ? this.#known.conclusions.outside : this.#knowledge.outside
  }

  /** Whether there is a world with all individuals; undefined when that cannot be told. */
  isPossible(): boolean | undefined {
    this.#start = Date.now()
    const worlds = new Worlds(this.#knowledge.concepts)
    worlds.supposeIndividuals()
    const everybody = this.#find(worlds, [])
    return everybody && this.#knowledge.outside.length > 0 ? undefined : everybody && true
  }

  /** What follows beyond what is known. */
  findMissing(): OwlAxiom[] {
    this.#start = Date.now()
    const { concepts } = this.#knowledge
    const inhabited = new Worlds(concepts)
    inhabited.supposeIndividuals()
    const everybody = this.#find(inhabited, [])
    if (everybody === false)
      return [{ type: "SubClassOf", subClass: owl("Thing"), superClass: owl("Nothing") }]
    if (!everybody) return []
    const { objectProperties, dataProperties } = this.#known.conclusions
    return [
      ...this.#aboutIndividuals(inhabited),
      ...this.#aboutClasses(),
      ...this.#aboutProperties(objectProperties, false),
      ...this.#aboutProperties(dataProperties, true),
    ]
  }

  /** `isIn` tells of a class or individual whether it is known to belong to the expression. */
  place(expression: ClassExpression, isIn: (concept: number) => boolean): CasePlace {
    this.#start = Date.now()
    this.#isCut = false
    const { concepts, expressions } = this.#knowledge
    const example = concepts.fresh()
    const isWhole = expressions.imply(example, expression)
    const wanted = expressions.recognize(expression)
    const worlds = new Worlds(concepts)
    const above = this.#follow(worlds, example, concept => this.#isFirst(this.#classes.entityOf(concept)))
    const below = wanted === undefined ? [] : this.#classesIn(worlds, wanted, isIn)
    const instances = wanted === undefined ? [] : this.#individualsIn(wanted, isIn)
    return {
      above: above.includes(NOTHING) ? undefined : above.map(concept => this.#classes.entityOf(concept)),
      below,
      instances,
      isComplete: isWhole && wanted !== undefined && !this.#isCut,
    }
  }

  #classesIn(worlds: Worlds, wanted: number, isIn: (concept: number) => boolean): number[] {
    const { classes, order } = this.#known
    const isOutside = new Set<number>()
    const isOpen = this.#openClasses()
    const size = (index: number) => listAt(order, index).length
    // An exception for a class is one for all classes above it.
    return [...classes.concepts.keys()]
      .filter(index => isOpen(index) && this.#isFirst(index) && !isIn(classes.concepts[index]!))
      .sort((one, other) => size(other) - size(one))
      .filter(index => {
        if (isOutside.has(index)) return false
        const exception = this.#find(worlds, [this.#classes.concepts[index]!], [wanted])
        if (exception) for (const concept of exception.keys()) isOutside.add(this.#classes.entityOf(concept))
        return exception === false
      })
  }

  #individualsIn(wanted: number, isIn: (concept: number) => boolean): number[] {
    const inhabited = new Worlds(this.#knowledge.concepts)
    inhabited.supposeIndividuals()
    const known = this.#known.individuals.concepts
    const open = new Map(
      this.#individuals.concepts.flatMap((own, index) =>
        isIn(known[index]!) ? [] : [[own, new Set([wanted])] as const],
      ),
    )
    if (open.size === 0) return []
    return this.#confirm(inhabited, open).map(([individual]) => this.#individuals.entityOf(individual))
  }

  #find(...[worlds, held, ...others]: [Worlds, ...Parameters<Worlds["find"]>]): ReturnType<Worlds["find"]> {
    const left = this.#start + (this.#isCut ? patienceAfterFailure : patience) - Date.now()
    const found = left > 0 ? worlds.find(held, ...others) : undefined
    if (found === undefined) this.#isCut = true
    return found
  }

  /** Which of the wanted concepts everything in the example belongs to. */
  #follow(worlds: Worlds, example: number, isWanted: (concept: number) => boolean): number[] {
    const first = this.#find(worlds, [example])
    if (!first) return first === false ? [NOTHING] : []
    const wanted = [...first].filter(([concept]) => isWanted(concept))
    const found = wanted.filter(([, isSure]) => isSure).map(([concept]) => concept)
    let open = wanted.filter(([, isSure]) => !isSure).map(([concept]) => concept)
    for (let next = open.pop(); next !== undefined; next = open.pop()) {
      const exception = this.#find(worlds, [example], [next])
      if (exception) open = open.filter(concept => exception.has(concept))
      else if (exception === false) found.push(next)
    }
    return found
  }

  #aboutClasses(): OwlAxiom[] {
    const { classes, order } = this.#known
    const worlds = new Worlds(this.#knowledge.concepts)
    const isOpen = this.#openClasses()
    return classes.names.flatMap((subClass, index) => {
      if (!isOpen(index) || !this.#isFirst(index) || index === BOTTOM) return []
      const above = new Set(listAt(order, index))
      const isWanted = (concept: number) => {
        const other = this.#classes.entityOf(concept)
        return other >= 0 && !above.has(other) && this.#isFirst(other)
      }
      return this.#follow(worlds, this.#classes.concepts[index]!, isWanted).map(
        (concept): OwlAxiom => ({ type: "SubClassOf", subClass, superClass: this.#className(concept) }),
      )
    })
  }

  /** Tells of which classes more may follow than our engine knows: those whose members may meet a rule that it does not have. */
  #openClasses(): (index: number) => boolean {
    const { concepts } = this.#knowledge
    const isNew = new Uint8Array(concepts.size)
    for (const [concept, rule] of concepts.rules.latest.entries()) if (rule >= this.#since) isNew[concept] = 1
    const isOpen = mayLeadTo(isNew, concepts, new PropertyTable(concepts), this.#classes.concepts)
    return index => isOpen[THING] === 1 || isOpen[this.#classes.concepts[index]!] === 1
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

  #aboutIndividuals(inhabited: Worlds): OwlAxiom[] {
    const { names, concepts } = this.#individuals
    const found: OwlAxiom[] = []
    const note = (index: number, concept: number) => {
      const other = this.#individuals.entityOf(concept)
      const individual = names[index]!
      found.push(
        other < 0
          ? { type: "ClassAssertion", class: this.#className(concept), individual }
          : { type: "SameIndividual", individuals: [individual, names[other]!] },
      )
    }
    /** By individual: what it may belong to, as far as that is not known. */
    const open = new Map<number, Set<number>>()
    for (const [index, own] of concepts.entries()) {
      const known = this.#known.heldBy(this.#known.individuals.concepts[index]!)
      const types = new Set(this.#known.classes.among(known))
      const same = new Set(this.#known.individuals.among(known))
      const possible = new Set<number>()
      for (const [concept, isSure] of inhabited.heldBy(own)) {
        const [type, other] = [this.#classes.entityOf(concept), this.#individuals.entityOf(concept)]
        if (!(type >= 0 && !types.has(type)) && !(other >= 0 && !same.has(other))) continue
        if (isSure) note(index, concept)
        else possible.add(concept)
      }
      if (possible.size > 0) open.set(own, possible)
    }
    for (const [individual, concept] of this.#confirm(inhabited, open))
      note(this.#individuals.entityOf(individual), concept)
    return found
  }

  /** Of what individuals may belong to: that which they do belong to. */
  #confirm(
    inhabited: Worlds,
    open: ReadonlyMap<number, Set<number>>,
  ): [individual: number, concept: number][] {
    const refute = () => {
      for (const [individual, possible] of open) {
        const held = possible.size > 0 ? inhabited.heldBy(individual) : possible
        for (const concept of possible) if (!held.has(concept)) possible.delete(concept)
      }
    }
    // A world with as little of that as possible shows for most of it that it does not follow.
    const count = () => [...open.values()].reduce((sum, { size }) => sum + size, 0)
    for (let last = 0; last !== count(); ) {
      last = count()
      if (last > 0 && this.#find(inhabited, [], [], open)) refute()
    }
    const found: [number, number][] = []
    for (const [individual, possible] of open)
      for (const concept of possible) {
        const exception = this.#find(inhabited, [individual], [concept])
        if (exception) refute()
        else if (exception === false) found.push([individual, concept])
      }
    return found
  }

  /** One lies below another when whatever has a link of it to something has a link of the other one to that. */
  #aboutProperties(packed: PackedTaxonomy, isData: boolean): OwlAxiom[] {
    const { concepts } = this.#knowledge
    const taxonomy = new Taxonomy(packed)
    const something = concepts.fresh()
    const properties = Array.from({ length: taxonomy.size }, (_, group) => taxonomy.members(group)[0]!)
    const numbers = properties.map(iri =>
      isData ? concepts.properties.dataNumberOf(iri) : concepts.properties.numberOf(iri),
    )
    const linked = new Entities(properties, (_, group) =>
      group === TOP ? concepts.fresh() : concepts.along(something, inverseOf(numbers[group]!)),
    )
    const examples = numbers.map(number => concepts.some(number, something))
    const worlds = new Worlds(concepts)
    return examples.flatMap((example, group) => {
      if (group === TOP || group === BOTTOM) return []
      const above = taxonomy.ancestors(group).add(group)
      const isWanted = (concept: number) =>
        linked.entityOf(concept) >= 0 && !above.has(linked.entityOf(concept))
      return this.#follow(worlds, example, isWanted).map((concept): OwlAxiom => {
        const [subProperty, superProperty] = [
          properties[group]!,
          properties[concept === NOTHING ? BOTTOM : linked.entityOf(concept)]!,
        ]
        return { type: isData ? "SubDataPropertyOf" : "SubObjectPropertyOf", subProperty, superProperty }
      })
    })
  }
}
