/*
 * Hands a notice to the host if the page has one, otherwise to the page's own notification
 * service; the desktop app uses both ways.
 */
import { noticeTitles } from "../../protocol/hostMessages.ts"
import { isDesktopApp } from "../core/hostEnvironment.ts"
import { notificationService } from "../core/notificationService.ts"

/** A one-line notice, shown by the page's host where there is one. */
export function notifyUser(message: string, level: keyof typeof noticeTitles = "info"): void {
  // Errors stay longer. The host's message carries no duration.
  const duration = level === "error" ? 8000 : 5000
  const notice = { title: noticeTitles[level], message, type: level, duration }
  if (!window.vscode) {
    notificationService.notify(notice)
    return
  }
  window.vscode.postMessage({ type: "notification", level, message })
  if (isDesktopApp()) notificationService.showInPage(notice, true)
}
