/*
 * Runs the private database server from preparation to shutdown. startPostgres chooses the
 * programs, compares versions, prepares the cluster and passes on to attemptStartPostgres, which
 * clears a stale lock, sets the password, starts the server and waits for connections. The server
 * is either a child from the launcher or, with administrator rights, one started by pg_ctl;
 * stopPostgres ends both alike. The steps share `root`, which staging may change and so has to
 * settle first, and `process`, which is set only after a successful start.
 */
import { join } from "node:path"
import { startPhrases } from "../startPhrases.ts"
import type { BackendPlaces } from "./BackendPlaces.ts"
import { clearStalePid } from "./clearStalePid.ts"
import { isListening } from "./isListening.ts"
import type { Launcher, LauncherParts, Log } from "./Launcher.ts"
import { PgRefusal, run as runStatement } from "./PgSimpleClient.ts"
import {
  type ElevatedServer,
  isElevatedAdmin,
  needsOwnCopy,
  resetPassword,
  stageRuntime,
  startServer,
  stopServer,
} from "./PostgresElevated.ts"
import {
  applyPassword,
  binPath,
  checkVersion,
  clusterState,
  DB_USER,
  isDllNotFound,
  MISSING_RUNTIME_HINT,
  prepareCluster,
  serverArgs,
} from "./PostgresRuntime.ts"
import { exeNameFor, type ProcessGuard } from "./ProcessGuard.ts"
import { asOrdinaryUser, runProgram } from "./runProgram.ts"
import { earlyEnd, endProcess, hasEnded, type ServiceProcess } from "./ServiceProcess.ts"
import { textOf } from "./textOf.ts"
import { waitUntilAccepting } from "./waitUntilAccepting.ts"

const readyLimitMs = 60_000
const stopLimitMs = 15_000

interface PostgresParts {
  readonly places: BackendPlaces
  readonly guard: ProcessGuard
  readonly launcher: Launcher
  readonly log: Log
  readonly onExit: LauncherParts["onExit"]
}

export interface PostgresSettings {
  readonly port: number
  readonly password: string
  readonly sharedBuffers: string
}

/** The private database server: prepared, started, started again and stopped. */
export class PostgresService {
  /** Set once it accepts connections. */
  process: ServiceProcess | undefined
  readonly #parts: PostgresParts
  /** The programs in use; a copy, once made, serves for the rest of the run. */
  root: string
  #elevated: Promise<boolean> | undefined

  constructor(parts: PostgresParts) {
    this.#parts = parts
    this.root = parts.places.bundledPostgresRoot
  }

  async startPostgres(settings: PostgresSettings, signal: AbortSignal): Promise<void> {
    const { places, log } = this.#parts
    const { cluster, bundledPostgresRoot } = places
    log("info", `${startPhrases.startingDatabase}…`)
    const elevated = await this.#isElevated()
    // Comes before the version check, which reads the version from the programs in `root`.
    if (needsOwnCopy(elevated, bundledPostgresRoot)) await this.#stagePostgres()
    // An unknown version on either side passes, as with a first start. A cluster of 16 under
    // programs of 17 stops here, before anything is written to it.
    const { ok, dataMajor, bundledMajor } = checkVersion(this.root, cluster)
    if (!ok) {
      throw new Error(
        `The local database in ${cluster} was created by PostgreSQL ${dataMajor} but this version of Kelvarin Studio ships PostgreSQL ${bundledMajor}. Your data has not been changed. Please install the Kelvarin Studio version that matches it.`,
      )
    }
    if (clusterState(cluster) !== "present") log("info", "Creating the local database (first start only)…")
    // The installed folder, even when a copy is in use, because stageRuntime leaves the template
    // out.
    const templateRoot = bundledPostgresRoot
    await prepareCluster(this.root, cluster, settings.password, { log, elevated, templateRoot, signal })
    await this.attemptStartPostgres(settings, signal)
    log("ok", `${startPhrases.databaseReady} ${settings.port}`)
  }

