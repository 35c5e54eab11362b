import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { tokenFor } from "../testPeople.ts"
import { serverWith, testServer } from "../testServer.ts"
import { create, inDraft, iri, pets, teamWithPets } from "../testTeam.ts"

test("an edit in a private draft is seen there by everything, and by nobody else", async () => {
  const { ask, edit, classes } = await teamWithPets()
  expect((await edit("dora", "", create("Dog"))).body).toMatchObject({ viewOnly: true, draftAllowed: true })
  expect((await edit("vera", inDraft, create("Dog"))).status).toBe(403)
  expect((await edit("dora", inDraft, create("Dog"))).status).toBe(200)
  // The body can say it, too.
  const relation = { entityIri: iri("Dog"), relationshipType: "x", draft: true }
  expect((await ask("dora", "PUT", "/api/ontology/{pid}/relation", relation)).status).toBe(400)
  expect(await classes("dora", inDraft)).toEqual(["Cat", "Dog", "Pet"])
  for (const [user, where] of [
    ["dora", ""],
    ["olga", ""],
    ["olga", inDraft],
    ["vera", inDraft],
  ] as const)
    expect(await classes(user, where)).toEqual(["Cat", "Pet"])

  const seenBy = async (where: string) => {
    const get = async (path: string) => JSON.stringify((await ask("dora", "GET", path)).body)
    const select = { query: `SELECT ?class { ?class a <http://www.w3.org/2002/07/owl#Class> }` }
    const texts = [
      await get(`/api/ontology/search/{pid}${where}&q=dog`),
      await get(`/api/ontology/{pid}/content${where}&format=turtle`),
      await get(`/api/ontology/export/{pid}${where}&format=turtle`),
      await get(`/api/ontology/{pid}/reasoner/snapshot${where}&reasonerType=ELK`),
      await get(`/api/ontology/{pid}/undo/next${where}`),
      JSON.stringify((await ask("dora", "POST", `/api/ontology/{pid}/sparql${where}`, select)).body),
    ]
    return texts.map(text => /dog/i.test(text))
  }
  expect(await seenBy("?draft=false")).toEqual([false, false, false, false, false, false])
  expect(await seenBy(inDraft)).toEqual([true, true, true, true, true, true])
})

test("a draft has an undo of its own, also for a change set that is named", async () => {
  const { ask, edit, classes } = await teamWithPets()
  const next = async (user: string) =>
    (await ask(user, "GET", `/api/ontology/{pid}/undo/next${inDraft}`)).body.undo.label
  const shared = (await edit("olga", "", create("Dog"))).body.changeSetId
  expect(await next("dora")).toBe("")
  const own = (await edit("dora", inDraft, create("Fish"))).body.changeSetId
  expect([await next("dora"), await next("olga")]).toEqual(["Create class Fish", ""])
  const undo = async (user: string, id: string, where = "") =>
    (await ask(user, "POST", `/api/ontology/{pid}/change-sets/${id}/undo${where}`, {})).status
  expect([await undo("olga", own), await undo("dora", shared)]).toEqual([404, 403])
  expect([await undo("dora", own, inDraft), await undo("olga", shared)]).toEqual([200, 200])
  expect([await classes("dora", inDraft), await classes("olga")]).toEqual([
    ["Cat", "Pet"],
    ["Cat", "Pet"],
  ])
})

test("the first save of a source text begins a draft; an outdated text never overwrites a new one", async () => {
  const { ask, edit } = await teamWithPets()
  const source = async () =>
    (await ask("dora", "GET", `/api/ontology/{pid}/content${inDraft}&format=turtle`)).body
  const save = (content: string, expectedSourceVersion: number) =>
    ask("dora", "POST", `/api/ontology/{pid}/code-view-save${inDraft}`, {
      content,
      format: "turtle",
      expectedSourceVersion,
    })
  await edit("olga", "", create("Dog"))
  const first = await source()
  const fish = "\n<http://x.org/pets#Fish> a owl:Class .\n"
  expect((await save(first.content + fish, first.sourceVersion)).status).toBe(200)
  await ask("dora", "POST", `/api/ontology/{pid}/undo${inDraft}`, {})
  // Without changes of its own the draft follows.
  await edit("olga", "", create("Horse"))
  const second = await source()
  expect(second.content).toContain("Horse")
  expect((await save(first.content + fish, first.sourceVersion)).status).toBe(409)
  expect((await save(second.content + fish, second.sourceVersion)).status).toBe(200)
})

