/*
 * Shortens what goes to a model in two separate ways and works out how much room there is.
 * compactHistory works on plain chat turns, compactToolRounds on a provider's native messages;
 * both leave their input untouched and hand back the same array when nothing needs shortening.
 * contextBudget and estimateTokens only supply figures: nothing here compares them or starts a
 * compaction by itself.
 */
import type { AssistantProviderId } from "../../protocol/routes/assistant.ts"
import { readField, readText } from "../core/readField.ts"
import type { HistoryTurn, NativeMessage } from "./providers/Provider.ts"
import { ASSISTANT_PROVIDERS } from "./providers/providers.ts"

/** How a conversation is kept within what a model can read. */

const turnsKeptWhole = 6
const foldedTurnLength = 200
const roundsKeptWhole = 2
const charactersPerToken = 3.5

/** Folds all but the last turns into one short note. */
export function compactHistory(history: readonly HistoryTurn[]): readonly HistoryTurn[] {
  // Six turns or fewer come back as they are, so the two slices below always split a longer list
  // without gap or overlap.
  if (history.length <= turnsKeptWhole) return history
  const recent = history.slice(-turnsKeptWhole)
  const folded = history.slice(0, -turnsKeptWhole).map(({ role, text }) => {
    // Each turn must stay on one line, because the note joins the turns by line breaks.
    const line = text.replace(/\s+/g, " ").trim()
    const start = line.length > foldedTurnLength ? `${line.slice(0, foldedTurnLength)}...` : line
    return `${role === "assistant" ? "Assistant" : "User"}: ${start}`
  })
  const note: HistoryTurn = {
    role: "user",
    text: `[Earlier conversation, compacted. Each turn below is truncated and may be outdated; the ontology may have changed since. Re-check anything you rely on with the tools.]\n${folded.join("\n")}`,
  }
  // The two sides take turns.
  const reply: HistoryTurn = {
    role: "assistant",
    text: "Understood. I will treat that earlier conversation as possibly outdated.",
  }
  // The note speaks as the user, so a user turn right behind it needs the reply in between. Of 8
  // alternating turns that start with the user, the last 6 start with the user too: note, reply
  // and 6 turns. Of 7, they start with the assistant and the reply is left out.
  return [note, ...(recent[0]?.role === "user" ? [reply] : []), ...recent]
}

/** Replaces the results of all but the last rounds of tool calls by stubs. */
export function compactToolRounds(
  provider: AssistantProviderId,
  messages: readonly NativeMessage[],
  keep = roundsKeptWhole,
): { readonly messages: readonly NativeMessage[]; readonly compactedRounds: number } {
  const { callsIn, replaceResults } = ASSISTANT_PROVIDERS[provider]
  const names = new Map(messages.flatMap(callsIn))
  // A trial run whose output is thrown away: anything but null means that the message carries tool
  // results.
  const isResult = messages.map(message => replaceResults(message, () => ({})) !== null)
  // A round ends where the model speaks again.
  const ends = [...isResult.keys()].filter(index => isResult[index] && !isResult[index + 1])
  // With 5 rounds and 2 to keep, 3 are compacted and ends[2] is the last message touched. With 2
  // rounds the index is -1, which finds nothing, and the messages return unchanged.
  const compactedRounds = Math.max(0, ends.length - keep)
  const lastCompacted = ends[compactedRounds - 1]
  if (lastCompacted === undefined) return { messages, compactedRounds: 0 }
  const compacted = messages.map((message, index) => {
    if (index > lastCompacted) return message
    const replaced = replaceResults(message, (result, { id, name }) =>
      stubOf(result, names.get(String(id)) ?? name),
    )
    return replaced ?? message
  })
  return { messages: compacted, compactedRounds }
}

function stubOf(result: unknown, name: unknown): object {
  // A stub from an earlier pass stays as it is, so repeated compaction does not wrap it again.
  if (readField(result, "compacted") === true) return Object(result)
  const provenance = readField(result, "provenance")
  return {
    compacted: true,
    tool: readText(provenance, "tool") ?? (typeof name === "string" && name ? name : "unknown"),
    ...(typeof provenance === "object" && provenance ? { provenance } : {}),
    note: "re-run the tool if you need this again",
  }
}

/** In tokens; the first that fits counts. */
const CONTEXT_WINDOWS: readonly (readonly [AssistantProviderId, RegExp, number])[] = [
  ["claude", /^claude/i, 200_000],
  ["openai", /^gpt-4\.1/i, 1_000_000],
  ["openai", /^gpt-4o/i, 128_000],
  ["openai", /^gpt-4(?:-0\d{3})?$/i, 8192],
  ["openai", /^gpt-3\.5/i, 16_385],
  ["openai", /^o\d/i, 200_000],
  ["gemini", /^(?:models\/)?gemini-1\.5(?:-|$)/i, 1_000_000],
  ["gemini", /^(?:models\/)?gemini-2(?:\.\d+)?(?:-|$)/i, 1_000_000],
]

export interface ContextBudget {
  readonly contextWindow: number
  readonly outputReserve: number
  readonly inputLimit: number
}

export function contextBudget(
  provider: AssistantProviderId,
  model: string,
  maxResponseTokens: number,
): ContextBudget {
  // "gpt-4-0613" gets 8192, while "gpt-4-turbo" matches no pattern and falls to 128,000.
  const known = CONTEXT_WINDOWS.find(([of, names]) => of === provider && names.test(model.trim()))
  const contextWindow = known?.[2] ?? (provider === "claude" ? 200_000 : 128_000)
  const outputReserve = Math.max(0, Math.floor(maxResponseTokens))
  // A reserve larger than the window gives a limit of 0, not a negative one.
  return { contextWindow, outputReserve, inputLimit: Math.max(0, contextWindow - outputReserve) }
}

export function estimateTokens(characters: number): number {
  return Math.ceil(characters / charactersPerToken)
}
