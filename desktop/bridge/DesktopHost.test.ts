/*
 * Drives a DesktopHost with single page messages and checks what it posts back and which requests
 * reach the server. Each test calls send, which wires a fresh host and fresh ImportPollers to fake
 * surroundings: canned channel answers, canned server routes and stored values. The posted list it
 * hands back is the one the host keeps writing to, so a test can send further messages to the
 * returned host and watch the same list grow. The groups cover immediate answers, the import
 * queue, uploads, exports and the Zotero pages.
 */
import { expect, test } from "vitest"
import type { PageToHostMessage } from "../../protocol/hostMessages.ts"
import { DesktopHost } from "./DesktopHost.ts"
import { ImportPollers } from "./ImportPollers.ts"
import { testSurroundings } from "./testSurroundings.ts"

/** Sends one message, which has an answer, and gives the surroundings, with what came at once and what came later. */
async function send(message: PageToHostMessage, around: Parameters<typeof testSurroundings>[0] = {}) {
  const test = testSurroundings(around)
  const host = new DesktopHost(test.surroundings, new ImportPollers(test.surroundings))
  host.handleDesktopHostMessage(message)
  // This copy is taken in the same turn as the call, before a promise can continue, so it holds
  // only what the host posted without waiting.
  const atOnce = [...test.posted]
  // A message that never gets an answer fails here, when the poll runs out of time. That is why
  // send suits only messages that have one.
  await expect.poll(() => test.posted).not.toEqual([])
  // Another one would follow at its heels.
  await new Promise(resolve => setTimeout(resolve, 20))
  return { ...test, host, atOnce }
}

// An async method runs up to its first await within the call itself. An await placed before either
// of these posts in the host would leave atOnce empty and fail this test.
test("what needs no request is answered before the page goes on", async () => {
  expect((await send({ type: "requestCollaborationStatus" })).atOnce).toEqual([
    { type: "collaborationStatus", connected: false },
  ])
  expect((await send({ type: "logout" })).atOnce).toEqual([{ type: "loggedOut" }])
})

test("the page learns the stored token", async () => {
  const { posted } = await send({ type: "webviewReady" }, { channels: { "auth:get": "t" } })
  expect(posted).toEqual([{ type: "storedAuthToken", token: "t" }])
})

// The second case has a position of 9 but is not in the queue. The host then drops the server's
// figures and reports a completed import at position 0.
test.each([
  [
    { inQueue: true, status: "PROCESSING", position: 2, totalInQueue: 5, estimatedWaitMs: 10 },
    "PROCESSING",
    2,
  ],
  [{ inQueue: false, position: 9 }, "COMPLETED", 0],
] as const)("the place in the import queue %o", async (answer, status, queuePosition) => {
  const server = { "GET /api/import-queue/position/p": answer }
  const { posted } = await send({ type: "getQueueStatus", projectId: "p" }, { server })
  expect(posted).toMatchObject([
    { type: "queueStatusUpdate", status: { projectId: "p", status, queuePosition } },
  ])
})

const files = "/api/projects/p/files"
/**
 * The one character of this text takes two bytes in UTF-8, 0xC3 0xA4, which is what the upload
 * must contain.
 */
const picked = { fileName: "wine.ttl", fileContent: "ä", fileSize: 2, filePath: "/home/wine.ttl" }

test("a picked file goes into the project byte for byte", async () => {
  // The same character as a single byte, carried as base64. Sent as text it would arrive as the
  // base64 letters, and decoded to a string but not to bytes it would arrive as 0xC3 0xA4; only
  // true decoding gives 0xE4.
  const latin1 = { ...picked, fileContent: btoa("\xe4"), fileSize: 1, isBase64: true }
  for (const [file, bytes] of [
    [picked, [0xc3, 0xa4]],
    [latin1, [0xe4]],
  ] as const) {
    const sent: FormData[] = []
    const { posted } = await send(
      { type: "openLocalFile", projectId: "p" },
      {
        channels: { "file:open": file, "auth:get": null },
        server: {
          [`GET ${files}/check`]: { exists: false },
          // Reading the form inside the handler checks the body as the server would receive it,
          // after it has been encoded as multipart.
          [`POST ${files}`]: async (request: Request) => {
            sent.push(await request.formData())
            return { fileId: "f", filename: "wine.ttl" }
          },
        },
      },
    )
    expect(posted).toEqual([
      { type: "fileReady", projectId: "p", uploadedFileId: "f", uploadedFileName: "wine.ttl" },
    ])
    // Without a file part the expression is false, which equals neither byte list, so a missing
    // file fails the test as well.
    const content = sent[0]?.get("file")
    expect(content instanceof Blob && [...new Uint8Array(await content.arrayBuffer())]).toEqual(bytes)
  }
})

// The empty answer to the name check counts as a free name, so the upload goes ahead and meets the
// 413. Because that status is not one of the gateway errors, the server's own text reaches the
// page.
test("a refused upload shows its reason", async () => {
  const { posted } = await send(
    { type: "uploadFileToProject", projectId: "p", ...picked },
    {
      server: {
        [`GET ${files}/check`]: {},
        [`POST ${files}`]: Response.json({ error: "The workspace is full." }, { status: 413 }),
      },
    },
  )
  expect(posted).toEqual([
    { type: "importFailed", projectId: "p", error: "The workspace is full.", filename: "wine.ttl" },
  ])
})

