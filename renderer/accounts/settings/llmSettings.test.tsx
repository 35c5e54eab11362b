/*
 * Tests the AI settings form against a fake model provider. Each test first chooses a provider
 * with a stored key, then renders the panel and drives it by its labels and button names. The
 * checks read what was stored, what the callbacks were told and which requests the fake received.
 */
import { fireEvent, render, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { readAssistantKey, storeAssistantKey } from "../../assistant/keyStore.ts"
import { getAssistantModel, getAssistantProvider, maxResponseTokens } from "../../assistant/settings.ts"
import { chooseProvider, fakeModelForTests } from "../../assistant/testModel.ts"
import { LlmSettingsPanel } from "./LlmSettingsPanel.tsx"

const fake = fakeModelForTests()
const told = vi.fn()
const onSaved = vi.fn()
const click = (name: string) => userEvent.click(screen.getByRole("button", { name }))
const keyField = () => screen.getByLabelText<HTMLInputElement>("API Key")
/**
 * Looks at the latest message only, and at its text but not its type.
 */
const tellsLast = (text: string) =>
  waitFor(() => expect(told).toHaveBeenLastCalledWith(expect.objectContaining({ text })))

beforeEach(() => {
  told.mockClear()
  onSaved.mockClear()
  vi.spyOn(console, "warn").mockImplementation(() => {})
})
afterEach(() => {
  // The key store isn't part of the component, so unmounting doesn't reset it, and the next test
  // must not find this key.
  storeAssistantKey("")
  vi.restoreAllMocks()
})

test("each provider has a key of its own, and is sent no other", async () => {
  await chooseProvider("claude")
  render(<LlmSettingsPanel onMessage={told} onSaved={onSaved} />)
  expect(keyField().value).toBe("claude-key")
  await userEvent.click(screen.getByRole("tab", { name: "OpenAI" }))
  expect(keyField().value).toBe("")
  // A mistyped key to be cleared. Clearing may touch only the selected provider, so the claude key
  // has to survive it.
  await userEvent.type(keyField(), "openai-kye")
  await click("Clear")
  expect([keyField().value, readAssistantKey("claude")]).toEqual(["", "claude-key"])
  await userEvent.type(keyField(), "openai-key")
  await click("Save Settings")
  await waitFor(() => expect(onSaved).toHaveBeenCalled())
  expect([getAssistantProvider(), readAssistantKey(), getAssistantModel()]).toEqual([
    "openai",
    "openai-key",
    "gpt-usual",
  ])
  // The keys in this test begin with their provider's name, so a request whose key has another
  // prefix went to the wrong provider. The list of such requests must be empty.
  expect(fake.requests.filter(({ provider, key }) => !key.startsWith(provider))).toEqual([])
})

test("a key that is still being checked is not stored once its user has signed out", async () => {
  await chooseProvider("claude")
  render(<LlmSettingsPanel onMessage={told} onSaved={onSaved} />)
  await screen.findByText("✓ Live list from your API key")
  // fireEvent works synchronously, so the sign-out below is dispatched while the key is still
  // being checked. It also clicks without leaving the field first, which would begin to fetch
  // models.
  fireEvent.change(keyField(), { target: { value: "claude-other" } })
  fireEvent.click(screen.getByRole("button", { name: "Save Settings" }))
  expect(screen.getByRole("button", { name: "Checking model…" })).toBeTruthy()
  window.dispatchEvent(new CustomEvent("kelvarin:signed-out"))
  // The button has its usual name again once the save has ended; checking earlier would prove
  // nothing.
  await screen.findByRole("button", { name: "Save Settings" })
  expect([readAssistantKey(), onSaved.mock.calls]).toEqual(["", []])
})

test("a key counts as valid when its provider says so, and numbers are kept within their bounds", async () => {
  await chooseProvider("claude")
  render(<LlmSettingsPanel onMessage={told} onSaved={onSaved} />)
  const tryKey = async (key: string) => {
    await userEvent.clear(keyField())
    await userEvent.type(keyField(), key)
    await click("Test Connection")
  }
  // Three outcomes in turn: this key is refused for its length, the next is long enough but not
  // accepted by the provider, and the last one passes.
  await tryKey("claude-ab")
  await tellsLast("API key seems too short. Please check it.")
  await tryKey("another-key")
  await tellsLast("Anthropic Claude did not accept the key, or could not be reached.")
  await tryKey("claude-other")
  await tellsLast("✓ Anthropic Claude key is valid.")

  const length = screen.getByLabelText("Max response length (tokens)")
  await userEvent.clear(length)
  expect(length).toHaveProperty("value", "8192")
  // Clearing has put 8192 back, so the field isn't empty. The number must be selected for the
  // typed 100 to replace it and not be appended.
  await userEvent.tripleClick(length)
  await userEvent.keyboard("100")
  await click("Save Settings")
  await waitFor(() => expect(onSaved).toHaveBeenCalled())
  // 100 is below the minimum and is raised to 512 when saved, not while it is typed.
  expect(maxResponseTokens.get()).toBe(512)
})
