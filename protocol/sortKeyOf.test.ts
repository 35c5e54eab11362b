/*
 * Checks that comparing the keys of `sortKeyOf` with plain `<` and `>` brings each list back into
 * the order in which it is written here.
 */
import { expect, test } from "vitest"
import { sortKeyOf } from "./sortKeyOf.ts"

test.each([
  ["numbers", ["Race", "Race 2", "race 10", "Race 100b", "Race b", "Races"]],
  ["accents and case", ["Apfel", "Ätna", "atoll", "Œdipus", "Öl", "Straße", "Strasse 2", "Zoo"]],
  ["long numbers", ["GO:9", "GO:0000010", "GO:12345678901234567890", "GO:a"]],
])("%s stand as people read them", (_, texts) => {
  const keyed = texts.map(text => ({ text, key: sortKeyOf(text) }))
  // The sort is stable, so two texts with equal keys would stay reversed and fail.
  const inOrder = keyed
    .reverse()
    .sort((one, other) => (one.key < other.key ? -1 : one.key > other.key ? 1 : 0))
  expect(inOrder.map(({ text }) => text)).toEqual(texts)
})
