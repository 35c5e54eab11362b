/*
 * Checks that the error page can be left by "Try Again", and that it is not drawn where
 * `onFailure` is given.
 */
import { render, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { expect, test, vi } from "vitest"
import { ErrorBoundary } from "./ErrorBoundary.tsx"

/**
 * What `Screen` throws the next time it is drawn, or null to let it succeed. Set it before the
 * render or click that draws it.
 */
let failure: Error | null

function Screen() {
  if (failure) throw failure
  return <p>Classes</p>
}

test("a screen that failed once can be used again", async () => {
  // React and the boundary both log a caught error, which would fill the test output.
  vi.spyOn(console, "error").mockImplementation(() => {})
  failure = new Error("No such class")
  render(
    <ErrorBoundary>
      <Screen />
    </ErrorBoundary>,
  )
  expect(screen.getByText("No such class")).toBeTruthy()
  expect(screen.getByText(/at Screen/)).toBeTruthy()

  // The retry fails anew, so the boundary has to catch a second time; an empty message falls back
  // to "Unknown error".
  failure = new Error("")
  await userEvent.click(screen.getByRole("button", { name: "Try Again" }))
  expect(screen.getByText("Unknown error")).toBeTruthy()

  failure = null
  await userEvent.click(screen.getByRole("button", { name: "Try Again" }))
  expect(screen.getByText("Classes")).toBeTruthy()
})

test("whoever is told of a failure deals with it", () => {
  vi.spyOn(console, "error").mockImplementation(() => {})
  failure = new Error("No such class")
  const onFailure = vi.fn()
  render(
    <ErrorBoundary onFailure={onFailure}>
      <Screen />
    </ErrorBoundary>,
  )
  expect([onFailure.mock.calls.length, document.body.textContent]).toEqual([1, ""])
})
