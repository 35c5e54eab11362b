import type { RunningService, ServiceEvent, ServiceLogLevel, ServiceStatus } from "../../protocol/records.ts"
import type { KeyStore } from "./SealedSettings.ts"
import type { SettingsStore } from "./SettingsStore.ts"

/** The local backend, as the desktop process starts, watches and stops it. */
export interface Backend {
  readonly supervisor: Supervisor
  readonly proxy: RoutingProxy
  readonly needsJava: boolean
  /** The page need not wait for one that is not part of the installation. */
  readonly hasTripleStore: boolean
  /** The version of a Java runtime that the backend can run on, or false. */
  readonly checkJava: () => Promise<string | false>
  readonly loadDesktopSecrets: (store: SettingsStore, keyStore: KeyStore) => DesktopSecrets
}

export interface Supervisor {
  onLog(callback: (level: ServiceLogLevel, text: string) => void): void
  onServiceEvent(callback: (event: ServiceEvent) => void): void
  setDesktopSecrets(secrets: DesktopSecrets): void
  startAll(): Promise<void>
  stopAll(): Promise<void>
  killAllSync(): unknown
  status(): ServiceStatus
  ensureFuseki(): Promise<RunningService>
  ensureSwrl(): Promise<RunningService>
  readonly DESKTOP_LAUNCH_KEY: string
  readonly DESKTOP_PORT: number
  readonly SWRL_PORT: number
  readonly FUSEKI_PORT: number
  readonly PROXY_PORT: number
}

interface RoutingProxy {
  start(desktopPort: number, swrlPort: number, proxyPort?: number): Promise<void>
  stop(): Promise<void>
  readonly PROXY_PORT: number
}

/** The generated secrets; `created` on this start, `sealed` by the system's key store. */
export interface DesktopSecrets {
  readonly jwtSecret: string
  readonly adminPassword: string
  readonly dbPassword: string
  readonly created: boolean
  readonly sealed: boolean
}
