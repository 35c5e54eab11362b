/*
 * Checks that a report about an ontology no longer open neither locks it nor voids the pending
 * answer about the open one.
 */
import { expect, test, vi } from "vitest"
import { followRecoveryLock, isRecoveryLocked, noteRecoveryProblem } from "./recoveryLock.ts"

test("what an ontology left behind reports does not hide the lock of the open one", async () => {
  vi.spyOn(globalThis, "fetch").mockImplementation(async address =>
    Response.json({ locked: String(address).includes("/open/") }),
  )
  const leave = followRecoveryLock("open")
  // Comes while the first request is still under way.
  noteRecoveryProblem("left")
  await expect.poll(() => isRecoveryLocked("open")).toBe(true)
  expect(isRecoveryLocked("left")).toBe(false)
  leave()
  vi.restoreAllMocks()
})
