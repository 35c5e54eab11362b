import type { ProviderConfig } from "../../protocol/routes/assistant.ts"
import { desktopAuthHeaders } from "../core/hostEnvironment.ts"
import { readField, readText } from "../core/readField.ts"
import { answerBody, askEditorApi, getEditorApiBase } from "./editorApi.ts"
import { isAssistantProvider } from "./providers/providers.ts"
import { announceAssistantSettings } from "./settings.ts"

/** Whether the organisation pays for the assistant, and with which model. */

const notManaged: ProviderConfig = { managed: false }

/** What a server has said to a user: neither another server nor the next user is told the same. */
const known = new Map<string, ProviderConfig>()
const asked = new Map<string, Promise<ProviderConfig>>()

/** Never fails: whoever gets no answer works with a key of their own, and is told the truth the next time. */
export function loadProviderConfig(): Promise<ProviderConfig> {
  const asker = currentAsker()
  const config = known.get(asker)
  if (config) return Promise.resolve(config)
  const request = asked.get(asker) ?? requestConfig(asker).finally(() => asked.delete(asker))
  asked.set(asker, request)
  return request
}

/** What is known already; undefined before the first answer. */
export function getCachedProviderConfig(): ProviderConfig | undefined {
  return known.get(currentAsker())
}

function currentAsker(): string {
  return JSON.stringify([getEditorApiBase(), desktopAuthHeaders()])
}

async function requestConfig(asker: string): Promise<ProviderConfig> {
  try {
    const answer = await askEditorApi("GET /api/v1/code-assistant/provider-config", {})
    const body = await answerBody(answer)
    if (!answer.ok || body === undefined)
      throw new Error(`Provider config request failed (HTTP ${answer.status}).`)
    const config = normalizeManagedProviderConfig(body)
    known.set(asker, config)
    announceAssistantSettings()
    return config
  } catch (error) {
    console.warn("[Ask AI] Nobody knows whether the organisation runs the provider:", error)
    return notManaged
  }
}

function normalizeManagedProviderConfig(answer: unknown): ProviderConfig {
  if (readField(answer, "managed") !== true) return notManaged
  const provider = readText(answer, "provider")?.trim().toLowerCase()
  const model = readText(answer, "model")?.trim()
  if (isAssistantProvider(provider) && model) return { managed: true, provider, model }
  console.warn("[Ask AI] Ignoring a managed provider config the assistant can't use", answer)
  return notManaged
}
