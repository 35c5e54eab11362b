import { execFile } from "node:child_process"
import { request } from "node:http"
import { promisify } from "node:util"
import { expect, test } from "vitest"
import { testServer } from "../testServer.ts"
import { signToken } from "./token.ts"

/** `fetch` sets these headers itself. */
function statusFor(port: number, headers: Record<string, string>, method = "GET", path = "/api/projects/my") {
  return new Promise<number | undefined>((resolve, reject) => {
    request({ port, host: "127.0.0.1", path, method, headers }, answer => {
      answer.resume().on("end", () => resolve(answer.statusCode))
    })
      .on("error", reject)
      .end()
  })
}

test.each([
  ["the desktop process", {}, 200],
  ["a page of this machine", { Origin: "http://localhost:5173" }, 200],
  ["a foreign page", { Origin: "https://evil.example" }, 403],
  ["a foreign page with a similar name", { Origin: "http://localhost.evil.example" }, 403],
  ["a sandboxed frame", { Origin: "null" }, 403],
  ["a foreign name that leads here", { Host: "evil.example" }, 403],
  ["another name of this machine", { Host: "[::1]:99" }, 200],
  ["the launch key", { "X-Kelvarin-Desktop-Key": "right" }, 200],
  ["another launch key", { "X-Kelvarin-Desktop-Key": "wrong" }, 403],
  ["an old stored session", { Authorization: "Bearer old" }, 200],
])("the desktop's server hears %s", async (_, headers, status) => {
  const { port } = await testServer({ launchKey: "right" })
  expect(await statusFor(port, headers)).toBe(status)
})

test.runIf(process.platform === "linux" && process.getuid?.() === 0)(
  "the desktop application's server does not hear another account of this machine",
  async () => {
    const { port } = await testServer({ launchKey: "right" })
    const script = `fetch("http://127.0.0.1:${port}/actuator/health").then(() => "heard", () => "").then(console.log)`
    const ask = (uid: number) => promisify(execFile)(process.execPath, ["-e", script], { uid })
    expect((await ask(0)).stdout.trim()).toBe("heard")
    expect((await ask(65_534)).stdout.trim()).toBe("")
  },
)

test("only listed pages may ask when there is a list, and nothing is done for others", async () => {
  const server = await testServer({ allowedOrigins: ["app://studio"] })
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
  expect(body.projects).toEqual([])
  expect(headers.get("Access-Control-Allow-Origin")).toBe("app://studio")
  expect(headers.get("Access-Control-Allow-Credentials")).toBe("true")
  const preflight = await server.ask("OPTIONS", "/any/path", undefined, { Origin: "app://studio" })
  expect(preflight.status).toBe(204)
  expect(preflight.headers.get("Access-Control-Allow-Headers")).toContain("X-Kelvarin-Desktop-Key")
})

test("in the web settings a valid token says who somebody is, and nothing else does", async () => {
  const server = await testServer({ desktopMode: false, tokenSecret: "secret" })
  const claims = { userId: "ann1", sub: "Ann", email: "ann@x.org", roles: [], isAdmin: false }
  const inAnHour = Date.now() / 1000 + 3600
  const status = async (token: string) => {
    const headers = { Authorization: `Bearer ${token}`, "X-Kelvarin-User-Id": "ann1" }
    return (await server.ask("GET", "/api/projects/my?userId=ann1", undefined, headers)).status
  }
  const valid = signToken({ ...claims, exp: inAnHour }, "secret")
  const [head, body, signature] = valid.split(".")
  const unsigned = Buffer.from('{"alg":"none","typ":"JWT"}').toString("base64url")
  expect(await status(valid)).toBe(200)
  expect(await status(signToken({ ...claims, exp: inAnHour }, "other"))).toBe(401)
  expect(await status(signToken({ ...claims, exp: inAnHour - 7200 }, "secret"))).toBe(401)
  expect(await status(`${head}.${body?.slice(0, -2)}.${signature}`)).toBe(401)
  expect(await status(`${unsigned}.${body}.`)).toBe(401)
  expect((await server.ask("GET", "/actuator/health")).body).toEqual({ status: "UP" })
})
