import { statfsSync } from "node:fs"
import { join } from "node:path"
import type { ServiceName } from "../../protocol/records.ts"

export const MB = 1024 * 1024
export const GB = 1024 * MB

/** Share of the machine's memory that the backend may use in all; the floors below win over it. */
const BUDGET_SHARE = 0.5
/** The ontology server's share of what the database and the rule service leave; the triple store gets the rest. */
const BACKEND_SHARE = 0.6
const SWRL_HEAP_MB = 512
const BACKEND_FLOOR_MB = 1280
const BACKEND_CAP_MB = 12288
const FUSEKI_FLOOR_MB = 768
const FUSEKI_CAP_MB = 8192
const postgresShare = 0.02
const POSTGRES_MIN_MB = 192
const POSTGRES_MAX_MB = 256
const STEP_MB = 64

export const LOW_DISK_BYTES = 2 * GB
export const MIN_DISK_BYTES = 256 * MB

/** What the services are called in texts for the user. */
export const SERVICE_LABELS: Readonly<Record<ServiceName, string>> = {
  PostgreSQL: "The database",
  Desktop: "The Kelvarin backend",
  Fuseki: "The graph and SPARQL service",
  SWRL: "The rule reasoner",
}

/** Memory for each service, in mebibytes. */
export interface MemoryBudget {
  readonly totalMb: number
  readonly backendMb: number
  readonly fusekiMb: number
  readonly swrlMb: number
  readonly postgresMb: number
  readonly sumMb: number
}

export function computeBudget(totalBytes: number): MemoryBudget {
  const total = totalBytes / MB
  const postgresMb = within(
    POSTGRES_MIN_MB,
    Math.round((total * postgresShare) / STEP_MB) * STEP_MB,
    POSTGRES_MAX_MB,
  )
  const remaining = Math.max(0, total * BUDGET_SHARE - postgresMb - SWRL_HEAP_MB)
  const share = (part: number) => Math.floor((remaining * part) / STEP_MB) * STEP_MB
  const backendMb = within(BACKEND_FLOOR_MB, share(BACKEND_SHARE), BACKEND_CAP_MB)
  const fusekiMb = within(FUSEKI_FLOOR_MB, share(1 - BACKEND_SHARE), FUSEKI_CAP_MB)
  return {
    totalMb: Math.round(total),
    backendMb,
    fusekiMb,
    swrlMb: SWRL_HEAP_MB,
    postgresMb,
    sumMb: backendMb + fusekiMb + SWRL_HEAP_MB + postgresMb,
  }
}

function within(least: number, value: number, most: number): number {
  return Math.min(most, Math.max(least, value))
}

export function postgresSharedBuffers({ postgresMb }: MemoryBudget): string {
  return `${postgresMb}MB`
}

/** Switches for every Java process of the backend; without memory it ends at once, with code 3. */
export function jvmSafetyFlags(crashDir: string, tmpDir: string, heapDump = false): readonly string[] {
  return [
    "-XX:+ExitOnOutOfMemoryError",
    `-XX:ErrorFile=${join(crashDir, "hs_err_pid%p.log")}`,
    `-Djava.io.tmpdir=${tmpDir}`,
    ...(heapDump ? ["-XX:+HeapDumpOnOutOfMemoryError", `-XX:HeapDumpPath=${crashDir}`] : []),
  ]
}

export interface DiskStatus {
  readonly level: "ok" | "low" | "critical" | "unknown"
  readonly freeBytes: number | null
}

type DiskFiles = { readonly statfsSync: (folder: string) => { bavail: number; bsize: number } }

/** What the user may still write on the folder's volume, or null when it does not say. */
export function freeBytes(folder: string, files: DiskFiles = { statfsSync }): number | null {
  try {
    const { bavail, bsize } = files.statfsSync(folder)
    return bavail * bsize
  } catch {
    return null
  }
}

export function diskStatus(folder: string, files?: DiskFiles): DiskStatus {
  const free = freeBytes(folder, files)
  if (free === null) return { level: "unknown", freeBytes: null }
  const level = free < MIN_DISK_BYTES ? "critical" : free < LOW_DISK_BYTES ? "low" : "ok"
  return { level, freeBytes: free }
}

