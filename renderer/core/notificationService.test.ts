/*
 * Checks the routes that a notice can take: with a host it is posted there and also reaches the
 * subscribers in the page; without one, and with permission granted, it becomes a browser
 * notification and no toast. Each test puts its fakes on the window before it constructs a
 * service.
 */
import { afterEach, expect, test, vi } from "vitest"
import type { PageToHostMessage } from "../../protocol/hostMessages.ts"
import { NotificationService } from "./notificationService.ts"

afterEach(() => {
  // A leftover host would be picked up by the next service, and a host rules out browser
  // notifications.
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
  // By now only `second` is subscribed, so it ends with two calls and `first` with one.
  service.info("Later", "")

  const saved = { title: "Saved", message: "pizza.owl", type: "success", duration: 5000 }
  expect(first).toHaveBeenCalledExactlyOnceWith(saved, true)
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
  service.error("Upload failed", "Too large")
  expect(shown.map(({ title }) => title)).toEqual(["Upload failed"])
  // `error` sets a duration of 8000 ms, so the notification is still open at 7999 and closes one
  // millisecond later.
  vi.advanceTimersByTime(7999)
  expect(shown[0]?.close).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(shown[0]?.close).toHaveBeenCalledOnce()
  expect(toast).not.toHaveBeenCalled()
})
