import type { ClassExpression, EntityKind, Iri, OwlAxiom } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { owl } from "../owl/vocabulary.ts"
import { type Concepts, NOTHING } from "./Concepts.ts"
import { Entities } from "./Entities.ts"
import type { PackedIndividuals } from "./Individuals.ts"
import { individualsOf } from "./individualsOf.ts"
import { aboutProperties, Knowledge } from "./Knowledge.ts"
import { listAt, type NumberLists } from "./NumberLists.ts"
import { alternatives } from "./plainExpression.ts"
import { propertyTaxonomy } from "./propertyTaxonomy.ts"
import type { QueryAnswer } from "./ReasoningEngine.ts"
import { Saturation } from "./Saturation.ts"
import { Statements } from "./Statements.ts"
import { BOTTOM, type PackedTaxonomy } from "./Taxonomy.ts"
import { NearestFinder, orderOf, taxonomyOf } from "./taxonomyOf.ts"

/** What follows from an ontology, in shared memory. */
export interface PackedConclusions {
  readonly isConsistent: boolean
  readonly classes: PackedTaxonomy
  readonly objectProperties: PackedTaxonomy
  readonly dataProperties: PackedTaxonomy
  readonly individuals: PackedIndividuals
  readonly outside: readonly OwlAxiom[]
}

/** Nobody reads more of them, and they go to another thread one by one. */
const mostOutside = 1000

/** For more changes it is quicker to begin anew. */
const mostChanges = 1000

/** Works out what follows from one ontology with its imports, and keeps it in mind for questions. */
export class Reasoner {
  readonly #knowledge: Knowledge
  readonly #saturation: Saturation
  #stated: readonly Statements[]
  #conclusions: PackedConclusions
  #classes = new Entities([], () => 0)
  #individuals = new Entities([], () => 0)
  /** By class: the classes above it. */
  #order: NumberLists = { starts: none, numbers: none }

  constructor(ontologies: readonly Ontology[], statedOnly = false) {
    this.#stated = ontologies.map(ontology => new Statements(ontology))
    this.#knowledge = new Knowledge(inOrder(this.#stated, statedOnly))
    this.#name()
    this.#saturation = new Saturation(this.#knowledge.concepts)
    this.#conclusions = this.#conclude()
  }

  get conclusions(): PackedConclusions {
    return this.#conclusions
  }

