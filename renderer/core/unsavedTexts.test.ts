/*
 * Checks that typed text survives the end of a page, and that dropping it or signing out removes
 * it. Each test begins with an empty in-memory database, and each freshPage call loads the module
 * anew, so two pages share the database but not their waiting texts.
 */
import { IDBFactory } from "fake-indexeddb"
import { beforeEach, expect, test, vi } from "vitest"

/** The module as a page has it that was just loaded. */
async function freshPage() {
  // Without the reset the import would give back the cached module, and a read could be answered
  // from its memory instead of the disk.
  vi.resetModules()
  return import("./unsavedTexts.ts")
}

beforeEach(() => void vi.stubGlobal("indexedDB", new IDBFactory()))

test("what was typed is found after a kill, until it is dropped; with a reload not even the last letter goes", async () => {
  const { keepUnsavedText } = await freshPage()
  keepUnsavedText("ann", () => "draft", 10)
  keepUnsavedText("ann", () => "draft, longer", 10)
  await expect.poll(async () => (await freshPage()).readUnsavedText("ann")).toBe("draft, longer")

  const later = await freshPage()
  // A pause of a minute cannot run out during the test, so the first read comes from memory and
  // pagehide has to bring the text to the disk.
  later.keepUnsavedText("ann", () => "last letter", 60_000)
  expect(await later.readUnsavedText("ann")).toBe("last letter")
  window.dispatchEvent(new Event("pagehide"))
  const { dropUnsavedText, readUnsavedText } = await freshPage()
  expect(await readUnsavedText("ann")).toBe("last letter")
  expect(await readUnsavedText("bob")).toBeUndefined()
  dropUnsavedText("ann")
  expect(await readUnsavedText("ann")).toBeUndefined()
})

test("signing out leaves nothing, nor does a screen that closes because of it", async () => {
  const { forgetUnsavedTexts, keepUnsavedText } = await freshPage()
  keepUnsavedText("ann", () => "draft", 0)
  await expect.poll(async () => (await freshPage()).readUnsavedText("ann")).toBe("draft")
  forgetUnsavedTexts()
  keepUnsavedText("ann", () => "draft", 0)
  // Gives a timer of 0 ms the time to write, had the call after signing out started one.
  await new Promise(resolve => setTimeout(resolve, 20))
  await expect.poll(async () => (await freshPage()).readUnsavedText("ann")).toBeUndefined()
})

test("where the browser offers no disk, the text outlives its screen", async () => {
  vi.stubGlobal("indexedDB", undefined)
  const { keepUnsavedText, readUnsavedText } = await freshPage()
  const failure = vi.spyOn(console, "warn").mockImplementation(() => {})
  keepUnsavedText("ann", () => "draft", 0)
  await expect.poll(() => failure).toHaveBeenCalled()
  expect([await readUnsavedText("ann"), await readUnsavedText("bob")]).toEqual(["draft", undefined])
})
