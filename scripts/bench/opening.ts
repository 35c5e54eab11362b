/*
 * Times how long a server needs to open, save and export a large ontology, each time beside a
 * yardstick such as the bare parser. The server runs as a child process, so its memory can be read
 * apart from that of the benchmark. Every timing is the best of a few rounds, and steps feed each
 * other: the exported RDF/XML is the input of the second opening. Memory is read straight after
 * the first opening, before later steps can raise the peak.
 */
import { type ChildProcess, spawn } from "node:child_process"
import { once } from "node:events"
import { mkdtemp, readFile, rm } from "node:fs/promises"
import { get, type IncomingMessage } from "node:http"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { createInterface } from "node:readline"
import { fileURLToPath } from "node:url"
import { Parser } from "n3"
import { SaxesParser } from "saxes"
import { type Ask, askServer, putFile } from "../askServer.ts"
import type { Measurement } from "../bench.ts"
import { largeOntology, largeOntologyFile } from "../largeOntology.ts"
import { largePages } from "../largePages.ts"

const program = fileURLToPath(new URL("../../ontology-server/program.ts", import.meta.url))
const rounds = 3

interface Server {
  readonly process: ChildProcess
  /** Stores a file and gives the id of its ontology. */
  store(name: string, content: Uint8Array | string): Promise<string>
  readonly ask: Ask
  /** Takes a large answer without the work that `fetch` makes of it. */
  download(path: string): Promise<Buffer>
}

/** From the request to open an ontology until its class tree, search and details answer, beside the bare parsers. */
export async function measure(): Promise<Measurement[]> {
  const turtle = await readFile(await largeOntologyFile())
  const server = await startServer()
  try {
    const turtleText = turtle.toString()
    // The text is decoded beforehand, so the baseline holds parsing alone.
    const opened = await open(server, "large.ttl", turtle, () => new Parser().parse(turtleText))
    const memory = await memoryOf(server.process)
    const exported = await quickest(() => server.download(`/api/ontology/export/${opened.pid}?format=rdfxml`))
    const rdfXml = exported.result.toString()
    const openedXml = await open(server, "large.owl", rdfXml, () => readTokens(rdfXml))
    // Before each round a class is added (New0, New1, New2), so that every save has a change to
    // write. Adding it is not timed.
    const saved = await quickest(
      () => server.ask(`/api/desktop/save/${opened.pid}`, {}),
      round =>
        server.ask(`/api/ontology/mutations/${opened.pid}`, {
          ops: [{ type: "createClass", iri: `http://example.org/bio/New${round}`, label: "New" }],
        }),
    )
    const results: Measurement[] = [
      {
        name: "opening 84,000 classes in Turtle",
        value: opened.time,
        unit: "ms",
        baseline: { name: "n3 alone", value: opened.baseline },
        aim: "at most 4 ×",
      },
      {
        name: "opening them in RDF/XML",
        value: openedXml.time,
        unit: "ms",
        baseline: { name: "saxes alone", value: openedXml.baseline },
        aim: "at most 4 ×",
      },
      {
        name: "saving them as Turtle",
        value: saved.time,
        unit: "ms",
        baseline: { name: "opening them", value: opened.time },
        aim: "at most 1 ×",
      },
      {
        name: "exporting them as RDF/XML",
        value: exported.time,
        unit: "ms",
        baseline: { name: "opening that", value: openedXml.time },
        aim: "at most 1 ×",
      },
    ]

    // Has no bare parser beside it, so its baseline times an empty function and is not used.
    const small = await open(server, "small.ttl", [...largeOntology(10_500)].join(""))
    results.push({ name: "opening 5 MB", value: small.time, unit: "ms", aim: "at most 500 ms" })
    // Without a `/proc` status there is no memory reading, and both rows are left out.
    if (memory)
      results.push(
        { name: "most memory while opening", value: memory.peak, unit: "MB", aim: "at most 2500 MB" },
        { name: "memory once it is open", value: memory.now, unit: "MB", aim: "at most 1500 MB" },
      )
    return results
  } finally {
    server.process.kill("SIGTERM")
    // Waits for the exit, which also sets off the removal of the data folder in `startServer`.
    await once(server.process, "exit")
  }
}

