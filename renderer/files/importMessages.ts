/*
 * Turns what the server reports about an import into short texts for users, and tells from its
 * events and records how far it has come. A message passes through the ordered replacements first;
 * only if nothing is left of it does the stage supply the words. The functions keep no state, so
 * they can be called in any order.
 */
import type { ImportStatusRecord } from "../../protocol/records.ts"

/** The server names its storage engines; users read neutral words. The order matters: whole sentences come first. */
const replacements: readonly (readonly [RegExp, string])[] = [
  [
    /Loading data into GraphDB \(this may take several minutes for large files\)\.\.\./gi,
    "Loading ontology data (large files may take several minutes)…",
  ],
  [/Loading into GraphDB\.\.\./gi, "Loading ontology data…"],
  [/Loading data into GraphDB/gi, "Loading ontology data"],
  [/Loading into GraphDB/gi, "Loading ontology data"],
  [/GraphDB load complete, computing metadata\.\.\./gi, "Data loaded, building index…"],
  [/GraphDB load complete/gi, "Data loaded"],
  [/Bulk import in progress/gi, "Importing…"],
  [/Triple store ready — loading class tree…?/gi, "Loading class hierarchy…"],
  [/Loading triples into Fuseki…?/gi, "Loading ontology data…"],
  [/Triples loaded, computing stats…?/gi, "Data loaded, computing statistics…"],
  [/Connection to GraphDB lost[^.]*/gi, "Connection lost during import"],
  [/Cannot connect to GraphDB[^.]*/gi, "Cannot connect to the ontology service"],
  [/GraphDB connection refused[^.]*/gi, "Ontology service connection refused"],
  [/GraphDB configuration/gi, "ontology service configuration"],
  [/import(?:ed)? into GraphDB/gi, "imported"],
  [/from GraphDB/gi, "from storage"],
  [/to GraphDB/gi, "to storage"],
  [/GraphDB/gi, "ontology database"],
  [/Fuseki/gi, ""],
  [/triple store/gi, "ontology"],
]

export function humanizeImportMessage(message: string | null | undefined): string {
  // Each pattern works on the result of the one before. Removing a name leaves gaps, so spaces are
  // joined first and then dropped before punctuation: "Started Fuseki , ready" ends as "Started,
  // ready".
  return replacements
    .reduce((text, [pattern, replacement]) => text.replace(pattern, replacement), message ?? "")
    .replace(/\s{2,}/g, " ")
    .replace(/\s+(?=[,.…])/g, "")
    .trim()
}

/**
 * The key type admits undefined so that a missing stage can be looked up like an unknown one.
 */
const stageTexts: ReadonlyMap<string | undefined, string> = new Map([
  ["parsing", "Parsing ontology file…"],
  ["graphdb-loading", "Loading ontology data…"],
  ["graphdb-load-complete", "Data loaded, building index…"],
  ["hierarchy-warming", "Loading class hierarchy…"],
  ["computing-metadata", "Computing ontology statistics…"],
  ["bulk_load", "Loading data…"],
  ["conversion", "Converting OWL format…"],
  ["format-conversion", "Converting format…"],
])

/** What an import is doing now: the server's own words, else what its stage means. */
export function importStageMessage(stage?: string, message?: string): string {
  // `||` matters here: a message can be humanized to an empty string, which `??` would keep.
  return humanizeImportMessage(message) || (stageTexts.get(stage) ?? "Processing…")
}

export function importStageText(metadata: ImportStatusRecord["metadata"]): string {
  return importStageMessage(metadata?.stage, metadata?.message)
}

export function isImportRunningEvent({ type }: Pick<ImportStatusRecord, "type">): boolean {
  return type === "IMPORT_STARTED" || type === "IMPORT_PROGRESS"
}

export function isImportCompletedEvent({ type }: Pick<ImportStatusRecord, "type">): boolean {
  return type === "IMPORT_COMPLETED"
}

/**
 * A failure while computing metadata is listed too, as the ontology itself is loaded by then.
 */
const stagesAfterLoading: readonly unknown[] = ["background-indexing", "metadata-ready", "metadata-error"]

/** Whether the ontology can be used while the server still counts and indexes. */
export function isMetadataStageDone(
  record: Pick<ImportStatusRecord, "metadata"> & { readonly status?: string },
): boolean {
  // Either the status or the stage is enough; a record without metadata is judged by its status
  // alone.
  return (
    record.status === "METADATA_READY" ||
    record.status === "METADATA_ERROR" ||
    stagesAfterLoading.includes(record.metadata?.stage)
  )
}

export function formatEta(milliseconds: number | null | undefined): string | null {
  // Null also covers zero, so callers can leave the estimate out instead of promising no wait.
  if (!milliseconds || milliseconds <= 0) return null
  // Rounded up, so 60,001 ms gives 2 minutes and 900,001 ms already exceeds the 15.
  const minutes = Math.ceil(milliseconds / 60_000)
  if (minutes <= 1) return "< 1 min"
  return minutes <= 15 ? `~${minutes} min` : "15+ min"
}

export function formatTripleCount(count: number): string {
  // Below a million the number is written in full, with the separators of the reader's locale;
  // 1,240,000 becomes "1.2M triples".
  return count >= 1_000_000
    ? `${(count / 1_000_000).toFixed(1)}M triples`
    : `${count.toLocaleString()} triples`
}
