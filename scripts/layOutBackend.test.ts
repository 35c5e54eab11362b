/*
 * Lays the backend out once in a temporary folder, runs the server from there as a process of its
 * own and judges it from outside: by the process list, exit codes, error output and HTTP answers.
 * Arguments from `serverOn` go to `start`, or to `startServer` where the test needs an address to
 * talk to. The tests share the program but name their own data folders, and use one twice only
 * where that is what they test.
 */
import { type ChildProcess, execFileSync, spawn } from "node:child_process"
import { mkdtemp, readdir, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest"
import { layOutBackend } from "./layOutBackend.ts"

let folder: string
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "backend-"))
  await layOutBackend(folder)
})
afterAll(() => rm(folder, { recursive: true, force: true }))

/**
 * The memory limit stands after the program's path, so Node hands it on to the program instead of
 * reading it itself. Port 0 lets the system choose.
 */
const serverOn = (dataFolder: string, ...more: string[]) => [
  ...[join(folder, "server/ontology-server/program.js"), "-Xmx900m", "--server.port=0"],
  ...[`--kelvarin.data.dir=${join(folder, dataFolder)}`, "--kelvarin.desktop.mode=true", ...more],
]

function start(args: readonly string[]) {
  const program = spawn(process.execPath, args, { stdio: ["ignore", "pipe", "pipe"] })
  // Also runs when the test fails, so no server outlives it.
  onTestFinished(() => void program.kill("SIGKILL"))
  // An object, so that callers who hold it see output that arrives later.
  const text = { output: "", errors: "" }
  program.stdout.on("data", chunk => {
    text.output += chunk
  })
  program.stderr.on("data", chunk => {
    text.errors += chunk
  })
  // "close" comes after the output has ended, unlike "exit", so the errors are complete once this
  // resolves. It gives null when a signal ended the process.
  const ended = new Promise<number | null>(resolve => program.once("close", resolve))
  return { program, text, ended }
}

async function startServer(args: readonly string[]) {
  const started = start(args)
  // The port is known only from what the server prints.
  await expect.poll(() => started.text.output).toMatch(/port \d+/)
  const port = /port (\d+)/.exec(started.text.output)?.[1]
  return { ...started, address: `http://127.0.0.1:${port}` }
}

test.runIf(process.platform === "linux")(
  "is one process that can be recognised, and ends when told to",
  async () => {
    const args = serverOn("recognised")
    const { program, text, ended, address } = await startServer(args)
    const ps = (...options: string[]) => execFileSync("ps", options, { encoding: "utf8" }).trim()
    expect(ps("-p", String(program.pid), "-o", "comm=")).toBe("node")
    // `-ww` keeps ps from cutting off the long line.
    expect(ps("-ww", "-p", String(program.pid), "-o", "args=")).toBe([process.execPath, ...args].join(" "))
    expect(await (await fetch(`${address}/actuator/health`)).json()).toEqual({ status: "UP" })
    await openLargeOntology(address)
    // Asked after the large ontology, when any helper process for the heavy work would have shown
    // up.
    expect(await childrenOf(program)).toBe("")
    program.kill("SIGTERM")
    // An exit code of 0 shows that the server ended by itself on the signal; otherwise it would be
    // null.
    expect(await ended).toBe(0)
    expect(text.errors).toBe("")
  },
)

test("ends with a reason when it cannot work", async () => {
  const { address } = await startServer(serverOn("shared"))
  const port = new URL(address).port
  // Three reasons in turn: a data folder in use, a port that is taken, and a data folder whose
  // path leads through a file.
  const second = start(serverOn("shared"))
  const elsewhere = start(serverOn("elsewhere", `--server.port=${port}`))
  const nowhere = start(serverOn("server/package.json/data"))
  for (const { ended, text } of [second, elsewhere, nowhere]) {
    expect(await ended).toBe(1)
    // One line means a plain message without a stack trace.
    expect(text.errors.trim().split("\n")).toHaveLength(1)
  }
  const small = start(serverOn("small").map(argument => argument.replace("-Xmx900m", "-Xmx4m")))
  expect(await small.ended).toBe(3)
  expect(small.text.errors).toContain("OutOfMemoryError")
})

