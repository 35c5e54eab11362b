/*
 * Checks the zoom keys and the rows of the context menu through the two functions that decide
 * them, without a window.
 */
import { expect, test } from "vitest"
import { textMenu, zoomLevelAfter } from "./likeABrowser.ts"

test.each([
  ["Control++", 1],
  ["Control+=", 1],
  ["Control+-", -1],
  ["Control+0", 0],
  ["Control+Alt+0", undefined],
  ["Control+a", undefined],
  ["+", undefined],
])("%s leads to zoom level %s", (keys, level) => {
  // The last character is the key. That holds for “Control++” too, where splitting at the plus
  // sign would leave an empty key.
  const press = { key: keys.at(-1) ?? "", control: keys.includes("Control"), alt: keys.includes("Alt") }
  expect(zoomLevelAfter({ type: "keyDown", ...press }, 0)).toBe(level)
  expect(zoomLevelAfter({ type: "keyUp", ...press }, 0)).toBeUndefined()
})

test("a text field offers what can be done there; other places only to copy what is selected", () => {
  const can = { canUndo: false, canRedo: false, canCut: false, canCopy: false, canPaste: true }
  // Only pasting and selecting all are possible here, so two rows stay enabled; the separator has
  // no enabled field and drops out.
  const editFlags = { ...can, canDelete: false, canSelectAll: true, canEditRichly: false }
  const rows = textMenu({ isEditable: true, selectionText: "", editFlags })
  expect(rows.flatMap(({ role, enabled }) => (enabled ? [role] : []))).toEqual(["paste", "selectAll"])
  expect(textMenu({ isEditable: false, selectionText: "wine", editFlags })).toEqual([{ role: "copy" }])
  expect(textMenu({ isEditable: false, selectionText: "", editFlags })).toEqual([])
})
