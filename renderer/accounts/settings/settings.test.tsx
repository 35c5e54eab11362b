/*
 * Tests the whole settings dialog with a test server in place of the real one: its tabs on the
 * desktop, renaming a workspace, changing the password, deleting the account and putting back the
 * handler for a 401. Tests set the server's answers where they need them, act as a user would, and
 * check texts, callbacks and recorded requests. Setup starts each test in the browser edition with
 * a new server.
 */
import { act, render, screen, waitFor, within } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { apiClient } from "../../core/apiClient.ts"
import { inBrowser, inDesktop, refuse, type TestServer, testServer } from "../testServer.ts"
import { keepSessionOn401 } from "./keepSessionOn401.ts"
import { SettingsModal } from "./SettingsModal.tsx"

let server: TestServer
const onLogout = vi.fn()
const onClose = vi.fn()

beforeEach(() => {
  onLogout.mockClear()
  onClose.mockClear()
  // keepSessionOn401 logs each 401 that it holds back; muting the console keeps such lines out of
  // the test output.
  for (const level of ["log", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  server = testServer({})
  inBrowser()
})

afterEach(() => {
  delete window.desktopBridge
  // Undone here and not at the end of the test that needs fake timers, so it happens also when
  // that test fails halfway.
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const user = { username: "ana", email: "ana@lab.org", workspaceName: "Lab", workspaceId: "w1" }
/**
 * Returns the element without rendering it, so a test can pass it to rerender too and close and
 * reopen the same modal.
 */
const dialog = (isOpen = true, isWorkspaceOwner = true) => (
  <SettingsModal
    isOpen={isOpen}
    onClose={onClose}
    onLogout={onLogout}
    user={user}
    isWorkspaceOwner={isWorkspaceOwner}
    onWorkspaceRenamed={vi.fn()}
  />
)
const openTab = async (name: string) => userEvent.click(screen.getByRole("tab", { name }))
/**
 * Waits for the button, since some appear only after an answer from the server. Tabs are there
 * from the first render, so openTab needs no wait.
 */
const click = async (name: string) => userEvent.click(await screen.findByRole("button", { name }))
const typeInto = async (placeholder: string, text: string) => {
  await userEvent.clear(screen.getByPlaceholderText(placeholder))
  await userEvent.type(screen.getByPlaceholderText(placeholder), text)
}

test("the desktop has no workspaces and no passwords", () => {
  // Has to come before the render, which is when the tabs are filtered.
  inDesktop()
  render(dialog())
  expect(screen.getAllByRole("tab").map(tab => tab.textContent)).toEqual([
    "Profile",
    "AI & Integrations",
    "About",
  ])
})

test("only its owner renames the workspace, and not to nothing", async () => {
  const { unmount } = render(dialog(true, false))
  await openTab("Workspace")
  expect(screen.getByPlaceholderText("Workspace name")).toHaveProperty("disabled", true)
  expect(screen.getByRole("button", { name: "Save Changes" })).toHaveProperty("disabled", true)
  // Otherwise two dialogs would be on the page, and queries that expect one match would fail.
  unmount()
  render(dialog())
  await openTab("Workspace")
  await typeInto("Workspace name", "  ")
  await click("Save Changes")
  await screen.findByText("Workspace name is required")
  // Neither the opened dialogs nor the blank name may have caused a request.
  expect(server.requests).toEqual([])
})

test("a new password ends the session; a refused one is told and closing forgets what was typed", async () => {
  const { rerender } = render(dialog())
  await openTab("Security")
  await typeInto("Enter current password", "old")
  // Breaks two rules at once: 12345 is one character short and differs from its confirmation. The
  // mismatch is checked first, so its text is expected.
  await typeInto("Enter new password", "12345")
  await typeInto("Confirm new password", "123456")
  await click("Change Password")
  await screen.findByText("New passwords do not match")
  await typeInto("Enter new password", "123456")
  server.answer({ "POST /api/auth/change-password": refuse(401, "Unauthorized") })
  await click("Change Password")
  await screen.findByText("Session expired. Please sign in again and retry.")

  // Closing unmounts the inner component and with it the typed passwords. The selected tab
  // survives, so Security needn't be opened again.
  rerender(dialog(false))
  rerender(dialog())
  expect(screen.getByPlaceholderText("Enter current password")).toHaveProperty("value", "")
  for (const field of ["Enter current password", "Enter new password", "Confirm new password"])
    await typeInto(field, "123456")
  server.answer({ "POST /api/auth/change-password": { message: "Changed." } })
  const onExpired = vi.fn()
  // Set before the change starts, because keepSessionOn401 remembers the handler that it finds and
  // puts its own in place.
  apiClient.setUnauthorizedCallback(onExpired)
  // With shouldAdvanceTime the fake clock moves along with the real one, so user events and
  // queries that wait on timers don't hang.
  vi.useFakeTimers({ shouldAdvanceTime: true })
  await click("Change Password")
  await screen.findByText("Changed.")
  expect(onLogout).not.toHaveBeenCalled()
  // Another request that is refused now must not call the session expired.
  apiClient.onUnauthorized?.()
  expect(onExpired).not.toHaveBeenCalled()
  // Moves the clock by the full sign-out delay, whatever part of it has already passed.
  await act(() => vi.advanceTimersByTimeAsync(2000))
  expect(onLogout).toHaveBeenCalledOnce()
})

test("deleting the account hands over what the user chose, by the newest list", async () => {
  const mia = { userId: "mia", username: "mia", email: "mia@lab.org" }
  const shared = { hasOtherMembers: true, otherMembers: [mia] }
  // Only the workspace's id varies, so the final request shows which of two fetched lists it was
  // built from.
  const impact = (workspaceId: string) => ({
    workspaces: [{ workspaceId, name: "Lab", ...shared }],
    projects: [
      { projectId: "p1", name: "Wine", ...shared },
      { projectId: "p2", name: "Own", hasOtherMembers: false, otherMembers: [] },
    ],
  })
  server.answer({
    "GET /api/auth/account/deletion-impact": impact("w0"),
    "POST /api/auth/account/delete": {},
  })
  render(dialog())
  await openTab("Security")
  const choose = async () => {
    await click("Delete Account")
    await userEvent.selectOptions(await screen.findByLabelText("Workspace: Lab"), "mia")
  }
  await choose()
  // Leaves with mia chosen for w0. The next list has w1 instead, and w0 must not turn up in the
  // request.
  await click("Cancel")
  server.answer({ "GET /api/auth/account/deletion-impact": impact("w1") })
  await choose()
  // Only p2 carries this badge, as it has no other members; a second match would make the query
  // fail.
  await screen.findByText("Will be deleted")
  await click("Continue")
  // The section behind has a button with the same name, so the search is limited to the question.
  const question = within(screen.getByRole("alertdialog"))
  await userEvent.click(question.getByRole("button", { name: "Delete Account" }))
  await waitFor(() => expect(onLogout).toHaveBeenCalledOnce())
  // p1 was left on its delete option and p2 has nobody to go to, so w1 is the only entry.
  expect(server.bodyOf("POST /api/auth/account/delete")).toEqual({
    resolutions: [{ type: "workspace", id: "w1", action: "TRANSFER", transferToUserId: "mia" }],
  })
})

test("two requests at once leave the way out of an ended session as it was", async () => {
  const signOut = vi.fn()
  apiClient.setUnauthorizedCallback(signOut)
  // Collects the resolve functions, so the test decides when each request ends.
  const finish: (() => void)[] = []
  const request = () => new Promise<void>(resolve => finish.push(resolve))
  const first = keepSessionOn401("change-password", request)
  const second = keepSessionOn401("delete-account", request)
  finish[0]?.()
  await first
  // The first request is done but the second still runs, so the silent handler must still be in
  // place.
  apiClient.onUnauthorized?.()
  expect(signOut).not.toHaveBeenCalled()
  finish[1]?.()
  await second
  // The handler comes back only with the end of the last request. Had the second call saved one
  // too, it would have kept the first call's silent handler and put that back.
  expect(apiClient.onUnauthorized).toBe(signOut)
})
