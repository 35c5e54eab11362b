import type { AppUpdater, UpdateInfo } from "electron-updater"
import type { UpdateInstallResult, UpdateStatus } from "../../protocol/records.ts"
import {
  launchCachedInstaller,
  type ProgramStarter,
  resolveCachedInstallerPath,
  sha512Of,
} from "./CachedInstaller.ts"
import { textOf } from "./textOf.ts"

export const STARTUP_DELAY_MS = 30_000
export const CHECK_INTERVAL_MS = 4 * 60 * 60 * 1000

export type UpdateClient = Pick<
  AppUpdater,
  | "autoDownload"
  | "autoInstallOnAppQuit"
  | "allowDowngrade"
  | "logger"
  | "setFeedURL"
  | "checkForUpdates"
  | "downloadUpdate"
  | "quitAndInstall"
  | "on"
>

export interface AutoUpdaterOptions {
  readonly currentVersion: string
  readonly UPDATE_URL: string
  readonly MANUAL_DOWNLOAD_URL: string
  readonly isPackaged: boolean
  readonly platform: NodeJS.Platform
  /** The store keeps such a build up to date. */
  readonly isStoreBuild: boolean
  /** Where the client keeps what it has downloaded. */
  readonly updaterCacheDir: string
  readonly resourcesFolder: string
  /** None where the client is missing. */
  readonly client: UpdateClient | undefined
  readonly programs: ProgramStarter
  readonly notify: (title: string, text: string) => void
  readonly quit: () => void
}

/** An install that can be carried out; it fails with the reason that the user gets to see. */
type Install = () => Promise<void>

/** Keeps an installed Windows build up to date from the maker's feed. */
export class AutoUpdater {
  readonly #options: AutoUpdaterOptions
  #status: UpdateStatus
  #listener: ((status: UpdateStatus) => void) | undefined
  #timer: NodeJS.Timeout | undefined
  #isConfigured = false
  /** What the feed offers beyond the running version, with the checksums of its installers. */
  #offered: { readonly version: string; readonly checksums: readonly string[] } | undefined

