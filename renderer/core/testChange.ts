import type { AppliedChange } from "../../protocol/changes.ts"

/** For tests: an applied edit that makes nothing out of date but what is named. */
export function appliedChange(differences: Partial<AppliedChange>): AppliedChange {
  return {
    changeSetId: crypto.randomUUID(),
    auditId: crypto.randomUUID(),
    direction: "APPLY",
    user: { id: "ann", name: "Ann" },
    label: "Edit",
    version: 2,
    lists: [],
    iris: [],
    parents: [],
    counts: {
      classCount: 0,
      objectPropertyCount: 0,
      dataPropertyCount: 0,
      individualCount: 0,
      annotationPropertyCount: 0,
      gciCount: 0,
      hiddenGciCount: 0,
    },
    ...differences,
  }
}
