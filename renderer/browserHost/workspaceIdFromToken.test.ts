/*
 * Stores each token and checks the workspace read back from it: trimmed, or undefined when it is
 * blank or the token is malformed.
 */
import { expect, test } from "vitest"
import { testToken } from "../core/testToken.ts"
import { workspaceIdFromToken } from "./workspaceIdFromToken.ts"

test.each([
  [testToken({ workspaceId: " w1 " }), "w1"],
  [testToken({ workspaceId: "  " }), undefined],
  ["no.token", undefined],
  ["a.%%%.c", undefined],
])("the workspace of the token %s is %s", (token, workspaceId) => {
  localStorage.setItem("authToken", token)
  expect(workspaceIdFromToken()).toBe(workspaceId)
})
