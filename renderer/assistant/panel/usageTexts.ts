/*
 * Turns usage records, tool arguments and tool results into short texts for display. Records can
 * be summed first and then formatted like a single one, since both functions work on partial
 * usage.
 */
import type { ProviderCallUsage } from "../../../protocol/routes/assistant.ts"
import { readField, readList } from "../../core/readField.ts"

/**
 * This order is also the order of the counts in the text.
 */
const countWords = [
  ["inputTokens", "in"],
  ["outputTokens", "out"],
  ["cacheReadTokens", "cache read"],
  ["cacheWriteTokens", "cache write"],
] as const

type Usage = Partial<ProviderCallUsage>

/** What a call to a model took: "1,200 in · 80 out · 1.5 s". */
export function formatTokenUsage(usage: Usage): string {
  const counts = countWords.flatMap(([name, word]) => {
    const count = usage[name]
    // A count of 0 is shown, only an unknown one is left out.
    return count === undefined ? [] : [`${Math.round(count).toLocaleString("en-US")} ${word}`]
  })
  const { latencyMs } = usage
  return [...counts, ...(latencyMs === undefined ? [] : [formatLatency(latencyMs)])].join(" · ")
}

function formatLatency(milliseconds: number): string {
  const rounded = Math.round(milliseconds)
  // The rounded value decides the unit, so 999.6 gives "1 s" and not "1000 ms".
  return rounded < 1000 ? `${rounded} ms` : `${Math.round(milliseconds / 100) / 10} s`
}

export function sumTokenUsage(usage: readonly Usage[]): Usage {
  const sum = (name: (typeof countWords)[number][0] | "latencyMs") =>
    usage.reduce((total, record) => total + (record[name] ?? 0), 0)
  // A count that no record has stays out of the sum, so it isn't shown as 0.
  const known = countWords.filter(([name]) => usage.some(record => record[name] !== undefined))
  return { ...Object.fromEntries(known.map(([name]) => [name, sum(name)])), latencyMs: sum("latencyMs") }
}

export function summarizeToolArgs(tool: string, args: unknown): string {
  const query = readField(args, "query")
  if (tool === "run_sparql" && typeof query === "string") return query
  if (tool === "read_context" && Array.isArray(readField(args, "targets")))
    return readList(args, "targets")
      .map(target => readField(target, "value") ?? "")
      .join(", ")
  return JSON.stringify(args) ?? ""
}

const previewLength = 800

export function previewToolResult(result: unknown): string {
  // JSON.stringify gives undefined for undefined itself, which String then turns into text.
  const text = JSON.stringify(result, undefined, 2) ?? String(result)
  return text.length > previewLength ? `${text.slice(0, previewLength)}…` : text
}