export function diskMessage({ level, freeBytes }: DiskStatus): string {
  const free = Math.max(0, Math.round((freeBytes ?? 0) / MB))
  if (level === "critical") {
    return `This computer has only ${free} MB of free disk space left. Kelvarin Studio cannot start safely. Free some space and open it again.`
  }
  if (level === "low") {
    return `This computer is running low on disk space (${free} MB free). Free at least 2 GB so your ontologies and databases keep saving correctly.`
  }
  return ""
}

/** What happens after an unexpected exit: a restart now, a start with the next use, or nothing. */
type Recovery = "restart" | "lazy" | "none"

const RECOVERY_TEXT: Readonly<Record<Recovery, string>> = {
  restart: " Kelvarin Studio is restarting it now.",
  lazy: " It will start again the next time it is needed.",
  none: " It stopped more than twice, so please close and reopen Kelvarin Studio.",
}

export interface ExitClassification {
  readonly name: string
  /** Null after an end by a signal. */
  readonly code: number | null
  readonly outOfMemory: boolean
  readonly message: string
}

/** What to tell the user about an exit; null when it was asked for or went well. */
export function classifyExit(
  name: string,
  code: number | null,
  lastLines: readonly string[] = [],
  stopping = false,
  recovery: Recovery = "lazy",
): ExitClassification | null {
  if (stopping || code === 0) return null
  const outOfMemory = code === 3 || lastLines.some(line => line.includes("OutOfMemoryError"))
  const label = Object.hasOwn(SERVICE_LABELS, name) ? SERVICE_LABELS[name as ServiceName] : name
  const reason = outOfMemory
    ? "stopped because it ran out of memory. Close other large programs or work with a smaller ontology, then try again."
    : "stopped unexpectedly."
  return { name, code, outOfMemory, message: `${label} ${reason}${RECOVERY_TEXT[recovery]}` }
}

type Clock = () => number

/** Allows so many automatic restarts within a time. */
export class RestartBudget {
  readonly #max: number
  readonly #windowMs: number
  readonly #now: Clock
  #granted: readonly number[] = []

  constructor(max = 2, windowMs = 600_000, now: Clock = Date.now) {
    this.#max = max
    this.#windowMs = windowMs
    this.#now = now
  }

  tryTake(): boolean {
    const now = this.#now()
    this.#granted = this.#granted.filter(time => now - time < this.#windowMs)
    if (this.#granted.length >= this.#max) return false
    this.#granted = [...this.#granted, now]
    return true
  }
}

/** Knows which services nobody has used for a while. While a request is under way, none counts as idle. */
export class IdleTracker {
  readonly #idleMs: number
  readonly #now: Clock
  readonly #lastActivity = new Map<string, number>()
  #inFlight = 0

  constructor(idleMs: number, now: Clock = Date.now) {
    this.#idleMs = idleMs
    this.#now = now
  }

  track(name: string): void {
    this.#lastActivity.set(name, this.#now())
  }

  untrack(name: string): void {
    this.#lastActivity.delete(name)
  }

  touch(name: string): void {
    if (this.#lastActivity.has(name)) this.#lastActivity.set(name, this.#now())
  }

  begin(): void {
    this.#inFlight++
  }

  end(): void {
    this.#inFlight = Math.max(0, this.#inFlight - 1)
  }

  due(): readonly string[] {
    if (!(this.#idleMs > 0) || this.#inFlight > 0) return []
    const now = this.#now()
    return [...this.#lastActivity].filter(([, last]) => now - last >= this.#idleMs).map(([name]) => name)
  }
}

const defaultIdleMinutes = 30

/** 0 means never. */
export function idleMsFromEnv(environment: NodeJS.ProcessEnv = process.env): number {
  const text = environment.KELVARIN_IDLE_STOP_MINUTES?.trim()
  const minutes = text ? Number(text) : defaultIdleMinutes
  return (Number.isFinite(minutes) && minutes >= 0 ? minutes : defaultIdleMinutes) * 60_000
}