  constructor(options: AutoUpdaterOptions) {
    this.#options = options
    this.#status = {
      status: "idle",
      currentVersion: options.currentVersion,
      availableVersion: null,
      percent: 0,
      error: null,
    }
  }

  /** Checks for updates from now on and tells the listener of every change. */
  start(listener: (status: UpdateStatus) => void): void {
    const { client } = this.#options
    const obstacle = this.#reasonToSkip()
    if (obstacle || !client) {
      console.log(`[AutoUpdater] ${obstacle}`)
      return
    }
    this.#listener = listener
    this.#configure(client)
    setTimeout(() => this.#check(client), STARTUP_DELAY_MS)
    clearInterval(this.#timer)
    this.#timer = setInterval(() => this.#check(client), CHECK_INTERVAL_MS)
  }

  /** The one-time first check still comes, unheard. */
  stop(): void {
    clearInterval(this.#timer)
    this.#listener = undefined
  }

  getStatus(): UpdateStatus {
    const { UPDATE_URL, MANUAL_DOWNLOAD_URL, updaterCacheDir } = this.#options
    const cachedInstaller = resolveCachedInstallerPath(updaterCacheDir)
    return {
      ...this.#status,
      updateUrl: UPDATE_URL,
      manualDownloadUrl: MANUAL_DOWNLOAD_URL,
      ...(cachedInstaller && { cachedInstaller }),
    }
  }

  async checkForUpdates(): Promise<UpdateStatus> {
    const { client, isPackaged, platform, isStoreBuild } = this.#options
    if (!isPackaged || platform !== "win32") return { ...this.#status, status: "dev-skipped" }
    if (!client)
      return { ...this.#status, status: "unavailable", error: "The update client is not installed." }
    if (isStoreBuild) return { ...this.#status, status: "store-managed" }
    this.#broadcastStatus({ status: "checking", error: null })
    await this.#check(client)
    return this.#status
  }

  async downloadUpdate(): Promise<UpdateStatus> {
    const { client, isPackaged, platform } = this.#options
    if (!client || !isPackaged || platform !== "win32") return { ...this.#status, status: "dev-skipped" }
    this.#broadcastStatus({ status: "downloading", error: null, percent: 0 })
    try {
      await client.downloadUpdate()
    } catch (error) {
      this.#broadcastStatus({ status: "error", error: textOf(error) })
    }
    return this.#status
  }

  /**
   * Finds out what could be installed, before anything is stopped for it. The answer is the way to do it, or why
   * there is none.
   */
  async prepareInstall(): Promise<Install | UpdateInstallResult> {
    const { client, isPackaged, MANUAL_DOWNLOAD_URL } = this.#options
    if (!isPackaged) return { ok: false, error: "Updates only work in the installed desktop app" }
    const installer = await this.#findVerifiedInstaller()
    if (installer) return () => this.#installFromCache(installer)
    if (client && this.#status.status === "downloaded") return async () => this.#installWithClient(client)
    return { ok: false, error: "No update downloaded yet", manualDownloadUrl: MANUAL_DOWNLOAD_URL }
  }

  async installUpdate(install: Install): Promise<UpdateInstallResult> {
    try {
      await install()
      return { ok: true }
    } catch (failure) {
      const error = textOf(failure)
      this.#broadcastStatus({ status: "error", error })
      return { ok: false, error, manualDownloadUrl: this.#options.MANUAL_DOWNLOAD_URL }
    }
  }

  async #installFromCache(installer: string): Promise<void> {
    const { resourcesFolder, programs, quit } = this.#options
    try {
      await launchCachedInstaller(installer, resourcesFolder, programs)
    } catch (error) {
      console.warn(`[AutoUpdater] Cached installer launch failed: ${textOf(error)}`)
      throw error
    }
    // The page still gets its answer.
    setImmediate(quit)
  }

  #installWithClient(client: UpdateClient): void {
    client.quitAndInstall(false, true)
    // The client reports a refusal as an event, before it returns.
    if (this.#status.status === "error") throw new Error(this.#status.error ?? "The update was not installed")
  }

  /** Anybody who can write to the cache folder could have put a program there: only the feed's own one is started. */
  async #findVerifiedInstaller(): Promise<string | undefined> {
    const { client, updaterCacheDir } = this.#options
    const installer = resolveCachedInstallerPath(updaterCacheDir)
    if (!installer || !client) return undefined
    this.#configure(client)
    if (!this.#offered) await this.#check(client)
    const offered = this.#offered
    if (!offered) return undefined
    const checksum = await sha512Of(installer).catch(() => "")
    if (offered.checksums.includes(checksum)) return installer
    console.warn(`[AutoUpdater] ${installer} is not the installer of version ${offered.version}`)
    return undefined
  }

  #reasonToSkip(): string | undefined {
    const { client, isPackaged, platform, isStoreBuild } = this.#options
    if (!isPackaged) return "Skipped in unpackaged/dev mode"
    if (platform !== "win32") return `Windows-only feed — skipped on ${platform}`
    // It is loaded only where it could be used, so its absence says nothing elsewhere.
    if (!client) return "Skipped — module not available"
    return isStoreBuild ? "Skipped — Microsoft Store handles updates for this install" : undefined
  }

  async #check(client: UpdateClient): Promise<void> {
    try {
      await client.checkForUpdates()
    } catch (error) {
      this.#broadcastStatus({ status: "error", error: textOf(error) })
    }
  }

  #configure(client: UpdateClient): void {
    if (this.#isConfigured) return
    this.#isConfigured = true
    client.autoDownload = false
    client.autoInstallOnAppQuit = false
    client.allowDowngrade = false
    client.logger = console
    client.setFeedURL({ provider: "generic", url: this.#options.UPDATE_URL })

    const { notify } = this.#options
    client.on("checking-for-update", () => this.#broadcastStatus({ status: "checking", error: null }))
    client.on("update-available", info => {
      this.#offered = { version: info.version, checksums: checksumsOf(info) }
      const availableVersion = info.version || "unknown"
      this.#broadcastStatus({ status: "available", availableVersion, error: null, percent: 0 })
      notify(
        "Kelvarin update available",
        `Version ${availableVersion} is available. The update banner in Kelvarin downloads it.`,
      )
    })
    client.on("update-not-available", info => {
      this.#offered = undefined
      const availableVersion = info?.version || null
      this.#broadcastStatus({ status: "up-to-date", availableVersion, error: null, percent: 0 })
    })
    client.on("download-progress", ({ percent }) =>
      this.#broadcastStatus({ status: "downloading", percent: Math.round(percent || 0) }),
    )
    client.on("update-downloaded", info => {
      const availableVersion = info.version || this.#status.availableVersion
      this.#broadcastStatus({ status: "downloaded", availableVersion, percent: 100 })
      notify(
        "Kelvarin update ready",
        `Version ${availableVersion} downloaded. Click Restart to update in Kelvarin.`,
      )
    })
    client.on("error", error => {
      console.error(`[AutoUpdater] ${textOf(error)}`)
      this.#broadcastStatus({ status: "error", error: textOf(error) })
    })
  }

  #broadcastStatus(change: Partial<UpdateStatus>): void {
    this.#status = { ...this.#status, ...change }
    this.#listener?.(this.#status)
  }
}

/** The platform's update client; a copy without one only loses its updates. */
export async function loadUpdateClient(): Promise<UpdateClient | undefined> {
  try {
    // Its module reaches for the installed application as soon as it is asked for the client.
    return (await import("electron-updater")).default.autoUpdater
  } catch (error) {
    console.warn(`[AutoUpdater] Updates are disabled: ${textOf(error)}`)
    return undefined
  }
}

function checksumsOf({ files, sha512 }: UpdateInfo): readonly string[] {
  return [sha512, ...(files ?? []).map(file => file.sha512)].filter(Boolean)
}
