/*
 * Checks which key presses count as undo or redo, with each combination written as text and split
 * into the fields of a key event.
 */
import { expect, test } from "vitest"
import { undoRedoKind } from "./UndoShortcut.ts"

test.each([
  ["Control+z", "undo"],
  ["Meta+Z", "undo"],
  ["Control+Shift+Z", "redo"],
  ["Control+y", "redo"],
  ["Control+Shift+Y", undefined],
  ["Control+Alt+z", undefined],
  ["z", undefined],
  ["Control+a", undefined],
])("%s: %s", (keys, kind) => {
  const parts = keys.split("+")
  const press = {
    key: parts.at(-1) ?? "",
    control: parts.includes("Control"),
    meta: parts.includes("Meta"),
    shift: parts.includes("Shift"),
    alt: parts.includes("Alt"),
  }
  expect(undoRedoKind({ type: "keyDown", ...press })).toBe(kind)
  // Letting go of the same keys must give nothing, or one stroke would count twice.
  expect(undoRedoKind({ type: "keyUp", ...press })).toBeUndefined()
})
