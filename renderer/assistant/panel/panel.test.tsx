/*
 * Drives the whole assistant panel as a user would, with a fake model behind it. Each test chooses
 * a provider, opens the panel on project "p", mostly with an empty chat, and then checks the
 * screen together with the chat state and the settings. The tests share localStorage and module
 * state, so the clean-up after each one matters to the next.
 */
import { act, fireEvent, render, screen, waitFor, within } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, expect, test, vi } from "vitest"
import type { ProposalDifference, ProposalGroup } from "../../../protocol/routes/assistant.ts"
import { readEditor, tellAssistant } from "../assistantEditor.ts"
import type { ReviewEntry } from "../chat.ts"
import { chatAbout } from "../chats.ts"
import { storeAssistantKey } from "../keyStore.ts"
import { chatKey } from "../savedChats.ts"
import { cacheModels, getAssistantModel, getAssistantProvider, sessionTokenBudget } from "../settings.ts"
import { chooseProvider, fakeModelForTests } from "../testModel.ts"
import { AskAiPanel } from "./AskAiPanel.tsx"

fakeModelForTests()
vi.spyOn(console, "warn").mockImplementation(() => {})

afterEach(() => {
  window.dispatchEvent(new CustomEvent("kelvarin:signed-out"))
  tellAssistant()
})

/**
 * The project and the saved entries are put in place before the panel is rendered, so that it
 * starts with them. The returned chat lets a test read the state or change it without the screen.
 */
function openPanel(entries: readonly object[] = []) {
  tellAssistant({ ...readEditor(), projectId: "p", isPanelOpen: true })
  localStorage.setItem(chatKey("p"), JSON.stringify(entries))
  render(<AskAiPanel takesFocus />)
  return { chat: chatAbout("p"), message: screen.getByRole<HTMLTextAreaElement>("combobox") }
}

test("commands are chosen by their beginning; what cannot be done now keeps its text", async () => {
  await chooseProvider("claude")
  const applying: Partial<ReviewEntry> = {
    id: "r",
    role: "assistant",
    kind: "review",
    groups: [],
    errors: {},
    contextUsed: [],
    usage: [],
  }
  // A decision that is still "applying" makes the chat count as busy, which disables /clear.
  const { chat, message } = openPanel([{ ...applying, decisions: { g: "applying" } }])
  await userEvent.type(message, "/c")
  // The text of an option is its command and description with no space between.
  expect(screen.getAllByRole("option").map(({ textContent }) => textContent)).toEqual([
    "/clearStart a new conversation",
  ])
  await userEvent.keyboard("{Enter}")
  // A disabled command returns before the input is emptied.
  expect(message.value).toBe("/c")
  // Ends the apply, so the same Enter now works.
  chat.follow({ type: "decided", entryId: "r", groupId: "g", decision: "skipped" })
  await userEvent.keyboard("{Enter}")
  expect([message.value, chat.getState().entries]).toEqual(["", []])
  // A lone slash lists all commands with the first one active, and one step up from there wraps to
  // the last, /logout.
  await userEvent.type(message, "/{ArrowUp}{Enter}")
  await screen.findByPlaceholderText("Add an API key using the model picker below...")
})

test("Enter that ends the composition of a character sends nothing", async () => {
  await chooseProvider("claude")
  const { chat, message } = openPanel()
  await userEvent.type(message, "日本")
  fireEvent.keyDown(message, { key: "Enter", isComposing: true })
  // Browsers report key code 229 for keys that an input method is handling, so this Enter has to
  // be ignored even without the isComposing flag.
  fireEvent.keyDown(message, { key: "Enter", keyCode: 229 })
  expect(chat.getState()).toMatchObject({ entries: [], input: "日本" })
  fireEvent.keyDown(message, { key: "Enter" })
  expect(chat.getState().entries).toMatchObject([{ text: "日本" }])
})

