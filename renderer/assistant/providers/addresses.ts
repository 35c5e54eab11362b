import { providerAddresses } from "../../../protocol/providerCall.ts"
import type { AssistantProviderId } from "../../../protocol/routes/assistant.ts"

/** The serving page may name another address than the usual one, such as an organisation's own gateway. */
export function providerAddress(provider: AssistantProviderId): string {
  const { address, setting } = providerAddresses[provider]
  const told: readonly unknown[] = [window.__KELVARIN_CONFIG__?.[setting], import.meta.env[`VITE_${setting}`]]
  const other = told.find(value => typeof value === "string" && value !== "")
  return String(other ?? address).replace(/\/+$/, "")
}
