import { providerAddresses } from "../../protocol/providerCall.ts"
import type { AssistantProviderId } from "../../protocol/routes/assistant.ts"

/** A language model that an organisation pays for. Its key never leaves the server but to the provider. */
export interface ManagedProvider {
  readonly provider: AssistantProviderId
  readonly model: string
  readonly key: string
  /** The base address. */
  readonly address: string
}

/** From the environment, which other accounts of the machine cannot read; undefined when people bring their own keys. */
export function managedProviderIn(
  environment: NodeJS.ProcessEnv,
  fail: (reason: string) => never,
): ManagedProvider | undefined {
  const {
    KELVARIN_ASSISTANT_PROVIDER: provider = "",
    KELVARIN_ASSISTANT_MODEL: model,
    KELVARIN_ASSISTANT_KEY: key,
    KELVARIN_ASSISTANT_URL: url,
  } = environment
  if (provider === "") return undefined
  if (!isProvider(provider))
    return fail(`KELVARIN_ASSISTANT_PROVIDER is none of ${Object.keys(providerAddresses).join(", ")}.`)
  if (!model || !key)
    return fail("KELVARIN_ASSISTANT_PROVIDER needs KELVARIN_ASSISTANT_MODEL and KELVARIN_ASSISTANT_KEY.")
  const { address, setting } = providerAddresses[provider]
  return { provider, model, key, address: (url || environment[setting] || address).replace(/\/+$/, "") }
}

function isProvider(name: string): name is AssistantProviderId {
  return Object.hasOwn(providerAddresses, name)
}
