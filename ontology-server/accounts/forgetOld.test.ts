import { mkdir, readdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { tokenFor, tokenSecret, writePeople } from "../testPeople.ts"
import { temporaryFolder, testServer } from "../testServer.ts"
import { Accounts } from "./Accounts.ts"
import { forgetOld } from "./forgetOld.ts"
import { Invitations } from "./Invitations.ts"
import { openAccountFiles } from "./openAccountFiles.ts"
import { Workspaces } from "./Workspaces.ts"

test("what nobody has answered for 30 days goes, and an invitation lets nobody in after 7", async () => {
  const dataFolder = await temporaryFolder()
  await writePeople(dataFolder, { olga: "OWNER", mia: null, ben: null, ann: null })
  const store = openAccountFiles(dataFolder)
  await store.readAll("invitations")
  await mkdir(join(dataFolder, "mail"))
  for (const [id, days, invited] of [
    ["old", 31, "mia"],
    ["new", 29, "ben"],
    ["fresh", 6, "ann"],
  ] as const) {
    const createdAt = new Date(Date.now() - days * 86_400_000).toISOString()
    const address = { id, name: id, email: `${invited}@x.org`, createdAt }
    const account = {
      passwordHash: "",
      isAdministrator: false,
      isConfirmed: false,
      sessionsSince: 0,
      links: [],
    }
    await store.write("accounts", { ...address, email: `${id}@x.org`, ...account })
    const invitedBy = { name: "olga", email: "olga@x.org" }
    const invitation = { workspaceId: "lab", role: "MEMBER", status: "PENDING", invitedBy } as const
    await store.write("invitations", { ...address, ...invitation })
    await writeFile(join(dataFolder, "mail", `${createdAt.replaceAll(":", "-")}-${id}.txt`), "")
  }
  const server = await testServer({ dataFolder, web: { tokenSecret } })
  const accept = (who: string, token: string) =>
    server.ask("POST", `/api/invitations/accept/${token}`, {}, { Authorization: `Bearer ${tokenFor(who)}` })
  expect((await accept("mia", "old")).status).toBe(404)
  expect((await accept("ben", "new")).status).toBe(404)
  expect((await accept("ann", "fresh")).status).toBe(200)
  await server.close()
  const names = async (folder: string) => (await readdir(join(dataFolder, folder))).sort()
  expect(await names("accounts/accounts")).toEqual([
    "ann.json",
    "ben.json",
    "fresh.json",
    "mia.json",
    "new.json",
    "olga.json",
  ])
  expect(await names("accounts/invitations")).toEqual(["fresh.json", "new.json"])
  expect(await names("mail")).toEqual([
    expect.stringContaining("-new.txt"),
    expect.stringContaining("-fresh.txt"),
  ])
})

test("whoever signs up again while old sign-ups go stays", async () => {
  const dataFolder = await temporaryFolder()
  const accounts = await Accounts.open(openAccountFiles(dataFolder))
  const invitations = await Invitations.open(
    openAccountFiles(dataFolder),
    await Workspaces.open(openAccountFiles(dataFolder), accounts),
  )
  const signUp = (name: string) =>
    accounts.create({
      name,
      email: `${name}@x.org`,
      passwordHash: "",
      isAdministrator: false,
      isConfirmed: false,
    })
  const longAgo = { createdAt: "2020-01-01T00:00:00.000Z" }
  for (const name of ["ann", "ben"]) await accounts.change((await signUp(name)).id, () => longAgo)
  const forgetting = forgetOld(dataFolder, accounts, invitations)
  await signUp("ben")
  await forgetting
  expect(accounts.all().map(({ name }) => name)).toEqual(["ben"])
})
