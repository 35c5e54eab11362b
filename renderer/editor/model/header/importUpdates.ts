/** What became of other ontologies that import one whose IRI was changed. */
interface ImportUpdate {
  readonly name?: string
  readonly projectId: string
  readonly owner?: string
  readonly reason?: string
}

/**
 * `||` rather than `??`, so an empty name also gives way to the project id.
 */
function displayName({ name, projectId }: ImportUpdate): string {
  return name || projectId
}

export function describeUpdatedImports(updated: readonly ImportUpdate[] = []): string | undefined {
  // An empty or absent list gives undefined, not a sentence with nothing in it.
  if (updated.length === 0) return undefined
  return `Imports updated in: ${updated.map(displayName).join(", ")}.`
}

export function describeSkippedImports(skipped: readonly ImportUpdate[] = []): string | undefined {
  if (skipped.length === 0) return undefined
  const names = skipped.map(update =>
    update.owner ? `${displayName(update)} (owner: ${update.owner})` : displayName(update),
  )
  const subject =
    skipped.length === 1 ? "1 ontology still imports" : `${skipped.length} ontologies still import`
  const verb = skipped.length === 1 ? "was" : "were"
  return `${subject} the old IRI and ${verb} not updated because ${whySkipped(skipped)}: ${names.join(", ")}. Ask the owner to update the import.`
}

/**
 * Only the wording of `reason` tells the cases apart: "edit rights" in upper or lower case means
 * not editable, and anything else, a missing reason included, counts as a failed update.
 */
function whySkipped(skipped: readonly ImportUpdate[]): string {
  const notEditable = skipped.filter(({ reason }) => /edit rights/i.test(reason ?? ""))
  if (notEditable.length === skipped.length) return "you can't edit them"
  if (notEditable.length === 0) return "the update failed"
  // Mixed case: of 2 skipped, 1 matches, which is neither all nor none.
  return "you can't edit some of them and the update failed for the others"
}
