/*
 * Runs the root view in a simulated page and checks which screen the user lands on and what
 * survives when something covers it. Spies on apiClient answer for the server, objects set on
 * window play the desktop, and a token in localStorage signs a user in. Storage, address and host
 * are therefore prepared before openPage renders. From then on a test acts through clicks, through
 * the captured openFile callback, or through the session that Observer exposes.
 */
import { act, render, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { DesktopBridge } from "../../protocol/desktopBridge.ts"
import type { PageToHostMessage } from "../../protocol/hostMessages.ts"
import type { OntologyFilePayload } from "../../protocol/records.ts"
// Loaded beforehand, so that no test waits for the screens' code or ends while it still loads.
import "../accounts/projects/ProjectDashboard.tsx"
import "../accounts/library/ProjectLibrary.tsx"
import "../editor/Dashboard.tsx"
import { AuthProvider, useAuth } from "../core/AuthContext.tsx"
import { ApiError, apiClient } from "../core/apiClient.ts"
import { postToPage } from "../core/hostEnvironment.ts"
import { testToken } from "../core/testToken.ts"
import { AppContent } from "./AppContent.tsx"

/**
 * What the page has posted to the host, in order. Only the desktop from openDesktop fills it; in
 * the browser tests it stays empty.
 */
let sent: PageToHostMessage[]
/**
 * The callback the page registers for files opened by the host. It has a value only after
 * openDesktop and once the page has subscribed.
 */
let openFile: (file: OntologyFilePayload) => void

const project = {
  projectId: "p1",
  name: "Wine",
  description: "",
  updatedAt: "2026-01-01T00:00:00Z",
  fileCount: 0,
}

beforeEach(() => {
  for (const level of ["log", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  // The address outlives a test, so each one starts again at the root.
  window.history.replaceState(null, "", "/")
  sent = []
  vi.spyOn(apiClient, "put").mockResolvedValue({})
  // Every address but the project list gets an empty list of files, so a library opens without
  // any.
  vi.spyOn(apiClient, "get").mockImplementation(async url =>
    url.startsWith("/api/projects/my") ? { projects: [project] } : { files: [] },
  )
})

afterEach(() => {
  // The window is shared by all tests here; a desktop left on it would turn up in the next browser
  // test.
  delete window.vscode
  delete window.desktopBridge
  vi.restoreAllMocks()
})

/**
 * Call it before openPage, so that the page finds the desktop from its first render. The bridge is
 * partial and has just the calls these tests need.
 */
function openDesktop() {
  const bridge: Partial<DesktopBridge> = {
    getAppVersion: async () => "1.2.9",
    clearActiveFilePath: async () => {},
    onMenuOpenFile: callback => {
      openFile = callback
    },
    onFocusExistingFile: () => {},
  }
  Object.assign(window, {
    desktopBridge: bridge,
    vscode: { postMessage: (message: PageToHostMessage) => sent.push(message) },
  })
}

/**
 * The session as of Observer's latest render, through which a test can sign in, sign out or switch
 * workspaces without a button.
 */
let auth: ReturnType<typeof useAuth>

/**
 * It sits inside the same AuthProvider as AppContent, so both work on one session.
 */
function Observer() {
  auth = useAuth()
  return null
}

function openPage() {
  render(
    <AuthProvider>
      <Observer />
      <AppContent />
    </AuthProvider>,
  )
}

test("a file named on the command line waits on the desktop's start screen for its project", async () => {
  openDesktop()
  // The address asks for the choice of workspaces, yet the desktop is expected to show its
  // projects.
  window.history.replaceState(null, "", "/workspace")
  openPage()
  await screen.findByText("My projects")
  // The wait for the start screen comes first, because openFile is unset until the page has
  // subscribed.
  openFile({ fileName: "pizza.owl", fileContent: "<rdf/>", fileSize: 6, filePath: "/home/ann/pizza.owl" })
  await screen.findByText(/File Ready to Upload: pizza.owl/)
  await userEvent.click(screen.getByText("Wine"))
  await screen.findByText("Project Library")
  expect(window.location.pathname).toBe("/projects/Wine")
  // An array in toMatchObject must also match in length, so this fails if the file is sent twice
  // as well as when it is not sent.
  expect(sent.filter(message => message.type === "uploadFileToProject")).toMatchObject([
    { projectId: "p1", fileName: "pizza.owl" },
  ])
})

test("whoever opens a project goes on at its title, and hears it", async () => {
  openDesktop()
  openPage()
  await userEvent.click(await screen.findByRole("button", { name: "Wine" }))
  // Focus moves after the library is drawn, hence the wait. A screen reader reads out the heading
  // that receives it.
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole("heading", { name: "Wine" })))
})

test("maintenance keeps what was typed", async () => {
  localStorage.setItem("authToken", testToken({ userId: "ann", workspaceId: "w1", workspaceRole: "OWNER" }))
  openPage()
  await userEvent.type(await screen.findByPlaceholderText("Search projects..."), "wine")
  // The message consists of blanks, which MaintenancePage trims to nothing, so its own sentence
  // appears instead.
  apiClient.onMaintenance?.("  ")
  await screen.findByText("We're performing scheduled maintenance. Please check back shortly.")

  const tryAgain = screen.getByRole("button", { name: "Try Again" })
  // Just one request fails. The first click uses that failure up and leaves the page standing; the
  // second gets the normal answer again.
  vi.mocked(apiClient.get).mockRejectedValueOnce(new ApiError("Busy", 503))
  await userEvent.click(tryAgain)
  // This asks about the very button found before, where a new query would also accept a button
  // from a page drawn afresh.
  expect(tryAgain.isConnected).toBe(true)
  await userEvent.click(tryAgain)
  await waitFor(() => expect(tryAgain.isConnected).toBe(false))
  expect(await screen.findByDisplayValue("wine")).toBeTruthy()
})

test("a file that waits for its project still waits while another workspace is chosen", async () => {
  localStorage.setItem("authToken", testToken({ userId: "ann", workspaceId: "w1" }))
  const post = vi.spyOn(apiClient, "post").mockResolvedValue({})
  openPage()
  await screen.findByPlaceholderText("Search projects...")
  act(() => postToPage({ type: "pendingFileUpload", fileName: "a.ttl", fileContent: "", fileSize: 0 }))
  await screen.findByText(/File Ready to Upload: a.ttl/)
  act(() => auth.switchWorkspace())
  await screen.findByText("Select a Workspace")
  // As long as no project is chosen the file has no destination, so nothing may be posted.
  expect(post).not.toHaveBeenCalled()
})

test("whoever was removed from their workspace comes to the choice of workspaces, wherever they were", async () => {
  localStorage.setItem("authToken", testToken({ userId: "ann", workspaceId: "w1" }))
  window.history.replaceState(null, "", "/projects/Wine")
  // Status 403 is one of the two that leaveLostWorkspace takes as a lost workspace; the other is
  // 404.
  vi.mocked(apiClient.get).mockRejectedValue(new ApiError("You do not belong to this workspace.", 403))
  openPage()
  await screen.findByText("Select a Workspace")
  expect(window.location.pathname).toBe("/workspace")
})

// AppScreen keys the covered screen by user id. With "ann" again the key is unchanged and the
// field still holds "wine"; with "bob" the key differs, so the field is a new one and empty.
test.each([
  ["the same user finds what they have typed", "ann", "wine"],
  ["somebody else finds nothing of it", "bob", ""],
])("after an ended session %s", async (_, userId, typed) => {
  localStorage.setItem("authToken", testToken({ userId: "ann", workspaceId: "w1", workspaceRole: "OWNER" }))
  openPage()
  const field = await screen.findByPlaceholderText("Search projects...")
  await userEvent.type(field, "wine")
  // The stored token is replaced by one that expired long ago: exp counts seconds from 1970.
  localStorage.setItem("authToken", testToken({ userId: "ann", exp: 1 }))
  act(() => apiClient.onUnauthorized?.())
  await screen.findByText("Session expired. Please login again.")
  // Signing in takes two answers here: the login token names no workspace, and the next post
  // supplies one for w1.
  vi.spyOn(apiClient, "post").mockImplementation(async url =>
    url.endsWith("/login")
      ? { jwt: testToken({ userId }) }
      : { jwt: testToken({ userId, workspaceId: "w1" }), workspaceId: "w1", role: "OWNER" },
  )
  localStorage.setItem("lastWorkspaceId", "w1")
  await act(() => auth.login(userId, "secret"))
  await waitFor(() => expect(screen.queryByText(/Session expired/)).toBeNull())
  expect(await screen.findByPlaceholderText("Search projects...")).toHaveProperty("value", typed)
})

test("signing in as somebody else closes what was open", async () => {
  localStorage.setItem("authToken", testToken({ userId: "ann", workspaceId: "w1" }))
  // The history entry carries the project, so the page opens straight in its library without a
  // click.
  window.history.replaceState(
    { view: "projectLibrary", projectId: "p1", projectName: "Wine" },
    "",
    "/projects/Wine",
  )
  openPage()
  await screen.findByText("Project Library")
  act(() => auth.logout())
  await waitFor(() => expect(screen.queryByText("Project Library")).toBeNull())
  vi.spyOn(apiClient, "post").mockResolvedValue({ jwt: testToken({ userId: "bob", workspaceId: "w2" }) })
  await act(() => auth.login("bob", "secret"))
  await screen.findByText("Projects")
  // This is checked only after "Projects" has appeared; earlier, the library could be absent
  // merely because nothing was drawn yet.
  expect(screen.queryByText("Project Library")).toBeNull()
})
