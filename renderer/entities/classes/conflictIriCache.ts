import { type OntologyCopy, unknownCopy } from "../../core/ontologyCopy.ts"

/** What the axioms in conflict name, for every unsatisfiable class that was looked at since the last edit; in one copy at a time. */
const found = new Map<string, ReadonlySet<string>>()
let foundFor = unknownCopy

/** What was found in a copy; that of another one is forgotten. */
export function conflictIriCache(copy: OntologyCopy): Map<string, ReadonlySet<string>> {
  if (copy !== foundFor) found.clear()
  foundFor = copy
  return found
}

/** An edit may solve some of them and make others. */
export function forgetConflicts(): void {
  found.clear()
}
