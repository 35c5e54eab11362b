/*
 * Checks how role texts are normalised, labelled and combined into rights.
 */
import { expect, test } from "vitest"
import {
  checkWorkspaceOwner,
  normalizeProjectRole,
  normalizeWorkspaceRole,
  roleCanEditProject,
  roleLabel,
} from "./roles.ts"

test("roles come in any writing and add up", () => {
  expect([" admin ", "Guest", undefined].map(roleLabel)).toEqual(["Editor", "Guest", ""])
  expect([normalizeWorkspaceRole("editor"), normalizeProjectRole("member")]).toEqual([null, null])
  // The workspace's ADMIN outweighs the project's VIEWER.
  expect(roleCanEditProject("VIEWER", "ADMIN")).toBe(true)
  expect(checkWorkspaceOwner({ teamLoaded: false, tokenRole: "owner" })).toBe(true)
  // Once the team is loaded the token no longer counts, and no member entry says owner.
  expect(checkWorkspaceOwner({ teamLoaded: true, tokenRole: "owner" })).toBe(false)
})