test("a file whose name is taken in the project stays out until the user has decided", async () => {
  const { posted, requests } = await send(
    { type: "uploadFileToProject", projectId: "p", ...picked },
    { server: { [`GET ${files}/check`]: { exists: true, existingFile: { id: "old", name: "Wine.ttl" } } } },
  )
  expect(posted).toMatchObject([{ type: "importFailed", isDuplicate: true, filename: "wine.ttl" }])
  // The one request is the name check; a second would mean that the file had been uploaded over
  // the user's head.
  expect(requests).toHaveLength(1)
})

// The host passes on neither the path nor the project of this message. The picked file comes back
// unchanged, without keys for import mode or partition, since toEqual would show extra ones that
// have a value.
test("a file without a project waits in the page, whatever path the page named", async () => {
  const { posted } = await send(
    { type: "importLocalFile", filePath: "/elsewhere.owl", currentProjectId: "p" },
    { channels: { "file:open": picked } },
  )
  expect(posted).toEqual([{ type: "pendingFileUpload", ...picked }])
})

test("an export that fails or is cancelled says so under its own number", async () => {
  const download = { type: "downloadOntology", filename: "a.ttl", projectId: "p", format: "turtle" } as const
  const refused = Response.json({}, { status: 500 })
  const { posted } = await send(
    { ...download, requestId: 7 },
    { server: { "POST /api/ontology/export-async/p": refused } },
  )
  // The cancelled flag is read from the error's text, so a message without that word counts as a
  // plain failure. The request number lets the page match the answer to its export.
  expect(posted).toEqual([
    {
      type: "downloadOntologyFailed",
      requestId: 7,
      error: "Export could not be started (HTTP 500).",
      cancelled: false,
    },
  ])
})

const zotero = { zoteroUserId: "u", zoteroApiKey: "old" }
const items = (count: number) => Array.from({ length: count }, (_, index) => ({ key: `${index}`, data: {} }))

// Two pages make up the total: 100 items from start=0, then 20, which reaches 120 and ends the
// session. The key from the channel wins over the one in storage, and the search text is sent
// without its outer spaces.
test("a Zotero library comes in pages, with the sealed key", async () => {
  const { host, posted, requests } = await send(
    { type: "requestZoteroLibrary", searchQuery: " wine " },
    {
      storage: zotero,
      channels: { "zoteroKey:get": { value: "sealed", secure: true } },
      server: {
        "GET /users/u/items": ({ url }: Request) =>
          Response.json(items(url.includes("start=0") ? 100 : 20), { headers: { "Total-Results": "120" } }),
      },
    },
  )
  // The next page must be asked of the same host, which remembers the search and how far it has
  // come. A new call to send would begin with an empty session.
  host.handleDesktopHostMessage({ type: "requestZoteroLibraryMore" })
  await expect.poll(() => posted).toHaveLength(3)
  expect(posted).toMatchObject([
    { type: "zoteroLibraryData", hasMore: true, librarySessionId: 1, totalResults: 120, loadedSoFar: 100 },
    { type: "zoteroLibraryDataAppend", hasMore: false, loadedSoFar: 120 },
    { type: "zoteroLibraryDataComplete", librarySessionId: 1 },
  ])
  expect(requests[0]?.headers.get("Zotero-API-Key")).toBe("sealed")
  expect(new URL(requests[0]?.url ?? "").searchParams.get("q")).toBe("wine")
})

// Both answers hold a full page of 100 items, so only the header makes the difference. Without it
// the library counts as finished; with an unreadable total, the full page is taken as a sign that
// more may follow.
test.each([
  ["without a total ends after its first page", {}, false],
  ["with a total that is no number goes on to the page that is not full", { "Total-Results": "many" }, true],
])("a Zotero answer %s", async (_, headers, hasMore) => {
  const { posted } = await send(
    { type: "requestZoteroLibrary" },
    {
      storage: zotero,
      server: { "GET /users/u/items": () => Response.json(items(100), { headers }) },
    },
  )
  expect(posted[0]).toMatchObject({ type: "zoteroLibraryData", hasMore })
  // The closing message follows only the last page. While more is expected, nothing else is posted
  // until the page asks for it.
  expect(posted.slice(1).map(({ type }) => type)).toEqual(hasMore ? [] : ["zoteroLibraryDataComplete"])
})

// The first case has no stored settings, so it ends in an error without a server route. The group
// case also shows that the library type switches the address from the user's items to those of the
// group.
test.each([
  [{}, {}, "ZOTERO_NOT_CONFIGURED"],
  [zotero, { "GET /users/u/items": new Response("", { status: 403 }) }, "Invalid Zotero API key"],
  [
    { ...zotero, zoteroLibraryType: "group", zoteroGroupId: "g" },
    { "GET /groups/g/items": new Response("", { status: 404 }) },
    "Zotero user/group not found",
  ],
])("a Zotero library that cannot be read says why", async (storage, server, error) => {
  const { posted } = await send({ type: "requestZoteroLibrary" }, { storage: { ...storage }, server })
  expect(posted).toEqual([{ type: "zoteroLibraryError", error, librarySessionId: 1 }])
})
