/*
 * Runs whole questions against a scripted model and a server faked at `fetch`, so that the loop,
 * the tool dispatch and the argument checks between them are the real ones. `run` plays a list of
 * model turns and gathers the outcome, the tool results handed back after each turn and the
 * progress texts. `asked`, `answers` and `waits` are shared by the module and reset before each
 * test, but they go on growing over several runs within one test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { type AskAiRunRequest, runAskAiRequest } from "./agentLoop.ts"
import { askAiProgressText } from "./progress.ts"
import { callProvider } from "./providerCall.ts"
import type { ProviderTurn, ToolCall, ToolCallResult } from "./providers/Provider.ts"

vi.mock("./providerCall.ts")
const waits: number[] = []
// Waits are noted and end at once. The factory is hoisted above the imports, which works because
// `waits` is first touched when a delay is asked for.
vi.mock("../core/delay.ts", () => ({ delay: async (time: number) => void waits.push(time) }))

/** What the server was asked, and what it answers to each tool. */
let asked: string[]
/**
 * Keys are endings of the path. Values are functions because the body of a `Response` can be read
 * just once.
 */
let answers: Readonly<Record<string, () => Response>>

beforeEach(() => {
  asked = []
  answers = {}
  // Emptied in place, since the mocked delay holds on to this very array.
  waits.length = 0
  vi.spyOn(globalThis, "fetch").mockImplementation(async url => {
    const path = new URL(String(url)).pathname.replace(/^.*code-assistant\//, "")
    // Answered before the path is noted, so reports of usage don't show up in `asked`.
    if (path.endsWith("/usage")) return Response.json({})
    asked.push(path)
    // Looked up ahead of the usual answers below, so a test can override any of those.
    const answer = Object.entries(answers).find(([end]) => path.endsWith(end))?.[1]
    if (answer) return answer()
    if (path === "provider-config") return Response.json({ managed: false })
    if (path === "sessions")
      return Response.json({ sessionId: "s", plugins: [], snapshot: { revision: 1, documentPath: "" } })
    const provenance = { revision: 1, retrievalAttemptsRemaining: 5, tokenBudgetRemaining: 900 }
    return Response.json({ ok: true, result: "found", provenance })
  })
})
afterEach(() => vi.restoreAllMocks())

/**
 * Calls of the same tool share an id here, so the tests tell results apart by their position.
 */
const call = (name: string, args: unknown = {}): ToolCall => ({ toolCallId: `${name}-id`, name, args })
const reading = call("read_context", { targets: [], kind: "definitions" })
const edit = { targetPath: "turtle", range: { startLine: 0, lineCount: 0 }, originalText: "", newText: "x" }
const proposing = call("propose_edit", { groups: [{ edits: [edit] }] })
const sayAndCall = (text: string, ...calls: readonly ToolCall[]): ProviderTurn => ({
  kind: "tool_calls",
  calls,
  text,
})
const answer: ProviderTurn = { kind: "answer", text: "So." }

const request: AskAiRunRequest = {
  projectId: "p",
  action: "local-edit",
  actionContext: "{}",
  loopText: "Why?",
  history: [],
  draft: false,
  signal: new AbortController().signal,
  onStage: () => {},
  onDraft: () => {},
}

/** Asks a model that takes these turns, the last one again and again. Gives what it was told between them. */
async function run(...turns: readonly ProviderTurn[]) {
  // One entry for each turn with tool calls that was followed by another call to the model; a turn
  // that ends the question adds none.
  const told: (readonly ToolCallResult[])[] = []
  const progress: string[] = []
  let step = 0
  vi.mocked(callProvider).mockImplementation(async conversation => ({
    turn: turns[Math.min(step++, turns.length - 1)]!,
    usage: { provider: "claude", model: "m", latencyMs: 1 },
    // The conversation stays as it was: the scripted turns don't depend on it, and the results are
    // what counts.
    advance(results) {
      told.push(results)
      return conversation
    },
  }))
  const onStage: AskAiRunRequest["onStage"] = event => progress.push(askAiProgressText(event))
  const { outcome } = await runAskAiRequest({ ...request, onStage })
  // The bare results by turn, successful ones too: `errors[0][1]` belongs to the second call of
  // the first turn.
  return { outcome, told, progress, errors: told.map(results => results.map(({ result }) => result)) }
}

test("a proposal beside other calls runs none of them; so do nine calls, while eight run side by side", async () => {
  const mixed = await run(sayAndCall("", proposing, reading), answer)
  const alone =
    "propose_edit must be the only tool call in a turn. Call it alone once you're ready to propose changes."
  expect(mixed.errors).toEqual([[{ error: alone }, { error: alone }]])
  const nine = await run(sayAndCall("", ...Array(9).fill(reading)), answer)
  expect(nine.errors[0]).toHaveLength(9)
  // Covers both runs so far, so it has to come before the run with eight calls, which does reach
  // the tools.
  expect(asked.filter(path => path.includes("/tools/"))).toEqual([])
  const eight = await run(sayAndCall("", ...Array(8).fill(reading)), answer)
  expect(eight.errors[0]).toEqual(Array(8).fill("found"))
  // Refused turns never get as far as waiting, so these are the eight starts of the last run, 150
  // ms apart.
  expect(waits).toEqual([0, 150, 300, 450, 600, 750, 900, 1050])
  expect(eight.outcome).toEqual(answer)
})

test("one result that nothing can follow ends the question; others go to the model", async () => {
  answers = {
    run_sparql: () => Response.json({}, { status: 429, headers: { "Retry-After": "30" } }),
    run_swrl_rule: () =>
      Response.json({ errorCode: "PLUGIN_NOT_INSTALLED", message: "No plugin." }, { status: 422 }),
  }
  // The failing call stands between two good ones, whose results don't save the question.
  const limited = await run(sayAndCall("", reading, call("run_sparql", { query: "" }), reading), answer)
  expect(limited.outcome).toMatchObject({ kind: "stopped", errorCode: "RATE_LIMITED", retryAfterSeconds: 30 })
  const without = await run(sayAndCall("", call("run_swrl_rule")), answer)
  expect(without.errors).toEqual([[{ errorCode: "PLUGIN_NOT_INSTALLED", message: "No plugin." }]])
  expect(without.outcome).toEqual(answer)

  // Whoever may edit in a draft is told so.
  answers = { propose: () => Response.json({ viewOnly: true, draftAllowed: true }, { status: 403 }) }
  const refused = await run(sayAndCall("", proposing), answer)
  expect(refused.outcome).toMatchObject({ errorCode: "FORBIDDEN", viewOnly: true, draftAllowed: true })
})

test("a proposal may be mended once: its arguments, and what its checks found", async () => {
  // A group without `edits` is refused before the server is asked, which would have answered with
  // `failing` instead.
  const wrong = call("propose_edit", { groups: [{}] })
  const check = { name: "syntax_valid", passed: false, detail: "Line 3" }
  const failing = {
    serverGroupId: "g",
    clientGroupId: "c",
    diff: [],
    validation: { passed: false, checks: [check] },
  }
  answers = { propose: () => Response.json({ groups: [failing] }) }
  // The first turn uses up the retry for arguments, the second the one for failed checks. The
  // third fails the same check and is handed over all the same, with the words of the first turn.
  const { outcome, errors } = await run(
    sayAndCall("First words", wrong),
    sayAndCall("Other words", proposing),
    sayAndCall("Last words", proposing),
  )
  expect(errors).toMatchObject([
    [{ error: "Invalid arguments" }],
    [
      {
        error: "validation_failed",
        groups: [{ failedChecks: [{ name: "syntax_valid", detail: "Line 3" }] }],
      },
    ],
  ])
  expect(outcome).toMatchObject({
    kind: "propose",
    explanation: "First words",
    result: { groups: [failing] },
  })

  // The single turn is repeated, so the same mistake comes twice and the second one ends the
  // question.
  const twice = await run(sayAndCall("", wrong))
  expect(twice.outcome).toEqual({
    kind: "stopped",
    reason:
      "The proposed edit couldn't be prepared for review: Invalid arguments: $.groups[0].edits: missing required field",
  })
})

test("a model that never comes to an end is stopped", async () => {
  const { outcome, progress } = await run(sayAndCall("", reading))
  expect(outcome).toMatchObject({ kind: "stopped", reason: expect.stringContaining("too many steps") })
  expect(progress).toContain("Step 12 of 12 · Running read_context...")
  // The tools of the twelfth step still run, though no further call to the model follows.
  expect(asked.filter(path => path.includes("/tools/"))).toHaveLength(12)
})

test("a provider is sent no half of a character that was cut", async () => {
  vi.mocked(callProvider).mockResolvedValue({
    turn: answer,
    usage: { provider: "claude", model: "m", latencyMs: 1 },
    advance: results => ({ provider: "claude", systemPrompt: "", nativeMessages: [{ results }] }),
  })
  // The glass takes up two code units, the 200th and 201st, so a cut after 200 would leave its
  // first half.
  const early = { role: "user", text: `${"x".repeat(199)}🍷 wine` } as const
  // `slice` takes off one code unit, which leaves half of the last glass.
  await runAskAiRequest({ ...request, loopText: "🍺 or 🍷".slice(0, -1), history: Array(8).fill(early) })
  const sent = JSON.stringify(vi.mocked(callProvider).mock.lastCall?.[0].nativeMessages)
  expect(sent).toContain("🍺 or")
  expect(sent).not.toMatch(/\\ud/)
})
