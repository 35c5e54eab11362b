/*
 * Tries the guard on real `tail` processes with a registry file in a fresh temporary folder, then
 * on scripted answers in place of the Windows commands. The folder's path doubles as the marker,
 * so a child counts as the application's own when its command line names that folder. Each test
 * writes the registry first, since the guard reads it from disk whenever it is asked.
 */
import { spawn } from "node:child_process"
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { createProcessGuard } from "./ProcessGuard.ts"

let folder: string
let registryFile: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "guard-"))
  registryFile = join(folder, "children.json")
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

/** A process whose command line names the folder. */
function startChild(marker = folder) {
  // `tail -f /dev/null` runs until it is killed. The last argument is there only to put the marker
  // into the command line.
  const child = spawn("tail", ["-f", "/dev/null", join(marker, "none")], { stdio: "ignore" })
  return { child, pid: child.pid ?? 0, ended: new Promise(resolve => child.once("exit", resolve)) }
}

test("a child that outlives its run is ended at the next start, and nobody else's", async () => {
  // The system's lists are cut to the width of a terminal.
  vi.stubEnv("COLUMNS", "20")
  const leftover = startChild()
  const foreign = startChild("/elsewhere")
  const entry = { name: "Fuseki", exe: "tail", startedAt: 0 }
  // The five entries take different ways: ours, foreign command line, foreign program (the test
  // itself runs under Node, not `tail`), and two that are no valid entries and so turn up in
  // neither list.
  const entries = [
    { ...entry, pid: leftover.pid },
    { ...entry, pid: foreign.pid },
    { ...entry, pid: process.pid },
    null,
    { pid: "7" },
  ]
  writeFileSync(registryFile, JSON.stringify({ entries }))
  const guard = createProcessGuard({ registryFile, marker: folder })
  expect(guard.reapStale()).toEqual({
    reaped: [{ pid: leftover.pid, name: "Fuseki" }],
    skipped: [
      { pid: foreign.pid, reason: "not started by Kelvarin" },
      { pid: process.pid, reason: "different program" },
    ],
  })
  await leftover.ended
  expect(foreign.child.exitCode).toBeNull()
  expect(guard.readRegistry()).toEqual([])
  foreign.child.kill()
})

test("every child of this run can be killed at once; one that ends leaves by itself", async () => {
  // A registry that cannot be parsed reads as empty, and the first `register` replaces it.
  writeFileSync(registryFile, "{ broken")
  const guard = createProcessGuard({ registryFile, marker: folder })
  const [first, second] = [startChild(), startChild()]
  for (const { child } of [first, second]) guard.register("Fuseki", "tail", child)
  expect(guard.readRegistry()).toHaveLength(2)
  first.child.kill()
  await first.ended
  // The guard's own exit listener runs in the same event as the one behind `ended`, so the child
  // is already off the list here.
  expect(guard.livePids()).toEqual([second.pid])
  expect(guard.killAllSync()).toEqual([second.pid])
  await second.ended
  expect(JSON.parse(readFileSync(registryFile, "utf8"))).toEqual({ entries: [] })
})

test("on Windows the system's own commands tell whose process it is, and end its tree", () => {
  const entries = [{ pid: 7, name: "PostgreSQL", exe: "postgres.exe", startedAt: 0 }]
  writeFileSync(registryFile, JSON.stringify({ entries }))
  const commands: string[] = []
  // Case, slashes and the blank first line differ from entry and marker on purpose: the comparison
  // has to level them.
  const answers: Record<string, string> = {
    tasklist: '\r\n"Postgres.exe","7","Console","1","9 K"\r\n',
    powershell: 'postgres.exe -D "c:/users/ann/data/postgres"\r\n',
  }
  const guard = createProcessGuard({
    registryFile,
    marker: "C:\\Users\\Ann",
    platform: "win32",
    run: (program, args) => {
      commands.push([program, ...args].join(" "))
      return { status: 0, stdout: answers[program] ?? "" }
    },
  })
  expect(guard.reapStale().reaped).toEqual([{ pid: 7, name: "PostgreSQL" }])
  expect(commands.at(-1)).toBe("taskkill /PID 7 /T /F")
  // The scripted command would report success, so false shows that the id was refused before any
  // command ran.
  expect(guard.killTree(0)).toBe(false)
})
