import * as nodeFiles from "node:fs"
import {
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import {
  appendCapped,
  createRotatingStream,
  pruneDir,
  rotateIfLarge,
  rotateLogsAtStartup,
} from "./LogHygiene.ts"

let folder: string
let log: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "logs-"))
  log = join(folder, "postgres.log")
})
afterEach(() => rmSync(folder, { recursive: true }))

const read = (suffix = "") => (existsSync(log + suffix) ? readFileSync(log + suffix, "utf8") : null)

test("a log that has just reached its limit moves up, and the oldest copy goes", () => {
  writeFileSync(log, "now!")
  for (const number of [1, 2, 3]) writeFileSync(`${log}.${number}`, `old${number}`)
  expect(rotateIfLarge(log, 5)).toBe(false)
  expect(rotateIfLarge(log, 4)).toBe(true)
  expect([read(), read(".1"), read(".2"), read(".3")]).toEqual([null, "now!", "old1", "old2"])
})

test("a log that cannot be moved is emptied in place", () => {
  writeFileSync(log, "now!")
  const refuse = () => {
    throw new Error("in use")
  }
  expect(rotateIfLarge(log, 1, 3, { ...nodeFiles, renameSync: refuse })).toBe(true)
  expect(read()).toBe("")
})

test("a chunk that crosses the limit stays whole, and the next begins a new file", async () => {
  const stream = createRotatingStream(log, { maxBytes: 10 })
  stream.write("12345678")
  stream.write("abcdef")
  await expect.poll(() => read(".1")).toBe("12345678abcdef")
  await expect.poll(() => read()).toBe("")
  stream.write("next")
  stream.end()
  await expect.poll(() => read()).toBe("next")
})

test("a full crash log gives way to its next line", () => {
  const crashLog = join(folder, "crash.log")
  writeFileSync(crashLog, "x".repeat(2 * 1024 * 1024))
  appendCapped(crashLog, "line\n")
  expect(readFileSync(crashLog, "utf8")).toBe("line\n")
  expect(rotateLogsAtStartup(join(folder, "missing"), [{ file: crashLog, maxBytes: 5 }])).toEqual([
    "crash.log",
  ])
})

test("pruning keeps the newest entries", () => {
  for (const [index, name] of ["c", "a", "e", "b", "d"].entries()) {
    writeFileSync(join(folder, name), "")
    utimesSync(join(folder, name), index, index)
  }
  expect(pruneDir(folder, 3)).toBe(2)
  expect(readdirSync(folder).sort()).toEqual(["b", "d", "e"])
})
