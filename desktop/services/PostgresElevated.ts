/*
 * Handles PostgreSQL for a process with administrator rights: detects those rights, keeps a
 * private copy of the programs and drives the server through pg_ctl. startServer waits for pg_ctl,
 * reads the process id from the cluster folder and wraps it in an ElevatedServer, which polls that
 * id; stopServer is its counterpart. Creating the database and resetting a password share
 * runOnTemporaryServer, which starts a server on a free port, runs one statement and stops it. The
 * cluster must have no other server while they run.
 */
import { EventEmitter } from "node:events"
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs"
import { cp } from "node:fs/promises"
import { createServer } from "node:net"
import { basename, dirname, join } from "node:path"
import { buildBeside } from "./buildBeside.ts"
import { run as runStatement } from "./PgSimpleClient.ts"
import { isAlive } from "./ProcessGuard.ts"
import { type ProgramRun, type RunOptions, runProgram } from "./runProgram.ts"

/*
 * PostgreSQL's server refuses to run with administrator rights. On Windows pg_ctl gives them up for it, so there the
 * server is started, stopped and given its database through pg_ctl alone.
 */

const pollMs = 1500
/** Tells which installed programs a copy was made from. */
const STAGE_MARKER = ".staged-from"

interface ElevationQuestion {
  readonly environment?: NodeJS.ProcessEnv
  readonly platform?: NodeJS.Platform
  readonly run?: typeof runProgram
}

/** Whether this process has administrator rights; `KELVARIN_FORCE_ADMIN_PATH` acts as if, on any system. */
export async function isElevatedAdmin({
  environment = process.env,
  platform = process.platform,
  run = runProgram,
}: ElevationQuestion = {}): Promise<boolean> {
  if (environment.KELVARIN_FORCE_ADMIN_PATH === "1") return true
  if (platform !== "win32") return false
  // A rejected run becomes code null, which no check below takes for success: whoami then gives
  // way to PowerShell, and a failed PowerShell answers false.
  const ask = (program: string, args: readonly string[], timeoutMs: number) =>
    run(program, args, { timeoutMs }).catch((): ProgramRun => ({ code: null, output: "" }))
  const groups = await ask("whoami.exe", ["/groups"], 10_000)
  if (groups.code === 0) return isHighIntegrity(groups.output)
  const question =
    "([Security.Principal.WindowsPrincipal][Security.Principal.WindowsIdentity]::GetCurrent()).IsInRole([Security.Principal.WindowsBuiltInRole]::Administrator)"
  const role = await ask("powershell.exe", ["-NoProfile", "-NonInteractive", "-Command", question], 20_000)
  return role.code === 0 && /true/i.test(role.output)
}

/**
 * Searches for the security identifiers of high and system integrity, which read the same in every
 * display language.
 */
export function isHighIntegrity(groups: string): boolean {
  return /\bS-1-16-(12288|16384)\b/.test(groups)
}

/**
 * Compares whole path segments: `C:\Program Files\WindowsApps\App` matches, `C:\WindowsAppsOld`
 * does not.
 */
export function isInsideStorePackage(folder: string, platform: NodeJS.Platform = process.platform): boolean {
  return platform === "win32" && folder.split(/[\\/]/).some(name => name.toLowerCase() === "windowsapps")
}

/** From a store package the programs cannot be started in every way that is needed. */
export function needsOwnCopy(elevated: boolean, root: string): boolean {
  return elevated || isInsideStorePackage(root)
}

/** Copies the installed programs, unless the copy is still theirs. */
export async function stageRuntime(root: string, staged: string): Promise<string> {
  const server = join("bin", process.platform === "win32" ? "postgres.exe" : "postgres")
  const { size, mtimeMs } = statSync(join(root, server))
  // A moved installation or a changed server program asks for a new copy. Root `/opt/pg`, size
  // 9000 and time 1700.6 give `/opt/pg|9000|1701`.
  const fingerprint = [root, size, Math.round(mtimeMs)].join("|")
  const marker = join(staged, STAGE_MARKER)
  const isCurrent = existsSync(marker) && readFileSync(marker, "utf8") === fingerprint
  if (isCurrent && existsSync(join(staged, server))) return staged
  rmSync(staged, { recursive: true, force: true, maxRetries: 10 })
  await buildBeside(staged, async partial => {
    await cp(root, partial, {
      recursive: true,
      verbatimSymlinks: true,
      // Refusing the folder leaves out all that is in it. PostgresService reads the template from
      // the installed programs, so the copy can do without.
      filter: path => basename(path) !== "cluster-template",
    })
    // Written last, so a copy that broke off has no marker and is made again.
    writeFileSync(join(partial, STAGE_MARKER), fingerprint)
  })
  return staged
}

interface ServerStart {
  readonly root: string
  readonly dataDir: string
  /** The server's switches without the cluster folder. */
  readonly serverOptions: readonly string[]
  readonly logFile: string
  readonly timeoutSeconds?: number
}

