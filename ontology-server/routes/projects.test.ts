/*
 * Tests the project routes by sending requests to test servers. The first test works with one user
 * and starts a second server on the same data folder to see what was stored. The other two send
 * each request as a named person from `people` and compare what the roles in workspace and project
 * let that person do. Within a test the steps build on each other, so their order matters.
 */
import { expect, test } from "vitest"
import { testServer, uploadForm } from "../testServer.ts"
import { webServer } from "../testWebServer.ts"

/**
 * The keys are the names that requests are sent under, the values roles in the workspace; null
 * means that the person does not belong to it.
 */
const people = {
  olga: "OWNER",
  adam: "ADMIN",
  mia: "MEMBER",
  max: "MEMBER",
  vera: "VIEWER",
  guest: null,
  stranger: null,
} as const

test("names of projects are unique in any letter case; changes survive a restart", async () => {
  const server = await testServer()
  // The spaces around the name do not count: “PIZZA” is refused as taken below, and so is a check
  // for “ pizza”.
  const { id } = await server.project(" Pizza ")
  const create = (name: string) => server.ask("POST", "/api/projects", { name, description: "" })
  expect(await Promise.all(["PIZZA", "", "x".repeat(256)].map(create))).toMatchObject([
    { status: 409 },
    { status: 400 },
    { status: 400 },
  ])
  // Both are sent at once and exactly one may win. Which one is open, hence the sorting.
  const twice = await Promise.all([create("Wine"), create("wine")])
  expect(twice.map(({ status }) => status).sort()).toEqual([200, 409])
  expect((await server.ask("GET", "/api/projects/check?name=%20pizza")).body).toEqual({ exists: true })
  expect((await server.ask("PATCH", `/api/projects/${id}/rename`, { name: "WINE" })).status).toBe(409)
  // A project may take its own name in other letters. The answer is not looked at here; the
  // reading after the restart proves it.
  await server.ask("PATCH", `/api/projects/${id}/rename`, { name: "PIZZA" })
  await server.ask("PATCH", `/api/projects/${id}`, { description: "Round" })
  const tooLong = { description: "R".repeat(1_001) }
  expect((await server.ask("PATCH", `/api/projects/${id}`, tooLong)).status).toBe(400)
  expect((await server.ask("POST", "/api/projects", { name: "Long", ...tooLong })).status).toBe(400)
  // The first server has to be closed before another one opens its folder.
  await server.close()

  const restarted = await testServer({ dataFolder: server.dataFolder })
  const { projects } = (await restarted.ask("GET", "/api/projects/my")).body
  // Pizza and whichever Wine won; the refused requests left nothing behind. Pizza comes first
  // because it was changed last. One member beside an empty list is what the desktop answers.
  expect(projects).toHaveLength(2)
  expect(projects[0]).toMatchObject({
    projectId: id,
    name: "PIZZA",
    description: "Round",
    memberCount: 1,
    members: [],
  })
})

test("who belongs to a project, and with which role", async () => {
  const { as: ask } = await webServer(people)
  // The project is named after the way it is shared, which keeps the three names in this workspace
  // apart.
  const create = async (shareWith: string | null, memberAccess?: unknown) => {
    const body = { workspaceId: "lab", name: `${shareWith}`, description: "", shareWith, memberAccess }
    return (await ask("mia", "POST", "/api/projects", body)).body.project
  }
  // Reduces the members to a map from user to role, so that the comparisons ignore their order but
  // fail on anybody extra or missing.
  const roles = ({
    members,
  }: {
    members: { userId: string; role: string; workspaceEditorLink?: string }[]
  }) => Object.fromEntries(members.map(member => [member.userId, member.role]))

  const shared = await create("all")
  expect(shared.visibility).toBe("WORKSPACE")
  expect(roles(shared)).toEqual({
    mia: "OWNER",
    olga: "EDITOR",
    adam: "EDITOR",
    max: "VIEWER",
    vera: "VIEWER",
  })
  // The address is matched in any letter case. The workspace's owner and administrator join as
  // editors without being asked for.
  const some = await create("specific", [{ email: "MAX@x.org", role: "DRAFT_EDITOR" }])
  expect(roles(some)).toEqual({ mia: "OWNER", max: "DRAFT_EDITOR", olga: "EDITOR", adam: "EDITOR" })

  const own = await create(null)
  expect(roles(own)).toEqual({ mia: "OWNER" })
  const path = `/api/projects/${own.projectId}`
  const present = async () => (await ask("mia", "GET", path)).body.project
  const add = (email: string) => ask("mia", "POST", `${path}/members`, { email, role: "VIEWER" })
  expect((await add("nobody@x.org")).status).toBe(404)
  expect((await add("max@x.org")).body).toEqual({ success: true })
  expect((await add("max@x.org")).status).toBe(409)
  // The first invitation turns the private project into a shared one and brings the workspace's
  // heads in: mia, max, olga and adam make four.
  expect(await present()).toMatchObject({ visibility: "SPECIFIC", memberCount: 4 })
  const remove = (asker: string, userId: string) => ask(asker, "DELETE", `${path}/members/${userId}`)
  // Owning the project is not enough to remove the workspace's owner or administrator; olga, who
  // owns the workspace, can remove adam.
  expect((await remove("mia", "olga")).status).toBe(403)
  expect((await remove("mia", "adam")).status).toBe(403)
  expect((await remove("olga", "adam")).status).toBe(200)
  expect((await ask("mia", "PATCH", `${path}/members/olga/role`, { role: "VIEWER" })).status).toBe(409)
  // An editor cannot hand the project over, but its owner can, and becomes its administrator by
  // doing so.
  expect((await ask("olga", "PATCH", `${path}/members/max/role`, { role: "OWNER" })).status).toBe(403)
  expect((await ask("mia", "PATCH", `${path}/members/max/role`, { role: "OWNER" })).status).toBe(200)
  expect(roles(await present())).toEqual({ mia: "ADMIN", max: "OWNER", olga: "EDITOR" })
})

