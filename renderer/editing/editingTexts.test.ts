/*
 * Compares the editor's small text helpers with fixed expectations: import messages, durations,
 * triple counts, prefixes, roles, tabs and links. Every test passes literal input straight to a
 * helper and shares no state with the others, so they can run in any order. A reworded text in a
 * helper fails here until its expected text is changed too.
 */
import { expect, test } from "vitest"
import { normalizeAnnotationValues, normalizePrefixes } from "./headerLists.ts"
import { formatEta, formatTripleCount, humanizeImportMessage, importStageMessage } from "./importMessages.ts"
import { entityTabForChange } from "./navigateToEntity.ts"
import {
  checkWorkspaceOwner,
  normalizeProjectRole,
  normalizeWorkspaceRole,
  roleCanEditProject,
  roleLabel,
} from "./roles.ts"
import { safeHref } from "./safeHref.ts"

// The `Started, ready` row pins that no space stays before the comma once the name is gone. A
// missing message reads as an empty text.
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
  // A stage without a text of its own gets a general one instead of its raw name.
  expect(importStageMessage("unheard-of")).toBe("Processing…")
})

// Both limits are inclusive: 60,000 ms is still under a minute, while one millisecond more rounds
// up to 2 minutes. Zero counts as no estimate, just like a missing value.
test.each([
  [undefined, null],
  [0, null],
  [60_000, "< 1 min"],
  [60_001, "~2 min"],
  [900_000, "~15 min"],
  [900_001, "15+ min"],
])("%s ms are %s", (milliseconds, text) => expect(formatEta(milliseconds)).toBe(text))

test("large numbers of triples are short", () => {
  // 1,240,000 is 1.24 million, cut to one decimal.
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
  // A key that already ends in a colon gets no second one.
  expect(normalizePrefixes({ "ex:": "http://x.org/", "": "http://y.org/" })).toEqual(normalized)
  expect(
    normalizeAnnotationValues([{ property: "P", value: "v" }, { property: "P" }, { value: "v" }]),
  ).toEqual([{ propertyIri: "P", property: "P", value: "v" }])
})

test("roles come in any writing and add up", () => {
  expect([" admin ", "Guest", undefined].map(roleLabel)).toEqual(["Editor", "Guest", ""])
  // Workspaces and projects have separate sets of roles, so a name foreign to its set gives null.
  expect([normalizeWorkspaceRole("editor"), normalizeProjectRole("member")]).toEqual([null, null])
  expect(roleCanEditProject("VIEWER", "ADMIN")).toBe(true)
  // The token's role counts only until the team is loaded.
  expect(checkWorkspaceOwner({ teamLoaded: false, tokenRole: "owner" })).toBe(true)
  expect(checkWorkspaceOwner({ teamLoaded: true, tokenRole: "owner" })).toBe(false)
})

test("entities open in the tab of their kind", () => {
  // `DatatypeProperty` also contains `datatype`, so the longer word has to be matched first.
  expect(
    ["DatatypeProperty", "Datatype", "object_property", undefined].map(type => entityTabForChange(type)),
  ).toEqual(["DataProperties", "Datatypes", "ObjectProperties", "Classes"])
})

test.each([
  [" https://x.org/a ", "https://x.org/a"],
  ["mailto:a@x.org", "mailto:a@x.org"],
  ["javascript:alert(1)", "#"],
  ["data:text/html,x", "#"],
  ["/relative", "#"],
  [undefined, "#"],
])("a link to %s leads to %s", (value, href) => expect(safeHref(value)).toBe(href))
