/*
 * Exercises the file routes over HTTP against servers with a data folder of their own, and looks
 * into that folder to see what a request really left behind. Uploads pass through the folder
 * "incoming" and end up below "projects", so tests check that the first is empty again and read
 * the second with storedTexts. Some requests are written by hand, with torn bodies, held-back
 * bytes or archives from zip, because an ordinary client would not send them. The last tests do
 * sums with small storage limits, so the lengths of their texts matter.
 */
import { once } from "node:events"
import { readdir, readFile, writeFile } from "node:fs/promises"
import { type IncomingMessage, request } from "node:http"
import { join } from "node:path"
import { crc32, deflateRawSync } from "node:zlib"
import { expect, test, vi } from "vitest"
import { tokenFor } from "../testPeople.ts"
import { type TestServer, testServer, uploadForm } from "../testServer.ts"
import { teamWithPets } from "../testTeam.ts"
import { webServer } from "../testWebServer.ts"

// Keeps the module as it is except for download, which gives 6000 bytes of Turtle comments for
// whatever is asked. The test of the storage limit at the end relies on that size.
vi.mock("../imports/download.ts", async original => ({
  ...(await original<object>()),
  // "# " is two bytes, so 3000 repetitions make 6000. The text is one long comment and therefore
  // parses as Turtle without statements.
  download: async () => Buffer.from("# ".repeat(3000)),
}))

/**
 * These are 60 ASCII characters, so the length of the string is also its size in bytes, which the
 * listing below compares.
 */
const turtle = "<http://x.org/> a <http://www.w3.org/2002/07/owl#Ontology> ."

test("a project's files are stored as they came, found by name, renamed and deleted", async () => {
  const server = await testServer()
  const { id, fileIds } = await server.project("Food", { "Pizza.ttl": turtle })
  const files = `/api/projects/${id}/files`
  const listed = await server.ask("GET", files)
  expect(listed.body).toMatchObject({
    userProjectRole: "OWNER",
    files: [
      { id: fileIds[0], name: "Pizza.ttl", type: "ttl", size: turtle.length, uploadedBy: "Desktop User" },
    ],
  })
  // The name is asked for in capitals and found as it was stored: names are compared without
  // regard to case, but kept as typed.
  const check = await server.ask("GET", `${files}/check?fileName=PIZZA.TTL`)
  expect(check.body).toEqual({ exists: true, existingFile: { fileId: fileIds[0], fileName: "Pizza.ttl" } })

  // A name that differs from a stored one just in case counts as taken, also for an upload.
  expect(await server.ask("POST", files, uploadForm("pizza.ttl", "other"))).toMatchObject({ status: 409 })
  // The route takes a file as JSON, too, with its content as a base64 data URL instead of a form.
  const asJson = { fileName: "wine.owl", fileData: `data:application/rdf+xml;base64,${btoa("wine")}` }
  const wine = (await server.ask("POST", files, asJson)).body
  expect(wine).toEqual({ fileId: expect.stringMatching(/^[a-z][a-z0-9]+$/), filename: "wine.owl" })
  const rename = (fileId: string, fileName: string) =>
    server.ask("PATCH", `${files}/${fileId}/rename`, { fileName })
  // The new name clashes with Pizza.ttl, again by case alone. A slash, in the next request, makes
  // a typed name invalid, whereas an uploaded name is cut down to its last part.
  expect(await rename(wine.fileId, "PIZZA.ttl")).toMatchObject({ status: 409 })
  expect(await rename(wine.fileId, "red/white.owl")).toMatchObject({ status: 400 })
  // A file does not clash with itself: wine.owl may become Wine.owl.
  expect((await rename(wine.fileId, "Wine.owl")).body).toEqual({ fileName: "Wine.owl" })
  // Neither the refused upload nor the renaming has touched a content.
  expect(await storedTexts(server)).toEqual([turtle, "wine"])

  await server.ask("DELETE", `${files}/${fileIds[0]}`)
  expect(await storedTexts(server)).toEqual(["wine"])
  // Deleting is not silently repeatable: the second request finds no such file.
  expect((await server.ask("DELETE", `${files}/${fileIds[0]}`)).status).toBe(404)
  await server.ask("DELETE", `/api/projects/${id}`)
  // The folder of the project goes with it, together with the file that was still inside.
  expect(await readdir(join(server.dataFolder, "projects"))).toEqual([])
})

