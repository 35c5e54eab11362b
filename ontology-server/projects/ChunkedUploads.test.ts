/*
 * Tries the size limits of chunked uploads in a temporary folder. Pieces have five bytes and an
 * upload may have ten, so two pieces fill one; the tests then count the upload folders left.
 */
import { createHash } from "node:crypto"
import { readdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { temporaryFolder } from "../testServer.ts"
import { ChunkedUploads } from "./ChunkedUploads.ts"
import { desktopUser } from "./User.ts"

test("an upload that grows too large is refused and dropped with the piece that is too much", async () => {
  const { keep, kept } = await uploadsOf(10)
  // Piece 7 replaces its first copy, so the total stays at 10, which still passes; piece 3 makes
  // it 15.
  for (const index of [0, 7, 7]) await keep("a", index)
  await expect(keep("a", 3)).rejects.toMatchObject({ kind: "tooLarge" })
  expect(await kept()).toHaveLength(0)
})

test("of one person's unfinished uploads the latest two stay, those of others all do", async () => {
  const { keep, kept } = await uploadsOf(10)
  await keep("a", 0, { ...desktopUser, id: "somebody" })
  // The first piece of "c" makes 5 + 10 + 10 = 25, over twice the limit, so "a" goes; "d" then
  // ousts "b".
  for (const uploadId of ["a", "b", "c", "d"]) for (const index of [0, 1]) await keep(uploadId, index)
  expect(await kept()).toHaveLength(3)
  await keep("d", 1)
})

async function uploadsOf(sizeLimit: number) {
  const dataFolder = await temporaryFolder()
  const uploads = new ChunkedUploads(dataFolder, sizeLimit)
  return {
    async keep(uploadId: string, index: number, user = desktopUser) {
      const text = "12345"
      const received = join(dataFolder, "received")
      // Written anew for each piece, since `keep` moves it away.
      await writeFile(received, text)
      const hash = createHash("sha256").update(text).digest("hex")
      await uploads.keep(await uploads.folderFor(user, uploadId), received, index, hash)
    },
    kept: () => readdir(join(dataFolder, "chunks")),
  }
}
