/*
 * Represents each window as an object that is usable at once while Chromium still opens the real
 * one. The constructor starts open() and keeps its promise in page; commands wait on that promise,
 * and a closing window passes through ended(), whether the application or Chromium closed it. The
 * module's set holds the application's open windows, and windowLife reports when one is added and
 * when the last is gone.
 */
import { EventEmitter } from "node:events"
import { pathToFileURL } from "node:url"
import type * as Electron from "electron"
import { type DevToolsSession, runningChromium } from "./Chromium.ts"
import { PartOfElectron, PreventableEvent } from "./PartOfElectron.ts"
import { WebContents } from "./WebContents.ts"

/** Tells the application "opened" with the window, and "all-closed". */
export const windowLife = new EventEmitter()

/**
 * Kept in order of opening and without the dialogs' own windows. getAllWindows() hands out a copy,
 * so a caller can close windows while it loops.
 */
const windows = new Set<BrowserWindow>()
let lastId = 0

export class BrowserWindow
  extends PartOfElectron
  implements Pick<Electron.BrowserWindow, "id" | "close" | "destroy" | "isDestroyed" | "loadURL" | "show">
{
  readonly id = ++lastId
  readonly webContents: WebContents
  private readonly options: Electron.BrowserWindowConstructorOptions
  private readonly page: Promise<DevToolsSession>
  private visible: boolean
  private destroyed = false

  static getAllWindows(): BrowserWindow[] {
    return [...windows]
  }

  static getFocusedWindow(): BrowserWindow | null {
    // Focus itself is not tracked: the newest window marked visible counts. With 1 and 2 visible
    // and 3 opened hidden, this gives 2.
    return [...windows].findLast(window => window.visible) ?? null
  }

  static fromWebContents(contents: Electron.WebContents | WebContents): BrowserWindow | null {
    return [...windows].find(window => window.webContents === contents) ?? null
  }

  /** A window that only carries a dialog is none of the application's. */
  constructor(options: Electron.BrowserWindowConstructorOptions = {}, forDialog = false) {
    super()
    this.options = options
    this.visible = options.show ?? true
    // open() reads the options before its first wait, so they must be set by now. If Chromium has
    // not been started, page rejects and the constructor does not throw.
    this.page = this.open()
    this.webContents = new WebContents(this.page, options.webPreferences?.preload)
    this.webContents.once("did-finish-load", () => this.emit("ready-to-show"))
    this.webContents.on("close-requested", () => this.close())
    if (forDialog) return
    windows.add(this)
    windowLife.emit("opened", this)
  }

  get title(): string {
    return this.options.title ?? ""
  }

  loadURL(address: string): Promise<void> {
    return this.webContents.loadURL(address)
  }

  loadFile(path: string): Promise<void> {
    return this.webContents.loadURL(pathToFileURL(path).href)
  }

  /** Asks the listeners of "close" first; one of them may keep the window. */
  close(): void {
    if (this.destroyed) return
    const event = new PreventableEvent()
    this.emit("close", event)
    if (!event.defaultPrevented) this.destroy()
  }

  destroy(): void {
    if (this.destroyed) return
    // A window still opening is closed as soon as its page is known. The object counts as closed
    // without waiting for that, and the later report from Chromium finds destroyed already set.
    this.page
      .then(({ targetId }) => runningChromium().send("Target.closeTarget", { targetId }))
      .catch(() => undefined)
    this.ended()
  }

  isDestroyed(): boolean {
    return this.destroyed
  }

  isVisible(): boolean {
    return this.visible && !this.destroyed
  }

  isMinimized(): boolean {
    return false
  }

  restore(): void {
    this.show()
  }

  show(): void {
    this.visible = true
    this.page.then(session => setState(session, "normal")).catch(() => undefined)
    this.focus()
    this.emit("show")
  }

  focus(): void {
    this.page.then(session => session.send("Page.bringToFront")).catch(() => undefined)
  }

  removeMenu(): void {
    // Chromium's window has no menu of ours.
  }

  private async open(): Promise<DevToolsSession> {
    const chromium = runningChromium()
    const { width = 800, height = 600 } = this.options
    const session = await chromium.openWindow(width, height)
    // Chromium's report of a closed target reaches the listener of each window, so the id picks
    // out this one. Listening starts before the next wait, so a window closed meanwhile is
    // noticed.
    chromium.on("Target.targetDestroyed", ({ targetId }) => {
      if (targetId === session.targetId) this.ended()
    })
    if (!this.visible) await setState(session, "minimized")
    const color = rgbOf(this.options.backgroundColor)
    if (color) await session.send("Emulation.setDefaultBackgroundColorOverride", { color })
    return session
  }

  /** Also when Chromium has closed the window by itself: nobody is asked then, since nobody could hold it back. */
  ended(): void {
    if (this.destroyed) return
    this.destroyed = true
    // False for a dialog's own window, which was never added; its end must not pass for the last
    // window's.
    const counted = windows.delete(this)
    this.webContents.end()
    this.emit("closed")
    if (counted && windows.size === 0) windowLife.emit("all-closed")
  }
}

/** A hidden window is a minimised one; without a display every window is as good as hidden. */
async function setState({ targetId }: DevToolsSession, windowState: "minimized" | "normal"): Promise<void> {
  const chromium = runningChromium()
  if (chromium.headless) return
  const { windowId } = await chromium.send("Browser.getWindowForTarget", { targetId })
  await chromium.send("Browser.setWindowBounds", { windowId, bounds: { windowState } })
}

/** Colours are written as "#rrggbb". */
function rgbOf(text = ""): { r: number; g: number; b: number } | undefined {
  // "#1e90ff" gives 30, 144 and 255. "#fff" has just one pair of digits and gives no colour; the
  // test below is against undefined because 0 is a valid part.
  const [r, g, b] = (text.match(/[\da-f]{2}/gi) ?? []).map(part => Number.parseInt(part, 16))
  return r === undefined || g === undefined || b === undefined ? undefined : { r, g, b }
}
