import type { Iri } from "../axioms.ts"
import type { Ontology } from "../Ontology.ts"
import { obo, oboInOwl, owl, rdfs } from "../vocabulary.ts"

interface OboTag {
  readonly property: Iri
  /** How its value is written; a quoted one has a list of sources behind it. */
  readonly value: "text" | "quoted" | "entity" | "flag"
  /** What files call the property, where its IRI does not tell. */
  readonly label?: string
}

const text = (property: Iri, label?: string): OboTag => ({ property, value: "text", ...(label && { label }) })
const flag = (property: Iri, label?: string): OboTag => ({ property, value: "flag", ...(label && { label }) })

export const namespaceProperty = oboInOwl("hasOBONamespace")
export const alternativeIdProperty = oboInOwl("hasAlternativeId")
export const replacedByProperty = obo("IAO_0100001")
/** Why a term is obsolete. */
export const reasonProperty = obo("IAO_0000231")

const annotationTags: Readonly<Record<string, OboTag>> = {
  is_anonymous: flag(oboInOwl("is_anonymous")),
  name: text(rdfs("label")),
  namespace: text(namespaceProperty, "has_obo_namespace"),
  alt_id: text(alternativeIdProperty, "has_alternative_id"),
  def: { property: obo("IAO_0000115"), value: "quoted", label: "definition" },
  comment: text(rdfs("comment")),
  subset: { property: oboInOwl("inSubset"), value: "entity", label: "in_subset" },
  builtin: flag(oboInOwl("builtin")),
  is_anti_symmetric: flag(obo("IAO_0000427"), "antisymmetric property"),
  is_cyclic: flag(oboInOwl("is_cyclic")),
  expand_assertion_to: { property: obo("IAO_0000425"), value: "quoted", label: "expand assertion to" },
  expand_expression_to: { property: obo("IAO_0000424"), value: "quoted", label: "expand expression to" },
  is_class_level: flag(oboInOwl("is_class_level")),
  is_obsolete: flag(owl("deprecated")),
  replaced_by: { property: replacedByProperty, value: "entity", label: "term replaced by" },
  consider: text(oboInOwl("consider"), "consider"),
  created_by: text(oboInOwl("created_by")),
  creation_date: text(oboInOwl("creation_date")),
}

/** The tags that annotate the thing they stand below. Any other tag is an annotation with its own name. */
export const oboTags: ReadonlyMap<string, OboTag> = new Map(Object.entries(annotationTags))

export const synonymScopes = ["EXACT", "BROAD", "NARROW", "RELATED"] as const

export function synonymProperty(scope: string): Iri {
  return oboInOwl(`has${scope[0]}${scope.slice(1).toLowerCase()}Synonym`)
}

export const xrefProperty = oboInOwl("hasDbXref")
export const synonymTypeProperty = oboInOwl("hasSynonymType")

/** Names a part of a definition that a qualifier is about, unless that is the first one alone. */
export const partProperty = rdfs("seeAlso")

/** Marks a chain that a relation always consists of. */
export const reversibleChain = obo("IAO_isReversiblePropertyChain")

const otherLabels: readonly (readonly [Iri, string])[] = [
  [xrefProperty, "database_cross_reference"],
  [synonymTypeProperty, "has_synonym_type"],
  [oboInOwl("hasScope"), "has_scope"],
  [oboInOwl("hasOBOFormatVersion"), "has_obo_format_version"],
  [oboInOwl("shorthand"), "shorthand"],
  [oboInOwl("SubsetProperty"), "subset_property"],
  [oboInOwl("SynonymTypeProperty"), "synonym_type_property"],
  ...synonymScopes.map(scope => [synonymProperty(scope), `has_${scope.toLowerCase()}_synonym`] as const),
]

/** Labels of the properties that tags stand for: a file need not tell them. */
export const oboLabels: ReadonlyMap<Iri, string> = new Map([
  ...[...oboTags.values()].flatMap(({ property, label }) => (label ? [[property, label] as const] : [])),
  ...otherLabels,
])

/** What files say that were not made by another program: it tells nothing about the ontology. */
export const ownVersion = "1.4"

/** Tags of the header that are annotations of the ontology. */
export const headerTags: ReadonlyMap<string, Iri> = new Map([
  ["format-version", oboInOwl("hasOBOFormatVersion")],
  ["remark", rdfs("comment")],
  ...[
    "date",
    "saved-by",
    "auto-generated-by",
    "default-namespace",
    "data-version",
    "namespace-id-rule",
    "logical-definition-view-relation",
    ...["equivalent", "genus-differentia", "relationship", "is_a", "has-subclass"].map(
      relation => `treat-xrefs-as-${relation}`,
    ),
  ].map(tag => [tag, oboInOwl(tag)] as const),
])

/** What says that a relation holds in a certain way, by tag. */
export const oboCharacteristics = {
  is_reflexive: "ReflexiveObjectProperty",
  is_symmetric: "SymmetricObjectProperty",
  is_transitive: "TransitiveObjectProperty",
  is_functional: "FunctionalObjectProperty",
  is_inverse_functional: "InverseFunctionalObjectProperty",
  is_asymmetric: "AsymmetricObjectProperty",
} as const

/** Qualifiers that say how a relation holds; all others annotate the statement. */
export const restrictions =
  /^(?:cardinality|(?:min|max)Cardinality|all_some|all_only|gci_relation|gci_filler)$/

/** The namespace of all terms that have none of their own. */
export function defaultNamespaceOf(ontology: Ontology): string | undefined {
  const property = headerTags.get("default-namespace")!
  const [usual] = ontology.find("OntologyAnnotation", "property", property)
  return typeof usual?.value === "object" ? usual.value.value : undefined
}
