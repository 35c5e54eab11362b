/*
 * Checks how the edit mode, the desktop bridge and the stored token shape draft requests, and what
 * the link and token readers make of bad input. The edit mode and the stubbed globals outlive a
 * test, so both are put back after each one. The token stays in `localStorage`, so a test that
 * needs one stores its own.
 */
import { afterEach, expect, test, vi } from "vitest"
import { workspaceIdFromToken } from "../../collaboration/workspaceIdFromToken.ts"
import { testToken } from "../../core/testToken.ts"
import { safeHref } from "../safeHref.ts"
import { draftActionsVisible, draftParams, withDraftFlag, withDraftUser } from "./draftRequests.ts"
import { setRealTimeSync } from "./editMode.ts"

vi.spyOn(console, "log").mockImplementation(() => {})

afterEach(() => {
  setRealTimeSync(true)
  vi.unstubAllGlobals()
})

test("requests name the user's draft only in private mode outside the desktop", () => {
  localStorage.setItem("authToken", testToken({ userId: "a&b" }))
  expect(withDraftFlag("/x")).toBe("/x")
  expect(draftParams()).toEqual({})
  setRealTimeSync(false)
  expect(withDraftFlag("/x")).toBe("/x?draft=true")
  // The URL already has a query, so the draft is joined with `&`. The `&` inside the id becomes
  // `%26`, or it would start another parameter.
  expect(withDraftUser("/x?y=1")).toBe("/x?y=1&draft=true&userId=a%26b")
  expect(draftParams()).toEqual({ draft: "true", userId: "a&b" })
  vi.stubGlobal("desktopBridge", {})
  expect(withDraftUser("/x?y=1")).toBe("/x?y=1")
  expect(draftParams()).toEqual({})
  expect([draftActionsVisible("private", false), draftActionsVisible("private", true)]).toEqual([true, false])
})

test.each([
  [" https://x.org/a ", "https://x.org/a"],
  ["mailto:a@x.org", "mailto:a@x.org"],
  ["javascript:alert(1)", "#"],
  ["data:text/html,x", "#"],
  ["/relative", "#"],
  [undefined, "#"],
])("a link to %s leads to %s", (value, href) => expect(safeHref(value)).toBe(href))

test.each([
  [testToken({ workspaceId: " w1 " }), "w1"],
  [testToken({ workspaceId: "  " }), undefined],
  ["no.token", undefined],
  ["a.%%%.c", undefined],
])("the workspace of the token %s is %s", (token, workspaceId) => {
  // A blank or unreadable workspace id gives undefined and does not throw.
  localStorage.setItem("authToken", token)
  expect(workspaceIdFromToken()).toBe(workspaceId)
})
