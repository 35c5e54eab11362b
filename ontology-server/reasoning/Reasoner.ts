import { kindOf } from "../owl/AxiomTable.ts"
import {
  type AxiomType,
  axiomFields,
  type ClassExpression,
  type EntityKind,
  type Iri,
  isLogicalType,
  type OwlAxiom,
} from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { owl } from "../owl/vocabulary.ts"
import { type Concepts, NOTHING } from "./Concepts.ts"
import { Entities } from "./Entities.ts"
import type { PackedIndividuals } from "./Individuals.ts"
import { individualsOf } from "./individualsOf.ts"
import { Knowledge } from "./Knowledge.ts"
import { listAt, type NumberLists } from "./NumberLists.ts"
import { alternatives } from "./plainExpression.ts"
import { propertyTaxonomy } from "./propertyTaxonomy.ts"
import type { QueryAnswer } from "./ReasoningEngine.ts"
import { Saturation } from "./Saturation.ts"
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

/** Works out what follows from one ontology with its imports, and keeps it in mind for questions. */
export class Reasoner {
  readonly conclusions: PackedConclusions
  readonly #knowledge: Knowledge
  readonly #saturation: Saturation
  readonly #classes: Entities
  readonly #individuals: Entities
  /** By class: the classes above it. */
  #order: NumberLists = { starts: none, numbers: none }

  constructor(ontologies: readonly Ontology[], statedOnly = false) {
    const axioms = ontologies.flatMap(ontology => [...logicalAxioms(ontology)])
    this.#knowledge = Knowledge.of(statedOnly ? axioms.filter(isStatedHierarchy) : axioms)
    const { concepts, outside } = this.#knowledge
    this.#classes = new Entities([owl("Thing"), owl("Nothing"), ...entitiesOf(ontologies, "Class")], iri =>
      concepts.class(iri),
    )
    this.#individuals = new Entities(entitiesOf(ontologies, "NamedIndividual"), name =>
      concepts.individual(name),
    )

    this.#saturation = new Saturation(concepts)
    this.#saturation.supposeIndividuals()
    for (const concept of this.#classes.concepts) this.#saturation.prototype(concept)
    this.#saturation.run()
    const { isConsistent } = this.#saturation
    this.conclusions = {
      ...(isConsistent ? this.#describe(ontologies) : new Reasoner([]).conclusions),
      isConsistent,
      outside: outside.slice(0, mostOutside),
    }
  }

  #describe(ontologies: readonly Ontology[]): Omit<PackedConclusions, "isConsistent" | "outside"> {
    const { concepts } = this.#knowledge
    const doubtful = this.#saturation.doubtful()
    this.#order = orderOf(this.#classes, concept => this.#heldBy(concept, doubtful))
    const classes = taxonomyOf(this.#classes.names, this.#order)
    return {
      classes,
      objectProperties: propertyTaxonomy(concepts, entitiesOf(ontologies, "ObjectProperty"), false),
      dataProperties: propertyTaxonomy(concepts, entitiesOf(ontologies, "DataProperty"), true),
      individuals: individualsOf(
        this.#individuals.names,
        orderOf(this.#individuals, concept => this.#heldBy(concept)),
        individual => this.#classes.among(this.#heldBy(this.#individuals.concepts[individual]!)),
        classes,
        this.#order,
      ),
    }
  }

  /** All concepts that the members of one belong to. */
  #heldBy(concept: number, doubtful?: ReadonlySet<number>): Int32Array {
    const prototype = this.#saturation.prototype(concept)
    return doubtful?.has(prototype)
      ? heldIfItExists(concept, this.#knowledge.concepts)
      : this.#saturation.concepts.of(prototype)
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
    for (const example of examples) this.#saturation.prototype(example)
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

    const isIn = (held: Int32Array) => held.includes(wanted) || held.includes(NOTHING)
    const subclasses = new Set([BOTTOM])
    for (const [entity, concept] of this.#classes.concepts.entries())
      if (isIn(this.#heldBy(concept, doubtful))) subclasses.add(classes.groupOf[entity]!)
    const equivalent = nearest.map(entity => classes.groupOf[entity]!).find(group => subclasses.has(group))
    if (equivalent !== undefined) subclasses.delete(equivalent)
    const instances = new Set<number>()
    const indirect = new Set<number>()
    for (const [individual, concept] of this.#individuals.concepts.entries()) {
      const held = this.#heldBy(concept)
      if (!isIn(held)) continue
      const number = individuals.numberOf[individual]!
      instances.add(number)
      if (this.#classes.among(held).some(entity => subclasses.has(classes.groupOf[entity]!)))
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
  const prototype = saturation.prototype(concept)
  saturation.suppose(prototype)
  saturation.run()
  return saturation.isConsistent ? saturation.concepts.of(prototype) : Int32Array.of(NOTHING)
}

const logicalKinds = new Set(
  (Object.keys(axiomFields) as AxiomType[]).filter(isLogicalType).map(type => kindOf(type)),
)

/** Without their annotations. */
function* logicalAxioms(ontology: Ontology): Generator<OwlAxiom> {
  const { table } = ontology
  for (const node of ontology.nodes()) {
    const bare = table.bare(node)
    if (logicalKinds.has(table.nodes.kind(bare))) yield ontology.read(bare) as OwlAxiom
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

function entitiesOf(ontologies: readonly Ontology[], kind: EntityKind): Iri[] {
  return [...new Set(ontologies.flatMap(ontology => [...ontology.entities(kind)]))]
}
