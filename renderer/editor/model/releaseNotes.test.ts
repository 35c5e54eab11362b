/*
 * Checks when the release notes dialog opens by itself, by opening one editor after another within
 * a single test. Each opening builds a fresh store, so what carries over between them is the
 * version kept in localStorage. The order of the openings therefore matters: every expectation
 * rests on what the earlier steps stored.
 */
import { expect, onTestFinished, test } from "vitest"
import { createEditorScreenStore } from "./createEditorScreenStore.ts"
import { startEffects } from "./effects.ts"
import { releaseNotesGroup } from "./releaseNotes.ts"

function start() {
  const store = createEditorScreenStore()
  onTestFinished(startEffects(store, releaseNotesGroup.effects ?? []))
  return store
}

test("whoever knew an earlier version sees the notes of the new one until they were closed; a newcomer sees none", async () => {
  const openEditor = async () => {
    const { getState } = start()
    // The effect sets the version and decides about the dialog in the same synchronous callback,
    // so once the version shows, the dialog's state is settled too.
    await expect.poll(() => getState().appVersion).not.toBe("")
    return { ...getState(), hasNotes: getState().dialogs.releaseNotes !== undefined }
  }
  expect((await openEditor()).hasNotes).toBe(false)
  expect((await openEditor()).hasNotes).toBe(false)
  localStorage.setItem("kelvarin_release_notes_seen", "0.9.0")
  // Showing the notes stores nothing, so the next opening shows them again.
  expect((await openEditor()).hasNotes).toBe(true)
  const { hasNotes, markReleaseNotesSeen } = await openEditor()
  expect(hasNotes).toBe(true)
  markReleaseNotesSeen()
  expect((await openEditor()).hasNotes).toBe(false)
})
