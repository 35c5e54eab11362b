/*
 * Translates between the assistant's own view of a chat and the JSON of Gemini's generateContent,
 * in both directions. A question passes through begin and buildProviderRequest; the events that
 * come back are shown by textIn and folded by join into one answer shaped like a single event.
 * That answer feeds parseProviderTurn and parseProviderUsage, and withResults turns it and the
 * tool results into the next messages. The module holds no changing state, so whatever a later
 * request needs must stand in the messages.
 */
import { readField, readList, readPath } from "../../core/readField.ts"
import {
  cutOff,
  isProModel,
  isSmallModel,
  onlyCounts,
  orderBy,
  stoppedFor,
  syntheticToolCallId,
  textAt,
  toolResultPayload,
  toProviderTurn,
  wordsOf,
} from "./answers.ts"
import { PassingTrouble, type Provider, ProviderResponseError, type ToolCallResult } from "./Provider.ts"

/**
 * Tested against id and display name together, so a telling display name is enough to drop a
 * model.
 */
const otherModels = /banana|image|tts|audio|embedding|aqa/i

/**
 * An answer without a finish reason counts as complete, hence undefined and null.
 */
const ordinaryEnds: readonly unknown[] = ["STOP", "FINISH_REASON_UNSPECIFIED", undefined, null]

export const gemini: Provider = {
  name: "Gemini",
  label: "Google Gemini",
  description: "Free tier available with generous quota",
  keyStep: "Get Gemini API key at",
  keyPage: "https://ai.google.dev/pricing",
  pricingPage: "https://ai.google.dev/pricing",

  // The system prompt is left out because buildProviderRequest sends it apart from the messages,
  // as systemInstruction.
  begin: (_systemPrompt, history, question) => [
    ...history.map(({ role, text }) => ({
      role: role === "assistant" ? "model" : "user",
      parts: [{ text }],
    })),
    { role: "user", parts: [{ text: question }] },
  ],

  buildProviderRequest: ({ systemPrompt, nativeMessages }, _model, tools, maxTokens) => ({
    systemInstruction: { parts: [{ text: systemPrompt }] },
    contents: nativeMessages,
    tools: [
      {
        functionDeclarations: tools.map(({ name, description, parameters }) => ({
          name,
          description,
          // Some models refuse an empty schema.
          ...(Object.keys(parameters.properties ?? {}).length > 0 && { parameters }),
        })),
      },
    ],
    generationConfig: { temperature: 0.2, maxOutputTokens: maxTokens },
  }),

  textIn: event => readParts(event).map(shownText).join(""),

  // For usage, feedback and finish reason the latest value wins, and an event that lacks one
  // leaves the earlier value standing.
  join(events) {
    const parts: unknown[] = []
    let finishReason: unknown
    let usageMetadata: unknown
    let promptFeedback: unknown
    for (const event of events) {
      usageMetadata = readField(event, "usageMetadata") ?? usageMetadata
      promptFeedback = readField(event, "promptFeedback") ?? promptFeedback
      finishReason = readPath(event, "candidates", 0, "finishReason") ?? finishReason
      for (const part of readParts(event)) {
        // Only neighbours merge, so the order of texts, thoughts and calls stays: "Se" and "e"
        // become one part "See", but a call between them keeps them apart.
        const last = parts.at(-1)
        if (isPlainText(part) && isPlainText(last))
          parts[parts.length - 1] = { text: textAt(last, "text") + textAt(part, "text") }
        else parts.push(part)
      }
    }
    // Null means that the stream broke off before its end. A blocked question may have no
    // candidate and so no finish reason, yet it is a whole answer that parseProviderTurn must
    // explain.
    if (finishReason === undefined && !blockReasonIn({ promptFeedback })) return null
    return {
      candidates: [{ content: { role: "model", parts }, finishReason }],
      ...(promptFeedback ? { promptFeedback } : {}),
      ...(usageMetadata ? { usageMetadata } : {}),
    }
  },

  // A block is looked for first, since such an answer may hold neither parts nor a finish reason,
  // and would otherwise pass for an empty one.
  parseProviderTurn(answer) {
    const blockReason = blockReasonIn(answer)
    if (blockReason)
      throw new ProviderResponseError(
        `Gemini does not read this question (${wordsOf(blockReason)}). Ask in other words.`,
      )
    const end = readPath(answer, "candidates", 0, "finishReason")
    if (String(end).startsWith("MALFORMED"))
      throw new PassingTrouble("Gemini asked for a tool in a way that can't be read. Ask again.")
    const parts = readParts(answer)
    return toProviderTurn("Gemini", {
      text: parts.map(shownText).join(""),
      calls: parts.flatMap(part => {
        // No id is read from the part, so one is made up here; withResults matches results to
        // calls by name.
        const call = readField(part, "functionCall")
        if (!call) return []
        return [
          {
            toolCallId: syntheticToolCallId("gfn"),
            name: textAt(call, "name"),
            args: readField(call, "args") ?? {},
          },
        ]
      }),
      earlyEnd: ordinaryEnds.includes(end)
        ? undefined
        : end === "MAX_TOKENS"
          ? cutOff("Gemini")
          : stoppedFor("Gemini", end),
    })
  },

  parseProviderUsage(answer) {
    const usage = readField(answer, "usageMetadata")
    return onlyCounts({
      inputTokens: readField(usage, "promptTokenCount"),
      outputTokens: readField(usage, "candidatesTokenCount"),
      cacheReadTokens: readField(usage, "cachedContentTokenCount"),
    })
  },

  // The parts go back unchanged, thoughts and unknown fields included, not just the text that was
  // shown.
  withResults: (answer, results) => [
    { role: "model", parts: readParts(answer) },
    {
      role: "user",
      parts: results.map(result => ({
        functionResponse: { name: result.name, response: responseRecord(result) },
      })),
    },
  ],

  // The results carry the names themselves.
  callsIn: () => [],

  replaceResults(message, replace) {
    const parts = readList(message, "parts")
    // The check for length is needed because every() is true for an empty list. A message with
    // even one other part is left alone.
    if (parts.length === 0 || !parts.every(part => readField(part, "functionResponse"))) return null
    const replaced = parts.map(part => {
      const response = readField(part, "functionResponse")
      const stub = replace(readField(response, "response"), { name: readField(response, "name") })
      // Both spreads keep fields that are not known here; only the response itself is exchanged.
      return { ...Object(part), functionResponse: { ...Object(response), response: stub } }
    })
    return { ...message, parts: replaced }
  },

  modelPath: "/v1beta/models",
  models(answer) {
    const models = readList(answer, "models")
      .filter(model => readList(model, "supportedGenerationMethods").includes("generateContent"))
      .map(model => ({ name: textAt(model, "name"), label: textAt(model, "displayName") }))
      .filter(({ name, label }) => !otherModels.test(`${name} ${label}`))
      .map(({ name, label }) => ({ id: shortName(name), label: shortName(label || name) }))
    return orderBy(models, id => {
      // Lower ranks come first. Among Gemini models a small one gets 2 and a large one 1, the rest
      // 0; other families start at 3, so that even their best stands behind each Gemini model.
      const rank = isSmallModel(id) ? 2 : isProModel(id) && id.startsWith("gemini-") ? 1 : 0
      return id.startsWith("gemini-") ? rank : 3 + rank
    })
  },
}