/**
 * 251 letters and the four characters of the ending make 255, the longest name accepted. One more
 * letter, as in the row after it, is refused.
 */
const longest = `${"a".repeat(251)}.owl`

// The last column is the name under which the file is stored, and undefined means a refusal with
// 400. Directories are cut off for both kinds of slash, and the ending is recognised in capitals
// as well.
test.each([
  ["a path", "../../../etc/evil.owl", "evil.owl"],
  ["a Windows path", "C:\\Users\\Ann\\müsli №1.TTL", "müsli №1.TTL"],
  ["the longest name", longest, longest],
  ["a longer name", `a${longest}`, undefined],
  ["another ending", "notes.txt", undefined],
  ["a line end in it", "a\nb.owl", undefined],
  ["no name", "", undefined],
])("an upload with %s", async (_, fileName, filename) => {
  const server = await testServer()
  const { id } = await server.project("P")
  // The data URL names no media type, so the format has to be accepted by the ending of the file
  // name.
  const body = { fileName, fileData: `data:;base64,${btoa("x")}` }
  const answer = await server.ask("POST", `/api/projects/${id}/files`, body)
  expect(answer).toMatchObject(filename ? { status: 200, body: { filename } } : { status: 400 })
  // Holds for both outcomes: an accepted file has moved on, a refused one has been removed.
  expect(await readdir(join(server.dataFolder, "incoming"))).toEqual([])
})

test("an archive gives its largest ontology, and nothing else of it reaches the disk", async () => {
  const server = await testServer()
  const { id } = await server.project("P")
  const upload = (name: string, entries: readonly ZipEntry[]) =>
    server.ask("POST", `/api/projects/${id}/files`, uploadForm(name, zip(entries)))
  // The text file is, with 99 bytes, larger than either ontology, which shows that only entries
  // with the ending of an ontology compete. The folder "data/" is dropped from the name.
  const good = await upload("pack.zip", [
    { name: "readme.txt", content: "x".repeat(99) },
    { name: "small.owl", content: "a" },
    { name: "data/large.ttl", content: turtle },
  ])
  expect(good.body).toMatchObject({
    filename: "large.ttl",
    notice: "Took large.ttl, the largest of 2 ontologies.",
  })
  // Five gigabytes do not fit into the 32-bit size field of an archive. The entry below therefore
  // states 2 ** 32 - 2, the largest value that does not mark a Zip64 archive.
  const gigabytes = 5 * 1024 ** 3
  // The elements are awaited one after another, and their order is that of the expected statuses.
  // The entry "bomb.owl" states 10 bytes but unpacks to ten million, so the stated size alone must
  // not decide. "huge.owl" is the reverse: one byte that claims to be gigabytes, refused with 413
  // for its claim.
  const refusals = [
    await upload("text.zip", [{ name: "readme.txt", content: "x" }]),
    await upload("escape.zip", [{ name: "../../escape.owl", content: "x" }]),
    await upload("bomb.zip", [{ name: "bomb.owl", content: "0".repeat(1e7), statedSize: 10 }]),
    await upload("huge.zip", [
      { name: "huge.owl", content: "x", statedSize: Math.min(gigabytes, 2 ** 32 - 2) },
    ]),
    await server.ask("POST", `/api/projects/${id}/files`, uploadForm("no.zip", "no archive")),
  ]
  expect(refusals.map(({ status }) => status)).toEqual([400, 400, 400, 413, 400])
  // Just the ontology from the good archive is there, neither its neighbours nor anything from the
  // refused ones.
  expect(await storedTexts(server)).toEqual([turtle])
  expect(await readdir(join(server.dataFolder, "incoming"))).toEqual([])
})

