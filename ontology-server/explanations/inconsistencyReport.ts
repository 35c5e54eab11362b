/*
 * Turns the justifications of an inconsistency into causes that an author can act on. Each
 * justification goes through `findClash`, which looks for an individual that follows to be in two
 * disjoint named classes. Such a clash is told as a property violation if a domain or range
 * together with a stated type accounts for it, and else as an individual violation; without a
 * clash the cause is a general contradiction. The wording comes from labels, while the comparisons
 * are made on IRIs.
 */
import type {
  InconsistencyCause,
  InconsistencyReport,
  IndividualViolation,
  PropertyViolation,
} from "../../protocol/routes/reasoning.ts"
import type { AxiomOf, ClassExpression, Individual, Iri, OwlAxiom } from "../owl/axioms.ts"
import { entails } from "../reasoning/entails.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import type { Justification } from "./findJustifications.ts"
import { textWithEntities } from "./justificationRecords.ts"

/** Tells an author which statements contradict each other and what may be done about it; `justifications` are why nothing can exist. */
export function inconsistencyReport(
  open: OpenOntology,
  justifications: readonly Justification[],
): InconsistencyReport {
  // An empty list is read as consistency, so a caller that knows of an inconsistency must not pass
  // one.
  if (justifications.length === 0)
    return { isConsistent: true, message: "The ontology is consistent.", totalIssues: 0, causes: [] }
  // The order matters beyond display: the filter below keeps the first cause with a given
  // description, which is then the shortest. General contradictions share one description and
  // carry no violations, so they are exempt from that filter and stay separate.
  const all = justifications
    .toSorted((one, other) => one.length - other.length)
    .map(justification => causeOf(open, justification))
  // The same clash follows in many ways, of which the shortest tells most.
  const causes = all.filter(
    ({ violations, description }, index) =>
      !violations || all.findIndex(other => other.description === description) === index,
  )
  const count = causes.length === 1 ? "One cause was found." : `${causes.length} causes were found.`
  return {
    isConsistent: false,
    message: `The ontology is inconsistent. ${count}`,
    totalIssues: causes.length,
    causes,
  }
}

function causeOf(open: OpenOntology, justification: Justification): InconsistencyCause {
  const texts = justification.map(axiom => textWithEntities(open, axiom))
  // Keyed by IRI, so an entity that occurs in several axioms is listed once.
  const named = new Map(texts.flatMap(({ entities }) => entities).map(entity => [entity.iri, entity]))
  const linked = { axioms: texts.map(({ text }) => text), entities: [...named.values()] }
  const clash = findClash(justification)
  // Not every contradiction runs through disjoint classes: SameIndividual and DifferentIndividuals
  // on the same pair clash without any class.
  if (!clash)
    return {
      title: "Statements that contradict each other",
      type: "CONTRADICTION",
      severity: "error",
      description: "These axioms cannot all be true.",
      ...linked,
      tips: ["Change or remove any one of these axioms."],
    }
  const label = (iri: Iri) => open.names.label(iri)
  const individual = label(clash.individual)
  const [one, other] = clash.classes.map(label)
  // The property reading is tried first because it is the narrower one; `individualViolation` has
  // an answer for any clash. Further down, the key `property` tells the two apart.
  const violation =
    propertyViolation(label, justification, clash) ?? individualViolation(label, justification, clash)
  return {
    title: `“${individual}” belongs to classes that exclude each other`,
    type: "property" in violation ? "PROPERTY_VIOLATION" : "DISJOINT_CLASSES",
    severity: "error",
    description: `Nothing can belong to both “${one}” and “${other}”, but “${individual}” does.`,
    violations: [violation],
    ...linked,
    tips: [
      "property" in violation
        ? `Check whether “${individual}” is used with “${violation.property}” by mistake, or whether the ${violation.constraintKind} of “${violation.property}” is too narrow.`
        : `Check the types of “${individual}”, and of the classes above them.`,
      `If something can be both “${one}” and “${other}”, remove what makes them disjoint.`,
    ],
  }
}

/**
 * What `findClash` hands to the two ways of telling a violation. Membership of `individual` in
 * both `classes` follows from `others` alone.
 */
interface Clash {
  readonly individual: Individual
  readonly classes: readonly [Iri, Iri]
  /** The justification without the axiom by which the classes exclude each other. */
  readonly others: Justification
}

/** An individual that follows to be in two classes, and the axiom that keeps them apart. */
function findClash(justification: Justification): Clash | undefined {
  const individuals = new Set(justification.flatMap(individualsIn))
  for (const axiom of justification) {
    if (axiom.type !== "DisjointClasses" && axiom.type !== "DisjointUnion") continue
    // The disjointness has to go before anything is asked. With it the axioms are inconsistent,
    // and from inconsistent axioms everything follows, so each individual would seem to be in each
    // class. A justification has no axiom to spare, so what remains is consistent.
    const others = justification.filter(other => other !== axiom)
    // Members that are expressions rather than names are passed over, since a clash is reported
    // with the labels of two named classes.
    const classes = axiom.classes.filter(member => typeof member === "string")
    for (const individual of individuals) {
      // The first two classes that fit are taken. With :Pie, :Soup and :Salad disjoint and an
      // individual in :Pie and :Salad, the clash is between those two.
      const [one, other] = classes.filter(type => follows(others, type, individual))
      if (one !== undefined && other !== undefined) return { individual, classes: [one, other], others }
    }
  }
  return undefined
}

