/*
 * Finds the axioms that name an entity, in the open ontology and its imports, and describes what
 * each has to do with it. A generator walks the axioms and yields between them, and a function
 * chosen by the kind of entity turns each axiom into uses. An empty answer from that function is
 * not final: allUses then supplies a general use unless the IRI is standard or the axiom merely
 * introduces a name. Labels, kinds and the shortened axiom text are added last, so the functions
 * for each kind deal only with axioms and IRIs.
 */
import type { UsageEntry } from "../../protocol/entities.ts"
import { UNKNOWN } from "../owl/AxiomTable.ts"
import type { Axiom, AxiomType, Iri, ObjectPropertyExpression } from "../owl/axioms.ts"
import { type Ontology, whileUnchanged } from "../owl/Ontology.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import type { Steps } from "../timeSlices.ts"
import { annotationText } from "./annotationsOf.ts"
import { axiomText } from "./axiomText.ts"
import { targetText } from "./propertyItem.ts"
import type { RelationTarget } from "./propertyRelations.ts"
import { entityWord } from "./writeWithNames.ts"

/** What one axiom has to do with the entity. Subject and target are entities or expressions. */
interface Use {
  readonly type: string
  readonly subject: RelationTarget
  readonly target?: RelationTarget
  readonly chain?: readonly ObjectPropertyExpression[]
  readonly value?: string
}

/**
 * Expects an axiom that names the IRI somewhere. Several branches rely on this and do not check it
 * again.
 */
type UsesOf = (axiom: Axiom, iri: Iri) => readonly Use[]
export type UsagesOf = (open: NamedOntology, iri: Iri) => Promise<readonly UsageEntry[]>

/**
 * These calls run while the module loads, before the code below them. That works because usagesBy
 * and the functions passed to it are hoisted declarations; as constants further down they would
 * throw here.
 */
export const classUsages = usagesBy(usesOfClass)
export const propertyUsages = usagesBy(usesOfProperty)
export const individualUsages = usagesBy(usesOfIndividual)
export const datatypeUsages = usagesBy(usesOfDatatype)
export const annotationPropertyUsages = usagesBy(usesOfAnnotationProperty)

/** Some entities stand in very many axioms. */
function usagesBy(usesOf: UsesOf): UsagesOf {
  return (open, iri) => whileUnchanged([open.ontology], () => usages(open, iri, usesOf))
}

function* usages(open: NamedOntology, iri: Iri, usesOf: UsesOf): Steps<UsageEntry[]> {
  const found: UsageEntry[] = []
  for (const { ontology } of [open, ...open.imports])
    for (const axiom of axiomsNaming(ontology, iri)) {
      // An axiom that is stated both here and in an import is reported once, from the open
      // ontology.
      if (ontology === open.ontology || !open.ontology.has(axiom))
        found.push(...usagesIn(open, axiom, iri, usesOf))
      // Skipped axioms yield too, so a long run of repeated ones still leaves points to pause at.
      yield
    }
  return found
}

function* axiomsNaming(ontology: Ontology, iri: Iri): Generator<Axiom> {
  // Names belong to the table of one ontology, so the IRI is looked up anew in each. An ontology
  // that does not know it contributes nothing.
  const name = ontology.table.findName(iri)
  if (name === UNKNOWN) return
  for (const axiom of ontology.nodesNaming(name).sort(ontology.order.compare)) yield ontology.read(axiom)
}

function usagesIn(open: NamedOntology, axiom: Axiom, iri: Iri, usesOf: UsesOf): UsageEntry[] {
  const labelOf = (target: RelationTarget) =>
    typeof target === "string" ? open.names.label(target) : open.names.expression(target)
  const uses = allUses(axiom, iri, usesOf)
  // The axiom is written out only when there is a use to show, and then once for all its uses.
  if (uses.length === 0) return []
  const text = axiomText(open, axiom)
  // The text is repeated in each use, so its length multiplies: 3,000 different individuals give
  // 2,999 uses of one axiom. A text of 1,200 characters is cut to 1,000 and an ellipsis.
  const context = text.length > longestContext ? `${text.slice(0, longestContext)}…` : text
  return uses.map(
    ({ type, subject, target, chain, value }): UsageEntry => ({
      type,
      subject: targetText(open, subject),
      subjectLabel: labelOf(subject),
      subjectType: typeof subject === "string" ? entityWord(open, subject) : undefined,
      target: target && targetText(open, target),
      targetLabel: target && labelOf(target),
      targetType: typeof target === "string" ? entityWord(open, target) : undefined,
      value: chain?.map(labelOf).join(" o ") ?? value,
      context,
    }),
  )
}

