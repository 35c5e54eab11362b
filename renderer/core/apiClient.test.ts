/*
 * Tests the API client over its two ways out: HTTP to a real server on this computer, and messages
 * to a code editor host. For the first, serve starts the server, names its address in the window
 * and records what arrives. For the second, openInCodeEditor collects the posted messages and
 * answer replies to one of them by its request id. Expected rejections go through failureOf, so
 * that tests can inspect the error as a value.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest"
import type { HostToPageMessage, PageToHostMessage } from "../../protocol/hostMessages.ts"
import { onPageEvent, type PageEvents } from "../../protocol/pageEvents.ts"
import { ApiClient, type ApiError, apiClient, getBaseUrl, unwrapData } from "./apiClient.ts"
import { postToPage } from "./hostEnvironment.ts"
import { appliedChange } from "./testChange.ts"
import { testToken } from "./testToken.ts"

beforeEach(() => {
  vi.spyOn(console, "log").mockImplementation(() => {})
})

// Window globals and the callbacks of the shared client outlive a test, and so would faked timers.
afterEach(() => {
  delete window.__DESKTOP_API_URL__
  delete window.vscode
  apiClient.setUnauthorizedCallback(undefined)
  apiClient.setMaintenanceCallback(undefined)
  vi.useRealTimers()
})

interface SeenRequest {
  readonly method: string
  readonly url: string
  readonly headers: IncomingMessage["headers"]
  readonly body: string
}

/** A server on this computer that answers every request alike, and whose address the desktop shell has named. */
async function serve(answer: { status?: number; body?: unknown } = {}) {
  // Returned before a request has come in and filled later, so tests read it after awaiting the
  // client.
  const seen: SeenRequest[] = []
  const server = createServer((request, response) => void handle(request, response))
  async function handle(request: IncomingMessage, response: ServerResponse) {
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk)
    response.setHeader("Access-Control-Allow-Origin", request.headers.origin ?? "*")
    // The requested header names are echoed because a wildcard does not cover Authorization.
    response.setHeader(
      "Access-Control-Allow-Headers",
      request.headers["access-control-request-headers"] ?? "*",
    )
    response.setHeader("Access-Control-Allow-Methods", "GET, POST, PUT, PATCH, DELETE")
    // Preflights are answered but not recorded, so the first entry seen is the first real request.
    if (request.method === "OPTIONS") return response.writeHead(204).end()
    const { method = "", url = "", headers } = request
    // The chunks are joined before decoding, so a character split between two of them stays whole.
    seen.push({ method, url, headers, body: Buffer.concat(chunks).toString() })
    const { status = 200, body = {} } = answer
    // Text goes out as it is, which lets a test send HTML or a plain message; other bodies become
    // JSON.
    const isText = typeof body === "string"
    response.writeHead(status, { "Content-Type": isText ? "text/plain" : "application/json" })
    return response.end(isText ? body : JSON.stringify(body))
  }
  // Port 0 makes the system pick a free port, so the address can be read only once the server
  // listens.
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  onTestFinished(() => {
    // Connections kept alive would otherwise hold the server open after close.
    server.closeAllConnections()
    server.close()
  })
  // A second call within one test sends the following requests to the new server.
  window.__DESKTOP_API_URL__ = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return seen
}

async function failureOf(request: Promise<unknown>): Promise<ApiError> {
  // Both handlers belong to the same then, so the error thrown for an unexpected success is not
  // caught by the second one and fails the test.
  return request.then(
    () => Promise.reject(new Error("The request succeeded")),
    (error: ApiError) => error,
  )
}

const busy = "The server is busy or this request took too long. Please wait a moment and try again."
const timedOut = "Request timed out. Large ontologies may need a retry — your data is still safe."

