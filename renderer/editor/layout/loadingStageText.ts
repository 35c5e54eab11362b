import { humanizeImportMessage } from "../../files/importMessages.ts"

const stages: readonly (readonly [words: readonly string[], text: string])[] = [
  [["detect", "format"], "Detecting format…"],
  [["sanitiz"], "Sanitising file…"],
  [["convert"], "Converting format…"],
  [["loading", "bulk", "import"], "Loading ontology data…"],
  [["index", "metadata", "background", "hierarchy"], "Building class index…"],
  [["queue", "wait"], "Waiting in queue…"],
]

/** The server's status as the user's words for what is going on; the first rule that fits counts. */
export function loadingStageText(status: string | undefined): string {
  const lower = status?.toLowerCase() ?? ""
  if (lower.includes("upload")) return humanizeImportMessage(status) || "Uploading file…"
  const stage = stages.find(([words]) => words.some(word => lower.includes(word)))
  return stage?.[1] ?? (humanizeImportMessage(status) || "Processing ontology…")
}
