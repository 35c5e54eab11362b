/*
 * Decides with which jar and switches a Java service starts, and builds the class archive that
 * later starts use. `prepareCds` drops a cache that no longer fits the jar or runtime, then
 * answers with the cached jar or with the shipped one and a queued training. A timer starts the
 * queue, which trains one service at a time: it unpacks the jar, runs it against a scratch
 * database and renames the finished archive into place. Low memory or disk space puts a training
 * off, and a failure is counted in the cache folder. To stop, the backend's signal must be aborted
 * before `cancelled` is called.
 */
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
} from "node:fs"
import { freemem } from "node:os"
import { delimiter, dirname, isAbsolute, join } from "node:path"
import type { BackendPlaces } from "./BackendPlaces.ts"
import { CacheFolder, type CacheOrigin, removeCdsDir } from "./CacheFolder.ts"
import { HelperProcesses } from "./HelperProcesses.ts"
import { type JavaService, platformSwitches } from "./JavaServices.ts"
import type { Log } from "./Launcher.ts"
import { DB_USER, jdbcUrl } from "./PostgresRuntime.ts"
import type { ProcessGuard } from "./ProcessGuard.ts"
import { type DiskStatus, MB } from "./ResourcePolicy.ts"
import { type ScratchPostgres, startScratchPostgres } from "./startScratchPostgres.ts"
import { textOf } from "./textOf.ts"

const CDS_TRAINING_DELAY_MS = 45_000
/**
 * Holds for each helper program by itself, so unpacking and training have seven minutes each.
 */
const CDS_TRAINING_TIMEOUT_MS = 420_000
const CDS_TRAINING_RETRY_MS = 180_000
/**
 * With 180 seconds between tries, a lone training is given up about 12 minutes after its first
 * try: four retries, then the fifth deferral ends it.
 */
const CDS_TRAINING_MAX_DEFERRALS = 5
const CDS_TRAINING_MAX_FAILURES = 3
/**
 * Unset, 0 and text that is no number all fall back to 1200.
 */
const CDS_TRAINING_MIN_FREE_BYTES = (Number(process.env.KELVARIN_CDS_MIN_FREE_MB) || 1200) * MB

/**
 * The functions among these are called when a training is due, not when the cache is constructed,
 * so their answers are current.
 */
export interface StartupCacheParts {
  readonly places: BackendPlaces
  readonly guard: ProcessGuard
  readonly log: Log
  readonly postgresRoot: () => string
  /** Aborted when the backend is stopped. */
  readonly signal: () => AbortSignal
  readonly readDisk: () => DiskStatus
  readonly freeMemory?: () => number
  readonly delayMs?: number
  readonly retryMs?: number
}

interface Training {
  readonly service: JavaService
  /**
   * Taken when the service was prepared. If the jar changes before the training runs, the cache
   * keeps the older fingerprint and the next launch finds it stale.
   */
  readonly origin: CacheOrigin
  deferrals: number
}

/**
 * Makes later starts of the Java services faster: each is trained once in the background, against a database that is
 * thrown away, and its classes are kept the way the runtime has loaded them.
 */
export class StartupCache {
  readonly #parts: StartupCacheParts
  readonly #helperProcesses: HelperProcesses
  #queue: readonly Training[] = []
  #timer: NodeJS.Timeout | undefined
  /**
   * Set from the firing of the timer until the run is over. Together with `#timer` it shows that
   * the queue is already being looked after, which keeps two trainings from running at once.
   */
  #activeRun: Promise<void> | undefined

  constructor(parts: StartupCacheParts) {
    this.#parts = parts
    this.#helperProcesses = new HelperProcesses(parts.guard)
  }

