/*
 * Plays three stories against test servers, with requests made in the name of different people:
 * invitation and removal, handing a workspace over, and maintenance. Each test starts its own
 * server with one workspace, “lab”, where a role of null leaves a person outside. Within a test
 * the steps build on each other's state, so their order is part of what is checked.
 */
import { expect, test } from "vitest"
import { openTestPage } from "../testLive.ts"
import { tokenFor } from "../testPeople.ts"
import { testServer } from "../testServer.ts"
import { webServer } from "../testWebServer.ts"

test("only who is invited comes in, and whoever was removed stays out", async () => {
  const server = await webServer({ olga: "OWNER", mia: "MEMBER", new: null, eve: null })
  const ask = server.as
  const status = async (...request: Parameters<typeof ask>) => (await ask(...request)).status
  // Projects are created by mia, whoever asks for them later, so both have the same owner to lose
  // when she leaves.
  const project = async (name: string, shareWith: string | null) =>
    (await ask("mia", "POST", "/api/projects", { workspaceId: "lab", name, shareWith })).body.project
      .projectId
  // Only the first id is kept. The project shared with nobody exists so that the lists further
  // down can show who does not see it, and who inherits it.
  const [forAll] = [await project("For all", "all"), await project("Own", null)]

  const invitation = { workspaceId: "lab", email: "NEW@x.org", role: "MEMBER" }
  expect(await status("mia", "POST", "/api/invitations/send", invitation)).toBe(403)
  expect((await ask("olga", "POST", "/api/invitations/send", invitation)).body).toMatchObject({
    success: true,
    invitation: { email: "NEW@x.org", status: "PENDING" },
    link: expect.stringContaining("/invitation?token="),
  })
  // The same address cannot be invited twice while its first invitation is pending.
  expect(await status("olga", "POST", "/api/invitations/send", invitation)).toBe(409)

  // Pending entries come after the active members, so the last one is the invitation. For eve the
  // list of workspaces is empty, and the optional chain then gives undefined instead of failing.
  const tokenSeenBy = async (person: string) =>
    (await ask(person, "GET", "/api/workspaces")).body.workspaces[0]?.members.at(-1).invitationToken
  const token = await tokenSeenBy("olga")
  // The invited person gets the same token as the owner. Mia, a plain member, sees the entry
  // without its token, and eve sees no workspace.
  expect([await tokenSeenBy("new"), await tokenSeenBy("mia"), await tokenSeenBy("eve")]).toEqual([
    token,
    undefined,
    undefined,
  ])
  // The one entry is the invitation itself; olga and mia are left out until it is accepted.
  expect((await ask("new", "GET", "/api/workspaces/lab")).body.members).toHaveLength(1)
  expect(await ask("new", "POST", "/api/workspaces/lab/select")).toMatchObject({
    status: 403,
    body: { requiresInvitationAcceptance: true, invitationToken: token, workspaceName: "Lab" },
  })
  // This request names no person: the token in the path is enough to read the details, though
  // accepting needs the invited account, as eve's 403 shows.
  expect((await server.ask("GET", `/api/invitations/details/${token}`)).body).toMatchObject({
    invitation: { inviteeEmail: "NEW@x.org", invitedBy: "olga" },
    alreadyAccepted: false,
    cancelled: false,
  })
  const accept = (person: string) => ask(person, "POST", `/api/invitations/accept/${token}`)
  expect((await accept("eve")).status).toBe(403)
  expect((await accept("new")).body).toEqual({ workspaceId: "lab", workspaceName: "Lab" })
  expect(await accept("new")).toMatchObject({ status: 409, body: { error: /already a member/ } })
  // Matching against an array also compares its length, so this proves that the unshared project
  // is missing from the list.
  const { projects } = (await ask("new", "GET", "/api/projects/my?workspaceId=lab")).body
  expect(projects).toMatchObject([{ projectId: forAll }])

  // A running session ends its rights at once, and the used link leads nowhere.
  expect(await status("new", "DELETE", "/api/workspaces/lab/members/mia")).toBe(403)
  expect(await status("olga", "DELETE", "/api/workspaces/lab/members/new")).toBe(200)
  expect(await status("new", "GET", `/api/projects/${forAll}`)).toBe(403)
  // The same request gave 409 while the person was a member; after the removal the token is not
  // found at all.
  expect((await accept("new")).status).toBe(404)
  expect((await server.ask("GET", `/api/invitations/details/${token}`)).body).toMatchObject({
    cancelled: true,
  })

  // What somebody owned passes to the workspace's owner.
  expect(await status("olga", "POST", "/api/workspaces/lab/leave")).toBe(409)
  expect(await status("mia", "POST", "/api/workspaces/lab/leave")).toBe(200)
  // Both of mia's projects are expected here, the unshared one included, so the transfer does not
  // depend on how a project was shared.
  const owners = (await ask("olga", "GET", "/api/projects/my")).body.projects
  expect(owners.map(({ ownerId }: { ownerId: string }) => ownerId)).toEqual(["olga", "olga"])
})

