import { notificationService } from "../core/notificationService.ts"

const titles = { info: "Notice", warning: "Heads up", error: "Error" }

/** A one-line notice, shown by the page's host where there is one. */
export function notifyUser(message: string, level: keyof typeof titles = "info"): void {
  if (window.vscode) {
    window.vscode.postMessage({ type: "notification", level, message })
    return
  }
  const duration = level === "error" ? 8000 : 5000
  notificationService.notify({ title: titles[level], message, type: level, duration })
}
