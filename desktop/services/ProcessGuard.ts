import { spawnSync } from "node:child_process"
import * as nodeFiles from "node:fs"
import { basename, dirname } from "node:path"

/** One child process in the registry on disk. */
export interface ChildRegistryEntry {
  readonly pid: number
  readonly name: string
  /** The name of its program, by which it is told from another process with the same id. */
  readonly exe: string
  readonly startedAt: number
}

interface CommandResult {
  readonly status: number | null
  readonly stdout: string
}

interface ProcessGuardOptions {
  readonly registryFile: string
  /** A text that the command line of every child of this application contains. */
  readonly marker: string
  readonly platform?: NodeJS.Platform
  readonly run?: (program: string, args: readonly string[]) => CommandResult
  readonly files?: Pick<typeof nodeFiles, "readFileSync" | "writeFileSync" | "renameSync" | "mkdirSync">
  readonly kill?: (pid: number, signal: "SIGKILL") => void
}

interface RegisteredChild {
  readonly pid?: number | undefined
  once(event: "exit", listener: () => void): unknown
}

export type ProcessGuard = ReturnType<typeof createProcessGuard>

/**
 * Knows every long-running child of the desktop process, in memory and on disk: each way out kills them all, and the
 * next start ends those of a run that could not.
 */
export function createProcessGuard({
  registryFile,
  marker,
  platform = process.platform,
  run = runCommand,
  files = nodeFiles,
  kill = (pid, signal) => void process.kill(pid, signal),
}: ProcessGuardOptions) {
  const isWindows = platform === "win32"
  const live = new Map<number, string>()

  function readRegistry(): readonly ChildRegistryEntry[] {
    try {
      const { entries } = JSON.parse(files.readFileSync(registryFile, "utf8"))
      return Array.isArray(entries) ? entries.filter(isEntry) : []
    } catch {
      return []
    }
  }

  function writeRegistry(entries: readonly ChildRegistryEntry[]): void {
    try {
      files.mkdirSync(dirname(registryFile), { recursive: true })
      files.writeFileSync(`${registryFile}.tmp`, JSON.stringify({ entries }))
      files.renameSync(`${registryFile}.tmp`, registryFile)
    } catch {
      // The children of this run are known in memory.
    }
  }

  function unregister(pid: number): void {
    live.delete(pid)
    writeRegistry(readRegistry().filter(entry => entry.pid !== pid))
  }

  /** On Windows the whole tree; elsewhere the process alone. */
  function killTree(pid: number): boolean {
    if (!Number.isInteger(pid) || pid <= 0) return false
    if (isWindows) return run("taskkill", ["/PID", String(pid), "/T", "/F"]).status === 0
    try {
      kill(pid, "SIGKILL")
      return true
    } catch {
      return false
    }
  }

  function imageOf(pid: number): string | undefined {
    if (!isWindows) return basename(run("ps", ["-p", String(pid), "-o", "comm="]).stdout.trim()) || undefined
    const { stdout } = run("tasklist", ["/FI", `PID eq ${pid}`, "/FO", "CSV", "/NH"])
    const [, image, found] = /^"([^"]+)","(\d+)"/m.exec(stdout) ?? []
    return Number(found) === pid ? image : undefined
  }

  function commandLineOf(pid: number): string {
    const query = `(Get-CimInstance Win32_Process -Filter 'ProcessId=${pid}').CommandLine`
    const { stdout } = isWindows
      ? run("powershell", ["-NoProfile", "-NonInteractive", "-Command", query])
      : run("ps", ["-p", String(pid), "-o", "args="])
    return stdout.trim()
  }

  /** Whose process has this id now; undefined when there is none, "unknown" when the system does not say. */
  function ownerOf(pid: number, exe: string) {
    const image = imageOf(pid)
    if (!image) return undefined
    // Linux cuts it off.
    const listed = platform === "linux" ? exe.slice(0, 15) : exe
    if (image.toLowerCase() !== listed.toLowerCase()) return "different program"
    const commandLine = commandLineOf(pid)
    if (!commandLine) return "unknown"
    return plain(commandLine).includes(plain(marker)) ? "ours" : "not started by Kelvarin"
  }

  return {
    readRegistry,
    unregister,
    killTree,
    livePids: (): readonly number[] => [...live.keys()],

    register(name: string, exe: string, child: RegisteredChild): void {
      const { pid } = child
      if (!pid) return
      live.set(pid, name)
      const others = readRegistry().filter(entry => entry.pid !== pid)
      writeRegistry([...others, { pid, name, exe, startedAt: Date.now() }])
      child.once("exit", () => unregister(pid))
    },

    /** Works without waiting, so that an exit handler can call it. */
    killAllSync(): readonly number[] {
      const pids = [...live.keys()]
      for (const pid of pids) killTree(pid)
      live.clear()
      writeRegistry([])
      return pids
    },

    /** Whether a lock that names this process still counts. On any doubt it does. */
    holdsLock(pid: number, exe: string): boolean {
      if (!isAlive(pid)) return false
      const owner = ownerOf(pid, exe)
      return owner !== "different program" && owner !== "not started by Kelvarin"
    },

    /** Ends what an earlier run left behind. On any doubt the process is somebody else's and stays. */
    reapStale() {
      const reaped: { readonly pid: number; readonly name: string }[] = []
      const skipped: { readonly pid: number; readonly reason: string }[] = []
      for (const { pid, name, exe } of readRegistry()) {
        if (live.has(pid)) continue
        const owner = ownerOf(pid, exe)
        if (!owner) continue
        if (owner !== "ours") {
          skipped.push({ pid, reason: owner === "unknown" ? "not started by Kelvarin" : owner })
        } else if (killTree(pid)) reaped.push({ pid, name })
      }
      writeRegistry(readRegistry().filter(({ pid }) => live.has(pid)))
      return { reaped, skipped }
    },
  }
}

/** Windows writes one path in many ways: pg_ctl turns the backslashes round. */
function plain(path: string): string {
  return path.toLowerCase().replaceAll("\\", "/")
}

function isEntry(entry: Partial<ChildRegistryEntry> | null): entry is ChildRegistryEntry {
  return Number.isInteger(entry?.pid) && typeof entry?.exe === "string" && entry.exe !== ""
}

export function isAlive(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return !isZombie(pid)
  } catch (error) {
    // A process of somebody else may not be asked, but it is there.
    return error instanceof Error && "code" in error && error.code === "EPERM"
  }
}

/** The first process of a container may leave the dead in the list of processes. */
function isZombie(pid: number): boolean {
  if (process.platform !== "linux") return false
  try {
    return /\) Z /.test(nodeFiles.readFileSync(`/proc/${pid}/stat`, "latin1"))
  } catch {
    return false
  }
}

/** The name under which the system lists a program. */
export function exeNameFor(program: string, platform: NodeJS.Platform = process.platform): string {
  const name = basename(program)
  return platform === "win32" && !name.toLowerCase().endsWith(".exe") ? `${name}.exe` : name
}

function runCommand(program: string, args: readonly string[]): CommandResult {
  const { status, stdout } = spawnSync(program, args, {
    encoding: "utf8",
    timeout: 8000,
    windowsHide: true,
    // `ps` cuts what it prints to the width of the terminal that this process was started in.
    env: { ...process.env, COLUMNS: undefined },
  })
  return { status, stdout: stdout ?? "" }
}
