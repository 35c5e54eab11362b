/*
 * Follows the draft marker and user id from a copy into the query of requests made by the
 * expression code, a plugin's editor and the API client itself. `answerRequests` supplies the
 * answers and a record of what was asked, on which the assertions rest.
 */
import { render, renderHook, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { beforeEach, expect, test, vi } from "vitest"
import SparqlEditor from "../../plugins/sparql-editor/index.tsx"
import { answerRequests } from "../editor/model/testRequests.ts"
import { pluginClient } from "../editor/plugins/pluginClient.ts"
import { readExpressions } from "../expressions/expressionBlocks.ts"
import { useExpressionOffers } from "../expressions/useExpressionOffers.ts"
import { apiClient, requestAddress } from "./apiClient.ts"
import { sharedCopy, unknownCopy } from "./ontologyCopy.ts"
import { testToken } from "./testToken.ts"

/**
 * The ampersand in the id shows whether an address escapes it: unescaped, it would split `userId`
 * into two parameters.
 */
const inDraft = { draft: "true", userId: "a&b" }
const draft = { projectId: "p", isDraft: true }

beforeEach(() => {
  vi.spyOn(console, "log").mockImplementation(() => {})
  localStorage.setItem("authToken", testToken({ userId: "a&b" }))
})

test("whoever works in a draft asks for its names, and queries it, also by plugins that know no drafts", async () => {
  const requests = answerRequests({
    "POST /api/ontology/p/expression/complete": () => ({ offers: [] }),
    "POST /api/ontology/p/expression/parse": () => ({ success: true }),
    "POST /api/ontology/p/sparql": () => ({ success: true, kind: "yesNo", value: true }),
  })
  await readExpressions(draft, ["has some Draft"], "")
  renderHook(() => useExpressionOffers(draft, "has"))
  render(
    <SparqlEditor
      projectId="p"
      prefixes={[]}
      query={null}
      onQueryChange={() => {}}
      context={{ apiClient: pluginClient(draft) }}
    />,
  )
  // The editor gets only the project id and a client bound to the draft, so the draft parameters
  // must come from that client.
  await userEvent.click(screen.getByRole("button", { name: "Run" }))
  expect(requests.map(({ name, params }) => [name.split("/").at(-1), params])).toEqual([
    ["parse", inDraft],
    ["complete", inDraft],
    ["sparql", inDraft],
  ])
})

test("a request goes to the copy that it names, and to none while that is unknown", async () => {
  const requests = answerRequests({ "GET /api/ontology/": () => ({}) })
  const ask = (copy = draft) =>
    apiClient.request("GET /api/ontology/{pid}/undo/queue", { copy, query: { count: 1 } })
  await ask()
  await ask(sharedCopy("p"))
  await expect(ask(unknownCopy)).rejects.toThrow("still being opened")
  // Two entries for three calls: the one for `unknownCopy` was rejected and left no request. The
  // shared copy adds nothing to `count`.
  expect(requests.map(({ params }) => params)).toEqual([{ count: 1, ...inDraft }, { count: 1 }])
  const download = { copy: draft, query: { format: "turtle" } }
  // The caller's own query comes first, then the copy's parameters.
  expect(requestAddress("GET /api/ontology/export/{pid}", download)).toBe(
    "/api/ontology/export/p?format=turtle&draft=true&userId=a%26b",
  )
})
