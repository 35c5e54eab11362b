import type { AnnotationLiteral, AnnotationMap } from "./annotationMap.ts"

/** One individual. */
export interface IndividualItem {
  readonly id: string
  readonly iri?: string
  readonly label: string
  readonly annotations?: AnnotationMap
  readonly annotationLiterals?: readonly AnnotationLiteral[]
  /** It stands in a list, never in a tree. */
  readonly children?: undefined
  readonly hasChildren?: undefined
  /** Class IRIs or class expressions. */
  readonly types?: readonly string[]
  readonly propertyAssertions?: readonly PropertyAssertion[]
  readonly sameIndividualAs?: readonly string[]
  readonly differentIndividualFrom?: readonly string[]
  readonly fuzzyMemberships?: readonly { readonly classIri: string; readonly degree: number }[]
  readonly inferredTypes?: readonly { readonly iri: string; readonly label: string }[]
}

export interface PropertyAssertion {
  readonly id: string
  readonly propertyIri: string
  readonly propertyLabel: string
  readonly isObjectProperty: boolean
  readonly targetIri?: string
  readonly targetLabel?: string
  readonly targetLiteral?: string
  /** With the datatype, what tells two literals of the same text apart. */
  readonly language?: string
  readonly datatype?: string
  readonly isNegative?: boolean
  readonly isInferred?: boolean
}