test("a file that is too large is refused before it is sent, a torn upload leaves nothing", async () => {
  const server = await testServer()
  const { id } = await server.project("P")
  // Resolves with the status of the answer, or with undefined when the connection ends before
  // there is one.
  const send = (length: number, body: string) =>
    new Promise<number | undefined>(resolve => {
      // The length is stated by hand, so it can promise far more than the body that is written.
      const upload = request({
        port: server.port,
        path: `/api/projects/${id}/files`,
        method: "POST",
        headers: { "Content-Type": "multipart/form-data; boundary=b", "Content-Length": length },
      })
      // A promise settles once, so an error that follows the answer changes nothing.
      upload.on("response", ({ statusCode }) => resolve(statusCode)).on("error", () => resolve(undefined))
      // The promised bytes never come, so the request has to be broken off here or it would stay
      // open.
      upload.on("response", () => upload.destroy())
      // Tears the connection for the small upload as soon as the first bytes are written. The
      // large one stays open and waits for the server to refuse it.
      upload.write(body, () => {
        if (length < 1000) upload.destroy()
      })
    })
  // Stops in the middle of the file's content: the closing boundary is missing.
  const start = '--b\r\nContent-Disposition: form-data; name="file"; filename="a.owl"\r\n\r\nhalf'
  // Two gigabytes are announced and a few dozen bytes sent, so the 413 can rest on the header
  // alone.
  expect(await send(2 * 1024 ** 3, start)).toBe(413)
  expect(await send(900, start)).toBeUndefined()
  // The server notices the broken connection in its own time, hence the polling.
  await expect.poll(() => readdir(join(server.dataFolder, "incoming"))).toEqual([])
  expect((await server.ask("GET", `/api/projects/${id}/files`)).body.files).toEqual([])
})

test("whoever has lost the right to a project during an upload stores nothing there", async () => {
  const { as, port, dataFolder, projectId, pid } = await teamWithPets()
  // A Response encodes the form into bytes and gives the Content-Type with the matching boundary.
  // The bytes can then be sent in two parts.
  const form = new Response(uploadForm("new.ttl", turtle))
  const [headers, body] = [Object.fromEntries(form.headers), Buffer.from(await form.arrayBuffer())]
  // Covers both ways to store a file: a new upload and the replacement of an existing ontology.
  const uploads = [`/api/projects/${projectId}/files`, `/api/ontology/${pid}/replace`].map(path => {
    const upload = request({
      port,
      path,
      method: "POST",
      headers: { ...headers, "Content-Length": body.length, Authorization: `Bearer ${tokenFor("eve")}` },
    })
    // The first 100 bytes start the upload, and the rest is held back until the right is gone.
    upload.write(body.subarray(0, 100))
    return { upload, answer: once(upload, "response") as Promise<[IncomingMessage]> }
  })
  // Two files in "incoming" prove that both requests have passed their first check. Without this
  // wait the 403 could come from that check, and the one after the upload would go untested.
  await expect.poll(() => readdir(join(dataFolder, "incoming"))).toHaveLength(2)
  await as("olga", "DELETE", `/api/projects/${projectId}/members/eve`)
  for (const { upload, answer } of uploads) {
    upload.end(body.subarray(100))
    expect((await answer)[0].statusCode).toBe(403)
  }
})

/**
 * Reads the stored contents from the disk, not through the server. They are sorted because the
 * folders are named by generated ids, whose order says nothing.
 */
async function storedTexts({ dataFolder }: TestServer): Promise<string[]> {
  const all = await readdir(join(dataFolder, "projects"), { recursive: true })
  const contents = all.filter(path => path.endsWith("content"))
  const texts = await Promise.all(contents.map(path => readFile(join(dataFolder, "projects", path), "utf8")))
  return texts.sort()
}

interface ZipEntry {
  readonly name: string
  readonly content: string
  /** What the archive says about the size, when that is a lie. */
  readonly statedSize?: number
}

