import { existsSync } from "node:fs"
import { join } from "node:path"
import { app, Menu, Tray } from "electron"
import { openLogs } from "./createRequestHandlers.ts"

/** Kept from being collected, which would remove the icon. */
let tray: Tray | undefined

/** The icon in the system's tray; an application without the image has none. */
export function setupTray(mainWindow: { readonly open: () => void; readonly focus: () => void }): void {
  const icon = join(app.getAppPath(), "assets", "tray-icon.png")
  if (!existsSync(icon)) return
  tray = new Tray(icon)
  tray.setToolTip("Kelvarin Studio")
  tray.setContextMenu(
    Menu.buildFromTemplate([
      { label: "Open Kelvarin Studio", click: mainWindow.open },
      { type: "separator" },
      { label: "Open Logs…", click: () => void openLogs() },
      { type: "separator" },
      { label: "Quit", click: () => app.quit() },
    ]),
  )
  tray.on("double-click", mainWindow.focus)
}
