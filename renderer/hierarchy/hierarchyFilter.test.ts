import { expect, test } from "vitest"
import type { ClassItem } from "../entities/classItem.ts"
import { findInTree, matchesText } from "./hierarchyFilter.ts"

const node = (label: string, ...children: ClassItem[]): ClassItem => ({
  id: `http://x.org/p#${label}`,
  label,
  children,
  hasChildren: children.length > 0,
})

const tree = [node("Thing", node("Food", node("Pizza", node("Margherita", node("Small")))), node("Drink"))]

const outline = (nodes: readonly { label: string; children?: readonly ClassItem[] }[]): string =>
  nodes.map(({ label, children }) => (children?.length ? `${label}(${outline(children)})` : label)).join(" ")

const find = (query: string, depth?: number) => findInTree(tree, matchesText(query), depth)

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

test("a cut match keeps its expander, and what stays whole is not copied", () => {
  const food = (depth: number) => find("food", depth).tree[0]?.children?.[0]
  expect(food(0)).toMatchObject({ label: "Food", children: [], hasChildren: true })
  expect(food(5)).toBe(tree[0]?.children?.[0])
})

test("only what leads to a match is opened", () => {
  expect([...find("pizza").above]).toEqual(["Food", "Thing"].map(name => `http://x.org/p#${name}`))
})
