/*
 * Checks how flat property lists become trees: where a property stands, how circles are broken,
 * and how built-in annotation properties merge with the server's. Trees are compared as short
 * texts written by outline.
 */
import { expect, test } from "vitest"
import { rdfsComment, rdfsLabel } from "./annotationMap.ts"
import type { PropertyItem } from "./propertyItem.ts"
import { buildAnnotationProperties, buildPropertyHierarchies } from "./propertyTree.ts"

const property = (id: string, ...superProperties: string[]): PropertyItem => ({
  id,
  label: id,
  type: "ObjectProperty",
  superProperties,
})

/**
 * Children stand in brackets behind their parent, so "a(b) b" shows b both under a and at the top.
 */
const outline = (nodes: readonly PropertyItem[] = []): string =>
  nodes.map(({ id, children }) => (children?.length ? `${id}(${outline(children)})` : id)).join(" ")

const top = "http://www.w3.org/2002/07/owl#topObjectProperty"

// List order decides where a circle breaks. In "b(a)", a comes first and goes under b; b may then
// not go under a, its own descendant, and is left at the top.
test.each([
  ["under its super-property", [property("a"), property("b", "a")], "a(b)"],
  ["under each of two", [property("a"), property("b"), property("c", "a", "b")], "a(c) b(c)"],
  ["at the top without a known one", [property("a", "elsewhere")], "a"],
  ["at the top when that is stated", [property("a"), property("b", "a", top)], "a(b) b"],
  ["once in a circle", [property("a", "b"), property("b", "a")], "b(a)"],
  ["at the top when it names itself", [property("a", "a")], "a"],
  ["in a longer circle", [property("a", "c"), property("b", "a"), property("c", "b")], "c(a(b))"],
])("a property stands %s", (_, data, expected) => {
  const { objectPropertyHierarchy } = buildPropertyHierarchies({ data })
  expect(outline(objectPropertyHierarchy[0]?.children)).toBe(expected)
})

test("the annotation properties begin with the eleven built-in ones, with what the server knows of them", () => {
  const { annotationProperties, annotationPropertyHierarchy } = buildAnnotationProperties([
    { iri: "http://x.org/note" },
    { id: rdfsLabel, label: "name", description: "What it is called" },
    { id: rdfsComment, label: "comment" },
  ])
  // Eleven built-in ones and the note; the two sent rdfs records merge into theirs.
  expect(annotationProperties).toHaveLength(12)
  // The sent "comment" is just the local name, so the prefixed label wins; "name" below says more
  // and stays.
  expect(annotationProperties[7]).toMatchObject({ id: rdfsComment, label: "rdfs:comment" })
  expect(annotationProperties[9]).toMatchObject({
    id: rdfsLabel,
    label: "name",
    annotations: { [rdfsLabel]: "name" },
  })
  expect(annotationProperties[11]).toMatchObject({ id: "http://x.org/note", label: "note" })
  expect(annotationPropertyHierarchy).toHaveLength(12)
})
