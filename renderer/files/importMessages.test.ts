/*
 * The tables here fix the exact wording users read, including the tidying of spaces and the edges
 * of each time range.
 */
import { expect, test } from "vitest"
import { formatEta, formatTripleCount, humanizeImportMessage, importStageMessage } from "./importMessages.ts"

// Patterns ignore case but replacements keep their own, hence the small "imported" at the start of
// a sentence.
test.each([
  ["Loading triples into Fuseki…", "Loading ontology data…"],
  [
    "Loading data into GraphDB (this may take several minutes for large files)...",
    "Loading ontology data (large files may take several minutes)…",
  ],
  ["Connection to GraphDB lost at line 3. Try again.", "Connection lost during import. Try again."],
  ["Writing to GraphDB.", "Writing to storage."],
  ["Started Fuseki , ready", "Started, ready"],
  ["Imported into GraphDB from the triple store", "imported from the ontology"],
  [undefined, ""],
])("the import message %s reads %s", (message, text) => expect(humanizeImportMessage(message)).toBe(text))

// A message that is empty once the engine's name is gone counts as no message, so the stage
// decides.
test("an import without words tells its stage", () => {
  expect(importStageMessage("parsing", " Fuseki ")).toBe("Parsing ontology file…")
  expect(importStageMessage("unheard-of")).toBe("Processing…")
})

// Part of a minute counts as a whole one, so a single millisecond over moves to the next text.
test.each([
  [undefined, null],
  [0, null],
  [60_000, "< 1 min"],
  [60_001, "~2 min"],
  [900_000, "~15 min"],
  [900_001, "15+ min"],
])("%s ms are %s", (milliseconds, text) => expect(formatEta(milliseconds)).toBe(text))

test("large numbers of triples are short", () => {
  expect(formatTripleCount(1_240_000)).toBe("1.2M triples")
  expect(formatTripleCount(12)).toBe("12 triples")
})
