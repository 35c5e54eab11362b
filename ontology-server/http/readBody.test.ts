/*
 * Checks how much of a body is accepted, from whom, and how long the server waits for it. The
 * first three tests send requests to a whole server, mostly through node's own `request`, which
 * leaves connection, length and chunking to the test. The last two try `giveUpLater` and
 * `SharedRoom` alone, with numbers small enough to follow.
 */
import { Agent, createServer, request } from "node:http"
import { expect, onTestFinished, test } from "vitest"
import { SharedRoom } from "../SharedRoom.ts"
import { tokenFor } from "../testPeople.ts"
import { webServer } from "../testWebServer.ts"
import { giveUpLater } from "./readBody.ts"

test("a request that is too long is refused, and the next one on its connection is heard", async () => {
  const { port } = await webServer({ ann: "OWNER" })
  // With one connection at most, a request has to wait until the one before it is finished.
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
  // Two million characters exceed both the 64 KB for strangers and the 1 MB for usual requests of
  // signed-in people.
  const long = JSON.stringify({ username: "x".repeat(2_000_000) })
  expect(await send("POST", "/api/auth/login", long)).toBe(413)
  expect(await send("GET", "/actuator/health", "")).toBe(200)
  // Whoever is signed in may send long texts, but only where one is wanted.
  expect(await send("PUT", "/api/preferences/mine", long, signedIn)).toBe(413)
  expect(await send("GET", "/api/projects/my", "", signedIn)).toBe(200)
  agent.destroy()
})

test("a long text that is announced and never sent takes nothing from the others", async () => {
  const { as, port } = await webServer({ ann: "OWNER", bob: "MEMBER" })
  const megabyte = 1024 * 1024
  // Each is below the 500 MB for one text, and together they make the 600 MB that long texts may
  // fill (800 less 200). Only bytes that have arrived are taken from the room, so nearly all of it
  // stays free.
  const announced = [499, 101].map(megabytes => {
    const headers = { Authorization: `Bearer ${tokenFor("ann")}`, "Content-Length": megabytes * megabyte }
    const path = `/api/ontology/upload/${megabytes}`
    const sending = request({ port, host: "127.0.0.1", path, method: "POST", headers })
    sending.on("error", () => {}).flushHeaders()
    return sending
  })
  for (const sending of announced) await new Promise(resolve => sending.write("{", resolve))
  const text = { fileName: "x".repeat(2 * megabyte) }
  // Over 1 MB, this counts as a long text too. The 400 shows that it found room and was read, and
  // then failed for its content.
  expect((await as("bob", "POST", "/api/ontology/upload/notes", text)).status).toBe(400)
  for (const sending of announced) sending.destroy()
})

test("large texts may come without a word on their length, and very many small things may not come at all", async () => {
  const { port } = await webServer({ ann: "OWNER" })
  const send = (body: string) =>
    new Promise<number | undefined>((resolve, reject) => {
      const headers = { Authorization: `Bearer ${tokenFor("ann")}`, "Transfer-Encoding": "chunked" }
      const path = "/api/ontology/upload/notes"
      request({ port, host: "127.0.0.1", path, method: "POST", headers }, answer => {
        answer.resume().on("end", () => resolve(answer.statusCode))
      })
        .on("error", reject)
        .end(body)
    })
  // Base64 turns these 5,000,000 characters into more than 6,600,000, enough for the thread. As no
  // length is announced, the pieces are put together only at the end.
  const text = `# ${"long ".repeat(1_000_000)}\n<http://x.org/> a <http://www.w3.org/2002/07/owl#Ontology> .`
  const fileData = `data:text/turtle;base64,${Buffer.from(text).toString("base64")}`
  expect(await send(JSON.stringify({ fileName: "notes.ttl", fileData }))).toBe(200)
  // Taking them over from the thread that has read them would hold up everybody.
  expect(await send(`{"fileName":"notes.ttl","more":[0${",0".repeat(3_000_000)}]}`)).toBe(413)
})

test("a request that hardly gets on is cut off", async () => {
  const server = createServer(request => giveUpLater(request, { after: 50, unlessBytes: 1000 }))
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  onTestFinished(() => void server.close())
  const { port } = Object(server.address())
  const sending = request({ port, host: "127.0.0.1", method: "POST" })
  // Some ten writes of a few bytes fall into each 50 ms, far fewer than the 1000 bytes asked for.
  const trickle = setInterval(() => sending.write("x"), 5)
  await new Promise(resolve => sending.once("error", resolve))
  clearInterval(trickle)
})

test("one account takes a part of the room, long texts leave some to short ones, and what is answered frees its own", () => {
  const room = new SharedRoom({
    all: { size: 10, keptForShort: 3 },
    each: { size: 6, keptForShort: 1 },
  })
  // Tries 0 to 11, beyond the whole room of 10, and gives the largest amount that still fits.
  const mostFor = (owner: string, isLong: boolean) =>
    Array.from({ length: 12 }, (_, bytes) => bytes).findLast(bytes => room.has(owner, bytes, isLong))
  expect([mostFor("ann", true), mostFor("ann", false)]).toEqual([5, 6])
  room.take("ann", 6)
  // Ann has used up her 6. Of the 4 left, 3 are kept for short texts, so bob gets 1 for a long
  // one.
  expect([mostFor("ann", false), mostFor("bob", true), mostFor("bob", false)]).toEqual([0, 1, 4])
  room.free("ann", 6)
  expect([mostFor("ann", true), mostFor("bob", true)]).toEqual([5, 5])
})
