/*
 * Checks the build driver in two ways: the option parser is called directly, while whole runs
 * start the driver as a process of its own on a small tree in a temporary folder. There `mvn`,
 * `npm` and `npx` are shell scripts that append their arguments to the file "calls", which `build`
 * hands back as a list. Each test gets a new folder, so neither files nor recorded calls pass from
 * one test to the next.
 */
import { spawnSync } from "node:child_process"
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { delimiter, dirname, join } from "node:path"
import { fileURLToPath } from "node:url"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { parseBuildOptions } from "./buildOptions.ts"
import { unlinkWithRetry } from "./portable.ts"

const driver = fileURLToPath(new URL("build-desktop.ts", import.meta.url))

let folder: string
beforeEach(() => {
  // The space in the name leads the paths of these runs through a name with a blank in it.
  folder = mkdtempSync(join(tmpdir(), "build desktop-"))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

const write = (path: string, content = "") => {
  mkdirSync(dirname(join(folder, path)), { recursive: true })
  writeFileSync(join(folder, path), content)
}
const read = (path: string) => readFileSync(join(folder, path), "utf8")

/** Runs the driver on a small tree, with tools that only note how they were called. */
function build(...args: readonly string[]) {
  for (const tool of ["mvn", "npm", "npx"]) {
    // The target is quoted because the folder's name contains a space; without the quotes the
    // shell would not write to this file.
    write(`tools/${tool}`, `#!/bin/sh\necho "${tool} $*" >> "${folder}/calls"\n`)
    chmodSync(join(folder, "tools", tool), 0o755)
  }
  // Node is started by its full path, and the tools' folder comes first in PATH, so the scripts
  // are found before any installed Maven or npm. The places are worked out from the environment
  // when their module loads, which is why they are given to a new process. Setting
  // `KELVARIN_JAVA_ROOT` also makes the driver take the project for one with a Java backend.
  const { status, stdout, stderr } = spawnSync(process.execPath, ["--import", "tsx", driver, ...args], {
    encoding: "utf8",
    env: {
      ...process.env,
      PATH: join(folder, "tools") + delimiter + process.env.PATH,
      KELVARIN_APP_DIR: join(folder, "app"),
      KELVARIN_JAVA_ROOT: folder,
    },
  })
  // The file comes into being with the first call, so a run that used no tool gives an empty list.
  const calls = existsSync(join(folder, "calls")) ? read("calls").trim().split("\n") : []
  return { status, stdout, stderr, calls }
}

// The pairs include what is added after parsing: `--portable` alone brings web, resources and
// renderer, and `--mac --win` ends with the later platform and all steps of `--full`.
test.each([
  ["--full", "java web resources renderer plugins"],
  ["--quick", "java web renderer portable skipJre quick"],
  ["--patch", "java web renderer portable skipJre patch"],
  ["--patch-java", "java portable skipJre patch"],
  ["--patch-web", "web renderer portable skipJre patch"],
  ["--portable", "web resources renderer portable"],
  ["--mac --win", "java web resources renderer installer plugins platform=win"],
  ["--resources --build-java", "resources buildJavaInResources"],
  ["--portable-dir=a=b --skip-jre", "skipJre portableDir=a=b"],
])("%s switches on: %s", (args, expected) => {
  const options = parseBuildOptions(args.split(" "))
  // Splits at the first "=" only and keeps the rest: "portableDir=a=b" gives "portableDir" and
  // "a=b". A word without "=" has no value and counts as true.
  const given = expected.split(" ").map(word => word.split(/=(.*)/))
  const flags = Object.fromEntries(given.map(([name = "", value]) => [name, value ?? true]))
  const { portableDir, stagingDir, ...off } = parseBuildOptions([])
  expect(options).toEqual({ ...off, portableDir, stagingDir, ...flags })
})

test("without a step or anything to patch, or asked for help, the driver builds nothing", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {})
  expect(parseBuildOptions(["--nonsense", "--web"]).web).toBe(true)
  expect(warn).toHaveBeenCalledWith("Unknown argument: --nonsense (use --help)")
  expect(build("--help", "--full")).toMatchObject({ status: 0, calls: [] })
  // `--skip-jre` only modifies another step, so on its own it leads to the usage text and status
  // 1.
  expect(build("--skip-jre")).toMatchObject({ status: 1, calls: [] })
  // The folder "new" does not exist, and the empty list of calls shows that the refusal comes
  // before any tool has run.
  const nothingToPatch = build("--patch-web", `--portable-dir=${join(folder, "new")}`)
  expect(nothingToPatch).toMatchObject({ status: 1, calls: [] })
  expect(nothingToPatch.stderr).toContain("Run --quick once")
})

test("a patch of the backend replaces its jar and its libraries, and nothing else", () => {
  write("desktop-app/target/desktop-app-1.0.0.jar", "new")
  write("desktop-app/target/lib/a.jar")
  write("desktop-app/target/lib/notes.txt")
  write("portable/resources/backend/lib/old.jar")
  write("portable/resources/app.asar", "kept")
  write("app/renderer/dist/index.html")
  const { status, calls, stdout } = build("--patch-java", `--portable-dir=${folder}/portable`)
  // Only the last of the editor modules is installed before the desktop module is packaged.
  expect([status, calls]).toEqual([
    0,
    ["mvn -q -pl editor-service install -DskipTests", "mvn -q clean package -DskipTests"],
  ])
  expect(stdout).toContain("✓  Done.")
  expect(read("portable/resources/backend/jars/quendle.jar")).toBe("new")
  expect(existsSync(join(folder, "portable/resources/backend/lib/a.jar"))).toBe(true)
  for (const gone of ["old.jar", "notes.txt"])
    expect(existsSync(join(folder, "portable/resources/backend/lib", gone))).toBe(false)
  expect(read("portable/resources/app.asar")).toBe("kept")
})

// The tools end with success but leave no files, so the first case fails at the check for the jar.
// In the second there is no page build to copy, and in the third the manifest names a plugin that
// has no folder.
test.each([
  ["a build without its result", ["--java"], "The backend build did not leave"],
  ["a page that was not built", ["--renderer"], "Run --web first; missing"],
  ["a plugin without source", ["--plugins"], "Plugin source not found"],
])("%s ends the run with its reason", (_, args, reason) => {
  for (const module of ["plugin-service", "desktop-app"]) write(`${module}/pom.xml`)
  write("app/desktop/scripts/plugins-manifest.json", `[{ "pluginId": "gone" }]`)
  const { status, stderr } = build(...args)
  expect(status).toBe(1)
  expect(stderr).toContain(reason)
})

test("a file is deleted when whoever holds it lets go; other reasons are told at once", () => {
  const path = join(folder, "archive")
  mkdirSync(path)
  // The pause between two attempts is made with `Atomics.wait`, so counting its calls tells how
  // often a deletion was tried again. Linux reports EISDIR for a folder, which is no reason to
  // wait.
  const sleep = vi.spyOn(Atomics, "wait")
  expect(() => unlinkWithRetry(path, 2)).toThrow(/EISDIR|EPERM/)
  // Elsewhere a folder looks like a file that somebody holds.
  expect(sleep).toHaveBeenCalledTimes(process.platform === "linux" ? 0 : 1)
  // A file that is not there counts as deleted and must not throw.
  unlinkWithRetry(join(folder, "missing"))
})
