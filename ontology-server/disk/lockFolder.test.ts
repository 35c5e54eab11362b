/*
 * Holds a folder in two ways and checks that one server at a time gets it: by the name that a
 * process listens on, and by a record in the folder, for servers that share only the disk. Real
 * temporary folders are moved, copied and taken away while they are held. Short times let a hold
 * lapse within a fraction of a second.
 */
import { cp, rename, rm, stat } from "node:fs/promises"
import { hostname } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { expect, test } from "vitest"
import { temporaryFolder } from "../testServer.ts"
import { FolderHold } from "./FolderHold.ts"
import { isLockCopied, lockFolder } from "./lockFolder.ts"

test("a folder is locked by whatever path it is reached, until it is freed", async () => {
  const folder = await temporaryFolder()
  // Both start in a folder without a secret, so they also race to write it; the loser reads the
  // winner's and finds that name taken.
  const [first, second] = await Promise.all([lockFolder(folder), lockFolder(folder)])
  expect([first, second].filter(free => free)).toHaveLength(1)
  const moved = join(await temporaryFolder(), "moved")
  await rename(folder, moved)
  // The secret moves along with the folder, and a rename keeps the inode that serves as sign.
  expect(await lockFolder(moved)).toBeUndefined()
  expect(await isLockCopied(moved)).toBe(false)
  const copy = join(await temporaryFolder(), "copy")
  await cp(moved, copy, { recursive: true })
  // A copy has the same secret, so the same name is taken, but its lock file has another inode
  // than the holder tells.
  expect([await lockFolder(copy), await isLockCopied(copy)]).toEqual([undefined, true])
  expect((await stat(join(moved, "lock"))).mode & 0o077).toBe(0)
  await (first ?? second)?.()
  const free = await lockFolder(moved)
  expect(free).toBeDefined()
  await free?.()
})

test("servers that see only the folder keep out of each other's way", async () => {
  const folder = await temporaryFolder()
  const times = { renewal: 40, patience: 400, longAgo: 60_000 }
  const first = await FolderHold.take(folder, "one container", times)
  const second = () => FolderHold.take(folder, "another", times)
  await expect(second()).rejects.toThrow(`The server on ${hostname()} (process ${process.pid}) is using`)
  await first.check()
  await first.free()
  // This one sleeps, and does not know that it was taken for dead.
  const sleeper = await FolderHold.take(folder, "one container", { ...times, renewal: 100_000 })
  // No renewal comes within the patience of 400, as the sleeper's next is due after 100000. Which
  // of the two wins is open, hence the sorting.
  const successors = await Promise.allSettled([second(), FolderHold.take(folder, "a third", times)])
  expect(successors.map(({ status }) => status).sort()).toEqual(["fulfilled", "rejected"])
  await expect(sleeper.check()).rejects.toThrow("Another server has taken over")
  for (const each of successors) if (each.status === "fulfilled") await each.value.free()
})

test("a folder that is away for a while is not lost, nor one whose record somebody has deleted", async () => {
  const folder = await temporaryFolder()
  // Being away for 200 leaves room for about ten renewals that fail, yet is only half the
  // patience.
  const times = { renewal: 20, patience: 400, longAgo: 60_000 }
  const hold = await FolderHold.take(folder, "one container", times)
  let isLost = false
  void hold.lost.then(() => {
    isLost = true
  })
  await rename(folder, `${folder}-away`)
  await expect(hold.check()).rejects.toThrow("cannot be reached")
  // Time for some renewals.
  await wait(200)
  await rename(`${folder}-away`, folder)
  await hold.check()
  await rm(join(folder, "holder"), { recursive: true })
  await expect(hold.check()).rejects.toThrow("cannot be reached")
  // A rejection becomes its text here, so polling goes on until the check succeeds again.
  await expect.poll(() => hold.check().then(() => "held", String)).toBe("held")
  await expect(FolderHold.take(folder, "another", times)).rejects.toThrow("Stop it first")
  expect(isLost).toBe(false)
  await hold.free()
  const next = await FolderHold.take(folder, "another", times)
  await expect(hold.check()).rejects.toThrow("Another server has taken over")
  await next.free()
})
