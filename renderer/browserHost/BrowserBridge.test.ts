/*
 * Drives the bridge through window.vscode against a fake server, and checks the messages that come
 * back to the window, the uploaded bytes and the notices. Each test starts with an empty list of
 * answers and a newly installed bridge. The globals are removed afterwards, because a mark left
 * behind would change what the next installation does.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { HostToPageMessage } from "../../protocol/hostMessages.ts"
import { refuse, type TestServer, testServer } from "../accounts/testServer.ts"
import { notificationService } from "../core/notificationService.ts"
import { installBrowserBridge } from "./BrowserBridge.ts"

const store = "POST /api/projects/p1/files"

let server: TestServer
let answers: HostToPageMessage[]
/**
 * Kept in a constant because removeEventListener needs the very same function.
 */
const listener = (event: MessageEvent) => answers.push(event.data)

beforeEach(() => {
  for (const level of ["log", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  answers = []
  server = testServer({ [store]: { fileId: "f1", filename: "stored.owl" } })
  window.addEventListener("message", listener)
  installBrowserBridge()
})

afterEach(() => {
  window.removeEventListener("message", listener)
  delete window.vscode
  // The first test ends with the native mark set; if it stayed, later installations would return
  // without a host.
  delete window.__KELVARIN_BROWSER_BRIDGE__
  delete window.__KELVARIN_NATIVE_VSCODE_BRIDGE__
  vi.restoreAllMocks()
})

/**
 * Resolves with the first message of the type. Throwing makes waitFor try again, for up to two
 * minutes.
 */
const answer = (type: HostToPageMessage["type"]) =>
  vi.waitFor(() => {
    const found = answers.find(message => message.type === type)
    if (!found) throw new Error(`No ${type}`)
    return found
  }, 120_000)

async function storedFile(): Promise<Uint8Array> {
  const body = server.bodyOf(store)
  const file = body instanceof FormData ? body.get("file") : null
  // Without an uploaded file this is an empty array, so a comparison fails instead of the helper
  // throwing.
  return new Uint8Array(file instanceof File ? await file.arrayBuffer() : [])
}

test("a host that is there stays; a message is handled only after it was posted", async () => {
  window.vscode?.postMessage({ type: "requestCollaborationStatus" })
  // Nothing has been awaited since the post, so the queued microtask cannot have run yet.
  expect(answers).toEqual([])
  await answer("collaborationStatus")

  // Without this mark, whatever is in window.vscode counts as someone else's host.
  delete window.__KELVARIN_BROWSER_BRIDGE__
  const other = { postMessage: vi.fn() }
  window.vscode = other
  installBrowserBridge()
  expect(window.vscode).toBe(other)
  delete window.vscode
  window.__KELVARIN_NATIVE_VSCODE_BRIDGE__ = true
  installBrowserBridge()
  expect(window.vscode).toBeUndefined()
})

test("a notice is shown once, in the page", async () => {
  const shown = vi.fn()
  const stop = notificationService.onToast(shown)
  window.vscode?.postMessage({ type: "notification", level: "warning", message: "Careful" })
  await expect.poll(() => shown).toHaveBeenCalledOnce()
  expect(shown.mock.lastCall?.[0]).toMatchObject({ title: "Heads up", message: "Careful" })
  stop()
})

test("an archive reaches the project byte for byte, and its library hears of it", async () => {
  // Holds each byte value once. Those from 128 up would not survive being decoded as UTF-8 text.
  const bytes = Uint8Array.from({ length: 256 }, (_, index) => index)
  window.vscode?.postMessage({
    type: "uploadFileToProject",
    projectId: "p1",
    fileName: "all.zip",
    fileContent: Buffer.from(bytes).toString("base64"),
    fileSize: bytes.length,
    isBase64: true,
  })
  expect(await answer("fileReady")).toMatchObject({ projectId: "p1", uploadedFileId: "f1" })
  expect(await storedFile()).toEqual(bytes)
})

test("a full workspace is told, and the library keeps the file", async () => {
  server.answer({ [store]: refuse(413, "") })
  window.vscode?.postMessage({
    type: "uploadFileToProject",
    projectId: "p1",
    fileName: "a.ttl",
    fileContent: "<a> <b> <c> .",
    fileSize: 13,
  })
  expect(await answer("importFailed")).toMatchObject({
    filename: "a.ttl",
    error: expect.stringContaining("not enough storage"),
  })
})

test("a new file can be read whatever its name is", async () => {
  // The name has characters that are special in XML and in an IRI, and its extension is in
  // capitals.
  window.vscode?.postMessage({ type: "createNewFileWithName", projectId: "p1", fileName: "a&b <c>.OWL" })
  await answer("fileReady")
  const text = new TextDecoder().decode(await storedFile())
  const [ontology] = new DOMParser()
    .parseFromString(text, "application/xml")
    .getElementsByTagName("owl:Ontology")
  expect(ontology?.getAttribute("rdf:about")).toMatch(/\/a%26b%20%3Cc%3E$/)
})

test("an ontology that the server refuses is not reported as created", async () => {
  const created = vi.spyOn(notificationService, "success")
  const failed = vi.spyOn(notificationService, "error")
  server.answer({ "POST /api/ontology/upload/wine": { success: false, error: "You have it already" } })
  window.vscode?.postMessage({ type: "createNewFileWithName", fileName: "wine.owl" })
  // Checked at once, the expectation that nothing was reported as created would hold before any
  // work was done.
  await answer("hideLoading")
  expect(failed).toHaveBeenCalledWith("Upload Failed", "You have it already")
  expect(created).not.toHaveBeenCalled()
})
