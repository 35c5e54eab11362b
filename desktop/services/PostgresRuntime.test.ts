/*
 * Tests the cluster code against real PostgreSQL programs laid out in a temporary folder, and
 * checks probe verdicts and failure texts without them. beforeAll builds one cluster that several
 * tests share and change, so each has to leave it without a running server and with its settings
 * restored; startServer registers the stop for that with onTestFinished. Tests that need a
 * missing, broken or interrupted cluster use folders of their own beside it.
 */
import { type ChildProcess, execFileSync, spawn } from "node:child_process"
import { once } from "node:events"
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs"
import { createServer } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest"
import { clearStalePid } from "./clearStalePid.ts"
import { run } from "./PgSimpleClient.ts"
import { freePort } from "./PostgresElevated.ts"
import {
  applyPassword,
  binPath,
  clusterState,
  failure,
  prepareCluster,
  serverArgs,
} from "./PostgresRuntime.ts"
import { createProcessGuard } from "./ProcessGuard.ts"
import { asOrdinaryUser } from "./runProgram.ts"
import { layOutPostgres } from "./testBackend.ts"
import { probe, waitUntilAccepting } from "./waitUntilAccepting.ts"

/**
 * Its 26 characters are all from the permitted set, which requires at least 16.
 */
const password = "first-password-of-the-test"

let folder: string
let root: string
/** A complete cluster that the tests below share. */
let cluster: string
beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), "postgres-"))
  root = join(folder, "runtime")
  await layOutPostgres(root)
  cluster = join(folder, "cluster")
  await prepareCluster(root, cluster, password, { log })
})
afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 10 }))

/**
 * Stands below beforeAll, whose callback runs only after the whole module is evaluated, so `log`
 * exists by then.
 */
const lines: string[] = []
const log = (level: string, text: string) => void lines.push(`${level} ${text}`)

async function startServer(cluster: string) {
  const port = await freePort()
  const server = spawn(...asOrdinaryUser(binPath(root, "postgres"), serverArgs(cluster, port, "64MB")), {
    stdio: "ignore",
  })
  // Registered before the wait, so that a server which never accepts connections is stopped as
  // well.
  onTestFinished(() => end(server, "SIGINT"))
  await waitUntilAccepting(port, 120_000, () => server.exitCode !== null)
  return { server, port }
}

async function end(server: ChildProcess, signal: NodeJS.Signals) {
  // A process that has ended sends no second exit event, and waiting for one would hang. After a
  // signal only `signalCode` is set, so both are checked.
  if (server.exitCode !== null || server.signalCode !== null) return
  server.kill(signal)
  await once(server, "exit")
}

test("a first start that was cut short leaves nothing in the way of the next", async () => {
  const later = join(folder, "later")
  // An empty folder counts as missing; prepareCluster removes it just before the finished cluster
  // takes its place.
  mkdirSync(later)
  const partial = `${later}.partial-${process.pid}`
  // While initdb runs, and again when only the database is missing.
  for (const reached of ["PG_VERSION", "postmaster.pid"]) {
    const start = new AbortController()
    const work = prepareCluster(root, later, password, { log, signal: start.signal })
    // Polls every millisecond, because the abort has to fall in the short time while this stage
    // lasts.
    await expect.poll(() => existsSync(join(partial, reached)), { interval: 1 }).toBe(true)
    start.abort(new Error("Startup cancelled"))
    await expect(work).rejects.toThrow("Startup cancelled")
    expect(clusterState(later)).toBe("missing")
    // The abort must also have ended the programs it started: no command line, shown at full
    // width, may still name the partial folder.
    expect(execFileSync("ps", ["-ww", "-eo", "args="], { encoding: "utf8" })).not.toContain(partial)
  }
  // What a killed process leaves.
  mkdirSync(`${later}.partial-1`)
  writeFileSync(`${later}.partial-1.password`, password)
  expect(await prepareCluster(root, later, password, { log })).toEqual({ created: true, fromTemplate: false })
  // The leftovers that carry another process number have to be gone too.
  expect(readdirSync(folder).filter(name => name.startsWith("later"))).toEqual(["later"])
  // The cluster is present now, so prepareCluster returns early, without `fromTemplate`.
  expect(await prepareCluster(root, later, password, { log })).toEqual({ created: false })
})

test("logs in with the last password that was set, and tells what the server refuses", async () => {
  const newPassword = "second-password-of-the-test"
  await applyPassword(root, cluster, newPassword)
  const { port } = await startServer(cluster)
  const login = { port, user: "kelvarin", database: "kelvarin", password: newPassword }
  await run({ ...login, sql: "SELECT 1" })
  await expect(run({ ...login, sql: "CREATE DATABASE kelvarin" })).rejects.toThrow(
    'database "kelvarin" already exists',
  )
  // The first password, with which the cluster was built, must no longer work.
  await expect(run({ ...login, password, sql: "SELECT 1" })).rejects.toThrow("password authentication failed")
})

