/*
 * Checks how a project role and a workspace role combine into rights, on a fresh store without
 * draft settings.
 */
import { afterEach, expect, test, vi } from "vitest"
import { canRaisePR, canReview, isViewOnly } from "./access.ts"
import { createEditorScreenStore } from "./createEditorScreenStore.ts"

afterEach(() => void vi.unstubAllGlobals())

function screenOf(projectRole: string, workspaceRole: string) {
  const user = { token: "", username: "Ann", email: "", roles: [], isAdmin: false, workspaceRole }
  const store = createEditorScreenStore({ user })
  store.setState({ userProjectRole: projectRole })
  return store.getState()
}

// A viewer in either place may not edit: "viewer " counts despite its case and space, though
// EDITOR in the project still suffices for reviewing. A draft editor may not review, even as ADMIN
// of the workspace.
test.each([
  ["VIEWER", "MEMBER", { isViewOnly: true, canReview: false, canRaisePR: false }],
  ["EDITOR", "viewer ", { isViewOnly: true, canReview: true, canRaisePR: false }],
  ["DRAFT_EDITOR", "ADMIN", { isViewOnly: false, canReview: false, canRaisePR: true }],
  ["EDITOR", "MEMBER", { isViewOnly: false, canReview: true, canRaisePR: false }],
])("in a browser a project %s who is workspace %s", (projectRole, workspaceRole, rights) => {
  const model = screenOf(projectRole, workspaceRole)
  expect({
    isViewOnly: isViewOnly(model),
    canReview: canReview(model),
    canRaisePR: canRaisePR(model),
  }).toEqual(rights)
})

test("in the desktop application everybody may edit", () => {
  // The stubbed global alone must outweigh two viewer roles.
  vi.stubGlobal("desktopBridge", {})
  expect(isViewOnly(screenOf("VIEWER", "VIEWER"))).toBe(false)
})
