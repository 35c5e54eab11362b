import { setTimeout as wait } from "node:timers/promises"

/** A process of the backend as its supervisor holds it: a child, or a server that pg_ctl has started. */
export interface ServiceProcess {
  readonly pid?: number | undefined
  readonly exitCode: number | null
  readonly signalCode: NodeJS.Signals | null
  /** It has been sent a signal through this handle. */
  readonly killed: boolean
  /** Its readiness check has passed. */
  ready: boolean
  /** The supervisor has begun to stop it, so that its end is no incident. */
  stopping: boolean
  kill(signal?: NodeJS.Signals): boolean
  once(event: "exit", listener: (code: number | null) => void): unknown
  once(event: "error", listener: (error: Error) => void): unknown
}

export function isRunning(process: ServiceProcess | undefined): process is ServiceProcess {
  return process !== undefined && !process.killed && !hasEnded(process)
}

/** A program that could not be started at all has ended too. */
export function hasEnded({ exitCode, signalCode }: Pick<ServiceProcess, "exitCode" | "signalCode">): boolean {
  return exitCode !== null || signalCode !== null
}

/** Fails when a process ends, for who waits until it is ready. */
export function earlyEnd(
  process: ServiceProcess,
  name: string,
  hint = (_code: number | null) => "",
): Promise<never> {
  return new Promise((_, reject) => {
    process.once("exit", code =>
      reject(new Error(`${name} exited with code ${code} before becoming ready${hint(code)}`)),
    )
    process.once("error", error => reject(new Error(`${name} failed to start: ${error.message}`)))
  })
}

interface ForcedStop {
  /** Asks the process to end. */
  readonly ask: () => void
  readonly graceMs: number
  /** Called when it has not ended in time. */
  readonly force: () => void
}

/** How long a killed process may take to be gone. */
const lastBreathMs = 1000

/** Ends a process that still runs: first it is asked, then it is killed. */
export async function endProcess(
  process: ServiceProcess,
  { ask, graceMs, force }: ForcedStop,
): Promise<void> {
  if (!isRunning(process)) return
  process.stopping = true
  const ended = new Promise<true>(resolve => process.once("exit", () => resolve(true)))
  const within = async (milliseconds: number) => {
    const timer = new AbortController()
    const tooLong = wait(milliseconds, false, { signal: timer.signal }).catch(() => false)
    const result = await Promise.race([ended, tooLong])
    timer.abort()
    return result
  }
  ask()
  if (await within(graceMs)) return
  force()
  process.kill("SIGKILL")
  await within(lastBreathMs)
}
