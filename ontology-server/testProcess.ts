/*
 * Starts the server program as a child process and waits until it prints its port, from which the
 * address is made. It gets the secret that `tokenFor` signs with, so test tokens hold there.
 */
import { type ChildProcess, spawn } from "node:child_process"
import { createInterface } from "node:readline"
import { fileURLToPath } from "node:url"
import { onTestFinished } from "vitest"
import { tokenSecret } from "./testPeople.ts"

const program = fileURLToPath(new URL("./program.ts", import.meta.url))

export const desktop = "--kelvarin.desktop.mode=true"

/** A server in a process of its own, which can be killed. */
export async function startProcess(
  dataFolder: string,
  ...settings: readonly string[]
): Promise<{ child: ChildProcess; address: string }> {
  const child = spawn(
    process.execPath,
    ["--import", import.meta.resolve("tsx"), program, `--kelvarin.data.dir=${dataFolder}`, ...settings],
    { stdio: ["ignore", "pipe", "ignore"], env: { ...process.env, JWT_SECRET: tokenSecret } },
  )
  // Registered before the wait, so that a process that never names a port is ended too.
  onTestFinished(() => void child.kill("SIGKILL"))
  for await (const line of createInterface({ input: child.stdout })) {
    const port = /port (\d+)/.exec(line)?.[1]
    if (port) return { child, address: `http://127.0.0.1:${port}` }
  }
  // Reached when the output closes without a port.
  throw new Error("The server did not start.")
}
