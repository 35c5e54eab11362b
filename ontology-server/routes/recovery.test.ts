/*
 * Damages the change log of an ontology on disk and checks what still opens, what is locked and
 * what can be restored. The tests get their ontology from `damaged`, which lets one server write
 * the log, closes it and only then alters the file. After that the servers share nothing but the
 * data folder, so a test closes one before it opens the next.
 */
import { readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { serverWith, testServer } from "../testServer.ts"

const recovery = "/api/v1/code-assistant/projects/{pid}/recovery"

/** An ontology with a class for each of these edits, whose log was damaged where it tells of one of them. */
async function damaged(edits: readonly string[], broken: string) {
  const first = await serverWith("Ontology(<http://x.org/>)")
  const { pid, dataFolder } = first
  const path = (text: string) => text.replace("{pid}", pid)
  const create = (ask: typeof first.ask, name: string) =>
    ask("POST", path("/api/ontology/mutations/{pid}"), {
      ops: [{ type: "createClass", iri: `http://x.org/#${name}` }],
    })
  for (const edit of edits) {
    // “delete Ant” gives “Ant” here. Other edits do not match and leave `gone` undefined; the op
    // below is then built but not sent.
    const [, gone] = /^delete (.*)/.exec(edit) ?? []
    const op = { type: "deleteClass", iri: `http://x.org/#${gone}` }
    if (gone) await first.ask("POST", path("/api/ontology/mutations/{pid}"), { ops: [op] })
    else if (edit === "save") await first.ask("POST", path("/api/desktop/save/{pid}"))
    else await create(first.ask, edit)
  }
  await first.close()
  const [projectId = "", fileId = ""] = pid.split("--")
  const log = join(dataFolder, "projects", projectId, "files", fileId, "changes.log")
  // Only the first mention in the log changes, because `replace` is given a string. “#Bee” becomes
  // “#Xee”, as long as before, so that a single letter differs.
  await writeFile(log, (await readFile(log, "utf8")).replace(`#${broken}`, `#X${broken.slice(1)}`))

  const open = async () => {
    const { ask, close } = await testServer({ dataFolder })
    // Tests write `{pid}` in their paths; it becomes the id of the first server's ontology,
    // whichever server is asked.
    const send = (method: string, where: string, body?: unknown) => ask(method, path(where), body)
    const classes = async () => {
      const { body } = await send("GET", "/api/ontology/classes/all/{pid}")
      return body.data.map(({ label }: { label: string }) => label)
    }
    return { ask: send, close, classes, create: (name: string) => create(ask, name) }
  }
  return { open, pid }
}

test("a damaged ontology opens with what could be read, and is locked until somebody has looked at it", async () => {
  const { open, pid } = await damaged(["Ant", "Bee", "Cat"], "Bee")
  const { ask, classes, create, close } = await open()
  // Cat was logged after the damaged entry and is there all the same: reading goes on behind the
  // damage.
  expect(await classes()).toEqual(["Ant", "Cat"])
  expect((await ask("GET", recovery)).body).toMatchObject({
    locked: true,
    canRestore: true,
    reason: expect.any(String),
  })
  const session = () => ask("POST", "/api/v1/code-assistant/sessions", { projectId: pid })
  expect(await session()).toMatchObject({ status: 423, body: { errorCode: "PROJECT_RECOVERY_LOCKED" } })
  const typed = await ask("POST", "/api/ontology/{pid}/content", { content: "", format: "functional" })
  expect(typed).toMatchObject({ status: 423, body: { errorCode: "PROJECT_RECOVERY_LOCKED" } })
  // An ordinary edit passes while the lock is on, and must outlast both the clearing and a
  // restart.
  expect((await create("Dog")).status).toBe(200)
  expect((await ask("POST", `${recovery}/clear`, {})).status).toBe(200)
  expect((await session()).status).toBe(200)
  await close()
  const again = await open()
  expect((await again.ask("GET", recovery)).body).toEqual({ locked: false, canRestore: false })
  expect(await again.classes()).toEqual(["Ant", "Cat", "Dog"])
})

test("the state from before the damage can be restored, also after a save; what came after stays in the history", async () => {
  const { open } = await damaged(["Ant", "save", "Bee", "Cat", "Dog"], "Cat")
  const first = await open()
  // Saving after the damage was found must not take away the chance to restore.
  await first.ask("POST", "/api/desktop/save/{pid}")
  await first.close()
  const { ask, classes } = await open()
  expect(await classes()).toEqual(["Ant", "Bee", "Dog"])
  expect((await ask("POST", `${recovery}/restore`, {})).status).toBe(200)
  // Dog was logged after the broken Cat, so the earlier state ends with Bee. The restore is a step
  // of its own, which undo takes back.
  expect(await classes()).toEqual(["Ant", "Bee"])
  expect((await ask("GET", recovery)).body.locked).toBe(false)
  await ask("POST", "/api/ontology/{pid}/undo")
  expect(await classes()).toEqual(["Ant", "Bee", "Dog"])
  // One restore uses the damage up: undoing it brings Dog back, but not a second restore.
  expect((await ask("POST", `${recovery}/restore`, {})).status).toBe(409)
})

// In both rows the broken entry stands before “save”, so the stored file has its effect already.
// Cat comes after it and is still read from the log.
test.each([
  ["Ant", ["Ant", "Bee", "delete Ant", "save", "Cat"]],
  ["Bee", ["Ant", "delete Ant", "Bee", "save", "Cat"]],
])(
  "damage to what the file holds already costs nothing, and locks nothing: %s in %j",
  async (broken, edits) => {
    const { open } = await damaged(edits, broken)
    const first = await open()
    expect(await first.classes()).toEqual(["Bee", "Cat"])
    const { body } = await first.ask("GET", "/api/ontology/metadata/{pid}")
    expect(body.warnings).toEqual([expect.stringContaining("one old entry of the history is damaged")])
    expect((await first.ask("GET", recovery)).body.locked).toBe(false)
    await first.close()
    const again = await open()
    expect(await again.classes()).toEqual(["Bee", "Cat"])
    // The warning is given once; the next start has nothing left to tell.
    expect((await again.ask("GET", "/api/ontology/metadata/{pid}")).body.warnings).toEqual([])
  },
)