/** One class comes from the use of a property, the other one was stated. */
function propertyViolation(
  label: (iri: Iri) => string,
  justification: Justification,
  { individual, classes }: Clash,
): PropertyViolation | undefined {
  for (const constraint of axiomsOf(
    justification,
    "ObjectPropertyDomain",
    "DataPropertyDomain",
    "ObjectPropertyRange",
  )) {
    const { property } = constraint
    const isDomain = constraint.type !== "ObjectPropertyRange"
    const required = isDomain ? constraint.domain : constraint.range
    // For the classes :A and :B and a required :A this is :B. If the required class is neither of
    // them, this finds :A, but the `includes` check below then passes over the constraint.
    const conflicting = classes.find(type => type !== required)
    // A domain speaks of the subject of an assertion, a range of its target. Only assertions with
    // this very property count, so a use through a subproperty does not make a property violation.
    const isUsed = axiomsOf(justification, "ObjectPropertyAssertion", "DataPropertyAssertion").some(
      assertion =>
        assertion.property === property &&
        (isDomain ? assertion.subject : "target" in assertion && assertion.target) === individual,
    )
    if (
      !isUsed ||
      typeof property !== "string" ||
      typeof required !== "string" ||
      !classes.includes(required)
    )
      continue
    // The other class must be asserted outright. If it is itself derived, the next constraint is
    // tried, and in the end the clash is told as an individual violation.
    if (conflicting === undefined || !isStatedType(justification, conflicting, individual)) continue
    return {
      property: label(property),
      propertyIri: property,
      individual: label(individual),
      constraintKind: isDomain ? "domain" : "range",
      requiredClass: label(required),
      conflictingClass: label(conflicting),
    }
  }
  return undefined
}

function individualViolation(
  label: (iri: Iri) => string,
  justification: Justification,
  { individual, classes, others }: Clash,
): IndividualViolation {
  return {
    individual: label(individual),
    individualIri: individual,
    disjointClasses: classes.map(label),
    typeDerivations: classes.map(type => {
      // A stated type needs no explanation. For a derived one, the first stated class below it is
      // named: if :a is stated to be a :Stew and :Stew is below :Soup, then :Soup is reached via
      // :Stew. When no stated class leads there, as with a type that comes from a domain, `via`
      // stays undefined.
      const via = isStatedType(justification, type, individual)
        ? undefined
        : axiomsOf(justification, "ClassAssertion")
            .filter(assertion => assertion.individual === individual)
            .map(assertion => assertion.class)
            .find(stated => typeof stated === "string" && isBelow(others, stated, type))
      return { class: label(type), via: typeof via === "string" ? label(via) : undefined }
    }),
  }
}

/**
 * Looks for the assertion itself and asks no reasoner, unlike `follows`, which also accepts types
 * that are derived.
 */
function isStatedType(justification: Justification, type: Iri, individual: Individual): boolean {
  return axiomsOf(justification, "ClassAssertion").some(
    assertion => assertion.individual === individual && assertion.class === type,
  )
}

function follows(axioms: Justification, type: ClassExpression, individual: Individual): boolean {
  return entails(axioms, { type: "ClassAssertion", class: type, individual })
}

/** By what is said of classes alone. */
function isBelow(axioms: Justification, subClass: Iri, superClass: Iri): boolean {
  // Without the assertions, what is known of particular individuals cannot take part in the
  // answer. `axioms` must already lack the disjointness of the clash, as `others` does.
  const aboutClasses = axioms.filter(axiom => !axiom.type.endsWith("Assertion"))
  return entails(aboutClasses, { type: "SubClassOf", subClass, superClass })
}

/**
 * Keeps the order of the justification, not that of `types`. The type guard narrows the result to
 * the types asked for, so callers can read their fields without casts.
 */
function axiomsOf<Type extends OwlAxiom["type"]>(justification: Justification, ...types: readonly Type[]) {
  return justification.filter((axiom): axiom is AxiomOf<Type> & OwlAxiom =>
    types.some(type => type === axiom.type),
  )
}

/**
 * The individuals to be tried for a clash. Those that occur only in other kinds of axioms, such as
 * DifferentIndividuals, are not collected.
 */
function individualsIn(axiom: OwlAxiom): readonly Individual[] {
  switch (axiom.type) {
    case "ClassAssertion":
      return [axiom.individual]
    case "ObjectPropertyAssertion":
      return [axiom.subject, axiom.target]
    case "DataPropertyAssertion":
      return [axiom.subject]
    case "SameIndividual":
      return axiom.individuals
    default:
      return []
  }
}