  /** Starts the server on its cluster, which is there already. What a failed start leaves is stopped. */
  async attemptStartPostgres(settings: PostgresSettings, signal: AbortSignal): Promise<void> {
    const { places, guard, launcher } = this.#parts
    const { cluster } = places
    const { port, password, sharedBuffers } = settings
    const elevated = await this.#isElevated()
    const program = binPath(this.root, "postgres")
    // A lock counts as held only if its process is this server program, not another one that was
    // given the same number.
    const isServer = (pid: number) => guard.holdsLock(pid, exeNameFor(program))
    // Goes first, because applyPassword runs the server program on the cluster, and that refuses
    // to start beside a lock file.
    await clearStalePid(cluster, { isServer, signal })
    await applyPassword(this.root, cluster, password, { elevated, isServer, signal })
    // With administrator rights applyPassword returns without looking at the signal, so a
    // cancelled start is caught here before a server exists.
    signal.throwIfAborted()

    const args = serverArgs(cluster, port, sharedBuffers)
    const [command, commandArgs] = asOrdinaryUser(program, args)
    // pg_ctl gets the cluster folder separately, so `slice(2)` takes `-D` and its value off the
    // switches.
    const process = elevated
      ? await this.#startElevatedPostgres(settings, args.slice(2))
      : launcher.spawnService("PostgreSQL", { program: command, args: commandArgs, exe: program })
    const hint = (code: number | null) => (isDllNotFound(code) ? `. ${MISSING_RUNTIME_HINT}` : "")
    try {
      await Promise.race([
        waitUntilAccepting(port, readyLimitMs, () => hasEnded(process) || signal.aborted),
        earlyEnd(process, "PostgreSQL", hint),
      ])
      // An abort also ends the wait above; this turns it into the cancellation error.
      signal.throwIfAborted()
      // An open port alone does not prove that this server answers, for another program may have
      // held it already.
      if (!elevated && !isListening(process, port))
        throw new Error(`PostgreSQL: port ${port} belongs to another program`)
    } catch (error) {
      // Passed explicitly, because `this.process` does not hold this server yet.
      await this.stopPostgres(process)
      throw error
    }
    process.ready = true
    this.process = process
  }

  /** A fast shutdown, which ends every session and leaves the cluster clean. */
  async stopPostgres(process = this.process): Promise<void> {
    if (!process) return
    const { places, guard, log } = this.#parts
    const killTree = () => process.pid && guard.killTree(process.pid)
    const askToEnd = async () => {
      // pg_ctl gives up after 12 seconds, inside the 15 of `stopLimitMs`, which leaves about 3 for
      // the fallback below before force is used.
      const stop = ["stop", "-D", places.cluster, "-m", "fast", "-t", "12"]
      const asked = await runProgram(binPath(this.root, "pg_ctl"), stop).catch(() => undefined)
      // A server that has only just begun cannot be found by pg_ctl.
      if (asked?.code === 0 || hasEnded(process)) return
      // The parameter hides Node's global `process`, hence `globalThis`. Windows has no gentle
      // SIGTERM, so there the whole tree is ended.
      if (globalThis.process.platform === "win32") killTree()
      else process.kill("SIGTERM")
    }
    let asking: Promise<void> | undefined
    await endProcess(process, {
      graceMs: stopLimitMs,
      ask: () => {
        asking = askToEnd()
      },
      force: () => {
        log("warn", "PostgreSQL did not stop in time; force-killing")
        killTree()
      },
    })
    // Waits for pg_ctl as well, so that it is not still at work on the cluster when the caller
    // goes on.
    await asking
  }

  #isElevated(): Promise<boolean> {
    // Keeps the promise rather than its result, so callers that overlap share one check.
    this.#elevated ??= isElevatedAdmin()
    return this.#elevated
  }

  async #stagePostgres(): Promise<void> {
    const { places, log } = this.#parts
    const startTime = Date.now()
    try {
      this.root = await stageRuntime(places.bundledPostgresRoot, places.stagedPostgres)
      const seconds = Math.round((Date.now() - startTime) / 1000)
      log("info", `Running PostgreSQL from a copy in the data folder: ${this.root} (ready in ${seconds}s)`)
    } catch (error) {
      // stageRuntime may have deleted an earlier copy before it failed, so `root` must not go on
      // pointing there.
      this.root = places.bundledPostgresRoot
      log(
        "warn",
        `Could not copy PostgreSQL to the data folder (${textOf(error)}); using the installed files`,
      )
    }
  }

  async #startElevatedPostgres(
    { port, password }: PostgresSettings,
    serverOptions: readonly string[],
  ): Promise<ElevatedServer> {
    const { places, guard, log, onExit } = this.#parts
    const { root } = this
    const dataDir = places.cluster
    const logFile = join(places.logs, "postgres.log")
    log("info", "Running with administrator rights: starting PostgreSQL through pg_ctl")
    // Used for the first start and again after a password reset; every start gives a new process,
    // which needs its own registration and exit listener.
    const start = async () => {
      const server = await startServer({ root, dataDir, serverOptions, logFile })
      guard.register("PostgreSQL", exeNameFor(binPath(root, "postgres")), server)
      server.once("exit", code => onExit("PostgreSQL", server, code, []))
      return server
    }
    const server = await start()
    // applyPassword only checks the format with administrator rights, so a real login shows
    // whether the cluster has this password.
    const login = { port, user: DB_USER, password, database: "postgres", sql: "SELECT 1" }
    try {
      await runStatement(login)
      return server
    } catch (error) {
      // Set before the stop, so that the watch reports exit code 0 instead of 1.
      server.stopping = true
      await stopServer(root, dataDir)
      // Only a wrong password can be mended here; anything else is passed on, with the server
      // already stopped.
      if (!(error instanceof PgRefusal && error.isWrongPassword)) throw error
    }
    log("warn", "The database has another password; setting it anew")
    // Starts a temporary server on the same cluster, which is why the first one had to be stopped.
    await resetPassword({ root, dataDir, password, user: DB_USER, serverArgs, logFile })
    return start()
  }
}
