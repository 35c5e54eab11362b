/*
 * Sorts and words the edits of a draft for display. An edit's type string drives most of it:
 * patterns tried in order give the category, its opening verb gives the change mark, and spaces
 * before the capitals give readable text. The edit's data supplies the entity's label and the IRI
 * used for comparing. Nothing here keeps state between calls.
 */
import type { DraftOperation } from "../../../protocol/routes/drafts.ts"
import { iriLocalName } from "../../core/iriNames.ts"
import { readText } from "../../core/readField.ts"
import { type ChangeMark, changeMarks } from "../drafts/Mark.tsx"

/** How the notes about a pull request sort and name its edits. */

type OperationData = DraftOperation["operationData"]

/**
 * The map from groupDraftOperations is not in this order; a caller that wants it must walk this
 * list and look each category up.
 */
export const draftCategoryOrder = [
  "Ontology merge",
  "Ontology header",
  "Classes",
  "Object Properties",
  "Data Properties",
  "Annotation Properties",
  "Individuals",
  "Datatypes",
  "Class Axioms",
  "GCI axioms",
  "Annotations",
  "Other",
] as const

type DraftCategory = (typeof draftCategoryOrder)[number]

/** By how an edit's type begins; the first that fits counts. */
const categories: readonly (readonly [pattern: RegExp, category: DraftCategory])[] = [
  [/^updateOntologyIri$/, "Ontology header"],
  [/^(add|update|delete)(OntologyAnnotation|Prefix)$/, "Ontology header"],
  [/^(add|delete)OntologyImport$/, "Ontology header"],
  [/^(add|update|delete)GCI$/, "GCI axioms"],
  [/^ontologyMerge$/, "Ontology merge"],
  [/^addClassExpression$/, "Class Axioms"],
  [/^(add|delete)AxiomAnnotation$/, "Annotations"],
  [/^(create|delete|update)Class/i, "Classes"],
  [/^(create|delete)ObjectProperty/i, "Object Properties"],
  [
    /^(add|delete)(PropertyDomain|PropertyRange|SubPropertyOf|InverseProperty|DisjointProperty|EquivalentProperty)/i,
    "Object Properties",
  ],
  [/^(create|delete)DataProperty/i, "Data Properties"],
  [/^(create|delete)AnnotationProperty/i, "Annotation Properties"],
  [/^(create|delete)Individual/i, "Individuals"],
  [/^(add|remove)ClassAssertion/i, "Individuals"],
  [/^(create|delete)Datatype/i, "Datatypes"],
  [/^(add|delete|update)(SubClassOf|EquivalentClass|DisjointWith)/i, "Class Axioms"],
  [/^(add|delete|update)Annotation/i, "Annotations"],
]

export function draftOperationCategory(type: string): DraftCategory {
  // Order decides where patterns overlap: "deleteAnnotationProperty" also fits the later
  // "Annotations" pattern, but stops at "Annotation Properties".
  return categories.find(([pattern]) => pattern.test(type))?.[1] ?? "Other"
}

export function groupDraftOperations(
  operations: readonly DraftOperation[],
): ReadonlyMap<DraftCategory, readonly DraftOperation[]> {
  // Categories appear in the order their first edit arrives, and one without edits has no entry.
  // Within a group the incoming order stays.
  const groups = new Map<DraftCategory, DraftOperation[]>()
  for (const operation of operations) {
    const category = draftOperationCategory(operation.operationType)
    const group = groups.get(category)
    if (group) group.push(operation)
    else groups.set(category, [operation])
  }
  return groups
}

/**
 * A type that begins with none of these verbs, such as "ontologyMerge", counts as changed, like an
 * update.
 */
export function changeSymbol(type: string): ChangeMark {
  if (/^(create|add)/i.test(type)) return changeMarks.added
  return /^(delete|remove)/i.test(type) ? changeMarks.removed : changeMarks.changed
}

/** Whom an edit concerns, for people. */
export function draftEntityLabel(type: string, data: OperationData | undefined): string {
  if (!data) return ""
  return readText(data, "label") ?? (iriLocalName(readText(data, "iri") ?? readText(data, "target")) || type)
}

/** Whom an edit concerns, for comparing; empty for what is about no entity. */
export function draftTargetIri(data: OperationData | undefined): string {
  return readText(data, "iri") ?? readText(data, "target") ?? readText(data, "classIri") ?? ""
}

/** "Add Sub Class Of" for "addSubClassOf". */
export function humanizeOperationType(type: string): string {
  // Each capital gets its own space, so "addGCI" becomes "Add G C I". Trimming matters for a type
  // that starts with a capital.
  const words = type.replace(/[A-Z]/g, " $&").trim()
  return words.charAt(0).toUpperCase() + words.slice(1)
}
