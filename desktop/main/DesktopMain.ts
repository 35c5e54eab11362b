import { app } from "electron"
import { loadUpdateClient } from "../services/AutoUpdater.ts"
import { backend } from "../services/backend.ts"
import { DesktopProcess } from "./DesktopProcess.ts"
import { pageOrigin, registerPageScheme } from "./servePage.ts"

if (process.platform === "linux") {
  if (process.env.WAYLAND_DISPLAY) process.env.XDG_SESSION_TYPE = "wayland"
  app.commandLine.appendSwitch("ozone-platform-hint", "auto")
}
// The installer's name for the application: Windows shows no notice of any other.
if (process.platform === "win32") app.setAppUserModelId("studio.kelvarin.desktop")
registerPageScheme()
// Proxy and server answer this page and no other.
process.env.KELVARIN_ALLOWED_ORIGINS ??= pageOrigin

// The instance that runs already gets this one's command line.
if (app.requestSingleInstanceLock()) {
  const updateClient = app.isPackaged && process.platform === "win32" ? await loadUpdateClient() : undefined
  new DesktopProcess({ backend, updateClient })
} else app.quit()
