/*
 * Tests the help routes through a running test server, and looks into its data folder to see what
 * really lies on disk. The first test sends reports as a page of another origin would; the second
 * lays out installers by hand and downloads them.
 */
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { webServer } from "../testWebServer.ts"

test("a report of any page is kept whole, with its files; one without a title is not", async () => {
  const server = await webServer({ ann: "OWNER" })
  const send = async (fields: Record<string, string>) => {
    const form = new FormData()
    for (const [name, value] of Object.entries(fields)) form.append(name, value)
    // The second name holds a path, so the test also shows that sent names do not decide where
    // files are stored.
    for (const name of ["a.png", "../b.log"]) form.append("attachments", new Blob([name]), name)
    return server.ask("POST", "/api/v1/issues/report", form, { Origin: "https://elsewhere.example" })
  }
  const answer = await send({ title: "It breaks", priority: "High" })
  expect(answer).toMatchObject({ status: 200, body: { success: true } })
  expect(answer.headers.get("Access-Control-Allow-Origin")).toBe("https://elsewhere.example")
  expect(await send({ description: "?" })).toMatchObject({ status: 400, body: { success: false } })
  // Three such fields make 3,000,000 characters, enough to be refused for size.
  const long = "?".repeat(1_000_000)
  expect(await send({ title: "It breaks", a: long, b: long, c: long })).toMatchObject({
    status: 413,
    body: { success: false },
  })
  // Three reports were sent and one was accepted, so exactly one folder may be left.
  const [name = "", ...others] = await readdir(join(server.dataFolder, "reports"))
  expect(others).toEqual([])
  const report = join(server.dataFolder, "reports", name)
  expect(JSON.parse(await readFile(join(report, "report.json"), "utf8"))).toMatchObject({
    title: "It breaks",
    attachments: ["a.png", expect.stringContaining("b.log")],
  })
  // The files are numbered on disk; their sent names live on in report.json.
  expect((await readdir(report)).sort()).toEqual(["attachment-1", "attachment-2", "report.json"])
  // Accepted and refused reports alike must leave nothing half received.
  expect(await readdir(join(server.dataFolder, "incoming"))).toEqual([])
  // Everything else stays closed to pages of other servers.
  expect(
    (await server.ask("GET", "/api/plugins", undefined, { Origin: "https://elsewhere.example" })).status,
  ).toBe(403)
})

test("installers that lie in the folder are offered, and nothing beside them", async () => {
  const server = await webServer({ ann: "OWNER" })
  const folder = join(server.dataFolder, "downloads")
  await mkdir(join(folder, "updates/win"), { recursive: true })
  // These nine letters are the size of 9 that the info route must report.
  await writeFile(join(folder, "studio.tar.gz"), "installer")
  await writeFile(join(folder, "updates/win/latest.yml"), "version: 2")
  const release = { version: "2.0.0", filename: "studio.tar.gz" }
  // Listed in releases.json but not written to the folder, so it must be neither offered nor
  // served.
  const gone = { version: "2.0.0", filename: "gone.exe" }
  await writeFile(
    join(folder, "releases.json"),
    JSON.stringify({ "linux-x64": release, "windows-x64": gone }),
  )
  const get = (path: string) => server.ask("GET", `/api/downloads/${path}`)
  expect((await get("info")).body).toEqual({
    latest: { "linux-x64": expect.objectContaining({ version: "2.0.0", size: 9 }) },
  })
  const installer = await get("linux-x64?clientOs=linux")
  expect(installer.body).toBe("installer")
  expect(installer.headers.get("Content-Disposition")).toContain("attachment")
  expect((await get("updates/win/latest.yml")).body).toBe("version: 2")
  // The encoded slashes keep the climbing path within one segment, so it can reach the route for
  // update files instead of being resolved beforehand.
  const refused = ["windows-x64", "counts.json", "updates/win/..%2F..%2Freleases.json"].map(
    async path => (await get(path)).status,
  )
  expect(await Promise.all(refused)).toEqual([404, 404, 404])
})
