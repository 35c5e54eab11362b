import { mkdtempSync, readdirSync, rmSync, truncateSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { KnownFiles } from "./KnownFiles.ts"
import { openSettingsStore } from "./SettingsStore.ts"
import { signOf } from "./signOf.ts"

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "known-"))
})
afterEach(() => rmSync(folder, { recursive: true }))

test("a file counts as changed from what the project has of it, with the text from before", async () => {
  const files = new KnownFiles(openSettingsStore(folder), join(folder, "copies"))
  const path = join(folder, "wine.ttl")
  const write = (content: string) => writeFileSync(path, content)

  write("one")
  expect(await files.readChanged(path)).toBeNull()
  await files.noteOpened(path)
  expect(await files.readChanged(path)).toBeNull()
  write("two")
  // Opening it again is no reason to forget what an export would take away.
  await files.noteOpened(path)
  expect(await files.readChanged(path)).toMatchObject({ fileContent: "two", before: "one" })
  await files.noteKnown(path)
  expect([await files.readChanged(path), await files.isChanged(path)]).toEqual([null, false])

  // While the file waited for its project, somebody has gone on with it.
  write("four")
  await files.noteKnown(path, signOf(Buffer.from("three")))
  const changed = await files.readChanged(path)
  expect(changed).toMatchObject({ fileContent: "four" })
  expect(changed).not.toHaveProperty("before")

  // The file was looked at and found unchanged, then a project took in what it had held earlier.
  await files.noteKnown(path)
  expect(await files.readChanged(path)).toBeNull()
  await files.noteKnown(path, signOf(Buffer.from("three")))
  expect(await files.readChanged(path)).toMatchObject({ fileContent: "four" })
})

test("a change is told though the copy from before is broken", async () => {
  const copies = join(folder, "copies")
  const files = new KnownFiles(openSettingsStore(folder), copies)
  const path = join(folder, "wine.ttl")
  writeFileSync(path, "one")
  await files.noteKnown(path)
  for (const copy of readdirSync(copies)) truncateSync(join(copies, copy), 12)
  writeFileSync(path, "two")
  expect(await files.readChanged(path)).toMatchObject({ fileContent: "two" })
})
