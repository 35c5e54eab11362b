/*
 * Merges the rule groups of the sibling modules into one table keyed by operation type, against
 * which incoming type names are checked. Where two groups share a key, the later spread wins, and
 * the compiler rejects the table when a type of the protocol has no rule.
 */
import type { MutationOpType } from "../../protocol/mutations.ts"
import { annotationRules } from "./annotating.ts"
import { classAxiomRules } from "./classAxiomRules.ts"
import { creationRules } from "./creating.ts"
import { deletionRules } from "./deleting.ts"
import { individualRules } from "./describingIndividuals.ts"
import type { EditRule } from "./EditRule.ts"
import { classRelationRules } from "./relatingClasses.ts"
import { propertyRules } from "./relatingProperties.ts"

/** Every type of edit that the page sends. */
export const editRules = {
  ...creationRules,
  ...deletionRules,
  ...annotationRules,
  ...classRelationRules,
  ...classAxiomRules,
  ...propertyRules,
  ...individualRules,
} as const satisfies Record<MutationOpType, EditRule>

export type EditType = keyof typeof editRules

export function isEditType(type: string): type is EditType {
  // Own keys only, so an inherited name such as "toString" is no edit.
  return Object.hasOwn(editRules, type)
}