test("a private project is closed to everybody else, but its workspace's heads can rename and delete it", async () => {
  const { as: ask } = await webServer(people)
  const body = { workspaceId: "lab", name: "Mine", description: "", shareWith: null }
  const { projectId } = (await ask("mia", "POST", "/api/projects", body)).body.project
  const path = `/api/projects/${projectId}`
  const { fileId } = (await ask("mia", "POST", `${path}/files`, uploadForm("a.ofn", "Ontology()"))).body
  // An ontology's id joins the ids of its project and its file with two dashes.
  const id = `${projectId}--${fileId}`
  await ask("mia", "POST", `/api/ontology/upload-by-file-ref/${id}`)

  const readings = [`GET ${path}`, `GET ${path}/files`, `GET /api/ontology/status/${id}`]
  for (const reading of [
    ...readings,
    `POST /api/ontology/warm/${id}`,
    `DELETE /api/ontology/projects/${id}`,
  ]) {
    const [method = "", address = ""] = reading.split(" ")
    // The address and the asker are part of the compared value, so that a failure tells which pair
    // caused it. The deletion in the list has to be refused too, as later steps still use the
    // file.
    for (const asker of ["max", "olga", "stranger"])
      expect([reading, asker, (await ask(asker, method, address)).status]).toEqual([reading, asker, 403])
  }
  const listed = async (asker: string) =>
    (await ask(asker, "GET", "/api/projects/my?workspaceId=lab")).body.projects
  // An ordinary member does not learn that the project exists. The workspace's owner sees it
  // listed, marked as restricted.
  expect(await listed("max")).toEqual([])
  expect(await listed("olga")).toMatchObject([{ isPrivateRestricted: true }])
  expect((await ask("stranger", "GET", "/api/projects/my?workspaceId=lab")).status).toBe(403)
  expect((await ask("vera", "POST", "/api/projects", { ...body, name: "New" })).status).toBe(403)

  const share = { projectId: id, email: "guest@x.org", permission: "view" }
  // Before the first share there is nothing to read, even for the project's owner.
  expect((await ask("mia", "GET", `/api/shares/project/${projectId}`)).status).toBe(404)
  expect((await ask("max", "POST", "/api/shares/add-email", share)).status).toBe(403)
  expect((await ask("mia", "POST", "/api/shares/add-email", share)).body.share).toEqual({
    projectId: id,
    sharedWithEmails: ["guest@x.org"],
  })
  // Whoever runs the workspace may not open it, and so lets nobody in either.
  expect((await ask("olga", "POST", "/api/shares/add-email", { ...share, email: "olga@x.org" })).status).toBe(
    403,
  )
  const olga = { email: "olga@x.org", role: "EDITOR" }
  expect((await ask("olga", "POST", `${path}/members`, olga)).status).toBe(403)
  // A share by e-mail reaches somebody outside the workspace. It shows the file among the shared
  // ones, but “view” does not allow an upload, and removing the share closes the project again.
  const { myFiles, sharedFiles } = (await ask("guest", "GET", "/api/ontology/projects")).body
  expect({ myFiles, sharedFiles }).toMatchObject({ myFiles: [], sharedFiles: [{ id, filename: "a.ofn" }] })
  expect((await ask("guest", "POST", `${path}/files`, uploadForm("b.ofn", "Ontology()"))).status).toBe(403)
  await ask("mia", "POST", "/api/shares/remove-email", share)
  expect((await ask("guest", "GET", `${path}/files`)).status).toBe(403)

  expect((await ask("olga", "PATCH", `${path}/rename`, { name: "Hers" })).status).toBe(200)
  expect((await ask("olga", "DELETE", path)).status).toBe(200)
  // The owner now gets 404 and not 403: the project is gone, not closed.
  expect((await ask("mia", "GET", path)).status).toBe(404)
})
