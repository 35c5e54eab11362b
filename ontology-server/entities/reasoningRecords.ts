/*
 * Turns what the reasoner found into answers for the page. An answer built from conclusions looks
 * at isConsistent first and, when that is false, consists of the fixed text, empty lists or both.
 * Otherwise hierarchiesOf supplies the three inferred hierarchies, kept per conclusions object,
 * and summary adds the counts that classification and snapshot share. The inferred axioms go
 * another way: directRelations walks the taxonomies group by group, isStated drops what the
 * ontology or an import already says, and the rest becomes text.
 */
import type {
  Classification,
  Consistency,
  HierarchyAnswer,
  InconsistentClassification,
  InferredAxioms,
  NamedEntity,
  ReasonerType,
  ReasoningSnapshot,
} from "../../protocol/routes/reasoning.ts"
import type { AxiomOf, Iri } from "../owl/axioms.ts"
import { boundaries } from "../owl/Ontology.ts"
import { owl, rdf, rdfs } from "../owl/vocabulary.ts"
import type { Reasoned, Verdict } from "../reasoning/ReasonedOntology.ts"
import type { Conclusions } from "../reasoning/ReasoningEngine.ts"
import { BOTTOM, type Taxonomy, TOP } from "../reasoning/Taxonomy.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import { timeSlices } from "../timeSlices.ts"
import { axiomText } from "./axiomText.ts"
import { isDefinedClass } from "./classRows.ts"
import { downgradedWarning } from "./downgradedWarning.ts"
import { InferredHierarchy } from "./InferredHierarchy.ts"

const inconsistencyText = "The ontology is inconsistent. Open Explain Inconsistency to inspect the causes."
const mostAxioms = 1000

interface Hierarchies {
  readonly classes: InferredHierarchy
  readonly objectProperties: InferredHierarchy
  readonly dataProperties: InferredHierarchy
}

/** Whatever changes a label drops the conclusions, too. */
const hierarchies = new WeakMap<Conclusions, Hierarchies>()

/** The inferred hierarchies of an ontology for the page. */
export function hierarchiesOf(open: NamedOntology, conclusions: Conclusions): Hierarchies {
  const { names } = open
  // The conclusions alone are the key, so the hierarchies keep the names and the ontology of the
  // first call. Being weak, the map lets them go together with their conclusions.
  const known = hierarchies.get(conclusions) ?? {
    classes: new InferredHierarchy(conclusions.classes, names, [owl("Thing"), owl("Nothing")], iri =>
      isDefinedClass(open, iri),
    ),
    objectProperties: new InferredHierarchy(conclusions.objectProperties, names, [
      owl("topObjectProperty"),
      owl("bottomObjectProperty"),
    ]),
    dataProperties: new InferredHierarchy(conclusions.dataProperties, names, [
      owl("topDataProperty"),
      owl("bottomDataProperty"),
    ]),
  }
  hierarchies.set(conclusions, known)
  return known
}

export async function classificationRecord(
  open: NamedOntology,
  reasonerType: ReasonerType,
  reasoned: Reasoned,
): Promise<Classification | InconsistentClassification> {
  // An inconsistent ontology still gives a success here, while hierarchyRecord answers the same
  // case with success false.
  if (!reasoned.conclusions.isConsistent)
    return { success: true, inconsistent: true, issues: [inconsistencyText], message: inconsistencyText }
  const { classes, objectProperties, dataProperties } = hierarchiesOf(open, reasoned.conclusions)
  return {
    success: true,
    classHierarchy: await classes.depthList(),
    objectPropertyHierarchy: await objectProperties.depthList(),
    dataPropertyHierarchy: await dataProperties.depthList(),
    message: "Classification completed successfully",
    ...summary(open, reasonerType, reasoned),
  }
}

/** What is known of the classes as a whole. */
function summary(open: NamedOntology, reasonerType: ReasonerType, reasoned: Reasoned) {
  // Callers must turn inconsistent conclusions away first, because isConsistent is a fixed true
  // below. This call gets the hierarchies that the caller has already fetched and builds nothing
  // anew. With 10 classes, 2 of them unsatisfiable, satisfiableClasses is 8.
  const { classes, objectProperties, dataProperties } = hierarchiesOf(open, reasoned.conclusions)
  const unsatisfiableClasses = classes.impossible
  const totalClasses = classes.taxonomy.nameCount
  return {
    reasonerType,
    durationMs: reasoned.durationMs,
    equivalentClasses: equivalentClasses(classes),
    unsatisfiableClasses,
    totalClasses,
    stats: {
      classHierarchyNodes: totalClasses,
      objectPropertyNodes: objectProperties.taxonomy.nameCount,
      dataPropertyNodes: dataProperties.taxonomy.nameCount,
      individuals: open.entities.entities("NamedIndividual").length,
      satisfiableClasses: totalClasses - unsatisfiableClasses.length,
      unsatisfiableClasses: unsatisfiableClasses.length,
      isConsistent: true,
    },
    ...downgradedWarning(open, reasonerType, reasoned),
  }
}

