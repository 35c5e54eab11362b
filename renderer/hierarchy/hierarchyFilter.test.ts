/*
 * Checks the tree search on one small class tree, five levels deep along Pizza, with Drink as a
 * branch that mostly does not match. Results are flattened to a string by outline, so each
 * expectation shows at a glance which nodes were kept.
 */
import { expect, test } from "vitest"
import type { ClassItem } from "../ontology/classItem.ts"
import { findInTree, matchesText } from "./hierarchyFilter.ts"

const idOf = (label: string) => `http://x.org/p#${label}`
const node = (label: string, ...children: ClassItem[]): ClassItem => ({
  id: idOf(label),
  label,
  children,
  hasChildren: children.length > 0,
})

const tree = [node("Thing", node("Food", node("Pizza", node("Margherita", node("Small")))), node("Drink"))]

/**
 * A node without children is written as its bare label, so a cut node looks like a leaf here;
 * hasChildren needs its own check.
 */
const outline = (nodes: readonly { label: string; children?: readonly ClassItem[] }[]): string =>
  nodes.map(({ label, children }) => (children?.length ? `${label}(${outline(children)})` : label)).join(" ")

const find = (query: string, depth?: number) => findInTree(tree, matchesText(query), depth)

// "p#drink" contains a # and is therefore compared with the whole IRI, while "x.org" has no such
// sign and meets only labels and local names.
test.each([
  ["a match with all below it", "pizza", 5, "Thing(Food(Pizza(Margherita(Small))))"],
  ["a match cut below", "PIZZA", 1, "Thing(Food(Pizza(Margherita)))"],
  ["a match alone", "Pizza", 0, "Thing(Food(Pizza))"],
  ["a match far below another", "a", 0, "Thing(Food(Pizza(Margherita(Small))))"],
  ["what matches by its IRI", "p#drink", 5, "Thing(Drink)"],
  ["nothing for what all IRIs have in common", "x.org", 5, ""],
])("shows %s", (_, query, depth, shown) => {
  expect(outline(find(query, depth).tree)).toBe(shown)
})

test("an id is found as people write it", () => {
  expect(matchesText("wine:12")({ id: idOf("WINE_12"), label: "Merlot" })).toBe(true)
})

test("a cut match keeps its expander, and what stays whole is not copied", () => {
  const food = (depth: number) => find("food", depth).tree[0]?.children?.[0]
  expect(food(0)).toMatchObject({ label: "Food", children: [], hasChildren: true })
  // Only three levels lie below Food, so depth 5 cuts nothing and toBe can demand the very same
  // object.
  expect(food(5)).toBe(tree[0]?.children?.[0])
})

// At depth 0 an opened node still reaches one level down: Pizza keeps Margherita, which is opened
// too and keeps Small.
test("what the user opens below a match is never cut away", () => {
  const opened = new Set([idOf("Pizza"), idOf("Margherita")])
  const { tree: shown } = findInTree(tree, matchesText("pizza"), 0, id => opened.has(id))
  expect(outline(shown)).toBe("Thing(Food(Pizza(Margherita(Small))))")
})

// At depth 0 Pizza keeps no children and so is no parent; at depth 1 it keeps Margherita and joins
// the set.
test("a match lies open as far as the depth goes", () => {
  const open = (depth: number) => new Set(find("pizza", depth).parents)
  expect(open(0)).toEqual(new Set(["Food", "Thing"].map(idOf)))
  expect(open(1)).toEqual(new Set(["Pizza", "Food", "Thing"].map(idOf)))
  expect(find("pizza").above).toEqual(open(0))
})
