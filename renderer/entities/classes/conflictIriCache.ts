/** What the axioms in conflict name, for every unsatisfiable class that was looked at since the last edit; of one project at a time. */
const found = new Map<string, ReadonlySet<string>>()
let foundFor = ""

export function conflictIriCacheKey(
  reasoner: string,
  classIri: string,
  isDraft: boolean,
  userId: string | undefined,
): string {
  return [reasoner, isDraft ? `draft:${userId ?? ""}` : "published", classIri].join("::")
}

/** The project's conflicts; those of another project are forgotten. */
export function conflictIriCache(projectId: string): Map<string, ReadonlySet<string>> {
  if (projectId !== foundFor) found.clear()
  foundFor = projectId
  return found
}

/** An edit may solve some of them and make others. */
export function forgetConflicts(): void {
  found.clear()
}
