/*
 * Checks the order in which `useEntityEdits` runs edits and when it reads the entity again. The
 * hook runs with a real `EntityReadings` whose one reading is a spy, and the actions themselves
 * move the fake clock, so that anything that fails to wait its turn shows up in the steps.
 */
import { act, renderHook } from "@testing-library/react"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { apiClient } from "../core/apiClient.ts"
import { announceAppliedMutation } from "../core/committedChanges.ts"
import { notificationService } from "../core/notificationService.ts"
import { sharedCopy } from "../core/ontologyCopy.ts"
import { editsAnswered } from "../ui/unfinishedWork.ts"
import { EntityReadings } from "./EntityReadings.ts"
import { useEntityEdits } from "./useEntityEdits.ts"

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal("desktopBridge", {})
  vi.spyOn(apiClient, "get").mockResolvedValue({ owlapiReady: true })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

function drawEdits() {
  const readings = new EntityReadings()
  const read = vi.fn(async () => {})
  // Outdated by a committed change without a `change` of its own.
  readings.add({ load: read, isOutdated: ({ change }) => !change })
  const { result } = renderHook(() => useEntityEdits(sharedCopy("p"), readings))
  // Looks up the result at each call, so `isSaving` comes from the latest render.
  return { read, edits: () => result.current }
}

test("of two quick edits the second waits for the first, and is made although that is refused", async () => {
  const { read, edits } = drawEdits()
  const error = vi.spyOn(notificationService, "error").mockImplementation(() => {})
  const steps: string[] = []
  const refused = async () => {
    steps.push("first")
    // Time passes inside the first edit; a second one that did not wait would put its step before
    // `refused`.
    await vi.advanceTimersByTimeAsync(100)
    steps.push("refused")
    throw new Error("Not allowed")
  }
  await act(async () => {
    const first = edits().editOrTell({ title: "Save Failed", text: "Failed to add “Functional”" }, refused)
    const second = edits().edit(async () => {
      steps.push("second")
      announceAppliedMutation("p", [], undefined, false)
    })
    await Promise.all([first, second])
  })
  expect(steps).toEqual(["first", "refused", "second"])
  expect(error).toHaveBeenCalledExactlyOnceWith("Save Failed", "Failed to add “Functional”: Not allowed")
  // The announced change leaves the missed list once it is followed, so later catch-ups do not
  // read for it again.
  expect(read).toHaveBeenCalledOnce()
  expect(edits().isSaving).toBe(false)
})

test("undo waits for an edit that has yet to begin", async () => {
  const { edits } = drawEdits()
  const steps: string[] = []
  const step = (name: string) => async () => {
    await vi.advanceTimersByTimeAsync(100)
    steps.push(name)
  }
  await act(async () => {
    const both = [edits().edit(step("first")), edits().edit(step("second"))]
    // Edits are noted when queued, not when begun. Otherwise `undo` could land between `first` and
    // `second`.
    await editsAnswered()
    steps.push("undo")
    await Promise.all(both)
  })
  expect(steps).toEqual(["first", "second", "undo"])
})

test("a dialog hears why its edit failed; what others change meanwhile is read when it has ended", async () => {
  const { read, edits } = drawEdits()
  await act(async () => {
    const edit = edits().edit(async () => {
      announceAppliedMutation("p", [{ type: "addPropertyRange" }], undefined, false)
      await vi.advanceTimersByTimeAsync(300)
      // If this fails, its error replaces `Taken` and the expectation below fails too.
      expect(read).not.toHaveBeenCalled()
      throw new Error("Taken")
    })
    await expect(edit).rejects.toThrow("Taken")
  })
  // Catching up happens in `finally`, so a failed edit reads as well.
  expect(read).toHaveBeenCalledOnce()
})
