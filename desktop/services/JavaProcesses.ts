/*
 * Builds the steps to launch, await and end the ontology server, the rule service and the triple
 * store, and to leave their ports. The process that a launch gives is handed to untilReady, which
 * polls its address over HTTP and then checks that this very process holds the port. Settings and
 * the stop signal are read through functions at each step. A launch from a jar checks the signal
 * just before it spawns, so that a stopped backend gets no new process.
 */
import { existsSync } from "node:fs"
import { startPhrases } from "../startPhrases.ts"
import { hasOwnServer } from "./BackendPlaces.ts"
import type { BackendPorts } from "./BackendPorts.ts"
import { isListening } from "./isListening.ts"
import {
  type JavaService,
  type JavaSettings,
  localAddress,
  ontologyServer,
  ruleService,
  serviceCommandLine,
} from "./JavaServices.ts"
import type { Launcher, Log } from "./Launcher.ts"
import { ownServerLaunch } from "./ownServer.ts"
import { exeNameFor, type ProcessGuard } from "./ProcessGuard.ts"
import { earlyEnd, hasEnded, type ServiceProcess } from "./ServiceProcess.ts"
import type { StartupCache } from "./StartupCache.ts"
import type { ServiceParts } from "./SupervisedService.ts"
import { clearDatabaseLocks, tripleStoreLaunch, writeConfiguration } from "./TripleStore.ts"
import { waitForHttp } from "./waitForHttp.ts"

const STARTUP_HEALTH_TIMEOUT_MS = 300_000
const pingTimeoutMs = 45_000
const heartbeatMs = 3000

/**
 * Settings and signal are functions so that each step sees their current values; keep a result no
 * longer than one step.
 */
export interface Supervision {
  readonly log: Log
  readonly guard: ProcessGuard
  readonly launcher: Launcher
  readonly cache: StartupCache
  readonly settings: () => JavaSettings
  /** Aborted when the backend is stopped. */
  readonly signal: () => AbortSignal
  readonly stopProcess: (process: ServiceProcess, name: string, graceMs: number) => Promise<void>
  readonly leavePort: (service: keyof BackendPorts) => Promise<boolean>
}

export function ontologyServerParts(supervision: Supervision): ServiceParts {
  const { log, settings, signal, stopProcess } = supervision
  return {
    async launch() {
      log("info", `${startPhrases.startingBackend} (auth + editor + plugin)…`)
      // A server of the user's own takes the place of the jar and goes around the start-up cache.
      if (hasOwnServer(settings().places))
        return supervision.launcher.spawnService("Desktop", ownServerLaunch(settings()))
      const service = ontologyServer(settings())
      log("info", `[Desktop] JAR:    ${service.jar}`)
      log("info", `[Desktop] Exists: ${existsSync(service.jar)}`)
      log("info", `[Desktop] Java:   ${service.java}`)
      log("info", `[Desktop] ${heapOf(settings(), settings().budget.backendMb)}`)
      return spawnJava(service, supervision, settings().places.data)
    },
    async untilReady(process) {
      const startTime = Date.now()
      const heartbeat = setInterval(() => {
        log("info", `${startPhrases.backendStillStarting}… (${Math.round((Date.now() - startTime) / 1000)}s)`)
      }, heartbeatMs)
      // Read once, so that the port checked and the port reported are the same.
      const { desktop } = settings().ports
      try {
        await untilHealthy(process, desktop, "Desktop", signal())
      } finally {
        // Needed after a failed wait too, or the timer would go on logging that the backend is
        // still starting.
        clearInterval(heartbeat)
      }
      log("ok", `${startPhrases.backendReady} ${desktop}`)
    },
    // The caller may choose another grace period here; the other two services have a fixed one of
    // 4 seconds.
    end: (process, graceMs = 10_000) => stopProcess(process, "Desktop", graceMs),
    leavePort: () => supervision.leavePort("desktop"),
  }
}