test("a workspace that is handed over keeps its old owner, also after a restart", async () => {
  const server = await webServer({ olga: "OWNER", mia: "MEMBER", max: "MEMBER" })
  // Shared with specific people but naming none, so the links found after the restart stem from
  // workspace roles alone.
  const body = { workspaceId: "lab", name: "Some", shareWith: "specific", memberAccess: [] }
  await server.as("max", "POST", "/api/projects", body)
  const handOver = async (from: string, to: string) =>
    (await server.as(from, "PUT", `/api/workspaces/lab/members/${to}/role`, { role: "OWNER" })).status
  // The successful change has to come last: once olga is no longer the owner, her try with eve
  // would give 403 instead of 404.
  expect([
    await handOver("mia", "mia"),
    await handOver("olga", "eve"),
    await handOver("olga", "mia"),
  ]).toEqual([403, 404, 200])
  // The first server is closed before the second opens the same data folder, so what follows rests
  // on what was stored.
  await server.close()

  const restarted = await testServer({ dataFolder: server.dataFolder, web: { tokenSecret: "secret" } })
  const asMia = async (path: string) =>
    (await restarted.ask("GET", path, undefined, { Authorization: `Bearer ${tokenFor("mia")}` })).body
  expect((await asMia("/api/workspaces")).workspaces).toMatchObject([
    { ownerId: "mia", members: [{ userId: "olga", role: "ADMIN" }, { role: "OWNER" }, { role: "MEMBER" }] },
  ])
  const [project] = (await asMia("/api/projects/my")).projects
  // Pairs of person and link become an object below, which makes the comparison independent of the
  // order of members.
  const links = project.members.map((member: { userId: string; workspaceEditorLink?: string }) => [
    member.userId,
    member.workspaceEditorLink,
  ])
  expect(Object.fromEntries(links)).toEqual({
    max: undefined,
    olga: "WORKSPACE_ADMIN",
    mia: "WORKSPACE_OWNER",
  })
})

test("during maintenance only administrators and those on the list go on", async () => {
  const server = await webServer({ ann: "OWNER", bob: "MEMBER", admin: null })
  const ask = server.as
  const update = {
    enabled: true,
    message: "Back at noon",
    allowedDomains: [],
    allowedEmails: ["BOB@x.org "],
    scheduleEnabled: false,
    allDayDate: null,
    startTime: null,
    endTime: null,
    dailyEnabled: false,
    dailyStartTime: "09:00",
    dailyEndTime: "19:00",
    dailyTimezone: "Asia/Kolkata",
  }
  // Each call sends the full settings with single fields replaced, so a refusal can be put down to
  // the changed field.
  const save = (person: string, change = {}) =>
    ask(person, "PATCH", "/api/admin/settings/maintenance", { ...update, ...change })
  // Owning a workspace does not make ann an administrator of the server.
  expect((await save("ann")).status).toBe(403)
  // The time zone and the start time are checked even though both schedules are switched off in
  // `update`.
  expect((await save("admin", { dailyTimezone: "Nowhere" })).status).toBe(400)
  expect((await save("admin", { startTime: "2027-13-01T09:00" })).status).toBe(400)
  expect((await save("admin")).body).toMatchObject({
    maintenanceAllowedEmails: ["bob@x.org"],
    updatedBy: "admin",
  })

  expect(await ask("ann", "GET", "/api/workspaces")).toMatchObject({
    status: 503,
    body: { maintenance: true, message: "Back at noon" },
  })
  // The status is answered for whoever asks, not for the server as a whole, so the same settings
  // give ann true and bob false.
  const isShutOut = async (person: string) =>
    (await ask(person, "GET", "/api/maintenance/status")).body.active
  expect([await isShutOut("ann"), await isShutOut("bob"), await isShutOut("admin")]).toEqual([
    true,
    false,
    false,
  ])
  expect((await server.ask("GET", "/api/maintenance/status")).body.active).toBe(false)

  // Leaving the message out of an update keeps the saved one; switching maintenance off does not
  // clear it.
  const { message, ...withoutMessage } = update
  expect(
    (await ask("admin", "PATCH", "/api/admin/settings/maintenance", { ...withoutMessage, enabled: false }))
      .body,
  ).toMatchObject({ maintenanceMessage: message, maintenanceModeEnabled: false })
  expect((await ask("ann", "GET", "/api/workspaces")).status).toBe(200)
  const connections = async () => (await ask("admin", "GET", "/api/ontology/admin/active-connections")).body
  expect(await connections()).toMatchObject({ safeToMigrate: true, users: [] })
  // One open page is enough to turn the answer from safe to unsafe for migrating.
  await openTestPage(server.port, "ann")
  expect(await connections()).toMatchObject({ safeToMigrate: false, uniqueUsers: 1 })
})
