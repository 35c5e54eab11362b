/*
 * Gathers the providers in one record, from which the ids, the tabs and the check of an id are
 * derived.
 */
import type { AssistantProviderId } from "../../../protocol/routes/assistant.ts"
import { claude } from "./claude.ts"
import { gemini } from "./gemini.ts"
import { openai } from "./openai.ts"
import type { Provider } from "./Provider.ts"

/** In the order in which users are offered them. */
export const ASSISTANT_PROVIDERS: Readonly<Record<AssistantProviderId, Provider>> = { gemini, claude, openai }

/**
 * Keys come out in the order written above, which the tabs therefore share.
 */
export const assistantProviderIds = Object.keys(ASSISTANT_PROVIDERS) as readonly AssistantProviderId[]

export const providerTabs = assistantProviderIds.map(id => ({ id, label: ASSISTANT_PROVIDERS[id].label }))

export function isAssistantProvider(id: unknown): id is AssistantProviderId {
  // Object.hasOwn turns away inherited names such as "toString".
  return typeof id === "string" && Object.hasOwn(ASSISTANT_PROVIDERS, id)
}
