/*
 * Tests the settings panel as a user meets it, against a test server that records requests and
 * whose answers can be swapped midway. Each test opens the page, works the fields, and then checks
 * what was sent as well as what is on the screen.
 */
import { render, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { inBrowser, refuse, type TestServer, testServer } from "../testServer.ts"
import { AdminSettingsPanel } from "./AdminSettingsPanel.tsx"

/**
 * These strings are both the keys for the server's answers and the entries that `saves` looks for
 * among the recorded requests.
 */
const load = "GET /api/admin/settings"
const save = "PATCH /api/admin/settings/maintenance"

let server: TestServer

/**
 * With the schedule on, a start time and no daily window, the panel opens on the time range, which
 * is why a test can wait for "Start".
 */
const settings = {
  maintenanceModeEnabled: false,
  maintenanceMessage: "Back soon",
  maintenanceAllowedDomains: ["lab.org"],
  maintenanceAllowedEmails: ["a@x.org", "b@x.org"],
  maintenanceScheduleEnabled: true,
  maintenanceStartTime: "2027-01-31T09:00",
  maintenanceDailyEnabled: false,
}

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {})
  inBrowser({ isAdmin: true })
  // A new server for each test lets `saves` count from zero.
  server = testServer({ [load]: settings, [save]: settings })
})

afterEach(() => vi.restoreAllMocks())

/**
 * Without `onLogout` the page leaves out the account button, which would read the signed-in user.
 */
const open = () => render(<AdminSettingsPanel isOpen pageMode />)
const saves = () => server.requests.filter(request => request === save).length
/**
 * `findByRole` waits for the button, so a click may directly follow `open`.
 */
const click = async (name: string) => userEvent.click(await screen.findByRole("button", { name }))

test("nothing can be saved before the settings were read", async () => {
  // The refusal has to be in place before `open`, because the panel loads as soon as it is
  // mounted.
  server.answer({ [load]: refuse(500, "Broken") })
  open()
  await screen.findByText("Broken")
  expect(screen.getByRole("switch")).toHaveProperty("disabled", true)
  await userEvent.type(screen.getByPlaceholderText("example.org"), "x.org{Enter}")
  expect(saves()).toBe(0)
  server.answer({ [load]: settings })
  await click("Retry")
  await screen.findByText("@lab.org")
})

test("going through the fields saves nothing; a date ends the other schedules", async () => {
  open()
  await screen.findByLabelText("Start")
  // Tabbing enters and leaves the fields without changing them, which must not count as an edit.
  for (let step = 0; step < 20; step++) await userEvent.tab()
  expect(saves()).toBe(0)
  await userEvent.click(screen.getByRole("tab", { name: "All day" }))
  const date = screen.getByLabelText("Maintenance date")
  await userEvent.type(date, "2027-02-01")
  await userEvent.tab()
  await waitFor(() => expect(saves()).toBe(1))
  // The request uses shorter names than the settings, and the cleared times arrive as null. Left
  // undefined, they would drop out of the JSON and the server could not tell that they were
  // removed.
  expect(server.bodyOf(save)).toMatchObject({ allDayDate: "2027-02-01", startTime: null, endTime: null })
})

test("saves build on each other, and an emptied message is sent", async () => {
  open()
  await click("Remove a@x.org")
  await click("Remove b@x.org")
  // Arrays are compared whole even by `toMatchObject`, so this passes only if the second removal
  // was built on the first.
  await waitFor(() => expect(server.bodyOf(save)).toMatchObject({ allowedEmails: [] }))
  await userEvent.clear(screen.getByDisplayValue("Back soon"))
  await userEvent.tab()
  await waitFor(() => expect(server.bodyOf(save)).toMatchObject({ message: "" }))
})

test("a domain is kept in its plain form; one that was refused stays in its field", async () => {
  open()
  const field = await screen.findByPlaceholderText("example.org")
  server.answer({ [save]: refuse(400, "No such domain") })
  await userEvent.type(field, "@Example.ORG{Enter}")
  await screen.findByText("No such domain")
  expect(field).toHaveProperty("value", "@Example.ORG")
  server.answer({ [save]: settings })
  // Only Enter is added: the text is still there from the refused attempt and is submitted again.
  await userEvent.type(field, "{Enter}")
  await screen.findByText("@example.org")
  expect(server.bodyOf(save)).toMatchObject({ allowedDomains: ["lab.org", "example.org"] })
  expect(field).toHaveProperty("value", "")
})
