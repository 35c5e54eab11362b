/*
 * Runs the application's life from the first wait for Chromium to the end of the process.
 * whenReady() starts Chromium once and emits "ready"; windows report their opening and the closing
 * of the last one through windowLife, which this object turns into Electron's application events.
 * quit() asks listeners and windows first, exit() asks none of them, and both end the process only
 * after closeChromium() has settled. The flag quitting is shared by these paths, so that windows
 * closed on the way out do not start a second quit.
 */
import { spawn } from "node:child_process"
import { mkdirSync, readFileSync } from "node:fs"
import { homedir, tmpdir } from "node:os"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import type * as Electron from "electron"
import { BrowserWindow, windowLife } from "./BrowserWindow.ts"
import { closeChromium, startChromium } from "./Chromium.ts"
import { offerDownloads } from "./offerDownloads.ts"
import { PartOfElectron, PreventableEvent } from "./PartOfElectron.ts"
import { takeSingleInstanceLock } from "./SingleInstance.ts"

/** The application as it was packed; from source it is the project's own folder. */
const packedFolder = process.env.SHELL_APP
const appFolder = packedFolder ?? fileURLToPath(new URL("..", import.meta.url))

class App
  extends PartOfElectron
  implements
    Pick<
      Electron.App,
      | "name"
      | "isPackaged"
      | "getPath"
      | "getAppPath"
      | "getVersion"
      | "whenReady"
      | "isReady"
      | "quit"
      | "exit"
      | "relaunch"
      | "requestSingleInstanceLock"
    >
{
  readonly isPackaged = packedFolder !== undefined
  readonly name: string
  private readonly version: string
  /**
   * Chromium copies the list when it starts, so a switch has to be appended before the first
   * whenReady().
   */
  private readonly switches: string[] = []
  private quitting = false
  private ready: Promise<void> | undefined
  private isNowReady = false

  readonly commandLine: Pick<Electron.CommandLine, "appendSwitch"> = {
    appendSwitch: (name, value) =>
      this.switches.push(value === undefined ? `--${name}` : `--${name}=${value}`),
  }

  constructor() {
    super()
    const { productName, version } = JSON.parse(readFileSync(join(appFolder, "package.json"), "utf8"))
    this.name = productName
    if (packedFolder) Object.assign(process, { resourcesPath: process.env.SHELL_RESOURCES })
    this.version = version
    windowLife.on("opened", window => this.emit("browser-window-created", new PreventableEvent(), window))
    windowLife.on("all-closed", () => this.lastWindowClosed())
  }

  getVersion(): string {
    return this.version
  }

  getAppPath(): string {
    return appFolder
  }

  getPath(name: Parameters<Electron.App["getPath"]>[0]): string {
    switch (name) {
      case "home":
        return homedir()
      case "temp":
        return tmpdir()
      case "exe":
        return process.execPath
      case "appData":
        return process.env.APPDATA ?? process.env.XDG_CONFIG_HOME ?? join(homedir(), ".config")
      case "userData":
        return process.env.SHELL_USER_DATA ?? join(this.getPath("appData"), this.name)
      default:
        throw new Error(`chromium-shell does not implement App.getPath("${name}")`)
    }
  }

  isReady(): boolean {
    return this.isNowReady
  }

  /** Chromium starts when the application first waits for it: a second launch never does. */
  whenReady(): Promise<void> {
    this.ready ??= this.start().catch(error => {
      // A quit that has closed Chromium ends this process too.
      if (!this.quitting) {
        console.error(`The application's window cannot open. ${error.message}`)
        this.exit(1)
      }
      // Never settles, so code that waits for readiness does not go on while the process is
      // ending.
      return new Promise(() => undefined)
    })
    return this.ready
  }

  requestSingleInstanceLock(): boolean {
    const folder = this.getPath("userData")
    try {
      return takeSingleInstanceLock(folder, ({ argv, workingDirectory }) =>
        this.emit("second-instance", new PreventableEvent(), argv, workingDirectory, null),
      )
    } catch (error) {
      console.error(`The application cannot write to its folder ${folder}. ${error}`)
      // exit() would return before the process ends and let the caller go on without a lock.
      process.exit(1)
    }
  }

  /** Closes every window first; one that is kept open calls the quit off. */
  quit(): void {
    const event = new PreventableEvent()
    this.emit("before-quit", event)
    if (event.defaultPrevented) return
    // Set before the windows close, or the last of them would reach lastWindowClosed() and could
    // start another quit.
    this.quitting = true
    for (const window of BrowserWindow.getAllWindows()) window.close()
    // close() takes a window off the list at once unless a listener prevents it. Of three windows
    // with one kept, one is left here, and the quit is dropped although the other two are gone.
    if (BrowserWindow.getAllWindows().length > 0) {
      this.quitting = false
      return
    }
    this.emit("will-quit", new PreventableEvent())
    void closeChromium().then(() => {
      this.emit("quit", new PreventableEvent(), 0)
      this.exit(0)
    })
  }

  /** Starts the application again when this process has ended. */
  relaunch({ args = process.argv.slice(1) }: Electron.RelaunchOptions = {}): void {
    // Only registers the start; the caller still has to end this process. spawn() launches within
    // the exit handler, where no later callback would run, and the new process is detached so that
    // it outlives this one.
    process.once("exit", () =>
      spawn(process.execPath, [...process.execArgv, ...args], { detached: true, stdio: "ignore" }).unref(),
    )
  }

  /** Asks nobody. Whoever starts next finds the data folder at rest, since Chromium ends first. */
  exit(code = 0): void {
    this.quitting = true
    for (const window of BrowserWindow.getAllWindows()) window.destroy()
    void closeChromium().then(() => process.exit(code))
  }

  private async start(): Promise<void> {
    const profile = join(this.getPath("userData"), "chromium")
    mkdirSync(profile, { recursive: true })
    // On Linux without DISPLAY and WAYLAND_DISPLAY no window could be shown, so Chromium runs
    // headless there unasked.
    const headless =
      process.env.SHELL_HEADLESS === "1" ||
      (process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY)
    const chromium = startChromium({
      profile,
      headless,
      switches: this.switches,
      watched: process.env.SHELL_WATCHED === "1",
    })
    chromium.process.once("exit", () => {
      // Without its windows the application has nothing left to do.
      for (const window of BrowserWindow.getAllWindows()) window.ended()
    })
    // A failed start rejects here and goes to the catch in whenReady(), so "ready" is not emitted
    // and isReady() stays false.
    await chromium.ready
    await offerDownloads(chromium, join(this.getPath("userData"), "downloads"))
    this.isNowReady = true
    this.emit("ready")
  }

  private lastWindowClosed(): void {
    if (this.quitting) return
    if (this.listenerCount("window-all-closed") > 0) this.emit("window-all-closed")
    else this.quit()
  }
}

export const app = new App()
