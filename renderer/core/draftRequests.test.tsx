/*
 * Checks which requests are pointed at the user's draft while real-time sync is off. The first
 * test goes through the expression helpers and the rendered query editor, the second through the
 * API client and the address builder directly. Both rely on the token and the mode that are set
 * before each test, and compare the recorded query parameters.
 */
import { render, renderHook, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import SparqlEditor from "../../plugins/sparql-editor/index.tsx"
import { answerRequests } from "../editor/model/testRequests.ts"
import { readExpressions } from "../expressions/expressionBlocks.ts"
import { useExpressionOffers } from "../expressions/useExpressionOffers.ts"
import { apiClient } from "./apiClient.ts"
import { requestAddress } from "./draftRequests.ts"
import { setRealTimeSync } from "./editMode.ts"
import { testToken } from "./testToken.ts"

/**
 * The ampersand in the id shows whether it is escaped when it becomes part of an address.
 */
const draft = { draft: "true", userId: "a&b" }

beforeEach(() => {
  vi.spyOn(console, "log").mockImplementation(() => {})
  // The user id that the requests carry comes from this token.
  localStorage.setItem("authToken", testToken({ userId: "a&b" }))
  setRealTimeSync(false)
})

afterEach(() => {
  // The mode is put back, so that it does not outlast the test.
  setRealTimeSync(true)
  vi.unstubAllGlobals()
})

test("whoever works in a draft asks for its names, and queries it", async () => {
  const requests = answerRequests({
    "POST /api/ontology/p/expression/complete": () => ({ offers: [] }),
    "POST /api/ontology/p/expression/parse": () => ({ success: true }),
    "POST /api/ontology/p/sparql": () => ({ success: true, kind: "yesNo", value: true }),
  })
  await readExpressions("p", ["has some Draft"], "")
  renderHook(() => useExpressionOffers("p", "has"))
  render(
    <SparqlEditor
      projectId="p"
      prefixes={[]}
      query={null}
      onQueryChange={() => {}}
      context={{ apiClient }}
    />,
  )
  await userEvent.click(screen.getByRole("button", { name: "Run" }))
  // Requests are compared in the order they were made, each by the last part of its path.
  expect(requests.map(({ name, params }) => [name.split("/").at(-1), params])).toEqual([
    ["parse", draft],
    ["complete", draft],
    ["sparql", draft],
  ])
})

test("only what is about the ontology itself goes to the draft, unless the caller names another copy", async () => {
  const requests = answerRequests({ "GET /api/ontology/": () => ({}) })
  const params = { pid: "p" }
  const ask = async () => {
    // Emptying the array in place keeps it the one that requests are recorded in, so each call of
    // `ask` returns its own three.
    requests.length = 0
    await apiClient.request("GET /api/ontology/{pid}/undo/queue", { params, query: { count: 1 } })
    await apiClient.request("GET /api/ontology/{pid}/undo/queue", { params, query: { draft: false } })
    await apiClient.request("GET /api/ontology/{pid}/drafts/stats", { params })
    return requests.map(request => request.params)
  }
  const download = () =>
    requestAddress("GET /api/ontology/export/{pid}", { params, query: { format: "turtle" } })

  // The caller's `count` stays beside the added parameters, an explicit `draft: false` gets no
  // user id, and the address about the drafts themselves gets nothing.
  expect(await ask()).toEqual([{ count: 1, ...draft }, { draft: false }, {}])
  expect(download()).toBe("/api/ontology/export/p?format=turtle&draft=true&userId=a%26b")
  // The desktop has one working copy, whatever the mode.
  vi.stubGlobal("desktopBridge", {})
  expect(await ask()).toEqual([{ count: 1 }, { draft: false }, {}])
  expect(download()).toBe("/api/ontology/export/p?format=turtle")
})
