/*
 * Checks that nobody outside a workspace gets anything of it: not without a session, not as an
 * unrelated user and not as a member who was removed. Requests listed by the server are tried with
 * real ids unless they stand in one of the two lists below, so a route that is new in that list is
 * tried without a change here. The GET requests about the asker's own things get a test of their
 * own, which searches the answers for traces of Mia. The last test follows an import into the
 * workspace from an ontology outside it.
 */
import { expect, test } from "vitest"
import { uploadForm } from "../testServer.ts"
import { webServer } from "../testWebServer.ts"

/** Answered without a session. */
const open = [
  "GET /actuator/health",
  "POST /api/auth/login",
  "POST /api/auth/signup",
  "GET /api/auth/verify-email",
  "POST /api/auth/resend-verification",
  "POST /api/auth/forgot-password",
  "POST /api/auth/reset-password",
  "GET /api/invitations/details/{token}",
  "GET /api/maintenance/status",
  "GET /ws/info",
  "GET /api/plugins",
  "GET /api/plugins/{id}",
  "GET /api/plugins/{id}/download",
  "POST /api/plugins/{id}/install",
  "POST /api/plugins/{id}/uninstall",
  "GET /api/plugins/{id}/stats",
  "GET /api/plugins/{id}/versions",
  "POST /api/v1/issues/report",
  "GET /api/downloads/info",
  "GET /api/downloads/{platform}",
  "POST /api/downloads/track",
  "GET /api/downloads/updates/win/{file}",
]

/** About the asker's own things, whatever the request names. */
const own = [
  "GET /api/projects/my",
  "GET /api/projects/storage-usage",
  "GET /api/projects",
  "GET /api/ontology/projects",
  "GET /api/ontology/check-duplicate",
  "POST /api/ontology/upload/{id}",
  "POST /api/ontology/upload-chunk/{id}",
  "GET /api/v1/code-assistant/provider-config",
  "GET /api/import-queue/stats",
  "GET /api/auth/last-opened",
  "PUT /api/auth/last-opened",
  "GET /api/preferences/{id}",
  "PATCH /api/users/profile",
  "PATCH /api/users/preferences",
  "PUT /api/auth/update-role",
  "GET /api/citations/validate-doi",
  "GET /api/auth/refresh",
  "POST /api/auth/logout",
  "POST /api/auth/change-password",
  "GET /api/auth/account/deletion-impact",
  "POST /api/auth/account/delete",
  "GET /api/workspaces",
  "GET /api/workspaces/check",
  "POST /api/workspaces",
]

/** Mia has a workspace, a project, an ontology and an invitation on its way; Max was in all of it. */
async function miasServer() {
  const server = await webServer({ mia: "OWNER", max: "ADMIN", stranger: null })
  const asMia = async (method: string, path: string, body?: unknown) =>
    (await server.as("mia", method, path, body)).body
  // The ids are taken from real answers. A made-up id could be refused just because nothing has
  // it, which would prove nothing about access.
  const { projectId } = (
    await asMia("POST", "/api/projects", { workspaceId: "lab", name: "Secret", shareWith: "all" })
  ).project
  const files = `/api/projects/${projectId}/files`
  const { fileId } = await asMia("POST", files, uploadForm("a.ofn", "Ontology(<http://x.org/secret>)"))
  const id = `${projectId}--${fileId}`
  await asMia("POST", `/api/ontology/warm/${id}`)
  await asMia("POST", "/api/invitations/send", { workspaceId: "lab", email: "new@x.org", role: "MEMBER" })
  // Max starts the export while he is still a member, so that the job is his own and its status
  // can be asked for again after his removal.
  const { jobId } = (await server.as("max", "POST", `/api/ontology/export-async/${id}`)).body
  const { members } = await asMia("GET", "/api/workspaces/lab")
  // Relies on the invitation just sent being the last entry of the member list.
  const token = members.at(-1).invitationToken
  // The keys are names of path parameters. Both halves of the joined id are there on their own
  // too, as routes differ in which one they take.
  const ids = new Map(
    Object.entries({
      projectId,
      fileId,
      workspaceId: "lab",
      userId: "mia",
      token,
      id,
      pid: id,
      ontologyId: id,
      jobId,
    }),
  )

  /** Every request that is neither open nor about the asker's own things, with Mia's ids in it. */
  const attacks = server.requests
    .filter(request => !open.includes(request) && !own.includes(request))
    .map(request => ({
      request,
      send(ask: typeof server.ask) {
        const [method = "", path = ""] = request.split(" ")
        // A parameter without an entry keeps its bare name: {changeSetId} becomes changeSetId,
        // while {pid} becomes the joined id of project and file.
        const address = path.replace(/\{(\w+)\}/g, (_, name) => ids.get(name) ?? name)
        // One body serves all routes, so it holds fields that many of them will not need. Its
        // projectId is the joined id, unlike the one in the paths.
        const body = {
          workspaceId: "lab",
          projectId: id,
          userId: "mia",
          email: "mia@x.org",
          name: "x",
          role: "OWNER",
        }
        // The query claims to be Mia as well, so that a route which believed it over the session
        // would be noticed.
        return ask(method, `${address}?userId=mia`, method === "GET" ? undefined : body)
      },
    }))
  // What Mia sees is compared before and after the attempts. This finds a request that was
  // answered with a refusal and changed something all the same.
  const everything = async () => [
    await asMia("GET", "/api/workspaces"),
    await asMia("GET", "/api/projects/my"),
    await asMia("GET", files),
    await asMia("GET", `/api/ontology/classes/all/${id}`),
  ]
  // This own holds ids and is not the list of requests above. The import test unpacks it and
  // thereby hides the list.
  return { ...server, attacks, everything, own: { id, projectId, jobId } }
}

