/*
 * Runs tool calls through dispatchTool with fetch replaced, so that both the result for the model
 * and the request that would go out can be compared. The cases cover arguments that are repaired
 * and sent, faulty ones answered with a path to the fault, unknown tool names, and the origin that
 * buildToolProvenance records for a result. Each call of run gathers its own list of requests, and
 * an empty list shows that nothing was sent.
 */
import { afterEach, expect, test, vi } from "vitest"
import { ASSISTANT_TOOLS, buildToolProvenance, dispatchTool } from "./tools.ts"

const session = { sessionId: "s1", plugins: [], snapshot: { revision: 7, documentPath: "wine.ttl" } }
const range = { startLine: 12, lineCount: 1 }
const edit = { targetPath: "turtle", range, originalText: "a", newText: "b" }

// Puts fetch back, so that no test inherits the spy of another.
afterEach(() => vi.restoreAllMocks())

async function run(name: string, args: unknown) {
  const sent: { url: string; body: unknown }[] = []
  vi.spyOn(globalThis, "fetch").mockImplementation(async (url, options) => {
    sent.push({ url: String(url), body: JSON.parse(String(options?.body)) })
    const provenance = { revision: 8, retrievalAttemptsRemaining: 3, tokenBudgetRemaining: 900 }
    return Response.json({ ok: true, result: "found", provenance, groups: [] })
  })
  const result = await dispatchTool(name, args, { session, signal: new AbortController().signal })
  return { result, sent }
}

test.each([
  [
    "lists and numbers that come as text",
    "propose_edit",
    { groups: JSON.stringify([{ edits: [{ ...edit, range: { startLine: "12", lineCount: "1.0" } }] }]) },
    { groups: [{ edits: [edit] }] },
  ],
  [
    "a type in place of a kind",
    "read_context",
    { targets: [{ type: "statement", value: "ex:A" }], kind: "statement" },
    { kind: "definitions" },
  ],
])("%s are read as they are meant", async (_, name, args, expected) => {
  const { result, sent } = await run(name, args)
  expect(result.isError).toBe(false)
  // Exactly one request is wanted, but its body may hold more fields than the ones listed.
  expect(sent).toMatchObject([{ body: expected }])
})

// The text "12.5" is no whole number and stays text, hence "got string" in the first case.
test.each([
  [
    "propose_edit",
    { groups: [{ edits: [{ ...edit, range: { startLine: "12.5", lineCount: 1 } }] }] },
    "$.groups[0].edits[0].range.startLine: expected integer, got string",
  ],
  [
    "propose_edit",
    { groups: [{ edits: [{ ...edit, newText: undefined }] }] },
    "$.groups[0].edits[0].newText: missing required field",
  ],
  ["read_context", { targets: [null], kind: "definitions" }, "$.targets[0]: expected object, got object"],
  [
    "read_context",
    { targets: [], kind: "statements" },
    '$.kind: "statements" is not one of [definitions, diagnostics, references, guidance]',
  ],
])("%s is told what is wrong, and nothing is sent", async (name, args, fault) => {
  const { result, sent } = await run(name, args)
  expect(result).toMatchObject({ isError: true, result: { error: "Invalid arguments", details: [fault] } })
  expect(sent).toEqual([])
})

test("a name that is no tool never becomes an address, and a rename to the same name is none", async () => {
  // "constructor" is in the list because plain objects inherit a property of that name, which a
  // bare lookup would find.
  for (const name of ["../../../projects", "constructor", "", "read_context/../propose"]) {
    const { result, sent } = await run(name, {})
    expect(result).toMatchObject({ isError: true, result: { error: `Unknown tool "${name}".` } })
    expect(sent).toEqual([])
  }
  // The spaces differ, but both names trim to ex:A.
  const rename = { targetPath: "turtle", targetIdentifier: "ex:A ", replacementIdentifier: " ex:A" }
  expect((await run("propose_rename", rename)).sent).toEqual([])
  expect(ASSISTANT_TOOLS).toHaveLength(11)
})

test("a result says where it comes from", () => {
  const targets = ["turtle:10-5", "RDFXML:0-3"].map(value => ({ type: "range", value }))
  expect(buildToolProvenance(session, "read_context", { targets, kind: "definitions" }, 8, 2)).toEqual({
    tool: "read_context",
    revision: 8,
    step: 2,
    format: "turtle",
    range: "10-5,0-3",
    reason: "definitions for range turtle:10-5, range RDFXML:0-3",
  })
  // The query has 400 characters and the reason comes out at 163; without a revision of its own
  // the result takes 7 from the session.
  const long = buildToolProvenance(session, "run_sparql", { query: "x ".repeat(200) }, undefined, 1)
  expect([long.reason.length, long.revision]).toEqual([163, 7])
})
