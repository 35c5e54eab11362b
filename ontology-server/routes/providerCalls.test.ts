/*
 * Exercises the routes for a managed language model against a test server whose provider address
 * points at a local fake. The helper starts that fake, stores one file and opens a session for
 * mia; the tests then send questions through it and compare what the page receives with what the
 * fake recorded. Whether the fake answers or refuses depends on the key the helper is given.
 */
import { expect, onTestFinished, test, vi } from "vitest"
import { startFakeModel } from "../../scripts/fakeModel/startFakeModel.ts"
import { tokenFor, tokenSecret, writePeople } from "../testPeople.ts"
import { temporaryFolder, testServer, uploadForm } from "../testServer.ts"

const root = "/api/v1/code-assistant"

/** A team whose organisation pays for a language model, with a question of one of them. */
async function teamWithModel(key: string) {
  const fake = await startFakeModel()
  // Runs even when an assertion fails. The second test closes the fake earlier on purpose, so
  // there close runs twice.
  onTestFinished(() => fake.close())
  const dataFolder = await temporaryFolder()
  await writePeople(dataFolder, { mia: "OWNER", max: "MEMBER" })
  const managedProvider = {
    provider: "claude",
    model: "claude-small",
    key,
    address: fake.addresses.claude,
  } as const
  const server = await testServer({ dataFolder, web: { tokenSecret }, managedProvider })
  const as = (user: string, method: string, path: string, body?: unknown) =>
    server.ask(method, path, body, { Authorization: `Bearer ${tokenFor(user)}` })
  const { projectId } = (await as("mia", "POST", "/api/projects", { workspaceId: "lab", name: "Food" })).body
    .project
  const stored = await as(
    "mia",
    "POST",
    `/api/projects/${projectId}/files`,
    uploadForm("a.ofn", "Ontology()"),
  )
  const question = await as("mia", "POST", `${root}/sessions`, {
    projectId: `${projectId}--${stored.body.fileId}`,
  })
  // Asks for claude-large although the server is set to claude-small, so the recorded requests
  // prove that the page's choice is replaced.
  const call = (content: string, where = "", user = "mia") =>
    as(user, "POST", `${root}/sessions/${question.body.sessionId}/provider-call${where}`, {
      request: { model: "claude-large", messages: [{ role: "user", content }] },
    })
  return { as, call, fake }
}

test("whoever signs in asks the organisation's model, and never sees its key", async () => {
  const { as, call, fake } = await teamWithModel("claude-key")
  const { body } = await as("max", "GET", `${root}/provider-config`)
  expect(body).toEqual({ managed: true, provider: "claude", model: "claude-small" })
  expect((await call("hello")).body.content[0].text).toContain("You said: **hello**")
  const streamed = await call("hello", "/stream")
  expect(streamed.headers.get("content-type")).toContain("text/event-stream")
  expect(streamed.body).toContain('"type":"message_stop"')
  expect(fake.requests.map(({ key, body }) => [key, body])).toEqual([
    ["claude-key", expect.objectContaining({ model: "claude-small" })],
    ["claude-key", expect.objectContaining({ model: "claude-small", stream: true })],
  ])
  // The words of the question steer the fake. A 429 reaches the page as it is, whereas the 403
  // behind "not here" is turned into a refusal that quotes the provider's reason.
  expect(await call("limit")).toMatchObject({
    status: 429,
    body: { error: { message: expect.stringContaining("rate limit") } },
  })
  expect((await call("not here")).body.message).toContain("refuses this: Request not allowed.")
  // The session is mia's, and it is looked up by id and user together, so max is told that it is
  // missing.
  expect((await call("hello", "", "max")).status).toBe(404)
})

test("a refused key is told without a word of it, and without signing anybody out", async () => {
  // Silences the log and records it, so that the last expectation can search it for the key as
  // well.
  const log = vi.spyOn(console, "error").mockImplementation(() => {})
  const { call, fake } = await teamWithModel("wrong-key")
  const refused = await call("hello")
  expect(refused).toMatchObject({ status: 502, body: { errorCode: "PROVIDER_REFUSED" } })
  // With the fake gone, fetch fails before anything is written, so even the stream route can still
  // answer with a plain 502.
  await fake.close()
  const unreachable = await call("hello", "/stream")
  expect(unreachable.status).toBe(502)
  expect(JSON.stringify([refused.body, unreachable.body, log.mock.calls])).not.toContain("wrong-key")
})
