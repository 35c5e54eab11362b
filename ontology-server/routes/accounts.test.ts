import { readdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { testServer, uploadForm } from "../testServer.ts"
import { webServer } from "../testWebServer.ts"

const password = "Correct=Horse1"

/** Signs people up and reads what they get by mail. */
async function signUpServer(settings = {}) {
  const server = await testServer({
    web: { tokenSecret: "secret", site: "https://studio.example", ...settings },
  })
  const post = (path: string, body: unknown) => server.ask("POST", `/api/auth/${path}`, body)
  const folder = join(server.dataFolder, "mail")
  /** The newest mail to an address, once there are as many as expected. */
  const mailTo = (address: string, count = 1) =>
    vi.waitFor(async () => {
      const names = (await readdir(folder)).sort()
      const mails = await Promise.all(names.map(name => readFile(join(folder, name), "utf8")))
      const own = mails.filter(mail => mail.startsWith(`To: ${address}\n`))
      expect(own).toHaveLength(count)
      return own.at(-1) ?? ""
    }, 120_000)
  const tokenIn = (mail: string) => /\?token=(\S+)/.exec(mail)?.[1] ?? ""
  const signUp = (username: string, email: string) => post("signup", { username, email, password })
  const confirm = (mail: string) => server.ask("GET", `/api/auth/verify-email?token=${tokenIn(mail)}`)
  return { ...server, post, mailTo, tokenIn, signUp, confirm }
}

test("from signing up over the mailed link to a new password", async () => {
  const { ask, post, mailTo, tokenIn, signUp, confirm } = await signUpServer()
  const login = (username: string, password: string) => post("login", { username, password })
  expect((await signUp("Ann", "ann@x.org")).body).toEqual({
    email: "ann@x.org",
    message: expect.stringContaining("ask your administrator"),
    isMailed: false,
  })
  expect(await login("ann", "wrong")).toMatchObject({
    status: 400,
    body: { error: "Invalid username or password" },
  })
  expect(await login("ann", password)).toMatchObject({
    status: 403,
    body: { error: /account not verified/i },
  })

  const mail = await mailTo("ann@x.org")
  expect(mail).toContain("https://studio.example/verify-email?token=")
  expect((await confirm(mail)).body).toMatchObject({ username: "Ann", email: "ann@x.org", isAdmin: false })
  expect((await confirm(mail)).status).toBe(400)
  const { jwt } = (await login("ANN@x.org", password)).body
  const session = { Authorization: `Bearer ${jwt}` }
  expect((await ask("GET", "/api/workspaces", undefined, session)).status).toBe(200)

  const forgot = await post("forgot-password", { email: "ann@x.org" })
  expect(forgot.body.message).toContain("ask your administrator")
  const token = tokenIn(await mailTo("ann@x.org", 2))
  const reset = (password: string) => post("reset-password", { token, password })
  expect(await reset("weak")).toMatchObject({ status: 400, body: { error: /at least 8/ } })
  expect((await reset("Another=Horse2")).status).toBe(200)
  expect((await reset("Another=Horse3")).status).toBe(400)
  expect((await ask("GET", "/api/workspaces", undefined, session)).status).toBe(401)
  expect((await login("Ann", password)).status).toBe(400)
  const again = (await login("Ann", "Another=Horse2")).body
  expect(again).toMatchObject({ roles: ["ROLE_USER"], isAdmin: false })

  await post("forgot-password", { email: "ann@x.org" })
  const unused = tokenIn(await mailTo("ann@x.org", 3))
  const change = { currentPassword: "Another=Horse2", newPassword: "Another=Horse4" }
  await ask("POST", "/api/auth/change-password", change, { Authorization: `Bearer ${again.jwt}` })
  expect((await post("reset-password", { token: unused, password })).status).toBe(400)
  expect((await login("Ann", "Another=Horse4")).status).toBe(200)
})

test("an address confirms the sign-up that its mail belongs to, not a stranger's with the same address", async () => {
  const { post, mailTo, signUp, confirm } = await signUpServer()
  await signUp("ann", "ann@x.org")
  const mail = await mailTo("ann@x.org")
  await post("signup", { username: "eve", email: "ann@x.org", password: "Strange=Horse1" })
  await mailTo("ann@x.org", 2)
  expect((await confirm(mail)).body.username).toBe("ann")
  const login = async (password: string) => (await post("login", { username: "ann@x.org", password })).status
  expect([await login("Strange=Horse1"), await login(password)]).toEqual([400, 200])
})

test("whoever signs up again, with another password, is not led back to the first one", async () => {
  const { post, mailTo, signUp, confirm } = await signUpServer()
  await signUp("ann", "ann@x.org")
  const first = await mailTo("ann@x.org")
  await post("signup", { username: "Ann", email: "ann@x.org", password: "Another=Horse1" })
  const second = await mailTo("ann@x.org", 2)
  expect([(await confirm(first)).status, (await confirm(second)).status]).toEqual([400, 200])
  expect((await post("login", { username: "ann", password: "Another=Horse1" })).status).toBe(200)
})

test("no answer tells whether an account exists", async () => {
  const { post, mailTo, signUp, confirm } = await signUpServer()
  await post("signup", { username: "ann", email: "ann@x.org", password: "Anns=Horse1" })
  await confirm(await mailTo("ann@x.org"))
  const answers = async (name: string, email: string) =>
    JSON.parse(
      JSON.stringify([
        await post("login", { username: name, password: "Wrong=Horse1" }),
        await post("login", { username: email, password: "Wrong=Horse1" }),
        await post("forgot-password", { email }),
        await post("resend-verification", { email: name }),
        await signUp(name, email),
        await post("login", { username: email, password }),
        await signUp(name, `other-${email}`),
        await post("login", { username: name, password }),
      ]).replaceAll(email, "?"),
    )
  expect(await answers("ann", "ann@x.org")).toEqual(await answers("bob", "bob@x.org"))
  expect(await mailTo("ann@x.org", 3)).toContain("have an account")
  // The newcomer gets a name that is free, and learns it from the mail.
  expect(await mailTo("other-ann@x.org")).toContain("The user name is ann2.")
})

test("whoever tries many passwords has to wait, whether the account exists or not", async () => {
  vi.useFakeTimers({ toFake: ["Date"] })
  onTestFinished(() => void vi.useRealTimers())
  const { ask, post } = await signUpServer({ administratorPassword: password })
  const login = async (username: string, password: string) =>
    (await post("login", { username, password })).status
  const guesses = async (name: string) => {
    const statuses: number[] = []
    for (let guess = 1; guess <= 7; guess++) statuses.push(await login(name, `Guess=${guess}`))
    return statuses
  }
  const expected = [400, 400, 400, 400, 400, 429, 429]
  expect([await guesses("admin"), await guesses("nobody")]).toEqual([expected, expected])
  expect(await login("ADMIN ", password)).toBe(429)
  const refused = await post("login", { username: "admin", password })
  expect(Number(refused.headers.get("Retry-After"))).toBeGreaterThan(0)
  // Many names from one address; a proxy on this machine says whose it is.
  const spray = async (from: string, name: string) =>
    (
      await ask(
        "POST",
        "/api/auth/forgot-password",
        { email: `${name}@x.org` },
        { "X-Forwarded-For": `1.1.1.1, ${from}` },
      )
    ).status
  const sprayed = await Promise.all(
    Array.from({ length: 81 }, (_, index) => spray("2.2.2.2", `name${index}`)),
  )
  expect(sprayed.filter(status => status === 429)).toHaveLength(1)
  expect(await spray("3.3.3.3", "name99")).toBe(200)
})

test("without mails whoever signs up is signed in at once, under a name and address of their own", async () => {
  const { signUp, post } = await signUpServer({ confirmAddresses: false })
  expect((await signUp("ann", "ann@x.org")).body).toMatchObject({
    jwt: expect.any(String),
    email: "ann@x.org",
  })
  const refused = [
    await signUp("Ann", "b@x.org"),
    await signUp("b", "ANN@x.org"),
    await signUp("a@b", "c@x.org"),
  ]
  expect(refused.map(({ status }) => status)).toEqual([409, 409, 400])
  const weak = await post("signup", { username: "c", email: "c@x.org", password: "short" })
  expect(weak).toMatchObject({ status: 400, body: { error: "Password must be at least 8 characters" } })
})

test("an account goes with what it alone owns; what others still use is handed over or refused", async () => {
  const server = await webServer({ ann: "OWNER", bob: "MEMBER", eve: null })
  const ask = server.as
  const create = async (name: string, shareWith: string | null) =>
    (await ask("ann", "POST", "/api/projects", { workspaceId: "lab", name, shareWith })).body.project
      .projectId
  const [shared, lost] = [await create("Shared", "all"), await create("Lost", null)]
  const bobs = await ask("bob", "POST", "/api/projects", {
    workspaceId: "lab",
    name: "Bob's",
    shareWith: null,
  })
  expect(bobs.status).toBe(200)
  const file = uploadForm("food.ofn", "Ontology(<http://x.org/>)")
  const { fileId } = (await ask("ann", "POST", `/api/projects/${shared}/files`, file)).body
  const ops = [{ type: "createClass", iri: "http://x.org/#Soup" }]
  await ask("ann", "PATCH", `/api/projects/${shared}/members/bob/role`, { role: "DRAFT_EDITOR" })
  const edited = await ask("bob", "POST", `/api/ontology/mutations/${shared}--${fileId}?draft=true`, { ops })
  expect(edited.status).toBe(200)
  const impact = (await ask("ann", "GET", "/api/auth/account/deletion-impact")).body
  expect(impact).toMatchObject({
    workspaces: [
      {
        workspaceId: "lab",
        hasOtherMembers: true,
        otherMembers: [{ userId: "bob" }],
        ofOthers: { projects: ["Bob's"], drafts: 1 },
      },
    ],
    projects: [
      { projectId: shared, hasOtherMembers: true, ofOthers: { projects: [], drafts: 1 } },
      { projectId: lost, hasOtherMembers: false, ofOthers: { projects: [], drafts: 0 } },
    ],
  })
  const remove = async (...heirs: readonly (readonly [type: string, id: string, to: string])[]) => {
    const resolutions = heirs.map(([type, id, to]) => ({
      type,
      id,
      action: "TRANSFER",
      transferToUserId: to,
    }))
    return (await ask("ann", "POST", "/api/auth/account/delete", { resolutions })).status
  }
  expect(await remove(["workspace", "lab", "eve"])).toBe(400)
  expect(await remove(["project", shared, "bob"])).toBe(400)
  expect((await ask("ann", "GET", "/api/projects/my")).body.projects).toHaveLength(3)

  expect(await remove(["workspace", "lab", "bob"], ["project", shared, "bob"])).toBe(200)
  expect((await ask("ann", "GET", "/api/workspaces")).status).toBe(401)
  expect((await ask("bob", "GET", "/api/workspaces/lab")).body).toMatchObject({
    ownerId: "bob",
    memberCount: 1,
  })
  const { projects } = (await ask("bob", "GET", "/api/projects/my")).body
  expect(projects).toMatchObject([{ projectId: shared, ownerId: "bob", memberCount: 1 }, { name: "Bob's" }])
})

test("signing out ends one session with all its tokens, and no other", async () => {
  const { ask, signUp, post } = await signUpServer({ confirmAddresses: false })
  await signUp("ann", "ann@x.org")
  const signIn = async () => ({
    Authorization: `Bearer ${(await post("login", { username: "ann", password })).body.jwt}`,
  })
  const [here, there] = [await signIn(), await signIn()]
  const renewed = {
    Authorization: `Bearer ${(await ask("GET", "/api/auth/refresh", undefined, here)).body.jwt}`,
  }
  await ask("POST", "/api/auth/logout", {}, here)
  const statuses = [here, renewed, there].map(
    async headers => (await ask("GET", "/api/workspaces", undefined, headers)).status,
  )
  expect(await Promise.all(statuses)).toEqual([401, 401, 200])
})