export function consistencyRecord(
  open: NamedOntology,
  reasonerType: ReasonerType,
  verdict: Verdict,
): Consistency {
  // The verdict is enough for this answer, so no hierarchy is built for it.
  const { isConsistent, durationMs } = verdict
  return {
    consistent: isConsistent,
    isConsistent,
    reasonerType,
    durationMs,
    issues: isConsistent ? [] : [inconsistencyText],
    ...downgradedWarning(open, reasonerType, verdict),
  }
}

/** One of the hierarchies as a tree. */
export async function hierarchyRecord(
  open: NamedOntology,
  reasonerType: ReasonerType,
  reasoned: Reasoned,
  name: keyof Hierarchies,
): Promise<HierarchyAnswer> {
  if (!reasoned.conclusions.isConsistent)
    return { success: false, inconsistent: true, message: inconsistencyText, hierarchy: [] }
  const hierarchy = await hierarchiesOf(open, reasoned.conclusions)[name].tree()
  return { success: true, hierarchy, ...downgradedWarning(open, reasonerType, reasoned) }
}

/** What the page shows at once. The classes further down come when somebody opens what lies above them. */
export async function snapshotRecord(
  open: NamedOntology,
  reasonerType: ReasonerType,
  reasoned: Reasoned,
): Promise<ReasoningSnapshot> {
  const { conclusions, shortfalls, durationMs } = reasoned
  if (!conclusions.isConsistent)
    return {
      ...nothingInferred,
      success: true,
      consistent: false,
      inconsistency: { message: inconsistencyText, issues: [inconsistencyText] },
      reasonerType,
      durationMs,
    }
  const { classes, objectProperties, dataProperties } = hierarchiesOf(open, conclusions)
  // Classes come with their first level only, both property trees as a whole. A single shortfall
  // makes unsatisfiableKnown false, though summary still lists the unsatisfiable classes that were
  // found.
  return {
    success: true,
    consistent: true,
    classTree: classes.firstLevel,
    objectPropertyTree: await objectProperties.tree(),
    dataPropertyTree: await dataProperties.tree(),
    unsatisfiableKnown: shortfalls.length === 0,
    ...summary(open, reasonerType, reasoned),
  }
}

/**
 * Gives an inconsistent snapshot the same fields as a consistent one. The zeros do not count what
 * the ontology holds, and unsatisfiableKnown is false so that the empty list does not pass for a
 * finding.
 */
const nothingInferred = {
  classTree: [],
  objectPropertyTree: [],
  dataPropertyTree: [],
  equivalentClasses: [],
  unsatisfiableClasses: [],
  unsatisfiableKnown: false,
  totalClasses: 0,
  stats: {
    classHierarchyNodes: 0,
    objectPropertyNodes: 0,
    dataPropertyNodes: 0,
    individuals: 0,
    satisfiableClasses: 0,
    unsatisfiableClasses: 0,
    isConsistent: false,
  },
}

/**
 * The group at BOTTOM is left out because its classes are alike only in having no members. Size is
 * checked after equivalents has answered, so a group that yields a single entity is dropped.
 */
function equivalentClasses(classes: InferredHierarchy): NamedEntity[][] {
  return classes.taxonomy
    .largeGroups()
    .filter(group => group !== BOTTOM)
    .map(group => classes.equivalents(group).map(({ iri, label }) => ({ iri, label })))
    .filter(members => members.length > 1)
}

/**
 * A type added here also needs an entry in predicates, or that record no longer compiles.
 */
type Relation = AxiomOf<
  "SubClassOf" | "EquivalentClasses" | "ClassAssertion" | "SubObjectPropertyOf" | "SubDataPropertyOf"
>

/**
 * Subject and object repeat the two ends of the axiom, whose fields have other names in each type,
 * so that inferredAxioms can read them without telling the types apart.
 */
interface Inferred {
  readonly axiom: Relation
  readonly subject: Iri
  readonly object: Iri
}

const predicates: Readonly<Record<Relation["type"], Iri>> = {
  SubClassOf: rdfs("subClassOf"),
  EquivalentClasses: owl("equivalentClass"),
  ClassAssertion: rdf("type"),
  SubObjectPropertyOf: rdfs("subPropertyOf"),
  SubDataPropertyOf: rdfs("subPropertyOf"),
}

