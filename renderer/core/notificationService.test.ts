import { afterEach, expect, test, vi } from "vitest"
import type { PageToHostMessage } from "../../protocol/hostMessages.ts"
import { NotificationService } from "./notificationService.ts"

afterEach(() => {
  delete window.vscode
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

function browserThatAnswers(permission: NotificationPermission) {
  const shown: { title: string; close: ReturnType<typeof vi.fn> }[] = []
  class FakeNotification {
    static permission = permission
    close = vi.fn()
    constructor(title: string) {
      shown.push({ title, close: this.close })
    }
  }
  vi.stubGlobal("Notification", FakeNotification)
  return shown
}

test("a notice goes to the host and to every subscriber once", () => {
  const sent: PageToHostMessage[] = []
  window.vscode = { postMessage: message => sent.push(message) }
  const service = new NotificationService()
  const first = vi.fn()
  const second = vi.fn()
  const unsubscribe = service.onToast(first)
  service.onToast(second)
  service.success("Saved", "pizza.owl")
  unsubscribe()
  service.info("Later", "")

  const saved = { title: "Saved", message: "pizza.owl", type: "success", duration: 5000 }
  expect(first).toHaveBeenCalledExactlyOnceWith(saved)
  expect(second).toHaveBeenCalledTimes(2)
  expect(sent[0]).toEqual({
    type: "showNotification",
    notification: { type: "success", title: "Saved", message: "pizza.owl", actions: [] },
  })
})

test("with the user's leave the browser shows a notice, for its time, in place of a toast", () => {
  vi.useFakeTimers()
  const shown = browserThatAnswers("granted")
  const service = new NotificationService()
  const toast = vi.fn()
  service.onToast(toast)
  service.onUnseenToast(toast)
  service.error("Upload failed", "Too large")
  expect(shown.map(({ title }) => title)).toEqual(["Upload failed"])
  vi.advanceTimersByTime(7999)
  expect(shown[0]?.close).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(shown[0]?.close).toHaveBeenCalledOnce()
  expect(toast).not.toHaveBeenCalled()
})

test("beside the host the page tells only what must not go unseen", () => {
  window.vscode = { postMessage: () => {} }
  const service = new NotificationService()
  const shown: string[] = []
  service.onUnseenToast(({ title }) => shown.push(title))
  service.success("Undo", "Undid: Add Wine")
  service.error("Save Failed", "")
  service.notify({ title: "Saving…", message: "", type: "info", during: Promise.resolve() })
  expect(shown).toEqual(["Save Failed", "Saving…"])
})

test("a toast that no screen takes is shown by the page itself", () => {
  browserThatAnswers("default")
  const service = new NotificationService()
  const fallback = vi.fn()
  const screen = vi.fn()
  service.onUnseenToast(fallback)
  const close = service.onToast(screen)
  service.warning("One", "")
  expect([fallback.mock.calls.length, screen.mock.calls.length]).toEqual([0, 1])
  close()
  service.warning("Two", "")
  expect([fallback.mock.calls.length, screen.mock.calls.length]).toEqual([1, 1])
})
