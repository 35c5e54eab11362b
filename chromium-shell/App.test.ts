/*
 * Starts the desktop process where it cannot run, once without a usable Chromium and once without
 * a writable data folder, and expects exit code 1 and a printed reason each time.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, expect, test } from "vitest"
import { launchDesktop } from "./testInterface.ts"

const folder = mkdtempSync(join(tmpdir(), "app-"))
/**
 * An empty plain file serves both rows: it cannot run as a program, and no folder can be made
 * beneath it.
 */
const file = join(folder, "no-folder")
writeFileSync(file, "")
afterAll(() => rmSync(folder, { recursive: true, maxRetries: 5 }))

test.each([
  [
    "without Chromium",
    { userData: join(folder, "data"), environment: { CHROMIUM_PATH: file } },
    "window cannot open",
  ],
  ["without a folder for its data", { userData: join(file, "data") }, "cannot write to its folder"],
])("%s the application says so and ends with 1", async (_, options, reason) => {
  const desktop = launchDesktop(options)
  expect(await desktop.exited).toBe(1)
  await expect.poll(desktop.output).toContain(reason)
})
