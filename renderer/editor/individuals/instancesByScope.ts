import { hasWords } from "../../../protocol/searchWords.ts"
import { type ClassInstanceEntry, isTrueFlag } from "../../ontology/classItem.ts"
import type { InstanceScope } from "../model/trees/classInstances.ts"

/** The individuals whose name or IRI has the text, as each scope shows them. */
export function instancesByScope(
  instances: readonly ClassInstanceEntry[],
  filter: string,
): Readonly<Record<InstanceScope, readonly ClassInstanceEntry[]>> {
  const all = instances.filter(({ id, label }) => hasWords(`${label}\n${id}`, filter))
  return {
    all,
    direct: all.filter(({ isInferred }) => !isTrueFlag(isInferred)),
    inferred: all.filter(({ isInferred }) => isTrueFlag(isInferred)),
  }
}
