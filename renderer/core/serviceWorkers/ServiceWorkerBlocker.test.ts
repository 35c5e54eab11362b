/*
 * Loads the module once, then checks which console lines and page errors about workers it
 * swallows.
 */
import { expect, test, vi } from "vitest"

test("only the noise about service workers is dropped", async () => {
  const lines: string[] = []
  for (const level of ["error", "warn", "log"] as const) {
    vi.spyOn(console, level).mockImplementation(text => void lines.push(`${level}: ${text}`))
  }
  // Loading patches the console, so the spies must stand before it: the module keeps the methods
  // it finds as its writers.
  await import("./ServiceWorkerBlocker.ts")
  console.error("Could not register the worker")
  console.error(new Error("Failed to register a ServiceWorker"))
  console.warn("A service worker is missing")
  console.log("Webview fatal error: service worker")
  console.warn("Could not register the plugin")
  console.log("service worker")
  expect(lines).toEqual(["warn: Could not register the plugin", "log: service worker"])

  const later = vi.fn()
  window.addEventListener("error", later)
  const fire = (message: string) => {
    const event = new ErrorEvent("error", { message, cancelable: true })
    window.dispatchEvent(event)
    return event.defaultPrevented
  }
  expect([fire("InvalidStateError: worker"), fire("x is not a function")]).toEqual([true, false])
  // The module's listener was added earlier and stops the first event, so only the second arrives
  // here.
  expect(later).toHaveBeenCalledTimes(1)
})
