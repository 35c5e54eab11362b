/*
 * Writes a stored set of files into a new team store, starts servers on it and checks which
 * comments stand above each class. One test reads the shared ontology, three drafts and a request
 * copy, then publishes from that copy and from its draft. The other damages one line of a draft's
 * log and checks that the draft still opens and takes typing. Both start a server again on the
 * same folder, so what an earlier one wrote counts too.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { expect, test } from "vitest"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { sourceOf, typeSource } from "../testTyping.ts"
import { draftNotes } from "./draftNotes.ts"
import { publish } from "./exchange.ts"
import { newTeamStore } from "./testDraftStore.ts"

/** Olga raised a request then, and typed on. */
const upTo = "2027-01-02T02:40:06.438Z"

/** The comments above each class. */
async function comments(open: OpenOntology): Promise<Readonly<Record<string, string>>> {
  // The group takes the unbroken run of comment lines directly above a class, so "# file A1" and
  // "# olga A1" over :A1 become "file A1, olga A1". A class without any gives an empty string.
  const found = (await sourceOf(open)).matchAll(/((?:^# .*\n)*)^:(\w+) a owl:Class/gm)
  return Object.fromEntries(
    Array.from(found, ([, lines = "", name]) => [
      name,
      lines.trim().replaceAll("# ", "").replaceAll("\n", ", "),
    ]),
  )
}

/**
 * The files must be in the folder before the first server starts, so this hands back the start
 * function and leaves the call to the test.
 */
async function formerStore(change = (content: string, _name: string) => content) {
  const { folder, start } = await newTeamStore("x.ttl", "")
  const files: Record<string, string> = JSON.parse(
    await readFile(join(import.meta.dirname, "formerData.json"), "utf8"),
  )
  for (const [name, content] of Object.entries(files)) {
    await mkdir(dirname(join(folder, name)), { recursive: true })
    await writeFile(join(folder, name), change(content, name))
  }
  return start
}

test("data from when only texts had comments open with all of these, and publish each once", async () => {
  const start = await formerStore()
  const before = { A0: "file A0, public A0", A1: "file A1", A2: "file A2", A5: "file A5" }
  const others = { A1: "file A1", A2: "file A2", A3: "file A3", A4: "file A4", Z0: "file A0, public A0" }
  // The second round would show a comment twice if the first start had added it without keeping
  // track of that.
  for (let restart = 0; restart < 2; restart++) {
    const server = start()
    expect(await sourceOf(await server.shared())).toMatch(/^# licence two\n@prefix/)
    expect(await comments(await server.shared())).toEqual(others)
    // They deleted A3, and renamed A4.
    expect(await comments(await server.draft("mia"))).toEqual({
      ...before,
      A2: "file A2, mia A2",
      Y4: "file A4",
    })
    expect(await comments(await server.draft("zoe"))).toEqual({ ...before, Z4: "file A4" })
    expect(await comments(await server.draft("olga"))).toEqual({
      ...others,
      A1: "file A1, olga A1, olga later A1",
    })
    const request = await server.copy("olga", upTo)
    expect(await comments(request)).toEqual({ ...others, A1: "file A1, olga A1" })
    // The array must match in length as well, so exactly one note is expected.
    expect(draftNotes(request)).toMatchObject([{ operationData: { label: "Comments in the source" } }])
  }
  const server = start()
  const note = { author: { id: "olga", name: "Olga" }, label: "Request" }
  const request = { ...note, isByAuthor: false, upTo, request: "one" }
  await publish(await server.copy("olga", upTo), new Map(), request)
  expect(await comments(await server.shared())).toEqual({ ...others, A1: "file A1, olga A1" })
  // The request ended at upTo, so only what Olga typed later is left to publish here.
  await publish(await server.draft("olga"), new Map(), { ...note, isByAuthor: true })
  expect(await comments(await server.shared())).toEqual({ ...others, A1: "file A1, olga A1, olga later A1" })
})

test.each([0, 1, 2, 3, 4])(
  "the source of a draft opens when line %i of its log is damaged",
  async damaged => {
    // An index past the end makes with() throw, so this log needs at least five lines.
    const start = await formerStore((content, name) =>
      name === "drafts/mia/changes.log" ? content.split("\n").with(damaged, "0000000{}").join("\n") : content,
    )
    const draft = await start().draft("mia")
    expect(draft.damage).toBeDefined()
    expect(await sourceOf(draft)).toContain("# file A1")
    // Typing must also outlast a restart, although the damaged line is still in the log's history.
    await typeSource(draft, text => `${text}# more\n`)
    expect(await sourceOf(await start().draft("mia"))).toContain("# more")
  },
)
