/*
 * Runs an append-only log against real files in a temporary folder, then cuts them, moves them
 * away or makes a flush fail. What survives is judged by opening the log again, as the next start
 * would. Entries go in through `append`, whose last argument takes a change back; it throws where
 * the entry has to reach the disk. `folder` and `path` are set anew before each test, and helpers
 * read `path` when called, so a test may point it elsewhere.
 */
import { appendFile, mkdir, mkdtemp, open, readFile, rename, rm, stat, truncate } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { packLog } from "../store/packLog.ts"
import { AppendLog, readBodies, readBody } from "./AppendLog.ts"

let folder: string
let path: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "log-"))
  path = join(folder, "changes.log")
})
afterEach(() => rm(folder, { recursive: true }))

const unexpected = () => {
  throw new Error("Nothing was to be taken back.")
}
const heads = async () => (await AppendLog.open<object, object>(path)).entries.map(entry => entry.head)

test("gives back what was appended, also when many arrive at once", async () => {
  const { log } = await AppendLog.open<object, object>(path)
  // The first append starts a flush that waits one turn before it takes the pending entries, so
  // all three go out in one write.
  const positions = await Promise.all(
    [..."abc"].map(name => log.append({ name }, { text: `${name}\t\n“ü”` }, unexpected)),
  )
  expect(await readBody(path, positions[1]!)).toEqual({ text: "b\t\n“ü”" })
  const reopened = await AppendLog.open<object, object>(path)
  expect(reopened.entries.map(entry => entry.head)).toEqual([..."abc"].map(name => ({ name })))
  // Without the first entry the run begins at an offset above 0, from which `readBodies` has to
  // count.
  const bodies = reopened.entries.slice(1).map(({ body }) => body)
  expect(await readBodies(path, bodies)).toEqual([{ text: "b\t\n“ü”" }, { text: "c\t\n“ü”" }])
})

test("finds its entries around one that is longer than what is read at a time", async () => {
  const { log } = await AppendLog.open<object, object>(path)
  const long = { text: "ü".repeat(5_000_000) }
  // The middle body is handed over as JSON bytes, which are written without encoding them again.
  // At two bytes per letter it has over 10,000,000, far beyond the 20,000 up to which bodies stay
  // plain, so it is packed.
  const appended = [{ n: 1 }, Buffer.from(JSON.stringify(long)), { n: 3 }]
  for (const [n, body] of appended.entries()) await log.append({ n }, body, unexpected)
  const { entries } = await AppendLog.open<object, object>(path)
  expect(
    await readBodies(
      path,
      entries.map(({ body }) => body),
    ),
  ).toEqual([{ n: 1 }, long, { n: 3 }])
})

// The second text has 50,000 characters and is packed, so cuts also fall between the line that
// holds the packed length and the packed bytes.
test.each(["short", "long ".repeat(10_000)])(
  "drops a half-written end, wherever the writing of %.5s text stopped, and goes on behind the last whole entry",
  async text => {
    const { log } = await AppendLog.open<object, object>(path)
    await log.append({ n: 1 }, {}, unexpected)
    const { size } = await stat(path)
    await log.append({ n: 2 }, { text }, unexpected)
    const whole = await readFile(path)
    // Starts with nothing of the second entry and ends one byte short of all of it.
    for (let length = size; length < whole.length; length++) {
      await truncate(path, length)
      const reopened = await AppendLog.open<object, object>(path)
      expect(reopened.entries).toHaveLength(1)
      await reopened.log.append({ n: 3 }, undefined, unexpected)
      expect(await heads()).toEqual([{ n: 1 }, { n: 3 }])
      // Takes entry 3 away and puts the second one back whole, so that each round cuts the same
      // bytes.
      await truncate(path, size)
      await appendFile(path, whole.subarray(size))
    }
  },
)

test("what was written but refused is not there at the next start", async () => {
  const { log } = await AppendLog.open<object, object>(path)
  await log.append({ n: 1 }, undefined, unexpected)
  const file = await open(path)
  // The handle's class is reached through an open file. Only one `datasync` fails, after the bytes
  // are written; the one that follows the cutting back works again.
  vi.spyOn(Object.getPrototypeOf(file), "datasync").mockRejectedValueOnce(new Error("The disk is full."))
  await file.close()
  await expect(log.append({ n: 2 }, undefined, () => {})).rejects.toThrow("full")
  expect(await heads()).toEqual([{ n: 1 }])
})

