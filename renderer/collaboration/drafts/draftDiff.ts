/*
 * Turns an untyped server reply into a complete DraftDiff and works out which of its conflicts
 * still lack a choice. normalizeDraftDiff reads the reply field by field and gives a default to
 * what is missing or of the wrong type, so code that shows the result needs no checks of its own.
 * conflictKeysOf then lists the keys under which choices are stored, and openConflictsText counts
 * those without one.
 */
import {
  type ChangeWord,
  type ConflictChoices,
  type DraftDiff,
  draftDiffKindOrder,
  type EntityChange,
  type HeaderChange,
  type HeaderValue,
} from "../../../protocol/comparison.ts"
import { readField, readText } from "../../core/readField.ts"

export const draftHeaderFieldLabels: Readonly<Record<string, string>> = {
  ontologyIri: "Ontology IRI",
  versionIri: "Version IRI",
  ontologyAnnotations: "Ontology annotations",
  imports: "Imports",
}

const changeWords: readonly ChangeWord[] = ["added", "removed", "changed"]

/** A whole comparison, whatever a server answers; of an answer that is none, an empty one. */
export function normalizeDraftDiff(reply: unknown): DraftDiff {
  // Strictly true is needed: "true" or 1 reads as false.
  const isSet = (name: string) => readField(reply, name) === true
  // This may be undefined, in which case the counts below become 0 and the items an empty list.
  const otherAxioms = readField(reply, "otherAxioms")
  return {
    available: isSet("available"),
    baselineLost: isSet("baselineLost"),
    publicChangedSinceDraft: isSet("publicChangedSinceDraft"),
    conflictCount: countIn(reply, "conflictCount"),
    changes: listIn(reply, "changes").map(entityChange),
    header: listIn(reply, "header").map(headerChange),
    otherAxioms: {
      added: countIn(otherAxioms, "added"),
      removed: countIn(otherAxioms, "removed"),
      items: listIn(otherAxioms, "items").map(item => ({
        axiom: readText(item, "axiom") ?? "",
        change: readField(item, "change") === "removed" ? "removed" : "added",
      })),
    },
  }
}

/**
 * An unknown word does not drop the entry: a change of "modified" becomes "changed", and a kind
 * outside draftDiffKindOrder becomes "other".
 */
function entityChange(sent: unknown): EntityChange {
  return {
    entityIri: readText(sent, "entityIri") ?? "",
    entityLabel: readText(sent, "entityLabel"),
    kind: draftDiffKindOrder.find(kind => kind === readField(sent, "kind")) ?? "other",
    change: changeWords.find(word => word === readField(sent, "change")) ?? "changed",
    yourAxioms: listIn(sent, "yourAxioms").map(String),
    publicAxioms: listIn(sent, "publicAxioms").map(String),
    conflict: readField(sent, "conflict") === true,
  }
}

function headerChange(sent: unknown): HeaderChange {
  return {
    field: readText(sent, "field") ?? "",
    baselineValue: headerValue(readField(sent, "baselineValue")),
    yourValue: headerValue(readField(sent, "yourValue")),
    publicValue: headerValue(readField(sent, "publicValue")),
    conflict: readField(sent, "conflict") === true,
  }
}

/**
 * Keeps no value apart from an empty one: null gives undefined, but [] stays a list and 0 becomes
 * "0".
 */
function headerValue(sent: unknown): HeaderValue | undefined {
  if (Array.isArray(sent)) return sent.map(String)
  return sent === undefined || sent === null ? undefined : String(sent)
}

/**
 * A count sent as text, such as "3", is not parsed but read as 0.
 */
function countIn(record: unknown, name: string): number {
  const count = readField(record, name)
  return typeof count === "number" ? count : 0
}

function listIn(record: unknown, name: string): readonly unknown[] {
  const list = readField(record, name)
  return Array.isArray(list) ? list : []
}

/** By this the choice for a field of the header is sent. */
export function headerConflictKey(field: string): string {
  return `header:${field}`
}

/**
 * Entities go by their bare IRI and header fields by a prefixed key, entities first. Choices must
 * be stored under these same keys, or openConflictsText goes on counting the conflict as open.
 */
export function conflictKeysOf({ changes, header }: DraftDiff): readonly string[] {
  return [
    ...changes.filter(({ conflict }) => conflict).map(({ entityIri }) => entityIri),
    ...header.filter(({ conflict }) => conflict).map(({ field }) => headerConflictKey(field)),
  ]
}

/** Such as "1 conflict still needs a choice"; nothing once all have one. */
export function openConflictsText(diff: DraftDiff, choices: ConflictChoices): string | undefined {
  const count = conflictKeysOf(diff).filter(key => !choices[key]).length
  if (count === 0) return undefined
  return `${count === 1 ? "1 conflict still needs" : `${count} conflicts still need`} a choice`
}