/**
 * Writes an archive byte by byte: the packed entries, then the directory that lists them, then the
 * end record. A library would fill in the true sizes, and this one has to be able to lie. Names
 * must be ASCII, because name.length is written as their length in bytes.
 */
function zip(entries: readonly ZipEntry[]): Uint8Array<ArrayBuffer> {
  const files: Buffer[] = []
  const directory: Buffer[] = []
  let offset = 0
  for (const { name, content, statedSize = content.length } of entries) {
    const packed = deflateRawSync(content)
    // These 26 bytes are the same in an entry's own header and in the directory, so they are built
    // once and used in both. Unset fields stay zero.
    const fields = Buffer.alloc(26)
    fields.writeUInt16LE(20, 0)
    fields.writeUInt16LE(8, 4)
    fields.writeUInt32LE(crc32(content), 10)
    fields.writeUInt32LE(packed.length, 14)
    fields.writeUInt32LE(statedSize, 18)
    fields.writeUInt16LE(name.length, 22)
    const file = Buffer.concat([Buffer.from("PK\x03\x04"), fields, Buffer.from(name), packed])
    // The directory's additional fields, of which only the position of the entry in the archive is
    // filled in.
    const rest = Buffer.alloc(14)
    rest.writeUInt32LE(offset, 10)
    directory.push(Buffer.from("PK\x01\x02\x14\0"), fields, rest, Buffer.from(name))
    files.push(file)
    // Must come after the directory entry is written, which needs the start of this file and not
    // that of the next.
    offset += file.length
  }
  const listed = Buffer.concat(directory)
  const end = Buffer.alloc(18)
  end.writeUInt16LE(entries.length, 4)
  end.writeUInt16LE(entries.length, 6)
  end.writeUInt32LE(listed.length, 8)
  // After the loop, offset is the total length of the entries, which is where the directory
  // starts.
  end.writeUInt32LE(offset, 12)
  return Uint8Array.from(Buffer.concat([...files, listed, Buffer.from("PK\x05\x06"), end]))
}

test("after a restart the files stand in their order, without what a kill has left half-written", async () => {
  const first = await testServer()
  // Neither alphabetical nor reversed, so that a listing sorted by name or by folder would hardly
  // pass.
  const names = ["c.ofn", "a.ofn", "d.ofn", "b.ofn"]
  const { id, fileIds } = await first.project("Tests", Object.fromEntries(names.map(name => [name, ""])))
  await first.close()
  const folder = join(first.dataFolder, "projects", id, "files", fileIds[0]!)
  // Imitates a process killed while writing: a temporary file beside the finished content of
  // c.ofn.
  await writeFile(join(folder, "content.12ab.new"), "Onto")
  const { ask } = await testServer({ dataFolder: first.dataFolder })
  const { files } = (await ask("GET", `/api/projects/${id}/files`)).body
  expect(files.map(({ name }: { name: string }) => name)).toEqual(names)
  // The leftover is gone from the disk, too, and the real content has stayed.
  expect((await readdir(folder)).toSorted()).toEqual(["content", "file.json"])
})

