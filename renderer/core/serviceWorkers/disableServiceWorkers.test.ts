/*
 * Puts a fake `serviceWorker` on the navigator's prototype and checks that the inert one hides it.
 */
import { afterEach, expect, test } from "vitest"
import { disableServiceWorkers } from "./disableServiceWorkers.ts"

const prototype = Object.getPrototypeOf(navigator)

afterEach(() => Reflect.deleteProperty(prototype, "serviceWorker"))

test("a service worker can be asked for but never comes", async () => {
  const register = () => Promise.reject(new Error("The browser's own was called"))
  Object.defineProperty(prototype, "serviceWorker", { configurable: true, get: () => ({ register }) })
  disableServiceWorkers()
  // The fake would reject here, so an answer at all shows that the replacement was asked.
  const registration = await navigator.serviceWorker.register("/worker.js")
  expect(registration).toMatchObject({ installing: null, waiting: null, active: null })
  expect(await navigator.serviceWorker.getRegistrations()).toEqual([])
  // Defined without `configurable`, the replacement cannot be redefined.
  expect(() => Object.defineProperty(navigator, "serviceWorker", { value: { register } })).toThrow()
})