  /** The jar to run and the switches that go with it. Without a cache it is the shipped jar, and a training follows. */
  async prepareCds(
    service: JavaService,
  ): Promise<{ readonly jar: string; readonly cacheSwitches: readonly string[] }> {
    const { name, jar, java } = service
    const { log, places } = this.#parts
    const shipped = { jar, cacheSwitches: [] }
    const cache = new CacheFolder(service)
    // Throws when the jar is missing, before the cache has been touched.
    const origin = { javaBin: java, jarFingerprint: fingerprint(service, places) }
    if (cache.exists && !cache.isFor(origin)) {
      log("info", `[${name}] CDS cache missing/stale (JVM or jar changed) — regenerating`)
      try {
        removeCdsDir(cache.folder)
      } catch (error) {
        log("warn", `[${name}] The old startup cache could not be removed: ${textOf(error)}`)
        // Leaves without queueing, so no training builds on what remains of the stale folder.
        return shipped
      }
    }
    await this.#ensureBaseCdsArchive(java)
    if (cache.isReady) {
      // A session that broke off after renaming its archive may have left its scratch folder
      // behind.
      this.#removeScratch(cache.scratch)
      // The archive was recorded while this unpacked jar ran, and the runtime accepts it only with
      // a matching class path; the shipped jar would not fit.
      return { jar: cache.extractedJar, cacheSwitches: [`-XX:SharedArchiveFile=${cache.archive}`] }
    }
    this.#queueCdsTraining({ service, origin, deferrals: 0 })
    return shipped
  }

  /** Ends what is under way, once the backend's signal has been aborted. */
  async cancelled(): Promise<void> {
    // First nothing new may start, then the running helpers are killed, which makes the current
    // step fail. Waiting for the run lets its `finally` blocks stop the database, remove the
    // scratch folder and release the lock.
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.#queue = []
    this.#helperProcesses.killAll()
    await this.#activeRun
  }

