/*
 * Runs the builder of example queries on an empty ontology and on a small one, comparing group
 * titles and one expression.
 */
import { expect, test } from "vitest"
import { buildExampleDlQueries } from "./buildExampleDlQueries.ts"

const owl = "http://www.w3.org/2002/07/owl#"

// With no classes, Thing fills both places. In the second case owl:Thing is passed over, and Cone
// overtakes Ice cream because it needs no quotes.
test.each([
  [[], [], ["Basic Class Queries", "Complex Expressions"], "Thing or Thing"],
  [
    [
      { id: `${owl}Thing`, label: "owl:Thing" },
      { id: "a", label: "Ice cream" },
      { id: "b", label: "Cone" },
    ],
    [{ id: "p", label: "price" }],
    ["Basic Class Queries", "Existential Restrictions (some)", "Complex Expressions"],
    "Cone or 'Ice cream'",
  ],
])(
  "examples are about different classes, and names that need no quotes come first",
  (classes, dataProperties, titles, union) => {
    const groups = buildExampleDlQueries(classes, [], dataProperties)
    expect(groups.map(({ title }) => title)).toEqual(titles)
    // The second query of the first group is the union, which shows both chosen names and their
    // order.
    expect(groups[0]?.queries[1]?.expression).toBe(union)
  },
)
