/*
 * Renders the project library against a test server and checks what the user sees, which requests
 * go out and which file is handed to the editor. The setup gives a fresh server with two stored
 * files and an owner's role, and a test then overrides just the routes it needs, often a second
 * time halfway through to change what the next request finds. The two groups differ in their host:
 * the desktop opens a file at once, while a browser first asks whether its ontology is loaded. The
 * spy for opened files is shared by all tests, so it is reset after each one.
 */
import { act, cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest"
import type { HostToPageMessage } from "../../../protocol/hostMessages.ts"
import { readDesktopActiveFile, writeDesktopActiveFile } from "../../core/desktop/desktopActiveFile.ts"
import { postToPage } from "../../core/hostEnvironment.ts"
import { inBrowser, inDesktop, refuse, type TestServer, testServer } from "../testServer.ts"
import { TestSession } from "../testSession.tsx"
import { ProjectLibrary } from "./ProjectLibrary.tsx"

/**
 * Route names serve both as keys for the server's answers and as entries in its request log, so a
 * test can set an answer and look for the request with one constant.
 */
const list = "GET /api/projects/p/files"
const check = "GET /api/projects/p/files/check"
const upload = "POST /api/projects/p/files"

/**
 * The id is the name without its non-word characters, so "wine.owl" becomes "wineowl" and its
 * ontology is addressed as "p--wineowl". Routes and expected ids in the tests are spelled out by
 * this rule. The uploader decides who may manage the file.
 */
const file = (name: string, uploadedByUserId = "ana") => ({
  id: name.replace(/\W/g, ""),
  name,
  size: 2048,
  uploadedAt: new Date().toISOString(),
  uploadedBy: uploadedByUserId,
  uploadedByUserId,
})

let server: TestServer
const onFileSelect = vi.fn()

beforeEach(() => {
  // Failing requests are part of many tests and would fill the output. The spies are undone by
  // restoreAllMocks after the test.
  for (const level of ["log", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  server = testServer({
    [list]: { files: [file("wine.owl"), file("cheese.ttl", "bob")], userProjectRole: "OWNER" },
    [check]: { exists: false },
    "GET /api/projects/storage-usage": { usedMB: 1.5, limitGB: -1, usagePercent: 0 },
  })
})
afterEach(() => {
  // The host marks are deleted along with the spy's calls, or a test would run in the host that
  // the former one had set up.
  onFileSelect.mockReset()
  delete window.desktopBridge
  delete window.vscode
  vi.restoreAllMocks()
})

/**
 * The given props are spread last, so they win over the defaults. A test that passes none gets
 * project "p" with nothing arriving.
 */
const open = (props: Partial<Parameters<typeof ProjectLibrary>[0]> = {}) =>
  render(
    <TestSession>
      <ProjectLibrary
        projectId="p"
        projectName="Wine"
        onBack={() => {}}
        onFileSelect={onFileSelect}
        {...props}
      />
    </TestSession>,
  )
const press = (name: string | RegExp) => userEvent.click(screen.getByRole("button", { name }))
const choose = async (fileName: string, action: string) => {
  await press(`Actions for ${fileName}`)
  await userEvent.click(await screen.findByRole("menuitem", { name: action }))
}
/**
 * The input is hidden and has no accessible name to search for, so it is found by its type and
 * given its files directly. It is rendered only for users who may upload; for a viewer the query
 * would yield null.
 */
const pick = async (name: string, content = "x") => {
  const input = document.querySelector<HTMLInputElement>("input[type=file]")!
  fireEvent.change(input, { target: { files: [new File([content], name)] } })
}
/**
 * The message is posted inside act so that the state changes it causes are rendered before the
 * test goes on.
 */
const hostSays = (message: HostToPageMessage) => act(async () => postToPage(message))

describe("in the desktop application", () => {
  beforeEach(() => inDesktop({ clearActiveFilePath: async () => {} }))

  test("a click opens a file at once, imported or not", async () => {
    open()
    await userEvent.click(await screen.findByText("wine.owl"))
    expect(onFileSelect).toHaveBeenCalledExactlyOnceWith("wineowl", "wine.owl")
    // On the desktop the check for a loaded ontology is skipped altogether, so its route must not
    // show up in the log.
    expect(server.requests.some(request => request.includes("graphdb"))).toBe(false)
  })

  test("an uploaded file appears and is imported until it can be opened", async () => {
    server.answer({
      [upload]: { fileId: "newowl" },
      "POST /api/ontology/upload-by-file-ref/p--newowl": {},
      "GET /api/ontology/status/p--newowl": { status: "COMPLETED" },
    })
    open()
    await screen.findByText("wine.owl")
    // The list changes only after the first load. The reload that follows the upload then finds id
    // "newowl", the same id the upload answered with; without that match the library would neither
    // select the file nor start its import.
    server.answer({ [list]: { files: [file("new.owl")] } })
    await pick("new.owl")
    await userEvent.click(await screen.findByRole("button", { name: "Open" }))
    expect(onFileSelect).toHaveBeenCalledExactlyOnceWith("newowl", "new.owl")
    screen.getByText('File "new.owl" uploaded')
  })

  test("a broken file says what is wrong with it, and can be tried again", async () => {
    server.answer({
      [upload]: { fileId: "wineowl" },
      "POST /api/ontology/upload-by-file-ref/p--wineowl": {},
      "GET /api/ontology/status/p--wineowl": { status: "ERROR", errorMessage: "Line 3 cannot be read." },
    })
    open()
    await screen.findByText("wine.owl")
    await pick("wine.owl")
    await screen.findByText("Import failed: Line 3 cannot be read.")
    // Only the status changes. The retry sends the import request again, and this time the poll
    // finds it completed.
    server.answer({ "GET /api/ontology/status/p--wineowl": { status: "COMPLETED" } })
    await press("Try again")
    await screen.findByRole("button", { name: "Open" })
  })

  test("a file whose name is taken replaces the stored one or stands beside it, as the user likes", async () => {
    const replace = "POST /api/ontology/p--1/replace"
    const existingFile = { id: "1", name: "Wine.owl" }
    // Both choices begin with a taken name, but a copy must find a free one: "wine-copy-1.owl"
    // does not contain "wine.owl", so the check lets it through. The stored name has a capital W,
    // which shows that the message quotes the stored file and not the picked one.
    const exists = ({ url }: { url: string }) => ({ exists: url.includes("wine.owl"), existingFile })
    server.answer({ [check]: exists, [replace]: {}, [upload]: { fileId: "2" } })
    open()
    await screen.findByText("wine.owl")
    for (const [choice, request] of [
      ["Replace", replace],
      ["Keep Both", upload],
    ] as const) {
      await pick("wine.owl")
      await screen.findByText('File "Wine.owl" already exists in this project.')
      // Nothing may be sent before the user has chosen. The two choices use different routes, so
      // the first pass cannot satisfy the check of the second.
      expect(server.requests).not.toContain(request)
      await press(choice)
      await waitFor(() => expect(server.requests).toContain(request))
    }
    const form = server.bodyOf(upload)
    expect(form instanceof FormData && form.get("fileName")).toBe("wine-copy-1.owl")
  })

  test("a failed upload keeps the file for another try", async () => {
    server.answer({ [upload]: refuse(500, "The disk is full.") })
    open()
    await screen.findByText("wine.owl")
    await pick("wine.owl")
    await screen.findByText("The disk is full.")
    server.answer({ [upload]: { fileId: "1" } })
    await press("Try again")
    await screen.findByText('File "wine.owl" uploaded')
    // The success message alone would not show that the old problem is gone, so its title is
    // looked for as well.
    expect(screen.queryByText(/was not added/)).toBeNull()
  })

  test("a file whose upload was not answered counts when it has arrived", async () => {
    // The upload reaches the server but its answer is lost: the check starts to report the file
    // just before the request fails. The library has to ask again before it calls the upload a
    // failure. The stored file is described here by fileId and fileName, where other tests use id
    // and name.
    const loseAnswer = () => {
      server.answer({ [check]: { exists: true, existingFile: { fileId: "1", fileName: "new.owl" } } })
      throw new Error("Network error")
    }
    server.answer({ [upload]: loseAnswer })
    open()
    await screen.findByText("wine.owl")
    await pick("new.owl")
    await screen.findByText('File "new.owl" uploaded')
    expect(screen.queryByText(/was not added/)).toBeNull()
  })

  test("a new file needs a free name with a known ending", async () => {
    server.answer({
      [check]: ({ url }: { url: string }) => ({
        exists: url.includes("my-ontology.owl"),
        existingFile: { id: "1" },
      }),
      [upload]: { fileId: "1" },
    })
    open()
    await screen.findByText("wine.owl")
    await press("New File")
    // Nothing is typed, so Enter submits the name the prompt suggests, and the check reports
    // exactly that name as taken.
    await userEvent.keyboard("{Enter}")
    await screen.findByText('File "my-ontology.owl" already exists in this project.')
    // The field is looked up once and used for all further attempts, so a refused name must leave
    // the prompt open with the same field in it.
    const field = screen.getByRole("textbox")
    await userEvent.clear(field)
    await userEvent.type(field, "a&b.txt{Enter}")
    await screen.findByText(/^File must have a valid extension/)
    await userEvent.clear(field)
    await userEvent.type(field, "red/white.owl{Enter}")
    await screen.findByText(/cannot contain “\/”/)
    await userEvent.clear(field)
    // The ampersand has a meaning of its own in a query string, yet it has to reach the upload
    // form unchanged.
    await userEvent.type(field, "a&b.owl{Enter}")
    await waitFor(() => expect(server.requests).toContain(upload))
    const form = server.bodyOf(upload)
    expect(form instanceof FormData && form.get("fileName")).toBe("a&b.owl")
    await screen.findByText('File "a&b.owl" created')
  })

  test("deleting the file of a local path unties the path", async () => {
    // The stored path carries the id "wineowl", the same as the file to be deleted. The library
    // clears the path only when these ids agree.
    writeDesktopActiveFile({ filePath: "/wine.owl", fileName: "wine.owl", projectId: "p", fileId: "wineowl" })
    server.answer({ "DELETE /api/projects/p/files/wineowl": {} })
    open()
    await screen.findByText("wine.owl")
    await choose("wine.owl", "Delete")
    // The search is limited to the dialog so that the confirming button is pressed and no other of
    // that name.
    await userEvent.click(within(screen.getByRole("alertdialog")).getByRole("button", { name: "Delete" }))
    await screen.findByText("File deleted successfully")
    expect(readDesktopActiveFile()).toBeNull()
  })

  test("renaming keeps the ending under the cursor and shows the server's refusal", async () => {
    server.answer({ "PATCH /api/projects/p/files/wineowl/rename": refuse(409, "The name is taken.") })
    open()
    await screen.findByText("wine.owl")
    await choose("wine.owl", "Rename")
    // The field is not cleared first. Typing "cheese" replaces just the selected "wine", and the
    // request therefore carries "cheese.owl".
    await userEvent.keyboard("cheese{Enter}")
    await screen.findByText("The name is taken.")
    expect(server.bodyOf("PATCH /api/projects/p/files/wineowl/rename")).toEqual({ fileName: "cheese.owl" })
  })

  test("a failed load says so and keeps the files that are shown", async () => {
    server.answer({ [list]: refuse(500, "Out of order.") })
    open()
    await screen.findByText("Failed to load files")
    server.answer({ [list]: { files: [file("wine.owl")], userProjectRole: "OWNER" } })
    await press("Retry")
    await screen.findByText("wine.owl")
    // The first failure came with no files to show and offered a retry. This one hits a reload, so
    // it must be reported without taking the listed file away.
    server.answer({ [list]: refuse(500, "Out of order.") })
    await hostSays({ type: "fileReady", projectId: "p" })
    await screen.findByText("Failed to load files")
    screen.getByText("wine.owl")
  })

  test("a file that the host stores is seen arriving; one of another project is not", async () => {
    const arriving = { fileName: "pizza.owl", fileContent: "x", fileSize: 1 }
    open({ arrivingFile: { file: arriving } })
    await screen.findByText("wine.owl")
    await screen.findByText("pizza.owl")
    const lists = () => server.requests.filter(request => request === list).length
    // The count is taken after the first load has settled, so a message about another project must
    // leave it as it is.
    const before = lists()
    await hostSays({ type: "fileReady", projectId: "other", uploadedFileName: "pizza.owl" })
    expect(lists()).toBe(before)
    server.answer({ [list]: { files: [file("pizza.owl")] } })
    await hostSays({ type: "fileReady", projectId: "p", uploadedFileName: "Pizza.owl" })
    // The name alone was already on the page as a running upload. Only a file in the list has an
    // actions button, so this tells the two apart.
    await screen.findByRole("button", { name: "Actions for pizza.owl" })
  })

  test("a file that the host could not store can be sent by the page", async () => {
    open({ arrivingFile: { file: { fileName: "pizza.owl", fileContent: "x", fileSize: 1 } } })
    await screen.findByText("wine.owl")
    // The failure names the arriving file, whose content the page still holds. That is why a retry
    // can be offered at all.
    await hostSays({ type: "importFailed", projectId: "p", error: "No room.", filename: "pizza.owl" })
    await screen.findByText("No room.")
    server.answer({ [upload]: { fileId: "1" } })
    await press("Try again")
    await screen.findByText('File "pizza.owl" uploaded')
  })

  test("a file that was refused while the user was elsewhere is still on offer", async () => {
    const onArrivalSettled = vi.fn()
    // The failure is there from the first render instead of coming by message. Retrying has to
    // send the content and tell the owner once that the arrival is settled.
    const refused = { file: { fileName: "pizza.owl", fileContent: "x", fileSize: 1 }, failure: "No room." }
    open({ arrivingFile: refused, onArrivalSettled })
    await screen.findByText("No room.")
    server.answer({ [upload]: { fileId: "1" } })
    await press("Try again")
    await screen.findByText('File "pizza.owl" uploaded')
    expect(onArrivalSettled).toHaveBeenCalledExactlyOnceWith("p")
  })
})

describe("in a browser", () => {
  const isLoaded = "GET /api/ontology/p--wineowl/graphdb/check"
  beforeEach(() => inBrowser())

  test("a file that is not loaded opens once it is read in, unless something else was pressed meanwhile", async () => {
    const importing = "POST /api/ontology/upload-by-file-ref/p--wineowl"
    // Holds the resolver of the latest import request. It is replaced when a new request comes in,
    // so the test waits for the request in the log before calling it.
    let isRead = (_: unknown) => {}
    server.answer({
      [isLoaded]: { exists: true, graphSize: 0 },
      [importing]: () => new Promise(resolve => (isRead = resolve)),
      "GET /api/ontology/status/p--wineowl": { status: "COMPLETED" },
    })
    open()
    const wine = await screen.findByText("wine.owl")
    await userEvent.click(wine)
    await waitFor(() => expect(server.requests).toContain(importing))
    // A press elsewhere ends the waiting. The import still completes, but the file is then offered
    // with a button and not opened by itself.
    await userEvent.click(screen.getByPlaceholderText("Search files..."))
    await act(async () => isRead({}))
    await screen.findByRole("button", { name: "Open" })
    expect(onFileSelect).not.toHaveBeenCalled()

    cleanup()
    open()
    await userEvent.click(await screen.findByText("wine.owl"))
    // The log goes on across both renders, so the second import is the second entry.
    await waitFor(() => expect(server.requests.filter(request => request === importing)).toHaveLength(2))
    // Whoever is impatient still means the same file.
    await userEvent.click(screen.getByText("wine.owl"))
    await act(async () => isRead({}))
    await waitFor(() => expect(onFileSelect).toHaveBeenCalledExactlyOnceWith("wineowl", "wine.owl"))
  })

  test("a file opens when its ontology is loaded, or when nobody can tell", async () => {
    // This answer is wrapped in data and must read the same as a bare one. The check for
    // cheese.ttl has no answer set, and a check that fails counts as loaded, so both files open.
    server.answer({ [isLoaded]: { data: { exists: true, graphSize: 7 } } })
    open()
    await userEvent.click(await screen.findByText("wine.owl"))
    await userEvent.click(screen.getByText("cheese.ttl"))
    await waitFor(() => expect(onFileSelect).toHaveBeenCalledTimes(2))
  })

  test("a late answer opens no file once the user has left its project", async () => {
    let answer = (_: unknown) => {}
    server.answer({ [isLoaded]: () => new Promise(resolve => (answer = resolve)) })
    const { unmount } = open()
    await userEvent.click(await screen.findByText("wine.owl"))
    // The library goes away while the check is pending. The answer would allow opening, so only
    // the test for still being shown can hold it back.
    unmount()
    await act(async () => answer({ exists: true, graphSize: 7 }))
    expect(onFileSelect).not.toHaveBeenCalled()
  })

  test("editors change their own files only, viewers none", async () => {
    server.answer({
      [list]: { files: [file("wine.owl"), file("law.ttl", "bob")], userProjectRole: "EDITOR" },
    })
    const { unmount } = open()
    await screen.findByRole("button", { name: "Actions for wine.owl" })
    expect(screen.queryByRole("button", { name: "Actions for law.ttl" })).toBeNull()
    // Without this the first library would stay in the document and its buttons would be found
    // along with those of the viewer.
    unmount()

    server.answer({ [list]: { files: [], userProjectRole: "VIEWER" } })
    open()
    await screen.findByText("No files yet")
    for (const name of ["New File", "Upload File", "Upload Your First File"])
      for (const button of screen.getAllByRole<HTMLButtonElement>("button", { name }))
        expect(button.disabled).toBe(true)
    // The buttons are disabled for viewers, and the input behind them is not rendered at all.
    expect(document.querySelector("input[type=file]")).toBeNull()
  })
})