/** Thousands of individuals that differ from each other stand in one axiom, and each is a use. */
const longestContext = 1_000
/** These only say that there is something of this name. */
const nameTypes: readonly AxiomType[] = ["Declaration", "OntologyIri", "VersionIri", "Import"]
/**
 * Words for axioms that the function for the entity's kind had no answer to; types not listed here
 * become "restriction".
 */
const otherTypes: Partial<Record<AxiomType, string>> = {
  Rule: "rule",
  HasKey: "key",
  DisjointUnion: "union",
  AnnotationAssertion: "annotation",
  OntologyAnnotation: "annotation",
}

/** Whatever the deletion of an entity would change is a use of it. */
function allUses(axiom: Axiom, iri: Iri, usesOf: UsesOf): readonly Use[] {
  const uses = usesOf(axiom, iri)
  if (uses.length > 0 || isStandardIri(iri) || nameTypes.includes(axiom.type)) return uses
  // Reached for kinds whose own function ignores annotations, such as datatypes. The entity is the
  // subject here, so the property and its value are shown instead.
  if (axiom.type === "AnnotationAssertion" && axiom.subject === iri)
    return [{ type: "annotation", subject: axiom.property, value: annotationText(axiom.value) }]
  // A rule has no subject, so the entity stands in for it.
  return [{ type: otherTypes[axiom.type] ?? "restriction", subject: subjectOf(axiom) ?? iri }]
}

/** Whom an axiom is about, of several equals the first; a rule is about nobody. */
function subjectOf(axiom: Axiom): RelationTarget | undefined {
  // The order of the checks matters, because an axiom can have several of these fields. An
  // assertion has a subject and a property and is about the subject; a sub-property axiom has both
  // sides and is about the lower one.
  if ("subject" in axiom) return axiom.subject
  if ("individual" in axiom) return axiom.individual
  if ("property" in axiom) return axiom.property
  if ("subClass" in axiom) return axiom.subClass
  if ("class" in axiom) return axiom.class
  if ("classes" in axiom) return axiom.classes[0]
  if ("subProperty" in axiom) return axiom.subProperty
  if ("superProperty" in axiom) return axiom.superProperty
  if ("properties" in axiom) return axiom.properties[0]
  if ("individuals" in axiom) return axiom.individuals[0]
  return "datatype" in axiom ? axiom.datatype : undefined
}

