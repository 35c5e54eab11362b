/*
 * Supervises the local backend: it picks ports, starts the database and the Java services in the
 * order they depend on each other, and ends them in reverse. One abort controller per run connects
 * everything; stopping aborts it, which cancels starts under way and makes later process exits
 * count as intended. Unexpected exits of ready services become events for the user and, within a
 * shared restart budget, a restart. A timer stops services nobody uses and watches the disk.
 * Secrets must be set before a start, and ports are final only once it has finished.
 */
import { randomBytes } from "node:crypto"
import { totalmem } from "node:os"
import type { RunningService, ServiceEvent, ServiceStatus } from "../../protocol/records.ts"
import type { Supervisor } from "../main/Backend.ts"
import {
  type BackendPlaces,
  backendPlaces,
  ensureDirs,
  hasOwnServer,
  prepareHygiene,
  validateBackendBundles,
} from "./BackendPlaces.ts"
import { type BackendPorts, DEFAULT_PORTS, replaceTakenPort, resolveAllPorts } from "./BackendPorts.ts"
import type { GeneratedSecrets } from "./DesktopSecrets.ts"
import { ontologyServerParts, ruleServiceParts, type Supervision, tripleStoreParts } from "./JavaProcesses.ts"
import { type JavaSettings, platformSwitches } from "./JavaServices.ts"
import { Launcher, type LauncherParts, type Log } from "./Launcher.ts"
import { PostgresService, type PostgresSettings } from "./PostgresService.ts"
import type { ProcessGuard } from "./ProcessGuard.ts"
import type { ProxiedServices } from "./ProxyServer.ts"
import {
  classifyExit,
  computeBudget,
  type DiskStatus,
  diskMessage,
  diskStatus,
  freeBytes,
  GB,
  IdleTracker,
  idleMsFromEnv,
  jvmSafetyFlags,
  MB,
  postgresSharedBuffers,
  RestartBudget,
  SERVICE_LABELS,
} from "./ResourcePolicy.ts"
import { endProcess, isRunning, type ServiceProcess } from "./ServiceProcess.ts"
import { StartupCache } from "./StartupCache.ts"
import { SupervisedService } from "./SupervisedService.ts"
import { textOf } from "./textOf.ts"

/** The ontology server has nothing to finish when the start has failed. */
const failedStartGraceMs = 4000
/**
 * A service may outlive its idle limit by up to one tick: with 30 minutes it is stopped between
 * minute 30 and 31.
 */
const idleTickMs = 60_000
/** In ticks of the idle watcher. */
const diskWatchPeriod = 10

export interface SupervisorOptions {
  readonly userData: string
  /** The programs that come with the application. */
  readonly backendFolder: string
  readonly guard: ProcessGuard
  /**
   * Called anew whenever Java settings are built, so a service started later gets the origins
   * valid at that moment.
   */
  readonly allowedOrigins: () => readonly string[]
  /** Moves the preferred ports, for copies that run side by side. */
  readonly portOffset?: number
  /**
   * Stands in for process.env when the idle time and the switches for lazy starts and heap dumps
   * are read.
   */
  readonly environment?: NodeJS.ProcessEnv
  /** Reads how much space the folder's disk has. */
  readonly readDisk?: typeof diskStatus
}

/** Starts the local backend, keeps it healthy and ends it. */
export class ServiceManager implements Supervisor, ProxiedServices {
  /** Tells this launch's page from any other program. */
  readonly DESKTOP_LAUNCH_KEY = randomBytes(32).toString("hex")
  /** The Java runtime that was found. */
  javaBin = "java"

  readonly #options: SupervisorOptions
  readonly #environment: NodeJS.ProcessEnv
  readonly #places: BackendPlaces
  readonly #launcher: Launcher
  readonly #cache: StartupCache
  readonly #postgres: PostgresService
  readonly #desktop: SupervisedService
  readonly #fuseki: SupervisedService
  readonly #swrl: SupervisedService
  readonly #idle: IdleTracker
  /**
   * One budget for PostgreSQL and Desktop together: two restarts within ten minutes in all, not
   * two for each.
   */
  readonly #restarts = new RestartBudget()
  readonly #budget = computeBudget(totalmem())

