import { mkdtempSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { Launcher } from "./Launcher.ts"
import { createProcessGuard } from "./ProcessGuard.ts"

/** Runs a script as a service to its end. */
async function run(script: string, program = process.execPath) {
  const folder = mkdtempSync(join(tmpdir(), "launcher-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const lines: string[] = []
  const exits: { code: number | null; tail: readonly string[] }[] = []
  const launcher = new Launcher({
    guard: createProcessGuard({ registryFile: join(folder, "children.json"), marker: folder }),
    logsFolder: folder,
    log: (level, text) => void lines.push(`${level} ${text}`),
    onExit: (_name, _process, code, tail) => void exits.push({ code, tail }),
  })
  launcher.spawnService("Desktop", { program, args: ["-e", script] })
  const isOver = () => exits.length > 0 || lines.some(line => line.includes("Failed to start"))
  await expect.poll(isOver).toBe(true)
  return { lines: lines.slice(1), exits, log: () => readFileSync(join(folder, "desktop.log"), "utf8") }
}

test("keeps all output, tells progress and warnings, and a failure's last lines", async () => {
  const { lines, exits, log } = await run(`
    for (let number = 1; number <= 60; number++) console.log("line " + number)
    console.log("Tomcat started on port 1")
    console.error("x".repeat(400))
    process.exitCode = 4
  `)
  await expect.poll(() => log()).toMatch(/^line 1\n.*Tomcat started/s)
  const tail = exits[0]?.tail ?? []
  expect([exits[0]?.code, tail.length]).toEqual([4, 50])
  expect(tail).toContain("[out] line 60")
  expect(lines).toContain("info [Desktop] Tomcat started on port 1")
  expect(lines).toContain(`warn [Desktop] ${"x".repeat(400)}`)
  expect(lines).not.toContain("info [Desktop] line 60")
  const failure = lines.slice(lines.indexOf("error Desktop exited with code 4") + 1)
  expect(failure).toHaveLength(50)
  expect(failure).toContain(`error [Desktop] [err] ${"x".repeat(294)}`)
})

test("a program that is not there is no failure of this process", async () => {
  const { lines } = await run("", "/no/such/program")
  expect(lines).toEqual([expect.stringMatching(/^error Failed to start Desktop: .*ENOENT/)])
})
