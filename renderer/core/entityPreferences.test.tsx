/*
 * Mounts the preferences hook in its real provider and checks what it takes from local storage and
 * writes back. Every `open()` mounts a new provider, so a later one learns of an earlier one only
 * through storage. The last test expects an unsaved state although the one before it saves, so
 * storage has to be empty when a test starts.
 */
import { act, renderHook } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import {
  defaultEntityPreferences,
  EntityPreferencesProvider,
  useEntityPreferences,
} from "./entityPreferences.tsx"

const open = () => renderHook(useEntityPreferences, { wrapper: EntityPreferencesProvider }).result
const stored = () => JSON.parse(localStorage.getItem("entityPreferences") ?? "")

// In the last text, null has the same `typeof` as the default object, so `layOver` descends into
// it and only there falls back to the defaults.
test.each(["null", "{}", "[]", "7", "{broken", '{"defaultAnnotations":null}'])(
  "%s gives the defaults",
  text => {
    vi.spyOn(console, "error").mockImplementation(() => {})
    localStorage.setItem("entityPreferences", text)
    expect(open().current.preferences).toEqual(defaultEntityPreferences)
    expect(stored()).toEqual(defaultEntityPreferences)
  },
)

// `gone` disappears because the merge walks the names of the defaults, not those of the record.
test("an older record keeps what it says and gains the rest", () => {
  const older = { confirmBeforeDelete: false, defaultAnnotations: { comment: true }, gone: 1 }
  localStorage.setItem("entityPreferences", JSON.stringify(older))
  const preferences = open()
  const expected = {
    ...defaultEntityPreferences,
    confirmBeforeDelete: false,
    defaultAnnotations: { ...defaultEntityPreferences.defaultAnnotations, comment: true },
  }
  expect(preferences.current.preferences).toEqual(expected)
  act(() => preferences.current.updatePreferences({ ...expected, enableDragDrop: false }))
  expect(stored()).toMatchObject({ enableDragDrop: false, confirmBeforeDelete: false })
})

// The first mount already stores the defaults, yet the second still reports false: the flag has a
// key of its own, which only `updatePreferences` writes.
test("the defaults count as the user's own only once they were saved", () => {
  expect([open().current.areSaved, open().current.areSaved]).toEqual([false, false])
  const preferences = open()
  act(() => preferences.current.updatePreferences(defaultEntityPreferences))
  expect([preferences.current.areSaved, open().current.areSaved]).toEqual([true, true])
})
