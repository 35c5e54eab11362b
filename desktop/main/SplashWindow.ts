/*
 * Opens a frameless window for the time of the start and passes log lines of the services to its
 * page. Lines that arrive before the page has loaded wait in a list, which is sent in order once
 * loading ends; from then on each line goes out directly.
 */
import { join } from "node:path"
import { BrowserWindow } from "electron"
import type { ServiceLogLevel, ServiceLogLine } from "../../protocol/records.ts"
import { sendToPage } from "./sendToPage.ts"

/** The splash: shows how the start goes, until the main window is there. */
export class SplashWindow {
  window: BrowserWindow | undefined
  /** Lines from before the page could listen. */
  #early: ServiceLogLine[] | undefined = []

  createSplash(builtFolder: string): void {
    const window = new BrowserWindow({
      width: 560,
      height: 620,
      title: "Kelvarin Studio – Starting…",
      frame: false,
      resizable: false,
      center: true,
      alwaysOnTop: true,
      webPreferences: { preload: join(builtFolder, "SplashBridge.cjs"), spellcheck: false },
    })
    this.window = window
    // Dropping the list as well keeps later lines from piling up for a page that is gone.
    window.once("closed", () => {
      this.window = undefined
      this.#early = undefined
    })
    window.webContents.once("did-finish-load", () => {
      for (const line of this.#early ?? []) sendToPage(window, "service-log", line)
      this.#early = undefined
    })
    // The start goes on without it.
    window.loadFile(join(builtFolder, "splash.html")).catch(error => console.warn("No splash page:", error))
  }

  sendSplashLog(level: ServiceLogLevel, msg: string): void {
    if (this.#early) this.#early.push({ level, msg })
    else sendToPage(this.window, "service-log", { level, msg })
  }

  close(): void {
    this.window?.close()
  }
}
