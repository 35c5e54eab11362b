import { spawn } from "node:child_process"
import { join } from "node:path"
import type { ServiceLogLevel, ServiceName } from "../../protocol/records.ts"
import { backendMilestones } from "../startPhrases.ts"
import { createRotatingStream } from "./LogHygiene.ts"
import { exeNameFor, type ProcessGuard } from "./ProcessGuard.ts"
import { onceOver } from "./runProgram.ts"
import type { ServiceProcess } from "./ServiceProcess.ts"

/** Output that tells how a start goes on; the splash waits for some of it. */
const PROGRESS_MARKERS = [
  "Started",
  "ERROR",
  "Exception",
  ...backendMilestones,
  "Tomcat started",
  "Exposing",
  "endpoints beneath",
]

const tailLines = 50
const longestLine = 300

export type Log = (level: ServiceLogLevel, text: string) => void

export interface LauncherParts {
  readonly guard: ProcessGuard
  readonly logsFolder: string
  readonly log: Log
  /** Told of every end of a service, with its last lines. */
  readonly onExit: (
    name: ServiceName,
    process: ServiceProcess,
    code: number | null,
    tail: readonly string[],
  ) => void
}

export interface ServiceLaunch {
  readonly program: string
  readonly args: readonly string[]
  readonly environment?: Readonly<Record<string, string>>
  readonly workingFolder?: string
  /** The program that it becomes, where another one starts it. */
  readonly exe?: string
}

/** Starts the backend's services, keeps what they write and tells how they end. */
export class Launcher {
  readonly #parts: LauncherParts
  readonly #running = new Set<ServiceProcess>()

  constructor(parts: LauncherParts) {
    this.#parts = parts
  }

  spawnService(
    name: ServiceName,
    { program, args, environment, workingFolder, exe = program }: ServiceLaunch,
  ): ServiceProcess {
    const { guard, logsFolder, log, onExit } = this.#parts
    log("info", `[${name}] Spawning: ${exe}`)
    const child = spawn(program, args, {
      cwd: workingFolder,
      env: { ...process.env, ...environment },
      stdio: ["ignore", "pipe", "pipe"],
      windowsHide: true,
    })
    const service: ServiceProcess = Object.assign(child, { ready: false, stopping: false })
    guard.register(name, exeNameFor(exe), child)
    this.#running.add(service)
    child.once("exit", () => this.#running.delete(service))

    const file = createRotatingStream(join(logsFolder, logFiles[name]), {
      cannotOpen: error => log("warn", `[${name}] Cannot open log file: ${error.message}`),
    })
    let tail: readonly string[] = []
    const readLines = (chunk: Buffer, source: "out" | "err", tell: (line: string) => void) => {
      file.write(chunk)
      const lines = chunk
        .toString()
        .split("\n")
        .map(line => line.trim())
      for (const line of lines.filter(Boolean)) {
        tail = [...tail, `[${source}] ${line}`].slice(-tailLines)
        tell(line)
      }
    }
    child.stdout.on("data", chunk =>
      readLines(chunk, "out", line => {
        if (PROGRESS_MARKERS.some(marker => line.includes(marker))) log("info", `[${name}] ${line}`)
      }),
    )
    child.stderr.on("data", chunk => readLines(chunk, "err", line => log("warn", `[${name}] ${line}`)))

    child.once("error", error => {
      file.end()
      log("error", `Failed to start ${name}: ${error.message}`)
    })
    onceOver(child, code => {
      file.end()
      if (code) {
        log("error", `${name} exited with code ${code}`)
        for (const line of tail) log("error", `[${name}] ${line.slice(0, longestLine)}`)
      }
      onExit(name, service, code, tail)
    })
    return service
  }

  /** Ends at once whatever still runs. */
  killRest(): void {
    for (const { pid } of this.#running) if (pid) this.#parts.guard.killTree(pid)
  }
}

const logFiles: Readonly<Record<ServiceName, string>> = {
  PostgreSQL: "postgres.log",
  Fuseki: "fuseki.log",
  Desktop: "desktop.log",
  SWRL: "swrl.log",
}
