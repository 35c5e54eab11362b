/*
 * Turns the result of import resolution into the label, tone and explanation shown for one import.
 * The checks run from the strongest finding to the weakest and the first hit wins, so an IRI that
 * is both loaded and failed counts as loaded.
 */
import type { ImportResolution } from "../../../protocol/routes/header.ts"

export interface ImportBadge {
  readonly label: string
  readonly tone: "success" | "warning" | "error" | "neutral"
  readonly detail: string
}

/** What became of an import of the open ontology. */
export function importResolutionBadge(
  importIri: string,
  resolution: Partial<ImportResolution> = {},
): ImportBadge {
  const { loaded = [], declaredOnly = [], failed } = resolution
  if (loaded.includes(importIri)) {
    return {
      label: "Loaded",
      tone: "success",
      detail: "Imported ontology content was resolved and loaded into this project graph.",
    }
  }
  // Only own keys count, so an IRI that equals an inherited name such as "toString" is not taken
  // for a failure. An empty reason gives way to the general sentence.
  if (typeof failed === "object" && failed !== null && Object.hasOwn(failed, importIri)) {
    return { label: "Failed", tone: "error", detail: failed[importIri] || "Import could not be loaded." }
  }
  if (declaredOnly.includes(importIri)) {
    return {
      label: "Declared only",
      tone: "warning",
      detail: "The owl:imports declaration exists, but content was not resolved on the server.",
    }
  }
  return {
    label: "Declared",
    tone: "neutral",
    detail: "Declared by owl:imports. Load status is unknown until import resolution runs.",
  }
}
