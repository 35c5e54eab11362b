import { expect, test } from "vitest"
import { lineNaming } from "./lineNaming.ts"
import { SourceText } from "./SourceText.ts"

test("an entity is found where its name stands as a word of its own", () => {
  const source = new SourceText(":A a owl:Class .\n:C-2 a owl:Class .\n:C a owl:Class .\n")
  expect(lineNaming(source, "http://example.org/a#C")).toBe(3)
  // A digit follows in ":C-2", so the plain search finds this one.
  expect(lineNaming(source, "http://example.org/a#C-")).toBe(2)
  expect(lineNaming(source, "http://example.org/a#Missing")).toBe(1)
})
