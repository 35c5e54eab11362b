/*
 * Gives the splash page two calls into the desktop process: log lines come in on one channel, and
 * the wish to quit goes out on another.
 */
import { contextBridge, ipcRenderer } from "electron"
import type { ServiceLogLevel, ServiceLogLine } from "../../protocol/records.ts"

/** The splash page's only way to the desktop process. */
export interface SplashBridge {
  onLog(callback: (level: ServiceLogLevel, message: string) => void): void
  quit(): Promise<void>
}

const splashBridge: SplashBridge = {
  onLog: callback =>
    void ipcRenderer.on("service-log", (_event, { level, msg }: ServiceLogLine) => callback(level, msg)),
  quit: () => ipcRenderer.invoke("splash:quit"),
}

contextBridge.exposeInMainWorld("splashBridge", splashBridge)
