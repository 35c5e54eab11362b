/*
 * Checks that header prefixes and annotations come out in one form, whatever shape they arrive in.
 */
import { expect, test } from "vitest"
import { normalizeAnnotationValues, normalizePrefixes } from "./headerLists.ts"

test("prefixes are the same from a list and from a map", () => {
  const normalized = [
    { prefix: "ex:", namespace: "http://x.org/" },
    { prefix: ":", namespace: "http://y.org/" },
  ]
  // The entries use different field names on purpose, and an empty prefix has to become a lone
  // colon.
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