/** Whether the model is one of those that users of a free key rarely have. */
export function isGeminiProModel(provider: string, model: string): boolean {
  return provider === "gemini" && isProModel(model)
}

/**
 * Takes a whole answer or, as in join, an object with nothing but the feedback.
 */
function blockReasonIn(answer: unknown): unknown {
  return readPath(answer, "promptFeedback", "blockReason")
}

/**
 * Reads a streamed event and a joined answer alike, and only their first candidate.
 */
function readParts(answer: unknown): readonly unknown[] {
  return readList(readPath(answer, "candidates", 0, "content"), "parts")
}

/** What the model only thinks is kept for it, and never shown. */
function shownText(part: unknown): string {
  return readField(part, "thought") === true ? "" : textAt(part, "text")
}

/**
 * A part with any second field, such as a thought mark or a signature, is not plain: merging would
 * lose that field.
 */
function isPlainText(part: unknown): boolean {
  return typeof readField(part, "text") === "string" && Object.keys(Object(part)).length === 1
}

/** Here a response must be a record. */
function responseRecord(result: ToolCallResult): unknown {
  if (result.provenance) return toolResultPayload(result)
  // A bare result is wrapped: "found" becomes { result: "found" }.
  return result.isError ? { error: result.result } : { result: result.result }
}

function shortName(name: string): string {
  return name.replace(/^models\//, "")
}
