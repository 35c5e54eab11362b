/*
 * Checks lookups and changes on a tree in which one entity stands under two parents. Trees are
 * never altered in place, so the tests compare old and new ones, with `toBe` where a node must
 * stay the same object.
 */
import { expect, test } from "vitest"
import { changeNode, findNode, findParentNode, flattenTree, pathToNode } from "./entityTree.ts"

interface Node {
  readonly id: string
  readonly label?: string
  readonly children?: readonly Node[]
}

const node = (id: string, ...children: Node[]): Node => ({ id, children })
/**
 * A function, so that both copies are separate objects with equal ids.
 */
const shared = () => node("shared", node("leaf"))
const tree = [node("thing", node("a", shared()), node("b", shared(), node("c")), node("d"))]

test("a lookup takes the first copy, depth first", () => {
  expect(pathToNode(tree, "leaf").map(({ id }) => id)).toEqual(["thing", "a", "shared", "leaf"])
  expect(findParentNode(tree, "shared")?.id).toBe("a")
  expect(findParentNode(tree, "thing")).toBeUndefined()
  expect(findNode(tree, "nowhere")).toBeUndefined()
})

test("a change reaches every copy and leaves the other branches as they are", () => {
  const changed = changeNode(tree, "leaf", leaf => ({ ...leaf, label: "new" }))
  expect(flattenTree(changed).filter(({ label }) => label === "new")).toHaveLength(2)
  expect(findNode(changed, "d")).toBe(findNode(tree, "d"))
  expect(findNode(changed, "c")).toBe(findNode(tree, "c"))
  // A change that returns its node untouched must give back the very same tree.
  expect(changeNode(tree, "leaf", leaf => leaf)).toBe(tree)
})

test("lookups follow additions, moves and removals, in the old tree as in the new", () => {
  // `changeNode` keeps the same parent links for the new tree as for the old, so the old one must
  // still not find `f`, though the links have seen it.
  const added = changeNode(tree, "d", d => ({ ...d, children: [node("e", node("f"))] }))
  expect(findParentNode(added, "f")?.id).toBe("e")
  expect(findNode(tree, "f")).toBeUndefined()

  const renamed = changeNode(added, "e", e => ({ ...e, id: "renamed" }))
  expect(findParentNode(renamed, "f")?.id).toBe("renamed")
  expect(findNode(renamed, "e")).toBeUndefined()

  // With `a` gone, the first copy of `shared` is the one under `b`.
  const removed = changeNode(renamed, "a", () => null)
  expect(findParentNode(removed, "shared")?.id).toBe("b")
})
