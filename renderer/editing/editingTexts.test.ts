import { expect, test, vi } from "vitest"
import { createEditDebounce } from "./createEditDebounce.ts"
import { normalizeAnnotationValues, normalizePrefixes } from "./headerLists.ts"
import { formatEta, formatTripleCount, humanizeImportMessage, importStageMessage } from "./importMessages.ts"
import { describeSkippedImports } from "./importUpdates.ts"
import { entityTabForChange } from "./navigateToEntity.ts"
import {
  checkWorkspaceOwner,
  normalizeProjectRole,
  normalizeWorkspaceRole,
  roleCanEditProject,
  roleLabel,
} from "./roles.ts"
import { safeHref } from "./safeHref.ts"
import { explainUndoConflict } from "./undo/undoTexts.ts"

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

test("an import without words tells its stage", () => {
  expect(importStageMessage("parsing", " Fuseki ")).toBe("Parsing ontology file…")
  expect(importStageMessage("unheard-of")).toBe("Processing…")
})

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

test("prefixes are the same from a list and from a map", () => {
  const normalized = [
    { prefix: "ex:", namespace: "http://x.org/" },
    { prefix: ":", namespace: "http://y.org/" },
  ]
  expect(
    normalizePrefixes([
      { p: "ex", uri: "http://x.org/" },
      { prefix: "", iri: "http://y.org/" },
    ]),
  ).toEqual(normalized)
  expect(normalizePrefixes({ "ex:": "http://x.org/", "": "http://y.org/" })).toEqual(normalized)
  expect(
    normalizeAnnotationValues([{ property: "P", value: "v" }, { property: "P" }, { value: "v" }]),
  ).toEqual([{ propertyIri: "P", property: "P", value: "v" }])
})

test("roles come in any writing and add up", () => {
  expect([" admin ", "Guest", undefined].map(roleLabel)).toEqual(["Editor", "Guest", ""])
  expect([normalizeWorkspaceRole("editor"), normalizeProjectRole("member")]).toEqual([null, null])
  expect(roleCanEditProject("VIEWER", "ADMIN")).toBe(true)
  expect(checkWorkspaceOwner({ teamLoaded: false, tokenRole: "owner" })).toBe(true)
  expect(checkWorkspaceOwner({ teamLoaded: true, tokenRole: "owner" })).toBe(false)
})

test("imports that were left alone are told with their reasons", () => {
  expect(
    describeSkippedImports([
      { name: "Wine", projectId: "1", owner: "Ana", reason: "No edit rights" },
      { projectId: "2", reason: "Disk full" },
    ]),
  ).toBe(
    "2 ontologies still import the old IRI and were not updated because you can't edit some of them and the update failed for the others: Wine (owner: Ana), 2. Ask the owner to update the import.",
  )
})

test("entities open in the tab of their kind", () => {
  expect(
    ["DatatypeProperty", "Datatype", "object_property", undefined].map(type => entityTabForChange(type)),
  ).toEqual(["DataProperties", "Datatypes", "ObjectProperties", "Classes"])
})

test("a refused undo keeps the server's own words", () => {
  expect(explainUndoConflict("Soup was created again")).toBe(
    "It was created again after this edit. (Soup was created again)",
  )
  expect(explainUndoConflict("Disk full")).toBe("Disk full")
})

test("a debounced run waits for the end of a series, but not for ever", () => {
  vi.useFakeTimers()
  const run = vi.fn()
  const debounce = createEditDebounce(run)
  debounce.noteEdit()
  vi.advanceTimersByTime(2_000)
  expect(run).toHaveBeenCalledTimes(1)
  debounce.noteEdit()
  vi.advanceTimersByTime(4_999)
  expect(debounce.isPending()).toBe(true)
  for (let edit = 0; edit < 5; edit++) {
    debounce.noteEdit()
    vi.advanceTimersByTime(3_000)
  }
  expect(run).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(2)
  expect(run).toHaveBeenCalledTimes(2)
  debounce.noteEdit()
  debounce.cancel()
  vi.advanceTimersByTime(20_000)
  expect(run).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})

test.each([
  [" https://x.org/a ", "https://x.org/a"],
  ["mailto:a@x.org", "mailto:a@x.org"],
  ["javascript:alert(1)", "#"],
  ["data:text/html,x", "#"],
  ["/relative", "#"],
  [undefined, "#"],
])("a link to %s leads to %s", (value, href) => expect(safeHref(value)).toBe(href))
