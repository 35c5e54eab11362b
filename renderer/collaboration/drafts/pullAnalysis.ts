import type { PullAnalysis, PullConflict } from "../../../protocol/comparison.ts"

/** What the analysis of a pull means for its dialog. */
export interface PullFindings {
  readonly phase: "baseline_lost" | "no_changes" | "ready"
  readonly message: string
  readonly safeChanges: readonly PullConflict[]
  readonly conflicts: readonly PullConflict[]
  readonly draftOnlyCount: number
}

export const baselineLostText =
  "The starting snapshot of your draft was lost, so we can't tell what changed in Public since you started. Publish your draft or re-add the missing items."

const directCompareText =
  "The starting snapshot of your draft was lost, so we can't tell who changed what. Choose what to keep for each difference."

/** Without what the draft began with, a server may still compare both copies directly. */
export function pullAnalysisPhase(
  answer: Partial<PullAnalysis> & { readonly message?: string },
): PullFindings {
  const {
    safeChanges = [],
    conflicts = [],
    draftOnlyCount = 0,
    baselineLost,
    directCompare,
    message,
  } = answer
  const found = { safeChanges, conflicts, draftOnlyCount }
  if (baselineLost && !directCompare)
    return { ...found, phase: "baseline_lost", message: message || baselineLostText }
  return {
    ...found,
    phase: safeChanges.length + conflicts.length === 0 ? "no_changes" : "ready",
    message: directCompare ? message || directCompareText : "",
  }
}

const kindLabels: Partial<Record<PullConflict["kind"], string>> = {
  public_only: "New in Public",
  different: "Changed",
  header: "Ontology header",
}

export function pullConflictKindLabel(kind: PullConflict["kind"]): string | undefined {
  return kindLabels[kind]
}

/** An ontology has one IRI of each kind, and of what the draft lacks there is one version. */
export function canMergePullConflict({ kind, field }: Pick<PullConflict, "kind" | "field">): boolean {
  return kind !== "public_only" && field !== "ontologyIri" && field !== "versionIri"
}
