/*
 * Describes the relation sections of an entity's editor as plain data: for each kind of entity,
 * which list of its record a section shows, which relation its edits are told, what kind its
 * entries have and how it looks. The field names are checked against the property and individual
 * items, so a section can't point to a list that neither has. Classes and datatypes have no
 * sections in this table. Titles are more than captions: entailmentForSectionItem looks up section
 * names by the same spelling, case included, so a reworded title there finds no question to ask.
 */
import type { EntityWord, TextNames } from "../../protocol/entities.ts"
import type { RelationName } from "../editing/combinedEdits.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import type { EntityRecord } from "../ontology/entityRecord.ts"
import type { IndividualItem } from "../ontology/individualItem.ts"
import type { PropertyItem } from "../ontology/propertyItem.ts"
import type { SectionTheme } from "./SectionFrame.tsx"

/**
 * Passed on so that whoever reads the sections can take the type of their `relation` from the same
 * module.
 */
export type { RelationName }

/**
 * The lists of properties and of individuals under one set of keys, which `field` in a section
 * draws on. Pick refuses a key that its item type lacks, so renaming a list there stops this from
 * compiling instead of leaving a section that reads nothing.
 */
type ListFields = Pick<
  PropertyItem,
  | "equivalentProperties"
  | "superProperties"
  | "inverseProperties"
  | "domains"
  | "ranges"
  | "disjointProperties"
  | "propertyChains"
> &
  Pick<IndividualItem, "types" | "sameIndividualAs" | "differentIndividualFrom">

/** What an entity is related to. */
export type RelatedLists = { readonly [Field in keyof ListFields]?: readonly string[] }

/**
 * Fits every kind of entity because each list is optional: an individual has no domains and a
 * property has no types. Readers therefore have to take a missing list as well as an empty one.
 */
export type RelatedEntity = EntityRecord & RelatedLists & { readonly names?: TextNames }

/** One section of an editor: what an entity is related to in one way. */
export interface RelationSection {
  /** By which requests about annotations on axioms name the section, too. */
  readonly title: string
  /** For whoever does not know the word yet; `{name}` is the entity. */
  readonly meaning: string
  /** The list of the entity's record. */
  readonly field: keyof ListFields
  /** What edits of its entries are told. */
  readonly relation: RelationName
  /** The kind of its entries, unless they can be of any. */
  readonly entries?: EntityWord
  /**
   * Follows the kind of the entity that owns the section, not the kind of the entries. The domains
   * of a data property are classes, yet their section is green, and in entailmentForSectionItem
   * green is what turns "Domains (Intersection)" into DATA_PROPERTY_DOMAIN rather than
   * OBJECT_PROPERTY_DOMAIN.
   */
  readonly colour: SectionTheme
  /** Say what can be added, that there is nothing, and what could not be removed, in other words than the title. */
  readonly addName?: string
  /**
   * Of the sections below, only "Types" sets this and its two neighbours; for the others, whoever
   * shows them has to find words of its own.
   */
  readonly emptyMessage?: string
  readonly removalFailure?: string
  /** Stands in the second column, where there is room for two. */
  readonly isAside?: boolean
}

/**
 * Spread into the sections whose entries are object properties themselves. Domains and ranges hold
 * classes, so they repeat the colour and name their own entries. Without `as const` both values
 * would widen to plain strings and no longer fit EntityWord and SectionTheme.
 */
const objectProperties = { entries: "objectProperty", colour: "blue" } as const
/**
 * The same for data properties. Their ranges are the exception that names datatypes, where the
 * ranges of object properties name classes.
 */
const dataProperties = { entries: "dataProperty", colour: "green" } as const
/**
 * For the sections that relate individuals to individuals; "Types" spells out its fields because
 * its entries are classes.
 */
const individuals = { entries: "individual", colour: "purple" } as const

/** The sections of each kind, in the order in which they stand. */
export const entityRelations: Readonly<Record<EntityKind, readonly RelationSection[]>> = {
  Classes: [],
  ObjectProperties: [
    {
      title: "Equivalent To",
      meaning: "properties that always hold together with {name}",
      field: "equivalentProperties",
      relation: "equivalent",
      ...objectProperties,
    },
    {
      title: "SubProperty Of",
      meaning: "what also holds wherever {name} does",
      field: "superProperties",
      relation: "subProperty",
      ...objectProperties,
    },
    {
      title: "Inverse Of",
      meaning: "{name} read in the other direction",
      field: "inverseProperties",
      relation: "inverse",
      ...objectProperties,
    },
    {
      title: "Domains (Intersection)",
      meaning: "whatever has {name} is all of these",
      field: "domains",
      relation: "domain",
      entries: "class",
      colour: "blue",
      isAside: true,
    },
    {
      title: "Ranges (Intersection)",
      meaning: "whatever {name} leads to is all of these",
      field: "ranges",
      relation: "range",
      entries: "class",
      colour: "blue",
      isAside: true,
    },
    {
      title: "Disjoint With",
      meaning: "properties that never hold together with {name}",
      field: "disjointProperties",
      relation: "disjoint",
      ...objectProperties,
      isAside: true,
    },
    {
      title: "SuperProperty Of (Chain)",
      meaning: "steps that together make {name}",
      field: "propertyChains",
      relation: "chain",
      ...objectProperties,
      isAside: true,
    },
  ],
  DataProperties: [
    {
      title: "Equivalent To",
      meaning: "properties that always hold together with {name}",
      field: "equivalentProperties",
      relation: "equivalent",
      ...dataProperties,
    },
    {
      title: "SubProperty Of",
      meaning: "what also holds wherever {name} does",
      field: "superProperties",
      relation: "subProperty",
      ...dataProperties,
    },
    {
      title: "Domains (Intersection)",
      meaning: "whatever has {name} is all of these",
      field: "domains",
      relation: "domain",
      entries: "class",
      colour: "green",
      isAside: true,
    },
    {
      title: "Ranges (Intersection)",
      meaning: "whatever {name} leads to is all of these",
      field: "ranges",
      relation: "range",
      entries: "datatype",
      colour: "green",
      isAside: true,
    },
    {
      title: "Disjoint With",
      meaning: "properties that never hold together with {name}",
      field: "disjointProperties",
      relation: "disjoint",
      ...dataProperties,
      isAside: true,
    },
  ],
  AnnotationProperties: [
    {
      title: "Domains (intersection)",
      meaning: "what {name} is said of",
      field: "domains",
      relation: "domain",
      colour: "orange",
    },
    {
      title: "Range (intersection)",
      meaning: "what the values of {name} are",
      field: "ranges",
      relation: "range",
      colour: "orange",
    },
    {
      title: "Superproperties",
      meaning: "what {name} is a special case of",
      field: "superProperties",
      relation: "subProperty",
      entries: "annotationProperty",
      colour: "orange",
    },
  ],
  Individuals: [
    {
      title: "Types",
      meaning: "the classes that {name} belongs to",
      field: "types",
      relation: "type",
      entries: "class",
      colour: "purple",
      addName: "Add type",
      emptyMessage: "No types defined",
      removalFailure: "Failed to remove type assertion",
    },
    {
      title: "Same Individual As",
      meaning: "other names of the same thing",
      field: "sameIndividualAs",
      relation: "same",
      ...individuals,
      isAside: true,
    },
    {
      title: "Different Individual From",
      meaning: "things that are certainly not {name}",
      field: "differentIndividualFrom",
      relation: "different",
      ...individuals,
      isAside: true,
    },
  ],
  Datatypes: [],
}
