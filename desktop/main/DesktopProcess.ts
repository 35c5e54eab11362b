/*
 * Runs the desktop application: it builds the services, brings up splash, backend and main window
 * in turn, and takes everything down again before the process ends. The constructor wires the
 * parts and listeners, and the start follows once Electron is ready. The parts get callbacks
 * instead of a window, because the window comes later and can be replaced. Every way out goes
 * through app.quit() and the before-quit handler, where #shutDown, #isInstallingUpdate and
 * #hasUnsavedSource decide whether the quit passes, waits for the services or first asks the user.
 */
import { join } from "node:path"
import {
  app,
  BrowserWindow,
  dialog,
  type Event,
  type MessageBoxOptions,
  safeStorage,
  session,
  shell,
} from "electron"
import type { DesktopConfig, ServiceEvent, UpdateInstallResult } from "../../protocol/records.ts"
import { AutoUpdater, type UpdateClient } from "../services/AutoUpdater.ts"
import { spawnDetached } from "../services/CachedInstaller.ts"
import { SharedGuard } from "../services/SharedGuard.ts"
import { SyncManager } from "../services/SyncManager.ts"
import { textOf } from "../services/textOf.ts"
import { startPhrases } from "../startPhrases.ts"
import type { Backend } from "./Backend.ts"
import { installCrashNet, writeCrashLog } from "./CrashNet.ts"
import { createRequestHandlers, notify } from "./createRequestHandlers.ts"
import {
  DEV_API_URL,
  IS_DEV,
  javaDownloadAddress,
  MANUAL_DOWNLOAD_URL,
  pageAddress,
  pageFolder,
  resourcesFolder,
  syncPort,
  UPDATE_URL,
  userData,
  windowsFolder,
} from "./desktopSettings.ts"
import { KnownFiles } from "./KnownFiles.ts"
import { LocalBackend, settle } from "./LocalBackend.ts"
import { createMainWindow, isOwnPage } from "./MainWindow.ts"
import { extractOntologyPathFromArgv, OntologyFileRouter } from "./OntologyFileRouter.ts"
import { registerRequestChannels } from "./registerRequestChannels.ts"
import { SealedSettings } from "./SealedSettings.ts"
import { openSettingsStore, type SettingsStore } from "./SettingsStore.ts"
import { SplashWindow } from "./SplashWindow.ts"
import { sendToPage } from "./sendToPage.ts"
import { servePage } from "./servePage.ts"
import { setupTray } from "./setupTray.ts"

/** The last two let the page reach the ontology server on this computer. */
const usedPermissions = ["clipboard-sanitized-write", "loopback-network", "local-network-access"]

/**
 * Both must hold: a listed permission asked for by a foreign page is refused, and so is an
 * unlisted one asked for by the application's own page.
 */
const isUsed = (permission: string, address: string) =>
  usedPermissions.includes(permission) && isOwnPage(address, pageAddress)

interface DesktopParts {
  /** None in a copy that only runs in development mode. */
  readonly backend: Backend | undefined
  /**
   * DesktopMain passes one in a packaged Windows application and undefined elsewhere.
   */
  readonly updateClient: UpdateClient | undefined
}

/** The desktop application from the moment it is the only instance until its exit. */
export class DesktopProcess {
  readonly #backend: Backend | undefined
  /**
   * Undefined in development mode, where the page talks to DEV_API_URL, and in a copy without a
   * backend, where the start fails with a message.
   */
  readonly #local: LocalBackend | undefined
  readonly #store: SettingsStore
  readonly #sync: SyncManager
  readonly #updater: AutoUpdater
  readonly #files: OntologyFileRouter
  readonly #knownFiles: KnownFiles
  readonly #splash = new SplashWindow()
  /**
   * Undefined before the first window and again after it has closed; the rest of the class takes
   * that to mean that there is no window.
   */
  #mainWindow: BrowserWindow | undefined
  /**
   * Nothing sets this back, so a cancelled start counts as quitting until the process ends.
   */
  #startupCancelled = false
  /** A quit is held back once, to stop in order what runs beside the windows. */
  #shutDown: "none" | "stopping" | "done" = "none"
  /** The command line of a start that came while this one was ending. */
  #nextStart: readonly string[] | undefined
  /**
   * Turns a second install request away while the first is still asking, preparing or installing.
   */
  #updateRequested = false
  /**
   * While this is set, a quit passes without stopping services, since the update has done that
   * itself.
   */
  #isInstallingUpdate = false
  #serviceNoticeOpen = false
  /** Something was typed into a source text since the user was last asked about it, and no server knows of that. */
  #hasUnsavedSource = false
  /**
   * The question that is open now, shared by all who ask meanwhile; undefined when none is open.
   */
  #sourceQuestion: Promise<boolean> | undefined

