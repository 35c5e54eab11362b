import type { IndividualDetails, PropertyAssertion } from "../../protocol/entities.ts"
import type { ListedEntity } from "./entityRecord.ts"

/** One individual: of what the server tells as much as is known. */
export interface IndividualItem extends ListedEntity, Partial<Omit<IndividualDetails, keyof ListedEntity>> {
  readonly inferredTypes?: readonly { readonly iri: string; readonly label: string }[]
}

/** What an assertion's target is called: an individual by its label, else by its local name; a literal by its text. */
export function assertionTarget({ targetLabel, targetIri = "", targetLiteral }: PropertyAssertion): string {
  return targetLabel || targetLiteral || targetIri.slice(targetIri.lastIndexOf("#") + 1)
}