/** The quickest of some rounds, each beside the bare work, so that whatever else the machine does meets both. */
async function open(
  server: Server,
  name: string,
  content: Uint8Array | string,
  bare: () => unknown = () => {},
) {
  const times: number[] = []
  const bareTimes: number[] = []
  let pid = ""
  for (let round = 0; round < rounds; round++) {
    // Each round stores the content under a new name, such as `0large.ttl` and `1large.ttl`, so no
    // round finds its ontology already loaded. Storing is outside the timing.
    pid = await server.store(`${round}${name}`, content)
    bareTimes.push((await timed(async () => bare())).time)
    // The requests run one after the other, so the time is their sum: loading first, then what the
    // first view, a search and a selected class need.
    const { time } = await timed(async () => {
      await server.ask(`/api/ontology/warm/${pid}`, {})
      await server.ask(`/api/ontology/classes/top-level/${pid}?limit=100`)
      await server.ask(`/api/ontology/search/${pid}?q=membrane&types=CLASS`)
      const classIri = encodeURIComponent("http://example.org/bio/B_0000100")
      await server.ask(`/api/ontology/classes/details/${pid}?classIri=${classIri}`)
    })
    times.push(time)
  }
  // The two minima may come from different rounds. The `pid` is that of the last round, whose
  // ontology the caller goes on to save and export.
  return { pid, time: Math.min(...times), baseline: Math.min(...bareTimes) }
}

async function startServer(): Promise<Server> {
  const dataFolder = await mkdtemp(join(tmpdir(), "kelvarin-opening-"))
  const server = spawn(
    process.execPath,
    [
      "--import",
      import.meta.resolve("tsx"),
      program,
      `--kelvarin.data.dir=${dataFolder}`,
      "--kelvarin.desktop.mode=true",
    ],
    { stdio: ["ignore", "pipe", "inherit"], env: { ...process.env, ...largePages } },
  )
  // Registered right after the start, so the folder is also removed when the server ends by
  // itself.
  server.once("exit", () => rm(dataFolder, { recursive: true, force: true }))
  let port = ""
  // The server names its port in its output: a line with `on port 8080` gives 8080. Other lines
  // leave `port` empty and reading goes on.
  for await (const line of createInterface({ input: server.stdout })) {
    port = /on port (\d+)/.exec(line)?.[1] ?? ""
    if (port) break
  }
  const ask = askServer(`http://127.0.0.1:${port}`)
  const { project } = await ask("/api/projects", { name: "Bench", description: "", shareWith: null })
  return {
    process: server,
    ask,
    async download(path) {
      const request = get(`http://127.0.0.1:${port}${path}`)
      const [answer]: IncomingMessage[] = await once(request, "response")
      const pieces: Buffer[] = []
      // Collects the raw pieces and joins them once at the end, without decoding, so that little
      // of the time is the client's own.
      answer!.on("data", piece => pieces.push(piece))
      await once(answer!, "end")
      return Buffer.concat(pieces)
    },
    async store(name, content) {
      // Bytes are copied into a plain `Uint8Array`, while text passes unchanged.
      const bytes = typeof content === "string" ? content : Uint8Array.from(content)
      const fileId = await putFile(ask, project.projectId, name, bytes)
      return `${project.projectId}--${fileId}`
    },
  }
}

/**
 * Counts opening tags and texts, so that the parser has listeners to call and does the work of a
 * real reading. `close` makes it check that the document is complete.
 */
function readTokens(text: string): number {
  let count = 0
  const parser = new SaxesParser()
  parser.on("opentag", () => count++)
  parser.on("text", () => count++)
  parser.write(text).close()
  return count
}

/** The quickest of some rounds; what `prepare` does does not count. */
async function quickest<Result>(
  work: () => Promise<Result>,
  prepare: (round: number) => Promise<unknown> = async () => {},
) {
  // Keeps the results with the times, since the caller may need the result of the best round, as
  // with the export.
  const runs: Awaited<ReturnType<typeof timed<Result>>>[] = []
  for (let round = 0; round < rounds; round++) {
    await prepare(round)
    runs.push(await timed(work))
  }
  // On a tie the earlier round stays. Without a starting value `reduce` needs at least one round.
  return runs.reduce((best, run) => (run.time < best.time ? run : best))
}

async function timed<Result>(
  work: () => Promise<Result>,
): Promise<{ readonly result: Result; readonly time: number }> {
  const start = performance.now()
  const result = await work()
  return { result, time: performance.now() - start }
}

/** In megabytes; only Linux tells. */
async function memoryOf({
  pid,
}: ChildProcess): Promise<{ readonly peak: number; readonly now: number } | undefined> {
  // Where the file cannot be read, the empty text stands for "not known" and the function gives
  // undefined.
  const status = await readFile(`/proc/${pid}/status`, "utf8").catch(() => "")
  // The kernel gives these values in kB, so `VmRSS: 1048576 kB` becomes 1024. `VmHWM` is the
  // highest resident size so far and never falls, while `VmRSS` is the present one.
  const megabytes = (name: string) => Number(new RegExp(`${name}:\\s*(\\d+)`).exec(status)?.[1]) / 1024
  return status === "" ? undefined : { peak: megabytes("VmHWM"), now: megabytes("VmRSS") }
}