test("a kill leaves all entries that belong together, or none", async () => {
  const { log } = await AppendLog.open<object, object>(path)
  await log.append({ n: 1 }, undefined, unexpected)
  await Promise.all([{ n: 2, more: 1 }, { n: 3 }].map(head => log.append(head, undefined, unexpected)))
  expect(await heads()).toHaveLength(3)
  // Damages entry 3 only. Entry 2 then stands at place 1 of 2 and asks for one more: 1 + 1 >= 2,
  // so it goes too, and the next append starts where it began.
  await truncate(path, (await stat(path)).size - 3)
  const { log: next } = await AppendLog.open<object, object>(path)
  await next.append({ n: 4 }, undefined, unexpected)
  expect(await heads()).toEqual([{ n: 1 }, { n: 4 }])
})

test("when the disk refuses, takes the changes back newest first and rejects them", async () => {
  const { log } = await AppendLog.open<object, object>(join(folder, "missing", "changes.log"))
  const reverted: number[] = []
  const results = await Promise.allSettled(
    [1, 2, 3].map(n => log.append({ n }, undefined, () => reverted.push(n))),
  )
  expect(results.map(result => result.status)).toEqual(["rejected", "rejected", "rejected"])
  // The order is that of taking back: a later change may rest on an earlier one, so 3 goes before
  // 2 and 1.
  expect(reverted).toEqual([3, 2, 1])
})

test.each([
  ["the same when its folder was only away", true, [{ n: 1 }, { n: 3 }]],
  ["a new one that lacks nothing when it was deleted", false, [{ n: "told again" }, { n: 3 }]],
])("a log that cannot be reached for a moment is %s", async (_, comesBack, expected) => {
  const home = join(folder, "ontology")
  path = join(home, "changes.log")
  await mkdir(home)
  const { log } = await AppendLog.open<object, object>(path)
  log.onDeleted = async () => [[{ n: "told again" }]]
  await log.append({ n: 1 }, undefined, unexpected)
  await rename(home, join(folder, "away"))
  // Does nothing here: with the parent folder gone too, the log counts as unreachable and not as
  // deleted.
  await log.renew()
  await expect(log.append({ n: 2 }, undefined, () => {})).rejects.toThrow("ENOENT")
  if (comesBack) await rename(join(folder, "away"), home)
  else await mkdir(home)
  // An empty folder in the old place means deletion, so `onDeleted` supplies the first lines
  // before entry 3 is written.
  await log.append({ n: 3 }, undefined, unexpected)
  expect(await heads()).toEqual(expected)
})

test("a log into which somebody else has written is neither packed nor cut", async () => {
  const { log } = await AppendLog.open<object, object>(path)
  await log.append({ n: 1 }, undefined, unexpected)
  const other = await AppendLog.open<object, object>(path)
  const replacing = log.replace(async upTo => {
    // Makes the file longer than the first log knows, which is noticed just before the copy would
    // be renamed over it.
    await other.log.append({ n: 2 }, undefined, unexpected)
    return packLog(path, upTo, upTo)
  })
  await expect(replacing).rejects.toThrow("Somebody else")
  // A flush follows even a failed replacement. Its batch is empty, so it must return before
  // cutting off the foreign entry.
  await log.settled()
  expect(await heads()).toEqual([{ n: 1 }, { n: 2 }])
})

test("a log that was away when it was opened is not begun anew over the old one", async () => {
  const { log: old } = await AppendLog.open<object, object>(path)
  await old.append({ n: 1 }, undefined, unexpected)
  const away = `${path}.away`
  await rename(path, away)
  // Opened while the file is away, this log takes itself for new and may only create its file,
  // never open an existing one.
  const { log } = await AppendLog.open<object, object>(path)
  await rename(away, path)
  await expect(log.append({ n: 2 }, undefined, () => {})).rejects.toThrow("EEXIST")
  expect(await heads()).toEqual([{ n: 1 }])
})

test("a new log goes on when the disk has refused its first entry", async () => {
  const { log } = await AppendLog.open<object, object>(path)
  const file = await open(`${path}.other`, "w")
  vi.spyOn(Object.getPrototypeOf(file), "datasync").mockRejectedValueOnce(new Error("The disk is full."))
  await file.close()
  await expect(log.append({ n: 1 }, undefined, () => {})).rejects.toThrow("full")
  // The refused write has already created the file, so this one must open it instead of creating
  // it again.
  await log.append({ n: 2 }, undefined, unexpected)
  expect(await heads()).toEqual([{ n: 2 }])
})
