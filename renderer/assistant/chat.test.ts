/*
 * Checks the chat without a store or a network: lists of events are folded over an empty chat with
 * `follow`, and the result is compared. The later tests take the same entries further, into the
 * history that the model gets and through saving and loading. The small builders and the `review`
 * fixture are shared by the tests, which copy them with changes and do not alter them.
 */
import { expect, test } from "vitest"
import type { ProposalGroup } from "../../protocol/routes/assistant.ts"
import {
  answerEntry,
  type Chat,
  type ChatEntry,
  type ChatEvent,
  emptyChat,
  follow,
  type ReviewEntry,
} from "./chat.ts"
import { buildAskAiHistory } from "./history.ts"
import { chatKey, loadAskAiChat, saveAskAiChat } from "./savedChats.ts"

const prompt = { text: "Why?", action: "ask" } as const
const asked = (id: string): ChatEvent => ({ type: "asked", id, prompt, at: 0 })
/**
 * The input starts out equal to the text of `prompt`, as if the user had just typed it, so that
 * `asked` has something to clear.
 */
const after = (...events: readonly ChatEvent[]): Chat =>
  events.reduce(follow, { ...emptyChat, input: "Why?" })
const texts = ({ entries }: Chat) => entries.map(entry => ("text" in entry ? entry.text : entry.kind))

const group = (serverGroupId: string, before = "a\nb", text = "a\nb\nc\nd\ne"): ProposalGroup => ({
  serverGroupId,
  clientGroupId: "",
  diff: [{ targetPath: "turtle", startLine: 4, lineCount: 2, before, after: text }],
  validation: { passed: true, checks: [] },
})
/**
 * Only g3 has a decision; g1 and g2 have none and so count as pending.
 */
const review: ReviewEntry = {
  id: "r",
  role: "assistant",
  kind: "review",
  sessionId: "s",
  projectId: "p",
  createdAt: 0,
  groups: [group("g1"), group("g2"), group("g3")],
  decisions: { g3: "skipped" },
  errors: {},
  contextUsed: [],
  usage: [],
}

test("a cancelled question keeps what was written, and its late events change nothing", () => {
  const cancelled = after(asked("1"), { type: "cancelled", id: "1", draft: "Because " })
  expect(texts(cancelled)).toEqual(["Why?", "Because\n\n*Stopped.*"])
  const next = follow(cancelled, { ...asked("2"), prompt: { text: "And?", action: "ask" } } as ChatEvent)
  const late: readonly ChatEvent[] = [
    { type: "drafted", id: "1", draft: "late" },
    { type: "progressed", id: "1", at: 9, event: { stage: "calling-provider", step: 1, maxSteps: 2 } },
    { type: "ended", id: "1", entry: answerEntry("x", "late") },
    { type: "cancelled", id: "1", draft: "late" },
  ]
  // `toBe` wants the very same object: events with the id of question 1 must not even make a copy
  // while question 2 runs.
  expect(late.reduce(follow, next)).toBe(next)
})

test("a failed question need not be typed again, unless something else was typed meanwhile", () => {
  const failure: ChatEntry = { id: "e", role: "assistant", kind: "error", text: "No." }
  expect(after(asked("1")).input).toBe("")
  expect(after(asked("1"), { type: "ended", id: "1", entry: failure }).input).toBe("Why?")
  const typed: ChatEvent = { type: "typed", input: "other" }
  expect(after(asked("1"), typed, { type: "ended", id: "1", entry: failure }).input).toBe("other")
  expect(after(typed, asked("1")).input).toBe("other")
})

test("an applied group makes only those others stale that still wait, and an undo elsewhere shows", () => {
  const chat: Chat = { ...emptyChat, entries: [review] }
  const applied = follow(chat, { type: "applied", entryId: "r", groupId: "g1", staleGroups: ["g2", "g3"] })
  // g3 is named as stale too, but the user had skipped it, and that stays.
  expect(applied.entries).toMatchObject([{ decisions: { g1: "applied", g2: "stale", g3: "skipped" } }])
  const undone = follow(applied, { type: "rolledBack", changeSetId: "g1", isUndone: true })
  expect(undone.entries).toMatchObject([{ undo: { g1: { undone: true } } }])
  // No group has this id, so the chat itself comes back.
  expect(follow(undone, { type: "rolledBack", changeSetId: "other", isUndone: true })).toBe(undone)
})

test("the model hears of earlier answers and proposals, but not of what failed", () => {
  const user = (id: string): ChatEntry => ({ id, role: "user", ...prompt })
  const failure: ChatEntry = { id: "e", role: "assistant", kind: "error", text: "No." }
  expect(buildAskAiHistory([user("1"), failure, user("2"), answerEntry("a", "So.")])).toEqual([
    { role: "user", text: "Why?" },
    { role: "assistant", text: "So." },
  ])
  // Eighty turns go in, and thirty come out.
  const many = Array.from({ length: 40 }, (_, index) => [user(`${index}`), answerEntry(`a${index}`, "So.")])
  expect(buildAskAiHistory(many.flat())).toHaveLength(30)
  // Only g1 is applied, so the net is its +3 lines, and the +2 of g2 is not counted. The old text
  // of g2 starts with two blank lines; the quote skips them and cuts the 121 characters after them
  // to 120.
  const [proposed] = buildAskAiHistory([
    { ...review, groups: [group("g1"), group("g2", `\n\n${"x".repeat(121)}`)], decisions: { g1: "applied" } },
  ])
  expect(proposed?.text).toBe(
    `I proposed 2 change groups for review. group 1 (turtle line 5: "a" -> "a") is applied; group 2 (turtle line 5: "${"x".repeat(120)}..." -> "a") is pending. The document changed after that (net +3 lines), so line numbers from before are stale. Call read_context again before proposing more edits.`,
  )
})

test("a saved chat is short, forgets what ended with the page, and survives what is no chat", () => {
  const key = chatKey("p")
  const long = { tool: "run_sparql", args: {}, result: { rows: "x".repeat(1000) }, isError: false }
  const busy: ReviewEntry = {
    ...review,
    decisions: { g1: "applying" },
    undo: { g2: { undone: true, busy: true, error: "No." } },
    applyAllRun: { position: 1, total: 2, cancelRequested: false },
    contextUsed: [long, { ...long, result: { rows: "short" } }],
  }
  const entries = Array.from({ length: 130 }, (_, index) => answerEntry(`${index}`, "So."))
  // Of 131 entries 120 come back, and the review, saved last, is still the last.
  saveAskAiChat(key, [...entries, busy])
  const saved = loadAskAiChat(key)
  expect(saved).toHaveLength(120)
  const last = saved.at(-1) as ReviewEntry
  expect(last).toMatchObject({ decisions: { g1: "applying" }, undo: { g2: { undone: true } } })
  expect(last).not.toHaveProperty("applyAllRun")
  // The nine characters before the first x and 391 of the x make 400; then comes the note. A
  // shortened result returns as a string, while the short one below stays an object.
  expect(last.contextUsed[0]?.result).toMatch(/^{"rows":"x{391}\.\.\. \(trimmed when saved\)$/)
  expect(last.contextUsed[1]?.result).toEqual({ rows: "short" })
  // An object, broken JSON and a list without one complete entry must each load as an empty chat
  // rather than throw.
  for (const text of ["{}", "no JSON", '[null, 1, {"role":"assistant"}]']) {
    localStorage.setItem(key, text)
    expect(loadAskAiChat(key)).toEqual([])
  }
})
