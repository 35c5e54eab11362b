/*
 * Tests the help area as a user meets it: the sending of issue reports, the feedback page, the
 * download page and the update banner. A single mock takes the place of fetch, and the report
 * tests read from its last call what would have gone over the wire. The download tests stub the
 * methods of the API client instead, and the banner is driven through a made-up desktop bridge.
 * Hooks around each test silence the console and put back stubs, address and timers, so answers
 * have to be set up inside the test that needs them.
 */
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { UpdateInstallResult, UpdateStatus } from "../../protocol/records.ts"
import { AuthProvider } from "../core/AuthContext.tsx"
import { openFeedbackPage } from "../core/addresses/feedbackRoutes.ts"
import { apiClient } from "../core/apiClient.ts"
import { DesktopUpdateBanner } from "./DesktopUpdateBanner.tsx"
import { DesktopDownloadPage } from "./downloads/DesktopDownloadPage.tsx"
import { buildAttachmentPreview, unsupportedAttachments } from "./feedback/attachments.ts"
import { FeedbackOverlay } from "./feedback/FeedbackOverlay.tsx"
import { canReportsArrive, type IssueReportInput, submitIssueReport } from "./feedback/issueReports.ts"

/**
 * Shared by the whole file, so its reset before each test matters: without it, an answer set by
 * one test would still be given in the next.
 */