export async function startServer(start: ServerStart): Promise<ElevatedServer> {
  const { root, dataDir, serverOptions, logFile, timeoutSeconds = 60 } = start
  mkdirSync(dirname(logFile), { recursive: true })
  // The outer limit is 30 seconds longer than pg_ctl's own (60 gives 90,000 ms), so that pg_ctl
  // gives up first and its message survives. The switches travel as one string; a value with
  // spaces needs its own quotes.
  const { code, output } = await runPgCtl(
    root,
    [
      ...["start", "-D", dataDir, "-l", logFile, "-w", "-t", String(timeoutSeconds)],
      ...["-o", serverOptions.join(" ")],
    ],
    { timeoutMs: (timeoutSeconds + 30) * 1000 },
  )
  if (code !== 0) {
    const lines = output.split("\n").map(line => line.trim())
    const tail = lines.filter(Boolean).slice(-4).join(" | ").slice(0, 400)
    throw new Error(`PostgreSQL did not start through pg_ctl (exit ${code}): ${tail}`)
  }
  const [firstLine = ""] = readFileSync(join(dataDir, "postmaster.pid"), "utf8").split("\n")
  // An empty line would turn into process 0, and on POSIX a signal to 0 reaches the caller's own
  // process group.
  if (!/^\d+$/.test(firstLine.trim())) {
    throw new Error("PostgreSQL started but its process id could not be read")
  }
  return new ElevatedServer(Number(firstLine))
}

/**
 * The exit code is not looked at, so this also resolves when the server is already gone.
 */
export async function stopServer(root: string, dataDir: string): Promise<void> {
  await runPgCtl(root, ["stop", "-D", dataDir, "-m", "fast", "-w", "-t", "30"], { timeoutMs: 60_000 })
}

function runPgCtl(root: string, args: readonly string[], options: RunOptions): Promise<ProgramRun> {
  const program = join(root, "bin", process.platform === "win32" ? "pg_ctl.exe" : "pg_ctl")
  return runProgram(program, args, options)
}

interface DatabaseLogin {
  readonly user: string
  readonly password: string
}

interface TemporaryServer extends DatabaseLogin {
  readonly root: string
  readonly dataDir: string
  /**
   * A function, because the port is known only once runOnTemporaryServer has chosen it.
   */
  readonly serverArgs: (dataDir: string, port: number, sharedBuffers: string) => readonly string[]
  readonly logFile: string
}

export function createDatabase(options: TemporaryServer & { readonly database: string }): Promise<void> {
  // Both names go in unquoted and must be plain identifiers.
  return runOnTemporaryServer(options, `CREATE DATABASE ${options.database} OWNER ${options.user}`)
}

/** Gives the user a new password when the old one is lost: for a moment the server lets them in without. */
export async function resetPassword(options: TemporaryServer): Promise<void> {
  const { user, password, dataDir } = options
  const trust = join(dirname(dataDir), "password-reset.hba")
  // This one line is the whole rule set while the server runs: other users, databases and
  // addresses match nothing and are refused.
  writeFileSync(trust, `host postgres ${user} 127.0.0.1/32 trust\n`, { mode: 0o600 })
  try {
    // The password is not escaped here. PostgresService sends it through the format check of
    // applyPassword first, which runs with administrator rights too.
    await runOnTemporaryServer(options, `ALTER USER ${user} PASSWORD '${password}'`, trust)
  } finally {
    rmSync(trust, { force: true })
  }
}

async function runOnTemporaryServer(options: TemporaryServer, sql: string, trust?: string): Promise<void> {
  const { root, dataDir, user, password, serverArgs, logFile } = options
  const port = await freePort()
  // Drops `-D` and the folder, which startServer hands to pg_ctl itself.
  const serverOptions = serverArgs(dataDir, port, "64MB").slice(2)
  // With a trust file, the panic level keeps a failed statement, and the password in it, out of
  // the log. The inner quotes hold a path with spaces together.
  await startServer({
    root,
    dataDir,
    logFile,
    serverOptions: trust
      ? [...serverOptions, "-c", "log_min_error_statement=panic", "-c", `"hba_file=${trust}"`]
      : serverOptions,
  })
  try {
    await runStatement({ port, user, password, database: "postgres", sql, allowTrust: trust !== undefined })
  } finally {
    await stopServer(root, dataDir)
  }
}

/** A port that the system has just given out. */
export function freePort(): Promise<number> {
  return new Promise((resolve, reject) => {
    const server = createServer()
    server.once("error", reject).listen(0, "127.0.0.1", () => {
      // Read before closing, since a closed server has no address.
      const address = server.address()
      server.close(() =>
        typeof address === "object" && address ? resolve(address.port) : reject(new Error("No free port")),
      )
    })
  })
}

/** A server that pg_ctl has started: no child of this process, but watched so that it can be treated as one. */
export class ElevatedServer extends EventEmitter<{ exit: [code: number]; error: [Error] }> {
  readonly pid: number
  exitCode: number | null = null
  readonly signalCode = null
  killed = false
  ready = false
  /** Set by whoever begins to stop it. */
  stopping = false

  constructor(pid: number) {
    super()
    this.pid = pid
    const poll = setInterval(() => {
      if (isAlive(pid)) return
      clearInterval(poll)
      // Only a parent learns the real exit code, so this one is made up: 0 if `stopping` was set
      // beforehand, otherwise 1. An exit is noticed up to 1.5 seconds late.
      this.exitCode = this.stopping ? 0 : 1
      this.emit("exit", this.exitCode)
    }, pollMs)
    // The watch alone must not keep this process running.
    poll.unref()
  }

  kill(signal: NodeJS.Signals = "SIGTERM"): boolean {
    this.killed = true
    try {
      return process.kill(this.pid, signal)
    } catch {
      // The process is gone or may not be signalled; `killed` stays true all the same.
      return false
    }
  }
}