test("a review shows what changes by the names that people know, and what its checks have to say", async () => {
  await chooseProvider("claude")
  const lines = (count: number) => Array.from({ length: count }, (_, index) => `line ${index}`).join("\n")
  // Builds a group whose diff is an empty insertion unless fields are given, and which passes only
  // if all its checks do.
  const group = (
    id: string,
    diff: Partial<ProposalDifference>,
    checks: ProposalGroup["validation"]["checks"],
  ) => ({
    serverGroupId: id,
    labels: { "ex:W": "Wine", "<http://x.org/#W>": "Wine" },
    diff: [{ targetPath: "turtle", startLine: 9, lineCount: 0, before: "", after: "", ...diff }],
    validation: { passed: checks.every(({ passed }) => passed), checks },
  })
  const unread = "Stopped waiting for this check to finish — treating it as inconclusive."
  const review = {
    id: "r",
    role: "assistant",
    kind: "review",
    decisions: { g2: "failed" },
    errors: {},
    contextUsed: [],
    usage: [],
    groups: [
      group("g1", { after: "ex:W rdfs:label <http://x.org/#W> ." }, [
        { name: "consistency_preserved", passed: true, detail: unread },
      ]),
      group("g2", { before: lines(30), after: lines(14), lineCount: 30 }, [
        { name: "syntax_valid", passed: false, detail: "Line 3" },
      ]),
    ],
  }
  openPanel([review])
  const [first, second] = screen.getAllByRole("article").map(article => within(article))
  first!.getByText("Turtle · insert at line 10 of the Turtle file")
  // Both the short and the full form of the name are replaced by the label, while rdfs:label has
  // none and stays.
  expect(first!.getByRole("insertion").textContent).toBe("Wine rdfs:label Wine .")
  first!.getByText(unread)
  first!.getByRole("button", { name: "Apply" })
  // Only the first group can still be approved, and Apply All needs two.
  expect(screen.queryByRole("button", { name: /Apply All/ })).toBeNull()
  second!.getByText("The edited document no longer parses")
  expect(second!.queryByRole("button", { name: "Apply" })).toBeNull()
  await userEvent.click(second!.getByRole("button", { name: "Show 18 more lines" }))
  expect(second!.getByRole("deletion").textContent).toContain("line 29")
})

test("a key saved under another provider's tab switches to it; one that nobody confirms is kept", async () => {
  await chooseProvider("claude")
  openPanel()
  await userEvent.click(screen.getByRole("button", { name: /^Anthropic Claude/ }))
  await userEvent.click(screen.getByRole("tab", { name: "OpenAI" }))
  expect(screen.queryByRole("button", { name: "← Cancel" })).toBeNull()
  const field = screen.getByLabelText("OpenAI API key")
  // The ellipsis makes this a shortened key as often displayed, which is refused before anything
  // is saved.
  await userEvent.type(field, "sk-ab…yz{Enter}")
  await screen.findByText(/holds characters that no API key has/)
  await userEvent.clear(field)
  await userEvent.type(field, "openai-key{Enter}")
  await screen.findByRole("button", { name: "Change key" })
  // Saving the key has switched both the provider and the model.
  expect([getAssistantProvider(), getAssistantModel()]).toEqual(["openai", "gpt-usual"])
  await userEvent.click(screen.getByRole("button", { name: "Change key" }))
  await userEvent.type(screen.getByLabelText("OpenAI API key"), "unknown{Enter}")
  await screen.findByText(
    "Could not verify the key with the provider — saved anyway, showing the last known models.",
  )
  const budget = screen.getByLabelText<HTMLInputElement>("Session budget (tokens)")
  await userEvent.tripleClick(budget)
  await userEvent.keyboard("100")
  // While the user types, the field holds the unfinished number and the stored budget stays apart
  // from it. Leaving the field brings the two together again.
  expect([sessionTokenBudget.get(), budget.value]).toEqual([2000, "100"])
  await userEvent.tab()
  expect(budget.value).toBe("2000")
})

test("an old list of models is fetched again, and only a failure of that is told", async () => {
  await chooseProvider("claude")
  // Without a cached list no model counts as chosen although there is a key, so the panel has to
  // fetch one.
  localStorage.removeItem("kelvarin_llm_models_cache")
  const { message } = openPanel()
  await waitFor(() => expect(message.disabled).toBe(false))
  expect(getAssistantModel()).toBe("claude-large")
  // The new list lacks the model chosen before, so its first entry takes over. The act call lets
  // the effects finish before the check.
  act(() => cacheModels("claude", [{ id: "claude-next", label: "next" }]))
  expect([getAssistantModel(), message.disabled]).toEqual(["claude-next", false])
  storeAssistantKey("refused", "claude")
  localStorage.removeItem("kelvarin_llm_models_cache")
  // Removing the cache entry directly tells nobody in this window. Storing the key again makes the
  // panel look at the settings anew.
  storeAssistantKey("refused", "claude")
  await screen.findByPlaceholderText("Couldn't load available models — check your API key below...")
})
