/*
 * Checks how files from outside reach the page: sent with their content, only brought to the
 * front, held back during a load, or dropped as a repeat. Each test drives a router whose receiver
 * writes down what it is sent, over real files in a temporary folder and with a clock that the
 * test moves by hand. The last tests cover the search of a command line and the reading of a
 * file's content.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { extractOntologyPathFromArgv, OntologyFileRouter } from "./OntologyFileRouter.ts"
import { readOntologyFilePayload } from "./readOntologyFilePayload.ts"

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "files-"))
  // The fake clock also governs Date.now, which the router reads to recognise a repeat within 2000
  // ms.
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  rmSync(folder, { recursive: true })
})

function file(name: string, content: string | Buffer = name): string {
  const path = join(folder, name)
  writeFileSync(path, content)
  return path
}

/** A router whose page notes what it receives: "open NAME" or "focus NAME". */
function routerWithPage() {
  const received: string[] = []
  // An object rather than a plain flag, so that a test can switch readiness after the router was
  // built.
  const page = { ready: true }
  const router = new OntologyFileRouter({
    isReady: () => page.ready,
    focusExistingWindow: () => {},
    send: (event, { fileName }) =>
      void received.push(`${event === "menu:open-file" ? "open" : "focus"} ${fileName}`),
    noteOpened: () => {},
    showError: title => void received.push(title),
  })
  return { router, received, page }
}

test("a file is offered with its content until the page has made it active", () => {
  const { router, received } = routerWithPage()
  const wine = file("Wine.ttl")
  router.openOntologyFileFromPath(wine)
  // A repeat needs less than 2000 ms, so at exactly 2000 the file is sent again.
  vi.advanceTimersByTime(2000)
  router.openOntologyFileFromPath(wine)
  router.setActivePath(wine)
  // Where the file system tells case apart, no file has this name and nothing is sent; the one
  // "focus" comes from the next call.
  router.openOntologyFileFromPath(wine.replace("Wine", "wine"))
  router.openOntologyFileFromPath(wine)
  expect(received).toEqual(["open Wine.ttl", "open Wine.ttl", "focus Wine.ttl"])
  router.setActivePath("")
  // Without this wait the file would still count as just delivered, and only the window would come
  // forward.
  vi.advanceTimersByTime(2000)
  router.openOntologyFileFromPath(wine)
  expect(received.at(-1)).toBe("open Wine.ttl")
})

test("the same file twice at once arrives once", () => {
  const { router, received } = routerWithPage()
  const wine = file("wine.ttl")
  router.openOntologyFileFromPath(wine)
  vi.advanceTimersByTime(1999)
  router.openOntologyFileFromPath(wine)
  expect(received).toEqual(["open wine.ttl"])
})

test("what arrives during a load is delivered after it, the later of two files", () => {
  const { router, received, page } = routerWithPage()
  page.ready = false
  router.openOntologyFileFromPath(file("a.owl"))
  // Only one file can wait, so b.owl takes the place of a.owl. The second pageLoaded finds nothing
  // waiting.
  router.openOntologyFileFromPath(file("b.owl"))
  expect(received).toEqual([])
  page.ready = true
  router.pageLoaded([])
  router.pageLoaded([])
  expect(received).toEqual(["open b.owl"])
})

test("a file that was opened again during the first load arrives once", () => {
  const { router, received, page } = routerWithPage()
  const wine = file("wine.ttl")
  page.ready = false
  router.openOntologyFileFromPath(wine)
  // This forgets the last delivery but not the waiting file. pageLoaded sends that one first, and
  // the same path from the command line then counts as a repeat.
  router.pageReplaced()
  page.ready = true
  router.pageLoaded(["kelvarin", wine])
  expect(received).toEqual(["open wine.ttl"])
})

test("the file of the command line comes back at every load until it was active, then only to the front", () => {
  const { router, received } = routerWithPage()
  const wine = file("wine.ttl")
  const reload = () => {
    router.pageReplaced()
    router.pageLoaded(["kelvarin", wine])
    // Takes the entries out as well, so each reload shows only what it caused itself.
    return received.splice(0)
  }
  expect(reload()).toEqual(["open wine.ttl"])
  // No time has passed on the fake clock; the file comes again only because pageReplaced forgot
  // the delivery.
  expect(reload()).toEqual(["open wine.ttl"])
  router.setActivePath(wine)
  expect(reload()).toEqual(["focus wine.ttl"])
  router.setActivePath("")
  // It was active once and is not now, so the user has closed it and it is not offered again.
  expect(reload()).toEqual([])
})

test("a command line names the last ontology file that exists, seen from its own folder", () => {
  mkdirSync(join(folder, "sub"))
  const wine = file("wine.ttl")
  file("notes.txt")
  const find = (...argv: string[]) => extractOntologyPathFromArgv(["kelvarin", ...argv], join(folder, "sub"))
  expect(find("../wine.ttl", "--verbose")).toBe(wine)
  // The missing file, the text file and the empty argument all drop out, which leaves the first
  // name as the last match.
  expect(find("../wine.ttl", "../missing.owl", "../notes.txt", "")).toBe(wine)
  expect(find("wine.ttl")).toBeUndefined()
})

test("text travels as it is, other encodings as bytes", () => {
  // Three bytes of byte order mark and two for the letter make 5; the mark stays in the text.
  expect(readOntologyFilePayload(file("a.ttl", "\uFEFFä"))).toMatchObject({
    fileContent: "\uFEFFä",
    fileSize: 5,
  })
  // The single byte E4 is not valid UTF-8, so it travels as Base64.
  expect(readOntologyFilePayload(file("b.ttl", Buffer.from("\xe4", "latin1")))).toMatchObject({
    fileContent: "5A==",
    fileSize: 1,
    isBase64: true,
  })
})

test("a file that cannot be read says so", () => {
  const { router, received } = routerWithPage()
  const path = join(folder, "folder.owl")
  // A folder passes the check for existence and fails only when it is read, which leads to
  // showError.
  mkdirSync(path)
  router.openOntologyFileFromPath(path)
  expect(received).toEqual(["Open ontology file"])
})