describe("directly to the server", () => {
  // The shared client is imported before serve names the address, so it has to take up the address
  // afterwards.
  test("goes to the desktop's address as soon as it is known, and stays there", async () => {
    const seen = await serve({ body: { projects: [] } })
    expect(await apiClient.get("/api/projects/my", { page: 2 })).toEqual({ projects: [] })
    expect(seen[0]?.url).toBe("/api/projects/my?page=2")
    expect(getBaseUrl()).toBe(window.__DESKTOP_API_URL__)
    expect(window.API_BASE_URL).toBe(window.__DESKTOP_API_URL__)
  })

  test("tells who asks, and reads nothing from a cache", async () => {
    localStorage.setItem("authToken", testToken({ userId: "u1" }))
    const seen = await serve()
    await apiClient.get("/api/x")
    await apiClient.put("/api/x", { a: 1 })
    expect(seen[0]?.headers).toMatchObject({
      authorization: `Bearer ${localStorage.getItem("authToken")}`,
      "x-kelvarin-user-id": "u1",
      "cache-control": "no-cache, no-store",
      pragma: "no-cache",
    })
    expect(seen[1]).toMatchObject({ body: '{"a":1}', headers: { "content-type": "application/json" } })
  })

  // The request must fail before it leaves, which is why the server's record stays empty.
  test("sends nothing for a session without a user id", async () => {
    localStorage.setItem("authToken", testToken({}))
    const seen = await serve()
    expect((await failureOf(apiClient.get("/api/x"))).message).toBe("The signed-in session has no user id")
    expect(seen).toEqual([])
  })

  test("leaves the type of a form to the browser", async () => {
    const seen = await serve()
    const form = new FormData()
    form.append("file", new File(["<rdf/>"], "a.owl"))
    // The type given by the caller lacks a boundary, without which a server cannot split the form.
    // What arrives must therefore be the generated type with its boundary.
    await apiClient.post("/api/projects/p/files", form, {
      headers: { "Content-Type": "multipart/form-data" },
    })
    expect(seen[0]?.headers["content-type"]).toMatch(/^multipart\/form-data; ?boundary=/)
    expect(seen[0]?.body).toContain("<rdf/>")
  })

  // In a JSON body "message" wins over "error", and a plain text body serves as the message
  // itself, but HTML is not shown. The statuses 408, 502, 503 and 504 have fixed texts even if the
  // body brings one. A 200 with HTML, as from a network's sign-in page, counts as a failure too.
  test.each([
    [400, { message: "Name is taken", error: "x" }, "Name is taken"],
    [400, { error: "Name is taken" }, "Name is taken"],
    [400, "Name is taken", "Name is taken"],
    [413, "<html><h1>Too large</h1>", "Request failed with status code 413"],
    [401, {}, "Unauthorized"],
    [408, { message: "x" }, timedOut],
    [502, "<html>", busy],
    [503, { message: "x" }, busy],
    [504, {}, busy],
    [
      200,
      "<html>Sign in to this network",
      "The server could not be reached. Check your connection and try again.",
    ],
  ])("status %i with %j reads %j", async (status, body, message) => {
    await serve({ status, body })
    // The error keeps the body as received, even where its message is replaced.
    expect(await failureOf(apiClient.get("/api/x"))).toMatchObject({
      name: "ApiError",
      message,
      status,
      data: body,
    })
  })

  test("a server out of reach and an abort can be told apart", async () => {
    // Nothing listens on the port that is reserved for this.
    window.__DESKTOP_API_URL__ = "http://127.0.0.1:9"
    vi.spyOn(console, "error").mockImplementation(() => {})
    expect(await failureOf(apiClient.get("/api/x"))).toMatchObject({
      code: "ERR_NETWORK",
      status: undefined,
      message: "Network error. Check your connection and try again.",
    })
    // The signal is aborted before the call, so the result does not depend on timing.
    const aborted = AbortSignal.abort()
    expect((await failureOf(apiClient.get("/api/x", {}, { signal: aborted }))).code).toBe("ERR_CANCELED")
  })

  test("a 401 reaches the session, maintenance its screen", async () => {
    const unauthorized = vi.fn()
    const maintenance = vi.fn()
    apiClient.setUnauthorizedCallback(unauthorized)
    apiClient.setMaintenanceCallback(maintenance)
    await serve({ status: 401 })
    await failureOf(apiClient.get("/api/x"))
    expect(unauthorized).toHaveBeenCalledOnce()
    await serve({ status: 503, body: { maintenance: true, message: "Back at noon" } })
    // The caller gets a text saying that the request was not done, while the server's own message
    // goes to the maintenance callback.
    expect((await failureOf(apiClient.get("/api/x"))).message).toContain("was not done")
    expect(maintenance).toHaveBeenCalledExactlyOnceWith("Back at noon")
  })

  test("a refused public edit offers a draft, once", async () => {
    const refused = vi.fn()
    onTestFinished(onPageEvent("kelvarin:public-edit-disabled", refused))
    await serve({ status: 403, body: { code: "PUBLIC_EDIT_DISABLED" } })
    expect(await failureOf(apiClient.post("/api/x"))).toMatchObject({
      reason: "draftRequired",
      publicEditNotified: true,
    })
    expect(refused).toHaveBeenCalledOnce()
  })

  // The first change takes its operation types from the request's edit list and its id from the
  // change set. The undo passes no edit list, so its types are empty, and its id is the audit id
  // "step" while the change set id stays the same.
  test("what an answer says of an edit is announced, under the edit's name", async () => {
    const announced: PageEvents["kelvarin:committed-change"][] = []
    onTestFinished(onPageEvent("kelvarin:committed-change", change => announced.push(change)))
    const change = appliedChange({ iris: ["A", "B"] })
    await serve({ body: { success: true, changeSetId: change.changeSetId, change } })
    const copy = { projectId: "a/b", isDraft: true }
    const body = { prefix: "x", iri: "http://x.org/" }
    const edit = [{ type: "ontologyHeader" }]
    const prefixes = "POST /api/ontology/metadata/{pid}/prefixes"
    await apiClient.request(prefixes, { copy, body, edit })
    const undone = { ...change, direction: "UNDO", auditId: "step" } as const
    await serve({ body: { success: true, auditId: "step", change: undone } })
    await apiClient.request("POST /api/ontology/{pid}/undo", { copy })
    // This answer holds the same change as the undo before it, yet must not be announced: the
    // expected list has two entries, and toMatchObject compares array lengths.
    await apiClient.request("GET /api/ontology/{pid}/undo/next", { copy })
    const { changeSetId } = change
    expect(announced).toMatchObject([
      { projectId: "a/b", opTypes: ["ontologyHeader"], opId: changeSetId, draft: true, change },
      { direction: "UNDO", opTypes: [], opId: "step", changeSetId, entityIRIs: ["A", "B"], change: undone },
    ])
  })
})

