import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { saveTextFile } from "./saveTextFile.ts"

test("a file is replaced whole or not at all", async () => {
  const folder = mkdtempSync(join(tmpdir(), "save-"))
  const path = join(folder, "wine.owl")
  writeFileSync(path, "old", { mode: 0o640 })
  await saveTextFile(path, "ä")
  expect(readFileSync(path, "utf8")).toBe("ä")
  expect(statSync(path).mode & 0o777).toBe(0o640)

  mkdirSync(join(folder, "taken.owl", "inside"), { recursive: true })
  await expect(saveTextFile(join(folder, "taken.owl"), "new")).rejects.toThrow()
  expect(readdirSync(folder).sort()).toEqual(["taken.owl", "wine.owl"])
  rmSync(folder, { recursive: true })
})
