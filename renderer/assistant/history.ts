/*
 * Retells the chat as plain turns for a model. Questions and answers go in as they are, while a
 * review is turned into a sentence on each group, its first edit and the user's decision. If
 * something was applied, the summary also warns that line numbers have moved.
 */
import type { ProposalDifference } from "../../protocol/routes/assistant.ts"
import { countOf } from "../core/countOf.ts"
import { type ChatEntry, decisionOf, isReview, type ReviewEntry } from "./chat.ts"
import type { HistoryTurn } from "./providers/Provider.ts"

/** What a model is told of the chat before a new question. */

const askAiHistoryLimit = 30
const excerptLength = 120

export function buildAskAiHistory(entries: readonly ChatEntry[]): readonly HistoryTurn[] {
  const turns = entries.flatMap((entry, index): readonly HistoryTurn[] => {
    if (entry.role === "user") {
      const next = entries[index + 1]
      // A question that failed was never answered.
      const hasFailed = next?.role === "assistant" && next.kind === "error"
      // Left in, the question would stand without a reply, with the next question right behind it.
      return hasFailed ? [] : [{ role: "user", text: entry.text }]
    }
    if (entry.kind === "answer") return [{ role: "assistant", text: entry.text }]
    if (!isReview(entry) || entry.groups.length === 0) return []
    return [{ role: "assistant", text: summarizeReviewTurn(entry) }]
  })
  // Cut after the filtering, so entries that were dropped do not use up the 30 places.
  return turns.slice(-askAiHistoryLimit)
}

function summarizeReviewTurn(entry: ReviewEntry): string {
  const { groups } = entry
  const phrases = groups.map(({ serverGroupId, diff }, index) => {
    // Only the first edit of a group is quoted, which keeps the summary short.
    const place = diff[0] ? describeDifference(diff[0]) : "no edits"
    return `group ${index + 1} (${place}) is ${decisionOf(entry, serverGroupId)}`
  })
  const summary = `I proposed ${countOf(groups.length, "change group")} for review. ${phrases.join("; ")}.`
  const applied = groups.filter(({ serverGroupId }) => decisionOf(entry, serverGroupId) === "applied")
  if (applied.length === 0) return summary
  // Applied groups alone count. An edit from 2 lines to 5 and another from 4 to 3 give +2; a sum
  // of 0 is not mentioned.
  const grown = applied
    .flatMap(({ diff }) => diff)
    .reduce((sum, { before, after }) => sum + countLines(after) - countLines(before), 0)
  const net = grown === 0 ? "" : ` (net ${grown > 0 ? "+" : ""}${grown} lines)`
  return `${summary} The document changed after that${net}, so line numbers from before are stale. Call read_context again before proposing more edits.`
}

function describeDifference({ targetPath, startLine, before, after }: ProposalDifference): string {
  const line = typeof startLine === "number" ? ` line ${startLine + 1}` : ""
  return `${targetPath}${line}: "${firstLineExcerpt(before)}" -> "${firstLineExcerpt(after)}"`
}

function firstLineExcerpt(text: string): string {
  const line = text.split(/\r?\n/).find(candidate => candidate.trim()) ?? ""
  return line.length > excerptLength ? `${line.slice(0, excerptLength)}...` : line
}

export function countLines(text: string): number {
  // Splitting an empty text would give 1, and a pure insertion would then seem a line shorter than
  // it is.
  return text === "" ? 0 : text.split("\n").length
}