  /** The runtime's own archive, on which the others build; a runtime may come without. */
  async #ensureBaseCdsArchive(java: string): Promise<void> {
    const { log, places } = this.#parts
    const program = locate(java)
    if (!program) return
    // Links are resolved by now: if /usr/bin/java points to /opt/jre/bin/java, this gives /opt/jre
    // and not /usr.
    const home = dirname(dirname(program))
    // The first is its place on Windows.
    const archives = ["bin", "lib"].map(folder => join(home, folder, "server", "classes.jsa"))
    if (archives.some(archive => existsSync(archive))) return
    // Where the runtime may not write, a second try is as vain as the first.
    const tried = join(places.startupCaches, "base-archives-tried")
    // The time makes a replaced runtime count as new. The line break closes the entry; without it,
    // time 100 would be found inside an entry for time 1000.
    const runtime = `${program}:${statSync(program).mtimeMs}\n`
    if (existsSync(tried) && readFileSync(tried, "utf8").includes(runtime)) return
    mkdirSync(places.startupCaches, { recursive: true })
    // Noted before the attempt, so that one which fails or is interrupted isn't repeated at each
    // launch.
    appendFileSync(tried, runtime)
    log("info", "[CDS] Generating base archive for bundled JRE (one-time)…")
    try {
      const dump = { program: java, args: ["-Xshare:dump"], timeoutMs: CDS_TRAINING_TIMEOUT_MS }
      await this.#helperProcesses.runToCompletion({ ...dump, isAwaited: true })
    } catch (error) {
      log("warn", `[CDS] Failed to generate base archive: ${textOf(error)}`)
    }
  }

  #queueCdsTraining(training: Training): void {
    const { delayMs = CDS_TRAINING_DELAY_MS } = this.#parts
    // Looks only at what is waiting. A service whose training is running can be queued again, and
    // that second request ends as soon as it finds the cache ready.
    if (this.#queue.some(({ service }) => service.name === training.service.name)) return
    this.#queue = [...this.#queue, training]
    // A run under way takes the new entry in its own loop, and a pending timer will reach it.
    if (!this.#activeRun && !this.#timer) this.#runQueueIn(delayMs)
  }

  #runQueueIn(milliseconds: number): void {
    this.#timer = setTimeout(() => {
      this.#timer = undefined
      this.#activeRun = this.#runQueuedTraining(this.#parts.signal()).finally(() => {
        this.#activeRun = undefined
      })
    }, milliseconds)
    // The wait for a training must not keep the process alive.
    this.#timer.unref()
  }

  async #runQueuedTraining(signal: AbortSignal): Promise<void> {
    const { log, retryMs = CDS_TRAINING_RETRY_MS } = this.#parts
    while (!signal.aborted) {
      const [training, ...others] = this.#queue
      if (!training) return
      this.#queue = others
      const result = await this.#trainCdsInBackground(training, signal)
      // After an abort, `continue` leads to the loop's condition, which ends the run.
      if (result !== "deferred" || signal.aborted) continue
      training.deferrals++
      // Deferrals 1 to 4 go to the back of the queue and end this run, so the other services wait
      // for the next try as well. The fifth drops the training, and the loop goes on with the next
      // service.
      if (training.deferrals < CDS_TRAINING_MAX_DEFERRALS) {
        this.#queue = [...this.#queue, training]
        this.#runQueueIn(retryMs)
        return
      }
      log("info", `[${training.service.name}] Startup cache postponed to a later launch (memory stayed low)`)
    }
  }

  async #trainCdsInBackground(
    { service, origin }: Training,
    signal: AbortSignal,
  ): Promise<"deferred" | undefined> {
    const { log, readDisk, freeMemory = freemem } = this.#parts
    const tell = (text: string) => log("info", `[${service.name}] ${text}`)
    const cache = new CacheFolder(service)
    // A service that was started again meanwhile has asked twice.
    if (cache.isReady) return undefined
    if (cache.failures >= CDS_TRAINING_MAX_FAILURES) {
      tell(`Startup cache disabled after ${cache.failures} failed attempts`)
      return undefined
    }
    // Memory and disk are checked before the lock is taken, so a deferred training doesn't block
    // another session while it waits.
    if (freeMemory() < CDS_TRAINING_MIN_FREE_BYTES) {
      tell("Startup cache waiting for more free memory")
      return "deferred"
    }
    if (/^(low|critical)$/.test(readDisk().level)) {
      tell("Startup cache waiting for more free disk space")
      return "deferred"
    }
    if (!cache.acquireLock()) {
      tell("Startup cache is already being built by another session")
      return undefined
    }
    const startTime = Date.now()
    try {
      // Noted before the work, so that after a failure the folder still fits the jar and is kept,
      // with the failure count in it.
      cache.noteOrigin(origin)
      tell("Building startup cache in the background (uses the editor's idle time; first launch only)…")
      await this.#train(service, cache, signal)
      cache.failures = 0
      log("ok", `[${service.name}] Startup cache ready — next launch will be faster`)
      log("info", `[PERF] [${service.name}] background CDS build took ${Date.now() - startTime}ms`)
    } catch (error) {
      cache.discardPartialArchive()
      // A training cut short by the backend's stop says nothing about the service, so it isn't
      // counted.
      if (!signal.aborted) {
        cache.failures++
        log(
          "warn",
          `[${service.name}] Startup cache build failed (${textOf(error)}); will retry on a later launch`,
        )
      }
    } finally {
      // Before the unlocking, or another session could begin to use the scratch folder while it is
      // being deleted. A failed removal is only logged, so the lock is released regardless.
      this.#removeScratch(cache.scratch)
      cache.unlock()
    }
    return undefined
  }

  async #train(service: JavaService, cache: CacheFolder, signal: AbortSignal): Promise<void> {
    const { places, log, postgresRoot } = this.#parts
    const { java, jar, environment } = service
    const timeoutMs = CDS_TRAINING_TIMEOUT_MS
    const scratch = (name: string) => join(cache.scratch, name)
    removeCdsDir(cache.scratch)
    for (const name of ["data", "home", "tmp"]) mkdirSync(scratch(name), { recursive: true })
    cache.discardPartialArchive()
    // What an earlier training has left may be half a jar.
    removeCdsDir(cache.extractedFolder)
    // The runtime can't archive classes from jars nested in a Spring Boot jar; unpacking puts the
    // libraries beside a smaller jar.
    const extract = ["-Djarmode=tools", "-jar", jar, "extract", "--destination", cache.extractedFolder]
    await this.#helperProcesses.runToCompletion({ program: java, args: extract, environment, timeoutMs })
    // The stop may fall between two helpers, when there is none to kill. These checks keep the
    // next one from starting afterwards.
    signal.throwIfAborted()
    const postgres = await startScratchPostgres(cache.scratch, {
      root: postgresRoot(),
      templateRoot: places.bundledPostgresRoot,
      helpers: this.#helperProcesses,
      log,
      signal,
    })
    try {
      signal.throwIfAborted()
      // The service starts up to the point where its Spring context is refreshed and then exits;
      // on that exit the runtime writes the classes it has loaded to the partial archive.
      await this.#helperProcesses.runToCompletion({
        program: java,
        args: [
          ...["-Xmx512m", `-Duser.home=${scratch("home")}`, `-Djava.io.tmpdir=${scratch("tmp")}`],
          ...[`-XX:ArchiveClassesAtExit=${cache.partialArchive}`, "-Dspring.context.exit=onRefresh"],
          ...[...platformSwitches(places), ...service.run(cache.extractedJar)],
          ...isolated(service.switches, scratch("data")),
        ],
        environment: { ...environment, ...scratchDatabase(postgres), KELVARIN_BLOBS_DIR: scratch("blobs") },
        logFile: cache.trainingLog,
        timeoutMs,
      })
      signal.throwIfAborted()
    } finally {
      // The server must be gone before the caller deletes the scratch folder that it works in.
      await this.#helperProcesses.killAndWait(postgres.server)
    }
    // A program can exit without error and still have written nothing.
    if (!existsSync(cache.partialArchive)) throw new Error("training produced no archive")
    // Comes last, so the archive has its final name only once it is complete.
    renameSync(cache.partialArchive, cache.archive)
  }

  #removeScratch(folder: string): void {
    try {
      rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 300 })
    } catch (error) {
      this.#parts.log("warn", `Could not remove startup-cache scratch folder ${folder}: ${textOf(error)}`)
    }
  }
}

