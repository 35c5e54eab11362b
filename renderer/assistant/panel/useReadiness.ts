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
  readonly managed: Extract<ProviderConfig, { managed: true }> | null
  /** Somebody pays: the organisation, or the user with a key. */
  readonly isReady: boolean
  /** Why no model can be asked although there is a key. */
  readonly missingModel: "loading" | "failed" | null
}

/** Whether a question can be asked. What the provider offers is asked again when the last list has grown old. */
export function useReadiness(): Readiness {
  useAssistantSettings()
  const [failedFor, setFailedFor] = useState<string | null>(null)
  const config = getCachedProviderConfig()
  const managed = config?.managed ? config : null
  const provider = getAssistantProvider()
  const key = managed ? "" : readAssistantKey(provider)
  const isMissing = key !== "" && getAssistantModel() === ""
  const isListed = getCachedModels(provider).length > 0

  useEffect(() => void loadProviderConfig(), [])
  useEffect(() => {
    if (!isMissing || isListed) return
    void refreshProviderModels(provider, key).then(({ models, live }) => {
      if (!live) setFailedFor(provider + key)
      // The one that was chosen may have gone.
      else if (getAssistantProvider() === provider && !getAssistantModel()) saveAssistantModel(models[0]!.id)
    })
  }, [isMissing, isListed, provider, key])

  const hasFailed = isListed || failedFor === provider + key
  return {
    managed,
    isReady: managed !== null || key !== "",
    missingModel: isMissing ? (hasFailed ? "failed" : "loading") : null,
  }
}
