/*
 * Locks a real temporary folder twice at once, then moves it while the lock is held.
 */
import { rename, stat } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { temporaryFolder } from "../testServer.ts"
import { lockFolder } from "./lockFolder.ts"

test("a folder is locked by whatever path it is reached, until it is freed", async () => {
  const folder = await temporaryFolder()
  const [first, second] = await Promise.all([lockFolder(folder), lockFolder(folder)])
  expect([first, second].filter(free => free)).toHaveLength(1)
  const moved = join(await temporaryFolder(), "moved")
  await rename(folder, moved)
  // The secret moved along with the folder, so the new path leads to the same lock name.
  expect(await lockFolder(moved)).toBeUndefined()
  // No rights for group or others: 0o600 & 0o077 is 0.
  expect((await stat(join(moved, "lock"))).mode & 0o077).toBe(0)
  await (first ?? second)?.()
  const free = await lockFolder(moved)
  expect(free).toBeDefined()
  await free?.()
})
