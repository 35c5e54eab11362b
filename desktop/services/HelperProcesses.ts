import { type ChildProcess, spawn } from "node:child_process"
import { once } from "node:events"
import { closeSync, openSync } from "node:fs"
import { constants, setPriority } from "node:os"
import { setTimeout as wait } from "node:timers/promises"
import { exeNameFor, type ProcessGuard } from "./ProcessGuard.ts"

interface HelperRun {
  readonly program: string
  readonly args: readonly string[]
  readonly environment?: Readonly<Record<string, string>>
  /** Begins anew with each run; without one the output is not kept. */
  readonly logFile?: string
  readonly timeoutMs: number
  /** The user waits for it. All others leave the processor to the editor. */
  readonly isAwaited?: boolean
}

/** How long a killed process may take to be gone. */
const lastBreathMs = 5000

/** Processes that work in the background for a while, and end with the backend at the latest. */
export class HelperProcesses {
  readonly #guard: ProcessGuard
  readonly #running = new Set<ChildProcess>()

  constructor(guard: ProcessGuard) {
    this.#guard = guard
  }

  add(name: string, program: string, child: ChildProcess): void {
    this.#guard.register(name, exeNameFor(program), child)
    this.#running.add(child)
    for (const end of ["exit", "error"]) child.once(end, () => this.#running.delete(child))
  }

  /** Runs a program to its end, whatever its exit code. */
  async runToCompletion(run: HelperRun): Promise<void> {
    const { program, args, environment, logFile, timeoutMs, isAwaited = false } = run
    const log = logFile === undefined ? "ignore" : openSync(logFile, "w")
    const child = spawn(program, args, {
      env: { ...process.env, ...environment },
      stdio: ["ignore", log, log],
      windowsHide: true,
    })
    if (typeof log === "number") closeSync(log)
    if (!isAwaited) lowerPriority(child)
    this.add("Helper", program, child)
    let isLate = false
    const timer = setTimeout(() => {
      isLate = true
      child.kill("SIGKILL")
    }, timeoutMs)
    try {
      await once(child, "exit")
    } finally {
      clearTimeout(timer)
    }
    if (isLate) throw new Error(`timed out after ${Math.round(timeoutMs / 1000)}s`)
  }

  async killAndWait(child: ChildProcess): Promise<void> {
    if (!this.#running.has(child)) return
    const ended = once(child, "exit")
    child.kill("SIGKILL")
    await Promise.race([ended, wait(lastBreathMs, undefined, { ref: false })])
  }

  killAll(): void {
    for (const child of this.#running) child.kill("SIGKILL")
  }
}

function lowerPriority({ pid }: ChildProcess): void {
  if (pid === undefined) return
  try {
    setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL)
  } catch {
    // It has ended already, or the system does not allow it.
  }
}
