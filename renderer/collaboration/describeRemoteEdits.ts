/*
 * Puts other people's edits into short phrases that stand behind a name. summarizeRemoteEdits
 * names the people through listPeople; for a single edit it adds what describeChangeType says, for
 * several only their number.
 */
import type { RemoteEditMessage } from "../../protocol/records.ts"

/**
 * Used when no better wording is found; a type missing here becomes "made a change".
 */
const phrases = new Map([
  ["CLASS_ADDED", "added a class"],
  ["CLASS_MODIFIED", "modified a class"],
  ["CLASS_DELETED", "deleted a class"],
  ["CLASS_RENAMED", "renamed a class"],
  ["PROPERTY_ADDED", "added a property"],
  ["PROPERTY_MODIFIED", "modified a property"],
  ["PROPERTY_DELETED", "deleted a property"],
  ["ANNOTATION_ADDED", "added an annotation"],
  ["ANNOTATION_MODIFIED", "modified an annotation"],
  ["ANNOTATION_DELETED", "deleted an annotation"],
  ["SUBCLASS_ADDED", "added a subclass relationship"],
  ["SUBCLASS_REMOVED", "removed a subclass relationship"],
  ["INDIVIDUAL_ADDED", "added an individual"],
  ["INDIVIDUAL_MODIFIED", "modified an individual"],
  ["INDIVIDUAL_DELETED", "deleted an individual"],
  ["DISJOINT_ADDED", "made classes disjoint"],
  ["DISJOINT_REMOVED", "removed disjoint axiom"],
  ["EQUIVALENT_ADDED", "added equivalent class"],
  ["EQUIVALENT_REMOVED", "removed equivalent class"],
  ["IMPORT_ADDED", "added an import"],
  ["IMPORT_REMOVED", "removed an import"],
  ["ONTOLOGY_ANNOTATION_ADDED", "added an ontology annotation"],
  ["ONTOLOGY_ANNOTATION_MODIFIED", "modified an ontology annotation"],
  ["ONTOLOGY_ANNOTATION_DELETED", "deleted an ontology annotation"],
  ["GCI_ADDED", "added a general class axiom"],
  ["GCI_REMOVED", "removed a general class axiom"],
  ["SPARQL_UPDATE", "executed a SPARQL update"],
  ["PROJECT_SAVED", "saved the project"],
  ["SWRL_RULE_ADDED", "added a SWRL rule"],
  ["SWRL_RULE_MODIFIED", "modified a SWRL rule"],
  ["SWRL_RULE_DELETED", "deleted a SWRL rule"],
])

/**
 * These types can name the class itself: with the label Pizza, CLASS_RENAMED gives `renamed
 * "Pizza"`, and without a usable label "renamed a class".
 */
const verbsBeforeLabel = new Map([
  ["CLASS_ADDED", "added"],
  ["CLASS_DELETED", "deleted"],
  ["CLASS_RENAMED", "renamed"],
])

/** What somebody did, to stand behind their name. */
export function describeChangeType(type: string, edit: RemoteEditMessage): string {
  const description = edit.metadata?.description
  // Only these two types use the description sent along. Its first letter is made small because a
  // name goes before it: "Restored version 3" becomes "restored version 3".
  const isDescribed = type === "ROLLBACK" || type === "CHANGE_SET_APPLIED"
  if (isDescribed && typeof description === "string" && description !== "") {
    return description.charAt(0).toLowerCase() + description.slice(1)
  }
  const verb = verbsBeforeLabel.get(type)
  const label = verb && shortLabel(edit)
  return label ? `${verb} "${label}"` : (phrases.get(type) ?? "made a change")
}

function shortLabel({ metadata, value, nodeId }: RemoteEditMessage): string | undefined {
  // The first of the three that is not empty is taken; an id that ends in "food#Pizza" gives
  // "Pizza".
  const label = metadata?.label || value || nodeId?.split(/[#/]/).pop()
  // A text of 80 characters or more, or one with "://", is refused without trying the next source,
  // and the general phrase is used.
  return typeof label === "string" && label.length < 80 && !label.includes("://") ? label : undefined
}

/** Edits that came one upon another, by as many people as there are names. */
export function summarizeRemoteEdits(
  count: number,
  names: readonly string[],
  last: RemoteEditMessage,
): string {
  const who = listPeople(names)
  return count === 1 ? `${who} ${describeChangeType(last.type, last)}` : `${count} changes by ${who}`
}

/** As many people as fit into a notice. */
export function listPeople([name = "", ...others]: readonly string[]): string {
  // No names give an empty text, two give "A and B", and three give "A and 2 others".
  if (others.length === 0) return name
  return `${name} and ${others.length === 1 ? others[0] : `${others.length} others`}`
}
