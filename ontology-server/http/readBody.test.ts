import { Agent, request } from "node:http"
import { expect, test } from "vitest"
import { tokenFor } from "../testPeople.ts"
import { webServer } from "../testWebServer.ts"

test("a request that is too long is refused, and the next one on its connection is heard", async () => {
  const { port } = await webServer({ ann: "OWNER" })
  const agent = new Agent({ keepAlive: true, maxSockets: 1 })
  const send = (method: string, path: string, body: string, headers: Record<string, string> = {}) =>
    new Promise<number | undefined>((resolve, reject) => {
      request({ port, host: "127.0.0.1", path, method, agent, headers }, answer => {
        answer.resume().on("end", () => resolve(answer.statusCode))
      })
        .on("error", reject)
        .end(body)
    })
  const signedIn = { Authorization: `Bearer ${tokenFor("ann")}` }
  const long = JSON.stringify({ username: "x".repeat(2_000_000) })
  expect(await send("POST", "/api/auth/login", long)).toBe(413)
  expect(await send("GET", "/actuator/health", "")).toBe(200)
  // Whoever is signed in may send long texts, but only where one is wanted.
  expect(await send("PUT", "/api/preferences/mine", long, signedIn)).toBe(413)
  expect(await send("GET", "/api/projects/my", "", signedIn)).toBe(200)
  agent.destroy()
})

test("nobody's long text, announced and never sent, holds up the others", async () => {
  const { as, port } = await webServer({ ann: "OWNER", bob: "MEMBER" })
  const megabyte = 1024 * 1024
  const announced = [499, 101].map(megabytes => {
    const headers = { Authorization: `Bearer ${tokenFor("ann")}`, "Content-Length": megabytes * megabyte }
    const path = `/api/ontology/upload/${megabytes}`
    const sending = request({ port, host: "127.0.0.1", path, method: "POST", headers })
    sending.on("error", () => {}).flushHeaders()
    return sending
  })
  const send = (length: number) =>
    as("bob", "POST", "/api/ontology/upload/notes", { fileName: "x".repeat(length) })
  await expect.poll(async () => (await send(2 * megabyte)).status).toBe(429)
  expect((await send(10)).status).toBe(400)
  for (const sending of announced) sending.destroy()
  await expect.poll(async () => (await send(2 * megabyte)).status).toBe(400)
})
