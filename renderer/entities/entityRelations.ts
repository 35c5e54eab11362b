import type { EntityWord, TextNames } from "../../protocol/entities.ts"
import type { RelationName } from "../editing/combinedEdits.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import type { EntityRecord } from "../ontology/entityRecord.ts"
import type { IndividualItem } from "../ontology/individualItem.ts"
import type { PropertyItem } from "../ontology/propertyItem.ts"
import type { SectionTheme } from "./SectionFrame.tsx"

export type { RelationName }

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

export type RelatedEntity = EntityRecord & RelatedLists & { readonly names?: TextNames }

/** One section of an editor: what an entity is related to in one way. */
export interface RelationSection {
  /** By which requests about annotations on axioms name the section, too. */
  readonly title: string
  /** The list of the entity's record. */
  readonly field: keyof ListFields
  /** What edits of its entries are told. */
  readonly relation: RelationName
  /** The kind of its entries, unless they can be of any. */
  readonly entries?: EntityWord
  readonly colour: SectionTheme
  /** Say what can be added, that there is nothing, and what could not be removed, in other words than the title. */
  readonly addName?: string
  readonly emptyMessage?: string
  readonly removalFailure?: string
  /** Stands in the second column, where there is room for two. */
  readonly isAside?: boolean
}

const objectProperties = { entries: "objectProperty", colour: "blue" } as const
const dataProperties = { entries: "dataProperty", colour: "green" } as const
const individuals = { entries: "individual", colour: "purple" } as const

/** The sections of each kind, in the order in which they stand. */
export const entityRelations: Readonly<Record<EntityKind, readonly RelationSection[]>> = {
  Classes: [],
  ObjectProperties: [
    { title: "Equivalent To", field: "equivalentProperties", relation: "equivalent", ...objectProperties },
    { title: "SubProperty Of", field: "superProperties", relation: "subProperty", ...objectProperties },
    { title: "Inverse Of", field: "inverseProperties", relation: "inverse", ...objectProperties },
    {
      title: "Domains (Intersection)",
      field: "domains",
      relation: "domain",
      entries: "class",
      colour: "blue",
      isAside: true,
    },
    {
      title: "Ranges (Intersection)",
      field: "ranges",
      relation: "range",
      entries: "class",
      colour: "blue",
      isAside: true,
    },
    {
      title: "Disjoint With",
      field: "disjointProperties",
      relation: "disjoint",
      ...objectProperties,
      isAside: true,
    },
    {
      title: "SuperProperty Of (Chain)",
      field: "propertyChains",
      relation: "chain",
      ...objectProperties,
      isAside: true,
    },
  ],
  DataProperties: [
    { title: "Equivalent To", field: "equivalentProperties", relation: "equivalent", ...dataProperties },
    { title: "SubProperty Of", field: "superProperties", relation: "subProperty", ...dataProperties },
    {
      title: "Domains (Intersection)",
      field: "domains",
      relation: "domain",
      entries: "class",
      colour: "green",
      isAside: true,
    },
    {
      title: "Ranges (Intersection)",
      field: "ranges",
      relation: "range",
      entries: "datatype",
      colour: "green",
      isAside: true,
    },
    {
      title: "Disjoint With",
      field: "disjointProperties",
      relation: "disjoint",
      ...dataProperties,
      isAside: true,
    },
  ],
  AnnotationProperties: [
    { title: "Domains (intersection)", field: "domains", relation: "domain", colour: "orange" },
    { title: "Range (intersection)", field: "ranges", relation: "range", colour: "orange" },
    {
      title: "Superproperties",
      field: "superProperties",
      relation: "subProperty",
      entries: "annotationProperty",
      colour: "orange",
    },
  ],
  Individuals: [
    {
      title: "Types",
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
      field: "sameIndividualAs",
      relation: "same",
      ...individuals,
      isAside: true,
    },
    {
      title: "Different Individual From",
      field: "differentIndividualFrom",
      relation: "different",
      ...individuals,
      isAside: true,
    },
  ],
  Datatypes: [],
}
