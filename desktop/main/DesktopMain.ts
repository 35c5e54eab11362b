import { fileURLToPath } from "node:url"
import { app, BrowserWindow, ipcMain } from "electron"

const isDev = process.env.DESKTOP_IS_DEV === "1" || (!app.isPackaged && process.env.DESKTOP_IS_DEV !== "0")
const apiBaseUrl = process.env.DESKTOP_DEV_API_URL ?? "http://localhost:8083"
const config = { apiBaseUrl, fusekiUrl: "", isDesktop: true, isDev, appVersion: app.getVersion() }

ipcMain.handle("config:get", () => config)
ipcMain.on("config:get-sync", event => {
  event.returnValue = config
})

await app.whenReady()
const window = new BrowserWindow({
  width: 1400,
  height: 900,
  title: "Kelvarin Studio",
  webPreferences: { preload: fileURLToPath(new URL("../dist/RendererBridge.cjs", import.meta.url)) },
})
await window.loadURL(process.env.DESKTOP_DEV_UI_URL ?? "http://localhost:5173")
