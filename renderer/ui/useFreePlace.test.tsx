/*
 * Covers the lower right of the window with something that takes clicks, and checks that a new
 * notice moves left along the bottom.
 */
import { render, screen } from "@testing-library/react"
import { afterEach, expect, test, vi } from "vitest"
import { ToastStack } from "./ToastStack.tsx"

afterEach(() => vi.restoreAllMocks())

test.each([
  ["the buttons", () => document.createElement("button")],
  [
    "notices of others",
    () => {
      render(<ToastStack toasts={[{ id: "1", tone: "error", message: "Lost" }]} onDismiss={() => {}} />)
      return screen.getByRole("alert")
    },
  ],
])("a notice stands beside %s, not on them", (_, place) => {
  const there = place()
  // Every point right of 600 and below 700 hits the element; all others hit nothing.
  vi.spyOn(document, "elementFromPoint").mockImplementation((x, y) => (x > 600 && y > 700 ? there : null))
  vi.spyOn(Element.prototype, "getBoundingClientRect").mockReturnValue(new DOMRect(0, 0, 320, 50))
  render(<ToastStack toasts={[{ id: "1", tone: "info", message: "Saved" }]} onDismiss={() => {}} />)
  const { left, top } = screen.getByRole("status").parentElement!.style
  expect(Number.parseFloat(left) + 320).toBeLessThanOrEqual(600)
  // The top is still that of the lowest row, 16 pixels from the edge, so the notice went sideways
  // and not up.
  expect(Number.parseFloat(top)).toBe(window.innerHeight - 50 - 16)
})