test("a failed statement ends the start, and no text shows the password", async () => {
  const settings = join(cluster, "postgresql.auto.conf")
  // Makes ALTER USER fail inside the server, although the password itself is well formed.
  writeFileSync(settings, "default_transaction_read_only = on")
  onTestFinished(() => writeFileSync(settings, ""))
  const failed = await applyPassword(root, cluster, password).catch((error: Error) => error.message)
  expect(failed).toMatch(/^setting the database password failed \(exit 1\): .*read-only transaction/)
  expect(failed).not.toContain(password)
  // Long enough at 21 characters, so it is the apostrophe that fails the check, before any program
  // runs.
  await expect(applyPassword(root, cluster, "it's-unsafe-in-quotes")).rejects.toThrow("unsupported format")
})

test("an incomplete cluster is moved aside, and the template takes its place", async () => {
  const templateRoot = join(folder, "installed")
  cpSync(cluster, join(templateRoot, "cluster-template"), { recursive: true })
  // Stands for a package that lost an empty folder. The server start at the end succeeds only if
  // prepareCluster put it back.
  rmSync(join(templateRoot, "cluster-template/pg_notify"), { recursive: true })
  const own = join(folder, "own")
  mkdirSync(own)
  // A file without PG_VERSION beside it makes the folder incomplete rather than missing.
  writeFileSync(join(own, "rows"), "precious")
  expect(await prepareCluster(root, own, password, { log, templateRoot })).toEqual({
    created: true,
    fromTemplate: true,
  })
  // The suffix is the time of the move, so the folder is found by its prefix.
  const aside = readdirSync(folder).find(name => name.startsWith("own.incomplete-")) ?? ""
  expect(readFileSync(join(folder, aside, "rows"), "utf8")).toBe("precious")
  expect(lines).toContain(`warn The database folder was incomplete; moved it to ${join(folder, aside)}`)
  await startServer(own)
})

test("the lock of a running server stays; one that nobody holds goes", async () => {
  const guard = createProcessGuard({ registryFile: join(folder, "children.json"), marker: folder })
  const clear = () =>
    clearStalePid(cluster, { isServer: pid => guard.holdsLock(pid, "postgres"), timeoutMs: 300 })
  const lock = join(cluster, "postmaster.pid")
  // False means that there was no lock to remove; true, further down, that one was removed.
  expect(await clear()).toBe(false)
  const { server } = await startServer(cluster)
  await expect(clear()).rejects.toThrow(`(process ${server.pid}) is still using ${cluster}`)
  expect(existsSync(lock)).toBe(true)
  // SIGKILL leaves the server no chance to remove its lock file.
  await end(server, "SIGKILL")
  await expect.poll(clear).toBe(true)
  // The number belongs to another program by now, or there is none.
  for (const content of [`${process.pid}\n`, "unreadable", ""]) {
    writeFileSync(lock, content)
    expect(await clear()).toBe(true)
    expect(existsSync(lock)).toBe(false)
  }
})

// Only the refusal 57P03 counts as starting. Another refusal, such as 28P01, comes from a server
// that already handles logins, so it is ready; an answer in another protocol means down.
test.each([
  ["R\0\0\0\x08", "ready"],
  ["E\0\0\0\x20SFATAL\0C57P03\0Mstarting up\0\0", "starting"],
  ["E\0\0\0\x20SFATAL\0C28P01\0Mno such user\0\0", "ready"],
  ["HTTP/1.1 400 Bad Request", "down"],
])("a server that answers %j is %s", async (answer, verdict) => {
  // Latin-1 sends each character as one byte. The probe may hang up early, and without a listener
  // that socket error would end the test run.
  const server = createServer(socket => void socket.on("error", () => {}).end(answer, "latin1"))
  await once(server.listen(0, "127.0.0.1"), "listening")
  onTestFinished(() => void server.close())
  const address = server.address()
  expect(await probe(typeof address === "object" ? (address?.port ?? 0) : 0)).toBe(verdict)
})

test("a failure tells the last lines, and what Windows lacks", () => {
  // Seven lines have text and failure keeps the last six, so "one" drops out.
  const output = "one\n\n two \nthree\nfour\nfive\nsix\nseven\n"
  expect(failure("initdb", { code: 1, output })).toBe(
    "initdb failed (exit 1): two | three | four | five | six | seven",
  )
  // As an unsigned number this is 3221225781, or 0xc0000135, the code for a missing library.
  expect(failure("initdb", { code: -1073741515, output: "" })).toMatch(
    /^initdb failed \(exit -1073741515\): A Windows library .* start the app again\.$/,
  )
})
