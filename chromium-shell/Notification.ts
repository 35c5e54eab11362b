import type * as Electron from "electron"
import { BrowserWindow } from "./BrowserWindow.ts"
import { PartOfElectron } from "./PartOfElectron.ts"

export const shownNotifications: { readonly title: string; readonly body: string }[] = []

/** Drawn in a corner of the window: Chromium offers the system's notifications to web pages only. */
export class Notification extends PartOfElectron implements Pick<Electron.Notification, "show"> {
  private readonly text: { readonly title: string; readonly body: string }

  static isSupported(): boolean {
    return true
  }

  constructor({ title = "", body = "" }: Electron.NotificationConstructorOptions = {}) {
    super()
    this.text = { title, body }
  }

  show(): void {
    shownNotifications.push(this.text)
    BrowserWindow.getFocusedWindow()?.webContents.tell({ kind: "notification", ...this.text })
  }
}