test("no request gives a stranger, or somebody who was removed, anything of a workspace", async () => {
  const server = await miasServer()
  const asMax = (method: string, path: string, body?: unknown) => server.as("max", method, path, body)
  const job = `/api/ontology/export-async/status/${server.own.jobId}`
  // Max has to have access first, or the refusals after his removal would say nothing about the
  // removal.
  expect((await asMax("GET", `/api/projects/${server.own.projectId}`)).status).toBe(200)
  expect((await asMax("GET", job)).body.status).not.toBe("ERROR")
  expect((await server.as("mia", "DELETE", "/api/workspaces/lab/members/max")).status).toBe(200)

  // Read after the removal, because that changes what Mia sees too.
  const before = await server.everything()
  const askers = {
    nobody: server.ask,
    stranger: (method: string, path: string, body?: unknown) => server.as("stranger", method, path, body),
    max: asMax,
  }
  // Collected instead of failing at once, so that one run names every request that got through.
  const answered: string[] = []
  for (const { request, send } of server.attacks)
    for (const [name, ask] of Object.entries(askers)) {
      const { status, body } = await send(ask)
      // A job that nobody knows is told as one that failed, and is not cancelled.
      const isNothing = body.status === "ERROR" || body.cancelled === false
      // Without a session only 401 will do, even where the answer would be empty. For the other
      // two a 200 with cancelled false counts as refused.
      const isRefused = name === "nobody" ? status === 401 : status === 403 || status === 404 || isNothing
      if (!isRefused) answered.push(`${name}: ${request} answers ${status}`)
    }
  expect(answered).toEqual([])
  expect(await server.everything()).toEqual(before)
})

test("what somebody asks about the own things never holds anything of others", async () => {
  const server = await miasServer()
  const told: string[] = []
  for (const request of own.filter(request => request.startsWith("GET "))) {
    const path = request.slice(4).replace("{id}", server.own.id)
    const query = "userId=mia&workspaceId=&filename=a.ofn&name=Lab"
    const { status, body } = await server.as("stranger", "GET", `${path}?${query}`)
    // A 400 is fine, since the same query goes to all routes and need not suit each. The pattern
    // finds the project name and the ontology IRI by “secret”, Mia by her id, and a yes to the
    // questions whether a name or file exists.
    if (
      ![200, 400].includes(status) ||
      /secret|"exists":true|"isDuplicate":true|mia/i.test(JSON.stringify(body))
    )
      told.push(request)
    expect((await server.ask("GET", `${path}?${query}`)).status).toBe(401)
  }
  expect(told).toEqual([])
})

const noAccess = "You have no access to this project."

test("whoever was removed sees nothing more through an ontology that imports one of the workspace", async () => {
  const { as, own } = await miasServer()
  const workspaceId = (await as("max", "POST", "/api/workspaces", { name: "Max" })).body.workspace.workspaceId
  const { projectId } = (await as("max", "POST", "/api/projects", { workspaceId, name: "Mine" })).body.project
  const file = uploadForm("b.ofn", "Ontology(<http://x.org/mine> Import(<http://x.org/secret>))")
  const { fileId } = (await as("max", "POST", `/api/projects/${projectId}/files`, file)).body
  const addClass = (name: string, user = "mia") =>
    as(user, "POST", `/api/ontology/mutations/${own.id}`, {
      ops: [{ type: "createClass", iri: `http://x.org/secret#${name}` }],
    })
  const seen = async () =>
    JSON.stringify(
      (await as("max", "GET", `/api/ontology/classes/top-level/${projectId}--${fileId}?scope=closure`)).body,
    )
  await addClass("Before")
  await as("max", "POST", `/api/ontology/warm/${projectId}--${fileId}`)
  // The import has to be seen working before the removal, otherwise the check at the end would
  // pass on an import that never worked.
  await expect.poll(seen).toContain("Before")
  await as("mia", "DELETE", "/api/workspaces/lab/members/max")
  // “Before” would show content that was kept from earlier, “After” a connection that is still
  // alive. Neither may be left.
  await addClass("After")
  expect(await seen()).not.toMatch(/Before|After/)
  // Not as a viewer, who may ask for more rights.
  expect((await addClass("Own", "max")).body).toEqual({ error: noAccess, message: noAccess })
})