/** Changes with the jar, and for the ontology server with its libraries. */
function fingerprint({ name, jar }: JavaService, { libraries }: BackendPlaces): string {
  const { mtimeMs, size } = statSync(jar)
  const parts = [mtimeMs, size]
  // A jar changed at 1000 with 50 bytes gives "1000:50"; for Desktop, with one library a.jar of 7
  // bytes, "1000:50:a.jar:7".
  return (name === "Desktop" ? [...parts, lgplLibFingerprint(libraries)] : parts).join(":")
}

function lgplLibFingerprint(folder: string): string {
  try {
    // Sorted, so that the order in which the system lists the folder doesn't make a cache stale.
    const names = readdirSync(folder).sort()
    return names.map(name => `${name}:${statSync(join(folder, name)).size}`).join(",")
  } catch {
    return ""
  }
}

/** The training sees none of the user's data, and chooses a port itself. */
function isolated(switches: readonly string[], dataFolder: string): readonly string[] {
  // The service's own values are taken out first, since Spring joins the values of a repeated
  // option. With /s/data, ["--server.port=8080", "--x=1"] becomes ["--x=1",
  // "--kelvarin.data.dir=/s/data", "--server.port=0"].
  const own = ["--kelvarin.data.dir=", "--server.port="]
  return [
    ...switches.filter(value => !own.some(beginning => value.startsWith(beginning))),
    `--kelvarin.data.dir=${dataFolder}`,
    "--server.port=0",
  ]
}

function scratchDatabase({ port, password }: ScratchPostgres) {
  // Spread after the service's own environment, so these values win over its real database.
  return { KELVARIN_DB_URL: jdbcUrl(port), KELVARIN_DB_USER: DB_USER, KELVARIN_DB_PASSWORD: password }
}

/** The file behind a program's name. */
function locate(program: string): string | undefined {
  // An absolute path is tried as it is, by joining it to an empty folder; a bare name takes the
  // first match along PATH.
  const folders = isAbsolute(program) ? [""] : (process.env.PATH ?? "").split(delimiter)
  const path = folders.map(folder => join(folder, program)).find(candidate => existsSync(candidate))
  return path && realpathSync(path)
}
