/*
 * Puts the result of an ontology merge into words, as one line or as titles, counts and names for
 * each kind. describeMergeSummary joins a phrase for each kind that has something to tell. The
 * helpers check the types of what they read, so an incomplete summary gives a shorter text instead
 * of an error.
 */
import type { MergedKind, MergeSummary } from "../../protocol/routes/drafts.ts"

/** What a merge has done, in words. */

const mergeKindNouns: Readonly<Record<string, readonly [singular: string, plural: string]>> = {
  class: ["class", "classes"],
  objectProperty: ["object property", "object properties"],
  dataProperty: ["data property", "data properties"],
  annotationProperty: ["annotation property", "annotation properties"],
  individual: ["individual", "individuals"],
  datatype: ["datatype", "datatypes"],
}

const otherNouns = ["other item", "other items"] as const

/** The heading above entities of a kind. */
export function mergeKindTitle(kind: string): string {
  const [, nouns] = mergeKindNouns[kind] ?? otherNouns
  return nouns.charAt(0).toUpperCase() + nouns.slice(1)
}

/**
 * The order here is also the order of the parts in a phrase.
 */
export const mergeSummaryActions = ["added", "changed", "removed", "copies"] as const

type MergeAction = (typeof mergeSummaryActions)[number]

export function mergeKindItems(merged: MergedKind, action: MergeAction): readonly string[] {
  const names: unknown = merged[action]
  return Array.isArray(names) ? names.map(String) : []
}

/**
 * The count sent wins over the list, which may name fewer items than were merged.
 */
export function mergeKindCount(merged: MergedKind, action: MergeAction): number {
  const count = merged[`${action}Count`]
  return typeof count === "number" ? count : mergeKindItems(merged, action).length
}

/** Such as "2 classes added (Cat, Dog), 1 changed". */
function describeMergeKind(merged: MergedKind): string {
  const parts: string[] = []
  for (const action of mergeSummaryActions) {
    const count = mergeKindCount(merged, action)
    if (count === 0) continue
    const [singular, plural] = mergeKindNouns[merged.kind] ?? otherNouns
    // Before "copy added" the noun stays singular: "3 class copies added", but "3 classes added".
    const noun = count === 1 || action === "copies" ? singular : plural
    // Only the first part names the kind; filter removes the false that stands in its place later.
    const words = [count, parts.length === 0 && noun, actionWords(action, count)].filter(Boolean).join(" ")
    const names = action === "changed" ? [] : mergeKindItems(merged, action).slice(0, 3)
    // Five added items show three names and then ", …"; changed ones show no names, so no brackets
    // either.
    const more = count > names.length ? ", …" : ""
    parts.push(names.length > 0 ? `${words} (${names.join(", ")}${more})` : words)
  }
  return parts.join(", ")
}

function actionWords(action: MergeAction, count: number): string {
  if (action !== "copies") return action
  return count === 1 ? "copy added" : "copies added"
}

/** `fallback` names the merged file where the summary does not. */
export function describeMergeSummary(summary: MergeSummary | undefined, fallback?: string): string {
  // An empty description also gives way to the fallback.
  const name = summary?.description || fallback
  const head = name ? `Ontology merge — ${name}` : "Ontology merge"
  const phrases = mergedKinds(summary).map(describeMergeKind).filter(Boolean)
  return phrases.length > 0 ? `${head}: ${phrases.join("; ")}` : head
}

export function mergedKinds(summary: MergeSummary | undefined): readonly MergedKind[] {
  return Array.isArray(summary?.kinds) ? summary.kinds : []
}