  /**
   * Replaced as a whole when ports are resolved or one is left, so read it afresh instead of
   * keeping a copy.
   */
  #ports = DEFAULT_PORTS
  #secrets: GeneratedSecrets | undefined
  /** Aborted by the stop, with which every start under way ends. */
  #run = new AbortController()
  /**
   * Kept so that stopAll can wait until a cancelled start has really come to its end.
   */
  #starting: Promise<void> | undefined
  #restartingPostgres: Promise<void> | undefined
  /**
   * True once startAll has finished. From then on the ports of PostgreSQL and Desktop must not
   * move.
   */
  #isStarted = false
  #heapDumps = false
  /**
   * Separates a stop for idleness from other reasons for not running; only then does
   * resumeAfterIdle start Fuseki again.
   */
  #isFusekiStoppedForIdleness = false
  /**
   * Holds back further disk warnings until a check has found enough space again.
   */
  #isDiskWarningGiven = false
  #idleWatcher: NodeJS.Timeout | undefined
  #logCallback: Log | undefined
  #eventCallback: ((event: ServiceEvent) => void) | undefined

  /**
   * The parts get functions instead of values for whatever changes later, such as the abort
   * signal, the ports and the secrets. The log and exit handlers are fields, which are initialized
   * before this body runs, so they can be handed on here.
   */
  constructor(options: SupervisorOptions) {
    const { userData, backendFolder, guard, environment = process.env } = options
    this.#options = options
    this.#environment = environment
    this.#places = backendPlaces(userData, backendFolder)
    this.#idle = new IdleTracker(idleMsFromEnv(environment))
    const log = this.#log
    this.#launcher = new Launcher({
      guard,
      log,
      logsFolder: this.#places.logs,
      onExit: this.#handleChildExit,
    })
    this.#cache = new StartupCache({
      places: this.#places,
      guard,
      log,
      // Has to be a function, because the database service is created only after the cache.
      postgresRoot: () => this.#postgres.root,
      signal: () => this.#run.signal,
      readDisk: () => this.#readDisk(),
    })
    this.#postgres = new PostgresService({
      places: this.#places,
      guard,
      launcher: this.#launcher,
      log,
      onExit: this.#handleChildExit,
    })
    const supervision: Supervision = {
      log,
      guard,
      launcher: this.#launcher,
      cache: this.#cache,
      // Built again at each call, so a retry sees a port that was replaced in the meantime.
      settings: () => this.#javaSettings,
      signal: () => this.#run.signal,
      stopProcess: (process, name, graceMs) => this.#stopProcess(process, name, graceMs),
      leavePort: service => this.#leavePort(service),
    }
    this.#desktop = new SupervisedService(ontologyServerParts(supervision))
    this.#fuseki = new SupervisedService(tripleStoreParts(supervision))
    this.#swrl = new SupervisedService(ruleServiceParts(supervision))
  }

  get POSTGRES_PORT(): number {
    return this.#ports.postgres
  }
  get FUSEKI_PORT(): number {
    return this.#ports.fuseki
  }
  get DESKTOP_PORT(): number {
    return this.#ports.desktop
  }
  /** The ontology server also answers for accounts and editor. */
  get AUTH_PORT(): number {
    return this.#ports.desktop
  }
  get EDITOR_PORT(): number {
    return this.#ports.desktop
  }
  get SWRL_PORT(): number {
    return this.#ports.swrl
  }
  get PROXY_PORT(): number {
    return this.#ports.proxy
  }

  /**
   * Holds a single callback; a later call replaces the earlier one. The same goes for
   * onServiceEvent.
   */
  onLog(callback: Log): void {
    this.#logCallback = callback
  }

  onServiceEvent(callback: (event: ServiceEvent) => void): void {
    this.#eventCallback = callback
  }

  /**
   * Must come before startAll, since building the settings of a service throws without secrets.
   */
  setDesktopSecrets(secrets: GeneratedSecrets): void {
    this.#secrets = secrets
  }

  status(): ServiceStatus {
    return {
      postgres: isRunning(this.#postgres.process),
      fuseki: this.#fuseki.isRunning,
      desktop: this.#desktop.isRunning,
      swrl: this.#swrl.isRunning,
    }
  }

  /**
   * An aborted controller cannot be used again, so each start gets a new one. The promise is
   * stored before it is returned, which lets a stop that follows at once wait for it.
   */
  startAll(): Promise<void> {
    this.#run = new AbortController()
    this.#isStarted = false
    this.#starting = this.#startAll(this.#run.signal)
    return this.#starting
  }

  async #startAll(signal: AbortSignal): Promise<void> {
    const { guard } = this.#options
    ensureDirs(this.#places)
    prepareHygiene(this.#places, this.#log)
    // Space for one dump of one and a half times the backend's heap, with 2 GB to spare. With 16
    // GB of memory the heap is 4416 MB, so more than 6624 + 2048 = 8672 MB must be free.
    const roomForDumps = this.#budget.backendMb * 1.5 * MB + 2 * GB
    // Dumps need the explicit switch; an unreadable disk counts as having no free space and turns
    // them off.
    this.#heapDumps =
      this.#environment.KELVARIN_HEAP_DUMP === "1" && (freeBytes(this.#places.data) ?? 0) > roomForDumps
    // Comes before the ports are chosen, because a leftover process may still hold one of them.
    for (const { name, pid } of guard.reapStale().reaped) {
      this.#log(
        "warn",
        `Stopped leftover ${name} (pid ${pid}) from an earlier run that did not close cleanly`,
      )
    }
    const disk = this.#readDisk()
    // Our own server lets people read and export on a full disk, too.
    const level = hasOwnServer(this.#places) && disk.level === "critical" ? "low" : disk.level
    // Gives up before any service is started, so nothing has to be undone.
    if (level === "critical") throw new Error(diskMessage(disk))
    // The adjusted level is passed on, otherwise a full disk would get the text that the
    // application cannot start.
    if (level === "low") this.#warnAboutDisk(diskMessage({ ...disk, level }))
    this.#startIdleWatcher()
    validateBackendBundles(this.#places)
    this.#ports = await resolveAllPorts(this.#options.portOffset, this.#log)
    // A stop may have come while the ports were being resolved; without this check a service would
    // start after it.
    signal.throwIfAborted()
    if (hasOwnServer(this.#places)) await this.#desktop.ensure()
    else await this.#startWithDatabase(signal)
    signal.throwIfAborted()
    this.#isStarted = true
  }

  /** A backend of several services, which the installation's folder then holds. */
  async #startWithDatabase(signal: AbortSignal): Promise<void> {
    // The database comes first and is awaited, so a failure here ends the start before any Java
    // service is launched.
    await this.#startPostgres(signal)
    signal.throwIfAborted()

    if (this.#isLazy("KELVARIN_LAZY_FUSEKI")) {
      this.#log("info", "Fuseki deferred (OWLAPI-first desktop — starts when SPARQL/graph needs it)")
    } else await this.ensureFuseki()

    if (this.#isLazy("KELVARIN_LAZY_SWRL")) {
      await this.#desktop.ensure()
      this.#log("info", "SWRL reasoner deferred — starts on the first /api/swrl/** request")
    } else {
      // Promise.all rejects at the first failure while the other service may still be starting.
      // Both are therefore stopped before the error goes on, so that neither is left behind.
      await Promise.all([this.#desktop.ensure(), this.ensureSwrl()]).catch(async error => {
        await Promise.all([this.#desktop.stop(failedStartGraceMs), this.#swrl.stop()])
        throw error
      })
    }
  }

  async #startPostgres(signal: AbortSignal): Promise<void> {
    // Tries again as long as the failure can be answered with another port; otherwise the original
    // error is thrown. The settings are read in each round and so carry the new port.
    for (;;) {
      try {
        // The await is needed: a bare return would let the rejection pass by this catch.
        return await this.#postgres.startPostgres(this.#postgresSettings, signal)
      } catch (error) {
        if (!(await this.#leavePort("postgres"))) throw error
      }
    }
  }

  /** Once the backend runs, others know the ports of what it always needs. Whoever wants the rest is told its port each time. */
  async #leavePort(service: keyof BackendPorts): Promise<boolean> {
    // Callers repeat their start when this gives true, so false after a stop also ends their
    // retries.
    if (this.#run.signal.aborted || (this.#isStarted && service !== "swrl" && service !== "fuseki"))
      return false
    const ports = await replaceTakenPort(this.#ports, service, this.#log)
    this.#ports = ports ?? this.#ports
    return ports !== undefined
  }

  /** Ends when everything has: the services first that need the others. */
  async stopAll(): Promise<void> {
    // Comes first: it cancels starts under way and tells the exit handler that the ends that
    // follow are wanted.
    this.#run.abort(new Error("Startup cancelled"))
    clearInterval(this.#idleWatcher)
    await this.#cache.cancelled()
    const services = [this.#swrl, this.#desktop, this.#fuseki]
    // One at a time, so that Fuseki is still there while SWRL and Desktop finish, and the database
    // outlasts all three.
    for (const service of services) await service.stop()
    await this.#postgres.stopPostgres()
    // A cancelled start rejects, which is expected here; what matters is that none is still
    // running when the stop returns.
    await Promise.allSettled([
      this.#starting,
      this.#restartingPostgres,
      ...services.map(service => service.settled()),
    ])
    // Cleared only after the starts have settled, as one of them might otherwise set it again.
    this.#postgres.process = undefined
    this.#launcher.killRest()
  }

  /** For every way out that cannot wait. Nothing may start again while the process is still ending. */
  killAllSync(): readonly number[] {
    // Without the abort, the exit handler would take the killed services for crashes and start
    // them again.
    this.#run.abort(new Error("Startup cancelled"))
    return this.#options.guard.killAllSync()
  }

  async ensureFuseki(): Promise<RunningService> {
    await this.#fuseki.ensure()
    const running = this.#fuseki.isRunning
    // Reached only if the start did not fail. After a failure the mark stays, and the next
    // resumeAfterIdle tries again.
    this.#isFusekiStoppedForIdleness = false
    // The idle time begins anew with each call, even when the service was already running.
    if (running) this.#idle.track("Fuseki")
    // Read after the start, which may have moved the service to another port.
    return { running, port: this.#ports.fuseki }
  }

  /** Triple store and rule service may be missing from an installation; they are not running then. */
  async ensureSwrl(): Promise<RunningService> {
    await this.#swrl.ensure()
    const running = this.#swrl.isRunning
    if (running) this.#idle.track("SWRL")
    return { running, port: this.#ports.swrl }
  }

  /** Brings back what was stopped only because nobody used it. */
  async resumeAfterIdle(): Promise<void> {
    if (!this.#isFusekiStoppedForIdleness || this.#run.signal.aborted) return
    // A failure is logged and not passed on, so the caller can continue without the triple store.
    try {
      await this.ensureFuseki()
    } catch (error) {
      this.#log("warn", `Could not restart Fuseki after idle stop: ${textOf(error)}`)
    }
  }

  /**
   * Any activity keeps Fuseki alive, but SWRL only when it was used itself. Services that are not
   * tracked are left alone.
   */
  noteActivity({ swrl }: { readonly swrl: boolean }): void {
    this.#idle.touch("Fuseki")
    if (swrl) this.#idle.touch("SWRL")
  }

  /**
   * Each call needs its endRequest, even when the request fails; while one is open, no service
   * counts as idle.
   */
  beginRequest(): void {
    this.#idle.begin()
  }

  endRequest(): void {
    this.#idle.end()
  }

  /** Ends a Java service: on Windows at once, elsewhere with time to finish what it writes. */
  #stopProcess(service: ServiceProcess, name: string, graceMs: number): Promise<void> {
    // Does nothing when the process has no pid, as after a failed spawn.
    const killTree = () => service.pid && this.#options.guard.killTree(service.pid)
    return endProcess(service, {
      graceMs,
      // Windows has no SIGTERM that a process could handle, so the whole tree is ended there right
      // away.
      ask: () => (process.platform === "win32" ? killTree() : service.kill("SIGTERM")),
      force: () => {
        this.#log("warn", `${name} did not stop in time; force-killing`)
        killTree()
      },
    })
  }

  readonly #handleChildExit: LauncherParts["onExit"] = (name, service, code, tail) => {
    // Whoever starts or stops a service deals with its end.
    if (this.#run.signal.aborted || service.stopping || !service.ready) return
    const isRestartable = name === "PostgreSQL" || name === "Desktop"
    // The budget is asked only for services that restart by themselves, because asking uses up a
    // grant. Fuseki and SWRL come back with their next use.
    const recovery = !isRestartable ? "lazy" : this.#restarts.tryTake() ? "restart" : "none"
    const exit = classifyExit(name, code, tail, false, recovery)
    // Stops were sorted out above, so this is an exit with code 0: it is logged, but neither
    // reported nor followed by a restart.
    if (!exit) {
      this.#log("warn", `${name} has ended by itself`)
      return
    }
    const { message, outOfMemory } = exit
    // Sent before the restart begins, so the user hears of the end before "running again".
    this.#emitEvent({ kind: "died", service: name, message, outOfMemory })
    if (isRestartable && recovery === "restart") void this.#restartService(name)
  }

  async #restartService(service: "PostgreSQL" | "Desktop"): Promise<void> {
    // Taken once at the beginning, because a later startAll replaces the controller and this
    // restart belongs to the old run.
    const { signal } = this.#run
    const label = SERVICE_LABELS[service]
    try {
      if (service === "Desktop") await this.#desktop.ensure()
      else {
        // Makes one attempt on the same port, as the running services already know it. The promise
        // is stored for stopAll to wait on.
        this.#restartingPostgres = this.#postgres.attemptStartPostgres(this.#postgresSettings, signal)
        await this.#restartingPostgres
      }
      if (!signal.aborted)
        this.#emitEvent({ kind: "restarted", service, message: `${label} is running again.` })
    } catch (error) {
      // A restart that was cancelled by the stop is no failure worth telling.
      if (signal.aborted) return
      const message = `${label} could not be restarted (${textOf(error)}). Please close and reopen Kelvarin Studio.`
      this.#emitEvent({ kind: "restart-failed", service, message })
    }
  }

  #startIdleWatcher(): void {
    // Starting again replaces the old timer; two of them would count and check twice.
    clearInterval(this.#idleWatcher)
    let ticks = 0
    this.#idleWatcher = setInterval(() => {
      ticks++
      for (const name of this.#idle.due()) this.#stopIdle(name)
      if (ticks % diskWatchPeriod === 0) this.#checkDiskPeriodically()
    }, idleTickMs)
    // The timer alone must not keep the application's process alive.
    this.#idleWatcher.unref()
  }

  #stopIdle(name: string): void {
    const service = name === "Fuseki" ? this.#fuseki : this.#swrl
    // It has died since, and somebody needs it again.
    if (service.isStarting) return
    // Otherwise each later tick would find the service due and stop it again.
    this.#idle.untrack(name)
    if (name === "Fuseki") this.#isFusekiStoppedForIdleness = true
    const what = name === "Fuseki" ? "Fuseki" : "the SWRL reasoner"
    this.#log("info", `Stopping ${what} after a long idle period to free memory; it restarts when needed`)
    // Not awaited, as the timer has nobody to report to; the status shows the service as stopped
    // meanwhile.
    void service.stop()
  }

  /**
   * Warns once per shortage. An unreadable disk neither warns nor resets the mark, so a short
   * reading failure does not repeat the warning.
   */
  #checkDiskPeriodically(): void {
    const disk = this.#readDisk()
    if (disk.level === "ok") this.#isDiskWarningGiven = false
    else if (disk.level !== "unknown" && !this.#isDiskWarningGiven)
      // Nothing has to start any more.
      this.#warnAboutDisk(diskMessage({ ...disk, level: "low" }))
  }

  #readDisk(): DiskStatus {
    const { readDisk = diskStatus } = this.#options
    return readDisk(this.#places.data)
  }

  #warnAboutDisk(message: string): void {
    this.#isDiskWarningGiven = true
    this.#emitEvent({ kind: "low-disk", service: "Disk", message })
  }

  /**
   * Lazy is the default: an unset variable or any value other than "0" defers the service.
   */
  #isLazy(variable: "KELVARIN_LAZY_FUSEKI" | "KELVARIN_LAZY_SWRL"): boolean {
    return this.#environment[variable] !== "0"
  }

  #requireDesktopSecrets(): GeneratedSecrets {
    const secrets = this.#secrets
    if (!secrets?.jwtSecret || !secrets.adminPassword) {
      throw new Error("Desktop secrets must be loaded before the services start")
    }
    return secrets
  }

  /**
   * A getter, so each attempt takes the current port. The buffers are a text such as "256MB", the
   * value at 16 GB of memory.
   */
  get #postgresSettings(): PostgresSettings {
    return {
      port: this.#ports.postgres,
      password: this.#requireDesktopSecrets().dbPassword,
      sharedBuffers: postgresSharedBuffers(this.#budget),
    }
  }

  /**
   * Put together for each launch from the current ports, secrets and Java path; changes to them
   * reach a running service only when it starts again.
   */
  get #javaSettings(): JavaSettings {
    const { diagnostics, tmp } = this.#places
    return {
      places: this.#places,
      ports: this.#ports,
      secrets: this.#requireDesktopSecrets(),
      launchKey: this.DESKTOP_LAUNCH_KEY,
      allowedOrigins: this.#options.allowedOrigins(),
      budget: this.#budget,
      java: this.javaBin,
      commonSwitches: [
        ...jvmSafetyFlags(diagnostics, tmp, this.#heapDumps),
        ...platformSwitches(this.#places),
      ],
    }
  }

  /**
   * An arrow function in a field, so it can be handed to the parts and still find this instance.
   * Whatever is logged also lands on the console, so no secret may be passed in.
   */
  readonly #log: Log = (level, text) => {
    console.log(`[${level.toUpperCase()}] ${text}`)
    this.#logCallback?.(level, text)
  }

  #emitEvent(event: ServiceEvent): void {
    this.#log(event.kind === "restarted" ? "info" : "warn", event.message)
    // An error in the callback must not break the caller, which may be about to restart a service.
    try {
      this.#eventCallback?.(event)
    } catch (error) {
      console.error("The incident could not be shown:", error)
    }
  }
}