function usesOfClass(axiom: Axiom, iri: Iri): readonly Use[] {
  switch (axiom.type) {
    case "ClassAssertion":
      // For an individual asserted to be in "A and B", the use of B is an "intersection", not an
      // "instance".
      return [
        { type: axiom.class === iri ? "instance" : placeIn(axiom.class, iri), subject: axiom.individual },
      ]
    case "SubClassOf":
      if (axiom.superClass === iri) return [{ type: "subclass", subject: axiom.subClass }]
      // The class is on neither side by itself, so it is searched for within the expressions of
      // the whole axiom.
      if (axiom.subClass !== iri) return [{ type: placeIn(axiom, iri), subject: axiom.subClass }]
      // An expression as superclass gives nothing here; allUses then reports a "restriction" with
      // the class itself as subject.
      return typeof axiom.superClass === "string" ? [{ type: "superclass", subject: axiom.superClass }] : []
    case "EquivalentClasses":
    case "DisjointClasses": {
      const type = axiom.type === "EquivalentClasses" ? "equivalent" : "disjoint"
      // Expressions are left out, so a class that is equivalent only to expressions gets an empty
      // list and falls through to allUses.
      const named = axiom.classes.filter(member => typeof member === "string" && member !== iri)
      if (axiom.classes.includes(iri)) return named.map(subject => ({ type, subject }))
      // The class is inside a member. For A equivalent to "B and C", the use of C is an
      // "intersection" with subject A; the first member serves when none is named.
      return [{ type: placeIn(axiom.classes, iri), subject: named[0] ?? axiom.classes[0]! }]
    }
    case "DisjointUnion":
      return axiom.class === iri ? [] : [{ type: "union", subject: axiom.class }]
    case "ObjectPropertyDomain":
    case "DataPropertyDomain":
    case "AnnotationPropertyDomain":
      return [{ type: "domain", subject: axiom.property }]
    case "ObjectPropertyRange":
    case "AnnotationPropertyRange":
      return [{ type: "range", subject: axiom.property }]
    case "AnnotationAssertion":
      return axiom.subject === iri
        ? [{ type: "annotation_on_class", subject: axiom.property, value: annotationText(axiom.value) }]
        : [{ type: "annotation", subject: axiom.subject }]
    default:
      return []
  }
}

function usesOfProperty(axiom: Axiom, iri: Iri): readonly Use[] {
  switch (axiom.type) {
    case "ObjectPropertyAssertion":
    case "NegativeObjectPropertyAssertion": {
      const type = axiom.type.startsWith("Neg") ? "negative_object" : "assertion_object"
      return [{ type, subject: axiom.subject, target: axiom.target }]
    }
    case "DataPropertyAssertion":
    case "NegativeDataPropertyAssertion": {
      const type = axiom.type.startsWith("Neg") ? "negative_data" : "assertion_data"
      // The IRI can also be that of the individual in the assertion, which is no use as a
      // property.
      return axiom.property === iri ? [{ type, subject: axiom.subject, value: axiom.value.value }] : []
    }
    case "ObjectPropertyDomain":
    case "DataPropertyDomain":
    case "AnnotationPropertyDomain":
      // A property that occurs only inside the domain expression is left to allUses, which calls
      // it a "restriction".
      return isNamed(axiom.property, iri) ? [{ type: "domain", subject: iri, target: axiom.domain }] : []
    case "ObjectPropertyRange":
    case "DataPropertyRange":
    case "AnnotationPropertyRange":
      return isNamed(axiom.property, iri) ? [{ type: "range", subject: iri, target: axiom.range }] : []
    case "SubObjectPropertyOf":
    case "SubDataPropertyOf":
    case "SubAnnotationPropertyOf": {
      // The type tells what the other side is to this property, while subject and target keep the
      // direction of the axiom. For P below Q, P gets "superProperty" and Q gets "subProperty",
      // both with subject P and target Q.
      const type = isNamed(axiom.subProperty, iri) ? "superProperty" : "subProperty"
      return [{ type, subject: axiom.subProperty, target: axiom.superProperty }]
    }
    case "SubPropertyChainOf":
      return [{ type: "propertyChain", subject: axiom.superProperty, chain: axiom.chain }]
    case "InverseObjectProperties":
    case "EquivalentObjectProperties":
    case "EquivalentDataProperties":
    case "DisjointObjectProperties":
    case "DisjointDataProperties": {
      // "InverseObjectProperties" becomes "inverse" and "EquivalentDataProperties" becomes
      // "equivalent".
      const type = axiom.type.replace(/(Object|Data)Properties$/, "").toLowerCase()
      const members: readonly RelationTarget[] = axiom.properties
      return members.filter(member => member !== iri).map(target => ({ type, subject: iri, target }))
    }
    default: {
      // Takes the characteristic from the type name: "FunctionalDataProperty" gives "Functional".
      // Types that do not end this way give no use here.
      const characteristic = /^(.*)(Object|Data)Property$/.exec(axiom.type)?.[1]
      return characteristic ? [{ type: "characteristic", subject: iri, value: characteristic }] : []
    }
  }
}

