import { mkdirSync } from "node:fs"
import { join } from "node:path"
import { app, dialog } from "electron"
import { appendCapped } from "../services/LogHygiene.ts"

/** Writes one line to the crash log. Logging a failure never raises a second one. */
export function writeCrashLog(label: string, error: unknown): void {
  try {
    const folder = app.getPath("userData")
    mkdirSync(folder, { recursive: true })
    appendCapped(join(folder, "crash.log"), `[${new Date().toISOString()}] ${label}: ${traceOf(error)}\n`)
  } catch {
    // The process may be on its way out.
  }
}

/** Whatever ends this process, no child process outlives it. */
export function installCrashNet(killChildrenNow: () => void): void {
  process.on("uncaughtException", error => {
    writeCrashLog("uncaughtException", error)
    killChildrenNow()
    dialog.showErrorBox("Kelvarin Studio crashed", traceOf(error))
    app.exit(1)
  })
  process.on("unhandledRejection", reason => writeCrashLog("unhandledRejection", reason))
  process.on("exit", killChildrenNow)
  let isEnding = false
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) {
    process.on(signal, () => {
      // The terminal sends it, and so does the process that started this one.
      if (isEnding) return
      isEnding = true
      writeCrashLog(signal, "received signal, shutting down")
      killChildrenNow()
      app.exit(0)
    })
  }
}

function traceOf(error: unknown): string {
  return error instanceof Error ? (error.stack ?? error.message) : String(error)
}
