import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest"
import { backendPlaces, ensureDirs } from "./BackendPlaces.ts"
import { Launcher } from "./Launcher.ts"
import { freePort, isElevatedAdmin, isInsideStorePackage, stageRuntime } from "./PostgresElevated.ts"
import { PostgresService } from "./PostgresService.ts"
import { createProcessGuard } from "./ProcessGuard.ts"
import { runProgram } from "./runProgram.ts"
import { layOutPostgres } from "./testBackend.ts"

let folder: string
beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), "user data "))
  await layOutPostgres(join(folder, "backend/postgres", process.platform))
})
afterAll(() => rmSync(folder, { recursive: true, maxRetries: 10 }))

test.each([
  ["S-1-16-12288", "", true, 1],
  ["S-1-5-32-544 S-1-16-8192", "True", false, 1],
  [undefined, "True\r\n", true, 2],
  [undefined, "False", false, 2],
])("groups %j and role %j: administrator %s", async (groups, role, elevated, questions) => {
  const run = vi.fn(async (program: string) => {
    const output = program === "whoami.exe" ? groups : role
    if (output === undefined) throw new Error("no such program")
    return { code: 0, output }
  })
  expect(await isElevatedAdmin({ platform: "win32", environment: {}, run })).toBe(elevated)
  expect(run).toHaveBeenCalledTimes(questions)
  expect(await isElevatedAdmin({ platform: "linux", environment: {}, run })).toBe(false)
  expect(run).toHaveBeenCalledTimes(questions)
})

test.runIf(process.platform !== "win32")(
  "a program that hangs is ended, and named as on every system",
  async () => {
    const program = join(folder, "pg_ctl.exe")
    symlinkSync("/bin/sleep", program)
    await expect(runProgram(program, ["30"], { timeoutMs: 600 })).rejects.toThrow("pg_ctl timed out after 1s")
  },
)

test("a store package is known by its folder", () => {
  expect(isInsideStorePackage("C:\\Program Files\\WindowsApps\\Kelvarin", "win32")).toBe(true)
  expect(isInsideStorePackage("C:\\WindowsAppsOld\\Kelvarin", "win32")).toBe(false)
})

test("the programs are copied when they have changed; an interrupted copy goes", async () => {
  const [root, staged] = [join(folder, "installed"), join(folder, "staged/pg-runtime")]
  mkdirSync(join(root, "bin"), { recursive: true })
  mkdirSync(join(root, "cluster-template"))
  mkdirSync(`${staged}.partial-1234`, { recursive: true })
  const server = join("bin", "postgres")
  writeFileSync(join(root, server), "1")
  await stageRuntime(root, staged)
  expect(existsSync(`${staged}.partial-1234`)).toBe(false)
  expect(existsSync(join(staged, "cluster-template"))).toBe(false)
  writeFileSync(join(staged, "kept"), "")
  await stageRuntime(root, staged)
  expect(existsSync(join(staged, "kept"))).toBe(true)
  writeFileSync(join(root, server), "22")
  await stageRuntime(root, staged)
  expect(readFileSync(join(staged, server), "utf8")).toBe("22")
  expect(existsSync(join(staged, "kept"))).toBe(false)
})

test("with administrator rights pg_ctl makes, starts and stops the cluster, also after its password was lost", async () => {
  vi.stubEnv("KELVARIN_FORCE_ADMIN_PATH", "1")
  onTestFinished(() => void vi.unstubAllEnvs())
  const places = backendPlaces(folder, join(folder, "backend"))
  ensureDirs(places)
  const lines: string[] = []
  const ends: (number | null)[] = []
  const guard = createProcessGuard({ registryFile: join(folder, "children.json"), marker: folder })
  const parts = {
    places,
    guard,
    log: (_: string, text: string) => void lines.push(text),
    logsFolder: places.logs,
    onExit: (...[, , code]: [unknown, unknown, number | null, unknown]) => void ends.push(code),
  }
  const never = new AbortController().signal
  const start = async (password: string) => {
    const postgres = new PostgresService({ ...parts, launcher: new Launcher(parts) })
    onTestFinished(() => postgres.stopPostgres())
    await postgres.startPostgres({ port: await freePort(), password, sharedBuffers: "64MB" }, never)
    return postgres
  }
  const first = await start("first-password-of-the-test")
  expect(lines).toContain("Running with administrator rights: starting PostgreSQL through pg_ctl")
  expect(first.root).toBe(places.stagedPostgres)
  await first.stopPostgres()
  expect(ends).toEqual([0])

  lines.length = 0
  const second = await start("second-password-of-the-test")
  expect(lines).toContain("The database has another password; setting it anew")
  expect(existsSync(join(places.data, "password-reset.hba"))).toBe(false)
  process.kill(second.process?.pid ?? 0, "SIGKILL")
  await expect.poll(() => ends.at(-1)).toBe(1)
  expect(guard.readRegistry()).toEqual([])
})
