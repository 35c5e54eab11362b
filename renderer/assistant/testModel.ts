import { afterAll, beforeAll, beforeEach } from "vitest"
import type { AssistantProviderId } from "../../protocol/routes/assistant.ts"
import { type FakeModel, startFakeModel } from "../../scripts/fakeModel/startFakeModel.ts"
import { storeAssistantKey } from "./keyStore.ts"
import { refreshProviderModels } from "./models.ts"
import { saveAssistantModel, saveAssistantProvider } from "./settings.ts"

/** A language model that answers by a script; the page asks it in place of the real ones. It waits between two words. */
export function fakeModelForTests(pause = 0): { readonly requests: FakeModel["requests"] } {
  let model: FakeModel
  let asked = 0
  beforeAll(async () => {
    model = await startFakeModel({ pause })
    window.__KELVARIN_CONFIG__ = model.settings
  })
  beforeEach(() => {
    asked = model.requests.length
  })
  afterAll(async () => {
    delete window.__KELVARIN_CONFIG__
    await model.close()
  })
  return {
    get requests() {
      return model.requests.slice(asked)
    },
  }
}

/** Types the key of a provider and chooses one of its models, by default the first. */
export async function chooseProvider(provider: AssistantProviderId, model?: string): Promise<void> {
  const key = `${provider}-key`
  const { models } = await refreshProviderModels(provider, key)
  saveAssistantProvider(provider)
  storeAssistantKey(key, provider)
  saveAssistantModel(model ?? models[0]!.id)
}
