import type { ClassDetails as SentDetails, AxiomEntry as SentEntry } from "../../protocol/entities.ts"
import { cardinalityWords, quantifierWords } from "../../protocol/expressionNames.ts"
import type { InferredChild, InferredClassDetails } from "../../protocol/routes/reasoning.ts"
import type { EntityRecord } from "./entityRecord.ts"
import { topDataProperty } from "./propertyItem.ts"

export const owlThing = "http://www.w3.org/2002/07/owl#Thing"
export const owlNothing = "http://www.w3.org/2002/07/owl#Nothing"

/** A flag as the server may write it; read it with `isTrueFlag`. */
type Flag = boolean | "true" | "false"

/** One axiom row of an entity editor's section: of what the server tells as much as is known. */
export interface AxiomEntry
  extends Pick<SentEntry, "id">,
    KnownOf<Omit<SentEntry, "id" | "type" | "cardinality">> {
  readonly type?: string
  readonly cardinality?: number | string
  readonly isInferred?: Flag
}

type KnownOf<Sent> = {
  readonly [Field in keyof Sent]?: Exclude<Sent[Field], undefined> extends boolean ? Flag : Sent[Field]
}

/** The axioms that the server's details list, and those that a reasoner adds to them. */
type ClassAxioms = {
  readonly [List in Extract<
    keyof (SentDetails & InferredClassDetails),
    `${string}Axioms`
  >]?: readonly AxiomEntry[]
}

/** One class as the hierarchies, the pickers and the class editor hold it; its id may be that of a synthetic node. */
export interface ClassItem extends EntityRecord, ClassAxioms {
  /** Absent or empty while `hasChildren` is true: not loaded yet. */
  readonly children?: readonly ClassItem[]
  readonly hasChildren?: boolean
  /** Its children are not all there or not the latest. */
  readonly isStale?: boolean
  readonly isUnsatisfiable?: boolean
  /** Stated to be equivalent to an expression. */
  readonly isDefined?: boolean
  /** Named equivalents that a reasoner found. */
  readonly equivalentClasses?: InferredChild["equivalentClasses"]
  readonly directInstanceCount?: number
  readonly inferredInstanceCount?: number
  readonly totalInstanceCount?: number
}

/** A class's annotations and axioms as the server sends them for the class editor. */
export interface ClassDetails extends Partial<EntityRecord>, ClassAxioms {
  /** The reply already carries the inferred lists. */
  readonly inferredFromOwlApi?: Flag
  readonly isUnsatisfiable?: Flag
}

const classAxiomTypes = ["SubClassOf", "EquivalentTo", "DisjointWith"] as const
export const cardinalityTypes: ReadonlySet<string> = new Set(cardinalityWords)

export type ClassAxiomType = (typeof classAxiomTypes)[number]
type RestrictionType = Exclude<(typeof quantifierWords)[number], "Self">

/** One object or data restriction in parts, as dialogs and axiom rows hand it to the class editor. */
export interface RestrictionData {
  readonly type: "objectRestriction" | "dataRestriction"
  readonly axiomType: ClassAxiomType
  readonly propertyIri: string
  readonly restrictionType: RestrictionType
  readonly fillerIri: string
  readonly cardinality?: number
  readonly isDataProperty: boolean
}

/** Where an anonymous-ancestor condition of a class comes from. */
export type AncestorOrigin =
  | { readonly kind: "asserted"; readonly fromDefinition: false }
  | {
      readonly kind: "inherited"
      readonly fromIri: string
      readonly fromLabel: string
      readonly fromDefinition: boolean
      readonly note?: string
    }

export interface ClassInstanceEntry {
  readonly id: string
  readonly iri?: string
  readonly label: string
  readonly isInferred?: Flag
}

/** Whether a flag is set, in either way of writing it. */
export function isTrueFlag(value: unknown): boolean {
  return value === true || value === "true"
}

/** The entity that an axiom relates to: the server may put more behind its IRI. */
export function relatedIri(axiomId: string): string {
  return axiomId.split("|||", 1)[0] ?? axiomId
}

export function isDataProperty(
  propertyIri: string,
  dataProperties: readonly { readonly id: string }[],
): boolean {
  return propertyIri === topDataProperty || dataProperties.some(({ id }) => id === propertyIri)
}

/** The parts of an axiom that is one restriction; null for every other axiom. */
export function restrictionDataForAxiom(
  axiom: AxiomEntry,
  dataProperties: readonly { readonly id: string }[],
): RestrictionData | null {
  const { propertyIri, restrictionType, fillerIri } = axiom
  const type = quantifierWords.find(known => known === restrictionType)
  if (!isTrueFlag(axiom.isRestriction) || !propertyIri || !type || type === "Self" || !fillerIri) return null
  const isData = isDataProperty(propertyIri, dataProperties)
  const cardinality = Number.parseInt(String(axiom.cardinality), 10)
  return {
    type: isData ? "dataRestriction" : "objectRestriction",
    axiomType: classAxiomTypes.find(known => known === axiom.type) ?? "SubClassOf",
    propertyIri,
    restrictionType: type,
    fillerIri,
    isDataProperty: isData,
    ...(cardinalityTypes.has(type) && Number.isFinite(cardinality) && { cardinality }),
  }
}
