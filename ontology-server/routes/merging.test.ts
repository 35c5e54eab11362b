import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { type TestServer, testServer, uploadForm } from "../testServer.ts"
import { teamWithPets } from "../testTeam.ts"
import { webServer } from "../testWebServer.ts"

const food =
  "@prefix : <http://x#> . @prefix owl: <http://www.w3.org/2002/07/owl#> . @prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .\n"
const target = `${food}<http://x> a owl:Ontology . :Beer a owl:Class ; rdfs:label "Beer" .`
const source = `${food}<http://y> a owl:Ontology . :Beer a owl:Class ; rdfs:label "Bier" . :Ale a owl:Class ; rdfs:subClassOf :Beer .`

const form = (fields: Record<string, string> = {}, content = source) => {
  const sent = uploadForm("other.ttl", content)
  for (const [name, value] of Object.entries(fields)) sent.append(name, value)
  return sent
}
const textOf = (server: Pick<TestServer, "ask">, id: string) =>
  server.ask("GET", `/api/ontology/files/${id}/download`).then(({ body }) => String(body))

test("a file is merged into the open ontology in one step, which undo takes back", async () => {
  const server = await testServer()
  const { id, fileIds } = await server.project("Food", { "food.ttl": target })
  const pid = `${id}--${fileIds[0]}`
  const before = await textOf(server, pid)
  const merge = `/api/projects/${pid}/merge`
  expect((await server.ask("POST", `${merge}/analyze`, form())).body).toMatchObject({
    sourceClassCount: 2,
    conflicts: [{ entityIRI: "http://x#Beer", severity: "MEDIUM" }],
  })
  const merged = await server.ask("POST", `${merge}/execute`, form({ strategy: "KEEP_BOTH" }))
  expect(merged).toMatchObject({
    status: 200,
    body: {
      entitiesRenamed: 1,
      copies: [{ kind: "Class", newIri: "http://x#Beer_imported", label: "Bier" }],
      targetProjectId: pid,
      change: { label: "Merge other.ttl" },
    },
  })
  expect(await textOf(server, pid)).toContain("Beer_imported")
  await server.ask("POST", `/api/ontology/${pid}/undo`, {})
  expect(await textOf(server, pid)).toBe(before)

  const broken = await server.ask("POST", `${merge}/execute`, form({}, "<a> <b>"))
  expect(broken).toMatchObject({ status: 400, body: { error: /line 1/ } })
  expect(await textOf(server, pid)).toBe(before)
  expect(await readdir(join(server.dataFolder, "incoming"))).toEqual([])
})

const using = `${food}<http://x> a owl:Ontology .
:Ale a owl:Class ; rdfs:subClassOf [ a owl:Restriction ; owl:onProperty :from ; owl:someValuesFrom :Malt ] .\n`
const declaring = `${food}:from a owl:ObjectProperty . :mine a owl:NamedIndividual ; :from :sack .`
const declared = ":from a owl:ObjectProperty ."

test("what the merged file declares is declared in the text, though that has used it before", async () => {
  const server = await testServer()
  const { id, fileIds } = await server.project("Food", { "food.ttl": using })
  const pid = `${id}--${fileIds[0]}`
  const execute = (query: string) =>
    server.ask("POST", `/api/projects/${pid}/merge/execute${query}`, form({}, declaring))
  const written = (await execute("?outputFileName=new.ttl")).body.targetProjectId
  await execute("")
  for (const text of [await textOf(server, written), await textOf(server, pid)]) {
    expect(text).toContain(declared)
    expect(text).not.toContain(":Malt a owl:Class")
  }
  await server.ask("POST", `/api/ontology/${pid}/undo`, {})
  expect(await textOf(server, pid)).toBe(using)
})

test("a private draft declares it only there, until it is published", async () => {
  const { ask } = await teamWithPets({ "food.ttl": using })
  const text = async (query = "") =>
    String((await ask("eve", "GET", `/api/ontology/files/{pid}/download${query}`)).body)
  const merge = () => ask("eve", "POST", "/api/projects/{pid}/merge/execute?draft=true", form({}, declaring))
  const undo = (query = "") => ask("eve", "POST", `/api/ontology/{pid}/undo${query}`, {})
  await merge()
  expect(await text("?draft=true")).toContain(declared)
  expect(await text()).toBe(using)
  await undo("?draft=true")
  expect(await text("?draft=true")).toBe(using)
  await merge()
  expect((await ask("eve", "POST", "/api/ontology/{pid}/drafts/apply", {})).status).toBe(200)
  expect((await text()).split(declared)).toHaveLength(2)
  expect(await text("?draft=true")).toBe(await text())
  await undo()
  expect(await text()).toBe(using)
})

