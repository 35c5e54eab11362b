/*
 * Takes one screen through a failed load and a second try, then has the preloading fetch those
 * that were never rendered. The number of calls to each loader shows what was kept.
 */
import { fireEvent, render, screen } from "@testing-library/react"
import { Suspense } from "react"
import { expect, test, vi } from "vitest"
import { ErrorBoundary } from "./ErrorBoundary.tsx"
import { preloadScreens, screenOnDemand } from "./screenOnDemand.tsx"

test("a screen that could not be loaded comes at the next try, and the others without being opened", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {})
  const loadFirst = vi.fn(async () => () => "First")
  loadFirst.mockRejectedValueOnce(new Error("No network"))
  const First = screenOnDemand(loadFirst)
  const loadSecond = vi.fn(async () => () => "Second")
  screenOnDemand(loadSecond)
  render(
    <ErrorBoundary>
      <Suspense>
        <First />
      </Suspense>
    </ErrorBoundary>,
  )
  await screen.findByText("No network")
  // The failed lazy component is replaced 1000 ms after the failure, so a click before that would
  // only show the same error again.
  await new Promise(resolve => setTimeout(resolve, 1100))
  fireEvent.click(screen.getByRole("button", { name: "Try Again" }))
  await screen.findByText("First")

  loadSecond.mockRejectedValueOnce(new Error("No network"))
  const third = vi.fn(async () => () => "Third")
  screenOnDemand(third)
  await preloadScreens()
  await preloadScreens()
  // First was refused once, loaded on the retry and then kept. Second was refused in the first
  // pass and loaded in the next. Third was kept after one call.
  expect([loadFirst, loadSecond, third].map(load => load.mock.calls.length)).toEqual([2, 2, 1])
})
