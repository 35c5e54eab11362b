/*
 * Follows a local file from being offered, through the choice of a project and the upload, to the
 * editor. The choice is wired to the real handleRouteChange, so the store shows what navigation
 * does to it. A fake host collects messages and a fake desktop bridge records paths; tests that
 * need the browser's own way remove both first. Arrival and failure are reported by hand, as the
 * fake host never answers.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { HostToPageMessage, PageToHostMessage } from "../../protocol/hostMessages.ts"
import { editorWithoutFile } from "../core/addresses/AppRoute.ts"
import { ApiError, apiClient } from "../core/apiClient.ts"
import { type AppStore, createAppState } from "../core/appState.ts"
import { notificationService } from "../core/notificationService.ts"
import { handleRouteChange } from "./applyRoute.ts"
import { createProjectAndFileChoice, type ProjectAndFileChoice } from "./projectAndFileChoice.ts"

let store: AppStore
let choice: ProjectAndFileChoice
let sent: PageToHostMessage[]
/**
 * Empty means that the desktop has no active file.
 */
let activePath: string
let known: string[][]

beforeEach(() => {
  vi.spyOn(console, "log").mockImplementation(() => {})
  vi.spyOn(console, "error").mockImplementation(() => {})
  vi.spyOn(apiClient, "put").mockResolvedValue({})
  sent = []
  activePath = ""
  known = []
  window.vscode = { postMessage: message => sent.push(message) }
  Object.assign(window, {
    desktopBridge: {
      setActiveFilePath: async (path: string) => {
        activePath = path
      },
      noteKnownFile: async (path: string, sign: string) => known.push([path, sign]),
      clearActiveFilePath: async () => {
        activePath = ""
      },
    },
  })
  store = createAppState()
  // The view is only a default; a view in the given route replaces it.
  choice = createProjectAndFileChoice(store, route =>
    handleRouteChange(store, { view: "projectDashboard", ...route }),
  )
})

afterEach(() => {
  // Both were assigned to window directly, so restoring the mocks would not remove them.
  delete window.vscode
  delete window.desktopBridge
  vi.restoreAllMocks()
})

const wine = {
  fileName: "wine.owl",
  fileContent: "<rdf/>",
  fileSize: 6,
  filePath: "C:\\Data\\Wine.owl",
  sign: "read first",
}
/**
 * Going to the project dashboard also posts clearLastProjectState, so the messages have to be
 * filtered.
 */
const uploads = () => sent.filter(message => message.type === "uploadFileToProject")
const place = () => {
  const { selectedProjectId, selectedFileId, pendingFile } = store.getState()
  // Without a waiting file the last entry is undefined, not null.
  return [selectedProjectId, selectedFileId, pendingFile?.fileName]
}

test("a local file waits for its project, goes there once and is known by its path from then on", () => {
  choice.acceptDesktopFile(wine)
  // Offering the file again just replaces the waiting one.
  choice.acceptDesktopFile(wine)
  expect(place()).toEqual([null, null, "wine.owl"])

  choice.handleProjectSelected("p1", "Wine")
  // The first call has emptied pendingFile before handing it over, so the second finds nothing to
  // upload.
  choice.handleProjectSelected("p1", "Wine")
  expect(uploads()).toEqual([
    {
      type: "uploadFileToProject",
      projectId: "p1",
      fileName: "wine.owl",
      fileContent: "<rdf/>",
      fileSize: 6,
    },
  ])

  // Links the local path to f1. It works only because p1 is the project that the arriving file was
  // sent to.
  choice.noteArrival("p1", "f1")
  expect(known).toEqual([[wine.filePath, "read first"]])
  // f0 has no local path, so the desktop's active file stays as it is.
  choice.handleFileSelected("f0", "other.owl")
  expect(activePath).toBe("")
  choice.handleFileSelected("f1", "wine.owl")
  expect(activePath).toBe(wine.filePath)

  const beer = { ...wine, fileName: "beer.owl", filePath: "C:\\Data\\Beer.owl" }
  choice.acceptDesktopFile(beer)
  choice.handleProjectSelected("p2", "Beer")
  choice.noteArrival("p2", "f2")
  choice.handleFileSelected("f2", "beer.owl")
  expect(activePath).toBe(beer.filePath)
  // The path differs in case and slashes, yet finds the wine file. As beer is still active, the
  // user does not count as gone back, and the editor opens f1 directly.
  choice.acceptDesktopFile({ ...wine, filePath: "c:/data/wine.owl" })
  expect(place()).toEqual(["p1", "f1", undefined])
})

