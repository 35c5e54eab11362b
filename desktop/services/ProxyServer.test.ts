/*
 * Puts a real proxy between real HTTP clients and a small backend on a port of this machine, and
 * checks what arrives on either side. `startProxy` builds the pair and records the calls that the
 * proxy makes to its supervisor, so a test can tell both what was passed on and what was started
 * or counted. The tests cover routing, headers, refusals, the count of open requests,
 * back-pressure and tunnels. Each proxy gets a port of its own and is stopped when its test
 * finishes.
 */
import { execFile } from "node:child_process"
import { once } from "node:events"
import { createServer, type IncomingMessage, type RequestListener, request, type Server } from "node:http"
import { connect } from "node:net"
import type { Writable } from "node:stream"
import { promisify } from "node:util"
import { expect, onTestFinished, test, vi } from "vitest"
import { freePort } from "./PostgresElevated.ts"
import { isRuleRequest, type ProxiedServices, ProxyServer, rewritePath } from "./ProxyServer.ts"

const page = "app://kelvarin"

/** A proxy in front of a backend that answers so. The rule service is the same backend. */
async function startProxy(answer: RequestListener, changed: Partial<ProxiedServices> = {}) {
  const backend = createServer(answer)
  const port = await listen(backend)
  // The order of the entries matters: tests read from it what the proxy did before it passed a
  // request on.
  const calls: string[] = []
  let inFlight = 0
  const services: ProxiedServices = {
    noteActivity: ({ swrl }) => void calls.push(swrl ? "rules" : "activity"),
    // Goes up and down with the proxy's calls, so anything but zero after the last reply means
    // that a begin had no matching end.
    beginRequest: () => void inFlight++,
    endRequest: () => void inFlight--,
    resumeAfterIdle: async () => void calls.push("resume"),
    async ensureSwrl() {
      calls.push("start rules")
      return { running: true, port }
    },
    ...changed,
  }
  const proxy = new ProxyServer({ services, allowedOrigins: () => [page] })
  await proxy.start(port, port, await freePort())
  // The proxy goes first, as it holds connections to the backend. Those left are cut, because
  // `close` alone would let them run on.
  onTestFinished(async () => {
    await proxy.stop()
    backend.closeAllConnections()
    backend.close()
  })
  const address = `http://127.0.0.1:${proxy.PROXY_PORT}`
  // `inFlight` is handed out as a function, because the bare number would stay at its value of
  // this moment.
  return { proxy, backend, port, address, calls, inFlight: () => inFlight }
}

async function listen(server: Server): Promise<number> {
  // Port 0 lets the system choose a free one, which is then read from the address.
  await once(server.listen(0, "127.0.0.1"), "listening")
  const address = server.address()
  return typeof address === "object" ? (address?.port ?? 0) : 0
}

const echo: RequestListener = ({ method, url, headers }, response) =>
  void response.end(JSON.stringify({ method, url, host: headers.host }))

// The prefix is cut only where a slash follows `reasoner`. The rule service is chosen by the start
// of the path alone, so `/api/swrl-status` belongs to it, and `/api/reasoner/swrl` does not.
test.each([
  ["/plugin-service/api/reasoner/x?y=1", "/api/reasoner/x?y=1", false],
  ["/plugin-service/api/reasoner", "/plugin-service/api/reasoner", false],
  ["/plugin-service/api/plugins", "/plugin-service/api/plugins", false],
  ["/api/swrl/rules?a", "/api/swrl/rules?a", true],
  ["/api/swrl-status", "/api/swrl-status", true],
  ["/api/sw", "/api/sw", false],
  ["/api/reasoner/swrl", "/api/reasoner/swrl", false],
])("%s goes on as %s, to the rule service: %s", (target, rewritten, swrl) => {
  expect(rewritePath(target)).toBe(rewritten)
  expect(isRuleRequest(rewritten)).toBe(swrl)
})

