/*
 * Ontologies are uploaded over HTTP, whole or in pieces, and checked through what the server then
 * lists and counts. The tests cover which id an upload gets, two uploads at once, replacement, and
 * repeated or damaged pieces. Some states that a killed server would leave are made by hand in its
 * data folder.
 */
import { createHash } from "node:crypto"
import { cp, readdir, rename, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { testServer, uploadForm } from "../testServer.ts"

/**
 * Holds one class, while the replacement in the tests holds none, so a class count of 1 or 0 tells
 * which of them is stored.
 */
const ontology = "Ontology(<http://x.org/> Declaration(Class(<http://x.org/A>)))"

test("an ontology without a project keeps its id, unless that stands for something else", async () => {
  const server = await testServer()
  const upload = (id: string, query = "", text = ontology) =>
    server.ask(
      "POST",
      `/api/ontology/upload/${encodeURIComponent(id)}${query}`,
      uploadForm(`${id}.ofn`, text),
    )
  expect((await upload("My Pizza.v2")).body).toEqual({
    success: true,
    projectId: "My Pizza.v2",
    filename: "My Pizza.v2.ofn",
  })
  const warm = await server.ask("POST", "/api/ontology/warm/My%20Pizza.v2", {})
  expect(warm.body).toMatchObject({ ready: true, classCount: 1 })
  expect(await upload("My Pizza.v2")).toMatchObject({
    status: 409,
    body: { isDuplicate: true, success: false },
  })
  // The name differs from the stored one in its capitals only and must still be found.
  const duplicate = await server.ask("GET", "/api/ontology/check-duplicate?filename=my%20pizza.V2.ofn")
  expect(duplicate.body).toMatchObject({ isDuplicate: true, projectId: "My Pizza.v2" })

  await upload("My Pizza.v2", "?action=replace", "Ontology(<http://x.org/>)")
  expect((await server.ask("POST", "/api/ontology/warm/My%20Pizza.v2", {})).body.classCount).toBe(0)
  const { id } = await server.project("P")
  // Taken are the id of a real project, an id with the two hyphens that join project and file, and
  // two words of fixed paths. The upload still succeeds, under another id.
  for (const taken of [id, "a--b", "status", "my"]) {
    const { projectId } = (await upload(taken)).body
    expect(projectId).not.toBe(taken)
    expect((await server.ask("GET", `/api/ontology/status/${projectId}`)).status).toBe(200)
  }
  const { myFiles } = (await server.ask("GET", "/api/projects")).body
  // The pizza ontology and the four uploads that got other ids. The project P is not among them
  // and is the only one in the list below.
  expect(myFiles).toHaveLength(5)
  expect((await server.ask("GET", "/api/projects/my")).body.projects).toHaveLength(1)
})

test("of two ontologies that come together under one id, none hides the other", async () => {
  const server = await testServer()
  const upload = (name: string) => server.ask("POST", "/api/ontology/upload/pets", uploadForm(name, ontology))
  const answers = await Promise.all(["a.ofn", "b.ofn"].map(upload))
  // Either upload may win, so the statuses are sorted before they are compared.
  expect(answers.map(({ status }) => status).toSorted()).toEqual([200, 409])
  expect((await server.ask("GET", "/api/projects")).body.myFiles).toHaveLength(1)
})

test("an ontology is replaced in one step, also when a kill leaves the old one behind", async () => {
  const server = await testServer()
  const upload = (text: string) =>
    server.ask("POST", "/api/ontology/upload/pets?action=replace", uploadForm("pets.ofn", text))
  await upload(ontology)
  // Nothing is written into its folder any more.
  await server.ask("POST", "/api/ontology/warm/pets", {})
  const projects = join(server.dataFolder, "projects")
  const [project = ""] = await readdir(projects)
  const files = join(projects, project, "files")
  const [old = ""] = await readdir(files)
  const kept = join(server.dataFolder, "kept")
  // The old file's folder is copied before the replacement and put back after the server has
  // closed, as if a kill had come before its removal.
  await cp(join(files, old), kept, { recursive: true })
  await upload("Ontology(<http://x.org/>)")
  await server.close()
  await rename(kept, join(files, old))
  // A half-written new record is left beside the real one. The restarted server must clear it away
  // as well.
  await writeFile(join(projects, project, "project.json.0123456789ab.new"), "{")

  const restarted = await testServer({ dataFolder: server.dataFolder })
  expect((await restarted.ask("POST", "/api/ontology/warm/pets", {})).body).toMatchObject({ classCount: 0 })
  expect((await restarted.ask("GET", "/api/projects")).body.myFiles).toHaveLength(1)
  expect(await readdir(projects, { recursive: true })).not.toContainEqual(
    expect.stringMatching(`${old}|new$`),
  )
})

test("pieces of a file are checked, may come twice, and make the whole file", async () => {
  const server = await testServer()
  // The third parameter lets a piece travel with the hash of another text, or with none if it is
  // empty.
  const send = (index: number, text: string, hashed = text) => {
    const form = new FormData()
    form.append("chunk", new Blob([text]), "x.ofn")
    const fields = {
      uploadId: "1b9d6bcd-bbfd-4b2d-9b5d-ab8dfbbd4bed",
      chunkIndex: index,
      totalChunks: 3,
      chunkHash: hashed && createHash("sha256").update(hashed).digest("hex"),
      fileName: "x.ofn",
      compressed: false,
    }
    for (const [name, value] of Object.entries(fields)) form.append(name, String(value))
    return server.ask("POST", "/api/ontology/upload-chunk/large", form)
  }
  const [first, second, third] = [ontology.slice(0, 20), ontology.slice(20, 40), ontology.slice(40)]
  expect((await send(0, "damaged", first)).status).toBe(400)
  expect((await send(0, first)).body).toEqual({ success: true })
  // The last piece makes the server join all of them, so it is refused while the middle one is
  // missing.
  expect((await send(2, third)).status).toBe(400)
  await send(1, second)
  // Pages that are not served securely cannot tell the hash.
  expect((await send(1, second, "")).status).toBe(200)
  const stored = { success: true, projectId: "large", filename: "x.ofn" }
  // Both copies of the last piece must get the same answer, and the ontology must be stored once.
  const together = await Promise.all([send(2, third), send(2, third)])
  expect(together.map(({ body }) => body)).toEqual([stored, stored])
  expect((await server.ask("GET", "/api/projects")).body.myFiles).toHaveLength(1)
  expect((await send(2, third)).body).toEqual(stored)
  // A kill may come before the answer is written down.
  await rm(join(server.dataFolder, "chunks"), { recursive: true })
  expect((await send(2, third)).body).toEqual(stored)
  expect((await server.ask("POST", "/api/ontology/warm/large", {})).body).toMatchObject({ classCount: 1 })
  // One byte over the limit is refused and the limit itself is accepted. The size is checked as
  // the form comes in, before an earlier answer is looked up, so this holds for a finished upload
  // too.
  expect((await send(1, "x".repeat(20_971_521))).status).toBe(413)
  expect((await send(1, "x".repeat(20_971_520))).status).toBe(200)
})