// The server wraps its answer in "data", which the client takes off. A slash in a parameter is
// encoded as "a%2Fb", a space in the query becomes "+", and an undefined query value is left out.
test("a request of the route table goes where its parameters say", async () => {
  const seen = await serve({ body: { data: { project: { name: "Wine" } } } })
  const params = { projectId: "a/b" }
  const project = await apiClient.request("GET /api/projects/{projectId}", { params })
  expect(project).toEqual({ project: { name: "Wine" } })
  await apiClient.request("PATCH /api/projects/{projectId}/rename", { params, body: { name: "Beer" } })
  await apiClient.request("GET /api/projects/check", { query: { name: "Be er", workspaceId: undefined } })
  expect(seen).toMatchObject([
    { method: "GET", url: "/api/projects/a%2Fb" },
    { method: "PATCH", url: "/api/projects/a%2Fb/rename", body: '{"name":"Beer"}' },
    { method: "GET", url: "/api/projects/check?name=Be+er" },
  ])
})

// Each expected error is checked by the compiler, which complains if the line below it is
// accepted. At run time the calls still go out.
test("the type check refuses what the route table does not name", async () => {
  const seen = await serve()
  // @ts-expect-error: there is no such route
  await apiClient.request("GET /api/project/my")
  // @ts-expect-error: the path needs its parameter
  await apiClient.request("GET /api/preferences/{id}")
  const params = { projectId: "p" }
  // @ts-expect-error: the field has another name
  await apiClient.request("PATCH /api/projects/{projectId}/rename", { params, body: { text: "" } })
  const answer = await apiClient.request("GET /api/projects/check", { query: { name: "" } })
  // @ts-expect-error: the answer has no such field
  expect(answer.taken).toBeUndefined()
  // All four requests arrived, the three with type errors included.
  expect(seen).toHaveLength(4)
})

