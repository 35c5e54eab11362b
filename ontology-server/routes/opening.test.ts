/*
 * Plays through the life of a stored file over HTTP: it is read in on demand, stays known after a
 * restart, reports why it cannot be read, and takes up edits when it is saved. serverWith starts a
 * server with a project of one file and returns the id that the routes expect. Tests about
 * restarts close the first server and start a second on the same data folder, so what the second
 * one knows must come from disk. Reading goes on in the background, which is why several results
 * are polled for.
 */
import { readFile, writeFile } from "node:fs/promises"
import { expect, test } from "vitest"
import { testServer } from "../testServer.ts"

/**
 * Gives two triples, one for the ontology and one for the class, hence the graph size of 2 further
 * down.
 */
const ontology = "Ontology(<http://x.org/> Declaration(Class(<http://x.org/A>)))\n"

async function serverWith(content: string) {
  const server = await testServer()
  const { id, fileIds } = await server.project("P", { "a.ofn": content })
  // An ontology id is made of project id and file id with "--" between them.
  const pid = `${id}--${fileIds[0]}`
  const get = async (path: string) => (await server.ask("GET", path)).body
  const post = async (path: string) => (await server.ask("POST", path, {})).body
  return { ...server, pid, get, post }
}

test("a stored file is imported when somebody asks for it, and is held from then on", async () => {
  const { ask, pid, get, post, close, dataFolder } = await serverWith(ontology)
  // Before anybody asks for the file, the status route answers 404, while the queue route answers
  // with a state of its own.
  expect((await ask("GET", `/api/ontology/status/${pid}`)).status).toBe(404)
  expect(await get(`/api/import-queue/status/${pid}`)).toMatchObject({ status: "NOT_IN_QUEUE" })
  expect(await get("/api/projects")).toMatchObject({ success: true, myFiles: [] })
  expect(await get(`/api/ontology/${pid}/graphdb/check`)).toEqual({ exists: false, graphSize: 0 })
  const importPath = `/api/ontology/upload-by-file-ref/${pid}?action=replace&workspaceId=`
  // The answer comes before the reading has ended.
  expect(await post(importPath)).toEqual({ success: true, status: "PROCESSING" })
  // The record must exist as soon as the upload has answered, or a client that asks right away
  // would get a 404.
  expect((await ask("GET", `/api/ontology/status/${pid}`)).status).toBe(200)
  await expect.poll(() => get(`/api/import-queue/status/${pid}`)).toMatchObject({ status: "COMPLETED" })
  expect(await post(importPath)).toEqual({ success: true, status: "ALREADY_LOADED" })
  expect(await get(`/api/ontology/cache-status/${pid}`)).toMatchObject({ owlapiReady: true, classCount: 1 })
  await close()

  const restarted = await testServer({ dataFolder })
  const again = async (path: string) => (await restarted.ask("GET", path)).body
  // The figures come from the stored import record; the ontology itself has not been opened by
  // this server yet, as the cache status below shows.
  expect(await again(`/api/ontology/${pid}/graphdb/check`)).toEqual({ exists: true, graphSize: 2 })
  expect(await again(`/api/ontology/status/${pid}`)).toMatchObject({
    status: "COMPLETED",
    progress: 100,
    hierarchyReady: true,
    topLevelClasses: 1,
    filename: "a.ofn",
  })
  expect((await again("/api/ontology/projects")).myFiles).toMatchObject([
    {
      id: pid,
      name: "P",
      filename: "a.ofn",
      status: "COMPLETED",
      metadata: { classCount: 1, tripleCount: 2 },
    },
  ])
  // The first question says not ready but sets off the opening, so the poll after it succeeds
  // without any other request.
  expect(await again(`/api/ontology/cache-status/${pid}`)).toEqual({
    owlapiReady: false,
    hierarchyReady: false,
  })
  await expect.poll(() => again(`/api/ontology/cache-status/${pid}`)).toMatchObject({ owlapiReady: true })
})

