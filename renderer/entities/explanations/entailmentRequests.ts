/*
 * Turns what an editor shows into the question a reasoner can be asked to justify, or into
 * undefined where there is none. Rows of a class go through a chain of cases, from instances and
 * empty classes over named relations to restrictions and general axioms, and the first that fits
 * decides. Items of properties and individuals need only the title and colour of their section.
 * Nothing is sent from here.
 */
import type { EntityWord } from "../../../protocol/entities.ts"
import type { EntailmentRequest, EntailmentType } from "../../../protocol/routes/reasoning.ts"
import { isHttpIri } from "../../core/iriNames.ts"
import { type AxiomEntry, isTrueFlag, owlNothing, relatedIri } from "../../ontology/classItem.ts"
import { targetIri } from "../itemPieces.ts"
import type { SectionTheme } from "../SectionFrame.tsx"

interface AxiomRowPlace {
  readonly parentEntityIri: string | undefined
  readonly dataProperties: readonly { readonly id: string }[]
}

/**
 * Relations between two named classes; any other type of row finds nothing here.
 */
const namedRelations: Readonly<Record<string, EntailmentType>> = {
  SubClassOf: "SUBCLASS_OF",
  EquivalentTo: "EQUIVALENT_CLASSES",
  DisjointWith: "DISJOINT_CLASSES",
}

/** What can be asked about an axiom's row; nothing for what no reasoner justifies. */
export function entailmentForAxiomRow(
  axiom: AxiomEntry,
  { parentEntityIri, dataProperties }: AxiomRowPlace,
): EntailmentRequest | undefined {
  if (!parentEntityIri) return undefined
  const related = relatedIri(axiom.id)
  // The only case that swaps the sides: the individual in the row is the subject, and the class it
  // is listed under is the target.
  if (axiom.type === "Instance" && isHttpIri(related)) {
    return { entailmentType: "CLASS_ASSERTION", subjectIri: related, targetIri: parentEntityIri }
  }
  // Being under or equal to the empty class both mean having no members, so they share one
  // question without a target. It comes before the named relations, which would otherwise ask
  // about an ordinary pair of classes.
  if (related === owlNothing && axiom.type !== "DisjointWith") {
    return { entailmentType: "UNSATISFIABLE_CLASS", subjectIri: parentEntityIri }
  }
  // An expression is kept out of the named relations even if its id looks like an IRI.
  const isExpression = isTrueFlag(axiom.isRestriction) || isTrueFlag(axiom.isComplex)
  const relation = namedRelations[axiom.type ?? ""]
  if (!isExpression && isHttpIri(related) && relation) {
    return { entailmentType: relation, subjectIri: parentEntityIri, targetIri: related }
  }
  const restriction = entailmentOfRestriction(axiom, dataProperties)
  // A restriction speaks of the class whose row it is, whereas a general axiom brings a subject of
  // its own. Rows without a definition end up as undefined there.
  return restriction ? { ...restriction, subjectIri: parentEntityIri } : entailmentOfGeneralAxiom(axiom)
}

/** "(A and B) SubClassOf C" with named classes. */
function entailmentOfGeneralAxiom({ definition = "", names = {} }: AxiomEntry) {
  // "('Hot dish' and B) SubClassOf C" gives "'Hot dish'", "B" and "C". The text is split at the
  // first "and", so longer or nested sides remain in one piece, such as "(has some B", which then
  // has no entry in `names`.
  const sides = /^\(?(.+?) and (.+?)\)? SubClassOf (.+)$/i.exec(definition)?.slice(1) ?? []
  // The second class of the intersection travels in `propertyIri`, although it is no property.
  const [subjectIri, propertyIri, targetIri] = sides.map(name => names[name]?.iri)
  return subjectIri && propertyIri && targetIri
    ? ({ entailmentType: "INTERSECTION_SUBCLASS_OF", subjectIri, targetIri, propertyIri } as const)
    : undefined
}

function entailmentOfRestriction(
  { type, isRestriction, propertyIri, restrictionType, fillerIri, cardinality }: AxiomEntry,
  dataProperties: readonly { readonly id: string }[],
): Omit<EntailmentRequest, "subjectIri"> | undefined {
  if (!isTrueFlag(isRestriction) || (type !== "SubClassOf" && type !== "EquivalentTo")) return undefined
  if (!propertyIri || !fillerIri || !isHttpIri(fillerIri)) return undefined
  // Any property that isn't in the list counts as an object property.
  const isData = dataProperties.some(({ id }) => id === propertyIri)
  const relation = type === "EquivalentTo" ? "EQUIVALENT" : "SUBCLASS_OF"
  const statement = { targetIri: fillerIri, propertyIri }
  if (restrictionType === "some" || restrictionType === "only") {
    return {
      ...statement,
      entailmentType: `${relation}_${isData ? "DATA" : "OBJECT"}_RESTRICTION`,
      literalValue: restrictionType,
    }
  }
  const isCounted = restrictionType === "min" || restrictionType === "max" || restrictionType === "exactly"
  // Compared with undefined because 0 is a valid count. Counted restrictions on data properties
  // have no question.
  if (!isCounted || isData || cardinality === undefined) return undefined
  // "max" with 0 becomes "max:0". For equivalence the type is the same as for "some" and "only",
  // so just this value tells them apart.
  return {
    ...statement,
    entailmentType:
      relation === "EQUIVALENT" ? "EQUIVALENT_OBJECT_RESTRICTION" : "SUBCLASS_OF_OBJECT_CARDINALITY",
    literalValue: `${restrictionType}:${cardinality}`,
  }
}

interface SectionItemPlace {
  readonly parentEntityIri: string | undefined
  readonly sectionName: string | undefined
  /**
   * Serves only to turn away annotation properties.
   */
  readonly kind: EntityWord
  /** Green sections are about data properties. */
  readonly themeColor: SectionTheme
}

/** What can be asked about an item in a section of a property or an individual. */
export function entailmentForSectionItem(
  item: string,
  { parentEntityIri, sectionName = "", kind, themeColor }: SectionItemPlace,
): EntailmentRequest | undefined {
  const target = targetIri(item)
  if (!parentEntityIri || !isHttpIri(target) || kind === "annotationProperty") return undefined
  const property = themeColor === "green" ? "DATA_PROPERTY" : "OBJECT_PROPERTY"
  const properties = themeColor === "green" ? "DATA_PROPERTIES" : "OBJECT_PROPERTIES"
  // The keys must equal the section titles to the letter. Green with "Domains (Intersection)"
  // gives DATA_PROPERTY_DOMAIN; titles without a key give undefined, which is then returned as it
  // is.
  const types: Readonly<Record<string, EntailmentType>> = {
    "SubProperty Of": `SUB_${property}_OF`,
    "Inverse Of": "INVERSE_OBJECT_PROPERTIES",
    "Domains (Intersection)": `${property}_DOMAIN`,
    "Ranges (Intersection)": `${property}_RANGE`,
    "Equivalent To": `EQUIVALENT_${properties}`,
    "Disjoint With": `DISJOINT_${properties}`,
    Types: "CLASS_ASSERTION",
    "Same Individual As": "SAME_INDIVIDUAL",
    "Different Individual From": "DIFFERENT_INDIVIDUALS",
  }
  const entailmentType = types[sectionName]
  return entailmentType && { entailmentType, subjectIri: parentEntityIri, targetIri: target }
}
