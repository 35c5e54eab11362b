/*
 * Turns the user's clicks on conflicts into the resolutions sent with a merge. Choices are
 * collected in a map keyed by mergeConflictKey, which withResolution extends without changing the
 * old map, and buildConflictResolutions converts it when the request is made.
 */
import type {
  ConflictAction,
  ConflictResolutions,
  MergeAnalysis,
  MergeConflict,
} from "../../../protocol/routes/merging.ts"

export type ChosenActions = Readonly<Record<string, ConflictAction>>

export const defaultSuffix = "_imported"

/**
 * The type is part of the key because one IRI can be in conflict as two kinds of entity, and each
 * needs its own choice.
 */
export function mergeConflictKey({ entityIRI, entityType }: MergeConflict): string {
  return `${entityIRI}::${entityType}`
}

/** What follows the first "#", else the last "/". */
export function mergeEntityShortName(iri = ""): string {
  // An IRI ending in "#Dog" gives "Dog", and one ending in "/Cat" gives "Cat". If both attempts
  // come out empty, as with a trailing "/", the whole IRI is returned.
  return iri.split("#")[1] || iri.slice(iri.lastIndexOf("/") + 1) || iri
}

/** A choice for one entity also holds for those beneath it. */
export function withResolution(
  chosen: ChosenActions,
  { conflicts, classHierarchy, propertyHierarchy }: MergeAnalysis,
  conflict: MergeConflict,
  action: ConflictAction,
): ChosenActions {
  const beneath = { ...classHierarchy, ...propertyHierarchy }
  // A set takes each IRI once, so an entity with several parents is visited once and a cycle in
  // the hierarchy still ends.
  const reached = new Set([conflict.entityIRI])
  // It grows while it is gone through.
  for (const iri of reached) for (const child of beneath[iri] ?? []) reached.add(child)
  // The filter below compares IRIs alone. Without this removal, a conflict with the same IRI but
  // another entity type would be given the action too.
  reached.delete(conflict.entityIRI)
  const below = conflicts.filter(({ entityIRI }) => reached.has(entityIRI))
  return {
    ...chosen,
    ...Object.fromEntries([conflict, ...below].map(each => [mergeConflictKey(each), action])),
  }
}

export function buildConflictResolutions(chosen: ChosenActions, suffix: string): ConflictResolutions {
  // Only a rename carries a suffix, and an empty one becomes "_imported".
  return Object.fromEntries(
    Object.entries(chosen).map(([key, action]) => [
      key,
      action === "RENAME_SOURCE" ? { action, renameSuffix: suffix || defaultSuffix } : { action },
    ]),
  )
}