describe("through the code editor", () => {
  // The client is created after the editor's handle is in place, so these tests do not depend on
  // what the shared client found when it was created.
  function openInCodeEditor() {
    const sent: PageToHostMessage[] = []
    window.vscode = { postMessage: message => sent.push(message) }
    return { client: new ApiClient(), sent }
  }

  function answer(message: PageToHostMessage | undefined, rest: Partial<HostToPageMessage<"apiResponse">>) {
    // Fails with a clear text when a test answers before anything was posted.
    if (!message || !("requestId" in message)) throw new Error("No request was sent")
    postToPage({ type: "apiResponse", requestId: String(message.requestId), ...rest })
  }

  test("answers find their requests in any order", async () => {
    localStorage.setItem("authToken", testToken({ userId: "u1" }))
    const { client, sent } = openInCodeEditor()
    const requests = [client.get("/api/a", { x: 1 }), client.post("/api/b", { y: 2 })]
    // The messages need not be out yet when the calls return.
    await expect.poll(() => sent).toHaveLength(2)
    expect(sent).toMatchObject([
      { type: "apiGet", url: "/api/a", params: { x: 1 }, headers: { Authorization: expect.any(String) } },
      { type: "apiPost", url: "/api/b", body: { y: 2 } },
    ])
    // Answered in reverse order; since Promise.all keeps the order of the requests, "a" before "b"
    // shows that each answer found its own request.
    answer(sent[1], { response: "b" })
    answer(sent[0], { response: "a" })
    expect(await Promise.all(requests)).toEqual(["a", "b"])
  })

  test("a request without an answer fails in time, and a late answer changes nothing", async () => {
    // The clock is faked before the request, so that its timeout of 600,000 ms, the 600 s in the
    // message, runs on the faked clock.
    vi.useFakeTimers()
    const { client, sent } = openInCodeEditor()
    // The handler is attached before time moves on, so the rejection does not go unhandled.
    const failure = failureOf(client.get("/api/a"))
    await vi.advanceTimersByTimeAsync(600_000)
    expect(await failure).toMatchObject({ status: 408, code: "TIMEOUT" })
    expect((await failure).message).toMatch(/^Request req-\d+-[a-z\d]{7} timed out after 600s$/)
    expect(() => answer(sent[0], { response: "late" })).not.toThrow()
  })

  test("the host's failures keep their texts", async () => {
    const { client, sent } = openInCodeEditor()
    const maintenance = vi.fn()
    client.setMaintenanceCallback(maintenance)
    const failure = failureOf(client.get("/api/a"))
    await expect.poll(() => sent).toHaveLength(1)
    answer(sent[0], { error: { status: 503, message: "Busy", data: { maintenance: true, message: "Noon" } } })
    // Unlike a 503 that comes directly from the server, the host's own text is kept, and the
    // message in its data goes to the maintenance callback.
    expect(await failure).toMatchObject({ status: 503, message: "Busy" })
    expect(maintenance).toHaveBeenCalledExactlyOnceWith("Noon")
  })

  // Of two fields with one name the later wins. The file's "é" is two bytes in UTF-8, C3 A9, hence
  // "w6k="; its type follows from the ending, whatever the case.
  test("a form travels as plain data with its file in base64", async () => {
    const { client, sent } = openInCodeEditor()
    const form = new FormData()
    form.append("name", "one")
    form.append("name", "two")
    form.append("file", new File(["é"], "Wine.TTL"))
    // Left unanswered on purpose, since only the posted message matters.
    void client.post("/api/projects/p/files", form)
    await expect.poll(() => sent).toHaveLength(1)
    expect(sent[0]).toMatchObject({
      body: {
        name: "two",
        _fileBase64: "w6k=",
        _fileFieldName: "file",
        _originalFileName: "Wine.TTL",
        fileType: "text/turtle",
        _isMultipart: true,
      },
    })
  })
})

// Only an object with "data" is unwrapped; arrays and plain objects pass through, and a missing or
// null answer becomes an empty object.
test.each([
  [{ data: { a: 1 } }, { a: 1 }],
  [{ a: 1 }, { a: 1 }],
  [[1], [1]],
  [undefined, {}],
  [null, {}],
])("%j holds %j", (answer, content) => expect(unwrapData(answer)).toEqual(content))
