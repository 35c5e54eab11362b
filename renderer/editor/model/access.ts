import { localStore } from "../../core/browserStorage.ts"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { unknownCopy } from "../../core/ontologyCopy.ts"
import { isViewerRole, normalizeRole, normalizeWorkspaceRole } from "../../core/roles.ts"
import type { EditorScreenModel } from "./types.ts"

/** What the user may do in the open project. */

export const viewOnlyMessage =
  "You have view-only access to this project. Contact the project owner to request edit permissions."

export function isProjectViewer({ userProjectRole }: EditorScreenModel): boolean {
  return userProjectRole === "VIEWER"
}

export function isProjectDraftEditor({ userProjectRole }: EditorScreenModel): boolean {
  return userProjectRole === "DRAFT_EDITOR"
}

export function isWorkspaceOwner({ user }: EditorScreenModel): boolean {
  return !user?.workspaceRole || normalizeRole(user.workspaceRole) === "OWNER"
}

export function isWorkspaceAdmin({ user }: EditorScreenModel): boolean {
  return normalizeRole(user?.workspaceRole) === "ADMIN"
}

/** Every edit handler asks this first. In the desktop application the files are the user's own. */
export function isViewOnly(model: EditorScreenModel): boolean {
  const workspaceRole = normalizeWorkspaceRole(model.user?.workspaceRole)
  return !isDesktopApp() && (isProjectViewer(model) || isViewerRole(workspaceRole))
}

/** Whether others see the open ontology. */
export function isShared({ isFileShared, draftSettings }: EditorScreenModel): boolean {
  return isFileShared || draftSettings?.isProjectShared === true
}

export function isCloudDeployment(): boolean {
  return localStore.get("deploymentType") === "cloud"
}

export function canReview(model: EditorScreenModel): boolean {
  return (
    Boolean(model.draftSettings?.isProjectOwner) ||
    ["OWNER", "ADMIN", "EDITOR"].includes(model.userProjectRole ?? "") ||
    ((isWorkspaceOwner(model) || isWorkspaceAdmin(model)) && !isProjectDraftEditor(model))
  )
}

export function canRaisePR(model: EditorScreenModel): boolean {
  return !isDesktopApp() && (isProjectDraftEditor(model) || (model.copy.isDraft && !isViewOnly(model)))
}

export function showPullRequestsButton(model: EditorScreenModel): boolean {
  return !isDesktopApp() && model.currentProjectId !== null && (canRaisePR(model) || canReview(model))
}

/** Whether the shared ontology is only for reading: what the user changes goes into a draft first. */
export function mustUseDraft(model: EditorScreenModel): boolean {
  const { requireDraftForMembers, isProjectOwner } = model.draftSettings ?? {}
  const isRequired = isProjectDraftEditor(model) || (requireDraftForMembers && !isProjectOwner)
  return isRequired === true && !isViewOnly(model) && !isDesktopApp()
}

/**
 * Whether the screen shows what was changed, in the user's draft or in the shared ontology. A draft without edits of its own
 * says what everybody sees.
 */
export function showsCopy(model: EditorScreenModel, isDraft: boolean): boolean {
  return model.copy.isDraft ? isDraft || model.draftCount === 0 : !isDraft
}

/** Before that nothing is read, and nothing can be edited. */
export function isCopyKnown({ copy }: EditorScreenModel): boolean {
  return copy !== unknownCopy
}

/** Whether edits go straight to what everybody sees and leave nothing to save or publish. */
export function isPublicEditing({ copy }: EditorScreenModel): boolean {
  return !isDesktopApp() && !copy.isDraft
}
