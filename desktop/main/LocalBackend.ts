import type { ServiceLogLevel } from "../../protocol/records.ts"
import { startPhrases } from "../startPhrases.ts"
import type { Backend } from "./Backend.ts"
import type { KeyStore } from "./SealedSettings.ts"
import type { SettingsStore } from "./SettingsStore.ts"

/** The backend's services and their routing proxy, started and stopped together. */
export class LocalBackend {
  /** Set from the first service on, so that a start that fails is stopped in order too. */
  servicesRunning = false
  readonly #backend: Backend

  constructor(backend: Backend) {
    this.#backend = backend
  }

  /** Where the page finds the backend; it stays the same as long as this process runs. */
  get address(): string {
    return `http://127.0.0.1:${this.#backend.proxy.PROXY_PORT}`
  }

  async start(
    store: SettingsStore,
    keyStore: KeyStore,
    log: (level: ServiceLogLevel, text: string) => void,
  ): Promise<void> {
    const { supervisor, proxy, loadDesktopSecrets } = this.#backend
    const secrets = loadDesktopSecrets(store, keyStore)
    supervisor.setDesktopSecrets(secrets)
    if (secrets.created && !secrets.sealed) {
      log(
        "warn",
        "This system has no secure key storage, so the generated login secrets are kept in a file only you can read",
      )
    }
    this.servicesRunning = true
    await supervisor.startAll()
    const { DESKTOP_PORT, SWRL_PORT, PROXY_PORT } = supervisor
    const startProxy = (port?: number): Promise<void> =>
      proxy.start(DESKTOP_PORT, SWRL_PORT, port).catch(error => {
        if (error.code !== "EADDRINUSE") throw error
        // Taken since the port was chosen. The page does not know its address yet.
        return startProxy()
      })
    await startProxy(PROXY_PORT)
    log("ok", `${startPhrases.proxyReady} ${proxy.PROXY_PORT}`)
  }

  /** Ends when everything has, failed or not: the database must not be cut short while it writes. */
  async stop(label = "[Shutdown]"): Promise<void> {
    const { supervisor, proxy } = this.#backend
    await settle(
      label,
      () => supervisor.stopAll(),
      () => proxy.stop(),
    )
    this.servicesRunning = false
  }

  /** After a stop that turned out to be in vain. The page goes on using the address it has. */
  async startAgain(): Promise<void> {
    const { supervisor, proxy } = this.#backend
    const port = proxy.PROXY_PORT
    this.servicesRunning = true
    await supervisor.startAll()
    await proxy.start(supervisor.DESKTOP_PORT, supervisor.SWRL_PORT, port)
  }
}

/** Runs everything side by side to its end and reports under the label what failed. */
export async function settle(label: string, ...work: readonly (() => Promise<unknown>)[]): Promise<void> {
  const results = await Promise.allSettled(work.map(async run => run()))
  for (const result of results) {
    if (result.status === "rejected") console.error(label, result.reason)
  }
}
