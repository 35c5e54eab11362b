import { expect, test } from "vitest"
import type { ClassItem } from "../entities/classItem.ts"
import { filterTree } from "./hierarchyFilter.ts"

const node = (label: string, ...children: ClassItem[]): ClassItem => ({
  id: `http://x.org/p#${label}`,
  label,
  children,
  hasChildren: children.length > 0,
})

const tree = [node("Thing", node("Food", node("Pizza", node("Margherita", node("Small")))), node("Drink"))]

const outline = (nodes: readonly { label: string; children?: readonly ClassItem[] }[]): string =>
  nodes.map(({ label, children }) => (children?.length ? `${label}(${outline(children)})` : label)).join(" ")

test.each([
  ["a match with all below it", "pizza", 5, "Thing(Food(Pizza(Margherita(Small))))"],
  ["a match cut below", "PIZZA", 1, "Thing(Food(Pizza(Margherita)))"],
  ["a match alone", "Pizza", 0, "Thing(Food(Pizza))"],
  ["what matches by its IRI", "p#drink", 5, "Thing(Drink)"],
  ["nothing", "wine", 5, ""],
])("shows %s", (_, query, depth, shown) => {
  expect(outline(filterTree(tree, { query, depth, serverIds: new Set() }) as ClassItem[])).toBe(shown)
})

test("a cut match keeps its expander, and what stays whole is not copied", () => {
  const filter = (depth: number) => filterTree(tree, { query: "food", depth, serverIds: new Set() })[0]
  expect(filter(0)?.children?.[0]).toMatchObject({ label: "Food", children: [], hasChildren: true })
  expect(filter(5)?.children?.[0]).toBe(tree[0]?.children?.[0])
})

test("matches of the server count besides", () => {
  const serverIds = new Set(["http://x.org/p#Drink"])
  expect(outline(filterTree(tree, { query: "boisson", depth: 5, serverIds }) as ClassItem[])).toBe(
    "Thing(Drink)",
  )
})
