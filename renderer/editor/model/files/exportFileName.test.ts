/*
 * Checks that only the last ending gives way, and that a name without one gains it.
 */
import { expect, test } from "vitest"
import { exportFileName } from "./exportFileName.ts"

test("an export takes the ontology's name and its own ending", () => {
  expect(exportFileName("my.ontology.owl", "ttl")).toBe("my.ontology.ttl")
  expect(exportFileName("p--f", "obo")).toBe("p--f.obo")
})