test("others notice nothing of a draft: not their imports, not the project's date, not the stored file", async () => {
  const importing = "Ontology(<http://x.org/home> Import(<http://x.org/pets>))"
  const { as, ask, edit, ids, projectId, dataFolder } = await teamWithPets({
    "pets.ofn": pets,
    "home.ofn": importing,
  })
  const imports = async () =>
    (await as("olga", "GET", `/api/ontology/metadata/${ids[1]}`)).body.importResolution.loaded
  for (const id of ids) await as("olga", "POST", `/api/ontology/warm/${id}`)
  await expect.poll(imports).toHaveLength(1)
  const date = async () => (await as("olga", "GET", `/api/projects/${projectId}`)).body.project.updatedAt
  const before = await date()
  const moved = { ontologyIri: "http://x.org/animals" }
  const answer = await ask("dora", "PUT", `/api/ontology/metadata/{pid}/iri${inDraft}`, moved)
  expect(answer.body).toMatchObject({ success: true, updatedImports: [], skippedImports: [] })
  await edit("dora", inDraft, create("Dog"))
  expect(await imports()).toHaveLength(1)
  expect(await date()).toBe(before)
  await ask("olga", "POST", "/api/ontology/save/{pid}", {})
  const file = join(dataFolder, "projects", projectId, "files", ids[0]!.split("--")[1]!, "content")
  expect(await readFile(file, "utf8")).toBe(pets)
})

test("drafts outlive the server, and go with their ontology", async () => {
  const { close, dataFolder, edit, pid, projectId } = await teamWithPets()
  await edit("dora", inDraft, create("Dog"))
  await edit("olga", "", create("Horse"))
  await close()
  const server = await testServer({ dataFolder, web: { tokenSecret: "secret" } })
  const ask = (user: string, method: string, path: string) =>
    server.ask(method, path, undefined, { Authorization: `Bearer ${tokenFor(user)}` })
  const classes = async (where: string) =>
    (await ask("dora", "GET", `/api/ontology/classes/all/${pid}${where}`)).body.data.map(
      ({ label }: { label: string }) => label,
    )
  expect(await classes(inDraft)).toEqual(["Cat", "Dog", "Pet"])
  expect(await classes("")).toEqual(["Cat", "Horse", "Pet"])
  expect((await ask("olga", "DELETE", `/api/projects/${projectId}/files/${pid.split("--")[1]}`)).status).toBe(
    200,
  )
  expect((await ask("dora", "GET", `/api/ontology/classes/all/${pid}${inDraft}`)).status).toBe(404)
})

test("nobody begins a draft of an ontology that is still being read", async () => {
  const classes = Array.from({ length: 60_000 }, (_, number) => `Declaration(Class(<${iri(`C${number}`)}>))`)
  const { ask, edit } = await teamWithPets({
    "large.ofn": `Ontology(<http://x.org/pets>\n${classes.join("\n")})`,
  })
  const status = async () => (await ask("dora", "GET", "/api/ontology/{pid}/draft/copy/status")).body.status
  const reading = ask("olga", "POST", "/api/ontology/warm/{pid}")
  await expect.poll(status, { interval: 1 }).toBe("NOT_FOUND")
  const [edited, copied] = await Promise.all([
    edit("dora", inDraft, create("Dog")),
    ask("dora", "POST", "/api/ontology/{pid}/draft/copy", {}),
  ])
  expect([edited.status, edited.body.draftCopyNotReady]).toEqual([409, true])
  expect([copied.status, copied.body.error]).toEqual([409, expect.stringContaining("import")])
  await reading
  expect(await status()).toBe("READY")
  expect((await edit("dora", inDraft, create("Dog"))).status).toBe(200)
})

test("the desktop's one working copy has nothing to publish, and nobody can discard it", async () => {
  const { ask, read } = await serverWith(pets)
  await ask("POST", "/api/ontology/mutations/{pid}?draft=true", { ops: [create("Dog")] })
  const path = "/api/ontology/{pid}"
  expect(await read(`${path}/drafts/stats`)).toEqual({ unappliedDrafts: 1 })
  expect(await read(`${path}/draft/settings`)).toEqual({
    requireDraftForMembers: false,
    isOwner: true,
    shared: false,
  })
  expect(await read(`${path}/draft-prs`)).toEqual({ prs: [], openCount: 0 })
  for (const [method, request] of [
    ["DELETE", "drafts"],
    ["POST", "drafts/apply"],
    ["POST", "draft-prs"],
    ["POST", "pull-from-public/apply"],
  ] as const)
    expect((await ask(method, `${path}/${request}`)).status).toBe(404)
  expect(await read("/api/ontology/classes/all/{pid}")).toHaveLength(3)
})