/** An axiom can be annotated as well as an entity. */
function usesOfAnnotationProperty(axiom: Axiom, iri: Iri): readonly Use[] {
  const annotations = ("annotations" in axiom && axiom.annotations) || []
  // An annotation assertion has a property and a value itself, so it is filtered together with the
  // annotations attached to the axiom. Two matching notes on one axiom make two uses.
  const notes = [...(axiom.type === "AnnotationAssertion" ? [axiom] : []), ...annotations].filter(
    ({ property }) => property === iri,
  )
  // Without a matching note the property may still stand in a domain, range or sub-property axiom.
  if (notes.length === 0) return usesOfProperty(axiom, iri)
  const subject = subjectOf(axiom) ?? iri
  return notes.map(({ value }) => ({ type: "annotation", subject, value: annotationText(value) }))
}

function usesOfIndividual(axiom: Axiom, iri: Iri): readonly Use[] {
  switch (axiom.type) {
    case "ClassAssertion":
      return [{ type: "assertion", subject: axiom.class }]
    case "ObjectPropertyAssertion":
    case "NegativeObjectPropertyAssertion":
      // Shows the other end: for "a knows b" the use of a has subject b, and that of b has subject
      // a.
      return [{ type: "assertion", subject: axiom.subject === iri ? axiom.target : axiom.subject }]
    case "DataPropertyAssertion":
    case "NegativeDataPropertyAssertion":
      return [{ type: "assertion", subject: axiom.property, value: axiom.value.value }]
    case "SameIndividual":
    case "DifferentIndividuals": {
      const type = axiom.type === "SameIndividual" ? "same" : "different"
      return axiom.individuals.filter(member => member !== iri).map(subject => ({ type, subject }))
    }
    case "AnnotationAssertion":
      return axiom.subject === iri
        ? [{ type: "annotation", subject: axiom.property, value: annotationText(axiom.value) }]
        : [{ type: "annotation", subject: axiom.subject }]
    default:
      return []
  }
}

function usesOfDatatype(axiom: Axiom, iri: Iri): readonly Use[] {
  switch (axiom.type) {
    case "DataPropertyRange":
      // A datatype directly as range is a "range"; one inside a larger data range is a
      // "restriction".
      return [{ type: axiom.range === iri ? "range" : "restriction", subject: axiom.property }]
    case "DatatypeDefinition":
      // The datatype's own definition gives nothing here, so allUses reports it with the datatype
      // as its own subject.
      return axiom.datatype === iri ? [] : [{ type: "restriction", subject: axiom.datatype }]
    case "SubClassOf":
      return [{ type: "restriction", subject: axiom.subClass }]
    case "EquivalentClasses":
      return [{ type: "restriction", subject: axiom.classes[0]! }]
    default:
      return []
  }
}

function isNamed(property: ObjectPropertyExpression, iri: Iri): boolean {
  // An inverse expression counts as naming the property that it inverts.
  return property === iri || (typeof property !== "string" && property.property === iri)
}

type Place = "restriction" | "intersection" | "union"

/** What is directly around the entity in an expression that holds it somewhere. */
function placeIn(part: unknown, iri: Iri): Place {
  return findPlace(part, iri, "restriction") ?? "restriction"
}

/**
 * Searches depth first and returns the place of the first match, or undefined when the IRI is not
 * in this part.
 */
function findPlace(part: unknown, iri: Iri, around: Place): Place | undefined {
  if (part === iri) return around
  if (typeof part !== "object" || part === null) return undefined
  const type = "type" in part ? part.type : undefined
  // A list passes on what surrounds it, so members of an intersection are still seen as in one.
  // Any other object resets the place: in "A and (r some B)", A is in an "intersection" but B in a
  // "restriction".
  const inside =
    type === "ObjectIntersectionOf"
      ? "intersection"
      : type === "ObjectUnionOf"
        ? "union"
        : Array.isArray(part)
          ? around
          : "restriction"
  for (const inner of Object.values(part)) {
    const place = findPlace(inner, iri, inside)
    if (place) return place
  }
  return undefined
}