test("loses nothing that was answered when it is killed while it writes", async () => {
  // For each project the size of the largest file whose upload was answered, or 0 if only the
  // project was. It is kept over all rounds, so later servers answer for earlier ones.
  const answered = new Map<string, number>()
  let number = 0
  for (let round = 0; round < 5; round++) {
    const { program, ended, address } = await startServer(serverOn("killed"))
    await checkFiles(address)
    const before = answered.size
    // Waits for at least one new project in each round, which is why five rounds leave at least
    // five. The random delay then lets the kill hit different moments of writing.
    const kill = vi
      .waitUntil(() => answered.size > before, { timeout: 120_000, interval: 5 })
      .then(() => setTimeout(() => program.kill("SIGKILL"), Math.random() * 150))
    await Promise.all([work(address, program), work(address, program), kill])
    // The next round opens the same data folder, so this process has to be gone first.
    await ended
  }
  const { address } = await startServer(serverOn("killed"))
  await checkFiles(address)
  expect(answered.size).toBeGreaterThanOrEqual(5)

  async function work(address: string, program: ChildProcess) {
    const ask = async (path: string, body: object) => (await post(address + path, body)).json()
    try {
      // The exit code stays null after a kill, so it is usually a failed request that ends the
      // loop.
      while (program.exitCode === null) {
        const name = `project ${number++}`
        const { project } = await ask("/api/projects", { name })
        answered.set(project.projectId, 0)
        // The small file goes first, so the noted size only grows. It is noted after the answer,
        // never before.
        for (const size of [1, 100_000]) {
          const fileData = `data:;base64,${Buffer.alloc(size).toString("base64")}`
          await ask(`/api/projects/${project.projectId}/files`, { fileName: `${size}.owl`, fileData })
          answered.set(project.projectId, size)
        }
      }
    } catch {
      // Killed: whatever was not answered may be there or not.
    }
  }

  async function checkFiles(address: string) {
    for (const [projectId, size] of answered) {
      const answer = await fetch(`${address}/api/projects/${projectId}/files`)
      expect(answer.status).toBe(200)
      const { files }: { files: { name: string; size: number }[] } = await answer.json()
      // The name tells the size that was sent, so a file cut short by the kill would show here,
      // answered or not.
      for (const file of files) expect(file.name).toBe(`${file.size}.owl`)
      // At least, not exactly: the large file may have been stored before its answer got out. The
      // 0 covers projects without files.
      expect(Math.max(0, ...files.map(file => file.size))).toBeGreaterThanOrEqual(size)
    }
  }
})

async function childrenOf({ pid }: ChildProcess): Promise<string> {
  // Linux lists children by the thread that started them, so each thread has to be asked.
  const threads = await readdir(`/proc/${pid}/task`)
  // Threads come and go.
  const read = (thread: string) => readFile(`/proc/${pid}/task/${thread}/children`, "utf8").catch(() => "")
  return (await Promise.all(threads.map(read))).join("")
}

/** Large enough to be read and written in threads. */
async function openLargeOntology(address: string) {
  const ask = async (path: string, body: object) => (await post(address + path, body)).json()
  const classes = Array.from({ length: 20_000 }, (_, index) => `<http://x.org/${index}> a owl:Class .`)
  const text = ["@prefix owl: <http://www.w3.org/2002/07/owl#> .", ...classes].join("\n")
  const { project } = await ask("/api/projects", { name: "Large" })
  const { fileId } = await ask(`/api/projects/${project.projectId}/files`, {
    fileName: "large.ttl",
    fileData: `data:;base64,${btoa(text)}`,
  })
  // The server knows an ontology by project and file together, joined by two hyphens.
  const id = `${project.projectId}--${fileId}`
  expect(await ask(`/api/ontology/warm/${id}`, {})).toMatchObject({ ready: true, classCount: 20_000 })
  await ask(`/api/ontology/metadata/${id}/prefixes`, { prefix: "x", iri: "http://x.org/" })
  expect(await ask(`/api/desktop/save/${id}`, {})).toEqual({ saved: true })
}

function post(address: string, body: object): Promise<Response> {
  return fetch(address, { method: "POST", body: JSON.stringify(body) })
}