test("undoing a merge leaves the terms of an OBO file their ids", async () => {
  const server = await testServer()
  const terms =
    "format-version: 1.2\nontology: x\n\n[Term]\nid: X:1\nname: ale\n\n[Term]\nid: X:2\nname: beer\n"
  const { id, fileIds } = await server.project("Food", { "food.obo": terms })
  const pid = `${id}--${fileIds[0]}`
  const inTurtle = async () =>
    (await server.ask("GET", `/api/ontology/${pid}/content?format=turtle`)).body.content as string
  const before = await inTurtle()
  expect(before.match(/id> "X:|:id "X:/g)).toHaveLength(2)
  const declaring = `${source} <http://www.geneontology.org/formats/oboInOwl#id> a owl:AnnotationProperty .`
  await server.ask(
    "POST",
    `/api/projects/${pid}/merge/execute`,
    form({ strategy: "SIMPLE_UNION" }, declaring),
  )
  await server.ask("POST", `/api/ontology/${pid}/undo`, {})
  expect(await inTurtle()).toBe(before)
})

test("a merge takes nothing back that was changed after the analysis", async () => {
  const server = await testServer()
  const wine = `:Wine a owl:Class ; rdfs:label "Wine" .`
  const { id, fileIds } = await server.project("Food", { "food.ttl": `${target} ${wine}` })
  const pid = `${id}--${fileIds[0]}`
  const analyze = async () =>
    (await server.ask("POST", `/api/projects/${pid}/merge/analyze`, form())).body.targetVersion
  const execute = (targetVersion: number, strategy: string, content = source) => {
    const fields = { strategy, targetVersion: String(targetVersion) }
    return server.ask("POST", `/api/projects/${pid}/merge/execute`, form(fields, content))
  }
  const rename = (name: string, label: string) =>
    server.ask("POST", `/api/ontology/mutations/${pid}`, {
      ops: [{ type: "updateClassLabel", iri: `http://x#${name}`, label }],
    })
  const version = await analyze()
  await rename("Wine", "Red wine")
  await rename("Beer", "Stout")
  const refused = { status: 409, body: { code: "CHANGED_SINCE_ANALYSIS", error: /“Stout”\. Nothing/ } }
  expect(await execute(version, "REPLACE_DUPLICATES")).toMatchObject(refused)
  // The file still has what somebody has just taken away.
  expect(await execute(version, "SIMPLE_UNION", `${target} ${wine}`)).toMatchObject({
    status: 409,
    body: { error: /“Stout”, “Red wine”|“Red wine”, “Stout”/ },
  })
  expect(await textOf(server, pid)).toContain("Stout")
  expect(await execute(version, "SIMPLE_UNION")).toMatchObject({ status: 200, body: { axiomsReplaced: 0 } })
  expect((await execute(await analyze(), "REPLACE_DUPLICATES")).status).toBe(200)
  expect(await textOf(server, pid)).not.toContain("Stout")
  expect((await execute(3, "SIMPLE_UNION", `${food}:New a owl:Class .`)).status).toBe(409)
})

test("another file is saved at once, and a new one leaves the target alone", async () => {
  const server = await testServer()
  const { id, fileIds } = await server.project("Food", { "food.ttl": target, "drinks.ttl": target })
  const [pid, other] = fileIds.map(fileId => `${id}--${fileId}`) as [string, string]
  const execute = (query: string) => server.ask("POST", `/api/projects/${pid}/merge/execute?${query}`, form())
  expect((await execute(`targetProjectId=${pid}&targetFileName=drinks.ttl`)).body.targetProjectId).toBe(other)
  expect(await textOf(server, other)).toContain("Ale")
  expect((await server.ask("GET", `/api/ontology/${other}/drafts/stats`)).body.unappliedDrafts).toBe(0)

  expect((await execute("outputFileName=food.ttl")).status).toBe(409)
  const { targetProjectId } = (await execute("outputFileName=new.ttl")).body
  expect(await textOf(server, targetProjectId)).toContain("Ale")
  expect(await textOf(server, pid)).not.toContain("Ale")
  const written = (await execute("outputFileName=new.jsonld")).body.targetProjectId
  const { headers } = await server.ask("GET", `/api/ontology/files/${written}/download`)
  expect(headers.get("Content-Disposition")).toContain("new.jsonld.owl")
})

