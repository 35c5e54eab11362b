import { expect, onTestFinished, test, vi } from "vitest"
import type { PageToHostMessage } from "../../protocol/hostMessages.ts"
import { notificationService } from "../core/notificationService.ts"
import { notifyUser } from "./notifyUser.ts"

test("the desktop tells of a failure in the window too; a code editor shows it once", () => {
  const sent: PageToHostMessage[] = []
  const toasts: string[] = []
  onTestFinished(notificationService.onToast(({ title, message }) => toasts.push(`${title}: ${message}`)))
  onTestFinished(() => void vi.unstubAllGlobals())
  vi.stubGlobal("vscode", { postMessage: (message: PageToHostMessage) => sent.push(message) })
  notifyUser("Renamed")
  // The bridge makes the page count as the desktop app while `vscode` stays in place, so this
  // notice takes both ways.
  vi.stubGlobal("desktopBridge", {})
  notifyUser("Not renamed", "error")
  expect(sent).toEqual([
    { type: "notification", level: "info", message: "Renamed" },
    { type: "notification", level: "error", message: "Not renamed" },
  ])
  expect(toasts).toEqual(["Error: Not renamed"])
})
