import type { ClassExpression, EntityKind, Iri, OwlAxiom } from "../owl/axioms.ts"
import type { OntologySnapshot } from "../owl/Ontology.ts"
import { owl } from "../owl/vocabulary.ts"
import { individualsOf } from "./individualsOf.ts"
import { mentions } from "./mentions.ts"
import { type Classified, placeQuery } from "./placeQuery.ts"
import { propertyTaxonomy } from "./propertyTaxonomy.ts"
import type { PackedConclusions, QueryAnswer, Relations } from "./ReasoningEngine.ts"
import { NOTHING } from "./rules/Concepts.ts"
import { Entities } from "./rules/Entities.ts"
import { aboutProperties, Knowledge } from "./rules/Knowledge.ts"
import { listAt, type NumberLists } from "./rules/NumberLists.ts"
import { oppositeOf } from "./rules/oppositeOf.ts"
import { alternatives, conjuncts } from "./rules/plainExpression.ts"
import { Saturation } from "./rules/Saturation.ts"
import { supposeMembers } from "./rules/supposeMembers.ts"
import { Statements } from "./Statements.ts"
import { orderOf, taxonomyOf } from "./taxonomyOf.ts"
import { Cases, mostOutside } from "./worlds/Cases.ts"
import { isEnough } from "./worlds/enough.ts"

/** What can make many different things of one that a link leads to. */
const aboutLinks: ReadonlySet<string> = new Set([
  "ObjectAllValuesFrom",
  "ObjectMaxCardinality",
  "ObjectExactCardinality",
  "ObjectInverseOf",
  "ObjectHasValue",
  "ObjectOneOf",
  "ObjectPropertyRange",
  "FunctionalObjectProperty",
  "InverseFunctionalObjectProperty",
  "InverseObjectProperties",
  "SymmetricObjectProperty",
])

/** What may leave a data value the choice between several sets. */
const aboutValues: ReadonlySet<string> = new Set([
  "DataSomeValuesFrom",
  "DataAllValuesFrom",
  "DataHasValue",
  "DataMinCardinality",
  "DataMaxCardinality",
  "DataExactCardinality",
  "DataPropertyRange",
  "DisjointDataProperties",
  "HasKey",
])

/** What may count things that may be the same or not. */
const aboutNumbers: ReadonlySet<string> = new Set([
  "ObjectMinCardinality",
  "ObjectMaxCardinality",
  "ObjectExactCardinality",
])

/** For each individual that a query has to look at, all others may have to be thought about. */
const mostMeetings = 20_000

/** For more changes it is quicker to begin anew. */
const mostChanges = 1000

/** Works out what follows from one ontology with its imports, and keeps it in mind for questions. */
export class Reasoner implements Classified {
  #knowledge = new Knowledge()
  #saturation = new Saturation(this.#knowledge.concepts)
  #stated: readonly Statements[]
  #conclusions: PackedConclusions
  classes = new Entities([], () => 0)
  individuals = new Entities([], () => 0)
  order: NumberLists = { starts: new Int32Array(1), numbers: new Int32Array() }
  /** What trying out all cases has told. */
  #found: readonly OwlAxiom[] = []
  #cases: Cases | undefined
  /** All cases were tried out, as far as there was time. */
  #isConsidered = false
  /** By class: what its members belong to, where only supposing some shows it. */
  #supposed: ReadonlyMap<number, Int32Array> = new Map()

  constructor(ontologies: readonly OntologySnapshot[], statedOnly = false) {
    this.#stated = ontologies.map(ontology => new Statements(ontology))
    this.#conclusions = this.#begin(statedOnly)
  }