/** The direct relations between entities that nobody has stated. */
export async function inferredAxioms(
  open: NamedOntology,
  _: ReasonerType,
  { conclusions }: Reasoned,
): Promise<InferredAxioms> {
  const pause = timeSlices()
  const axioms: InferredAxioms["axioms"][number][] = []
  let totalInferredAxioms = 0
  if (!conclusions.isConsistent) return { axioms, totalInferredAxioms }
  for (const { axiom, subject, object } of directRelations(conclusions)) {
    // The relations come from a generator, so a pause here also holds up the walk through the
    // taxonomies.
    if (pause.isDue) await pause.take()
    if (isStated(open, axiom)) continue
    // Stated axioms are gone by now, so the total counts only new ones. It goes on beyond the
    // limit: 1,200 new relations give 1,000 entries and a total of 1,200, without the cost of text
    // for the last 200.
    if (++totalInferredAxioms > mostAxioms) continue
    axioms.push({
      axiomType: axiom.type,
      text: axiomText(open, axiom),
      subjectIri: subject,
      predicateIri: predicates[axiom.type],
      objectIri: object,
    })
  }
  return { axioms, totalInferredAxioms }
}

/**
 * The order matters once the limit is reached: subclasses come first, then both kinds of
 * properties, then equivalences, and types of individuals are the first to be cut.
 */
function* directRelations({
  classes,
  objectProperties,
  dataProperties,
  individuals,
}: Reasoned["conclusions"]): Generator<Inferred> {
  yield* relationsIn(classes, (subClass, superClass) => ({ type: "SubClassOf", subClass, superClass }))
  yield* relationsIn(objectProperties, (subProperty, superProperty) => ({
    type: "SubObjectPropertyOf",
    subProperty,
    superProperty,
  }))
  yield* relationsIn(dataProperties, (subProperty, superProperty) => ({
    type: "SubDataPropertyOf",
    subProperty,
    superProperty,
  }))
  for (let group = 0; group < classes.size; group++) {
    // relationsIn already covers this group by placing its members below one common name.
    if (group === BOTTOM) continue
    const [first, ...others] = classes.members(group)
    // The first member is paired with each of the others: A, B and C give A with B and A with C. B
    // with C follows from these.
    for (const other of others)
      if (first !== undefined)
        yield { axiom: { type: "EquivalentClasses", classes: [first, other] }, subject: first, object: other }
  }
  for (let number = 0; number < individuals.size; number++)
    for (const individual of individuals.members(number))
      for (const group of individuals.directTypes(number)) {
        // Membership in the top class says nothing, so it yields no type. Of equivalent classes
        // only the first is named, as the equivalences above lead to the others.
        const [type] = group === TOP ? [] : classes.members(group)
        // Individuals whose names begin with “_:” are blank nodes, which have no IRI of their own.
        if (type === undefined || individual.startsWith("_:")) continue
        yield {
          axiom: { type: "ClassAssertion", class: type, individual },
          subject: individual,
          object: type,
        }
      }
}

function* relationsIn(taxonomy: Taxonomy, below: (one: Iri, other: Iri) => Relation): Generator<Inferred> {
  for (let group = 0; group < taxonomy.size; group++) {
    if (group === TOP) continue
    // What can have no members lies below everything; that is worth saying once.
    const parents = group === BOTTOM ? [BOTTOM] : taxonomy.parents(group)
    for (const parent of parents) {
      const names = parent === TOP ? [] : taxonomy.members(parent)
      // One name stands for the whole parent group, preferably one from boundaries. If C and D lie
      // below the equivalent E and F, the result is C below E and D below E.
      const object = names.find(name => boundaries.has(name)) ?? names[0]
      if (object === undefined) continue
      // Within BOTTOM the group is its own parent, so the chosen name would otherwise be placed
      // below itself.
      for (const subject of taxonomy.members(group))
        if (subject !== object) yield { axiom: below(subject, object), subject, object }
    }
  }
}

/** Here or in an import. */
function isStated(open: NamedOntology, axiom: Relation): boolean {
  return [open.ontology, ...open.imports.map(({ ontology }) => ontology)].some(ontology => {
    // Being in the table is not enough: the axiom must also be stated by that ontology.
    const node = ontology.table.find(axiom)
    if (node >= 0 && ontology.states(node)) return true
    if (axiom.type !== "EquivalentClasses") return false
    // An equivalence may be stated in another order or among more classes. A with B counts as
    // stated when an axiom lists B, C and A.
    const [first = "", second = ""] = axiom.classes
    return ontology
      .find("EquivalentClasses", "classes", first)
      .some(({ classes }) => classes.includes(second))
  })
}
