/*
 * Sends real requests to freshly started servers and checks who is heard, first with the desktop's
 * rules, then with those of the web settings. In the desktop the sender's address, page and launch
 * key decide, and nobody has to sign in. In the web settings the page is checked first and a
 * signed token then says who asks. Most cases compare only the status: 403 comes from the check of
 * the sender, 401 from a missing identity.
 */
import { execFile } from "node:child_process"
import { request } from "node:http"
import { promisify } from "node:util"
import { expect, test } from "vitest"
import { tokenFor } from "../testPeople.ts"
import { testServer } from "../testServer.ts"
import { webServer } from "../testWebServer.ts"

/** `fetch` sets these headers itself. */
function statusFor(port: number, headers: Record<string, string>, method = "GET", path = "/api/projects/my") {
  return new Promise<number | undefined>((resolve, reject) => {
    // The body is read and thrown away, because "end" does not come while nobody consumes the
    // answer.
    request({ port, host: "127.0.0.1", path, method, headers }, answer => {
      answer.resume().on("end", () => resolve(answer.statusCode))
    })
      .on("error", reject)
      .end()
  })
}

// An origin is judged by all that follows "://". So "localhost.evil.example" does not pass as
// localhost, and "null", which has no such part, leaves an empty name that is refused. Code
// editors are an exception of the web settings alone, hence 403 here. A wrong Host is refused even
// without an Origin, and an old token does no harm because the desktop never reads it.
test.each([
  ["the desktop process", {}, 200],
  ["a page of this machine", { Origin: "http://localhost:5173" }, 200],
  ["a foreign page", { Origin: "https://evil.example" }, 403],
  ["a foreign page with a similar name", { Origin: "http://localhost.evil.example" }, 403],
  ["a sandboxed frame", { Origin: "null" }, 403],
  ["a code editor", { Origin: "vscode-webview://0a1b" }, 403],
  ["a foreign name that leads here", { Host: "evil.example" }, 403],
  ["another name of this machine", { Host: "[::1]:99" }, 200],
  ["the launch key", { "X-Kelvarin-Desktop-Key": "right" }, 200],
  ["another launch key", { "X-Kelvarin-Desktop-Key": "wrong" }, 403],
  ["an old stored session", { Authorization: "Bearer old" }, 200],
])("the desktop's server hears %s", async (_, headers, status) => {
  const { port } = await testServer({ launchKey: "right" })
  expect(await statusFor(port, headers)).toBe(status)
})

// Elsewhere a request without a key passes and only a wrong one is refused. Under this path the
// key must be there: a missing one is compared as the text "undefined" and fails.
test("what the assistant asks needs the launch key", async () => {
  const { ask } = await testServer({ launchKey: "right" })
  const path = "/api/v1/code-assistant/provider-config"
  expect((await ask("GET", path)).status).toBe(403)
  expect((await ask("GET", path, undefined, { "X-Kelvarin-Desktop-Key": "right" })).status).toBe(200)
})

// Only root may start a process under another uid, so the test is skipped for everybody else.
test.runIf(process.platform === "linux" && process.getuid?.() === 0)(
  "the desktop application's server does not hear another account of this machine",
  async () => {
    const { port } = await testServer({ launchKey: "right" })
    // Any answer prints "heard", whatever its status; only a failed connection prints an empty
    // line.
    const script = `fetch("http://127.0.0.1:${port}/actuator/health").then(() => "heard", () => "").then(console.log)`
    const ask = (uid: number) => promisify(execFile)(process.execPath, ["-e", script], { uid })
    expect((await ask(0)).stdout.trim()).toBe("heard")
    expect((await ask(65_534)).stdout.trim()).toBe("")
  },
)

test("only listed pages may ask when there is a list, and nothing is done for others", async () => {
  const server = await testServer({ allowedOrigins: ["app://studio"] })
  // A list replaces the rule for pages of this machine, so localhost is refused once it is not
  // listed.
  expect(await statusFor(server.port, { Origin: "http://localhost:5173" })).toBe(403)
  const refused = await server.ask(
    "POST",
    "/api/projects",
    { name: "Theirs" },
    { Origin: "http://a.example" },
  )
  expect(refused).toMatchObject({
    status: 403,
    body: { error: expect.any(String), message: expect.any(String) },
  })
  const { headers, body } = await server.ask("GET", "/api/projects/my", undefined, { Origin: "app://studio" })
  // The refused POST would have left a project named "Theirs" here.
  expect(body.projects).toEqual([])
  expect(headers.get("Access-Control-Allow-Origin")).toBe("app://studio")
  expect(headers.get("Access-Control-Allow-Credentials")).toBe("true")
  // A preflight is answered before the server asks whether a route was found, so the path need not
  // exist.
  const preflight = await server.ask("OPTIONS", "/any/path", undefined, { Origin: "app://studio" })
  expect(preflight.status).toBe(204)
  expect(preflight.headers.get("Access-Control-Allow-Headers")).toContain("X-Kelvarin-Desktop-Key")
})

test.each([
  ["the server's own page", "http://studio.example", undefined, 200],
  ["the server's own page beside listed ones", "http://studio.example", ["https://lab.example"], 200],
  ["a listed page", "https://lab.example", ["https://lab.example"], 200],
  ["a code editor", "vscode-webview://0a1b", ["https://lab.example"], 200],
  ["a foreign page", "https://evil.example", undefined, 403],
  ["a sandboxed frame", "null", ["https://lab.example"], 403],
  ["a page of this machine that is not listed", "http://localhost:5173", ["https://lab.example"], 403],
])("in the web settings %s is heard or not", async (_, origin, allowedOrigins, status) => {
  const { port } = await testServer({
    web: { tokenSecret: "secret" },
    ...(allowedOrigins && { allowedOrigins }),
  })
  // The server's own page is known by its origin's name being equal to this Host.
  const headers = { Origin: origin, Host: "studio.example" }
  // This route needs no token, so the status shows the check of the page alone.
  expect(await statusFor(port, headers, "GET", "/actuator/health")).toBe(status)
})

test("in the web settings a valid token says who somebody is, and nothing else does", async () => {
  const server = await webServer({ ann: "OWNER" })
  const status = async (token: string) => {
    // Each request also names ann in a header and in the query. The 401s below thus prove that
    // neither counts as identity.
    const headers = { Authorization: `Bearer ${token}`, "X-Kelvarin-User-Id": "ann" }
    return (await server.ask("GET", "/api/projects/my?userId=ann", undefined, headers)).status
  }
  const valid = tokenFor("ann")
  const [head, body, signature] = valid.split(".")
  const unsigned = Buffer.from('{"alg":"none","typ":"JWT"}').toString("base64url")
  // Bob's token is properly signed, but he is not among the people of this server. The changed one
  // keeps its signature over a shortened body, and the unsigned one claims to need none.
  const statuses = {
    valid: await status(valid),
    "signed by somebody else": await status(tokenFor("ann", "other")),
    "too old": await status(tokenFor("ann", undefined, 7200)),
    "for nobody": await status(tokenFor("bob")),
    changed: await status(`${head}.${body?.slice(0, -2)}.${signature}`),
    unsigned: await status(`${unsigned}.${body}.`),
  }
  expect(statuses).toEqual({
    valid: 200,
    "signed by somebody else": 401,
    "too old": 401,
    "for nobody": 401,
    changed: 401,
    unsigned: 401,
  })
  expect((await server.ask("GET", "/actuator/health")).body).toEqual({ status: "UP" })
})
