/*
 * Checks that a store denied localStorage keeps its entries in memory and removes by beginning.
 */
import { expect, test, vi } from "vitest"

test("where the browser denies storage, everything lasts as long as the page", async () => {
  vi.resetModules()
  vi.spyOn(window, "localStorage", "get").mockImplementation(() => {
    throw new DOMException("Access is denied for this document.", "SecurityError")
  })
  const { localStore } = await import("./browserStorage.ts")
  for (const key of ["ann.draft", "ann.chat", "theme"]) localStore.set(key, "1")
  localStore.removeAll("ann.")
  localStore.remove("nothing")
  // Reads still come from memory, since the store chose it at its first write.
  vi.restoreAllMocks()
  expect(["ann.draft", "ann.chat", "theme"].map(localStore.get)).toEqual([null, null, "1"])
})
