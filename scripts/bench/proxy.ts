/*
 * Compares requests sent straight to a small HTTP server with the same requests sent through the
 * routing proxy. The module plays two parts: `measure` runs the server and the client, and forks
 * this same file, which then serves the proxy. The two processes talk by messages: the child first
 * reports its port, and after that answers each message with its peak memory.
 */
import { fork } from "node:child_process"
import { once } from "node:events"
import { Agent, createServer, type IncomingMessage, request } from "node:http"
import { Readable } from "node:stream"
import { fileURLToPath } from "node:url"
import { freePort } from "../../desktop/services/PostgresElevated.ts"
import { ProxyServer } from "../../desktop/services/ProxyServer.ts"
import type { Measurement } from "../bench.ts"

const megabytes = 500
const rounds = 2000

/** What the way through the routing proxy costs, which has a process of its own here as in the application. */
export async function measure(): Promise<Measurement[]> {
  const server = createServer((incoming, response) => {
    // Any other request is read to its end before the answer, so an upload's time covers all of
    // its bytes.
    if (incoming.url === "/large") file().pipe(response)
    else incoming.resume().once("end", () => response.end('{"answer":"small"}'))
  })
  await once(server.listen(0, "127.0.0.1"), "listening")
  const address = server.address()
  const direct = typeof address === "object" ? (address?.port ?? 0) : 0
  const proxy = fork(fileURLToPath(import.meta.url), [String(direct)])
  try {
    // The first message arrives only when the proxy listens, so no request comes too early. All
    // later ones are memory figures.
    const [proxied]: number[] = await once(proxy, "message")
    const peak = async () => {
      proxy.send("memory")
      const [bytes]: number[] = await once(proxy, "message")
      return bytes! / 2 ** 20
    }
    const compare = async (
      name: string,
      unit: string,
      run: (port: number) => Promise<number>,
      aim: string,
    ) => {
      // The direct run comes first and ends before the proxied one starts, so they don't compete.
      const baseline = { name: "direct", value: await run(direct) }
      return { name, unit, value: await run(proxied!), baseline, aim }
    }
    const small = await compare("small request, median", "ms", smallRequest, "less than 1 ms more")
    // Read after the small requests and before the large files. The child's peak never falls, so
    // any rise in the later figure comes from the files.
    const before = await peak()
    return [
      small,
      await compare(`${megabytes} MB to the page`, "ms", download, "as fast as the disk"),
      await compare(`${megabytes} MB to the server`, "ms", upload, "as fast as the disk"),
      {
        name: "the proxy's memory at its peak",
        value: await peak(),
        unit: "MB",
        baseline: { name: "before the large files", value: before },
        aim: "flat",
      },
    ]
  } finally {
    proxy.kill()
    server.close()
  }
}

/**
 * Keeps connections open between requests, so the median of the small ones is not that of
 * connecting.
 */
const agent = new Agent({ keepAlive: true })

async function smallRequest(port: number): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < rounds; round++) times.push(await timed(port, "/small"))
  // `rounds` has to be even for this index: 1000 of 0 to 1999.
  return times.sort((one, other) => one - other)[rounds / 2]!
}

const download = (port: number) => timed(port, "/large")
const upload = (port: number) => timed(port, "/upload", file())

/** Milliseconds until the whole answer is there. */
async function timed(port: number, path: string, body?: Readable): Promise<number> {
  const startTime = performance.now()
  const sent = request({ host: "127.0.0.1", port, path, method: body ? "POST" : "GET", agent })
  if (body) body.pipe(sent)
  else sent.end()
  const [answer]: IncomingMessage[] = await once(sent, "response")
  // Discards the content but reads it to the end, which also frees the connection for the next
  // request.
  await once(answer!.resume(), "end")
  return performance.now() - startTime
}

function file(): Readable {
  const part = Buffer.alloc(64 * 1024, "x")
  // 500 × 16 = 8000 parts of 64 KB make 500 MB. All are the same buffer, so the file takes hardly
  // any memory here.
  return Readable.from(Array.from({ length: megabytes * 16 }, () => part))
}

async function serveProxy(backend: number): Promise<void> {
  const nothing = async () => {}
  const proxy = new ProxyServer({
    allowedOrigins: () => [],
    services: {
      noteActivity: nothing,
      beginRequest: nothing,
      endRequest: nothing,
      resumeAfterIdle: nothing,
      ensureSwrl: async () => ({ running: true, port: backend }),
    },
  })
  await proxy.start(backend, backend, await freePort())
  let peak = 0
  // Samples every 20 ms, as memory asked for only at the end would miss a peak in between.
  setInterval(() => {
    peak = Math.max(peak, process.memoryUsage().rss)
  }, 20)
  // When the parent kills the child or ends itself, the channel closes and the child exits.
  process.on("message", () => process.send?.(peak)).once("disconnect", () => process.exit())
  process.send?.(proxy.PROXY_PORT)
}

// True only in the forked child, where the argument is the server's port. An import for `measure`
// starts no proxy.
if (process.argv[1] === fileURLToPath(import.meta.url)) await serveProxy(Number(process.argv[2]))
