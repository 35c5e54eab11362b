import { readdir, readFile, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { parseOntology } from "../owl/parseOntology.ts"
import { temporaryFolder } from "../testServer.ts"
import { parseWithComments } from "../texts/readWithComments.ts"
import { StoredText } from "./StoredText.ts"

const stored = "Ontology(<http://x.org/>\n)\n"

async function textNow(text: StoredText): Promise<string> {
  return (await (await text.now(() => {})).joined()).toString()
}

test("the text that somebody has typed stays until the log knows the next one", async () => {
  const folder = await temporaryFolder()
  const path = join(folder, "content")
  await writeFile(path, stored)
  const { ontology } = parseOntology(stored)
  // Each call makes an object that knows of no typed text yet, as after a restart, on the same
  // file and ontology.
  const openText = () =>
    new StoredText(path, "functional", ontology, {
      inForce: () => "",
      isInForce: () => true,
      isWriting: () => false,
      settled: async () => {},
      readEdits: async () => [],
      expect: async () => {},
    })
  const text = openText()
  // Without a change set id the text stays in use whatever is undone.
  const type = (comment: string, keep: () => Promise<void>) =>
    text.type(Buffer.from(`# ${comment}\n${stored}`), ontology.changesFromNow(), undefined, keep)
  await type("first", async () => {})
  const typed = await readdir(folder)
  // The new file is written before `keep` runs, and the former one is removed only after it. A
  // failure in between therefore leaves both on disk, and the first still counts.
  const diskIsFull = type("second", async () => {
    expect(await readdir(folder)).toEqual(expect.arrayContaining(typed))
    throw new Error("The disk is full.")
  })
  await expect(diskIsFull).rejects.toThrow("full")
  expect(await textNow(text)).toBe(`# first\n${stored}`)

  // This removes the file of the second text, which the object never took over.
  await text.removeUnknown()
  expect(await readdir(folder)).toEqual(typed)
  // A new object has taken up no typed text, so the first one goes too and only the stored file
  // stays.
  await openText().removeUnknown()
  expect(await readdir(folder)).toEqual(["content"])
})

test("a save goes on when somebody has deleted the typed text", async () => {
  const folder = await temporaryFolder()
  const path = join(folder, "content")
  await writeFile(path, `# kept\n${stored}`)
  const { ontology } = parseWithComments(`# kept\n${stored}`)
  const text = new StoredText(path, "functional", ontology, {
    inForce: () => "",
    isInForce: () => true,
    isWriting: () => false,
    settled: async () => {},
    readEdits: async () => [],
    expect: async () => {},
  })
  ontology.add({ type: "Declaration", kind: "Class", entity: "http://x.org/Tea" })
  await text.type(Buffer.from(`# typed\n${stored}`), ontology.changesFromNow(), "edit", async () => {})
  // Only the typed text goes. The save then has to write the ontology anew on the stored text,
  // which is where the kept comment comes from.
  for (const name of await readdir(folder)) if (name !== "content") await rm(join(folder, name))
  await text.save(() => {})
  const saved = await readFile(path, "utf8")
  expect(saved).toContain("# kept")
  expect(saved).toContain("Tea")
})

test("a text that is written while a save ends has what was saved", async () => {
  const path = join(await temporaryFolder(), "content")
  await writeFile(path, stored)
  const { ontology } = parseOntology(stored)
  let isSaving = true
  const text = new StoredText(path, "functional", ontology, {
    isInForce: () => true,
    inForce: () => "edited",
    isWriting: () => isSaving,
    async settled() {
      // This has to come before the save, which would otherwise wait for `settled` again and never
      // end.
      isSaving = false
      await text.save(() => {})
    },
    readEdits: async () => [],
    expect: async () => {},
  })
  ontology.add({ type: "Declaration", kind: "Class", entity: "http://x.org/Tea" })
  // The save inside `settled` replaces what `now` began with, so `now` starts over from the saved
  // file.
  expect(await textNow(text)).toContain("Tea")
})
