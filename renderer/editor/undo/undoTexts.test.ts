/*
 * Checks that a known refusal is explained with the server's message kept, and an unknown one
 * passes unchanged.
 */
import { expect, test } from "vitest"
import { explainUndoConflict } from "./undoTexts.ts"

test("a refused undo keeps the server's own words", () => {
  expect(explainUndoConflict("Soup was created again")).toBe(
    "It was created again after this edit. (Soup was created again)",
  )
  expect(explainUndoConflict("Disk full")).toBe("Disk full")
})