  #begin(statedOnly = false): PackedConclusions {
    this.#knowledge = new Knowledge(inOrder(this.#stated, this.#found, statedOnly))
    this.#name()
    this.#saturation = new Saturation(this.#knowledge.concepts)
    return this.#conclude()
  }

  get conclusions(): PackedConclusions {
    return this.#conclusions
  }

  /**
   * Takes in what has changed in the same ontologies. False when that changes too much: then this reasoner is of no use any
   * more, and a new one has to begin anew.
   */
  update(ontologies: readonly OntologySnapshot[]): boolean {
    const last = this.#stated
    this.#stated = ontologies.map(ontology => new Statements(ontology))
    const added = this.#stated.flatMap((statements, index) => statements.missingIn(last[index]!))
    const lacking = last.flatMap((statements, index) => statements.missingIn(this.#stated[index]!))
    const areNamesSame = this.#stated.every((statements, index) => statements.namesAsMuchAs(last[index]!))
    if (areNamesSame && added.length + lacking.length === 0) return true
    const { isCut, isIrregular, doubts } = this.#knowledge.concepts
    if (!this.#conclusions.isConsistent || isCut || isIrregular || doubts.size > 0) return false
    const removed = [...lacking, ...this.#found]
    this.#found = []
    this.#cases = undefined
    this.#isConsidered = false
    if (added.length + removed.length > mostChanges) return false
    const since = this.#knowledge.concepts.rules.next
    const lost = this.#knowledge.change(added, removed)
    if (
      !lost ||
      !this.#saturation.keepsLinks() ||
      (lost.size > 0 && !this.#saturation.prototypes.forget(lost))
    )
      return false
    if (!areNamesSame) this.#name()
    this.#saturation.resume(since)
    this.#conclusions = this.#conclude()
    return true
  }

  /** Tries out all cases for what the rules alone do not tell. */
  considerCases(): void {
    const { isConsistent, outside } = this.#conclusions
    if (!isConsistent || outside.length === 0 || this.#isConsidered) return
    this.#cases = new Cases(this.#axioms(), this)
    const since = this.#knowledge.concepts.rules.next
    const missing = this.#cases.findMissing()
    this.#isConsidered = !isEnough()
    this.#found = [...this.#found, ...missing.found]
    if (missing.found.length > 0) {
      const isTakenIn = this.#knowledge.change(missing.found, []) !== undefined
      if (isTakenIn) this.#saturation.resume(since)
      this.#conclusions = isTakenIn ? this.#conclude() : this.#begin()
    }
    this.#conclusions = { ...this.#conclusions, outside: missing.outside.slice(0, mostOutside) }
  }

  /** Whether there is no contradiction in some case at least; undefined when that is hard to tell. */
  isPossible(): boolean | undefined {
    const { isConsistent, outside } = this.#conclusions
    if (!isConsistent || outside.length === 0) return isConsistent
    return new Cases(this.#axioms(), this).isPossible()
  }

  #axioms(): OwlAxiom[] {
    return this.#stated.flatMap(axioms => [...axioms.read(() => true)])
  }

  #name(): void {
    const { concepts } = this.#knowledge
    const classes = [owl("Thing"), owl("Nothing"), ...this.#entities("Class")]
    this.classes = new Entities(classes, iri => concepts.class(iri))
    this.individuals = new Entities(this.#entities("NamedIndividual"), name => concepts.individual(name))
  }

  #entities(kind: EntityKind): Iri[] {
    return [...new Set(this.#stated.flatMap(statements => statements.entities(kind)))]
  }

  /** Thinks about everything that has a name. */
  #conclude(): PackedConclusions {
    this.#think(this.classes.concepts)
    const { isConsistent } = this.#saturation
    return {
      ...(isConsistent ? this.#describe() : new Reasoner([]).conclusions),
      isConsistent,
      outside: this.#outside().slice(0, mostOutside),
      ignored: this.#knowledge.ignored.slice(0, mostOutside),
    }
  }

  /** Where thinking was cut short or ended in doubt, some axioms were taken in only in part. */
  #outside(): readonly OwlAxiom[] {
    const { outside, concepts } = this.#knowledge
    const { isCut, doubts } = concepts
    if (!isCut && doubts.size === 0) return outside
    const stated = this.#axioms()
    const types = new Set([
      ...(isCut ? aboutLinks : []),
      ...(doubts.has("values") ? aboutValues : []),
      ...(doubts.has("numbers") ? aboutNumbers : []),
    ])
    const inPart = stated.filter(axiom => mentions(axiom, types))
    // Never none, which would stand for a complete answer.
    const all = inPart.length > 0 ? [...outside, ...inPart] : stated
    return [...new Map(all.map(axiom => [JSON.stringify(axiom), axiom])).values()]
  }

  #think(concepts: readonly number[]): void {
    this.#saturation.supposeIndividuals()
    for (const concept of concepts) this.#saturation.prototypes.of(concept)
    this.#saturation.run()
  }

  #describe(): Omit<PackedConclusions, "isConsistent" | "outside" | "ignored"> {
    const { concepts } = this.#knowledge
    this.#suppose(this.classes.concepts)
    this.order = orderOf(this.classes, concept => this.heldBy(concept))
    const classes = taxonomyOf(this.classes, this.order)
    return {
      classes,
      objectProperties: propertyTaxonomy(concepts, this.#entities("ObjectProperty"), false),
      dataProperties: propertyTaxonomy(concepts, this.#entities("DataProperty"), true),
      individuals: individualsOf(
        this.individuals,
        orderOf(this.individuals, concept => this.heldBy(concept)),
        individual => this.classes.among(this.heldBy(this.individuals.concepts[individual]!)),
        classes,
        this.order,
      ),
    }
  }

  /** All concepts that the members of one belong to. */
  heldBy(concept: number): Int32Array {
    const { prototypes } = this.#saturation
    return this.#supposed.get(concept) ?? prototypes.concepts.of(prototypes.of(concept))
  }

  /** Looks closer at those of some concepts whose members might tell something new. */
  #suppose(concepts: readonly number[]): void {
    this.#supposed = supposeMembers(this.#knowledge.concepts, concepts, this.#saturation)
  }

  /** Where a class expression belongs among the classes. */
  query(expression: ClassExpression): QueryAnswer {
    const { concepts, expressions } = this.#knowledge
    const since = concepts.rules.next
    let isComplete = true
    const exampleOf = (part: ClassExpression) => {
      const example = concepts.fresh()
      if (!expressions.imply(example, part)) isComplete = false
      return example
    }
    const examples = alternatives(expression).map(exampleOf)
    // What no concept stands for can still be told by what its opposite contradicts.
    const wanted: number[] = []
    const opposites: Opposite[] = []
    for (const part of conjuncts(expression)) {
      const concept = expressions.recognize(part)
      const opposite = oppositeOf(part)
      if (concept === undefined)
        opposites.push({ example: exampleOf(opposite), concept: expressions.recognize(opposite) })
      else wanted.push(concept)
    }
    this.#saturation.resume(since)
    this.#think([...examples, ...opposites.map(({ example }) => example)])
    const clashes = opposites
      .filter(({ example }) => !this.heldBy(example).includes(NOTHING))
      .map(opposite => this.#clashesWith(opposite))
    if (clashes.some(({ isWhole }) => !isWhole)) isComplete = false
    const pairs = clashes.flatMap(each => [...each.pairs.values()])
    this.#think(pairs)
    const open = pairs.filter(pair => !this.heldBy(pair).includes(NOTHING))
    this.#suppose([...examples, ...this.classes.concepts, ...open])

    const possible = this.#saturation.isConsistent
      ? examples.map(example => this.heldBy(example)).filter(held => !held.includes(NOTHING))
      : []
    const holders = wanted.map(concept => this.#saturation.holders(concept))
    const { prototypes } = this.#saturation
    const isIn = (concept: number) => {
      const held = this.#supposed.get(concept)
      if (held?.includes(NOTHING)) return true
      const prototype = prototypes.of(concept)
      return (
        wanted.every((each, index) => (held ? held.includes(each) : holders[index]![prototype] === 1)) &&
        clashes.every(({ pairs }) => this.heldBy(pairs.get(concept) ?? concept).includes(NOTHING))
      )
    }
    const { outside } = this.#knowledge
    if (isComplete && outside.length === 0 && !concepts.isCut && concepts.doubts.size === 0)
      return { ...placeQuery(this, possible, isIn), isComplete }
    // A query's own "either … or" would make all later ones slower.
    const place = new Cases(this.#axioms(), this).place(expression, isIn)
    const above = place.above?.flatMap(index => [...listAt(this.order, index)])
    const alsoAbove = above?.map(index => this.classes.concepts[index]!) ?? []
    const alsoIn = new Set([
      ...place.below.map(index => this.classes.concepts[index]!),
      ...place.instances.map(index => this.individuals.concepts[index]!),
    ])
    return {
      ...placeQuery(
        this,
        above ? possible.map(held => Int32Array.from([...held, ...alsoAbove])) : [],
        concept => alsoIn.has(concept) || isIn(concept),
      ),
      isComplete: place.isComplete,
    }
  }

  /** All that follows of what an individual is related to. */
  relationsOf(name: Iri): Relations {
    const { concepts } = this.#knowledge
    if (!this.individuals.names.includes(name)) return { toIndividuals: [], toValues: [] }
    const self = concepts.individual(name)
    const since = concepts.rules.next
    const ways = this.#entities("ObjectProperty").map(property => ({
      property,
      end: concepts.along(self, concepts.properties.numberOf(property)),
    }))
    this.#saturation.resume(since)
    const toIndividuals = this.individuals.concepts.flatMap((concept, individual) => {
      const held = new Set(this.heldBy(concept))
      const target = this.individuals.names[individual]!
      return ways.flatMap(({ property, end }) => (held.has(end) ? [{ property, target }] : []))
    })
    // What the rules alone do not tell.
    if (this.#knowledge.outside.length > 0) {
      this.#cases ??= new Cases(this.#axioms(), this)
      toIndividuals.push(...this.#cases.relationsOf(name, toIndividuals, this.#entities("ObjectProperty")))
    }
    const values = this.#saturation.valuesOf(self)
    const toValues = this.#entities("DataProperty").flatMap(property =>
      values(concepts.properties.dataNumberOf(property)).map(value => ({ property, value })),
    )
    return { toIndividuals, toValues }
  }

  /** By class and individual: the concept of what belongs to it and to another one, where these may contradict each other. */
  #clashesWith({ example, concept: opposite }: Opposite): Clashes {
    const { concepts } = this.#knowledge
    const pairs = new Map<number, number>()
    const join = (candidates: readonly number[]) => {
      for (const concept of candidates) {
        const both = concepts.fresh()
        concepts.include(both, concept)
        concepts.include(both, example)
        pairs.set(concept, both)
      }
    }
    join(this.#saturation.mayClash(this.classes.concepts, example))
    this.#think([...pairs.values()])
    const clashing = new Map([...pairs].filter(([, both]) => this.heldBy(both).includes(NOTHING)))
    const excludes = this.#saturation.excludes(example)
    const doubtful = this.individuals.concepts.filter(individual => {
      const held = this.heldBy(individual)
      if (opposite !== undefined && held.includes(opposite)) return false
      const isExcluded = excludes(individual)
      const known = isExcluded ? NOTHING : held.find(concept => clashing.has(concept))
      if (known !== undefined) pairs.set(individual, clashing.get(known) ?? NOTHING)
      return known === undefined && isExcluded === undefined
    })
    const isWhole = doubtful.length * this.individuals.concepts.length <= mostMeetings
    if (isWhole) join(doubtful)
    return { pairs, isWhole }
  }
}

interface Clashes {
  readonly pairs: ReadonlyMap<number, number>
  /** Not all individuals were looked at. */
  readonly isWhole: boolean
}

/** Of a part of a query: something that does not belong to it, and what all such things belong to, where a concept can say that. */
interface Opposite {
  readonly example: number
  readonly concept: number | undefined
}

/** Those about properties come first, see `Knowledge`. */
function* inOrder(
  stated: readonly Statements[],
  found: readonly OwlAxiom[],
  statedOnly: boolean,
): Generator<OwlAxiom> {
  for (const isFirst of [true, false]) {
    for (const axioms of stated)
      for (const axiom of axioms.read(type => aboutProperties.has(type) === isFirst))
        if (!statedOnly || isStatedHierarchy(axiom)) yield axiom
    yield* found.filter(({ type }) => aboutProperties.has(type) === isFirst)
  }
}

function isStatedHierarchy(axiom: OwlAxiom): boolean {
  switch (axiom.type) {
    case "SubClassOf":
      return typeof axiom.subClass === "string" && typeof axiom.superClass === "string"
    case "EquivalentClasses":
      return axiom.classes.every(each => typeof each === "string")
    case "ClassAssertion":
      return typeof axiom.class === "string"
    case "SubObjectPropertyOf":
    case "EquivalentObjectProperties":
    case "SubDataPropertyOf":
    case "EquivalentDataProperties":
      return true
    default:
      return false
  }
}
