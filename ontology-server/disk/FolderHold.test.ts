/*
 * Plays a full disk on which a new record gets a name but no content, so that `FolderHold.take`
 * has to reuse the bytes of a former record. Three servers then compete for the folder, and a
 * later one follows the winner.
 */
import { mkdir, open, readdir, utimes, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test, vi } from "vitest"
import { temporaryFolder } from "../testServer.ts"
import { FolderHold } from "./FolderHold.ts"

vi.mock("./replaceFile.ts", () => ({
  /** A full disk still has room for names. */
  async writeFlushed(path: string): Promise<void> {
    // A name already taken still fails with `EEXIST`, which tells a server that another was
    // faster.
    await (await open(path, "wx")).close()
    throw Object.assign(new Error("no space left on device"), { code: "ENOSPC" })
  },
}))

test("on a full disk one of several servers takes over the record of a killed one", async () => {
  const folder = await temporaryFolder()
  const times = { renewal: 40, patience: 400, longAgo: 60_000 }
  await expect(FolderHold.take(folder, "nobody before", times)).rejects.toThrow("no space")
  expect(await readdir(join(folder, "holder"))).toEqual([])

  const record = join(folder, "holder/7")
  await mkdir(join(folder, "holder"), { recursive: true })
  // The long place leaves enough bytes for any new record; what remains is filled with spaces.
  await writeFile(record, JSON.stringify({ id: "killed", host: "there", process: 1, place: "x".repeat(300) }))
  await utimes(record, 0, 0)
  // The empty record has no room to give, so 7 is overwritten and renamed to 9.
  await writeFile(join(folder, "holder/8"), "")
  await utimes(join(folder, "holder/8"), 0, 0)
  const places = ["one", "another", "a third"]
  const servers = await Promise.allSettled(places.map(place => FolderHold.take(folder, place, times)))
  const holds = servers.flatMap(server => (server.status === "fulfilled" ? [server.value] : []))
  expect(holds).toHaveLength(1)
  await holds[0]?.check()
  expect(await readdir(join(folder, "holder"))).toEqual(["9"])

  // Its record stays for the next one.
  await holds[0]?.free()
  const next = await FolderHold.take(folder, "later", times)
  await next.check()
  await next.free()
})
