import { expect, onTestFinished, test } from "vitest"
import { createEditorScreenStore } from "./createEditorScreenStore.ts"
import { startEffects } from "./effects.ts"
import { releaseNotesGroup } from "./releaseNotes.ts"

function start() {
  const store = createEditorScreenStore()
  onTestFinished(startEffects(store, releaseNotesGroup.effects ?? []))
  return store
}

test("the notes of a version open until they were closed once", async () => {
  localStorage.clear()
  const { getState } = start()
  await expect.poll(() => getState().dialogs.releaseNotes).toBeDefined()
  getState().markReleaseNotesSeen()
  const next = start()
  await expect.poll(() => next.getState().appVersion).not.toBe("")
  expect(next.getState().dialogs.releaseNotes).toBeUndefined()
})