test("the merged text is that of the target, with the comments of both files", async () => {
  const server = await testServer()
  const own = `# Drinks we like\n${food}\n<http://x> a owl:Ontology .\n\n# brewed\n:Beer   a owl:Class ; rdfs:label "Beer" . # cold\n`
  const other = `# A list\n# of beers\n${food}# brewed, too\n:Ale a owl:Class ; rdfs:subClassOf :Beer .\n# not ours\n:Beer a owl:Class ; rdfs:label "Bier" .\n`
  const { id, fileIds } = await server.project("Food", { "food.ttl": own })
  const pid = `${id}--${fileIds[0]}`
  expect(await textOf(server, pid)).toBe(own)
  const merge = `/api/projects/${pid}/merge`
  const again = await server.ask("POST", `${merge}/analyze`, form({}, own))
  expect(again.body.conflicts).toMatchObject([{ conflictType: "IDENTICAL_FILE_UPLOAD" }])
  const execute = async (query: string, strategy: string, content = other) =>
    (await server.ask("POST", `${merge}/execute${query}`, form({ strategy }, content))).body
  const written = async (name: string, content?: string) =>
    textOf(server, (await execute(`?outputFileName=${name}`, "SIMPLE_UNION", content)).targetProjectId)
  expect(await written("same.owl", own)).toBe(own)
  for (const text of [await written("new.owl"), await written("new.rdf")])
    for (const line of ["Drinks we like", "brewed, too", "not ours", "cold"])
      expect(text.split(line)).toHaveLength(2)

  expect(await execute("", "MANUAL_RESOLUTION")).toMatchObject({ axiomsAdded: 2 })
  const merged = await textOf(server, pid)
  expect(merged).toContain(own.slice(own.indexOf("\n")).trimEnd())
  expect(merged).toMatch(/^# Drinks we like\n# A list\n# of beers\n@prefix/)
  expect(merged).toMatch(/# brewed, too\n:Ale +a owl:Class/)
  expect(merged).not.toContain("not ours")
  await server.ask("POST", `/api/ontology/${pid}/undo`, {})
  expect(await textOf(server, pid)).toBe(own)
})

test("in a draft only its author sees the merge, and nobody merges without the right", async () => {
  const server = await webServer({ olga: "OWNER", ada: "ADMIN", mia: "MEMBER", max: null })
  const created = await server.as("olga", "POST", "/api/projects", {
    name: "Food",
    workspaceId: "lab",
    shareWith: "all",
  })
  const { projectId } = created.body.project
  const stored = await server.as(
    "olga",
    "POST",
    `/api/projects/${projectId}/files`,
    uploadForm("food.ttl", target),
  )
  const pid = `${projectId}--${stored.body.fileId}`
  const merge = (user: string, fields = {}) =>
    server.as(user, "POST", `/api/projects/${pid}/merge/execute`, form(fields))
  const text = async (user: string, query = "") =>
    String((await server.as(user, "GET", `/api/ontology/files/${pid}/download${query}`)).body)
  expect((await merge("max")).status).toBe(403)
  const analyzed = await server.as("olga", "POST", `/api/projects/${pid}/merge/analyze?draft=true`, form())
  const { targetVersion } = analyzed.body
  const inDraft = { draft: "true", strategy: "REPLACE_DUPLICATES" }
  // Either the draft itself or what everybody sees has changed since.
  for (const [user, label, path] of [
    ["ada", "Porter", `${pid}/drafts`],
    ["olga", "Stout", `mutations/${pid}`],
  ] as const) {
    const ops = [{ type: "updateClassLabel", iri: "http://x#Beer", label }]
    expect((await server.as(user, "POST", `/api/ontology/${path}`, { ops })).status).toBe(200)
    expect(await merge(user, { ...inDraft, targetVersion: String(targetVersion) })).toMatchObject({
      status: 409,
      body: { error: new RegExp(`“${label}”`) },
    })
  }
  expect((await merge("olga", inDraft)).status).toBe(200)
  expect(await text("olga", "?draft=true")).toContain("Ale")
  expect(await text("olga")).not.toContain("Ale")
  const copy = await server.as(
    "olga",
    "POST",
    `/api/projects/${pid}/merge/execute?outputFileName=a.ttl`,
    form(),
  )
  const fetched = (user: string) =>
    server.as(user, "GET", `/api/ontology/files/${copy.body.targetProjectId}/download`)
  expect([(await fetched("olga")).status, (await fetched("mia")).status]).toEqual([200, 404])
})

test("a merged copy is closed to whoever was removed meanwhile", async () => {
  const { ask, as, projectId } = await teamWithPets()
  const path = "/api/projects/{pid}/merge/execute?outputFileName=a.ttl"
  const { targetProjectId } = (await ask("vera", "POST", path, uploadForm("b.ofn", "Ontology(<http://x>)")))
    .body
  const fetched = async () =>
    (await as("vera", "GET", `/api/ontology/files/${targetProjectId}/download`)).status
  expect(await fetched()).toBe(200)
  await as("olga", "DELETE", `/api/projects/${projectId}/members/vera`)
  expect(await fetched()).toBe(404)
})