test("a file that cannot be read says why, and stays as it is", async () => {
  const { ask, pid, get, post } = await serverWith("Ontology(<http://x.org/>\n  Class())")
  // A reading that failed also counts as pending here; only the status route tells the two apart.
  expect(await post(`/api/ontology/warm/${pid}`)).toMatchObject({ ready: false, pending: true })
  const status = await get(`/api/ontology/status/${pid}`)
  expect(status).toMatchObject({ status: "ERROR", error: expect.stringContaining("line 2, column 3") })
  expect(status.errorMessage).toBe(status.error)
  const { files } = await get(`/api/projects/${pid.split("--")[0]}/files`)
  expect(files[0].importFailure).toBe(status.error)
  expect(await ask("GET", `/api/ontology/metadata/${pid}`)).toMatchObject({
    status: 500,
    body: { error: status.error },
  })
  expect(await get(`/api/ontology/cache-status/${pid}`)).toMatchObject({ owlapiReady: false })
  // Success only means that the reading has started again. It fails once more, which the poll
  // waits for.
  expect(await post(`/api/ontology/reload/${pid}`)).toEqual({ success: true })
  await expect.poll(() => get(`/api/ontology/status/${pid}`)).toMatchObject({ status: "ERROR" })
})

test("the first save of a file in another encoding says that it is in UTF-8 now", async () => {
  const { ask, pid, post, dataFolder } = await serverWith(ontology)
  // Turns an id such as "p--f" into "projects/p/files/f/content".
  const path = `${dataFolder}/projects/${pid.replace("--", "/files/")}/content`
  // Written before the first request that opens the ontology. Of the three closing brackets two
  // are put back, then comes the assertion, and its last bracket closes the ontology. In Latin-1
  // the "é" is a single byte that is not valid UTF-8 here.
  await writeFile(
    path,
    ontology.replace(")))", ')) AnnotationAssertion(rdfs:label <http://x.org/A> "Café"))'),
    "latin1",
  )
  // Only the first save changes the encoding. The second must not have isRecoded, which toEqual
  // would report as an extra property.
  for (const [value, answer] of [
    ["One", { saved: true, isRecoded: true }],
    ["Two", { saved: true }],
  ] as const) {
    await ask("POST", `/api/ontology/metadata/${pid}/annotations`, { propertyIri: "rdfs:comment", value })
    expect(await post(`/api/desktop/save/${pid}`)).toEqual(answer)
  }
  expect(await readFile(path, "utf8")).toContain("Café")
})

test("the desktop saves its one working copy into the stored file", async () => {
  const { ask, pid, get, post, close, dataFolder } = await serverWith(ontology)
  const [projectId, fileId] = pid.split("--")
  const path = `${dataFolder}/projects/${projectId}/files/${fileId}/content`
  // Both routes have to agree on whether there are unsaved changes, so they are always compared
  // together.
  const state = async () => [
    (await get(`/api/desktop/draft-status/${pid}`)).hasDraft,
    (await get(`/api/ontology/${pid}/drafts/stats`)).unappliedDrafts,
  ]
  expect(await state()).toEqual([false, 0])
  expect(await post(`/api/desktop/save/${pid}`)).toEqual({ saved: false })
  const edit = { propertyIri: "rdfs:comment", value: "Saved" }
  expect((await ask("POST", `/api/ontology/metadata/${pid}/annotations?draft=true`, edit)).status).toBe(200)
  expect(await state()).toEqual([true, 1])
  // An edit of the draft leaves the stored file untouched until it is saved.
  expect(await readFile(path, "utf8")).toBe(ontology)
  await close()

  const restarted = await testServer({ dataFolder })
  const save = () => restarted.ask("POST", `/api/desktop/save/${pid}`)
  // The draft was never saved, so it must have outlived the restart on disk.
  expect((await restarted.ask("GET", `/api/desktop/draft-status/${pid}`)).body).toEqual({ hasDraft: true })
  expect((await save()).body).toEqual({ saved: true })
  // The first save has used up the draft, so there is nothing left to write.
  expect((await save()).body).toEqual({ saved: false })
  expect(await readFile(path, "utf8")).toContain('"Saved"')
  // Saving an unknown ontology is refused, while asking for its draft is simply answered with no.
  expect((await restarted.ask("POST", "/api/desktop/save/nobody")).status).toBe(404)
  expect((await restarted.ask("GET", "/api/desktop/draft-status/nobody")).body).toEqual({ hasDraft: false })
})
