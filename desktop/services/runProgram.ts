import { type ChildProcess, spawn, spawnSync } from "node:child_process"
import { realpathSync } from "node:fs"
import { basename, isAbsolute } from "node:path"

export interface ProgramRun {
  /** Null after an end by a signal. */
  readonly code: number | null
  /** Both output streams, in the order of their arrival. */
  readonly output: string
}

export interface RunOptions {
  readonly input?: string
  readonly timeoutMs?: number
  /** Kills the program with all that it has started; the run then fails with the signal's reason. */
  readonly signal?: AbortSignal | undefined
}

const isWindows = process.platform === "win32"

/** How long output that is still under way may come after a program's end. */
const lastOutputMs = 1000

/** Calls back once a program has ended and what it wrote last has arrived. */
export function onceOver(child: ChildProcess, callback: (code: number | null) => void): void {
  child.once("exit", code => {
    const end = () => {
      clearTimeout(late)
      callback(code)
    }
    // A process that it leaves behind may hold the streams open.
    const late = setTimeout(() => {
      child.off("close", end)
      end()
    }, lastOutputMs)
    child.once("close", end)
  })
}

/** Runs a short program to its end, whatever its exit code. It never outlives this process. */
export function runProgram(
  program: string,
  args: readonly string[],
  { input = "", timeoutMs = 120_000, signal }: RunOptions = {},
): Promise<ProgramRun> {
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted()
    const child = spawn(...asOrdinaryUser(program, args), {
      stdio: "pipe",
      windowsHide: true,
      // A group of its own, by which its children are found.
      detached: !isWindows,
    })
    let failure: unknown
    const kill = (reason: unknown) => {
      failure ??= reason
      killFamily(child)
      // The last of the family lets go of the streams.
      child.once("close", () => settle(() => reject(failure)))
    }
    const killOnExit = () => killFamily(child)
    process.once("exit", killOnExit)
    const timer = setTimeout(
      () => kill(new Error(`${basename(program, ".exe")} timed out after ${Math.round(timeoutMs / 1000)}s`)),
      timeoutMs,
    )
    const cancel = () => kill(signal?.reason)
    signal?.addEventListener("abort", cancel)
    const settle = (run: () => void) => {
      clearTimeout(timer)
      signal?.removeEventListener("abort", cancel)
      process.off("exit", killOnExit)
      run()
    }

    let output = ""
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding("utf8").on("data", text => {
        output += text
      })
    }
    child.once("error", error => settle(() => reject(error)))
    onceOver(child, code => {
      if (!failure) settle(() => resolve({ code, output }))
    })
    // A program that does not read its input says why by its exit code.
    child.stdin.on("error", () => {})
    child.stdin.end(input)
  })
}

/** initdb, for one, has servers of its own at work. */
function killFamily({ pid }: ChildProcess): void {
  if (pid === undefined) return
  if (isWindows) {
    spawnSync("taskkill", ["/PID", String(pid), "/T", "/F"], { windowsHide: true })
    return
  }
  try {
    process.kill(-pid, "SIGKILL")
  } catch {
    // All of them have ended.
  }
}

/** The system's account without rights. */
const nobody = 65_534

/** PostgreSQL refuses to run for root, as which a development machine may start the application. */
export const serverAccount = process.platform === "linux" && process.getuid?.() === 0 ? nobody : undefined

/**
 * The command line of a PostgreSQL program. For root it runs under another account, which may still pass through root's
 * folders. The process stays the one that was started.
 */
export function asOrdinaryUser(program: string, args: readonly string[]): [string, string[]] {
  if (serverAccount === undefined) return [program, [...args]]
  const account = [`--reuid=${serverAccount}`, `--regid=${serverAccount}`, "--clear-groups"]
  const rights = ["--inh-caps=+dac_override", "--ambient-caps=+dac_override"]
  // The programs look for each other on ways that are open to everybody.
  const path = isAbsolute(program) ? realpathSync(program) : program
  return ["setpriv", [...account, ...rights, "--", path, ...args]]
}