const answers = vi.fn<(url: string, options?: RequestInit) => Promise<Response>>()
beforeEach(() => {
  for (const level of ["log", "error", "warn"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  vi.stubGlobal("fetch", answers)
  answers.mockReset()
})
afterEach(() => {
  window.history.replaceState(null, "", "/")
  // The banner test puts the bridge on the window with Object.assign, which unstubAllGlobals knows
  // nothing of, so it is deleted by hand.
  delete window.desktopBridge
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/**
 * Two values here are blank on purpose: the steps are mere whitespace and the email is null.
 * Neither field appears in the list that the first test expects, so blank values have to be left
 * out of the form rather than sent empty.
 */
const input: IssueReportInput = {
  kind: "bug",
  title: "Crash",
  description: "It does",
  stepsToReproduce: " \n",
  priority: "High",
  email: null,
  projectName: "Demo",
  attachments: [new File(["x"], "a.log")],
}
/**
 * Gives the names in the order in which they were appended, from the latest request. It needs a
 * fetch to have happened already, since it reads the last call without checking for one.
 */
const fieldsSent = () => [...(answers.mock.lastCall![1]!.body as FormData).keys()]
/**
 * Names of fields that the report gains while it is sent; nothing in the input supplies them.
 */
const system = ["osName", "osVersion", "vsCodeVersion", "extensionVersion"]

test("a report carries what belongs to its kind, in order, and says in words what became of it", async () => {
  // A fresh Response is built for each call because a body can be read just once; one shared
  // object would fail at the second report.
  answers.mockImplementation(async () => Response.json({ success: true, trackerFailureReason: "" }))
  expect(await submitIssueReport(input)).toEqual({ success: true, message: "Bug reported successfully!" })
  expect(fieldsSent()).toEqual([
    ...["title", "description", "issueType", "priority", "projectName"],
    ...system,
    "attachments",
  ])
  // The input still says "High", yet the priority must not be sent: the kind decides which fields
  // go along, not whether they are filled.
  await submitIssueReport({ ...input, kind: "feature", stepsToReproduce: "1." })
  expect(fieldsSent()).not.toContain("priority")
  // A refusal in JSON keeps the server's own words despite status 500, whereas the HTML page below
  // cannot be parsed and ends in the general network message.
  answers.mockImplementation(async () =>
    Response.json({ success: false, message: "Too large" }, { status: 500 }),
  )
  expect(await submitIssueReport(input)).toEqual({ success: false, message: "Too large" })
  answers.mockImplementation(async () => new Response("<html>", { status: 502 }))
  expect((await submitIssueReport(input)).message).toMatch(/^Network error/)
})

// An address alone is not enough. The second one is the desktop's own local server, written with a
// closing slash, and counts as no way out; the third is a host elsewhere, and reports arrive.
test.each([
  ["", false],
  ["http://127.0.0.1:7/", false],
  ["https://reports.x.org", true],
])("reports of a desktop that is told “%s” arrive: %s", (address, arrive) => {
  vi.stubGlobal("__DESKTOP_MODE__", true)
  vi.stubGlobal("desktopBridge", {})
  vi.stubGlobal("__DESKTOP_API_URL__", "http://127.0.0.1:7")
  vi.stubEnv("VITE_CLOUD_GATEWAY_URL", address)
  expect(canReportsArrive()).toBe(arrive)
})

test("files are taken by their ending or type, and a large ontology is not read whole", async () => {
  // The first file has no type and a capital ending, so "A.TTL" passes by its ending regardless of
  // case. Only the third is refused, and it comes back as the same object.
  const files = [
    new File([], "A.TTL"),
    new File([], "x.md", { type: "text/markdown" }),
    new File([], "a.exe"),
  ]
  expect(unsupportedAttachments(files)).toEqual([files[2]])
  // Each "é" takes two bytes in UTF-8, so this file has 10,000 bytes. The preview shows 500
  // characters and reads 2000 bytes, which is enough even if every character took the maximum of
  // four. Here the 2000 bytes hold 1000 characters, of which half are cut off again.
  const log = new File(["é".repeat(5000)], "NOTES.TXT")
  const read = vi.spyOn(FileReader.prototype, "readAsText")
  expect(await buildAttachmentPreview(log)).toBe(`text:${"é".repeat(500)}`)
  expect(read.mock.lastCall![0].size).toBe(2000)
})

test("the page opens over the application, keeps what was typed on failure, and its request can be left", async () => {
  render(
    <AuthProvider>
      <FeedbackOverlay />
    </AuthProvider>,
  )
  expect(screen.queryByRole("heading")).toBeNull()
  // The call comes from outside React, so act lets the overlay redraw before the test goes on.
  act(() => openFeedbackPage("bug", { projectName: "Demo", ontologyFilePath: "a.owl" }))
  await screen.findByText("Project: Demo")
  // Sets the whole value in one event instead of key by key, which also shows that the limit holds
  // for text arriving at once: 250 characters become 200.
  const type = (label: RegExp, text: string) =>
    fireEvent.change(screen.getByLabelText(label), { target: { value: text } })
  const submit = () => screen.getByRole("button", { name: /Submit/ })
  expect(submit()).toHaveProperty("disabled", true)
  type(/Your Email/, "a@x.org")
  type(/^Title/, "x".repeat(250))
  type(/^Description/, "It breaks")
  expect(screen.getByLabelText(/^Title/)).toHaveProperty("value", "x".repeat(200))
  let signal: AbortSignal | null | undefined
  answers.mockImplementation((_, options) => {
    signal = options?.signal
    // A promise that never settles keeps the form at "Submitting...", so that Cancel meets a
    // request still under way. The captured signal then proves that the request was aborted and
    // not merely hidden.
    return new Promise(() => {})
  })
  await userEvent.click(submit())
  await screen.findByText("Submitting...")
  await userEvent.click(screen.getByRole("button", { name: "Cancel" }))
  await waitFor(() => expect(screen.queryByRole("heading")).toBeNull())
  expect(signal?.aborted).toBe(true)
})

/**
 * Has to run before the page is rendered. Every get is answered with the same object, whatever its
 * path, keyed by platform and processor as in "mac-x64".
 */
function offerInstallers(latest: object): void {
  vi.spyOn(apiClient, "post").mockResolvedValue({})
  vi.spyOn(apiClient, "get").mockResolvedValue({ latest })
}

test("the download page offers what there is, and starts a download once", async () => {
  const entry = { version: "2.0.0", size: 1536, releaseNotes: "" }
  offerInstallers({ "mac-arm64": entry, "mac-x64": entry, "linux-x64": entry })
  const open = vi.spyOn(window, "open").mockReturnValue(null)
  render(<DesktopDownloadPage />)
  await userEvent.click(await screen.findByRole("button", { name: "Mac" }))
  await userEvent.click(screen.getByRole("button", { name: "Intel" }))
  const button = screen.getByRole("button", { name: /Download for Mac \(Intel\) \(v2.0.0\)/ })
  await userEvent.click(button)
  // The second click goes to the same element, and the count of one below shows that it starts no
  // further download.
  await userEvent.click(button)
  expect(open).toHaveBeenCalledTimes(1)
  expect(open.mock.lastCall![0]).toContain("/api/downloads/mac-x64?clientOs=")
  expect(screen.queryByText(/In-app updates/)).toBeNull()
})

test("a server without installers says just that", async () => {
  offerInstallers({})
  render(<DesktopDownloadPage />)
  await screen.findByText("This server offers no installer yet.")
  // Guards against remains of the usual page, such as a heading or button for a version that does
  // not exist.
  expect(screen.queryByText(/available now|Download|Installer v/)).toBeNull()
})

test("the update banner follows the updater, and comes back when there is something new to do", async () => {
  // Does nothing until the banner subscribes while it is rendered; from then on it passes a status
  // to the banner's own callback, wrapped in act.
  let tell: (status: Partial<UpdateStatus>) => void = () => {}
  const install = vi.fn(async (): Promise<UpdateInstallResult> => ({ ok: false }))
  Object.assign(window, {
    __DESKTOP_MODE__: true,
    desktopBridge: {
      updateGetStatus: async () => null,
      updateInstall: install,
      onUpdateStatus: (callback: typeof tell) => {
        tell = status => act(() => callback(status))
        return () => {}
      },
    },
  })
  const open = vi.spyOn(window, "open").mockReturnValue(null)
  render(<DesktopUpdateBanner />)
  tell({ status: "available", availableVersion: "2.0" })
  expect(screen.getByText(/available \(2.0\)/)).toBeTruthy()
  await userEvent.click(screen.getByRole("button", { name: /Dismiss/ }))
  // Dismissing lasts through the download, as there is nothing to do yet; "downloaded" brings the
  // banner back because a restart is now possible.
  tell({ status: "downloading" })
  expect(screen.queryByRole("status")).toBeNull()
  tell({ status: "downloaded", availableVersion: "2.0" })
  // Holds for one click only. That first attempt counts as cancelled by the user and opens
  // nothing; the second gets the default answer, a plain failure, and opens a page instead.
  install.mockResolvedValueOnce({ ok: false, cancelled: true })
  await userEvent.click(screen.getByRole("button", { name: "Restart to update" }))
  expect(open).not.toHaveBeenCalled()
  await userEvent.click(screen.getByRole("button", { name: "Restart to update" }))
  expect(open).toHaveBeenCalledTimes(1)
  tell({ status: "error" })
  expect(screen.queryByRole("status")).toBeNull()
})
