import type { BrowserWindow, IpcMainEvent, IpcMainInvokeEvent } from "electron"

/** The windows whose own pages may ask; every other sender is refused. */
export interface Askers {
  mainWindow(): BrowserWindow | undefined
  splashWindow(): BrowserWindow | undefined
  isOwnPage(address: string): boolean
}

type Sender = Pick<IpcMainInvokeEvent | IpcMainEvent, "sender" | "senderFrame">

/** A frame inside the page is somebody else's page, and so is whatever replaced it. */
export function mayAsk({ sender, senderFrame }: Sender, channel: string, askers: Askers): boolean {
  const isSplash = channel === "splash:quit"
  const window = isSplash ? askers.splashWindow() : askers.mainWindow()
  if (!window || window.isDestroyed() || sender !== window.webContents || !senderFrame) return false
  return senderFrame.parent === null && (isSplash || askers.isOwnPage(senderFrame.url))
}
