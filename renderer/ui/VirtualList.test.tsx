/*
 * Checks that `VirtualList` keeps the row with the focused input while its index changes, and
 * drops it with its item.
 */
import { render, screen } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { VirtualList } from "./VirtualList.tsx"

test("a row in which somebody types stays where others come and go, and goes with its item", () => {
  vi.spyOn(Element.prototype, "clientHeight", "get").mockReturnValue(100)
  const draw = (items: readonly string[]) => (
    <VirtualList
      items={items}
      rowHeight={20}
      overscan={0}
      itemKey={item => item}
      renderItem={item => <input aria-label={item} defaultValue={item} />}
    />
  )
  const items = Array.from({ length: 40 }, (_, index) => `row ${index}`)
  const { rerender } = render(draw(items))
  const typed = screen.getByRole("textbox", { name: "row 4" })
  typed.focus()

  // Thirty items in front move "row 4" from index 4 to 34, from 80 to 680 pixels, while the list
  // stays at the top.
  const others = Array.from({ length: 30 }, (_, index) => `new ${index}`)
  rerender(draw([...others, ...items]))
  expect(document.activeElement).toBe(typed)
  rerender(draw(items.slice(0, 2)))
  expect(screen.getAllByRole("textbox").map(({ ariaLabel }) => ariaLabel)).toEqual(["row 0", "row 1"])
})