export function ruleServiceParts(supervision: Supervision): ServiceParts {
  const { log, settings, signal, stopProcess } = supervision
  return {
    async launch() {
      const service = ruleService(settings())
      // A missing jar is no error: the launch gives no process and leaves a warning.
      if (!existsSync(service.jar)) {
        log("warn", "ambrith.jar not found — SWRL reasoner will not be available")
        return undefined
      }
      log("info", "Starting SWRL reasoner service…")
      log("info", `[SWRL] Java:   ${service.java}`)
      return spawnJava(service, supervision)
    },
    async untilReady(process) {
      const { swrl } = settings().ports
      await untilHealthy(process, swrl, "SWRL", signal())
      log("ok", `SWRL reasoner ready on port ${swrl}`)
    },
    end: process => stopProcess(process, "SWRL", 4000),
    leavePort: () => supervision.leavePort("swrl"),
  }
}

export function tripleStoreParts(supervision: Supervision): ServiceParts {
  const { log, guard, launcher, settings, signal, stopProcess } = supervision
  const end = (process: ServiceProcess) => stopProcess(process, "Fuseki", 4000)
  return {
    async launch() {
      const { places, budget, java } = settings()
      if (!existsSync(places.tripleStoreJar)) return undefined
      log("info", "Starting Apache Fuseki…")
      // Locks are cleared and the configuration is written before the spawn, so that the new
      // process finds both done when it starts.
      clearDatabaseLocks(places, pid => guard.holdsLock(pid, exeNameFor(java)), log)
      writeConfiguration(places, log)
      log("info", `[Fuseki] ${heapOf(settings(), budget.fusekiMb)}`)
      signal().throwIfAborted()
      return launcher.spawnService("Fuseki", tripleStoreLaunch(settings()))
    },
    async untilReady(process) {
      const { fuseki } = settings().ports
      const ping = `${localAddress(fuseki)}/$/ping`
      const isOver = () => hasEnded(process) || signal().aborted
      try {
        // The ping may take 45 seconds at most; isOver cuts that short when the process has ended
        // or the backend is stopped.
        await Promise.race([waitForHttp(ping, pingTimeoutMs, "Fuseki", isOver), earlyEnd(process, "Fuseki")])
        refuseOthers(process, fuseki, "Fuseki")
      } catch (error) {
        // Unlike the other two services, this one ends its own process when it does not become
        // ready, and only then passes the error on.
        await end(process)
        throw error
      }
      log("ok", `Fuseki ready on port ${fuseki}`)
    },
    end,
    leavePort: () => supervision.leavePort("fuseki"),
  }
}

/** Runs a service from its start-up cache when that is ready, else from the jar that came with the application. */
async function spawnJava(
  service: JavaService,
  { launcher, cache, settings, signal }: Supervision,
  workingFolder?: string,
): Promise<ServiceProcess> {
  // The jar and the cache switches come as a pair and have to go into the same command line.
  const { jar, cacheSwitches } = await cache.prepareCds(service)
  // The backend may have been stopped while the cache was being prepared.
  signal().throwIfAborted()
  return launcher.spawnService(service.name, {
    program: service.java,
    args: serviceCommandLine(service, settings(), jar, cacheSwitches),
    environment: service.environment,
    ...(workingFolder && { workingFolder }),
  })
}

async function untilHealthy(
  process: ServiceProcess,
  port: number,
  label: string,
  signal: AbortSignal,
): Promise<void> {
  const health = `${localAddress(port)}/actuator/health`
  await waitForHttp(health, STARTUP_HEALTH_TIMEOUT_MS, label, () => hasEnded(process) || signal.aborted)
  // Has to follow the wait, because a process that is still starting need not listen yet.
  refuseOthers(process, port, label)
}

/** Another account's service answers just as ours would. */
function refuseOthers(process: ServiceProcess, port: number, label: string): void {
  if (!isListening(process, port)) throw new Error(`${label}: port ${port} belongs to another program`)
}

function heapOf({ budget }: JavaSettings, megabytes: number): string {
  // Rounds to whole gigabytes: 16000 MB divided by 1024 is 15.6 and shows as 16.
  return `JVM heap: ${megabytes}m (system RAM: ${Math.round(budget.totalMb / 1024)} GB)`
}
