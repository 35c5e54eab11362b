/*
 * Checks that an entity's kind, in several spellings or missing, picks the expected editor tab.
 */
import { expect, test } from "vitest"
import { entityTabForChange } from "./navigateToEntity.ts"

test("entities open in the tab of their kind", () => {
  expect(
    ["DatatypeProperty", "Datatype", "object_property", undefined].map(type => entityTabForChange(type)),
  ).toEqual(["DataProperties", "Datatypes", "ObjectProperties", "Classes"])
})
