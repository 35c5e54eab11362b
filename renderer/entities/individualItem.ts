import type { TextNames } from "./classItem.ts"
import type { ListedEntity } from "./entityRecord.ts"

/** One individual. */
export interface IndividualItem extends ListedEntity {
  /** Class IRIs or class expressions. */
  readonly types?: readonly string[]
  readonly propertyAssertions?: readonly PropertyAssertion[]
  readonly sameIndividualAs?: readonly string[]
  readonly differentIndividualFrom?: readonly string[]
  readonly names?: TextNames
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

/** What an assertion's target is called: an individual by its label, else by its local name; a literal by its text. */
export function assertionTarget({ targetLabel, targetIri = "", targetLiteral }: PropertyAssertion): string {
  return targetLabel || targetLiteral || targetIri.slice(targetIri.lastIndexOf("#") + 1)
}
