/*
 * Saves texts into a real temporary folder, made anew for each test and removed afterwards.
 * Besides the contents, the tests compare the names left in the folder, which would show a
 * temporary file that was not cleaned up.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, symlinkSync } from "node:fs"
import { chmod, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { saveTextFile } from "./saveTextFile.ts"

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "save-"))
})
afterEach(() => rmSync(folder, { recursive: true }))

test("a file is replaced whole or not at all, and keeps its rights", async () => {
  const path = join(folder, "wine.owl")
  await writeFile(path, "old")
  // Set by chmod because the umask would cut a mode given at creation: 0o666 under the common
  // umask 0o022 becomes 0o644.
  await chmod(path, 0o666)
  await saveTextFile(path, "ä")
  expect(readFileSync(path, "utf8")).toBe("ä")
  expect(statSync(path).mode & 0o777).toBe(0o666)

  mkdirSync(join(folder, "taken.owl", "inside"), { recursive: true })
  await expect(saveTextFile(join(folder, "taken.owl"), "new")).rejects.toThrow(
    "“taken.owl” is a folder, not a file.",
  )
  await expect(saveTextFile(join(folder, "gone", "wine.owl"), "new")).rejects.toThrow(
    "“gone” does not exist any more.",
  )
  expect(readdirSync(folder).sort()).toEqual(["taken.owl", "wine.owl"])
})

test("the longest name can be saved, and the file that a link has lost", async () => {
  // Common file systems allow 255 bytes for a name, so a temporary name made by adding to this one
  // would be too long.
  const name = "x".repeat(255)
  await saveTextFile(join(folder, name), "long")
  symlinkSync("lost.owl", join(folder, "link.owl"))
  await saveTextFile(join(folder, "link.owl"), "found")
  expect(readFileSync(join(folder, "lost.owl"), "utf8")).toBe("found")
  expect(readdirSync(folder).sort()).toEqual(["link.owl", "lost.owl", name])
})

test.runIf(process.platform === "linux")("a file that can only be read stays as it is", async () => {
  // Everybody may write in the folder, so it is the file's own mode that has to stop the save.
  await chmod(folder, 0o777)
  const path = join(folder, "wine.owl")
  await writeFile(path, "old", { mode: 0o444 })
  const isRoot = process.getuid?.() === 0
  // No file is closed to root.
  if (isRoot) process.seteuid?.(65_534)
  try {
    await expect(saveTextFile(path, "new")).rejects.toThrow("“wine.owl” cannot be read or changed")
  } finally {
    // Needed even after a failed expectation, or the process would go on without root's rights.
    if (isRoot) process.seteuid?.(0)
  }
  expect(readFileSync(path, "utf8")).toBe("old")
  expect(readdirSync(folder)).toEqual(["wine.owl"])
})