test("passes a request on once its service is there, and headers as they are", async () => {
  let resume = () => {}
  // The promise runs its function at once, so `resume` is the real one before anything can call
  // it.
  const resumed = new Promise<void>(resolve => {
    resume = resolve
  })
  const { address, port, calls } = await startProxy(
    (request, response) => {
      // Two cookies must arrive as two headers, not joined into one. The next two headers clash
      // with the proxy's own: it replaces the first of them and keeps the second as the backend
      // gave it.
      response.setHeader("Set-Cookie", ["a=1", "b=2"])
      response.setHeader("Access-Control-Allow-Origin", "*")
      response.setHeader("Permissions-Policy", "the backend's")
      echo(request, response)
    },
    { resumeAfterIdle: () => resumed },
  )
  const held = fetch(`${address}/api/x`, { method: "DELETE", headers: { Origin: page } })
  // Activity is noted before the wait for the service, so the request is known to be held while
  // `resumed` is still open.
  await expect.poll(() => calls).toEqual(["activity"])
  resume()
  const answer = await held
  expect(await answer.json()).toEqual({ method: "DELETE", url: "/api/x", host: `127.0.0.1:${port}` })
  expect(answer.headers.getSetCookie()).toEqual(["a=1", "b=2"])
  expect(answer.headers.get("Access-Control-Allow-Origin")).toBe(page)
  expect(answer.headers.get("Access-Control-Expose-Headers")).toContain("Content-Disposition")
  expect(answer.headers.get("Permissions-Policy")).toBe("the backend's")
  // Without an Origin the proxy gives no such header, and the backend's `*` is still taken out.
  expect((await fetch(`${address}/api/swrl/rules`)).headers.get("Access-Control-Allow-Origin")).toBeNull()
  expect(calls).toContain("start rules")
})

test("foreign pages and foreign names of this machine get nothing, and questions start nothing", async () => {
  const reached = vi.fn<RequestListener>(echo)
  const { proxy, calls, backend } = await startProxy(reached)
  // Upgrades do not go through the request listener, so they need the same spy for the last
  // foreigner.
  backend.on("upgrade", reached)
  const ask = (headers: Record<string, string>, method = "GET") =>
    new Promise<IncomingMessage>((resolve, reject) => {
      const options = { host: "127.0.0.1", port: proxy.PROXY_PORT, path: "/api/swrl", method, headers }
      // The body is thrown away unread; without `resume` the answer would stay paused and hold its
      // connection.
      request(options, answer => resolve(answer.resume()))
        .on("error", reject)
        .end()
    })
  const host = `127.0.0.1:${proxy.PROXY_PORT}`
  // One thing is wrong in each: the host name, a host that merely begins with the right address,
  // the origin, or the origin `null`, which is sent as text and is not the same as no origin.
  const foreigners: readonly Record<string, string>[] = [
    { Host: "evil.example" },
    { Host: "127.0.0.1.evil.example" },
    { Host: host, Origin: "https://evil.example" },
    { Host: host, Origin: "null" },
    { Host: host, Origin: "null", Connection: "Upgrade", Upgrade: "websocket" },
  ]
  for (const foreign of foreigners) {
    const answer = await ask(foreign)
    expect([answer.statusCode, answer.headers["access-control-allow-origin"]]).toEqual([403, undefined])
  }
  // The proxy answers a preflight itself, under the name `localhost` too. That is why the backend
  // and the supervisor have still seen nothing below.
  const preflight = await ask({ Host: `localhost:${proxy.PROXY_PORT}`, Origin: page }, "OPTIONS")
  expect(preflight).toMatchObject({ statusCode: 204, headers: { "access-control-allow-origin": page } })
  expect(preflight.headers["access-control-allow-headers"]).toContain("X-Kelvarin-Desktop-Key")
  expect(calls).toEqual([])
  expect(reached).not.toHaveBeenCalled()
})

// Only root may start a process under another user id, hence the condition.
test.runIf(process.platform === "linux" && process.getuid?.() === 0)(
  "another account of this machine gets nothing",
  async () => {
    const { address } = await startProxy(echo)
    const script = `
      require("http").get("${address}", answer => answer.resume() && console.log(answer.statusCode))
        .on("error", () => console.log("nothing"))`
    const askAs = async (uid: number) =>
      (await promisify(execFile)(process.execPath, ["-e", script], { uid })).stdout.trim()
    expect(await askAs(0)).toBe("200")
    // The connection is cut before any HTTP is spoken, so the client sees an error and not a 403.
    expect(await askAs(65_534)).toBe("nothing")
  },
)