  /**
   * Takes in what has changed in the same ontologies. False when that changes too much: then this reasoner is of no use any
   * more, and a new one has to begin anew.
   */
  update(ontologies: readonly Ontology[]): boolean {
    if (!this.#conclusions.isConsistent) return false
    const last = this.#stated
    this.#stated = ontologies.map(ontology => new Statements(ontology))
    const added = this.#stated.flatMap((statements, index) => statements.missingIn(last[index]!))
    const removed = last.flatMap((statements, index) => statements.missingIn(this.#stated[index]!))
    if (added.length + removed.length > mostChanges) return false
    const since = this.#knowledge.concepts.rules.next
    const lost = this.#knowledge.change(added, removed)
    if (!lost || this.#saturation.isOutdated || (lost.size > 0 && !this.#saturation.prototypes.forget(lost)))
      return false
    if (!this.#stated.every((statements, index) => statements.namesAsMuchAs(last[index]!))) this.#name()
    this.#saturation.resume(since)
    this.#conclusions = this.#conclude()
    return true
  }

  #name(): void {
    const { concepts } = this.#knowledge
    const classes = [owl("Thing"), owl("Nothing"), ...this.#entities("Class")]
    this.#classes = new Entities(classes, iri => concepts.class(iri))
    this.#individuals = new Entities(this.#entities("NamedIndividual"), name => concepts.individual(name))
  }

  #entities(kind: EntityKind): Iri[] {
    return [...new Set(this.#stated.flatMap(statements => statements.entities(kind)))]
  }

  /** Thinks about everything that has a name. */
  #conclude(): PackedConclusions {
    this.#saturation.supposeIndividuals()
    for (const concept of this.#classes.concepts) this.#saturation.prototypes.of(concept)
    this.#saturation.run()
    const { isConsistent } = this.#saturation
    return {
      ...(isConsistent ? this.#describe() : new Reasoner([]).conclusions),
      isConsistent,
      outside: this.#knowledge.outside.slice(0, mostOutside),
    }
  }

  #describe(): Omit<PackedConclusions, "isConsistent" | "outside"> {
    const { concepts } = this.#knowledge
    const doubtful = this.#saturation.doubtful()
    this.#order = orderOf(this.#classes, concept => this.#heldBy(concept, doubtful))
    const classes = taxonomyOf(this.#classes, this.#order)
    return {
      classes,
      objectProperties: propertyTaxonomy(concepts, this.#entities("ObjectProperty"), false),
      dataProperties: propertyTaxonomy(concepts, this.#entities("DataProperty"), true),
      individuals: individualsOf(
        this.#individuals,
        orderOf(this.#individuals, concept => this.#heldBy(concept)),
        individual => this.#classes.among(this.#heldBy(this.#individuals.concepts[individual]!)),
        classes,
        this.#order,
      ),
    }
  }

  /** All concepts that the members of one belong to. */
  #heldBy(concept: number, doubtful?: ReadonlySet<number>): Int32Array {
    const prototype = this.#saturation.prototypes.of(concept)
    return doubtful?.has(prototype)
      ? heldIfItExists(concept, this.#knowledge.concepts)
      : this.#saturation.prototypes.concepts.of(prototype)
  }

  /** Where a class expression belongs among the classes. The ontology has to be consistent. */
  query(expression: ClassExpression): QueryAnswer {
    const { concepts, expressions } = this.#knowledge
    const { classes, individuals } = this.conclusions
    const since = concepts.rules.next
    let isComplete = true
    const examples = alternatives(expression).map(alternative => {
      const example = concepts.fresh()
      if (!expressions.imply(example, alternative)) isComplete = false
      return example
    })
    const wanted = expressions.recognize(expression)
    this.#saturation.resume(since)
    this.#saturation.supposeIndividuals()
    for (const example of examples) this.#saturation.prototypes.of(example)
    this.#saturation.run()
    const doubtful = this.#saturation.doubtful()

    const possible = examples
      .map(example => this.#heldBy(example, doubtful))
      .filter(held => !held.includes(NOTHING))
    if (possible.length === 0)
      return { ...placeOf(BOTTOM, classes), instances: none, directInstances: none, isComplete }
    const [first, ...others] = possible
    const superclasses = this.#classes
      .among(first!)
      .filter(entity => others.every(held => held.includes(this.#classes.concepts[entity]!)))
    const nearest = new NearestFinder(this.#order).among(superclasses)
    if (wanted === undefined)
      return {
        directSuperclasses: Int32Array.from(nearest, entity => classes.groupOf[entity]!),
        directSubclasses: Int32Array.of(BOTTOM),
        instances: none,
        directInstances: none,
        isComplete: false,
      }

    const holders = this.#saturation.holders(wanted)
    const isIn = (concept: number) => {
      const prototype = this.#saturation.prototypes.of(concept)
      if (!doubtful.has(prototype)) return holders[prototype] === 1
      const held = this.#heldBy(concept, doubtful)
      return held.includes(wanted) || held.includes(NOTHING)
    }
    const subclasses = new Set([BOTTOM])
    for (const [entity, concept] of this.#classes.concepts.entries())
      if (isIn(concept)) subclasses.add(classes.groupOf[entity]!)
    const equivalent = nearest.map(entity => classes.groupOf[entity]!).find(group => subclasses.has(group))
    if (equivalent !== undefined) subclasses.delete(equivalent)
    const instances = new Set<number>()
    const indirect = new Set<number>()
    for (const [individual, concept] of this.#individuals.concepts.entries()) {
      if (!isIn(concept)) continue
      const number = individuals.numberOf[individual]!
      instances.add(number)
      if (this.#classes.among(this.#heldBy(concept)).some(entity => subclasses.has(classes.groupOf[entity]!)))
        indirect.add(number)
    }
    return {
      ...(equivalent === undefined
        ? {
            directSuperclasses: Int32Array.from(nearest, entity => classes.groupOf[entity]!),
            directSubclasses: highestOf(subclasses, classes),
          }
        : placeOf(equivalent, classes)),
      instances: Int32Array.from(instances),
      directInstances: Int32Array.from([...instances].filter(each => !indirect.has(each))),
      isComplete,
    }
  }
}

const none = new Int32Array(0)

function placeOf(
  group: number,
  { parents, children }: PackedTaxonomy,
): Pick<QueryAnswer, "equivalent" | "directSuperclasses" | "directSubclasses"> {
  return {
    equivalent: group,
    directSuperclasses: listAt(parents, group),
    directSubclasses: listAt(children, group),
  }
}

/** Those groups with no other above them. */
function highestOf(groups: ReadonlySet<number>, { parents }: PackedTaxonomy): Int32Array {
  const isHighest = (group: number) => !listAt(parents, group).some(parent => groups.has(parent))
  return Int32Array.from([...groups].filter(isHighest))
}

/** What holds for the members of a class when there are any, which may tell more about the individuals, too. */
function heldIfItExists(concept: number, concepts: Concepts): Int32Array {
  const saturation = new Saturation(concepts)
  saturation.supposeIndividuals()
  const prototype = saturation.prototypes.of(concept)
  saturation.suppose(prototype)
  saturation.run()
  return saturation.isConsistent ? saturation.prototypes.concepts.of(prototype) : Int32Array.of(NOTHING)
}

/** Those about properties come first, see `Knowledge`. */
function* inOrder(stated: readonly Statements[], statedOnly: boolean): Generator<OwlAxiom> {
  for (const isFirst of [true, false])
    for (const axioms of stated)
      for (const axiom of axioms.read(type => aboutProperties.has(type) === isFirst))
        if (!statedOnly || isStatedHierarchy(axiom)) yield axiom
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