test("all workspaces of an account together keep no more than its limit", async () => {
  const server = await webServer({ olga: "OWNER" }, { storageLimit: 1000 })
  const created = await server.as("olga", "POST", "/api/projects", { name: "A", workspaceId: "lab" })
  const { projectId } = created.body.project
  const files = `/api/projects/${projectId}/files`
  // Each file has 600 bytes: one fits into the limit of 1000, two do not.
  const add = (name: string) => server.as("olga", "POST", files, uploadForm(name, "# ".repeat(300)))
  // Sent at the same time, so the check and the storing must not interleave. If all three were
  // measured before one was stored, all would be accepted.
  const together = await Promise.all(["a.ttl", "c.ttl", "d.ttl"].map(add))
  expect(together.map(({ status }) => status).toSorted()).toEqual([200, 413, 413])
  const added = together.find(({ status }) => status === 200)!
  const refused = { status: 413, body: { error: /limit/ } }
  expect(await add("b.ttl")).toMatchObject(refused)
  // Another workspace of the same owner gives no fresh allowance.
  const { workspace } = (await server.as("olga", "POST", "/api/workspaces", { name: "Other" })).body
  const other = await server.as("olga", "POST", "/api/projects", { name: "B", workspaceId: workspace.id })
  const filesThere = `/api/projects/${other.body.project.projectId}/files`
  expect(await server.as("olga", "POST", filesThere, uploadForm("b.ttl", "# ".repeat(300)))).toMatchObject(
    refused,
  )
  const usage = await server.as("olga", "GET", "/api/projects/storage-usage?workspaceId=lab")
  // The one stored file is 600 of 1000 bytes.
  expect(usage.body.usagePercent).toBe(60)
  const replace = (content: string) =>
    server.as("olga", "POST", `/api/ontology/${projectId}--${added.body.fileId}/content`, {
      content,
      format: "turtle",
    })
  expect(await replace("# ".repeat(1_000_000))).toMatchObject(refused)
  // Nor does a file that cannot be read make room for a larger one.
  const broken = `${projectId}--${(await server.as("olga", "POST", files, uploadForm("e.ttl", "<a:b>"))).body.fileId}`
  // Opening "<a:b>" fails, as it is no complete statement. The replacement that follows has 1200
  // bytes, more than the whole limit.
  await server.as("olga", "GET", `/api/ontology/${broken}/content`)
  const mended = uploadForm("e.ttl", "# ".repeat(600))
  expect(await server.as("olga", "POST", `/api/ontology/${broken}/replace`, mended)).toMatchObject(refused)

  // A small replacement is accepted, though the account's total then passes the limit.
  expect((await replace("<a:b> a <a:c> .")).status).toBe(200)
  const later = await server.as("olga", "GET", "/api/projects/storage-usage?workspaceId=lab")
  // The change log counts, too.
  expect(later.body.usagePercent).toBeGreaterThan(100)
})

test("private drafts and fetched imports count in the storage limit, which keeps nobody from editing", async () => {
  const { as } = await webServer({ olga: "OWNER" }, { storageLimit: 10_000 })
  const created = await as("olga", "POST", "/api/projects", { name: "A", workspaceId: "lab" })
  const { projectId } = created.body.project
  const added = await as("olga", "POST", `/api/projects/${projectId}/files`, uploadForm("a.ttl", turtle))
  const pid = `${projectId}--${added.body.fileId}`
  // The route rounds to whole percents, here of 10,000 bytes, so one point stands for 100 bytes.
  const percent = async () =>
    (await as("olga", "GET", "/api/projects/storage-usage?workspaceId=lab")).body.usagePercent
  const createInDraft = (name: string) =>
    as("olga", "POST", `/api/ontology/mutations/${pid}?draft=true`, {
      ops: [{ type: "createClass", iri: `http://x.org/${name}` }],
    })
  const addImport = async (name: string) => {
    const importIri = `http://w.org/${name}`
    return (await as("olga", "POST", `/api/ontology/metadata/${pid}/imports`, { importIri })).body.resolution
  }
  // 60 bytes are 0.6 percent, rounded to 1.
  expect(await percent()).toBe(1)
  await createInDraft("Cat")
  const withDraft = await percent()
  expect(withDraft).toBeGreaterThan(1)
  expect(await addImport("wine")).toMatchObject({ status: "loaded" })
  // The fetched file adds 6000 bytes, which are 60 points, and the edit that declares the import
  // adds a little more.
  expect(await percent()).toBeGreaterThan(withDraft + 60)
  // A second 6000 bytes would exceed 10,000, so this import is not kept.
  expect(await addImport("food")).toMatchObject({ status: "tooLarge", reason: /limit/ })
  // An edit is still accepted right after the import was refused for lack of room.
  expect(await createInDraft("Dog")).toMatchObject({ status: 200 })
})