  constructor({ backend, updateClient }: DesktopParts) {
    // The crash net comes before the services exist. Its callback reads the fields when it is
    // called, and #killChildrenNow catches the error of a field that is still empty.
    installCrashNet(() => this.#killChildrenNow())
    this.#store = openSettingsStore(userData)
    this.#backend = backend
    this.#local = IS_DEV || !backend ? undefined : new LocalBackend(backend)
    this.#sync = new SyncManager({
      userData,
      backendFolder: join(resourcesFolder, "backend"),
      keyFile: join(app.isPackaged ? userData : app.getAppPath(), ".sync-api-key"),
      guard: SharedGuard,
      port: syncPort,
    })
    this.#updater = new AutoUpdater({
      currentVersion: app.getVersion(),
      UPDATE_URL,
      MANUAL_DOWNLOAD_URL,
      isPackaged: app.isPackaged,
      platform: process.platform,
      isStoreBuild: Boolean(process.windowsStore),
      updaterCacheDir: join(process.env.LOCALAPPDATA || userData, "kelvarin-desktop-updater"),
      resourcesFolder,
      client: updateClient,
      programs: { spawnDetached, openPath: path => shell.openPath(path) },
      notify,
      quit: () => app.quit(),
    })
    this.#knownFiles = new KnownFiles(this.#store, join(userData, "known-files"))
    // These callbacks look up #mainWindow at each call, so the router can be built before there is
    // a window and goes on working with a later one.
    this.#files = new OntologyFileRouter({
      isReady: () => this.#mainWindow !== undefined && !this.#mainWindow.webContents.isLoadingMainFrame(),
      focusExistingWindow: () => this.#focusExistingWindow(),
      send: (event, file) => sendToPage(this.#mainWindow, event, file),
      noteOpened: path => void this.#knownFiles.noteOpened(path),
      showError: (title, message) => void this.#showBox({ type: "error", title, message }),
    })

    app.on("second-instance", (_event, argv, workingFolder) => {
      const path = extractOntologyPathFromArgv(argv, workingFolder)
      // The program's own path is dropped and the resolved file added: "wine.ttl" started in
      // /home/u gives ["wine.ttl", "/home/u/wine.ttl"]. The absolute path still works if the
      // relaunch has another working folder.
      if (this.#isQuitting) this.#nextStart = [...argv.slice(1), ...(path ? [path] : [])]
      else {
        this.#focusExistingWindow()
        if (path) this.#files.openOntologyFileFromPath(path)
      }
    })
    app.on("open-file", (event, path) => {
      // Electron asks for this from an application that handles the file itself.
      event.preventDefault()
      // macOS brings the file in this event and not on a command line, so this process's own
      // arguments are kept and the path goes behind them.
      if (this.#isQuitting) this.#nextStart = [...process.argv.slice(1), path]
      else this.#files.openOntologyFileFromPath(path)
    })
    // The relaunch is requested at the very end because #stay may still call the quit off and drop
    // #nextStart.
    app.on("quit", () => this.#nextStart && app.relaunch({ args: [...this.#nextStart] }))
    app.on("before-quit", event => this.#handleBeforeQuit(event))
    app.on("window-all-closed", () => this.#handleLastWindowClosed())
    this.#registerChannels()
    // Channels and listeners are in place by now, so the first page finds its handlers and an
    // early quit is noticed.
    void app.whenReady().then(() => this.#runStartup())
  }

  /** The user has asked for the end, and nothing has called it off. */
  get #isQuitting(): boolean {
    return this.#startupCancelled || this.#shutDown !== "none"
  }

  /**
   * The order matters: permissions are set before any page exists, the splash is there before
   * anything logs to it, and leftovers are stopped before sync and backend start. When
   * #startBackend returns false, the tray and the "activate" listener are left out, as the
   * application is ending.
   */
  async #runStartup(): Promise<void> {
    const splash = this.#splash
    // Whatever else a page could do with the user's computer it has no use for.
    session.defaultSession.setPermissionRequestHandler((page, permission, answer) =>
      answer(isUsed(permission, page.getURL())),
    )
    // A check can come without a page, and then the origin that Electron names is judged instead.
    session.defaultSession.setPermissionCheckHandler((page, permission, origin) =>
      isUsed(permission, page?.getURL() || origin),
    )
    splash.createSplash(windowsFolder)
    this.#backend?.supervisor.onLog((level, text) => splash.sendSplashLog(level, text))
    this.#backend?.supervisor.onServiceEvent(event => this.#reportIncident(event))
    // A daemon of an earlier run would keep the port.
    for (const { name, pid } of SharedGuard.reapStale().reaped) {
      splash.sendSplashLog(
        "warn",
        `Stopped leftover ${name} (pid ${pid}) from an earlier run that did not close cleanly`,
      )
    }
    this.#sync.onLog((level, text) => splash.sendSplashLog(level, `[Sync] ${text}`))
    this.#startSync()

    if (IS_DEV) {
      splash.sendSplashLog("info", `${startPhrases.withoutBackend} — connecting to ${DEV_API_URL}…`)
      splash.sendSplashLog("ok", "Skipping bundled service startup (using Docker)")
      this.#openMainWindow()
    } else if (!(await this.#startBackend())) return
    setupTray({ open: () => this.#openOrFocus(), focus: () => this.#focusExistingWindow() })
    // Registered after the start, so a click on the dock icon cannot open the main window while
    // the backend is still coming up.
    app.on("activate", () => {
      if (BrowserWindow.getAllWindows().length === 0) this.#openMainWindow()
    })
  }

  /** False when the application is on its way out instead. */
  async #startBackend(): Promise<boolean> {
    const splash = this.#splash
    if (this.#backend?.needsJava) {
      splash.sendSplashLog("info", `${startPhrases.checkingJava}…`)
      const java = await this.#backend.checkJava()
      // The user may have quit during the wait; a box about Java would then only be in the way.
      if (this.#isQuitting) return false
      if (!java) {
        await this.#reportMissingJava()
        return false
      }
      splash.sendSplashLog("ok", `Java ${java} detected`)
    }
    try {
      // Thrown inside the try, so that a missing backend is reported in the same box as one that
      // fails.
      if (!this.#local) throw new Error("This copy of Kelvarin Studio comes without its backend.")
      // The address goes over as a function, so it can be read after the backend has started and
      // not just now.
      servePage(pageFolder, () => this.#editorUrl)
      await this.#local.start(this.#store, safeStorage, (level, text) => splash.sendSplashLog(level, text))
    } catch (error) {
      // When a quit stops the backend during its start, the error is a result of that quit and
      // gets neither a box nor a log entry.
      if (!this.#isQuitting) await this.#reportFailedStart(error)
      return false
    }
    // The quit follows as soon as everything has stopped, also what has just come up.
    if (this.#isQuitting) return false
    const window = this.#openMainWindow()
    // The status goes to this window, and its "closed" listener stops the updater again.
    this.#updater.start(status => sendToPage(window, "update:status", status))
    return true
  }

  /** Folder sync comes up beside everything else, and nothing waits for it. */
  #startSync(): void {
    // A Mac App Store build runs without sync, and so does a port of 0. A start that is not
    // awaited leaves the splash and the backend free to go on.
    if (!process.mas && syncPort > 0) void this.#sync.start()
  }

  async #reportMissingJava(): Promise<void> {
    const { response } = await this.#showBox({
      type: "error",
      title: "Java not found",
      message:
        "Kelvarin Studio requires Java 17 or newer.\n\nPlease install the Java Development Kit (JDK 17+) and restart Kelvarin Studio.",
      buttons: ["Open Download Page", "Quit"],
      cancelId: 1,
    })
    // 0 is the download button; closing the box counts as 1 through cancelId. A browser that does
    // not open must not keep the application from leaving.
    if (response === 0) await shell.openExternal(javaDownloadAddress).catch(() => undefined)
    this.#leave()
  }

  async #reportFailedStart(error: unknown): Promise<void> {
    // The quit can tear the box down before it has been seen.
    writeCrashLog("startupFailed", error)
    await this.#showBox({
      type: "error",
      title: "Startup failed",
      message: `Failed to start backend services:\n\n${textOf(error)}\n\nCheck the logs in:\n${userData}/logs`,
      buttons: ["OK"],
    })
    this.#leave()
  }

  /** The splash goes at once, while what has started is still being stopped. */
  #leave(): void {
    // The quit is asked for while the splash still exists. Closing the splash can leave no window
    // at all, and #handleLastWindowClosed then goes by the #shutDown that this quit has set.
    app.quit()
    this.#splash.close()
  }

  #openMainWindow(): BrowserWindow {
    const window = createMainWindow({
      pageAddress,
      isDev: IS_DEV,
      bridgeScript: join(windowsFolder, "RendererBridge.cjs"),
      editorUrl: this.#editorUrl,
      launchKey: this.#backend?.supervisor.DESKTOP_LAUNCH_KEY ?? "",
      // The quit has stopped the backend by then, which keeps unsaved changes as a draft.
      isBackendStopped: () => !IS_DEV && (this.#shutDown !== "none" || this.#isInstallingUpdate),
      mayLoseSource: () => this.#mayLoseSource(),
      // The typed text went with the old page, so its mark must not hold back a later quit, and
      // the router has to wait for the new page.
      onPageReplaced: () => {
        this.#hasUnsavedSource = false
        this.#files.pageReplaced()
      },
      onPageLoaded: () => this.#files.pageLoaded(process.argv),
      onFirstShown: () => this.#splash.close(),
      onCloseCancelled: () => this.#stay(),
    })
    this.#mainWindow = window
    // The field is cleared so that files are not sent to a closed window and the tray opens a new
    // one instead of focusing this one.
    window.once("closed", () => {
      this.#updater.stop()
      this.#mainWindow = undefined
      this.#hasUnsavedSource = false
    })
    return window
  }

  /** The user keeps the window. */
  #stay(): void {
    // The next quit has to go through the whole sequence again; with "done" left here it would
    // pass without stopping anything.
    this.#shutDown = "none"
    // The file meant for the relaunch opens in the window that stays. #nextStart is emptied as
    // well, or a much later quit would start the application again.
    const path = extractOntologyPathFromArgv(this.#nextStart ?? [])
    this.#nextStart = undefined
    if (path) this.#files.openOntologyFileFromPath(path)
  }

  #focusExistingWindow(): void {
    const window = this.#mainWindow
    if (!window) return
    if (window.isMinimized()) window.restore()
    if (!window.isVisible()) window.show()
    window.focus()
  }

  #openOrFocus(): void {
    if (this.#mainWindow) this.#focusExistingWindow()
    else this.#openMainWindow()
  }

  /** The page's backend address. */
  get #editorUrl(): string {
    return this.#local?.address ?? DEV_API_URL
  }

  #readConfig(): DesktopConfig {
    return {
      apiBaseUrl: this.#editorUrl,
      fusekiUrl: `http://${IS_DEV ? "localhost" : "127.0.0.1"}:${this.#backend?.supervisor.FUSEKI_PORT ?? 13030}`,
      isDesktop: true,
      isDev: IS_DEV,
      appVersion: app.getVersion(),
      hasTripleStore: IS_DEV || (this.#backend?.hasTripleStore ?? false),
    }
  }

  /**
   * Runs in the constructor, before any window exists, so the handlers get functions that look up
   * the window and the settings at the time of a request.
   */
  #registerChannels(): void {
    const mainWindow = () => this.#mainWindow
    const handlers = createRequestHandlers({
      store: this.#store,
      sealed: new SealedSettings(this.#store, safeStorage),
      files: this.#files,
      knownFiles: this.#knownFiles,
      sync: this.#sync,
      updater: this.#updater,
      supervisor: IS_DEV ? undefined : this.#backend?.supervisor,
      outsidePorts: this.#backend?.supervisor,
      readConfig: () => this.#readConfig(),
      mainWindow,
      cancelStartup: () => this.#cancelStartup(),
      setUnsavedSource: isUnsaved => {
        this.#hasUnsavedSource = isUnsaved
      },
      installAppUpdate: () => this.#installAppUpdate(),
    })
    registerRequestChannels(handlers, {
      mainWindow,
      splashWindow: () => this.#splash.window,
      isOwnPage: address => isOwnPage(address, pageAddress),
    })
  }

  async #reportIncident({ kind, message }: ServiceEvent): Promise<void> {
    if (kind === "restarted") return notify("Kelvarin Studio", message)
    // One box at a time: an incident that comes while a box is open is dropped, not queued.
    if (this.#serviceNoticeOpen) return
    this.#serviceNoticeOpen = true
    const title = kind === "low-disk" ? "Low disk space" : "A service stopped"
    const box: MessageBoxOptions = { type: "warning", title, message, buttons: ["OK"] }
    // The splash would take a box of its own along when it closes.
    await (this.#mainWindow ? this.#showBox(box) : dialog.showMessageBox(box)).catch(() => undefined)
    this.#serviceNoticeOpen = false
  }

  /** A box over the window that the user looks at. */
  #showBox(options: MessageBoxOptions): Promise<{ readonly response: number }> {
    const owner = this.#mainWindow ?? this.#splash.window
    return owner ? dialog.showMessageBox(owner, options) : dialog.showMessageBox(options)
  }

  async #cancelStartup(): Promise<void> {
    // Set before the stop, because stopping makes a running #startBackend fail or return, and it
    // must find #isQuitting true by then to stay silent.
    this.#startupCancelled = true
    await this.#local?.stop()
    app.quit()
  }

  /**
   * A normal quit passes here twice. The first time #shutDown is "none": the quit is prevented,
   * the state becomes "stopping" and the services stop. Then it becomes "done" and app.quit()
   * comes back here, where the first check lets it through.
   */
  #handleBeforeQuit(event: Event): void {
    // An update has stopped everything already; a second request means that the user won't wait.
    if (this.#isInstallingUpdate || this.#shutDown !== "none") return
    if (this.#hasUnsavedSource) {
      // Once the backend has stopped, nobody could go on editing.
      event.preventDefault()
      // The answer clears #hasUnsavedSource, so the repeated quit skips this branch and goes on to
      // the services.
      void this.#mayLoseSource().then(mayGo => mayGo && app.quit())
      return
    }
    // With nothing to stop, the quit passes at once and needs no second round.
    if (!this.#local?.servicesRunning && !this.#sync.isRunning()) {
      this.#shutDown = "done"
      return
    }
    event.preventDefault()
    // Set before the stop begins, so a second quit meets it and ends the application without
    // waiting.
    this.#shutDown = "stopping"
    void this.#stopServices("[Shutdown]").then(() => {
      this.#shutDown = "done"
      app.quit()
    })
  }

  #stopServices(label: string): Promise<void> {
    // A backend that is not running is left alone, while sync is told to stop in either case.
    return settle(
      label,
      async () => this.#local?.servicesRunning && this.#local.stop(label),
      () => this.#sync.stop(),
    )
  }

  #handleLastWindowClosed(): void {
    // The shut-down ends with a quit of its own.
    if (this.#shutDown === "stopping") return
    // On macOS the application stays without windows, as is usual there, unless a finished
    // shut-down has closed them.
    if (process.platform !== "darwin" || this.#shutDown === "done") app.quit()
  }

  /**
   * The steps go from harmless to drastic: ask the user, prepare the installer, stop the services,
   * install. A refusal in the first two leaves everything running; a failed install brings the
   * services back.
   */
  async #installAppUpdate(): Promise<UpdateInstallResult> {
    if (this.#updateRequested) return { ok: false, error: "Update already in progress" }
    this.#updateRequested = true
    try {
      if (!(await this.#mayLoseSource())) return { ok: false, cancelled: true }
      const install = await this.#updater.prepareInstall()
      // Anything but a function is the result that says why there is nothing to install.
      if (typeof install !== "function") return install
      // Set before the services stop, so that a quit during the installation is not held back to
      // stop them again.
      this.#isInstallingUpdate = true
      // Read before the stop, since afterwards it could no longer tell whether the backend has to
      // be started again.
      const wasStarted = this.#local?.servicesRunning
      await this.#stopServices("[Update] Shutdown before install:")
      const result = await this.#updater.installUpdate(install)
      if (result.ok) return result
      this.#isInstallingUpdate = false
      if (wasStarted) await this.#local?.startAgain()
      this.#startSync()
      return result
    } finally {
      // After a successful install the flag is still true and blocks further requests until the
      // exit; after a refusal or failure it is false and the user can try again.
      this.#updateRequested = this.#isInstallingUpdate
    }
  }

  /** Several ways out at a time share one question. */
  #mayLoseSource(): Promise<boolean> {
    if (!this.#hasUnsavedSource) return Promise.resolve(true)
    // A quit and an update at the same moment both get this promise, so one box answers both.
    this.#sourceQuestion ??= this.#showBox({
      type: "question",
      message: "Something that you have typed is not saved",
      detail:
        "Go back to confirm or save it. An edited source text will be there next time you open this ontology; what was typed elsewhere is lost.",
      buttons: ["Go Back", "Leave Without Saving"],
      defaultId: 0,
      cancelId: 0,
    }).then(({ response }) => {
      this.#sourceQuestion = undefined
      // Cleared by either answer: after "Go Back" the question returns once the page reports
      // unsaved text again.
      this.#hasUnsavedSource = false
      // 1 is "Leave Without Saving"; closing the box gives 0 through cancelId and keeps the
      // window.
      return response === 1
    })
    return this.#sourceQuestion
  }

  #killChildrenNow(): void {
    for (const kill of [() => this.#backend?.supervisor.killAllSync(), () => this.#sync.killNow()]) {
      try {
        kill()
      } catch {
        // The other must go all the same.
      }
    }
  }
}
