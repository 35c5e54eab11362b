/*
 * Fetches the list of models that a provider offers for a key, and falls back on the cached list
 * when nothing useful comes back. A list that isn't empty replaces the cached one, so it is what a
 * later failure returns.
 */
import { keyHeaders } from "../../protocol/providerCall.ts"
import type { AssistantProviderId } from "../../protocol/routes/assistant.ts"
import { providerAddress } from "./providers/addresses.ts"
import type { ModelOption } from "./providers/Provider.ts"
import { ASSISTANT_PROVIDERS } from "./providers/providers.ts"
import { cacheModels, getCachedModels } from "./settings.ts"

const patience = 20_000

/** Asks a provider which models it offers for a key; without an answer those count that it has offered lately. */
export async function refreshProviderModels(
  provider: AssistantProviderId,
  key: string,
): Promise<{ readonly models: readonly ModelOption[]; readonly live: boolean }> {
  // Network errors, the timeout and a body that isn't JSON all become an empty list here, so
  // callers see a failed fetch only as live being false.
  const models = await fetchProviderModels(provider, key).catch(() => [])
  if (models.length === 0) return { models: getCachedModels(provider), live: false }
  cacheModels(provider, models)
  return { models, live: true }
}

async function fetchProviderModels(
  provider: AssistantProviderId,
  key: string,
): Promise<readonly ModelOption[]> {
  const { modelPath, models } = ASSISTANT_PROVIDERS[provider]
  const answer = await fetch(providerAddress(provider) + modelPath, {
    headers: keyHeaders(provider, key),
    signal: AbortSignal.timeout(patience),
  })
  // A refusal, such as status 401, counts as no models.
  return answer.ok ? models(await answer.json()) : []
}
