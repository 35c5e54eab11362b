/*
 * Asks questions through the renderer's own chat code and a running ontology server, with a fake
 * model in the provider's place and the provider's key known only to the server. The fake has to
 * start first, because its address goes into the server's settings, and the server's port then
 * goes into the renderer's API address. The three questions share one chat, and the fake's request
 * log is checked before the second is asked, since later requests would add to it.
 */
import { afterEach, expect, onTestFinished, test, vi } from "vitest"
import { startServer } from "../../ontology-server/main.ts"
import { tokenFor, tokenSecret, writePeople } from "../../ontology-server/testPeople.ts"
import { temporaryFolder } from "../../ontology-server/testServer.ts"
import { startFakeModel } from "../../scripts/fakeModel/startFakeModel.ts"
import { apiClient } from "../core/apiClient.ts"
import { storeFile } from "../editor/model/testScreen.ts"
import { tellAssistant } from "./assistantEditor.ts"
import { ask, chatAbout } from "./chats.ts"
import { hasAssistantKey } from "./keyStore.ts"
import { getCachedProviderConfig } from "./providerConfig.ts"

afterEach(() => {
  tellAssistant()
  vi.unstubAllGlobals()
  // Stubs and spies are global, so without this they would reach the next test in this file.
  vi.restoreAllMocks()
})

test("where the organisation pays, questions go through the server and need no key", async () => {
  const fake = await startFakeModel()
  // Registered right after the start, so the fake is closed even when a later step throws.
  onTestFinished(() => fake.close())
  const dataFolder = await temporaryFolder()
  await writePeople(dataFolder, { mia: "OWNER" })
  const managedProvider = {
    provider: "openai",
    model: "gpt-next",
    key: "openai-of-lab",
    address: fake.addresses.openai,
  } as const
  const server = await startServer({ dataFolder, web: { tokenSecret }, managedProvider })
  onTestFinished(() => server.close())
  // Buffer extends Node's own Uint8Array, so this yields that constructor. A simulated browser can
  // bring a different one, and instanceof checks against that fail for Node's buffers.
  vi.stubGlobal("Uint8Array", Object.getPrototypeOf(Buffer))
  vi.stubGlobal("__DESKTOP_API_URL__", `http://127.0.0.1:${server.port}`)
  localStorage.setItem("authToken", tokenFor("mia"))
  const { project } = await apiClient.request("POST /api/projects", {
    body: { name: "Food", workspaceId: "lab" },
  })
  const fileId = await storeFile(
    project.projectId,
    "a.ofn",
    "Ontology(Declaration(Class(<http://x.org/#A>)))",
  )
  const chat = chatAbout(`${project.projectId}--${fileId}`)

  await ask(chat, { text: "explain <http://x.org/#A>", action: "ask" })
  // Checked after the question, so it also shows that asking stored no key.
  expect(hasAssistantKey()).toBe(false)
  expect(getCachedProviderConfig()).toMatchObject({ managed: true, model: "gpt-next" })
  // Two usages stand against three logged requests: the one that still carries max_tokens counts
  // none.
  expect(chat.getState().entries.at(-1)).toMatchObject({
    kind: "answer",
    text: expect.stringContaining("Class"),
    usage: [{ provider: "openai", model: "gpt-next", inputTokens: 1200 }, {}],
  })
  // Refused fields are learned through the server, too.
  expect(fake.requests.map(({ key, body }) => [key, "max_tokens" in Object(body)])).toEqual([
    ["openai-of-lab", true],
    ["openai-of-lab", false],
    ["openai-of-lab", false],
  ])
  await ask(chat, { text: "busy", action: "ask" })
  expect(chat.getState().entries.at(-1)).toMatchObject({
    text: "OpenAI is temporarily overloaded. Try again shortly.",
  })
  await ask(chat, { text: "limit", action: "ask" })
  expect(chat.getState().entries.at(-1)).toMatchObject({
    text: expect.stringContaining("Limit 30000"),
    deadEnd: { action: { kind: "retry-after", seconds: 9 } },
  })
})
