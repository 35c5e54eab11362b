/*
 * Records on disk are damaged between two runs of a server on the same data folder, and the
 * answers of the second run are checked. Lists must count what is unreadable beside what they can
 * still show, and a direct request must give the reason. The server is closed before the damage
 * and started anew after it, so that it has to read the files again. The cases cover projects and
 * files, a team's project, and accounts.
 */
import { readdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { whyUnreadable } from "../disk/readRecord.ts"
import { tokenFor, tokenSecret } from "../testPeople.ts"
import { testServer } from "../testServer.ts"
import { teamWithPets } from "../testTeam.ts"

test("whoever misses a project or file hears that its record cannot be read", async () => {
  const { dataFolder, project, close } = await testServer()
  const content = "Ontology(<http://x.org/>)"
  const { id, fileIds } = await project("Food", { "a.ofn": content, "b.ofn": content })
  const { id: lost } = await project("Drinks")
  await close()
  const projects = join(dataFolder, "projects")
  // Two kinds of damage: an empty file is no JSON at all, while “null” below is valid JSON but
  // holds no record.
  await writeFile(join(projects, lost, "project.json"), "")
  await writeFile(join(projects, id, "files", fileIds[0]!, "file.json"), "null")
  const { ask } = await testServer({ dataFolder })
  const read = async (path: string) => {
    const { status, body } = await ask("GET", path)
    // Gives the body on success and the error text otherwise, so that both can be expected in the
    // same way.
    return status === 200 ? body : body.error
  }
  expect(await read("/api/projects/my")).toMatchObject({
    projects: [{ name: "Food", fileCount: 1 }],
    unreadable: 1,
  })
  expect(await read(`/api/projects/${id}/files`)).toMatchObject({
    files: [{ name: "b.ofn" }],
    unreadable: 1,
  })
  expect(await read(`/api/projects/${lost}`)).toBe(whyUnreadable)
  // A file is addressed by the ids of its project and itself, joined by two hyphens. The second
  // file of the same project must stay readable.
  expect(await read(`/api/ontology/metadata/${id}--${fileIds[0]}`)).toBe(whyUnreadable)
  expect(await read(`/api/ontology/metadata/${id}--${fileIds[1]}`)).toMatchObject({ filename: "b.ofn" })
  // An id that no project has gets another message than a damaged record.
  expect(await read("/api/projects/nobodys")).toContain("does not exist any more")
})

test("of a team, those hear of a missing project who have added files to it", async () => {
  const { dataFolder, projectId, close } = await teamWithPets()
  await close()
  await writeFile(join(dataFolder, "projects", projectId, "project.json"), "")
  const { ask } = await testServer({ dataFolder, web: { tokenSecret } })
  const missing = async (user: string) => {
    const headers = { Authorization: `Bearer ${tokenFor(user)}` }
    return (await ask("GET", "/api/projects/my", undefined, headers)).body.unreadable
  }
  // The damaged project counts for Olga and not for Vera, though both ask the same server.
  expect([await missing("olga"), await missing("vera")]).toEqual([1, 0])
})

test("the name and address of an account whose record cannot be read are nobody else's, and its owner is told", async () => {
  const web = { tokenSecret: "secret", confirmAddresses: false }
  const first = await testServer({ web })
  const ann = { username: "ann", email: "ann@x.org", password: "Correct=Horse1" }
  expect((await first.ask("POST", "/api/auth/signup", ann)).status).toBe(200)
  await first.close()
  const folder = join(first.dataFolder, "accounts/accounts")
  // An opening brace alone is broken JSON, so no account record in the folder can be read.
  for (const name of await readdir(folder)) await writeFile(join(folder, name), "{")
  const { ask } = await testServer({ dataFolder: first.dataFolder, web })
  const error = async (path: string, body: object) =>
    (await ask("POST", `/api/auth/${path}`, body)).body.error
  expect(await error("login", ann)).toContain(whyUnreadable)
  expect(await error("forgot-password", ann)).toContain(whyUnreadable)
  // Changing one of the two at a time shows that the name and the address are each still held.
  expect(await error("signup", { ...ann, username: "eve" })).toContain(whyUnreadable)
  expect(await error("signup", { ...ann, email: "eve@x.org" })).toContain("in use already")
})
