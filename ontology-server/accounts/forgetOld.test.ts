import { mkdir, readdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { tokenFor, tokenSecret, writePeople } from "../testPeople.ts"
import { temporaryFolder, testServer } from "../testServer.ts"
import { openAccountFiles } from "./openAccountFiles.ts"

test("what nobody has answered for 30 days goes, and an old invitation lets nobody in", async () => {
  const dataFolder = await temporaryFolder()
  await writePeople(dataFolder, { olga: "OWNER", mia: null, ben: null })
  const store = openAccountFiles(dataFolder)
  await store.readAll("invitations")
  await mkdir(join(dataFolder, "mail"))
  for (const [id, days] of [
    ["old", 31],
    ["new", 29],
  ] as const) {
    const createdAt = new Date(Date.now() - days * 86_400_000).toISOString()
    const address = { id, name: id, email: `${id === "old" ? "mia" : "ben"}@x.org`, createdAt }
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
  expect([(await accept("mia", "old")).status, (await accept("ben", "new")).status]).toEqual([404, 200])
  await server.close()
  const names = async (folder: string) => (await readdir(join(dataFolder, folder))).sort()
  expect(await names("accounts/accounts")).toEqual(["ben.json", "mia.json", "new.json", "olga.json"])
  expect(await names("accounts/invitations")).toEqual(["new.json"])
  expect(await names("mail")).toEqual([expect.stringContaining("-new.txt")])
})
