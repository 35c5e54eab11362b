/*
 * Makes a stored proposal look old and checks that the next one added for the same ontology clears
 * it away.
 */
import { readdir, utimes } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import type { StoredFile } from "../projects/StoredFile.ts"
import { temporaryFolder } from "../testServer.ts"
import { Proposals } from "./Proposals.ts"

// Age is the file's modification time, set here in seconds to 25 hours ago, beyond the 24 allowed.
// All three ids share the part before the dot, hence one folder.
test("a proposal goes when others come more than a day later", async () => {
  const folder = await temporaryFolder()
  const proposals = new Proposals(() => ({ folder }) as StoredFile)
  const proposal = { userId: "anna", isDraft: false, groups: [] }
  const files = join(folder, "proposals")
  for (const question of ["pizza.one", "pizza.two"]) await proposals.add(question, proposal)
  const yesterday = Date.now() / 1000 - 25 * 60 * 60
  await utimes(join(files, "one.json"), yesterday, yesterday)
  await proposals.add("pizza.three", proposal)
  expect((await readdir(files)).sort()).toEqual(["three.json", "two.json"])
})
