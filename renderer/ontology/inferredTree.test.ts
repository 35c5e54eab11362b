/*
 * Checks that a reasoner's flat list with depths is nested correctly, and that unsatisfiable
 * classes go in front.
 */
import { expect, test } from "vitest"
import type { ClassItem } from "./classItem.ts"
import { addNothingBranch, depthListToTree } from "./inferredTree.ts"

/**
 * Writes a tree as one line, children in brackets after their parent.
 */
const outline = (nodes: readonly ClassItem[] = []): string =>
  nodes.map(({ label, children }) => (children?.length ? `${label}(${outline(children)})` : label)).join(" ")

// Soup, at depth 1 after Margherita at 2, closes both Margherita and Pizza and lands under Food.
test("a list with depths becomes a tree, with the impossible classes first", () => {
  const list = [
    ["Food", 0],
    ["Pizza", 1],
    ["Margherita", 2],
    ["Soup", 1],
    ["Drink", 0],
  ] as const
  const tree = depthListToTree(list.map(([label, depth]) => ({ iri: label, label, depth })))
  expect(outline(tree)).toBe("owl:Thing(Food(Pizza(Margherita) Soup) Drink)")
  const withNothing = addNothingBranch(tree, [{ iri: "Dry", label: "Dry water" }])
  expect(outline(withNothing)).toBe("owl:Thing(owl:Nothing(Dry water) Food(Pizza(Margherita) Soup) Drink)")
  expect(addNothingBranch(tree, [])).toBe(tree)
  expect(depthListToTree(null)).toEqual([])
})
