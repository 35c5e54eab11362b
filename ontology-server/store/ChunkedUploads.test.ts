/*
 * Runs the upload store on a real temporary folder, sending five-byte pieces until their sum
 * passes the limit of 10.
 */
import { createHash } from "node:crypto"
import { mkdtemp, readdir, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { ChunkedUploads } from "./ChunkedUploads.ts"
import { desktopUser } from "./User.ts"

test("an upload that grows too large is refused and dropped with the piece that is too much", async () => {
  const dataFolder = await mkdtemp(join(tmpdir(), "chunks-"))
  const uploads = new ChunkedUploads(dataFolder, 10)
  const folder = await uploads.folderFor(desktopUser, "a")
  const keep = async (index: number) => {
    const text = "12345"
    await writeFile(join(dataFolder, "received"), text)
    await uploads.keep(
      folder,
      join(dataFolder, "received"),
      index,
      createHash("sha256").update(text).digest("hex"),
    )
  }
  // Pieces 0 and 7 make exactly 10, which is still allowed; the repeated 7 must count once, or the
  // sum would be 15 here already.
  for (const index of [0, 7, 7]) await keep(index)
  await expect(keep(3)).rejects.toMatchObject({ kind: "tooLarge" })
  // The pieces accepted earlier must be gone too, with their folder.
  expect(await readdir(join(dataFolder, "chunks"))).toEqual([])
  await rm(dataFolder, { recursive: true })
})
