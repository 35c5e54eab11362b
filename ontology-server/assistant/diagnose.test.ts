/*
 * Tests that a warning gives the line where an undeclared name stands.
 */
import { expect, test } from "vitest"
import { diagnose } from "./diagnose.ts"

test("a name that is not declared is warned of where it stands as a word of its own", async () => {
  const text = `@prefix : <http://example.org/a#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://example.org/a> a owl:Ontology .
:A a owl:Class .
:A rdfs:subClassOf :C .
`
  expect(await diagnose({ bytes: Buffer.from(text), format: "turtle" }, () => false)).toEqual([
    "WARNING: line 6: <http://example.org/a#C> is used, but not declared in this text.",
  ])
})
