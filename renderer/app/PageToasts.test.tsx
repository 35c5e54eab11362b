/*
 * Checks how long notices stay, which of them replace each other and which are left out, by
 * calling notificationService as the application does and reading the page by role. Errors are
 * found as alerts, the others as status.
 */
import { act, render, screen } from "@testing-library/react"
import { afterEach, expect, test, vi } from "vitest"
import { type NotificationRequest, notificationService } from "../core/notificationService.ts"
import { PageToasts } from "./PageToasts.tsx"

// A test that fails midway would otherwise leave its fake clock to the next.
afterEach(() => vi.useRealTimers())

test("a notice appears for its time", () => {
  vi.useFakeTimers()
  render(<PageToasts />)
  act(() => notificationService.error("pizza.owl was not uploaded", "The workspace is full"))
  expect(screen.getByRole("alert").textContent).toContain("The workspace is full")
  // Exactly the default duration of PageToasts, as this notice names none of its own.
  act(() => vi.advanceTimersByTime(8000))
  expect(screen.queryByRole("alert")).toBeNull()
})

test("whatever a host has caught is told in words, and what cannot be drawn takes nothing else with it", () => {
  vi.spyOn(console, "error").mockImplementation(() => {})
  render(<PageToasts />)
  act(() => {
    // The cast lets an object through where the types want text, as a host may pass on whatever it
    // caught.
    notificationService.error("Export Failed", { status: 500, message: "The disk is full" } as never)
    // React cannot draw an object as a label. This notice is expected to vanish alone, while the
    // one before it stays.
    notificationService.notify({
      title: "Two",
      message: "",
      type: "error",
      actions: [{ label: {} } as never],
    })
  })
  expect(screen.getAllByRole("alert").map(({ textContent }) => textContent)).toEqual([
    expect.stringContaining("The disk is full"),
  ])
  vi.restoreAllMocks()
})

test("what the host has told is shown only when it must not go unseen", () => {
  render(<PageToasts />)
  // The last argument says that the host has already shown the notice.
  const tell = (title: string, more: Partial<NotificationRequest>) =>
    notificationService.showInPage({ title, message: "", type: "info", ...more }, true)
  act(() => {
    tell("Undo", { type: "success" })
    tell("Save Failed", { type: "error" })
    // This promise never settles, so the notice counts as work still under way.
    tell("Saving…", { during: new Promise(() => {}) })
  })
  const shown = [...screen.getAllByRole("alert"), ...screen.getAllByRole("status")]
  expect(shown.map(({ textContent }) => textContent)).toEqual([
    expect.stringContaining("Save Failed"),
    expect.stringContaining("Saving…"),
  ])
})

test("a notice of work that is under way stays until that has ended", async () => {
  let fail = () => {}
  // The executor runs at once, so fail is already the rejecting function when the next lines use
  // it.
  const during = new Promise((_, reject) => {
    fail = () => reject(new Error("refused"))
  })
  vi.useFakeTimers()
  render(<PageToasts />)
  act(() => notificationService.notify({ title: "Saving…", message: "", type: "info", during }))
  // A minute is far beyond the default of eight seconds, so only the promise can be what holds the
  // notice.
  act(() => vi.advanceTimersByTime(60_000))
  expect(screen.getByRole("status").textContent).toContain("Saving…")
  // The asynchronous act also waits for the promise's handlers, which take the notice away.
  await act(async () => fail())
  expect(screen.queryByRole("status")).toBeNull()
})

test("what has been overtaken or is said again goes, and no failure goes for it", () => {
  render(<PageToasts />)
  // "Axiom Added" replaces "Prefix Added" and the Wine notice replaces the Tea one, each within
  // its own type. The error between them has another type and remains.
  act(() => {
    notificationService.success("Prefix Added", "Prefix added successfully.")
    notificationService.error("Import Failed", "The file does not exist.")
    notificationService.success("Axiom Added", "General class axiom added successfully.")
    notificationService.info("Notice", "Class Tea created successfully!")
    notificationService.info("Notice", "Class Wine created successfully!")
  })
  expect(screen.getByRole("alert").textContent).toContain("Import Failed")
  expect(screen.getAllByRole("status").map(({ textContent }) => textContent)).toEqual([
    expect.stringContaining("Axiom Added"),
    expect.stringContaining("Class Wine created"),
  ])
})
