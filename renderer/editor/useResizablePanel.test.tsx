/*
 * Drags a small panel by its edge and checks that its width follows the pointer between 280 and
 * 800 pixels.
 */
import { fireEvent, render, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { useResizablePanel } from "./useResizablePanel.ts"

function Panel() {
  const { width, panelRef, onDragStart } = useResizablePanel(420, 280, 800)
  return (
    <div ref={panelRef} style={{ width }}>
      <button type="button" onMouseDown={onDragStart}>
        edge
      </button>
    </div>
  )
}

test.each([
  [100, 280],
  [500, 500],
  [900, 800],
])("dragged to %i pixels from the window's edge the panel is %i wide", (distance, width) => {
  render(<Panel />)
  const edge = screen.getByText("edge")
  const position = { clientX: window.innerWidth - distance }
  // A move before the button is down must leave the starting 420.
  fireEvent.mouseMove(window, position)
  expect(edge.parentElement?.style.width).toBe("420px")
  fireEvent.mouseDown(edge)
  fireEvent.mouseMove(window, position)
  fireEvent.mouseUp(window)
  expect(edge.parentElement?.style.width).toBe(`${width}px`)
  // Letting go must also take back the cursor that the drag set on the body.
  expect(document.body.style.cursor).toBe("")
})
