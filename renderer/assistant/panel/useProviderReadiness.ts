import { useEffect, useState } from "react"
import type { ProviderConfig } from "../../../protocol/routes/assistant.ts"
import { readAssistantKey } from "../keyStore.ts"
import { refreshProviderModels } from "../models.ts"
import { getCachedProviderConfig, loadProviderConfig } from "../providerConfig.ts"
import {
  getAssistantModel,
  getAssistantProvider,
  getCachedModels,
  saveAssistantModel,
  useAssistantSettings,
} from "../settings.ts"

export interface Readiness {
  /** The organisation's model, when it pays. */
  readonly managedProvider: Extract<ProviderConfig, { managed: true }> | null
  /** Somebody pays: the organisation, or the user with a key. */
  readonly isReady: boolean
  /** Why no model can be asked although there is a key. */
  readonly modelUnavailable: "loading" | "failed" | null
}

/** Whether a question can be asked. What the provider offers is asked again when the last list has grown old. */
export function useProviderReadiness(): Readiness {
  useAssistantSettings()
  const [failedFor, setFailedFor] = useState<string | null>(null)
  const config = getCachedProviderConfig()
  const managedProvider = config?.managed ? config : null
  const provider = getAssistantProvider()
  const key = managedProvider ? "" : readAssistantKey(provider)
  const isMissing = key !== "" && getAssistantModel() === ""
  const firstListed = getCachedModels(provider)[0]?.id

  useEffect(() => void loadProviderConfig(), [])
  useEffect(() => {
    if (!isMissing) return
    // The one that was chosen may have gone.
    if (firstListed) return saveAssistantModel(firstListed)
    void refreshProviderModels(provider, key).then(({ live }) => {
      if (!live) setFailedFor(provider + key)
    })
  }, [isMissing, firstListed, provider, key])

  return {
    managedProvider,
    isReady: managedProvider !== null || key !== "",
    modelUnavailable: isMissing ? (failedFor === provider + key ? "failed" : "loading") : null,
  }
}
