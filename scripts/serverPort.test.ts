/*
 * Starts the real server as a child process on an empty data folder, waits for the port that
 * serverPort reads from its output, and checks that the health address answers there.
 */
import { spawn } from "node:child_process"
import { once } from "node:events"
import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { expect, onTestFinished, test, vi } from "vitest"
import { serverPort } from "./serverPort.ts"

test("a server tells on which port it answers", async () => {
  // serverPort pipes the child's output here; the spy keeps it out of the test report, and true
  // lets the pipe go on without waiting for a drain.
  vi.spyOn(process.stdout, "write").mockReturnValue(true)
  const folder = mkdtempSync(join(tmpdir(), "server-port-"))
  const program = fileURLToPath(new URL("../ontology-server/program.ts", import.meta.url))
  const switches = [`--kelvarin.data.dir=${folder}`, "--kelvarin.desktop.mode=true"]
  const server = spawn(process.execPath, ["--import", "tsx", program, ...switches])
  onTestFinished(async () => {
    server.kill()
    await once(server, "exit")
    rmSync(folder, { recursive: true })
  })
  const health = await fetch(`http://127.0.0.1:${await serverPort(server)}/actuator/health`)
  expect(health.ok).toBe(true)
})