test("back on the project dashboard the same file is offered again, and its project opens what it has of it", () => {
  choice.acceptDesktopFile(wine)
  choice.handleProjectSelected("p1", "Wine")
  choice.noteArrival("p1", "f1")
  choice.handleFileSelected("f1", "wine.owl")
  handleRouteChange(store, { view: "projectDashboard" })
  expect(activePath).toBe("")
  // With no active file and a route already asked for, the user counts as having gone back, so the
  // link to f1 is not followed at once.
  expect(choice.focusIfAlreadyOpen(wine.filePath)).toBe(false)
  expect(place()).toEqual([null, null, undefined])
  choice.acceptDesktopFile(wine)
  expect(place()).toEqual([null, null, "wine.owl"])
  // The path is already linked to a file of p1, so that file opens and no second upload is sent.
  // Choosing another project would have uploaded it there.
  choice.handleProjectSelected("p1", "Wine")
  expect(place()).toEqual(["p1", "f1", undefined])
  expect(uploads()).toHaveLength(1)
})

test("a file without content is no file, an empty one is", () => {
  // The cast lets a payload through that the type forbids. The check is for a string, not for
  // truthiness, which is why the empty content below is accepted.
  choice.acceptDesktopFile({ ...wine, fileContent: undefined as unknown as string })
  expect(store.getState().pendingFile).toBeNull()
  choice.acceptDesktopFile({ ...wine, fileContent: "" })
  expect(store.getState().pendingFile).toMatchObject({ fileContent: "" })
})

test("without a host the page uploads the bytes itself and tells why it failed", async () => {
  delete window.vscode
  delete window.desktopBridge
  const post = vi.spyOn(apiClient, "post").mockResolvedValueOnce({})
  // Reads the body of the latest post, so it must be called after the upload it is meant for.
  const sentFile = () => (post.mock.lastCall![1] as FormData).get("file")
  // Four base64 characters without padding make three bytes; a size of 4 would mean that the text
  // was sent undecoded.
  choice.holdPendingFile({ fileName: "wine.zip", fileContent: "UEsD", fileSize: 3, isBase64: true })
  choice.handleProjectSelected("a/b", "Wine")
  // Nothing is awaited before this check, so the request has to start within the call itself. The
  // slash in the id must be escaped to stay one path segment.
  expect(post).toHaveBeenCalledExactlyOnceWith("/api/projects/a%2Fb/files", expect.any(FormData), {})
  expect(sentFile()).toMatchObject({ name: "wine.zip", size: 3 })

  post.mockRejectedValueOnce(new ApiError("The workspace is full", 413))
  // One character, but two bytes in UTF-8, which is what the size counts.
  choice.holdPendingFile({ fileName: "é.owl", fileContent: "é", fileSize: 2 })
  choice.handleProjectSelected("p1", "Wine")
  expect(sentFile()).toMatchObject({ name: "é.owl", size: 2 })
  const answers: HostToPageMessage[] = []
  window.addEventListener("message", ({ data }) => answers.push(data))
  const failure = { type: "importFailed", error: "The workspace is full", filename: "é.owl" }
  // Window messages arrive later, hence the polling. Only the last one is compared, because the
  // first upload may be answered through the same listener.
  await expect.poll(() => answers.at(-1)).toMatchObject(failure)
})

test("a file of a user without workspaces makes a project of its name", () => {
  // The extension is cut off whatever its case, giving ONTO, and the text is sent as base64 of its
  // UTF-8 bytes. The second call finds no waiting file and sends nothing.
  choice.holdPendingFile({ fileName: "ONTO.OWL", fileContent: "é", fileSize: 2 })
  choice.uploadWithoutWorkspace()
  choice.uploadWithoutWorkspace()
  expect(sent.filter(message => message.type === "uploadOntology")).toMatchObject([
    { projectId: "ONTO", fileName: "ONTO.OWL", fileContent: "w6k=" },
  ])
})

test("a file that could not be stored is told wherever the user is, and its project keeps it", () => {
  const notice = vi.spyOn(notificationService, "error").mockImplementation(() => {})
  const failure = { projectId: "p1", error: "No room.", filename: "wine.owl" }
  choice.acceptDesktopFile(wine)
  choice.handleProjectSelected("p1", "Wine")
  // p1 is selected at this point, so its library tells of the failure and no notice is needed.
  choice.noteFailure(failure)
  expect(notice).not.toHaveBeenCalled()
  handleRouteChange(store, { view: "projectDashboard" })
  // With no project and no file open, nothing on screen would tell, so the notice appears. The
  // arriving file was never cleared, which is what lets the project offer it again.
  choice.noteFailure(failure)
  expect(notice).toHaveBeenCalledExactlyOnceWith(
    "wine.owl was not uploaded",
    expect.stringContaining("No room."),
  )
  expect(store.getState().arrivingFile).toMatchObject({ file: { fileName: "wine.owl" }, failure: "No room." })
})

test("the file that the editor has created takes the place of the editor without a file", () => {
  // A separate choice with a bare mock is used, because replace is an instruction to the router
  // and would not show in the store.
  const navigateTo = vi.fn()
  store.setState({ selectedFileId: editorWithoutFile })
  createProjectAndFileChoice(store, navigateTo).handleFileSelected("f1", "wine.owl")
  expect(navigateTo).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ fileId: "f1", replace: true }))
})
