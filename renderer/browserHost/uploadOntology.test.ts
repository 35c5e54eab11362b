/*
 * Follows an ontology upload from the page's request to the messages it gets back, with the
 * sending and the status requests replaced. The messages are collected from the window in the
 * order they arrive. A test sets the server's side through the list of statuses and the answer to
 * the upload.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { HostToPageMessage } from "../../protocol/hostMessages.ts"
import { apiClient } from "../core/apiClient.ts"
import { testToken } from "../core/testToken.ts"
import { bridgeUploadOntology, importWait } from "./uploadOntology.ts"
import * as uploads from "./uploads.ts"

let answers: HostToPageMessage[]
let statuses: object[]
const listener = (event: MessageEvent) => answers.push(event.data)
const sent = vi.spyOn(uploads, "uploadWithProgress")

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, "warn").mockImplementation(() => {})
  answers = []
  statuses = [{ status: "COMPLETED", fileId: "f1" }]
  sent.mockReset().mockResolvedValue({ ok: true, status: 200, text: '{"success":true,"projectId":"wine"}' })
  // Statuses are handed out in turn and the last one is repeated. Other requests get an empty
  // answer, so the duplicate check finds nothing.
  vi.spyOn(apiClient, "get").mockImplementation(async url =>
    url.includes("/status/") ? (statuses.length > 1 ? statuses.shift() : statuses[0]) : {},
  )
  window.addEventListener("message", listener)
})

afterEach(() => {
  window.removeEventListener("message", listener)
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const upload = (choices: object = {}) =>
  bridgeUploadOntology({
    type: "uploadOntology",
    projectId: "wine",
    fileName: "wine.owl",
    fileContent: btoa("<rdf/>"),
    ...choices,
  })
const types = () => answers.map(({ type }) => type)

test("what the server holds is opened, unless it is to be replaced", async () => {
  // The default status is COMPLETED, so the ontology counts as held and nothing is sent.
  await upload()
  expect(sent).not.toHaveBeenCalled()
  expect(types()).toEqual(["showLoading", "loadingComplete", "fileReady"])
  await upload({ skipDuplicateCheck: true })
  expect(sent.mock.calls[0]?.[0]).toMatch(/\/api\/ontology\/upload\/wine\?.*action=replace/)
})

test("a file goes into the workspace that its own page shows, whatever another tab has chosen", async () => {
  // The stored sign-in names another workspace. It must not show up in the address, not even when
  // the message names none.
  localStorage.setItem("authToken", testToken({ workspaceId: "other" }))
  const addresses = []
  for (const workspaceId of ["lab", undefined]) {
    await upload({ skipDuplicateCheck: true, workspaceId })
    addresses.push(new URL(sent.mock.lastCall![0], "http://x.org").searchParams.get("workspaceId"))
  }
  expect(addresses).toEqual(["lab", null])
})

test("the import is followed until the file can be opened", async () => {
  // The empty status goes to the check before the upload. The polls after 2000 and 4000
  // milliseconds get the other two.
  statuses = [
    {},
    { status: "PROCESSING", statusMessage: "Reading (42%)" },
    { status: "COMPLETED", fileId: "f1" },
  ]
  await upload()
  await vi.advanceTimersByTimeAsync(4000)
  expect(answers).toContainEqual({
    type: "importStatusUpdate",
    status: expect.objectContaining({ status: "PROCESSING", progress: 42 }),
  })
  expect(answers.find(({ type }) => type === "fileReady")).toMatchObject({ uploadedFileId: "f1" })
})

test("a refusal with a good status is one", async () => {
  statuses = [{}]
  sent.mockResolvedValue({ ok: true, status: 200, text: '{"success":false,"error":"Too large"}' })
  await upload()
  expect(answers.at(-1)).toMatchObject({ type: "importFailed", error: "Too large" })
  // atob throws on this text, and the error must still reach the page under the upload's id.
  await upload({ fileContent: "no base64!" })
  expect(answers.at(-1)).toMatchObject({ type: "importFailed", projectId: "wine" })
})

// By size alone these would be 31, 70 and 210 minutes; the first is raised to 60 and the last cut
// to 120.
test.each([
  [10, 60],
  [2000, 70],
  [9000, 120],
])("an import of %i MiB may take %i minutes", (mebibytes, minutes) => {
  // Base64 takes four characters for three bytes, hence the factor.
  expect(importWait((mebibytes * 1024 * 1024 * 4) / 3)).toBe(minutes * 60_000)
})
