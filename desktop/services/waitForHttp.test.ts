/*
 * Runs waitForHttp against a real local server and the real clock. The spy on fetch notes when
 * each attempt is made, so the pauses show as differences between those times.
 */
import { once } from "node:events"
import { createServer, type RequestListener } from "node:http"
import { expect, onTestFinished, test, vi } from "vitest"
import { waitForHttp } from "./waitForHttp.ts"

/** Answers each attempt in turn; gives the times at which they were made. */
async function serve(...answers: RequestListener[]) {
  const attempts: number[] = []
  // Kept before the spy takes its place; otherwise the mock would call itself without end.
  const { fetch } = globalThis
  vi.spyOn(globalThis, "fetch").mockImplementation((...request) => {
    attempts.push(Date.now())
    return fetch(...request)
  })
  // Once the answers are used up, a request gets no response and hangs.
  const server = createServer((request, response) => answers.shift()?.(request, response))
  await once(server.listen(0, "127.0.0.1"), "listening")
  onTestFinished(() => {
    vi.restoreAllMocks()
    // Connections with a hanging response would keep the server from closing.
    server.closeAllConnections()
    server.close()
  })
  const address = server.address()
  return { attempts, address: `http://127.0.0.1:${typeof address === "object" ? address?.port : 0}/health` }
}

test("asks again a second after a refusal, gives up a hanging answer, and takes a redirection for a yes", async () => {
  const { attempts, address } = await serve(
    (_, response) => response.writeHead(503).end(),
    () => {},
    (_, response) => response.writeHead(302, { Location: "http://127.0.0.1:1" }).end(),
  )
  await waitForHttp(address, 60_000, "Desktop")
  const [first = 0, second = 0, third = 0, ...more] = attempts
  // The redirection is not followed, so no fourth attempt comes.
  expect(more).toEqual([])
  expect(second - first).toBeGreaterThan(900)
  // The hanging answer costs its limit of 2000 ms and then the pause of 1000 ms.
  expect(third - second).toBeGreaterThan(2900)
})

test("ends when the process has, and after its time", async () => {
  const { address } = await serve()
  let ended = false
  setTimeout(() => {
    ended = true
  }, 100)
  const nobody = "http://127.0.0.1:1/health"
  await expect(waitForHttp(nobody, 60_000, "SWRL", () => ended)).rejects.toThrow(
    "SWRL exited before it became ready",
  )
  // The deadline is looked at between attempts only, so this takes about three seconds despite its
  // 100 ms.
  await expect(waitForHttp(address, 100, "Fuseki")).rejects.toThrow(
    `Timeout waiting for Fuseki at ${address}`,
  )
})