test("whatever becomes of a request, it is not counted any more", async () => {
  let breakOff = () => {}
  const { address, backend, inFlight } = await startProxy(
    ({ url }, response) => {
      // Any other path is left without an answer, which keeps `/never` open until the client gives
      // up.
      if (url !== "/half") return
      // Promises 100 bytes and sends 4, so cutting the connection leaves a reply that is
      // recognisably incomplete.
      response.writeHead(200, { "Content-Length": 100 }).write("half")
      breakOff = () => void response.destroy()
    },
    { ensureSwrl: async () => ({ running: false, port: 0 }) },
  )
  const half = await fetch(`${address}/half`)
  expect(inFlight()).toBe(1)
  breakOff()
  await expect(half.text()).rejects.toThrow()

  const leaving = new AbortController()
  const left = fetch(`${address}/never`, { signal: leaving.signal })
  await expect.poll(() => inFlight()).toBe(1)
  leaving.abort()
  await expect(left).rejects.toThrow()

  // The refusal comes while a megabyte of body may still be on its way; the client must be able to
  // read it all the same.
  const rules = await fetch(`${address}/api/swrl`, { method: "POST", body: "x".repeat(1e6) })
  expect([rules.status, await rules.text()]).toEqual([
    503,
    '{"error":"SWRL reasoner unavailable: it is not part of this installation"}',
  ])
  // With the backend gone its port refuses connections, which has to become a 502 with the reason
  // in it.
  backend.closeAllConnections()
  backend.close()
  const down = await fetch(`${address}/api/x`)
  expect(down.status).toBe(502)
  expect(await down.json()).toEqual({ error: expect.stringMatching(/^Backend unavailable: .*ECONNREFUSED/) })
  // Polled, because the client can have the whole answer before the proxy sees its side close.
  await expect.poll(() => inFlight()).toBe(0)
})

test("neither side is sent more than it reads", async () => {
  const part = Buffer.alloc(1024 * 1024)
  /** Writes as long as it is taken; gives how much that was. */
  const flood = (stream: Writable) => {
    let written = 0
    const write = () => {
      written++
      if (stream.write(part)) write()
      else stream.once("drain", write)
    }
    write()
    return () => written
  }
  let sent = () => 0
  const { proxy } = await startProxy((incoming, response) => {
    if (incoming.method === "GET") sent = flood(response)
  })
  const send = (method: string) =>
    request({ host: "127.0.0.1", port: proxy.PROXY_PORT, method }).on("error", () => {})
  const download = send("GET")
  // The answer's body is never read, so the download backs up through the proxy to the backend.
  const paused = new Promise(resolve => download.once("response", resolve))
  download.end()
  await paused
  // The backend does not read the body of this POST, so the upload backs up in the other
  // direction.
  const received = flood(send("POST"))
  // Both stand still before long.
  let before: readonly number[] = []
  // Compares with the counts of the round before, 500 ms earlier. The first round has nothing to
  // compare with and is false.
  const isStill = () => {
    const parts = [sent(), received()]
    const isSame = parts.every((count, index) => count === before[index])
    before = parts
    return isSame
  }
  await expect.poll(isStill, { interval: 500 }).toBe(true)
  // A proxy that kept everything in memory would let the counts climb on; here they must stop
  // below 50 parts of 1 MiB.
  expect(before.map(parts => parts > 0 && parts < 50)).toEqual([true, true])
})

test("a tunnel carries bytes both ways, and does not hold up the end", async () => {
  const { proxy, backend, port } = await startProxy(echo)
  // Reports path and host as they came: a tunnel rewrites neither, unlike a plain request. Whether
  // `first` arrives as `head` or a moment later through the pipe, the text is the same.
  backend.on("upgrade", ({ headers, url }, socket, head) => {
    socket.write(`HTTP/1.1 101 Switching Protocols\r\n\r\n${url} ${headers.host} ${head}`)
    socket.pipe(socket)
  })
  const client = connect(proxy.PROXY_PORT, "127.0.0.1")
  let text = ""
  client.on("data", data => {
    text += data
  })
  const host = `127.0.0.1:${proxy.PROXY_PORT}`
  client.write(
    `GET /plugin-service/api/reasoner/ HTTP/1.1\r\nHost: ${host}\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\nfirst`,
  )
  await expect.poll(() => text).toContain(`/plugin-service/api/reasoner/ ${host} first`)
  client.write(" second")
  await expect.poll(() => text).toMatch(/second$/)
  // Listens before `stop`, since the close may come while `stop` is still waiting.
  const closed = once(client, "close")
  await proxy.stop()
  await closed
  // After an update that was called off.
  await proxy.start(port, port, proxy.PROXY_PORT)
  expect((await fetch(`http://${host}/again`)).status).toBe(200)
})
