/*
 * Checks the sentence built for two skipped imports: one lacks edit rights and has a name and
 * owner, the other failed and shows only its project id.
 */
import { expect, test } from "vitest"
import { describeSkippedImports } from "./importUpdates.ts"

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
